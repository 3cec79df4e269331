#include "command/reset.h"

#include "core/hooks.h"

namespace vortikal {

namespace {
HookList<ResetStep> steps;
}

void on_reset(ResetStep step, void (*function)()) {
  steps.add(step, function);
}

void reset_all() {
  for (int step = 0; step <= int(ResetStep::Others); ++step)
    if (ResetStep(step) != ResetStep::Camera || !reset_keeps_view()) steps.run_step(ResetStep(step));
}

}  // namespace vortikal
