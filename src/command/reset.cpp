#include "command/reset.h"

#include <utility>

#include "command/command.h"
#include "command/trust.h"
#include "core/borrowing.h"
#include "core/hooks.h"

namespace vortikal {

namespace {
HookList<ResetStep> steps;
std::vector<OptionOverShow> options_over_show;

/// What is measured, written and done in four dimensions needs no fresh start for a link of the program's own.
bool concerns_users_only(ResetStep step) {
  return step == ResetStep::Crossings || step == ResetStep::Exporters || step == ResetStep::FourD;
}

}  // namespace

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
    if (concerns_users_only(step) && !reset_is_users()) continue;
    steps.run_step(step);
  }
  if (borrower && borrower->after_reset) borrower->after_reset();
}

void add_option_over_show(OptionOverShow option) {
  options_over_show.push_back(std::move(option));
}
OptionsOverShow::OptionsOverShow() {
  for (const OptionOverShow& option : options_over_show) values_.push_back(option.get());
}
void OptionsOverShow::put_back(const OptionsOverShow& present) const {
  for (std::size_t k = 0; k < values_.size(); ++k) options_over_show[k].put_back(values_[k], present.values_[k]);
}

}  // namespace vortikal
