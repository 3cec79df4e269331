#include "command/reset.h"

#include <utility>
#include <vector>

#include "command/command.h"
#include "command/lending.h"
#include "command/trust.h"
#include "core/borrowing.h"
#include "core/hooks.h"

namespace vortikal {

namespace {
HookList<ResetStep> steps;

std::vector<std::pair<bool*, bool>> users_switches;  ///< and whether a show has turned it off

/// A show of the program's own, such as the page Bench, starts with the usual look. Before a link with settings of its
/// own, as a graph of paths is, the look stays, too.
bool leaves_alone(ResetStep step) {
  using enum ResetStep;
  if (running_links_lines()) return step != Borrowers && step != Parameters && step != Forces && step != Editing;
  return step == Crossings || step == Collections || step == FourD || step == Exporters || step == Tangles;
}

}  // namespace

void add_reset_hook(ResetStep step, void (*function)()) {
  steps.add(step, function);
}

bool reset_is_users() {
  return !running_own_lines() && !in_own_work();
}

void off_in_shows(bool& shown) {
  users_switches.emplace_back(&shown, false);
}
void end_show() {
  change_users_settings([] {
    for (auto& [shown, off] : users_switches)
      if (std::exchange(off, false)) *shown = true;
  });
}

void reset_all() {
  const Borrower* borrower = scene_borrower();
  end_borrowing();
  leave_link();
  if (!running_links_lines())
    for (auto& [shown, off] : users_switches) {
      off = !reset_is_users() && (off || *shown);
      if (off) *shown = false;
    }
  for (int number = 0; number <= int(ResetStep::Others); ++number) {
    const ResetStep step = ResetStep(number);
    if (step == ResetStep::Camera && reset_keeps_view()) continue;
    if (!reset_is_users() && leaves_alone(step)) continue;
    steps.run_step(step);
  }
  if (borrower && borrower->after_reset) borrower->after_reset();
}

}  // namespace vortikal
