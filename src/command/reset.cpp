#include "command/reset.h"

#include "command/command.h"
#include "command/trust.h"
#include "core/borrowing.h"
#include "core/hooks.h"

namespace vortikal {

namespace {
HookList<ResetStep> steps;
}

void add_reset_hook(ResetStep step, void (*function)()) {
  steps.add(step, function);
}

bool reset_is_users() {
  return !running_own_lines() && !in_own_work();
}

void reset_all() {
  leave_link();
  const Borrower* borrower = scene_borrower();
  end_borrowing();
  for (int number = 0; number <= int(ResetStep::Others); ++number) {
    const ResetStep step = ResetStep(number);
    if (step == ResetStep::Camera && reset_keeps_view()) continue;
    steps.run_step(step);
  }
  if (borrower && borrower->after_reset) borrower->after_reset();
}

}  // namespace vortikal
