/*
 * Lets a parent process steer a forked child through a small block of shared memory guarded by one
 * semaphore. The parent turns its input lines into waiting commands, parameter values or codes in
 * the block; the child polls, copies them out under the lock and acts on them after releasing it.
 * Quit and status wishes travel in both directions as random codes, drawn before the fork so that
 * both sides know them. Apart from that, the command `shm' can read lines from standard input
 * within a single process.
 */
#include "bridge/peers/shared_memory.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <new>
#include <optional>
#include <utility>
#include <vector>

#include <fcntl.h>
#include <poll.h>
#include <semaphore.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include "app/shell/changes.h"
#include "app/shell/display.h"
#include "app/shell/loop.h"
#include "app/shell/modes.h"
#include "app/shell/timers.h"
#include "bridge/peers/sent_lines.h"
#include "bridge/sound/speech.h"
#include "command/command.h"
#include "command/options.h"
#include "command/parameters.h"
#include "core/kept.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "platform/process.h"
#include "render/camera/trackball.h"

namespace vortikal {

namespace {

constexpr int kBlockSize = 1024;  // bytes
constexpr int kParentStatus = 102;
constexpr double kFrame = 1.0 / 30;  // seconds
// The first character of a line picks the slot with its index: `$' is slot 2.
constexpr std::string_view kSlotSigns = "/|$#@";

constexpr std::array kShared{"par0", "par1", "par2", "par3", "par4",   "par5",
                             "par6", "par7", "par8", "par9", "vscale", "cyl-rad"};

// Both processes use this in place, so it holds its data directly, without pointers to private
// memory. A slot keeps one line: a second one with the same sign replaces the first if the child
// hasn't polled in between.
struct SharedParamBlock {
  sem_t semaphore;
  std::array<double, kShared.size()> value;
  std::array<bool, kShared.size()> changed;  // by the parent, and not yet taken by the child
  double quit, parent_status, child_status;  // a code in one of them is a wish
  struct Slot {
    bool waiting;
    char line[96];  // ends with a zero byte
  } slots[kSlotSigns.size()];
};
// The mapping has a fixed size, so a longer parameter list or more slots must still fit. The
// twelve values take 96 bytes and the five slots 485.
static_assert(sizeof(SharedParamBlock) <= kBlockSize);

SharedParamBlock* block = nullptr;  // null: memory isn't shared
double quit_code = 0, status_code = 0;
bool quit_received = false;
// Stays 0 when the block was made without a fork, which turns off the check for a lost parent.
pid_t parent = 0;  // as the child knows it

// The early start value of last lets the first poll through at once. durations is a ring indexed
// by count.
struct {
  int last = -1'000'000, interval = 15;  // milliseconds
  int frequency = 67;                    // Hz
  int policy = 0;
  int count = 0;
  double counted_from = 0;           // seconds
  std::array<int, 108> durations{};  // of the latest ones, in milliseconds
} polls;
bool reading_input = false;

/// The other side has to wait while this lives, so nothing runs under it.
class Locked {
 public:
  // A signal can end the wait without the lock being taken, hence the retry. The semaphore isn't
  // recursive: a second Locked inside the first would wait forever.
  Locked() {
    while (::sem_wait(&block->semaphore) != 0 && errno == EINTR) {
    }
  }
  ~Locked() { ::sem_post(&block->semaphore); }
  Locked(const Locked&) = delete;
  Locked& operator=(const Locked&) = delete;
};

[[noreturn]] void give_up(const char* where) {
  std::perror(where);
  std::exit(1);
}

/// Doesn't wait for the end of the speech.
void say(const char* text) {
  start_program({speech_program(), text});
}

// The parent.

/// "par3 0.5", "scale = 0.5", "cyl-rad = 0.1"; other lines change nothing.
void parameter_line(const std::string& line) {
  const std::vector<std::string> words = string_split(line, " \t=");
  if (words.size() != 2) return;
  // For "scale = 0.5" the name becomes vscale, found at index 10, so value[10] becomes 0.5 and
  // changed[10] true.
  const std::string& name = words[0] == "scale" ? "vscale" : words[0];
  const auto found = std::find(kShared.begin(), kShared.end(), name);
  const Value value = parse_value(words[1]);
  if (found == kShared.end() || !(value.kind & kNumeric)) return;
  // Taken only after parsing, so a useless line never holds up the child.
  const Locked lock;
  block->value[found - kShared.begin()] = value.real;
  block->changed[found - kShared.begin()] = true;
}

// Sends the quit wish only if the other side hasn't already gone or asked. That check also avoids
// the lock, which a killed process might still hold.
void shm_close(bool is_child) {
  if (!quit_received) {
    std::puts(is_child ? "child Vortikal notifying parent Vortikal to quit"
                       : "parent Vortikal notifying child Vortikal to quit");
    const Locked lock;
    block->quit = quit_code;
  }
  std::printf("\n\n%s Vortikal closing...\n\n", is_child ? "child" : "parent");
  if (is_child) {
    for (const int duration : polls.durations) std::printf("%d ", duration);
    std::puts("");
  }
  std::fflush(stdout);
}

[[noreturn]] void shm_parent_console(pid_t child) {
  std::puts("parent Vortikal (without graphics) reporting...");
  std::fflush(stdout);
  std::signal(SIGINT, SIG_IGN);  // interrupts what the child does
  // waitpid gives 0 while the child runs, its id once it has ended and -1 on an error; the last
  // two both end the loop. As getline blocks, the end of the child is noticed only after another
  // line.
  for (std::string line; !quit_received && std::getline(std::cin, line) && shm_parent_line(line);)
    quit_received = ::waitpid(child, nullptr, WNOHANG) != 0;  // a child that was killed can't tell
  shm_close(false);
  // Skips the exit handlers and the flushing of streams, so shm_close has to flush before.
  std::_Exit(kParentStatus);
}

// The child.

void shm_write_params() {
  if (!block) return;
  const Locked lock;
  // A value that the parent has changed and the child hasn't taken yet is left alone; otherwise
  // the child's older one would overwrite it.
  for (std::size_t i = 0; i < kShared.size(); ++i)
    if (!block->changed[i]) block->value[i] = param_get(*find_parameter(kShared[i]));
}

// Empties the block into local lists under the lock and applies them afterwards. A sent line such
// as `shm write' takes the lock itself and would hang if it ran inside. Parameters come before
// commands, and commands run in the order of their slots, not of their arrival.
void shm_poll() {
  const int start = elapsed_milliseconds();
  if (!block || start - polls.last < polls.interval) return;
  polls.last = start;
  ++polls.count;
  std::vector<std::string> lines;
  std::vector<std::pair<const char*, double>> values;
  bool asked = false;
  {
    const Locked lock;
    // Once the parent has ended, the system gives the child another parent, so a changed id counts
    // as a quit wish.
    quit_received |= block->quit == quit_code || (parent != 0 && ::getppid() != parent);
    asked = block->child_status == status_code;
    if (asked) block->child_status = 0;
    // The exchange clears the flag as it reads it, so a value is applied once.
    for (std::size_t i = 0; i < kShared.size(); ++i)
      if (std::exchange(block->changed[i], false)) values.emplace_back(kShared[i], block->value[i]);
    for (auto& slot : block->slots)
      if (std::exchange(slot.waiting, false)) lines.emplace_back(slot.line);
  }
  for (const auto& [name, value] : values) param_set(name, value);
  if (!values.empty()) redisplay_view();
  for (const std::string& line : lines) run_sent_line(line);
  if (quit_received) exit_program(0);
  if (asked) say("this is child Vortikal");
  polls.durations[polls.count % polls.durations.size()] = elapsed_milliseconds() - start;
}

// Lines from standard input.

/// The next line, while windows answer and what earlier lines have started goes on; nothing at the end of input or when
/// the user interrupts. Reads no byte behind the line, since others read there too.
std::optional<std::string> next_input_line() {
  std::string line = take_input_read_ahead();
  if (line.ends_with('\n')) return line.substr(0, line.size() - 1);
  std::fflush(stdout);  // whoever sends the lines may wait for an answer
  for (bool busy = false; program.running && !user_interrupt_requested();) {
    pollfd input{STDIN_FILENO, POLLIN, 0};
    // Waits up to 20 ms when there is nothing to do, but not at all after idle work that wants to
    // go on, so animations don't stall.
    if (::poll(&input, 1, busy ? 0 : 20) <= 0) {
      busy = run_idle_work();
      if (run_due_commands()) show_changes();
      pump_window_events();
      continue;
    }
    char c;
    const ssize_t n = ::read(STDIN_FILENO, &c, 1);
    if (n < 0 && (errno == EINTR || errno == EAGAIN)) continue;
    // A last line without a newline still counts; the end of input is reported by the next call.
    if (n <= 0) return line.empty() ? std::nullopt : std::optional(line);
    if (c == '\n') return line;
    line += c;
  }
  return {};
}

void read_input(const CommandWords&) {
  // A line read here may contain the same command again; the nested call returns and leaves the
  // reading to the outer loop. `shm close' clears the flag, which ends that loop after the current
  // line.
  if (reading_input) return;
  const Kept reading(reading_input, true);
  int count = 0;
  Stopwatch frame;
  while (reading_input && program.running) {
    const std::optional<std::string> line = next_input_line();
    if (!line) break;
    if (par.Debug) output_textf("%s\n\t", line->c_str());
    run_sent_line(*line);
    ++count;
    // Redraws at most about 30 times a second, so a quick burst of lines isn't slowed down by a
    // frame for each.
    if (frame.seconds() <= kFrame) continue;
    redisplay_view();
    pump_window_events();
    frame.restart();
  }
  output_textf("%d messages\n", count);
}

// The command.

void policy_option(const CommandWords& line) {
  if (line.count() > 1) polls.policy = line.integer(2);
  output_textf("shared memory update policy: explicit %s\n", polls.policy & 1 ? "draw " : "");
}

// The parent looks for this code only after handling its next input line, so the answer can be
// late.
void ask_parent(const CommandWords&) {
  if (!block) return;
  const Locked lock;
  block->parent_status = status_code;
}

// 50 Hz gives an interval of 20 ms. Anything below 1 sets the interval to 0, which lets every poll
// through, and keeps the old frequency.
void frequency_option(const CommandWords& line) {
  if (line.count() > 1) {
    const int frequency = line.integer(2);
    if (frequency >= 1) polls.frequency = frequency;
    polls.interval = frequency >= 1 ? round_to_int(1000.0 / frequency) : 0;
  }
  output_text("update frequency ");
  if (polls.interval != 0)
    output_textf("limited to approximately %dHz", polls.frequency);
  else
    output_text("not limited");
  output_textf(" (minimum update interval %dms)\n", polls.interval);
}

void info_option(const CommandWords&) {
  const double now = elapsed_seconds(), passed = now - polls.counted_from;
  // Avoids a division by zero when no time has passed.
  if (!(passed > 0)) return;
  output_textf("%d reads in %s (%.1f per second)\n", polls.count, format_duration(passed).c_str(),
               polls.count / passed);
  polls.counted_from = now;
  // Also restarts the ring of durations, which uses the same count.
  polls.count = 0;
}

void shm_command(const CommandWords& line) {
  static constexpr OptionWord<> kOptions[] = {{"ppppopen", read_input},
                                              {"write", [](const CommandWords&) { shm_write_params(); }},
                                              {"close", [](const CommandWords&) { reading_input = false; }},
                                              {"update", [](const CommandWords&) { shm_poll(); }},
                                              {"policy", policy_option},
                                              {"status", ask_parent},
                                              {"frequency", frequency_option},
                                              {"info", info_option}};
  if (!run_option(kOptions, line)) report_messagef("!unknown option `%s'", line.word(1).c_str());
}

}  // namespace

void shm_create_block() {
  quit_code = random_uniform();
  status_code = random_uniform();
  std::printf("quit code is %f, status code is %f\n", quit_code, status_code);
  void* memory = ::mmap(nullptr, kBlockSize, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (memory == MAP_FAILED) give_up("In mmap()");
  // Must come before sem_init, since it zeroes the whole block, semaphore included.
  block = new (memory) SharedParamBlock{};
  // The first 1 shares the semaphore between processes, the second leaves it free at the start.
  if (::sem_init(&block->semaphore, 1, 1) != 0) give_up("In sem_init()");
  std::printf("Shared memory segment allocated correctly (%d bytes).\n", kBlockSize);
}

// Sends the line first and looks for wishes of the child afterwards, so even an empty line serves
// to check on it. The word quit needs a sign before it, as in "/quit".
bool shm_parent_line(const std::string& line) {
  const std::size_t sign = line.empty() ? kSlotSigns.npos : kSlotSigns.find(line[0]);
  bool asked = false;
  if (sign != kSlotSigns.npos) {
    const std::string command = string_trim(line.substr(1));
    if (command == "quit") return false;
    auto& slot = block->slots[sign];
    if (command.size() >= sizeof slot.line) {
      std::printf("a command may have %zu letters\n", sizeof slot.line - 1);
    } else {
      const Locked lock;
      // copy writes no zero byte but returns the length, which is where the zero goes: "scale 2"
      // ends at index 7. The size check above leaves room for it, with at most 95 letters.
      slot.line[command.copy(slot.line, sizeof slot.line - 1)] = 0;
      slot.waiting = true;
    }
  } else if (line.starts_with('?')) {
    const Locked lock;
    block->child_status = status_code;
  } else {
    parameter_line(line);
  }
  {
    const Locked lock;
    quit_received |= block->quit == quit_code;
    asked = block->parent_status == status_code;
    if (asked) block->parent_status = 0;
  }
  // Outside the lock, since starting a program may take a while.
  if (asked) say("this is parent Vortikal");
  return !quit_received;
}

void shm_fork_init() {
  shm_create_block();
  // Text still in the buffers would be copied by the fork and could be printed twice.
  std::fflush(nullptr);
  // Noted before the fork, so that the child inherits it for its comparison.
  parent = ::getpid();
  const pid_t child = ::fork();
  if (child < 0) give_up("In fork()");
  if (child > 0) shm_parent_console(child);
  // Standard input is the parent's.
  if (const int nothing = ::open("/dev/null", O_RDONLY); nothing >= 0) {
    ::dup2(nothing, STDIN_FILENO);
    ::close(nothing);
  }
  // Registered after the fork, so it belongs to the child alone.
  on_exit([] { shm_close(true); });
}

void register_shared_memory_command() {
  register_command("shm", shm_command);
  // Harmless without shared memory, as the hook returns at once when there is no block.
  trackball_hooks.add(TrackballStep::Zoomed, shm_write_params);
}

}  // namespace vortikal
