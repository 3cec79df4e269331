/*
 * Draws the segments of spun_surface, and the suspension for figures, from their images in space.
 * update_spun_images has to run before the images are read. The style then decides between tubes
 * along curves, filled pieces and lines. In style 102 the lines are also gathered in figure_lines,
 * which spun_wireframe_finish sorts, writes and empties, so it has to follow the drawing. Segments
 * whose `active` is 0 are left out; spun_slice sets these flags.
 */
#include "construct/four_d/spun_drawing.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include <GL/gl.h>

#include "construct/four_d/four_d_drawing.h"
#include "construct/four_d/spun_surface.h"
#include "core/files.h"
#include "core/geometry.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "render/camera/camera.h"
#include "render/draw/beads.h"
#include "render/draw/draw_knot.h"
#include "render/draw/primitives.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

using Segment = SpinSegment4d;

constexpr int kFigureStyle = 102;

/// Lines of the PostScript figure, each with its depth.
std::vector<std::pair<double, std::string>> figure_lines;

void draw_line(const Segment& s, std::initializer_list<int> corners, bool closed) {
  closed ? pfun.begin_closedline() : pfun.begin_lines();
  for (int i : corners) pfun.vertex(s.images[i]);
  closed ? pfun.end_closedline() : pfun.end_lines();
}
void draw_piece(const Segment& s) {
  pfun.begin_polygon();
  pfun.normal(-s.normal);  // towards the side from which the corners run against the clock
  for (int i : {0, 3, 2, 1}) pfun.vertex(s.images[i]);
  pfun.end_polygon();
}

/// The edge from corner i to the next one, after the room that the surface leaves beside it, up to its next line.
void add_figure_line(const Segment& s, int i) {
  // Drops the depth, as distances count on the page only. The remainder lets i + 3 run past the
  // last corner: for i = 1 it is corner 0.
  const auto flat = [&](int corner) { return Vector3{s.images[corner % 4].x, s.images[corner % 4].y, 0}; };
  const Vector3 a = flat(i), b = flat(i + 1);
  // The nearer of the two opposite corners decides. For a unit square both are 1 away, which
  // writes "1.000 W".
  const double room = std::min(point_segment_distance(flat(i + 2), a, b), point_segment_distance(flat(i + 3), a, b));
  figure_lines.emplace_back((s.images[i].z + s.images[i + 1].z) / 2,
                            text_printf("%.3f W\n%f %f %f %f   P\n", room, a.x, a.y, b.x, b.y));
}

/// Styles that draw lines from corner to corner of each segment.
struct SegmentLines {
  std::initializer_list<int> numbers, corners;
  bool closed = false;
};
// In a spun knot, corner 0 to 1 goes along the arc and 1 to 2 around the spin. The first group
// draws just these two edges, so that neighbours don't draw a shared edge twice.
const SegmentLines kSegmentLines[] = {{{1, 11, kFigureStyle}, {0, 1, 2}},
                                      {{2, 12, 5, 15}, {0, 1}},
                                      {{3, 13}, {1, 2}},
                                      {{4, 14}, {0, 1, 2, 3}, true},
                                      {{7, 17}, {0, 1, 2}, true}};

/// Marks: 2 a new curve begins, 4 a bead at the next point, 5 the same in the colour that the next point holds.
void draw_curves() {
  const std::vector<Segment>& s = spun_surface.segments;
  const int count = int(s.size());
  tube_path_start();
  const auto at = [&](int i) { return s[i].images[0]; };
  for (int i = 0; i < count; ++i) {
    // With the mark at m, the loop goes on at m + 3, whose two predecessors m + 1 and m + 2 are
    // the first real points of the curve. The mark itself never serves as a point of it.
    if (s[i].active == 2) {
      tube_path_start();
      i += 2;
    } else if (s[i].active == 4) {
      if (++i >= count) return;
      gl_colour_packed(s[i].colour);
      draw_bead(at(i), par.bradius);
    } else if (s[i].active == 5) {
      if (i + 2 >= count) return;
      // Hue, saturation and value are taken from the raw corner, since its image has gone through
      // the projection. The bead belongs to the point after that.
      const Vector4& hsv = s[i + 1].corners[0];
      gl_colour_packed(pack_colour(hsv_to_rgb_hook(hsv.x, hsv.y, hsv.z)));
      i += 2;
      draw_bead(at(i), par.bradius);
    } else if (s[i].active == 0) {
      tube_path_start();
    } else if (s[i].active != 3 && i >= 2 && s[i - 1].active != 0) {
      gl_colour_packed(s[i - 1].colour);
      tube_path_round_corner(at(i - 1), at(i - 2), at(i));
    }
  }
}

}  // namespace

