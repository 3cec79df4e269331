/*
 * Keeps the latest values in a ring and draws them as a strip chart over the view window.
 * `plot_add_value` overwrites the oldest place, and `plot_draw` reads the ring from the oldest
 * value on, so the curve moves left once the ring is full. The ring is empty until `plot
 * numvalues` gives it a size, and until then added values are dropped. Showing the chart and
 * collecting values are separate: values are taken while it is off too.
 */
#include "dynamics/watch/plot.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>
#include <vector>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/time.h"
#include "render/appearance/gl_options.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

constexpr int kFewestValues = 40, kMostValues = 10000;

/// The strip chart of the latest values, in window pixels.
struct {
  bool on = false, points = false;
  std::vector<double> values;  ///< a ring
  unsigned written = 0;        ///< values since the last reset; the next one goes to this place of the ring
  double x = 25, y = 25;       ///< of the corner
  double scale = 1;
} plot;

/// The ring's place of the oldest value.
std::size_t oldest_value() {
  // Once the ring has gone round, the next place to write holds the oldest value: after 45 values
  // in 40 places that is 45 % 40 = 5. Before that the curve starts at place 0.
  return plot.written > plot.values.size() ? plot.written % plot.values.size() : 0;
}

void plot_reset() {
  plot.on = false;
  // The old values stay in the ring and are shown until new ones replace them; `plot_clear` sets
  // them to zero as well.
  plot.written = 0;
}

void set_number_of_values(const CommandWords& line) {
  if (line.count() >= 2) {
    int n = line.integer(2);
    if (n < kFewestValues || n > kMostValues) {
      // A number out of range is replaced by one that fills the window to the right of the corner,
      // less 5 pixels: a width of 800 and x = 25 give 770.
      n = std::max(windows[kViewWindow].width - round_to_int(plot.x + 5), kFewestValues);
      output_textf("using `plot numvalues %d'\n", n);
    }
    // A new size also empties the curve, since the places of the old ring would no longer fit the
    // count.
    plot.values.assign(n, 0);
    plot.written = 0;
  }
  output_textf("plotting %zu values\n", plot.values.size());
}
void set_origin(const CommandWords& line) {
  if (line.count() >= 3) std::tie(plot.x, plot.y) = std::pair(line.real(2), line.real(3));
  output_textf("plot origin is set to (%f, %f)\n", plot.x, plot.y);
}
void set_scale(const CommandWords& line) {
  if (line.count() >= 2) plot.scale = line.real(2);
  output_textf("plot scale is set to %f\n", plot.scale);
}

constexpr OptionWord<> kOptions[] = {
    {"init", [](const CommandWords&) { plot_reset(); }},
    {"on", [](const CommandWords&) { plot.on = true; }},
    {"off", [](const CommandWords&) { plot.on = false; }},
    {"toggle", [](const CommandWords&) { plot.on = !plot.on; }},
    {"numvalues", set_number_of_values},
    {"origin", set_origin},
    {"scale", set_scale},
    {"sine", [](const CommandWords&) { plot_add_value((std::sin(9.686577348568528 * elapsed_seconds()) + 1) * 108); }},
    {"lines", [](const CommandWords&) { plot.points = false; }},
    {"points", [](const CommandWords&) { plot.points = true; }},
};

void plot_command(const CommandWords& line) {
  if (!program.graphics) return;
  if (!run_option(kOptions, line)) report_messagef("!unknown option `%s'", line.word(1).c_str());
}

void plot_draw() {
  if (!plot.on) return;
  // The chart lies flat on the window, whatever the view is.
  glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT | GL_LINE_BIT | GL_POINT_BIT);
  glLineWidth(float(line_width_scale));
  glPointSize(float(line_width_scale));
  glDisable(GL_LIGHTING);
  glDisable(GL_DEPTH_TEST);
  glDisable(GL_TEXTURE_2D);
  glMatrixMode(GL_PROJECTION);
  glPushMatrix();
  glLoadIdentity();
  // One unit is one pixel, with the origin at the lower left.
  glOrtho(0, windows[kViewWindow].width, 0, windows[kViewWindow].height, -1, 1);
  glMatrixMode(GL_MODELVIEW);
  glPushMatrix();
  glLoadIdentity();
  glTranslated(plot.x, plot.y, 0);
  // Only the height is scaled, so successive values stay one pixel apart.
  glScaled(1, plot.scale, 0);
  gl_text_colour(0xffffffff);
  glBegin(GL_LINE_STRIP);
  glVertex2d(0, 200);
  glVertex2d(0, 0);
  glVertex2d(800, 0);
  glEnd();
  glBegin(plot.points ? GL_POINTS : GL_LINE_STRIP);
  // With no values the loop doesn't run, so neither remainder divides by zero.
  for (std::size_t i = 0, n = plot.values.size(); i < n; ++i)
    glVertex2d(double(i), plot.values[(oldest_value() + i) % n]);
  glEnd();
  glPopMatrix();
  glMatrixMode(GL_PROJECTION);
  glPopMatrix();
  // The attributes saved above don't include the matrix mode, so it is set back by hand.
  glMatrixMode(GL_MODELVIEW);
  glPopAttrib();
}

}  // namespace

void plot_clear() {
  // Keeps the size of the ring.
  plot.values.assign(plot.values.size(), 0);
  plot.written = 0;
}

void plot_add_value(double value) {
  // An empty ring would make the remainder below divide by zero.
  if (plot.values.empty()) return;
  // The chart shows magnitudes: -3 is drawn as 3.
  plot.values[plot.written++ % plot.values.size()] = std::fabs(value);
}

void register_plot_commands() {
  register_command("plot", plot_command);
  add_reset_hook(ResetStep::Collections, plot_reset);
  on_draw(DrawStep::Texts, plot_draw);
}

}  // namespace vortikal
