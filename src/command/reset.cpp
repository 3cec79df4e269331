#include "command/reset.h"

#include "command/command.h"
#include "command/trust.h"
#include "core/borrowing.h"
#include "core/hooks.h"

namespace vortikal {

namespace {
HookList<ResetStep> steps;

/// The look, and all that the user has made, stay as they are.
bool makes_way_for_link(ResetStep step) {
  return step == ResetStep::Borrowers || step == ResetStep::Parameters || step == ResetStep::Forces ||
         step == ResetStep::Editing;
}

}  // namespace

void add_reset_hook(ResetStep step, void (*function)()) {
  steps.add(step, function);
}

bool reset_is_users() {
  return !running_own_lines() && !in_own_work();
}

void reset_all() {
  const Borrower* borrower = scene_borrower();
  end_borrowing();
  leave_link();
  for (int number = 0; number <= int(ResetStep::Others); ++number) {
    const ResetStep step = ResetStep(number);
    if (step == ResetStep::Camera && reset_keeps_view()) continue;
    if (!makes_way_for_link(step) && !reset_is_users()) continue;
    steps.run_step(step);
  }
  if (borrower && borrower->after_reset) borrower->after_reset();
}

}  // namespace vortikal
