#pragma once

#include <string>

namespace vortikal {

double elapsed_seconds();  ///< since the program started
int elapsed_milliseconds();

/// The moment at which a picture shows what moves by itself. It stands still while a `HeldMoment` lives, so that both
/// eyes and all tiles of a picture fit together.
double picture_seconds();
class HeldMoment {
 public:
  HeldMoment();
  ~HeldMoment();
  HeldMoment(const HeldMoment&) = delete;
  HeldMoment& operator=(const HeldMoment&) = delete;

 private:
  const bool outermost_;
};

class Stopwatch {
 public:
  Stopwatch() { restart(); }
  void restart() { start_ = elapsed_seconds(); }
  double seconds() const { return elapsed_seconds() - start_; }
  double seconds_at(double now) const { return now - start_; }

 private:
  double start_;
};
/// Windows answer in the meantime, and the user can break it off.
void delay_seconds(double seconds);

/// Started by the command `timer start`, by every load and by every save.
extern Stopwatch user_timer, load_timer, save_timer;

std::string date_string();        ///< "%a %e %b %Y %T %Z"
std::string local_date_string();  ///< "%c %Z"
std::string utc_time_stamp();     ///< "2026-01-31 12:00:00 UTC"

}  // namespace vortikal
