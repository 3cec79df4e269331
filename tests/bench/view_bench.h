#pragma once

#include <cmath>
#include <ctime>
#include <vector>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/view_window.h"
#include "app/startup.h"
#include "core/link.h"
#include "core/numbers.h"

namespace vortikal {

/// The view window with a torus knot of this many beads; false where there is no display.
inline bool show_knot(int beads) {
  static const bool open = [] {
    start_program_core();
    return open_view_window();
  }();
  if (!open) return false;
  clear_link();
  std::vector<Vector3> points;
  for (int i = 0; i < beads; ++i) {
    const double t = 2 * kPi * i / beads, r = 8 + 2.5 * std::cos(51 * t);
    points.push_back({r * std::cos(20 * t), r * std::sin(20 * t), 2.5 * std::sin(51 * t)});
  }
  append_component(points, true);
  return true;
}

/// The time that this thread works on a frame; others may use the machine too.
inline double seconds_of_frame() {
  const auto worked = [] {
    timespec t;
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
    return double(t.tv_sec) + 1e-9 * double(t.tv_nsec);
  };
  const double start = worked();
  const CurrentWindow view(windows[kViewWindow].id);
  display_view();
  glFinish();
  return worked() - start;
}

}  // namespace vortikal
