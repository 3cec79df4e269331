/*
 * Hands the surface of the tubes to exporters by running the drawing code with its output hooks
 * replaced, so that finished quads are passed on and not painted. for_each_quad does this, and the
 * other walks build on it to add flat ends, break the surface up or keep to one component.
 * make_tube_mesh gathers the quads into rings of shared points, which TubeMesh turns into faces.
 * Further functions tell the user where a file will differ from the view. The hooks and ranges are
 * globals that are put back when a walk ends.
 */
#include "export/models/surface.h"

#include <algorithm>
#include <array>
#include <utility>

#include "app/shell/display.h"
#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "construct/shaping/strands.h"
#include "core/files.h"
#include "core/geometry.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "knotio/objects/scene.h"
#include "render/appearance/gl_options.h"
#include "render/camera/camera.h"
#include "render/draw/breakup.h"
#include "render/draw/cross_sections.h"
#include "render/draw/display_functions.h"
#include "render/draw/draw_function.h"
#include "render/draw/primitives.h"
#include "render/draw/radius_functions.h"
#include "render/draw/swept_tube.h"
#include "render/draw/tube_geometry.h"
#include "render/draw/tube_mesh.h"
#include "render/specials/coloured_beads.h"

namespace vortikal {

namespace {

// The hook in pfun is a plain lambda without captures, so the receiver has to be reached through
// this pointer. It is set for the length of one for_each_quad and then restored.
const QuadUse* quad_user;

/// Makes flat ends for the tubes and cylinders whose quads pass by.
class TubeEnds {
 public:
  explicit TubeEnds(const QuadUse& use) : use_(use) {}

  /// Called for every quad, as it was made.
  void note(const TubeQuad& quad) {
    // Neighbours are found by exactly equal corners, so a quad must arrive here before anything
    // moves its corners. One that doesn't continue the band starts a new one.
    if (!band_.empty() && !follows(quad.vertex, band_.back())) band_.clear();
    band_.push_back(quad.vertex);
    // The band is closed when its first quad also follows its last one.
    if (band_.size() < 3 || !follows(band_.front(), quad.vertex)) return;
    add_band(quad.component);
    band_.clear();
  }
  /// Called behind the last quad.
  void finish() {
    // A closed tube has its two ends on one another and gets no caps. Before the first tube both
    // rings are empty, and close() does nothing with them.
    if (!joined(ends_[0], ends_[1]))
      for (const Ring& end : ends_) close(end);
    ends_ = {};
  }

 private:
  using Corners = std::array<Vector3, 4>;
  using Ring = std::vector<Vector3>;  ///< against the clock for who looks at the end from outside

  /// Whether a quad lies beside the one before it in a band round the tube. Bands run one way or the other.
  static bool follows(const Corners& next, const Corners& last) {
    return (next[0] == last[1] && next[3] == last[2]) || (next[1] == last[0] && next[2] == last[3]);
  }
  /// Whether two ends lie on one another, back to back.
  static bool joined(const Ring& a, const Ring& b) {
    // Rings back to back run in opposite senses, so the corner after b.front() in a must be
    // b.back(). For a = P, Q, R and b = Q, P, R that corner is R. Two corners are compared, not
    // the whole ring.
    if (a.size() != b.size() || a.empty()) return false;
    const auto start = std::ranges::find(a, b.front());
    return start != a.end() && (start + 1 == a.end() ? a.front() : start[1]) == b.back();
  }

