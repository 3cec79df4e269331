/*
 * Takes intervals from a steady clock and printed dates from the system clock. Stopwatches and
 * delays count on elapsed_seconds, while picture_seconds returns the held moment for as long as
 * the outermost HeldMoment lives.
 */
#include "core/time.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <ctime>
#include <optional>
#include <thread>

#include "core/program.h"

namespace vortikal {

namespace {

// Empty means that pictures follow the running clock.
std::optional<double> held_moment;

std::string format_time(const char* format, bool universal) {
  const std::time_t now = std::time(nullptr);
  std::tm parts{};
  universal ? gmtime_r(&now, &parts) : localtime_r(&now, &parts);
  char text[128];
  // strftime returns the length, and 0 when the text doesn't fit, which gives an empty string.
  return {text, std::strftime(text, sizeof text, format, &parts)};
}

}  // namespace

double elapsed_seconds() {
  static const auto program_start = std::chrono::steady_clock::now();  // static stopwatches ask before `main`
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - program_start).count();
}
int elapsed_milliseconds() {
  return int(std::lround(elapsed_seconds() * 1000));
}

double picture_seconds() {
  return held_moment ? *held_moment : elapsed_seconds();
}
// A nested object finds the moment set and leaves it alone, so its destructor can't release the
// clock early.
HeldMoment::HeldMoment() : outermost_(!held_moment) {
  if (outermost_) held_moment = elapsed_seconds();
}
HeldMoment::~HeldMoment() {
  if (outermost_) held_moment.reset();
}

Stopwatch user_timer, load_timer, save_timer;

void delay_seconds(double seconds) {
  const Stopwatch watch;
  // Naps last at most 5 ms, so windows and an interrupt are served in between.
  for (double left; (left = seconds - watch.seconds()) > 0 && !user_interrupt_requested(); pump_window_events())
    std::this_thread::sleep_for(std::chrono::duration<double>(std::min(left, 0.005)));
}

std::string date_string() {
  return format_time("%a %e %b %Y %T %Z", false);
}
std::string local_date_string() {
  return format_time("%c %Z", false);
}
std::string utc_time_stamp() {
  return format_time("%Y-%m-%d %H:%M:%S UTC", true);
}

}  // namespace vortikal
