#include "scenery/shows/exhibit.h"

#include <algorithm>

#include "app/shell/modes.h"
#include "app/shell/timers.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/output.h"
#include "core/strings.h"
#include "core/time.h"

namespace vortikal {

namespace {

struct Exhibit {
  StoredLine interrupt;      ///< runs when a visitor moves the mouse
  StoredLine restart;        ///< runs when the mouse has then been still for a while
  double restart_delay = 0;  ///< seconds
  bool may_fill_screen = true;
  bool visited = false;  ///< interrupted, and not restarted yet
  Stopwatch still;       ///< since the last move of the mouse
};
Exhibit exhibit;

void restart_when_still() {
  if (!exhibit.visited || exhibit.restart.empty()) {
    exhibit.visited = false;
    return;
  }
  const double rest = exhibit.restart_delay - exhibit.still.seconds();
  if (rest > 0) return after_delay(rest, restart_when_still);
  exhibit.visited = false;
  const StoredLine line = exhibit.restart;  // the line may set another one
  line.run();
}

void visitor_moves_mouse(int, int) {
  if (exhibit.interrupt.empty() && exhibit.restart.empty()) return;
  exhibit.still.restart();
  if (exhibit.visited) return;
  if (!exhibit.restart.empty()) {
    exhibit.visited = true;
    after_delay(exhibit.restart_delay, restart_when_still);
  }
  const StoredLine line = exhibit.interrupt;
  line.run();
}

/// Without a line the exhibit ends: visitors are heeded no more, and nothing restarts.
void set_exhibit_interrupt(const CommandWords& line) {
  exhibit.interrupt = {};
  if (line.count() != 2) {
    exhibit.restart = {};
    exhibit.visited = false;
    return end_show();
  }
  exhibit.interrupt = line.word(2);
  output_textf("Exhibit interrupt action set to `%s'.\n", line.word(2).c_str());
}

/// `exhibit restart LINE N SECONDS`. N has no use of its own.
void set_exhibit_restart(const CommandWords& line) {
  if (line.count() < 2) return;
  if (line.count() >= 4) exhibit.restart_delay = std::clamp(line.real(4), 0.0, 1e6);
  exhibit.restart = line.word(2);
  output_textf("Exhibit restart action set to `%s', after a delay of %.1f seconds.\n", line.word(2).c_str(),
               exhibit.restart_delay);
}

/// A show beside the working folder goes before the one of the installation.
void run_test_show(const CommandWords&) {
  execute_command("panel set DemoA 10");  // first, since leaving the page Bench shows the user's things again
  read_own_script("exhibits/ExhibitTest.vxc");
}

void fill_screen(const CommandWords& line) {
  if (!match_abbrev(line.word(2), "go"))
    exhibit.may_fill_screen = line.integer(2) != 0;
  else if (exhibit.may_fill_screen && !view_fills_screen())  // a show may start again
    execute_command("fullscreen");
}

void exhibit_command(const CommandWords& line) {
  static constexpr OptionWord<> kOptions[] = {{"interrupt", set_exhibit_interrupt},
                                              {"restart", set_exhibit_restart},
                                              {"test", run_test_show},
                                              {"fullscreen", fill_screen}};
  run_option(kOptions, line);
}

/// The two input channels of this machine, which has none.
void abcd_command(const CommandWords&) {
  output_textf("%d %d\n", 0, 0);
}

}  // namespace

void register_exhibit_commands() {
  register_command("abcd", abcd_command);
  register_command("exhibit", exhibit_command);
  on_passive_motion(visitor_moves_mouse);
  on_motion(InputStep::PanelOverlay, [](int x, int y) {
    // Who drags is a visitor, too. Without a restart the line would run at every move, and spoil what he does.
    if (!exhibit.restart.empty()) visitor_moves_mouse(x, y);
    return false;
  });
}

}  // namespace vortikal
