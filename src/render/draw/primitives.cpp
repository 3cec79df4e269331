/*
 * Sends geometry through a table of function pointers to the place where it is wanted. Each
 * default hook hands its call to the screen batch while there is one, else to OpenGL if the
 * program has graphics, else drops it. Drawing code calls the replaceable table `pfun`, which
 * starts as a copy of the constant screen table, so the defaults can be put back at any time.
 */
#include "render/draw/primitives.h"

#include <GL/gl.h>

#include "core/program.h"
#include "render/draw/kept_geometry.h"

namespace vortikal {

void do_nothing() {}
void do_nothing_with_vect(const Vector3&) {}

namespace {

// Each looks whether there is a window, so that one table serves with and without graphics.
template <GLenum kind>
void gl_begin() {
  // The batch is not told `kind`: polygons, quads and lines all reach it as the same begin().
  if (screen_batch)
    screen_batch->begin();
  else if (program.graphics)
    glBegin(kind);
}
void gl_end() {
  if (screen_batch)
    screen_batch->end();
  else if (program.graphics)
    glEnd();
}
void gl_normal(const Vector3& v) {
  if (screen_batch)
    screen_batch->normal(v);
  else if (program.graphics)
    glNormal3d(v.x, v.y, v.z);
}
void gl_vertex(const Vector3& v) {
  if (screen_batch)
    screen_batch->vertex(v);
  else if (program.graphics)
    glVertex3d(v.x, v.y, v.z);
}

constexpr PrimitiveTable kScreen{.normal = gl_normal,
                                 .vertex = gl_vertex,
                                 .begin_polygon = gl_begin<GL_POLYGON>,
                                 .end_polygon = gl_end,
                                 .begin_quad = gl_begin<GL_QUADS>,
                                 .end_quad = gl_end,
                                 .begin_lines = gl_begin<GL_LINE_STRIP>,
                                 .end_lines = gl_end,
                                 .begin_closedline = gl_begin<GL_LINE_LOOP>,
                                 .end_closedline = gl_end};
constexpr PrimitiveTable kNowhere{do_nothing_with_vect, do_nothing_with_vect, do_nothing, do_nothing, do_nothing,
                                  do_nothing,           do_nothing,           do_nothing, do_nothing, do_nothing};

}  // namespace

// A copy, so that replacing single hooks here leaves kScreen as it is.
PrimitiveTable pfun = kScreen;
const PrimitiveTable& default_primitives() {
  return kScreen;
}
const PrimitiveTable& no_primitives() {
  return kNowhere;
}

void emit_line(const Vector3& a, const Vector3& b) {
  pfun.begin_lines();
  pfun.vertex(a), pfun.vertex(b);
  pfun.end_lines();
}

}  // namespace vortikal
