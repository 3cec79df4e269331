// An example of a plug-in with a function of its own. `plugin load star', then `plugin call star 7' draws a star with
// seven points in one stroke.

#include <cmath>
#include <cstdlib>

#include "bridge/peers/plugin_interface.h"

namespace {

double* (*start_component)(int n);
int (*finish_component)();

}  // namespace

extern "C" void draw_star(const char* text) {
  constexpr int kBeadsPerPoint = 16;
  const int points = std::atoi(text);
  if (points < 3 || points > 99 || points % 2 == 0) return;  // others take more than one stroke
  const int beads = kBeadsPerPoint * points;
  double* p = start_component(beads);
  if (!p) return;
  for (int i = 0; i < beads; ++i) {
    const double t = 2 * std::acos(-1.0) * i / beads;
    const double radius = 7 + 3.5 * std::cos(points * t);  // twice around, so that each stroke goes over and under
    *p++ = radius * std::sin(2 * t);
    *p++ = radius * std::cos(2 * t);
    *p++ = 2 * std::sin(points * t);
  }
  finish_component();
}

extern "C" void init(int, const char*, PluginNameCallback name_callback, PluginLookup lookup) {
  start_component = reinterpret_cast<double* (*)(int)>(lookup("start_component"));
  finish_component = reinterpret_cast<int (*)()>(lookup("finish_component"));
  name_callback("draw_star");
}
