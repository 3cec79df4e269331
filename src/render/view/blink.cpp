/*
 * Shows knot files or the results of command lines in turn, like slides. `blink` with a list
 * stores it and schedules the command `blink` without words, which comes back to blink_step at
 * every interval. A step shows the current entry and then picks the next one by the direction.
 * List, position and timing are in `state`, and changes to the list stop the timer first, except
 * for `blink add`.
 */
#include "render/view/blink.h"

#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

#include "app/shell/timers.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"

namespace vortikal {

namespace {

/// A knot file, or a command line.
struct Blinker {
  StoredLine line;
  bool is_file;  ///< the line is only the name of a file to load
  void show() const { is_file ? run_command({"load", line.text()}) : line.run(); }
  std::string text() const { return (is_file ? "load " : "") + line.text(); }
};
enum class Direction { Up, Down, UpAndDown };

struct BlinkState {
  std::vector<Blinker> entries;
  int current = 0;
  int stop_after = 0;  ///< entries; 0: never
  Direction direction = Direction::Up;
  bool going_down = false;
  double interval = 0.5;  ///< seconds
  bool blinking = false;
};
BlinkState state;
bool in_sight = true;  ///< else it waits for the end of a show
// Kept outside `state`, so blink_reset does not change it.
int most_blinkers = 10;

void stop_blinking() {
  // Timed commands are cancelled only if blinking was on, so a second call has no effect.
  if (std::exchange(state.blinking, false)) cancel_timed_commands();
}
void start_blinking() {
  // Stopping first keeps a restart from leaving two timers running. It also means that a list that
  // is too short ends the blinking.
  stop_blinking();
  if (state.entries.size() < 2) return report_message("!not enough blinkers to blink!");
  state.blinking = in_sight = true;
  // A limit from `blink stop` holds for one run, so it has to be given after the start.
  state.stop_after = 0;
  tfunction_schedule("blink", state.interval, 0, state.interval);
}
void blink_reset() {
  stop_blinking();
  state = {};
}

void blink_step() {
  const int count = int(state.entries.size());
  // While a show hides the blinking, ticks pass without moving the position. A `blink` typed by
  // hand still steps when no timer is on.
  if (count < 2 || (state.blinking && !in_sight)) return;
  {
    const SilentScope silence;
    const Blinker entry = state.entries[state.current];  // its line may change the list
    entry.show();
    execute_command("disp t");
  }
  // The entry may itself have been a command that changed the list, so the position may no longer
  // fit.
  if (int(state.entries.size()) != count) return;
  // The limit is compared with the place in the list: with 3, blinking ends once the third entry
  // has been shown. The reset also empties the list.
  if (state.stop_after && state.stop_after == state.current + 1) return blink_reset();
  // Turns round at either end without showing that entry twice: three entries run 0, 1, 2, 1, 0,
  // 1.
  if (state.direction == Direction::UpAndDown) {
    if (state.current == 0) state.going_down = false;
    if (state.current == count - 1) state.going_down = true;
  }
  // Adding count keeps the left side from being negative, as % would then give a negative index.
  // Going down from 0 among 4 entries gives (4 + 0 - 1) % 4 = 3.
  state.current = (count + state.current + (state.going_down ? -1 : 1)) % count;
}

bool room_for(int blinkers) {
  if (blinkers <= most_blinkers) return true;
  report_message("!you're blinking quite enough things already, ignoring you...");
  output_text("     (consider using `blink number MAX', replacing MAX with the number of things you want to blink)\n");
  return false;
}
void blink_add(const std::string& word) {
  // A word with a space or semicolon is a command line, anything else the name of a file. A
  // command of a single word is therefore taken for a file.
  state.entries.push_back({StoredLine(word), word.find_first_of(" ;") == std::string::npos});
}

void set_most_blinkers(int number) {
  if (number < 10 || number > 16008)
    return report_messagef("!absurd value of %d requested for the number of blinkers", number);
  stop_blinking();
  // Emptied so that the list cannot be longer than the new maximum.
  state.entries.clear();
  state.current = 0;
  most_blinkers = number;
  output_textf("maximum number of blinkers is %d\n", most_blinkers);
}

void set_interval(double seconds) {
  if (!(seconds > 0))
    return report_messagef("!hilarious but invalid value of %f requested for blinking interval", seconds);
  state.interval = seconds;
  // The timer was scheduled with the old interval, so it has to be set up again.
  if (state.blinking) start_blinking();
}

void print_blinkers() {
  output_text("blinking: ");
  if (state.entries.empty()) output_text("NOTHING ");
  for (const Blinker& entry : state.entries) output_text("`" + entry.text() + "' ");
  output_textf("at interval %.2f seconds\n", state.interval);
}

/// Files and lines; behind them perhaps 'SECONDS.
void set_list(const CommandWords& line) {
  // For `blink a b '0.3` the count drops from 3 to 2, and the interval is then the word at count +
  // 1, read from behind its quote mark.
  int count = line.count();
  const bool interval = line.word(count).starts_with('\'');
  if (interval) --count;
  if (count < 2) return report_message("!improper usage of this command");
  if (!room_for(count)) return;
  if (interval) {
    const double seconds = std::strtod(line.word(count + 1).c_str() + 1, nullptr);
    // Called for its message alone, as it refuses such a value. The checks come before the old
    // list is touched, so a faulty line lets it go on.
    if (!(seconds > 0)) return set_interval(seconds);
    state.interval = seconds;
  }
  stop_blinking();
  state.entries.clear();
  state.current = 0;
  for (int n = 1; n <= count; ++n) blink_add(line.word(n));
  start_blinking();
}

void set_direction(Direction direction) {
  state.direction = direction;
  // Up-and-down starts upwards; blink_step turns it at the ends.
  state.going_down = direction == Direction::Down;
}

const OptionWord<> kLoneOptions[] = {
    {"init",
     [](const CommandWords&) {
       blink_reset();
       cancel_timed_commands();  // even when nothing blinks
     }},
    {"on", [](const CommandWords&) { start_blinking(); }},
    {"off", [](const CommandWords&) { stop_blinking(); }},
    {"toggle", [](const CommandWords&) { state.blinking ? stop_blinking() : start_blinking(); }},
    {"up", [](const CommandWords&) { set_direction(Direction::Up); }},
    {"down", [](const CommandWords&) { set_direction(Direction::Down); }},
    {"updown", [](const CommandWords&) { set_direction(Direction::UpAndDown); }},
    {"number", [](const CommandWords&) { output_textf("maximum number of blinkers is %d\n", most_blinkers); }},
    {"?", [](const CommandWords&) { print_blinkers(); }},
};
// Kept apart from the options without a value because `number` is in both: alone it shows the
// maximum, with a value it sets it.
const OptionWord<> kOptionsWithValue[] = {
    {"stop", [](const CommandWords& line) { state.stop_after = line.integer(2); }},
    {"number", [](const CommandWords& line) { set_most_blinkers(line.integer(2)); }},
    {"add",
     [](const CommandWords& line) {
       if (room_for(int(state.entries.size()) + 1)) blink_add(line.word(2));
     }},
};

void blink_command(const CommandWords& line) {
  if (!program.graphics) return;
  // This is the form that the timer calls.
  if (line.count() == 0) return blink_step();
  if (line.count() == 1 && run_option(kLoneOptions, line)) return;
  if (line.count() == 2 && run_option(kOptionsWithValue, line)) return;
  // A lone number is an interval. What no earlier test has taken is read as a list, so a list of
  // two entries cannot begin with an option such as `add`.
  if (line.count() == 1 && line.numeric(1)) return set_interval(line.real(1));
  set_list(line);
}

}  // namespace

void register_blinking() {
  register_command("blink", blink_command);
  add_reset_hook(ResetStep::Collections, blink_reset);
  off_in_shows(in_sight);
}

}  // namespace vortikal
