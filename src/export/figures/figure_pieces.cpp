#include "export/figures/figure_pieces.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <utility>

#include "construct/four_d/four_d_drawing.h"
#include "construct/four_d/spin_plane.h"
#include "construct/four_d/spun_drawing.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "dynamics/measures/crossing_search.h"
#include "dynamics/measures/shape_measures.h"
#include "export/figures/fragments.h"
#include "export/models/surface.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/snapshots.h"
#include "render/appearance/gl_options.h"
#include "render/draw/beads.h"
#include "render/draw/breakup.h"
#include "render/draw/display_functions.h"
#include "render/draw/draw_knot.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

/// Marks are this many points large.
constexpr double kMarkRadius = 5;

// Quads of the tubes.

double shade_of(const Vector3& normal) {
  const double shade = std::clamp(normal.z * par.value, 1e-6, 0.99999);
  return par.psshade > 0 ? std::pow(shade, par.psshade) : shade;
}

/// For psmode 11: the hue runs once round the colours along each component, ring by ring.
double ring_hue(const TubeQuad& quad) {
  if (!valid_component(quad.component)) return 0;
  const int rings = (view_shows_tubes() ? par.ncurve : 1) * link.component[quad.component].beads();
  return par.par_Npoly / par.nsegments * 360.0 / std::max(rings, 1);
}

/// Where a tube of few beads turns sharply, a patch may face the viewer while its smooth normals point away.
bool faces_viewer(const std::array<Vector3, 4>& corner, const Vector3& normal) {
  if (normal.z >= 0 || negligible(normal.z, 1)) return true;
  const Vector3 across = vec_cross(corner[2] - corner[0], corner[3] - corner[1]);
  return across.z * vec_dot(across, normal) > 0;
}

void ps_emit_quad(std::vector<psoutFragment>& fragments, const ViewFrame& seen, const TubeQuad& quad, double hue,
                  bool with_backs = false) {
  psoutFragment f;
  Vector3 sum;
  for (int i = 0; i < 4; ++i) {
    const Vector3 normal = seen(quad.normal[i]);
    f.corner[i] = seen(quad.vertex[i]);
    f.shade[i] = shade_of(normal);
    sum += normal;
  }
  f.component = valid_component(quad.component) ? quad.component : 0;
  f.hue = hue;
  f.npoly = par.par_Npoly;
  f.key = fragment_key(f);
  if (with_backs || !par.psbackface || faces_viewer(f.corner, sum)) fragments.push_back(f);
}

// Strokes along the strands.

/// The largest turn of a component at a bead, nearly in radians.
double sharpest_turn(const ComponentRecord& c) {
  double sharpest = 0;
  const auto& at = link.position;
  const int inner = c.closed ? 0 : 1;
  for (int b = c.first + inner; b <= c.last - inner; ++b)
    sharpest = std::max(sharpest, vec_dist(vec_unit(at[b] - at[link.prev[b]]), vec_unit(at[link.next[b]] - at[b])));
  return sharpest;
}

/// An edge that runs towards the viewer is a point of the figure, where the strand turns from the edge before it to the
/// one behind it. The depth changes close to that corner only, where no other strand passes.
std::vector<Vector3> turn_at_edges_towards_viewer(const std::vector<Vector3>& beads, bool closed, double reach) {
  const int n = int(beads.size());
  const auto towards_viewer = [&](int i) {
    const Vector3 edge = beads[(i + 1) % n] - beads[i % n];
    return std::hypot(edge.x, edge.y) < 0.02 * std::fabs(edge.z);
  };
  int start = 0;
  while (closed && start < n && towards_viewer(start + n - 1)) ++start;
  const auto at = [&](int i) { return beads[(start + i + n) % n]; };
  const auto part_way = [&](const Vector3& from, const Vector3& to) {
    return vec_lerp(from, to, std::min(0.4, reach / vec_dist(from, to)));
  };
  std::vector<Vector3> places;
  for (int i = 0, last = 0; i < n; i = ++last) {
    while (last + 1 < n && towards_viewer(start + last)) ++last;
    if (last == i) {
      places.push_back(at(i));
      continue;
    }
    if (closed || i > 0) places.push_back(part_way(at(i), at(i - 1)));
    places.push_back(vec_midpoint(at(i), at(last)));
    if (closed || last < n - 1) places.push_back(part_way(at(last), at(last + 1)));
  }
  return places.size() < 3 ? beads : places;
}

/// Of the beads, as the view turns them. Where they lie so dense that rounded coordinates would turn the strokes
/// between them, only some; on a smooth strand the strokes may be longer.
std::vector<Vector3> places_of_strand(const ComponentRecord& c, int component) {
  const ViewFrame seen;
  double length = 0;
  for (int b = c.first; b < c.last; ++b) length += vec_dist(link.position[b], link.position[b + 1]);
  const Box box = knot_bbox();
  const double edges = vec_dist(box.low, box.high) / 700 * c.beads() / length;  // of a stroke; may be no number
  const double smooth_edges = std::min(std::ceil(9 * edges), 0.25 / std::max(sharpest_turn(c), 1e-9));
  const double wanted = std::min(std::max(edges, smooth_edges), c.beads() / 100.0);
  const int step = wanted > 1 ? int(wanted) : 1;
  const int all = c.closed ? c.beads() : c.beads() - 1, strokes = (all + step - 1) / step;
  std::vector<Vector3> places;
  for (int i = 0; i < (c.closed ? strokes : strokes + 1); ++i)
    places.push_back(seen(link.position[c.first + int(std::int64_t(i) * all / strokes)]));
  return turn_at_edges_towards_viewer(places, c.closed, string_widths(component).thin);
}