  /// A tube goes on at either end.
  void add_band(int component) {
    std::array<Ring, 2> sides;
    // Corners 0 and 1 of a quad lie on one side of the band, corners 3 and 2 on the other. Which
    // of the two rings is reversed depends on the way the band runs, so that both are
    // counterclockwise from outside.
    for (const Corners& corners : band_) sides[0].push_back(corners[0]), sides[1].push_back(corners[3]);
    const bool to_the_left = band_[1][0] == band_[0][1];
    std::ranges::reverse(sides[to_the_left ? 0 : 1]);
    // The end that the band touches moves on to the band's other side. The last band of a closed
    // tube touches both ends; the first one found moves, and then the two ends lie back to back
    // for finish().
    for (Ring& end : ends_)
      for (int side : {0, 1})
        if (joined(end, sides[side])) return end.swap(sides[1 - side]);
    // The band belongs to a new tube. The one before must be finished while ends_ and component_
    // are still its own.
    finish();
    ends_ = std::move(sides);
    component_ = component;
  }
  /// Cuts an end into quads, or into triangles, whose last corner comes twice.
  void close(const Ring& ring) const {
    const int n = int(ring.size());
    if (n < 3) return;
    Vector3 area;
    // The signed sum over a fan gives the right normal for a ring with dents too, where a single
    // triangle could point the wrong way.
    for (int i = 2; i < n; ++i) area += vec_cross(ring[i - 1] - ring[0], ring[i] - ring[0]);
    const Vector3 normal = vec_unit(area);
    TubeQuad quad;
    quad.component = component_;
    quad.normal.fill(normal);
    const auto cut = [&](int a, int b, int c, int d) {
      quad.vertex = {ring[a], ring[b], ring[c], ring[d]};
      use_(quad);
    };
    bool convex = true;
    for (int i = 0; i < n; ++i) {
      const Vector3 &at = ring[i], &next = ring[(i + 1) % n], &third = ring[(i + 2) % n];
      convex &= vec_dot(vec_cross(next - at, third - next), normal) >= 0;
    }
    if (convex) {
      // Cuts strips from both sides towards the middle. Six corners give (0, 1, 4, 5) and (1, 2,
      // 3, 4); five give (0, 1, 3, 4) and then the triangle (1, 2, 2, 3).
      for (int i = 0, j = n - 1; j - i >= 2; ++i, --j) cut(i, i + 1, j - 1, j);
      return;
    }
    Vector3 u, v;
    vec_unit_perp(u, v, normal);
    Ring flat;
    // The flat copy keeps the order of the ring, so the indices of the triangles fit the ring
    // itself.
    for (const Vector3& p : ring) flat.push_back({vec_dot(p, u), vec_dot(p, v), 0});
    const std::vector<int> corners = triangulate_polygon(flat);
    for (std::size_t i = 0; i < corners.size(); i += 3) cut(corners[i], corners[i + 1], corners[i + 2], corners[i + 2]);
  }

