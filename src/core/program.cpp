#include "core/program.h"

#include <csignal>

#include "core/parameters.h"

namespace vortikal {

ParameterValues par;
Program program;
Slot<void()> pump_window_events;
Slot<void()> post_view_redisplay;

namespace {
volatile std::sig_atomic_t interrupt_requested = 0;
}

bool user_interrupt_requested() {
  return interrupt_requested || !program.running;
}
void request_user_interrupt() {
  interrupt_requested = 1;
}
void clear_user_interrupt() {
  interrupt_requested = 0;
}

void redisplay_view() {
  par.dirty = 1;
  post_view_redisplay();
}

}  // namespace vortikal
