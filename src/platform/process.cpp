/*
 * Starts other programs, exchanges text with them through pipes and collects them once they have
 * ended. spawn does the starting for every caller, and spawn_with_pipes adds pipes that don't
 * block. On top of these, run_program stays in a poll loop until the program is done,
 * ListeningProgram is asked for new lines whenever its owner likes, and start_program lets go at
 * once. A started process has to be waited for exactly once, or it stays behind as a zombie.
 */
#include "platform/process.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "command/command.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/time.h"

namespace vortikal {

namespace {

/// A program that reads no further must not end this one.
class IgnoreBrokenPipes {
 public:
  // With the signal ignored, a write to a closed pipe fails with EPIPE, which the callers see in
  // the result. The setting holds for the whole process, so the earlier handler is put back.
  IgnoreBrokenPipes() : before_(std::signal(SIGPIPE, SIG_IGN)) {}
  ~IgnoreBrokenPipes() { std::signal(SIGPIPE, before_); }

 private:
  void (*before_)(int);
};

bool open_pipe(Descriptor& reader, Descriptor& writer) {
  int ends[2];
  // O_CLOEXEC keeps these ends out of other programs; a stray copy of the writing end would keep
  // the reader from seeing the end of the output.
  if (::pipe2(ends, O_CLOEXEC) != 0) return false;
  reader = Descriptor(ends[0]), writer = Descriptor(ends[1]);
  return true;
}

/// Starts a program in a process group of its own, or with `detached` in a session of its own. Where no descriptor is
/// given there is nothing to read and nobody to hear. 0 after a message.
pid_t spawn(const std::vector<std::string>& arguments, int input, int output, bool detached) {
  if (arguments.empty() || !may_start_programs()) return 0;
  const std::string& name = arguments[0];
  // A name with a slash is taken as a path as it stands, any other is looked up. The program still
  // gets the name as given for its first argument.
  const std::string path = name.find('/') == name.npos ? find_file_path(name, FileUse::Execute) : name;
  if (path.empty()) {
    report_messagef("!can't find the program `%s'", name.c_str());
    return 0;
  }
  std::vector<char*> words;
  for (const std::string& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
  words.push_back(nullptr);

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  if (input >= 0)
    posix_spawn_file_actions_adddup2(&actions, input, STDIN_FILENO);
  else
    posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
  if (output >= 0)
    posix_spawn_file_actions_adddup2(&actions, output, STDOUT_FILENO);
  else
    posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
  if (detached) posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  // Ignored signals and the signal mask pass on to a started program. It gets the default action
  // for these three, so that ignoring SIGPIPE here has no effect there, and an empty mask.
  sigset_t defaults, none;
  sigemptyset(&none);
  sigemptyset(&defaults);
  sigaddset(&defaults, SIGPIPE);
  sigaddset(&defaults, SIGINT);
  sigaddset(&defaults, SIGXFSZ);
  posix_spawnattr_setsigdefault(&attributes, &defaults);
  posix_spawnattr_setsigmask(&attributes, &none);
  // The group number stays at its default of 0, which makes the new process leader of a group with
  // its own number. run_program relies on this when it kills `-process`.
  posix_spawnattr_setflags(&attributes, short(POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK |
                                              (detached ? POSIX_SPAWN_SETSID : POSIX_SPAWN_SETPGROUP)));
  pid_t process = 0;
  const int error = ::posix_spawn(&process, path.c_str(), &actions, &attributes, words.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  posix_spawnattr_destroy(&attributes);
  if (error == 0) return process;
  report_messagef("!can't start the program `%s'", path.c_str());
  return 0;
}

/// The same with pipes to its output and, where that is wanted, to its input. They never block.
pid_t spawn_with_pipes(const std::vector<std::string>& arguments, bool with_input, Descriptor& input,
                       Descriptor& output) {
  // The program's ends of the pipes. This process must not keep them: while a writing end is open
  // here, reading the output never gives 0.
  Descriptor input_reader, output_writer;
  if (!open_pipe(output, output_writer) || (with_input && !open_pipe(input_reader, input))) {
    report_message("!no more pipes");
    return 0;
  }
  if (input) ::fcntl(input.get(), F_SETFL, O_NONBLOCK);
  ::fcntl(output.get(), F_SETFL, O_NONBLOCK);
  return spawn(arguments, input_reader.get(), output_writer.get(), false);
}

/// Waits until a program has ended, and gives its state.
int wait_for_end(pid_t process) {
  int status = 0;
  while (::waitpid(process, &status, 0) < 0 && errno == EINTR) {
  }
  return status;
}

/// Hands complete lines over; false when the receiver has had enough.
bool hand_over(std::string& text, bool all, const std::function<bool(std::string_view)>& on_line) {
  // `start` moves past each complete line handed over, the one refused included, and what lies
  // before it is erased. From "ab\ncd" the receiver gets "ab"; unless `all` is set, "cd" waits for
  // the rest of its line.
  std::size_t start = 0;
  bool more = true;
  for (std::size_t end; more && (end = text.find('\n', start)) != std::string::npos; start = end + 1)
    more = on_line(std::string_view(text).substr(start, end - start));
  if (more && all && start < text.size()) more = on_line(std::string_view(text).substr(start));
  text.erase(0, start);
  return more;
}

}  // namespace

ProcessResult run_program(const std::vector<std::string>& arguments, std::string_view input,
                          const ProcessLimits& limits, const std::function<bool(std::string_view)>& on_line) {
  ProcessResult result;
  Descriptor input_writer, output_reader;
  const pid_t process = spawn_with_pipes(arguments, !input.empty(), input_writer, output_reader);
  if (process == 0) return result;
  result.started = true;
  const Descriptor life(int(::syscall(SYS_pidfd_open, process, 0)));  // readable once the program has ended
  const IgnoreBrokenPipes guard;
  const Stopwatch watch;

  // Counts the whole output, because result.output shrinks when lines are handed over.
  std::size_t taken = 0;
  bool alive = true, heard = true;
  while (alive && heard && !result.interrupted) {
    // The poll below ends after 50 ms at the latest, so that window events, the user's interrupt
    // and the time limit get their turn while the program is silent.
    pollfd sources[] = {{input_writer.get(), POLLOUT, 0}, {output_reader.get(), POLLIN, 0}, {life.get(), POLLIN, 0}};
    ::poll(sources, 3, 50);
    pump_window_events();
    if (sources[0].revents) {
      // When the pipe is full, the rest waits for a later round. Once everything is written, or
      // the reader is gone, the pipe is closed, which tells the program that its input has ended.
      const ssize_t n = ::write(input_writer.get(), input.data(), std::min<std::size_t>(input.size(), 65536));
      if (n > 0) input.remove_prefix(std::size_t(n));
      if (input.empty() || (n < 0 && errno != EAGAIN && errno != EINTR)) input_writer.close();
    }
    // What a program wrote last is there when it has ended. One that it left behind may go on writing; nobody waits for
    // it.
    alive = !sources[2].revents;
    char piece[65536];
    // Empties the pipe after `alive` was settled, not before, so the last round still fetches what
    // an ended program has written.
    for (;;) {
      const ssize_t n = ::read(output_reader.get(), piece, sizeof piece);
      if (n == 0) output_reader.close();
      if (n <= 0) break;
      taken += std::size_t(n);
      result.output.append(piece, std::size_t(n));
      if (taken > limits.bytes || user_interrupt_requested()) break;
    }
    heard = !on_line || hand_over(result.output, false, on_line);
    result.interrupted = user_interrupt_requested() || taken > limits.bytes ||
                         (limits.seconds > 0 && alive && watch.seconds() > limits.seconds);
  }
  if (on_line && heard && !result.interrupted) hand_over(result.output, true, on_line);
  // The minus sign means the whole group, so helpers that the program started go too. The kill
  // must come before the wait, after which the number could belong to another process.
  if (alive) ::kill(-process, SIGKILL);
  const int status = wait_for_end(process);
  // A program ended by a signal has no exit status, and -1 stays.
  if (WIFEXITED(status)) result.status = WEXITSTATUS(status);
  return result;
}

bool ListeningProgram::start(const std::vector<std::string>& arguments, bool with_input) {
  stop();
  process_ = spawn_with_pipes(arguments, with_input, input_, output_);
  return running();
}

bool ListeningProgram::tell(std::string_view text) {
  const IgnoreBrokenPipes guard;
  return input_ && ::write(input_.get(), text.data(), text.size()) == ssize_t(text.size());
}

// Without a running program this just closes the pipes, so start, take_lines and the destructor
// can call it at any time. The exchange sets process_ to 0, which keeps the same number from being
// killed or waited for twice.
void ListeningProgram::stop() {
  input_.close();
  output_.close();
  if (!running()) return;
  ::kill(process_, SIGKILL);
  wait_for_end(std::exchange(process_, 0));
  unfinished_.clear();
}

std::vector<std::string> ListeningProgram::take_lines() {
  std::vector<std::string> lines;
  if (!running()) return lines;
  constexpr int kMostPieces = 16;  // so that a busy sender leaves time for others
  char piece[65536];
  ssize_t n = 1;
  for (int i = 0; i < kMostPieces && n > 0; ++i) {
    n = ::read(output_.get(), piece, sizeof piece);
    if (n > 0) unfinished_.append(piece, std::size_t(n));
  }
  // Here 0 means that the output has ended, so a last line counts even without a newline. At -1
  // the pipe is just empty for now, and the tail stays in unfinished_.
  hand_over(unfinished_, n == 0, [&](std::string_view line) { return lines.emplace_back(line), true; });
  if (n == 0) stop();
  return lines;
}

bool start_program(const std::vector<std::string>& arguments) {
  const pid_t process = spawn(arguments, -1, -1, true);
  if (process == 0) return false;
  // Waits in the background so that the ended process doesn't linger; its status is dropped.
  std::thread([process] { ::waitpid(process, nullptr, 0); }).detach();
  return true;
}

int run_system_command(const std::string& line) {
  if (par.Debug) output_text(line + "\n");
  // The lines arrive without their newline, so it is added again, also to a last line that had
  // none.
  const ProcessResult result = run_program({"/bin/sh", "-c", line}, {}, {}, [](std::string_view answer) {
    output_text(std::string(answer) + "\n");
    return true;
  });
  if (!result.started)
    report_message("!system() returned error code");
  else if (par.Debug)
    output_textf("system() returned %d\n", result.status);
  return result.status;
}

bool open_with_desktop(const std::string& address) {
  // An address is never an option.
  if (address.empty() || address.starts_with('-')) return report_failure("!bad address `" + address + "'");
  if (!start_program({"xdg-open", address})) return false;
  // Whether a program for it is found shows only on the screen.
  output_textf("asking the desktop to open %s\n", address.c_str());
  return true;
}

std::string read_clipboard(const std::string& selection) {
  if (find_file_path("xclip", FileUse::Execute).empty()) {
    report_message("!no clipboard");
    return "";
  }
  // After 5 seconds the program is killed; the status is then -1, which counts as no clipboard.
  const ProcessResult result = run_program({"xclip", "-selection", selection, "-out"}, {}, {.seconds = 5});
  if (result.started && result.status != 0) report_message("!no clipboard");
  return result.status == 0 ? result.output : "";
}

}  // namespace vortikal