  const QuadUse& use_;
  std::vector<Corners> band_;  ///< so far
  std::array<Ring, 2> ends_;   ///< of the tube so far
  int component_ = 0;
};

/// Takes every second point for a control point, and puts the points on the cubic spline. Free ends stay.
void smooth_as_spline(std::span<Vector3> points, bool closed) {
  // The copy is needed because a point's neighbours would otherwise be overwritten before they are
  // used.
  const std::vector<Vector3> old(points.begin(), points.end());
  const int n = int(old.size()), free_ends = closed ? 0 : 1;
  const auto at = [&](int i) { return old[closed ? (i + n) % n : std::clamp(i, 0, n - 1)]; };
  // A free end adds one point in front, so there the control points have odd indices. The weights
  // add up to 1 in both cases, (1 + 4 + 1) / 6 and (1 + 23 + 23 + 1) / 48, so evenly spaced points
  // on a straight line stay where they are, away from free ends.
  for (int i = free_ends; i < n - free_ends; ++i)
    points[i] = (i - free_ends) % 2 ? (at(i - 3) + 23 * (at(i - 1) + at(i + 1)) + at(i + 3)) / 48
                                    : (at(i - 2) + 4 * at(i) + at(i + 2)) / 6;
}

/// A quick test for all curves that stay in the triangles of the corners, each cut off halfway to its neighbours.
bool corners_are_apart(const std::vector<Filament>& chains) {
  std::vector<Vector3> farthest;
  for (const Filament& chain : chains)
    for (int i = 0, n = chain.numVertices(); i < n; ++i) {
      const Vector3& bead = chain.points[i];
      const bool end = !chain.closed && (i == 0 || i == n - 1);
      // This is the middle of the triangle's side opposite the bead. For neighbours (0, 0, 0) and
      // (4, 4, 0) of a bead at (4, 0, 0) it is (3, 1, 0). Free ends don't move.
      farthest.push_back(end ? bead : (chain.points[(i + n - 1) % n] + 2 * bead + chain.points[(i + 1) % n]) / 4);
    }
  return edges_stay_apart(chains, farthest);
}

}  // namespace

bool page_hides_link() {
  leave_unseen_picture();
  if (!mode_has_own_picture()) return false;
  report_message("!this page doesn't show the link, so nothing is written");
  return true;
}
bool nothing_to_export(Components components) {
  if (page_hides_link()) return true;
  if (knot_drawing_mode == kFourDLayer) {
    report_message("!the view shows a surface in four dimensions and not the link, so nothing is written");
    return true;
  }
  std::size_t shown = 0;
  for_each_shown_bead([&](int, int) { ++shown; });
  // With Components::All hidden beads count too, so a link that is hidden entirely can still be
  // exported.
  if (nothing_to_write(components == Components::All ? std::size_t(link.bead_count) : shown)) return true;
  tell_changed_view();
  return false;
}
void tell_changed_view() {
  if (scene_has_copies()) report_message("!the view shows copies of the link, which is written once");
  const Vector3& stretch = view.nonprop_scale;
  // An odd number of negative factors mirrors the picture. A stretch of (-1, -1, 1) is a half turn
  // and gives no message.
  if (program.graphics && par.vscale * stretch.x * stretch.y * stretch.z < 0)
    report_message("!the view shows the mirror image of the link that is written");
}

bool view_shows_tubes() {
  return knot_drawing_mode & (kTubeLayer | kTubeMeshLayer | kPathTubeLayer);
}
TubeKind shown_tubes() {
  // Mesh needs the mesh layer without the smooth one; with both or neither the answer is Smooth.
  return (knot_drawing_mode & (kTubeLayer | kTubeMeshLayer)) == kTubeMeshLayer ? TubeKind::Mesh : TubeKind::Smooth;
}
void tell_own_letters(const char* letters) {
  if (beads_are_coloured()) return report_message("!this file can't follow the colours and radii of `cbc'");
  if (surface_has_colours() && (knot_drawing_mode & kTubeLayer)) {
    bool painted = false;
    for_each_shown_bead([&](int b, int) { painted |= surface_colour(b) != nullptr; });
    if (painted) report_message("!this file can't follow the colours of `surface'");
  }
  if (!scene_goes_by_letters()) return;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (c.hidden() || c.draw_letters.find_first_of(letters) == std::string::npos) continue;
    // Names the first such component and stops, so one message stands for the rest.
    return report_messagef("!component %d doesn't look like in the view: this file can't follow its own letters", k);
  }
}
void tell_rounded_corners(TubeKind kind, CornerCurve shape) {
  if (par.HVA || link_is_flat()) return;
  std::vector<Filament> chains = knot_from_scene([](const ComponentRecord& c) { return !c.hidden(); }).filaments;
  const bool spline = shape == CornerCurve::Spline;  // leaves the triangles of the corners
  // With bezcpp from 0 to 1 the curve stays in the triangle of its corner, so the quick test can
  // settle the matter without the sampling below.
  if (!spline && par.bezcpp >= 0 && par.bezcpp <= 1 && corners_are_apart(chains)) return;
  std::vector<Vector3> rounded;
  for (Filament& chain : chains) {
    const ComponentSettings own(chain);
    const int odd = kind == TubeKind::Mesh ? par.ncurve % 2 : 0;  // a mesh takes an even number
    const int path_points = shape == CornerCurve::String
                                ? 4
                                : std::max(par.ncurve + odd, 1);  // of a corner, with straight lines between them
    // The chain is emptied and refilled with points on the straight edges, while `rounded` gets
    // the matching points of the drawn path. strands_pass compares them pairwise, so the two must
    // grow together.
    const std::vector<Vector3> corners = std::exchange(chain.points, {});
    const int n = int(corners.size()), free_ends = chain.closed ? 0 : 1;
    const std::size_t start = rounded.size();
    for (int i = 0; i < n; ++i) {
      const Vector3& bead = corners[i];
      const bool end = i < free_ends || i >= n - free_ends;
      const Vector3 from = end ? bead : vec_midpoint(corners[(i + n - 1) % n], bead);
      const Vector3 to = end ? bead : vec_midpoint(bead, corners[(i + 1) % n]);
      const std::array curve{from, vec_lerp(from, bead, par.bezcpp), vec_lerp(to, bead, par.bezcpp), to};
      const int parts = end ? 1 : 2 * path_points;  // so that the bead and every point of the path are there
      for (int part = 0; part < parts; ++part) {
        // Even parts are points of the path, odd ones the middles of the straight pieces between
        // them. With 4 path points, part 3 of 8 lies three quarters of the way from `from` to the
        // bead, and its partner halfway between the curve at 1/4 and at 1/2.
        const double at = double(part) / parts, vertex = double(part / 2) / path_points,
                     next = vertex + 1.0 / path_points;
        chain.points.push_back(at < 0.5 ? vec_lerp(from, bead, 2 * at) : vec_lerp(bead, to, 2 * at - 1));
        const Vector3 p = bezier_point(curve, vertex);
        rounded.push_back(part % 2 ? vec_midpoint(p, bezier_point(curve, next)) : p);
      }
    }
    if (spline) smooth_as_spline(std::span(rounded).subspan(start), chain.closed);
  }
  if (strands_pass(chains, rounded))
    report_message("!the corners are so round that this shows another knot; `refine 2' helps");
}

