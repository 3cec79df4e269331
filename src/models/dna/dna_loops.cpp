#include "models/dna/dna_loops.h"

#include <algorithm>
#include <cmath>

#include "command/reset.h"
#include "construct/links/lines.h"
#include "core/belongings.h"
#include "core/geometry.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/principal_axes.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/relax.h"
#include "knotio/objects/sections.h"
#include "knotio/objects/snapshots.h"
#include "models/dna/dna_panel.h"
#include "render/appearance/component_colours.h"
#include "render/camera/rotate.h"

namespace vortikal {

DnaLoopState dna;

namespace {

/// The loops get edges of about the same length.
bool choose_edges() {
  const auto& [first, second] = dna.length;
  if (dna.edges < 1 || !(first > 0) || !(second > 0)) {
    report_message("!loops need at least 1 edge and lengths above 0");
    return false;
  }
  const double shorter = std::min(first, second);
  for (int i = 0; i < 2; ++i) dna.loop_edges[i] = round_to_int(dna.length[i] * dna.edges / shorter);
  if (double(dna.loop_edges[0]) + dna.loop_edges[1] + 2 <= kMostBeads) return true;
  report_message("!loops of so many edges are too large");
  return false;
}

double polygon_length(const std::array<Vector3, 4>& control, int edges) {
  double length = 0;
  Vector3 before = control[0];
  for (int i = 1; i <= edges; ++i) {
    const Vector3 p = bezier_point(control, double(i) / edges);
    length += vec_dist(before, p);
    before = p;
  }
  return length;
}

/// Only the ends lie on the surface.
bool runs_through_protein(const std::vector<Vector3>& loop) {
  return std::any_of(loop.begin() + 1, loop.end() - 1, [](const Vector3& p) { return vec_length2(p) < 1; });
}

/// Without the work of `knot_changed`, which a search does once at its end.
void put_into_link(const std::array<std::vector<Vector3>, 2>& loops) {
  relax_stop();  // it would take their lengths from them
  clear_link();
  if (!allocate_beads(int(loops[0].size() + loops[1].size())) || !allocate_components(2)) return;
  for (const std::vector<Vector3>& loop : loops) {
    if (loop.empty()) continue;
    ComponentRecord& c = start_component();
    c.closed = false;
    for (const Vector3& p : loop) link.position[link.bead_count++] = dna_place(p);
    c.last = link.bead_count - 1;
    std::fill_n(link.cluster.begin() + c.first, loop.size(), 0);
  }
  relink_all_components();
}

void measure(int type, DnaLoopResults& results) {
  const auto [acn, writhe] = dna_measure_acn();
  results.acn = acn, results.writhe = writhe;
  const std::array<DnaLoop, 2> loops = dna_loops_of(type);
  for (int i = 0; i < 2; ++i) {
    results.length[i] = component_edge_stats(i).total / utility_sphere.radius;
    results.separation[i] = vec_dist(loops[i].from.at, loops[i].to.at);
  }
}

/// When the loops begin and end at these beads.
std::optional<DnaPose> pose_with_ends(int type, const std::array<std::array<int, 2>, 2>& beads) {
  struct End {
    ExitPoint known, found;
  };
  std::array<End, 4> ends;
  const std::array<DnaLoop, 2> loops = dna_loops_of(type);
  for (int k = 0; k < 2; ++k) {
    const auto [first, last] = beads[k];
    const int step = first < last ? 1 : -1;
    const Vector3* const p = link.position.data();
    ends[2 * k] = {loops[k].from, {p[first], vec_unit(p[first + step] - p[first])}};
    ends[2 * k + 1] = {loops[k].to, {p[last], vec_unit(p[last - step] - p[last])}};
  }
  const auto frame = [&ends](ExitPoint End::*which) {
    const Vector3 &a = (ends[0].*which).at, &b = (ends[1].*which).at, &c = (ends[2].*which).at;
    const Vector3 u = vec_unit(b - a), w = vec_unit(vec_cross(u, c - a));
    return Frame{u, vec_cross(w, u), w};
  };
  const Frame before = frame(&End::known);
  Frame now = frame(&End::found);
  const double radius = vec_dist(ends[0].found.at, ends[1].found.at) / vec_dist(ends[0].known.at, ends[1].known.at);

  // Four ends in a plane don't tell whether they were mirrored, but the directions do.
  std::optional<DnaPose> best;
  for (int mirrored = 0; mirrored < 2; ++mirrored, now.w = -now.w) {
    const auto image = [&](const Vector3& axis) {
      const Vector3 local = frame_to_local(axis, before.u, before.v, before.w);
      return frame_to_world(local, now.u, now.v, now.w);
    };
    const Frame turn{image(kAxisX), image(kAxisY), image(kAxisZ)};
    const Vector3 centre = ends[0].found.at - radius * image(ends[0].known.at);
    bool fits = true;
    double error = 0;
    for (const auto& [known, found] : ends) {
      fits = fits && vec_dist(found.at, centre + radius * image(known.at)) < 0.01 * radius;
      error += vec_dist2(found.direction, image(known.direction));
    }
    if (fits && (!best || error < best->error)) best = {{centre, radius}, turn, beads, error};
  }
  return best;
}

/// The ends of the loops in the link, first the ones that the first loop was made with.
std::array<std::array<int, 2>, 2> ends_as_made() {
  std::array<int, 4> ends{link.component[0].first, link.component[0].last, link.component[1].first,
                          link.component[1].last};
  if (std::ssize(dna.bead_order) == link.bead_count)
    std::ranges::stable_sort(ends, {}, [](int bead) { return dna.bead_order[bead]; });
  if (dna.order_read & 1) std::swap(ends[0], ends[1]);
  if (dna.order_read & 2) std::swap(ends[2], ends[3]);
  if (dna.order_read & 4) return {{{ends[2], ends[3]}, {ends[0], ends[1]}}};
  return {{{ends[0], ends[1]}, {ends[2], ends[3]}}};
}
void loops_follow(int old_bead_count, const NewBeadNumber& number) {
  if (dna.type == 0) return;
  std::vector<int> old = std::move(dna.bead_order);
  for (int added = int(old.size()); added < old_bead_count; ++added) old.push_back(added);
  dna.bead_order.clear();
  for (const int from : number.origins) dna.bead_order.push_back(from < 0 ? old_bead_count : old[from]);
}
void loops_turn(const Frame& frame, int first, int last) {
  const bool mirror = vec_dot(vec_cross(frame.u, frame.v), frame.w) < 0;
  if (dna.type && mirror && first == 0 && last == link.bead_count - 1) dna.mirrored = !dna.mirrored;
}

/// The one that brings these points of the unit sphere nearest to the places. Where they have drifted apart, the sphere
/// becomes no larger than this.
DnaPose nearest_pose(std::array<Vector3, 4> known, std::array<Vector3, 4> found, double largest) {
  const double side = dna.mirrored ? -1 : 1;  // a mirror image is the opposite of a turned one
  for (Vector3& p : known) p = side * p;
  const auto take_middle = [](std::array<Vector3, 4>& points) {
    const Vector3 middle = 0.25 * (points[0] + points[1] + points[2] + points[3]);
    for (Vector3& p : points) p -= middle;
    return middle;
  };
  const Vector3 known_middle = take_middle(known), found_middle = take_middle(found);

  // The turn that brings the points nearest to the ends is the quaternion of the greatest eigenvalue.
  double m[3][3] = {};
  double size = 0;
  for (int i = 0; i < 4; ++i) {
    size += vec_length2(known[i]);
    for (int row = 0; row < 3; ++row)
      for (int column = 0; column < 3; ++column) m[row][column] += known[i][row] * found[i][column];
  }
  const double x = m[1][2] - m[2][1], y = m[2][0] - m[0][2], z = m[0][1] - m[1][0];
  const double xy = m[0][1] + m[1][0], yz = m[1][2] + m[2][1], zx = m[2][0] + m[0][2];
  const Eigensystem system = jacobi_eigen({{m[0][0] + m[1][1] + m[2][2], x, y, z},
                                           {x, m[0][0] - m[1][1] - m[2][2], xy, zx},
                                           {y, xy, m[1][1] - m[0][0] - m[2][2], yz},
                                           {z, zx, yz, m[2][2] - m[0][0] - m[1][1]}});
  const std::size_t best = std::ranges::max_element(system.values) - system.values.begin();
  const Vector3 axis{system.vectors[1][best], system.vectors[2][best], system.vectors[3][best]};
  const auto turned = [&](const Vector3& v) {
    return v + 2 * vec_cross(axis, system.vectors[0][best] * v + vec_cross(axis, v));
  };
  double radius = system.values[best] / size;
  bool fits = true;
  for (int i = 0; i < 4; ++i) fits = fits && vec_dist(found[i], radius * turned(known[i])) < 0.01 * radius;
  if (!fits) radius = std::min(largest, radius);
  return {{found_middle - radius * turned(known_middle), radius},
          {side * turned(kAxisX), side * turned(kAxisY), side * turned(kAxisZ)},
          {},
          0};
}

/// Files don't tell where a figure has t, u, v and w: at the beads that lie to each other as these points do.
void find_joined_beads() {
  constexpr int kMostSearched = 2000;  // it looks at all pairs of beads
  const int beads = link.bead_count;
  if (!(dna.type & kPairMask) || !(dna.type & kFigureMask) || beads > kMostSearched) return;
  const std::array<ExitPoint, 4> points = dna.points();
  const Vector3* const p = link.position.data();
  std::array<int, 4> found{};
  std::vector<std::pair<double, int>> around(beads);  // the first bead: the others by their distance
  const auto beads_for = [&](int point, double size) {
    const auto wanted = [&](int i) { return size * vec_dist(points[i].at, points[point].at); };
    const double error = 1e-4 * size;
    std::vector<int> fitting;
    for (auto it = std::ranges::lower_bound(around, std::pair(wanted(0) - error, 0));
         it != around.end() && it->first < wanted(0) + error; ++it) {
      bool fits = true;
      for (int i = 1; i < point; ++i) fits = fits && std::abs(vec_dist(p[found[i]], p[it->second]) - wanted(i)) < error;
      if (fits) fitting.push_back(it->second);
    }
    std::ranges::sort(fitting);
    return fitting;
  };
  for (int& first = found[0]; first < beads; ++first) {
    for (int bead = 0; bead < beads; ++bead) around[bead] = {vec_dist(p[first], p[bead]), bead};
    std::ranges::sort(around);
    for (int& second = found[1] = 0; second < beads; ++second) {
      const double size = vec_dist(p[first], p[second]) / vec_dist(points[0].at, points[1].at);  // of the sphere
      if (!(size > 0 && std::isfinite(size))) continue;
      for (const int third : beads_for(2, size)) {
        found[2] = third;
        if (const std::vector<int> fourth = beads_for(3, size); !fourth.empty()) {
          dna.joined = {first, second, third, fourth[0]};
          return;
        }
      }
    }
  }
}

/// What copies of the link hold of its loops.
struct LoopsCopy {
  int type;
  std::vector<int> bead_order;
  int order_read;
  bool mirrored;
  std::array<KeptBead, 4> joined;
  std::array<ExitPoint, 4> points;
  std::shared_ptr<const DnaSolution> solution;
};
/// Loops of an earlier solution bring it back whole, so that figures and files are made of what the link shows.
void take_up(const LoopsCopy& copy) {
  dna.type = copy.type;
  dna.bead_order = copy.bead_order;
  dna.order_read = copy.order_read;
  dna.mirrored = copy.mirrored;
  dna.joined = copy.joined;
  dna.set_points(copy.points);
  if (!copy.solution || copy.solution == dna.solution) return;
  dna.solution = copy.solution;
  dna.solved = true;
  dna.inverse = dna.solution->inverse, dna.direct = dna.solution->direct;
  for (const auto& [name, loops] : {std::pair{"inv", dna.solution->inverse_loops}, {"dir", dna.solution->direct_loops}})
    loops ? snapshot_store(name, *loops) : snapshot_delete(name);
}

}  // namespace

bool DnaLoopState::shows_other_loops() const {
  if (!type || !solution) return false;
  const std::array<ExitPoint, 4> shown = points();
  return !std::ranges::equal(shown, solution->points, [](const ExitPoint& a, const ExitPoint& b) {
    return vec_dist(a.at, b.at) < 1e-5 && vec_dist(a.direction, b.direction) < 1e-5;
  });
}

Vector3 dna_place(const Vector3& p) {
  return utility_sphere.centre + utility_sphere.radius * p;
}
Entanglement dna_measure_acn() {
  return dna.exclude ? acn_writhe_between_components() : acn_writhe_exact();
}

bool dna_can_search() {
  constexpr int kMostSplits = 16;
  if (dna.splits < 1 || dna.splits > kMostSplits) {
    report_message("!Bad value for number of splits.");
    return false;
  }
  return choose_edges();
}

std::vector<Vector3> dna_bezier_arc(const ExitPoint& a, const ExitPoint& b, int edges, double wanted) {
  constexpr double kGrowth = 1.4;
  constexpr int kMostTries = 21;
  const double chord = vec_dist(a.at, b.at);
  if (!(chord <= wanted)) return {};
  // The reach of the control points grows or shrinks until two of them enclose the length, then it is halved in.
  struct Try {
    double reach, length;
  };
  Try before{0, chord}, low{}, high{};
  bool enclosed = false;
  double reach = wanted / kGrowth;
  for (int i = 0; i < kMostTries; ++i) {
    const std::array control{a.at, a.at + reach * a.direction, b.at + reach * b.direction, b.at};
    const Try now{reach, polygon_length(control, edges)};
    if (enclosed) {
      (now.length < wanted ? low : high) = now;
      if (high.length - low.length < 0.002 * wanted) return bezier_points(edges, control);
    } else if ((now.length < wanted && before.length > wanted) || (now.length > wanted && before.length < wanted)) {
      enclosed = true;
      low = now.length < wanted ? now : before;
      high = now.length < wanted ? before : now;
    } else {
      before = now;
      reach = now.length < wanted ? reach * kGrowth : reach / kGrowth;
      continue;
    }
    reach = (low.reach + high.reach) / 2;
  }
  return {};
}

std::array<DnaLoop, 2> dna_loops_of(int type) {
  if (type == kInverseLoops) return {{{dna.u, dna.w}, {dna.v, dna.t}}};
  return {{{dna.u, dna.v}, {dna.w, dna.t}}};
}

std::optional<DnaPose> dna_pose_of_loops(int type) {
  if (link.component_count != 2 || link.component[0].beads() < 2 || link.component[1].beads() < 2) return {};
  std::optional<DnaPose> best;
  for (int order = 0; order < 8; ++order) {
    std::array<std::array<int, 2>, 2> beads;
    for (int k = 0; k < 2; ++k) {
      const ComponentRecord& c = link.component[order & 4 ? 1 - k : k];
      beads[k] = {c.first, c.last};
      if (order >> k & 1) std::swap(beads[k][0], beads[k][1]);
    }
    const std::optional<DnaPose> pose = pose_with_ends(type, beads);
    if (pose && (!best || pose->error < best->error - 1e-9)) best = pose;
  }
  return best;
}

std::optional<DnaPose> dna_pose_of_moved_loops(int type) {
  if (const std::optional<DnaPose> pose = dna_pose_of_loops(type)) return pose;
  if (link.component_count != 2) return {};
  const auto& [first, second] = dna_loops_of(type);
  const std::array<std::array<int, 2>, 2> ends = ends_as_made();
  const Vector3* const p = link.position.data();
  // The loops alone tell the size: it decides how they are joined, which scaling must not change.
  DnaPose pose = nearest_pose({first.from.at, first.to.at, second.from.at, second.to.at},
                              {p[ends[0][0]], p[ends[0][1]], p[ends[1][0]], p[ends[1][1]]}, HUGE_VAL);
  pose.ends = ends;
  return pose;
}

int dna_loop_order() {
  if (link.component_count != 2 || !(dna.type & kPairMask) || dna.type & kFigureMask) return 0;
  auto ends = ends_as_made();
  const bool swapped = ends[0][0] > link.component[0].last;
  if (swapped) std::swap(ends[0], ends[1]);
  return int(ends[0][0] > ends[0][1]) | int(ends[1][0] > ends[1][1]) << 1 | int(swapped) << 2;
}

std::optional<DnaPose> dna_pose_on_show() {
  if (!(dna.type & kPairMask)) return {};
  if (!(dna.type & kFigureMask)) return dna_pose_of_moved_loops(dna.type);
  std::array<Vector3, 4> found;
  for (int i = 0; i < 4; ++i) {
    const int bead = dna.joined[i].of_present_link() ? dna.joined[i].number() : -1;
    if (bead < 0) return {};
    found[i] = link.position[bead];
  }
  return nearest_pose({dna.t.at, dna.u.at, dna.v.at, dna.w.at}, found, utility_sphere.radius);
}

void dna_add_component(std::vector<Vector3> points) {
  for (Vector3& p : points) p = dna_place(p);
  append_component(points, false);
}

bool make_loop(int type, bool search) {
  if (!choose_edges()) return false;
  const std::array<DnaLoop, 2> ends = dna_loops_of(type);
  std::array<std::vector<Vector3>, 2> loops;
  bool good = true;
  for (int i = 0; i < 2 && (good || !search); ++i) {
    loops[i] = dna_bezier_arc(ends[i].from, ends[i].to, dna.loop_edges[i], dna.length[i]);
    good = good && !loops[i].empty() && !runs_through_protein(loops[i]);
  }
  if (good || !search) put_into_link(loops);
  if (!good || link.component_count != 2) return false;

  DnaLoopResults& results = dna.results_of(type);
  const auto allowed = [&, limits = type == kInverseLoops ? dna.inverse_acn : dna.direct_acn](double acn) {
    return !search || (acn >= limits.low && acn <= limits.high);
  };
  // Few samples are quick, but tell too little where strands pass near each other.
  if (search && !allowed(dna.exclude ? acn_sgauss_intercomponent(dna.splits) : acn_sgauss(dna.splits))) return false;
  measure(type, results);
  if (!allowed(results.acn)) return false;
  if (!is_safe()) return false;
  dna.type = type;
  par.auto_colour ? spread_component_hues() : colour_components_by_hue();
  return true;
}

void dna_measure_unless_known() {
  if ((dna.type != kInverseLoops && dna.type != kDirectLoops) || link.component_count != 2) return;
  DnaLoopResults& results = dna.results_of(dna.type);
  if (results.length[0] > 0) return;
  const Kept<UtilitySphere> users_sphere(utility_sphere);
  if (const std::optional<DnaPose> pose = dna_pose_of_moved_loops(dna.type)) utility_sphere = pose->sphere;
  measure(dna.type, results);
}
void dna_begin_solution() {
  undo_checkpoint();
  dna.solution.reset();
}
void dna_keep_solution() {
  dna.solution = std::make_shared<const DnaSolution>(
      DnaSolution{dna.points(), dna.inverse, dna.direct, snapshot_knot("inv"), snapshot_knot("dir")});
}

void dna_remake_loops() {
  if (!dna.solved) return report_message("!No solution found.");
  if (!choose_edges()) return;
  output_text("Remaking loops with new parameters, may change ACN.\n");
  const bool closely = dna_seen_closely();
  if (!dna.type) dna.bring_points_back();  // a file of another link may have brought its own
  dna_begin_solution();
  if (!make_loop(kInverseLoops, false)) report_message("!make_loop(INVERSE) failed for some reason.");
  dna_store_loops("inv", closely);
  if (!make_loop(kDirectLoops, false)) report_message("!make_loop(DIRECT) failed for some reason.");
  dna_store_loops("dir", closely);
  dna_keep_solution();
  knot_changed();
  dna_zoom_to_loops(closely);
}

void register_dna_loops() {
  register_belonging({.forget =
                          [] {
                            if (dna.type & kPairMask) dna.last_pair = dna.type & kPairMask;
                            dna.type = 0;
                            dna.bead_order.clear();
                            dna.order_read = 0;
                            dna.mirrored = false;
                          },
                      .follow = loops_follow,
                      .copy =
                          [] {
                            return dna.type ? std::any(LoopsCopy{dna.type, dna.bead_order, dna.order_read, dna.mirrored,
                                                                 dna.joined, dna.points(), dna.solution})
                                            : std::any();
                          },
                      .add =
                          [](const std::any& copy, int first_bead) {
                            if (first_bead == 0) take_up(std::any_cast<const LoopsCopy&>(copy));
                          }});
  beads_turned_hooks.add(0, loops_turn);
  after_load_hooks.add(0, find_joined_beads);
  add_reset_hook(ResetStep::Models, [] {
    dna.solved = false;
    dna.solution.reset();
    dna.type = dna.last_pair = 0;
  });
}

}  // namespace vortikal
