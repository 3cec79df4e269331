/*
 * Draws small pictures of the link inside the control panel's window. The hook
 * `draw_panel_portals` leads to `draw_portals`, which sets up the GL state once, draws each portal
 * whose mask fits the page, and puts the state back for the panel. A portal gets its own viewport,
 * background and projection but shares the view's rotation, so after the view is drawn the panel
 * is asked to draw itself again if its page has portals.
 */
#include "render/view/portals.h"

#include <algorithm>
#include <array>
#include <vector>

#include <GL/freeglut.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/reset.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "panel/toolkit/panel_drawing.h"
#include "panel/toolkit/panel_window.h"
#include "render/camera/camera.h"
#include "render/draw/display_functions.h"
#include "render/draw/draw_knot.h"

namespace vortikal {

namespace {

struct Portal {
  std::string name;
  int tag;
  unsigned panels;
  double x, y, width, height;  ///< panel units from the lower left corner
  const double* vscale;        ///< of its own, or null
};
// Names need not differ: `portal test` twice adds three more, and `set_portal_vscale` then reaches
// the first of a name.
std::vector<Portal> portals;

struct {
  float diffuse = 1, specular = 1;
} light;

bool has_portals(unsigned panel) {
  return std::any_of(portals.begin(), portals.end(), [&](const Portal& portal) { return portal.panels & panel; });
}

// Must run while the modelview matrix is the identity, since GL turns a light's position by the
// matrix of that moment; set later, the light would turn with the link. The 0 at the end of
// `kFromTheViewer` makes it a direction.
void set_light() {
  const auto grey = [](float level) { return std::array{level, level, level, 1.0f}; };
  constexpr float kFromTheViewer[] = {0, 0, 1, 0};
  glEnable(GL_LIGHTING);
  for (int i = 1; i < 8; ++i) glDisable(GLenum(GL_LIGHT0 + i));
  glEnable(GL_LIGHT0);
  glLightfv(GL_LIGHT0, GL_AMBIENT, grey(0).data());
  glLightfv(GL_LIGHT0, GL_DIFFUSE, grey(light.diffuse).data());
  glLightfv(GL_LIGHT0, GL_SPECULAR, grey(light.specular).data());
  glLightfv(GL_LIGHT0, GL_POSITION, kFromTheViewer);
}

/// With a zoom of its own the link stays in the middle, since the view is zoomed and shifted for something else.
void drawArena(const double* own_scale) {
  const double scale = own_scale ? *own_scale : par.vscale;
  // GL applies the last call first: the link is scaled, turned, shifted and then moved 8 away from
  // the eye, which lies between the planes at 1 and 28. Since the shift follows the turn, it runs
  // along the screen's axes.
  glTranslated(0, 0, -8);
  if (!own_scale) glTranslated(par.trx, par.try_, par.trz);
  glMultMatrixd(view.rotation_matrix.m.data());
  glScaled(scale, scale, scale);
  follow_handedness();
  check_gl_error("drawArena a");
  draw_scene();
  check_gl_error("drawArena b");
}

void drawPortal(const Portal& portal) {
  check_gl_error("start drawPortal");
  const WindowRecord& window = windows[kPanelWindow];
  // The panel counts as 160 units wide: in a window of 320 pixels a portal of 50 units at x = 54
  // covers 100 pixels from 108 on.
  const double unit = window.width / 160.0;
  const int x = round_to_int(portal.x * unit), y = round_to_int(portal.y * unit),
            width = round_to_int(portal.width * unit), height = round_to_int(portal.height * unit);
  // Less than a pixel leaves nothing to draw, and a height of 0 would be divided by below.
  if (width < 1 || height < 1) return;
  glViewport(x, y, width, height);
  glScissor(x, y, width, height);
  // `glClear` pays no heed to the viewport; without the scissor it would wipe the whole panel.
  glEnable(GL_SCISSOR_TEST);
  check_gl_error("drawPortal a");
  gl_clear_colour_packed(par.background);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  check_gl_error("drawPortal b");

  glMatrixMode(GL_PROJECTION);
  glLoadIdentity();
  gluPerspective(60, double(width) / height, 1, 28);
  glMatrixMode(GL_MODELVIEW);
  glLoadIdentity();
  set_light();
  check_gl_error("drawPortal c");
  drawArena(portal.vscale);
  check_gl_error("end drawPortal");
}

// The command.

/// In a row at the bottom of the present page.
void add_test_portals() {
  constexpr double kSize = 50, kGap = 2;
  int tag = 0;
  for (const char* name : {"Pluto", "Mars", "Venus"}) {
    // Tags 0, 1 and 2 start at 2, 54 and 106; the last portal ends at 156 of the 160 units.
    add_arena_portal(name, tag, current_panel(), kGap + (kSize + kGap) * tag, kGap, kSize, kSize);
    ++tag;
  }
}

/// GLUT counts windows from 1, in the order in which they were opened.
void print_window_size(int id) {
  if (!program.graphics) return;
  const CurrentWindow current(id);
  if (glutGetWindow() != id) return report_messagef("!there is no window %d", id);
  output_textf("set %d %dx%d\n", id, glutGet(GLUT_WINDOW_WIDTH), glutGet(GLUT_WINDOW_HEIGHT));
}

/// The portals themselves stay lit: they set their own light.
void unlight_view() {
  if (!program.graphics) return;
  const CurrentWindow current(windows[kViewWindow].id);
  glDisable(GL_LIGHTING);
}

void portal_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word == "init") portals.clear();
  if (word == "ds") light = {float(line.real(2)), float(line.real(3))};
  if (word == "add" && line.count() != 2)
    output_text("portal add p\nor\nportal add AB\nwhere A,B = x|y|z|X|Y|Z and A not parallel to B\n");
  if (word == "test") add_test_portals();
  if (word == "draw") unlight_view();
  if (word == "set") print_window_size(line.integer(2));
  redisplay_window(kPanelWindow);
}