void draw_spun_surface() {
  update_spun_images();
  const int style = surface_colour_mode();
  if (style == 8 || style == 18 || style == 28) {
    if (program.graphics) {  // tubes in light, but of their own colours
      // GL_LIGHTING_BIT also covers the colour material, so the pop at the end undoes both calls.
      // The mode is set before it is enabled, lest the current colour go into the default one.
      glPushAttrib(GL_LIGHTING_BIT);
      glColorMaterial(GL_FRONT_AND_BACK, GL_DIFFUSE);
      glEnable(GL_COLOR_MATERIAL);
    }
    if (style == 28) draw_sine_curve();
    draw_curves();
    if (program.graphics) glPopAttrib();
    return;
  }
  // Style 0 shows pieces in light, style 10 the same pieces in their plain colours.
  const bool lit = style == 0, pieces = lit || style == 10;
  const auto* lines =
      std::ranges::find_if(kSegmentLines, [&](const SegmentLines& l) { return std::ranges::count(l.numbers, style); });
  // An unknown style draws nothing. After this, `lines` points at an entry whenever pieces are not
  // drawn.
  if (!pieces && lines == std::end(kSegmentLines)) return;
  figure_lines.clear();
  if (program.graphics) {
    glPushAttrib(GL_ENABLE_BIT | GL_LIGHTING_BIT);
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, lit);  // for `backface off`
    lit ? glEnable(GL_LIGHTING) : glDisable(GL_LIGHTING);
    if (only_outer_sides()) glEnable(GL_CULL_FACE);
  }
  for (const Segment& s : spun_surface.segments) {
    if (!s.active) continue;
    if (!lit) gl_colour_packed(s.colour);
    pieces ? draw_piece(s) : draw_line(s, lines->corners, lines->closed);
    if (style != kFigureStyle) continue;
    add_figure_line(s, 0);
    add_figure_line(s, 1);
  }
  if (program.graphics) glPopAttrib();
}

void spun_wireframe_finish() {
  if (nothing_to_write(figure_lines.size())) return;
  output_text("Sorting ... ");
  // Pairs compare by depth first, so the smallest z, the farthest, is painted first and nearer
  // lines cover it.
  std::sort(figure_lines.begin(), figure_lines.end());
  output_text("Done.\nCopying prologue files ... ");
  std::string text;
  for (const char* prologue : {"/ps/adjbbox.ps", "/ps/spun-knot-wire-frame.pro"})
    text += read_whole_file(program.home + prologue).value_or("");
  output_text("Done.\nCopying data file ... ");
  for (const auto& [depth, line] : figure_lines) text += line;
  figure_lines = {};
  output_text("Done.\n");
  if (write_whole_file("spun-knot.ps", text + "\n\ngrestore\n\nshowpage\n\n"))
    output_text("Data written to file `spun-knot.ps'.\n");
}

void spun_slice(const CommandWords& line) {
  const int pole = line.integer(1), slice = line.integer(2), gap = line.integer(3);
  output_textf("pole = %d, slice = %d, gap = %d\n", pole, slice, gap);
  // Values below 1 are refused, as they could make the period of the bands zero or negative.
  if (slice < 1 || gap < 1) return report_message("!last two parameters must be non-zero.");
  const long m = spun_surface.slices, count = long(spun_surface.segments.size()), poles = m * std::max(pole, 0);
  // One bead stands for m segments. With m = 10, pole 1, slice 2 and gap 3, the first and last 10
  // segments go, and of every 50 between them the first 20 stay: 10 to 29, 60 to 79 and so on.
  for (long i = 0; i < count; ++i)
    activate(spun_surface.segments[i],
             i >= poles && i < count - poles && (i - poles) % (m * (long(slice) + gap)) < m * slice);
}

void spun_ps_emit_segments() {
  const auto [right, up, towards] = get_view_axes();
  const auto emit = [&](const Vector3& q0, const Vector3& q1, const Vector3& q2, const Vector3& q3) {
    // The normal is taken at q0, because q2 and q3 may coincide. It is turned towards the viewer,
    // while the order of the corners stays.
    const Vector3 normal = vec_unit(vec_cross(q3 - q0, q1 - q0));
    tube_quad.vertex = {q0, q3, q2, q1};
    tube_quad.normal.fill(vec_dot(normal, towards) < 0 ? -normal : normal);
    pfun.end_quad();
  };
  if (view4d.shown == Shown4d::Suspension) {
    // A double, so that i / kStrips isn't cut to a whole number. Strip 4 reaches from 0.25 to
    // 0.3125 of the way to the tip, and the last one ends in the tip itself.
    constexpr double kStrips = 16;  // whole triangles are too long to be put in order of depth
    const Suspension& s = suspension();
    for (const auto& [from, to] : s.edges)
      for (const Vector3& tip : {s.top, s.bottom})
        for (int i = 0; i < kStrips; ++i) {
          const double near = i / kStrips, far = (i + 1) / kStrips;
          emit(vec_lerp(from, tip, near), vec_lerp(to, tip, near), vec_lerp(to, tip, far), vec_lerp(from, tip, far));
        }
    return;
  }
  update_spun_images();
  for (const Segment& s : spun_surface.segments)
    if (s.active) emit(s.images[0], s.images[1], s.images[2], s.images[3]);
}

}  // namespace vortikal