void for_each_quad(const std::function<void()>& draw, const QuadUse& use) {
  const CurrentWindow view(windows[kViewWindow].id);
  const WholeDrawing whole;
  const Kept no_frames(par.Drawing, 0);  // the quads of a redraw that is due would come here too
  const Kept hooks(pfun, no_primitives());
  const Kept user(quad_user, &use);
  // tube_quad is one global that the next quad overwrites, so a receiver has to copy what it wants
  // to keep.
  pfun.end_quad = [] { (*quad_user)(tube_quad); };
  draw();
  par.dirty = 1;
}

void for_each_surface_quad(const QuadUse& use, bool broken, void (*draw)()) {
  TubeEnds ends(use);
  const bool with_ends = !(broken && breakup_leaves_tube());
  for_each_quad(draw, [&](const TubeQuad& quad) {
    // The caps of a tube come out when the first band of the next tube is complete, amid that
    // tube's quads, and those of the last tube from finish(). They go straight to `use`, without
    // break_up_stuff.
    if (with_ends) ends.note(quad);
    if (broken) break_up_stuff();
    use(quad);
  });
  ends.finish();
}

void for_each_tube_quad(int component, const QuadUse& use, bool broken) {
  const Kept range(draw_component_range, {component, component});
  for_each_quad(draw_whole_tubes, [&](const TubeQuad& quad) {
    if (broken) break_up_stuff();
    use(quad);
  });
}

int count_surface_quads(void (*draw)()) {
  int quads = 0;
  for_each_surface_quad([&](const TubeQuad&) { ++quads; }, false, draw);
  return quads;
}

bool exports_broken_surface(std::string_view word) {
  if (!match_abbrev(word, "broken") && !drawing_function_is_broken()) return false;
  output_text("Drawing as a broken surface.\n");
  return true;
}

// Shifts the last ring of a closed tube so that its first point meets the first point of ring 0.
// It may run once on a mesh, since a second call would shift the points again while
// last_ring_start stayed the same. offset has to lie between 0 and around.
void TubeMesh::begin_last_ring_at_seam() {
  if (!component || !component->closed || points.empty()) return;
  std::rotate(points.end() - around, points.end() - around + offset, points.end());
  std::rotate(normals.end() - around, normals.end() - around + offset, normals.end());
  last_ring_start = offset;
}