/// One stretch: from a place of the strand round a corner to another one.
void add_stretch(std::vector<psoutFragment>& fragments, int component, const Vector3& a, const Vector3& corner,
                 const Vector3& d, bool open_start, bool open_end) {
  const double b = par.bezcpp;
  psoutFragment f;
  f.component = component;
  f.joins_before = !open_start;
  f.joins_behind = !open_end;
  f.corner = {a, (1 - b) * a + b * corner, (1 - b) * d + b * corner, d};
  f.key = fragment_key(f);
  fragments.push_back(f);
}

// Marks. Each is a whole line of data.

psoutFragment mark(double depth, std::string line) {
  psoutFragment f;
  f.key = 400 * depth + 400;
  f.mark = std::move(line);
  return f;
}
/// A mark that covers a strand: at the wanted depth, or with 0 just above the strand, which may lean towards the
/// viewer. The curve of a string rises a little over the edges that it follows.
psoutFragment covering_mark(const Vector3& at, double wanted_depth, int component, const Vector3& along, double scale,
                            std::string line) {
  const double r = kMarkRadius / scale;
  const double tube = (picture_kind(par.psmode) == PictureKind::Quads ? 2 : 1) * string_widths(component).thin;
  const double flat = std::max(std::hypot(along.x, along.y), 0.1 * vec_length(along));
  const double rise = flat > 0 ? (tube * vec_length(along) + r * std::fabs(along.z)) / flat : tube;
  const double z = wanted_depth != 0 ? wanted_depth : at.z + 1.05 * rise;
  psoutFragment f = mark(z, std::move(line));
  f.corner = {
      Vector3{at.x - r, at.y - r, z}, {at.x + r, at.y - r, z}, {at.x + r, at.y + r, z}, {at.x - r, at.y + r, z}};
  return f;
}

void psout_z_positions(std::vector<psoutFragment>& fragments) {
  for (int z = -10; z <= 10; ++z) fragments.push_back(mark(z, text_printf("%% z=%d\n", z)));
}

/// The link as the picture shows it, with round corners: between distant beads strands cross elsewhere than the edges
/// do.
void round_corners() {
  const bool strings = picture_kind(par.psmode) != PictureKind::Quads;
  const int most_points = 200000 / std::max(link.bead_count, 1);  // of a corner; dense beads need none
  if (par.HVA || !(strings || knot_drawing_mode & kTubeLayer) || most_points < 2) return;
  const int string_parts = std::clamp(1000 / link.bead_count, 8, 64);
  Knot lines = knot_from_scene();
  for (Filament& chain : lines.filaments) {
    const ComponentSettings own(chain);
    const int parts = std::clamp(strings ? string_parts : par.ncurve, 1, most_points);
    const std::vector<Vector3> beads = std::exchange(chain.points, {});
    const int n = int(beads.size()), free_ends = chain.closed ? 0 : 1;
    for (int i = 0; i < n; ++i) {
      const Vector3& bead = beads[i];
      if (i < free_ends || i >= n - free_ends) {
        chain.points.push_back(bead);
        continue;
      }
      const Vector3 from = vec_midpoint(beads[(i + n - 1) % n], bead), to = vec_midpoint(bead, beads[(i + 1) % n]);
      const std::array curve{from, vec_lerp(from, bead, par.bezcpp), vec_lerp(to, bead, par.bezcpp), to};
      for (int part = 0; part < parts; ++part) chain.points.push_back(bezier_point(curve, double(part) / parts));
    }
  }
  const OutputCapture silence;  // about memory
  knot_to_scene(lines);
}

void psout_xing_positions(const ViewFrame& seen, double scale, std::vector<psoutFragment>& fragments) {
  const LinkSetAside users_link;
  round_corners();
  std::vector<Vector3> points(link.position.begin(), link.position.begin() + link.bead_count);
  for (Vector3& p : points) p = seen(p);
  CrossingSearch search;
  int number = 0;
  for (const CrossingPair& pair : search.find(points)) {
    const int k = component_of_bead(pair.a), m = component_of_bead(pair.b);
    if (link.component[k].hidden() || link.component[m].hidden()) continue;
    const Vector3 &a = points[pair.a], &b = points[pair.b];
    const Vector3 along_a = points[link.next[pair.a]] - a, along_b = points[link.next[pair.b]] - b, from_a = b - a;
    const double area = along_a.x * along_b.y - along_a.y * along_b.x;
    if (negligible(area, std::hypot(along_a.x, along_a.y) * std::hypot(along_b.x, along_b.y))) continue;
    const double t = clamp01((from_a.x * along_b.y - from_a.y * along_b.x) / area);
    const double u = clamp01((from_a.x * along_a.y - from_a.y * along_a.x) / area);
    const Vector3 at = a + t * along_a, other = b + u * along_b;
    const bool a_is_over = at.z > other.z;
    const auto angle = [](const Vector3& v) { return std::atan2(v.y, v.x) / kDegree; };
    const Vector3& upper = a_is_over ? along_a : along_b;
    const double over = angle(upper), under = angle(a_is_over ? along_b : along_a);
    const int sign = std::sin((under - over) * kDegree) > 0 ? 1 : -1;
    fragments.push_back(covering_mark(
        a_is_over ? at : other, par.psxpos, a_is_over ? k : m, upper, scale,
        text_printf("%f %f toPS %f %f %d crossing  %% crossing %d\n", at.x, at.y, over, under, sign, number++)));
  }
}

