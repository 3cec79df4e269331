/*
 * Takes a profile from the beads of the link and sweeps it along the rounded corners of a
 * component, straight to OpenGL. The `trough` command fills the one shared `section` or prints it;
 * nothing is drawn until it holds enough points. For each new point of the path the drawing
 * carries on the frame from the one before, sets the profile into it as a ring and joins that ring
 * to the last one with quads.
 */
#include "render/draw/trough.h"

#include <vector>

#include <GL/gl.h>

#include "command/command.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/draw/draw_knot.h"
#include "render/draw/swept_tube.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

struct TroughSection {
  std::vector<Vector3> points;  ///< x and y in tube radii
  bool open = false;
};
TroughSection section;

/// The path along which the profile moves: the rounded corners of the beads, without those at open ends.
std::vector<Vector3> trough_path(const ComponentRecord& c) {
  const int inner = c.closed ? 0 : 1;
  std::vector<Vector3> path;
  // At least seven beads must give corners: beads 0 to 6 of a closed component, or 0 to 8 of an
  // open one, whose two end beads don't count. With fewer the path stays empty and nothing is
  // drawn.
  if (c.last - c.first - 2 * inner < 6) return path;
  for (int b = c.first + inner; b <= c.last - inner; ++b)
    round_corner(link.position[b], link.position[link.prev[b]], link.position[link.next[b]],
                 [&](const Vector3& p) { path.push_back(p); });
  return path;
}

void draw_band(const std::vector<Vector3>& old, const std::vector<Vector3>& next) {
  const std::size_t n = next.size();
  // A closed profile takes one step more, in which j % n comes back to point 0: four points give
  // four quads, or three when it is open.
  for (std::size_t j = 1; j < n + !section.open; ++j) {
    const Vector3 corners[] = {next[j - 1], old[j - 1], old[j % n], next[j % n]};
    const Vector3 normal = vec_unit(vec_cross(corners[2] - corners[1], corners[0] - corners[1]));
    glNormal3dv(&normal.x);
    for (const Vector3& corner : corners) glVertex3dv(&corner.x);
  }
}

/// The beads of the link become the profile; it is open when the first component is.
void trough_install_cross_section() {
  const int n = link.bead_count;
  if (n < 3 || n > 1000) return report_messagef("!bad value of `%d' for number of beads", n);
  // Cleared only after the check, so that a refused link leaves the old profile in place.
  section.points.clear();
  for (int b = 0; b < n; ++b) section.points.push_back(0.1 * link.position[b]);
  section.open = !link.component[0].closed;
  output_textf("current knot with %d beads installed as trough cross section\n", n);
}

void trough_command(const CommandWords& line) {
  if (match_abbrev(line.word(1), "xsect")) return trough_install_cross_section();
  if (!match_abbrev(line.word(1), "print")) return;
  for (std::size_t i = 0; i < section.points.size(); ++i)
    output_textf("%d: %f %f\n", int(i), section.points[i].x, section.points[i].y);
}

}  // namespace

void draw_trough(const ComponentRecord& c) {
  if (!program.graphics || section.points.size() < (section.open ? 2 : 3)) return;
  const std::vector<Vector3> path = trough_path(c);
  if (path.empty()) return;
  glPushAttrib(GL_LIGHTING_BIT);
  glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, 1);  // one sees into an open trough
  std::vector<Vector3> old, ring(section.points.size());
  TubeFrame frame;
  Vector3 last_direction;
  glBegin(GL_QUADS);
  for (std::size_t i = 1; i < path.size(); ++i) {
    const Vector3 direction = vec_unit(path[i] - path[i - 1]);
    // A repeated point has no direction; the frame and the ring before it carry over to the next
    // one.
    if (direction == kOrigin) continue;
    frame = last_direction == kOrigin ? first_tube_frame(direction) : next_tube_frame(frame, last_direction, direction);
    for (std::size_t j = 0; j < ring.size(); ++j)
      ring[j] = path[i] + par.cyl_rad * (section.points[j].x * frame.u + section.points[j].y * frame.v);
    if (!old.empty()) draw_band(old, ring);
    old = ring;
    last_direction = direction;
  }
  glEnd();
  glPopAttrib();
}

void register_trough() {
  register_command("trough", trough_command);
}

}  // namespace vortikal
