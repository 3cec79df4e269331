#include "scenery/objects/crossing_sphere.h"

#include <algorithm>
#include <cmath>

#include <GL/gl.h>

#include "app/shell/timers.h"
#include "command/options.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/crossings.h"
#include "platform/gl_objects.h"
#include "render/appearance/colour.h"
#include "render/specials/icosphere.h"

namespace vortikal {

namespace {

struct SphereSettings {
  bool shown = false;
  int level = 4;                  ///< 20 x 4^level triangles
  int least = 0;                  ///< this many crossings are transparent
  double hue = 0, hue_step = 20;  ///< degrees
  double radius = 10;
  double seconds = 8;  ///< for building it
  int (*measure)(const Vector3&) = count_crossings;
};
SphereSettings sphere;
WindowDisplayList sphere_list;

/// The triangles of a sphere of radius 1, each in the colour of what is seen through it.
struct SphereBuilder {
  double expected;  ///< triangles
  int triangles = 0, colours = 0;
  double hue = 0, alpha = -1;  ///< of the present colour

  void crossing_sphere_triangle(const Vector3& a, const Vector3& b, const Vector3& c) {
    const int n = std::max(0, sphere.measure(vec_unit(a + b + c)) - sphere.least);
    const double new_hue = sphere.hue + std::min(n, 20) * sphere.hue_step, new_alpha = std::min(n, 3) / 4.0;
    if (new_hue != hue || new_alpha != alpha) {
      hue = new_hue, alpha = new_alpha;
      const Colour colour = hsv_to_rgb(hue, 1, 1);
      glColor4d(colour.red, colour.green, colour.blue, alpha);
      ++colours;
    }
    for (const Vector3& p : {a, b, c}) glVertex3d(p.x, p.y, p.z);
    // Not `show_progress`, which lets other windows draw: this happens in the middle of a frame.
    if (par.verbose >= 1 && triangles % 10220 == 0) output_textf("- %.0f%% ", 100 * triangles / expected);
    ++triangles;
  }
};

/// Seconds that the whole sphere would have taken when the time was too short, else 0.
double build_sphere() {
  const double expected = 20 * double(1L << (2 * sphere.level));
  if (par.verbose >= 1)
    output_textf("Generating scenery sphere at level %d, minimum xing number %d, hue start/incr = %.1f/%.1f...\n",
                 sphere.level, sphere.least, sphere.hue, sphere.hue_step);
  const Stopwatch watch;
  SphereBuilder builder{expected};
  glPushAttrib(GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT);
  glDisable(GL_LIGHTING);
  glEnable(GL_BLEND);
  glDepthMask(GL_FALSE);  // the far side is seen through the near one
  glBegin(GL_TRIANGLES);
  bool finished = false;
  try {
    const auto triangle = [&](const Vector3& a, const Vector3& b, const Vector3& c) {
      end_if_interrupted();
      builder.crossing_sphere_triangle(a, b, c);
    };
    finished = icosphere_subdivide(sphere.level, triangle, sphere.seconds);
  } catch (const Interrupted&) {
    // What there is stays, or the next frame would begin anew.
  }
  glEnd();
  glPopAttrib();
  const double took = watch.seconds();
  if (par.verbose >= 1)
    output_textf("\nDone!  (%.0f triangles (%d), %s)\n", expected, builder.colours, format_duration(took).c_str());
  return finished ? 0 : took * expected / std::max(1, builder.triangles);
}

double estimate = 0;  ///< seconds for the whole of a sphere that was stopped

void tell_needed_time() {
  read_own_script("icos_subd_timout.vxc");
  const double needed = estimate * 1.022;
  output_textf(
      "Current settings equivalent to `scenery acn time %.1f'\n"
      "Required time for subdivision level %d is about %s (%.0f secs),\n"
      "enter command `scenery acn time %.0f' to allow enough time.\n",
      sphere.seconds, sphere.level, format_duration(needed).c_str(), needed, std::ceil(needed));
}

// Options: their words follow `scenery acn`.

using Line = const CommandWords&;

void measure_by(int (*measure)(const Vector3&)) {
  sphere.measure = measure;
  sphere_list.invalidate();
}
void set_level(Line line) {
  constexpr int kMostLevel = 10;
  const int level = line.integer(2);
  if (level < 0 || level > kMostLevel) return report_messagef("!level must be from 0 to %d", kMostLevel);
  sphere.level = level;
  sphere_list.invalidate();
}
void set_least(Line line) {
  sphere.least = line.integer(2);
  sphere_list.invalidate();
}
void set_hue(Line line) {
  sphere.hue = line.real(2), sphere.hue_step = line.real(3);
  sphere_list.invalidate();
}
void set_time(Line line) {
  if (line.count() >= 2) {
    sphere.seconds = line.real(2);
    if (estimate > 0) sphere_list.invalidate();  // the sphere was stopped, and may now be finished
  }
  output_textf("Subdivision time limit set to %s (%.1f seconds).\n", format_duration(sphere.seconds).c_str(),
               sphere.seconds);
}

const OptionWord<> kSphereOptions[] = {{"off", [](Line) { sphere.shown = false; }},
                                       {"on", [](Line) { sphere.shown = true; }},
                                       {"time", set_time},
                                       {"level", set_level, "LEVEL"},
                                       {"minxing", set_least},
                                       {"hue", set_hue, "START STEP"},
                                       {"radius", [](Line line) { sphere.radius = line.real(2); }, "RADIUS"},
                                       {"acn", [](Line) { measure_by(count_crossings); }},
                                       {"bridge", [](Line) { report_message("!not implemented yet"); }},
                                       {"degree", [](Line) { measure_by(max_plane_intersections); }}};

}  // namespace

void draw_crossing_sphere() {
  if (!sphere.shown) return;
  glPushMatrix();
  glScaled(sphere.radius, sphere.radius, sphere.radius);
  sphere_list.draw([] {
    estimate = build_sphere();
    if (estimate > 0) after_delay(0, tell_needed_time);  // commands don't run in the middle of a frame
  });
  glPopMatrix();
}

void crossing_sphere_option(const CommandWords& line) {
  run_option(kSphereOptions, line.behind(1));
}

void reset_crossing_sphere() {
  sphere.shown = false;
  sphere.seconds = SphereSettings().seconds;
  sphere.measure = count_crossings;
  sphere_list.invalidate();
}

}  // namespace vortikal