void draw_portals(unsigned panel) {
  if (!program.graphics || !par.Drawing || !has_portals(panel)) return;
  const WholeDrawing whole;
  glPushAttrib(GL_ALL_ATTRIB_BITS);
  for (const GLenum feature : {GL_BLEND, GL_TEXTURE_2D, GL_FOG, GL_CULL_FACE}) glDisable(feature);
  for (const GLenum feature : {GL_DEPTH_TEST, GL_NORMALIZE}) glEnable(feature);
  glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
  glShadeModel(GL_SMOOTH);
  // The pushed attributes don't cover the matrices, so those are pushed one by one.
  for (const GLenum matrix : {GL_PROJECTION, GL_MODELVIEW}) {
    glMatrixMode(matrix);
    glPushMatrix();
  }
  for (const Portal& portal : portals)
    if (portal.panels & panel) drawPortal(portal);
  // Brings back the earlier matrix mode too, so the mode is named again ahead of each pop.
  glPopAttrib();
  glMatrixMode(GL_MODELVIEW);
  glPopMatrix();
  check_gl_error("after pop 1");
  glMatrixMode(GL_PROJECTION);
  glPopMatrix();
  glMatrixMode(GL_MODELVIEW);
  check_gl_error("after pop 2");
}

}  // namespace

void add_arena_portal(const std::string& name, int tag, unsigned panels, double x, double y, double width,
                      double height) {
  portals.push_back({name, tag, panels, x, y, width, height, nullptr});
}

// Keeps the pointer, not the number: it must stay valid as long as the portal is drawn with it.
// Null returns the portal to the zoom of the view.
void set_portal_vscale(const std::string& name, const double* vscale) {
  for (Portal& portal : portals)
    if (portal.name == name) return void(portal.vscale = vscale);
  report_messagef("no portal named `%s'", name.c_str());
}

void register_portals() {
  register_command("portal", portal_command);
  draw_panel_portals = draw_portals;
  add_reset_hook(ResetStep::DrawingMode, [] { light = {}; });
  on_draw(DrawStep::Accumulation, [] {  // they show every change of the view
    if (has_portals(current_panel())) redisplay_window(kPanelWindow);
  });
}

}  // namespace vortikal
