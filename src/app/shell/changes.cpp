#include "app/shell/changes.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <utility>
#include <vector>

#include "app/shell/modes.h"
#include "app/shell/timers.h"
#include "app/shell/windows.h"
#include "command/language.h"
#include "command/parameters.h"
#include "core/program.h"

namespace vortikal {

namespace {

/// Commands that only answer, write or run others. A name that is missing here costs one frame and no more.
constexpr std::string_view kLeaveViewAlone[] = {
    "echo",  "param",  "alias",  "help", "date",   "nop",    "nap",   "if",   "until",  "read",
    "tfunc", "timer",  "disp",   "info", "coords", "cominf", "stats", "save", "length", "rog",
    "cofm",  "writhe", "lnknum", "acn",  "xing",   "dowker", "gauss", "alex", "homfly", "thickness"};

/// What a window was last drawn from.
class Shown {
 public:
  bool in_doubt = false;

  /// Takes the present values; true when they differ from the last ones.
  bool update() {
    std::vector<double> now{double(interaction_mode())};
    for (const ParameterRecord& parameter : parameter_table())
      if (!is_result_of_drawing(parameter.value)) now.push_back(param_get(parameter));
    // By bits, or a NaN would be a change for ever.
    const bool same =
        now.size() == values_.size() && !std::memcmp(now.data(), values_.data(), now.size() * sizeof now[0]);
    values_ = std::move(now);
    return !same;
  }

 private:
  static bool is_result_of_drawing(const void* value) {
    const void* const results[] = {&par.dirty, &par.locdirty, &par.fps};
    return std::ranges::count(results, value) > 0;
  }
  std::vector<double> values_;
};
Shown view_shown, panel_shown;
bool command_ran = false;

void show_view_changes() {
  check_redraw();
  if (view_shown.update() || par.dirty || par.locdirty) redisplay_view();
  if (std::exchange(view_shown.in_doubt, false)) redisplay_window(kViewWindow);
}

}  // namespace

void note_possible_change() {
  view_shown.in_doubt = panel_shown.in_doubt = true;
}

void note_view_drawn() {
  view_shown.update();
  view_shown.in_doubt = false;
}

void show_changes() {
  if (!program.graphics) return;
  command_ran = false;
  show_view_changes();
  const bool in_doubt = std::exchange(panel_shown.in_doubt, false);
  if (panel_shown.update() || in_doubt) update_sliders();
}

void show_idle_changes() {
  if (!program.graphics || !std::exchange(command_ran, false)) return;
  show_view_changes();
  if (draw_panel_when_idle() && panel_shown.update()) update_sliders();
}

void register_change_watch() {
  // Before the command, so that a frame which it draws itself is the last one.
  before_command = [](std::string_view name) {
    command_ran = true;
    if (!std::ranges::count(kLeaveViewAlone, name)) note_possible_change();
  };
}

}  // namespace vortikal
