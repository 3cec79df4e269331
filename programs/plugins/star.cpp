// An example of a plug-in with a function of its own. `plugin load star', then `plugin call star 7' draws a star with
// seven points in one stroke.

#include <cmath>
#include <cstdlib>

#include "bridge/plugin_interface.h"

namespace {

double* (*start_component)(int n);
int (*finish_component)();

}  // namespace

extern "C" void draw_star(const char* text) {
  const int points = std::atoi(text);
  if (points < 5 || points > 999 || points % 2 == 0) return;  // others take more than one stroke
  double* p = start_component(points);
  if (!p) return;
  const double step = 2 * std::acos(-1.0) * (points / 2) / points;
  for (int i = 0; i < points; ++i) {
    *p++ = 8 * std::sin(i * step);
    *p++ = 8 * std::cos(i * step);
    *p++ = i % 2 ? 1 : -1;  // the strokes pass over and under each other
  }
  finish_component();
}

extern "C" void init(int, const char*, PluginNameCallback name_callback, PluginLookup lookup) {
  start_component = reinterpret_cast<double* (*)(int)>(lookup("start_component"));
  finish_component = reinterpret_cast<int (*)()>(lookup("finish_component"));
  name_callback("draw_star");
}
