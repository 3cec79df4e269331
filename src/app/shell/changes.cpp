/*
 * Decides when the view and the control panel are drawn anew. Two watches find changed parameters,
 * and two flags of doubt stand for changes that no parameter shows. After each command the view is
 * looked at straight away, while the panel waits for `show_changes` or `show_idle_changes`.
 */
#include "app/shell/changes.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "app/shell/timers.h"
#include "app/shell/windows.h"
#include "command/language.h"
#include "command/parameters.h"
#include "core/borrowing.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

Slot<void()> parameters_changed;

namespace {

/// Whatever their arguments, these commands leave the view alone, or run others that count by themselves.
constexpr std::string_view kChangeNothing[] = {"echo", "param", "help", "date",    "nop",    "nap",
                                               "if",   "until", "disp", "display", "imgout", "showpnm"};
/// Without arguments these only answer. A name that is missing here costs one frame and no more.
constexpr std::string_view kOnlyAnswer[] = {"alias",  "tfunc", "timer", "info",  "coords", "cominf",   "stats",
                                            "length", "rog",   "cofm",  "angle", "acn",    "thickness"};

// The count leaves out the command's own name: `timer` alone has 0 and only answers, but with an
// argument it puts the view in doubt.
bool leaves_view_alone(const CommandWords& line) {
  return std::ranges::count(kChangeNothing, line.word(0)) ||
         (line.count() == 0 && std::ranges::count(kOnlyAnswer, line.word(0)));
}

ParameterWatch of_view({&par.nbeads, &par.ncomps}), of_panel;  // the link tells of itself
bool view_in_doubt = false, panel_in_doubt = false;
bool command_ran = false;

}  // namespace

void note_possible_change() {
  view_in_doubt = panel_in_doubt = true;
}

// `dirty` stays up until a frame is shown, so this can be true without a new change.
bool check_for_dirt() {
  if (of_view.changed()) {
    par.dirty = 1;
    parameters_changed();
    if (par.Debug >= 4) output_text("check_for_dirt () finds dirt.\n");
  }
  return par.dirty;
}

// The check comes first in the condition, so that `parameters_changed` is called even when another
// reason would do.
void redisplay_if_dirty() {
  if (check_for_dirt() || par.locdirty || view_in_doubt) redisplay_view();
  view_in_doubt = false;
}

// The scene is settled without graphics too. Lowering `command_ran` keeps the next idle round from
// counting the same commands again.
void show_changes() {
  settle_scene();
  if (!program.graphics) return;
  command_ran = false;
  redisplay_if_dirty();
  // Taken down before the test below, where a changed parameter would skip it and leave the flag
  // up for a second update.
  const bool in_doubt = std::exchange(panel_in_doubt, false);
  if (of_panel.changed() || in_doubt) update_sliders();
}

// Doubt about the panel is left standing here for the next `show_changes`.
void show_idle_changes() {
  if (!program.graphics || !std::exchange(command_ran, false)) return;
  redisplay_if_dirty();
  if (draw_panel_when_idle() && of_panel.changed()) update_sliders();
}

void register_change_watch() {
  after_command = [](const CommandWords& line) {
    command_ran = true;
    if (!leaves_view_alone(line)) note_possible_change();
    redisplay_if_dirty();
  };
}

}  // namespace vortikal