void TubeMesh::for_each_face(const std::function<void(std::span<const int>)>& use) const {
  const int n = around, last = rings() - 1;
  // Undoes the shift of the last ring, so the faces below can count as if it had not been turned.
  // With 8 points and a start of 3, k = 3 is found at place 0 and k = 0 at place 5.
  const auto at = [&](int ring, int k) { return ring * n + (k - (ring == last ? last_ring_start : 0) + n) % n; };
  const auto face = [&](std::initializer_list<int> indices) { use({indices.begin(), indices.size()}); };
  for (std::size_t i = 0; i < end_triangles.size(); i += 3) {
    const int* corner = &end_triangles[i];
    // The first end is taken backwards and the last one forwards, so that both look outwards.
    face({corner[2], corner[1], corner[0]});
    face({at(last, corner[0]), at(last, corner[1]), at(last, corner[2])});
  }
  if (!component->closed && end_triangles.empty() && n >= 3) {
    std::vector<int> end(n);
    for (int k = 0; k < n; ++k) end[k] = n - 1 - k;
    use(end);
    for (int k = 0; k < n; ++k) end[k] = at(last, k);
    use(end);
  }
  for (int ring = 0; ring < last; ++ring)
    for (int k = 0; k < n; ++k) face({at(ring, k), at(ring, k + 1), at(ring + 1, k + 1), at(ring + 1, k)});
  if (!component->closed) return;
  // Point k + offset of the last ring meets point k of the first. Without the offset the closing
  // quads would be twisted around the tube.
  for (int k = 0; k < n; ++k) face({at(last, k + offset), at(last, k + 1 + offset), (k + 1) % n, k});
}

TubeMesh make_tube_mesh(int component, TubeKind kind) {
  TubeMesh mesh;
  mesh.component = &link.component[component];
  // The first ring stands on the old side of the first quads, every other on the new side of its own.
  int quads = 0;
  const QuadUse collect = [&](const TubeQuad& quad) {
    if (quads == 0) {
      // Taken from par while the drawing is under way, at the first quad, so that they are the
      // values in force for this tube.
      mesh.around = par.nsegments;
      mesh.along = par.ncurve;
      mesh.twist = par.twist;
      mesh.points.resize(std::size_t(mesh.around));
      mesh.normals.resize(std::size_t(mesh.around));
    }
    if (quads < mesh.around) mesh.points[quads] = quad.vertex[0], mesh.normals[quads] = quad.normal[0];
    ++quads;
    mesh.points.push_back(quad.vertex[3]);
    mesh.normals.push_back(quad.normal[3]);
  };
  // When the view shows meshes, a component with a known cross section is built as a mesh even if
  // a smooth tube was asked for.
  const bool section = shown_tubes() == TubeKind::Mesh && xsection_lookup(mesh.component->cross_section);
  if (kind == TubeKind::Smooth && !section) {
    for_each_tube_quad(component, collect);
    // This takes no component, so it has to be read right after the tube it belongs to was drawn.
    mesh.offset = smooth_tube_closing_offset();
  } else if (!mesh.component->hidden()) {
    for_each_quad([&] { mesh.end_triangles = emit_tube_mesh(component); }, collect);
    mesh.twist = mesh.component->twist;
  }
  if (mesh.component->closed) {  // the quads that close the tube bring no new ring
    // With 8 points around and 24 quads there are 32 points, and the last 8 repeat the first ring.
    // Without quads `around` is 0 and the mesh stays empty.
    mesh.points.resize(mesh.points.size() - std::size_t(mesh.around));
    mesh.normals.resize(mesh.points.size());
  }
  return mesh;
}

std::vector<TubeMesh> make_model_meshes(int component, TubeKind kind) {
  if (!par.HVA) return {make_tube_mesh(component, kind)};
  std::vector<TubeMesh> meshes;
  for_each_shown_cylinder([&](int from, int to, int owner) {
    if (owner != component) return;
    TubeMesh mesh;
    std::vector<TubeQuad> quads;
    for_each_quad([&] { draw_cylinder(link.position[from], link.position[to], par.cradius); },
                  [&](const TubeQuad& quad) { quads.push_back(quad); });
    mesh.component = &link.component[component];
    mesh.around = int(quads.size());
    mesh.along = 1;
    // Ring 0 is made from corners 2 and ring 1 from corners 1. Swapping them would turn the faces
    // inside out.
    for (const int corner : {2, 1})
      for (const TubeQuad& quad : quads)
        mesh.points.push_back(quad.vertex[corner]), mesh.normals.push_back(quad.normal[corner]);
    if (!quads.empty()) meshes.push_back(std::move(mesh));
  });
  return meshes;
}

}  // namespace vortikal
