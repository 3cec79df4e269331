#include "core/program.h"

#include <csignal>
#include <ctime>
#include <exception>
#include <new>
#include <thread>

#include "core/output.h"
#include "core/parameters.h"

namespace vortikal {

ParameterValues par;
Program program;
Slot<void()> pump_window_events;
Slot<void()> post_view_redisplay;
Slot<bool()> interrupting_key_waits;

namespace {

volatile std::sig_atomic_t interrupt_requested = 0;
bool interrupt_told = false;

const std::thread::id main_thread = std::this_thread::get_id();
/// Seconds between two looks for a key. What takes less than the patience isn't cut at all: most frames.
constexpr double kLookInterval = 0.05, kPatience = 0.1;
double next_look = 0;

/// It costs a few nanoseconds, so that close loops can ask.
double coarse_seconds() {
  timespec now;
  ::clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
  return double(now.tv_sec) + 1e-9 * double(now.tv_nsec);
}
void look_for_key() {
  const double now = coarse_seconds();
  if (now < next_look) return;
  next_look = now + kLookInterval;
  if (interrupting_key_waits()) request_user_interrupt();
}

}  // namespace

bool user_interrupt_requested() {
  if (!interrupt_requested && interrupting_key_waits && std::this_thread::get_id() == main_thread) look_for_key();
  return interrupt_requested || !program.running;
}
void request_user_interrupt() {
  interrupt_requested = 1;
}
void clear_user_interrupt() {
  interrupt_requested = 0;
  interrupt_told = false;
  next_look = coarse_seconds() + kPatience;
}

bool run_guarded(std::string_view name, const std::function<void()>& work, Tells tells) {
  const std::string kept(name);
  const auto tell = [&](const char* format, const char* why = "") {
    if (tells != Tells::Nothing) report_messagef(format, kept.c_str(), why);
  };
  try {
    work();
    return true;
  } catch (const Interrupted&) {
    // What runs inside something else is told with it.
    if (tells == Tells::Everything && program.running && !interrupt_told) report_message("!interrupted");
    interrupt_told |= tells == Tells::Everything;
  } catch (const std::bad_alloc&) {
    tell("!not enough memory for `%s'");
  } catch (const std::exception& error) {
    tell("!`%s': %s", error.what());
  }
  return false;
}

void redisplay_view() {
  par.dirty = 1;
  post_view_redisplay();
}

}  // namespace vortikal
