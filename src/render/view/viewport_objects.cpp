/*
 * Draws lines or a grid over the view, in window coordinates of half a pixel. A command collects
 * pen moves, lines, colours and widths in a list and chooses what is shown; a draw hook replays
 * the list from its start. Places stay text until then, so they follow a resized window. A reset
 * empties the list and hides both.
 */
#include "render/view/viewport_objects.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/reset.h"
#include "core/output.h"
#include "core/parameters.h"
#include "render/appearance/colour.h"
#include "render/appearance/gl_options.h"
#include "render/specials/axes_and_grid.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

bool shown = false, grid = false;  ///< the grid, or the drawing
bool debug = false;

// Which fields count depends on the kind: x and y for pen steps, colour or width for the two
// others, which leave the pen where it is.
struct ViewportObject {
  enum Kind { MoveTo, LineTo, Colour, Width } kind;
  std::string x, y;  ///< places as they were typed
  Vector3 colour;
  double width = 0;
  bool moves_pen() const { return kind == MoveTo || kind == LineTo; }
};
std::vector<ViewportObject> drawing;

/// A place in half pixels from the middle of a window that is `size` pixels wide: "p50" per cent, "<10" pixels from the
/// left or lower edge, ">10" from the other one, else half pixels from the middle.
double coordinate(const std::string& word, double size) {
  std::string digits = word;
  std::erase_if(digits, [](char c) { return c == 'p' || c == '<' || c == '>'; });
  const double v = std::strtod(digits.c_str(), nullptr);
  // In a window 800 wide the range is -800 to 800: "p25" gives 800 * (0.5 - 1) = -400, "<10" gives
  // 20 - 800 = -780, ">10" gives 780 and a bare 30 stays 30. A word without digits counts as 0.
  switch (word.empty() ? '\0' : word[0]) {
    case 'p':
      return size * (2 * v / 100 - 1);
    case '<':
      return 2 * v - size;
    case '>':
      return size - 2 * v;
    default:
      return v;
  }
}

void draw_lines(double width, double height) {
  if (debug) output_textf("size of com is %d\n", int(drawing.size()));
  const auto place = [&](const ViewportObject& step) {
    return Vector3{coordinate(step.x, width), coordinate(step.y, height), 0};
  };
  // The pen begins where it ends, so that a figure closes by itself.
  Vector3 pen;
  // Three steps lineto A, B, C thus draw CA, AB and BC. If the first pen step is a moveto, it
  // replaces this starting place and no closing line appears.
  for (const ViewportObject& step : drawing)
    if (step.moves_pen()) pen = place(step);
  for (const ViewportObject& step : drawing) {
    if (step.kind == ViewportObject::Colour) glColor3d(step.colour.x, step.colour.y, step.colour.z);
    // GL refuses a width of 0 or less with an error, hence the floor of 0.1.
    if (step.kind == ViewportObject::Width) glLineWidth(float(std::max(step.width, 0.1) * line_width_scale));
    if (!step.moves_pen()) continue;
    const Vector3 to = place(step);
    if (step.kind == ViewportObject::LineTo) {
      glBegin(GL_LINES);
      glVertex3dv(&pen.x);
      glVertex3dv(&to.x);
      glEnd();
    }
    pen = to;
  }
}

void draw_viewport_objects() {
  if (debug) output_text("draw_viewport_objects\n");
  if (!shown) return;
  const double width = windows[kViewWindow].width, height = windows[kViewWindow].height;
  for (const GLenum matrix : {GL_PROJECTION, GL_MODELVIEW}) {
    glMatrixMode(matrix);
    glPushMatrix();
    glLoadIdentity();
  }
  // The loop ends with GL_MODELVIEW current, so the scale to half pixels lands there, over an
  // identity projection.
  glOrtho(-width, width, -height, height, -5, 5);
  // Colour, line width and the features switched off here come back with glPopAttrib, so that
  // later draw steps don't inherit them.
  glPushAttrib(GL_CURRENT_BIT | GL_LIGHTING_BIT | GL_LINE_BIT | GL_ENABLE_BIT);
  for (const GLenum feature : {GL_LIGHTING, GL_DEPTH_TEST, GL_TEXTURE_2D, GL_FOG}) glDisable(feature);
  gl_text_colour(0xffffffff);
  glLineWidth(float(line_width_scale));
  if (grid) {
    const double scale = std::min(width, height) * 0.095803;
    glScaled(scale, scale, 0);  // the height of the grid means nothing here
    draw_rect_grid(special_colours.colG, special_colours.colg, par.grmajor, par.grminor, par.grsize);
  } else {
    draw_lines(width, height);
  }
  glPopAttrib();
  for (const GLenum matrix : {GL_PROJECTION, GL_MODELVIEW}) {
    glMatrixMode(matrix);
    glPopMatrix();
  }
}

void add_colour(const CommandWords& line) {
  Vector3 colour;
  if (line.count() != 2) {
    colour = line.vector(2);
  } else {
    // A single word is a colour specification; one that can't be parsed adds no step.
    const auto spec = parse_colour_spec(line.word(2));
    if (!spec) return;
    colour = {spec->colour.red, spec->colour.green, spec->colour.blue};
  }
  drawing.push_back({ViewportObject::Colour, "", "", colour, 0});
}

void vpshow_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  const bool place = word == "moveto" || word == "lineto";
  if (place && line.count() != 3) return report_message("!needs two places; one with > must be in quotes");
  if (word == "none")
    shown = false;
  else if (word == "grid")
    shown = grid = true;
  else if (word == "draw")
    shown = true, grid = false, drawing.clear();
  else if (place)
    drawing.push_back(
        {word == "moveto" ? ViewportObject::MoveTo : ViewportObject::LineTo, line.word(2), line.word(3), {}, 0});
  else if (word == "width")
    drawing.push_back({ViewportObject::Width, "", "", {}, line.real(2)});
  else if (word == "colour")
    add_colour(line);
  else if (word == "debug")
    debug = !debug;
  else
    output_textf("unknown option `%s'\n", word.c_str());
}

}  // namespace

void register_viewport_objects() {
  register_command("vpshow", vpshow_command);
  // The flag for the grid may keep its value: both words that show something set it anew.
  add_reset_hook(ResetStep::Collections, [] {
    shown = false;
    drawing.clear();
  });
  off_in_shows(shown);
  on_draw(DrawStep::Readouts, draw_viewport_objects);
}

}  // namespace vortikal
