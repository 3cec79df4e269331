/*
 * Keeps the work that waits for its time and the line that fills idle moments. Both timed lines
 * and plain functions lie in one unsorted list; the main loop asks `seconds_to_next_command` how
 * long it may sleep and lets `run_due_commands` do what is due. The idle line is a single one with
 * a callback for whoever set it, who is told when another takes its place.
 */
#include "app/shell/timers.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "app/shell/loop.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/trust.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"

namespace vortikal {

namespace {

struct TimedCommand {
  double due = 0;       // in seconds since the start of the program
  double interval = 0;  // above 0: again and again
  int group = 0;
  StoredLine line;
  // Also marks the entry as the program's own, which `cancel_timed_commands` spares.
  void (*function)() = nullptr;  // in place of the line
};
std::vector<TimedCommand> timed;

StoredLine idle_command;
void (*idle_command_ended)() = nullptr;
bool panel_when_idle = true;

/// tfunc DELAY LINE [GROUP rep INTERVAL]; tfunc reset
void tfunc_command(const CommandWords& line) {
  constexpr double kShortestInterval = 0.01;  // seconds
  if (match_abbrev(line.word(1), "reset")) return cancel_timed_commands();
  const bool repeated = line.word(4) == "rep";
  if (!line.numeric(1) || line.real(1) < 0 || line.count() < 2 || (repeated && !(line.numeric(5) && line.real(5) > 0)))
    return report_message("!usage: tfunc DELAY \"LINE\" [GROUP rep INTERVAL] or tfunc reset");
  // An interval of 0.001 is raised to 0.01, so a repeated line can't take up the whole main loop.
  tfunction_schedule(line.word(2), line.real(1), line.integer(3),
                     repeated ? std::max(line.real(5), kShortestInterval) : 0);
}

void idle_command_handler(const CommandWords& line) {
  if (line.word(1) == "-cpi") {
    // `-cpi` alone switches it on, `-cpi 0` off; the idle line stays as it is.
    panel_when_idle = line.count() < 2 || line.integer(2) != 0;
    return;
  }
  // Without words it takes the line away, and needs no windows for that.
  if (line.count() == 0 || windows_exist_for("idle")) set_idle_command(line.line_from(1));
}

}  // namespace

void tfunction_schedule(const std::string& command, double delay, int group, double interval) {
  timed.push_back({elapsed_seconds() + delay, interval, group, StoredLine(command)});
}
void schedule_own_script(const std::string& name, double delay) {
  // Must stand before the call, since the line is stored there and not when it runs.
  const OwnLines own;
  tfunction_schedule("<" + name, delay);
}
void cancel_timed_commands() {
  // Functions from `after_delay` stay, so `tfunc reset` doesn't stop blinking or double clicks.
  std::erase_if(timed, [](const TimedCommand& command) { return !command.function; });
}
void after_delay(double seconds, void (*function)()) {
  timed.push_back({elapsed_seconds() + seconds, 0, 0, {}, function});
}

bool run_due_commands() {
  const double now = elapsed_seconds();
  // Copies, because a command may schedule or cancel others while it runs, which changes `timed`
  // under a loop over it.
  std::vector<TimedCommand> due;
  for (TimedCommand& command : timed)
    if (command.due <= now) due.push_back(command);
  // Single commands leave the list before they run, so what they schedule is added to a list
  // already in order.
  std::erase_if(timed, [now](const TimedCommand& command) { return command.due <= now && command.interval <= 0; });
  // A repeated command that can't keep up skips its missed moments.
  for (TimedCommand& command : timed)
    if (command.due <= now) command.due = std::max(command.due + command.interval, now);
  // Commands due at the same moment keep the order in which they were scheduled.
  std::ranges::stable_sort(due, {}, &TimedCommand::due);
  for (const TimedCommand& command : due) {
    // One of the commands may have ended the program.
    if (!program.running) break;
    run_guarded("tfunc", [&] { command.function ? command.function() : command.line.run(); });
  }
  return !due.empty();
}
double seconds_to_next_command() {
  if (timed.empty()) return -1;
  // An overdue command gives 0, since a value below 0 would mean that there is none.
  return std::max(0.0, std::ranges::min_element(timed, {}, &TimedCommand::due)->due - elapsed_seconds());
}

void set_idle_command(const std::string& line, void (*ended)()) {
  // The callback is cleared before it is called, so it isn't called twice if it sets an idle line
  // itself. Who sets a new line with the same callback isn't told. The new line is stored
  // afterwards and so wins over one set in the callback.
  if (const auto last = std::exchange(idle_command_ended, nullptr); last && last != ended) last();
  idle_command_ended = ended;
  idle_command = StoredLine(line);
  // The loop may be asleep until the next timed command and wouldn't notice the line.
  wake_main_loop();
}
bool has_idle_command() {
  return !idle_command.empty();
}
bool run_idle_command() {
  if (idle_command.empty()) return false;
  const StoredLine kept = idle_command;  // the line may set another one
  kept.run();
  return true;
}
bool draw_panel_when_idle() {
  return panel_when_idle;
}

void register_timer_commands() {
  register_command("tfunc,tfunction", tfunc_command);
  register_command("idle", idle_command_handler);
}

}  // namespace vortikal