void psout_cluster_positions(const ViewFrame& seen, double scale, std::vector<psoutFragment>& fragments) {
  for (int i = 0; i < link.bead_count; ++i) {
    if (link.cluster[i] <= 0) continue;
    const Vector3 at = seen(link.position[i]);
    const Vector3 along = seen(link.position[link.next[i]]) - seen(link.position[link.prev[i]]);
    fragments.push_back(covering_mark(at, par.psc_pos, component_of_bead(i), along, scale,
                                      text_printf("%f %f ClusterMark\n", at.x, at.y)));
  }
}

/// Definitions for those who want to draw the plane of a spin.
void psout_spin_plane_position(const ViewFrame& seen, std::vector<psoutFragment>& fragments) {
  const auto corners = shown_spin_plane_corners();
  for (int i = 0; corners && i < 4; ++i) {
    const Vector3 p = seen((*corners)[i]);
    fragments.push_back(mark(-1000, text_printf("/SpinPlane%dx %f def\n/SpinPlane%dy %f def\n", i, p.x, i, p.y)));
  }
}

}  // namespace

std::vector<psoutFragment> draw_quads(bool broken) {
  const ViewFrame seen;
  std::vector<psoutFragment> fragments;
  if (knot_drawing_mode == kFourDLayer) {
    const QuadUse use = [&](const TubeQuad& quad) { ps_emit_quad(fragments, seen, quad, 0); };
    if (display_bits_4d & kSurface4d) for_each_quad(spun_ps_emit_segments, use);
    if (display_bits_4d & kPolytope4d) for_each_quad(draw_4d_polytope, use);
    return fragments;
  }
  const bool with_backs = broken && breakup_turns_pieces();
  const QuadUse use = [&](const TubeQuad& quad) { ps_emit_quad(fragments, seen, quad, ring_hue(quad), with_backs); };
  for_each_surface_quad(use, broken);
  return fragments;
}

std::vector<psoutFragment> psout_draw_beads() {
  std::vector<psoutFragment> fragments;
  if (par.HVA) return fragments;  // the beads of a graph are no strand
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord c = shown_part(link.component[k]);
    if (c.hidden() || c.beads() < 2) continue;
    const std::vector<Vector3> at = places_of_strand(c, k);
    const int n = int(at.size());
    const auto middle = [&](int i) { return vec_midpoint(at[i % n], at[(i + 1) % n]); };
    const auto add = [&](const Vector3& a, const Vector3& corner, const Vector3& d, bool open_start, bool open_end) {
      add_stretch(fragments, k, a, corner, d, open_start, open_end);
    };
    // Round each bead, from the middle of the edge before it to that of the edge behind it, and straight to open ends.
    if (!c.closed && n == 2) add(at[0], middle(0), at[1], true, true);
    if (!c.closed && n > 2) add(at[0], vec_midpoint(at[0], middle(0)), middle(0), true, false);
    for (int i = c.closed ? 0 : 1; i < (c.closed ? n : n - 1); ++i)
      add(middle(i + n - 1), at[i], middle(i), false, false);
    if (!c.closed && n > 2) add(middle(n - 2), vec_midpoint(middle(n - 2), at[n - 1]), at[n - 1], false, true);
  }
  return fragments;
}

void add_marks(std::vector<psoutFragment>& fragments, double scale) {
  const ViewFrame seen;
  psout_z_positions(fragments);
  psout_spin_plane_position(seen, fragments);
  if (par.psxing) psout_xing_positions(seen, scale, fragments);
  if (par.psclusters) psout_cluster_positions(seen, scale, fragments);
}

FigureExtent extent_of(const std::vector<psoutFragment>& fragments) {
  FigureExtent extent;
  const bool quads = picture_kind(par.psmode) == PictureKind::Quads;
  for (const psoutFragment& f : fragments) {
    if (quads) {
      for (const Vector3& p : par.psmode == 30 ? covering_parallelogram(f.corner) : f.corner)
        extent.add(p, par.psmargin / 2);
      continue;
    }
    for (const Vector3& p : curve_points(painted_curve(f))) extent.add(p, strand_room(f.component));
  }
  return extent;
}

}  // namespace vortikal
