/*
 * Builds pairs of DNA loops between four exit points on a unit sphere, measures them and keeps
 * them as solutions. make_loop shapes each loop as an arc of wanted length, puts both into the
 * link and accepts or refuses them. The points in `dna` refer to beads: dna_protein fits the
 * sphere to these beads, and dna_loop_order finds which loop end belongs to which point. The hooks
 * at the end keep `dna` in step when beads are turned or the link is cleared, copied or reset.
 */
#include "models/dna/dna_loops.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "command/reset.h"
#include "construct/links/lines.h"
#include "core/belongings.h"
#include "core/geometry.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/relax.h"
#include "knotio/objects/snapshots.h"
#include "models/dna/dna_panel.h"
#include "render/appearance/component_colours.h"
#include "render/camera/rotate.h"

namespace vortikal {

DnaLoopState dna;

namespace {

struct DnaLoop {
  ExitPoint &from, &to;
};
/// Where the two loops of a type begin and end.
std::array<DnaLoop, 2> dna_loops_of(int type) {
  // The references lead into `dna` itself, since dna_end_at recognises a point by its address.
  // Every type but kInverseLoops gets the direct pairing, so figure bits have to be masked off
  // first.
  if (type == kInverseLoops) return {{{dna.u, dna.w}, {dna.v, dna.t}}};
  return {{{dna.u, dna.v}, {dna.w, dna.t}}};
}

/// The loops get edges of about the same length.
bool choose_edges() {
  const auto& [first, second] = dna.length;
  // Written as a negation so that NaN is refused too.
  if (dna.edges < 1 || !(first > 0) || !(second > 0)) {
    report_message("!loops need at least 1 edge and lengths above 0");
    return false;
  }
  const double shorter = std::min(first, second);
  // The shorter loop gets dna.edges and the other in proportion: lengths 4 and 6 with 20 edges
  // give 20 and 30.
  for (int i = 0; i < 2; ++i) dna.loop_edges[i] = round_to_int(dna.length[i] * dna.edges / shorter);
  // Each open loop has one bead more than edges, hence the 2. The sum is made in double because
  // two large integers could overflow.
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
  // Works on the unit sphere round the origin, before dna_place. The loop mustn't be empty, or
  // begin() + 1 would pass its end.
  return std::any_of(loop.begin() + 1, loop.end() - 1, [](const Vector3& p) { return vec_length2(p) < 1; });
}

/// Without the work of `knot_changed`, which a search does once at its end.
void put_into_link(const std::array<std::vector<Vector3>, 2>& loops) {
  relax_stop();  // it would take their lengths from them
  clear_link();
  if (!allocate_beads(int(loops[0].size() + loops[1].size())) || !allocate_components(2)) return;
  for (const std::vector<Vector3>& loop : loops) {
    // An arc that couldn't be made is left out, so the link ends up with fewer than two
    // components, which make_loop takes as failure.
    if (loop.empty()) continue;
    ComponentRecord& c = start_component();
    c.closed = false;
    for (const Vector3& p : loop) link.position[link.bead_count++] = dna_place(p);
    c.last = link.bead_count - 1;
    std::fill_n(link.cluster.begin() + c.first, loop.size(), 0);
  }
  relink_all_components();
}

// Lengths are divided by the radius of utility_sphere, so that has to be the sphere on which the
// loops stand.
void measure(int type, DnaLoopResults& results) {
  results.chosen = dna_measure_acn();
  const std::array<DnaLoop, 2> loops = dna_loops_of(type);
  for (int i = 0; i < 2; ++i) {
    results.length[i] = component_edge_stats(i).total / utility_sphere.radius;
    results.separation[i] = vec_dist(loops[i].from.at, loops[i].to.at);
  }
}

void exit_points_turn(const Frame& frame, int first, int last) {
  if (dna.type == 0) return;
  const std::optional<int> order = dna_loop_order();
  for (ExitPoint* const point : kExitPoints) {
    int bead = point->bead.number();
    if (bead < 0 && order) bead = dna_end_at(*point, dna.type, *order);  // the user has shortened its loop
    // A point turns when its bead lies in the turned range. One that has no bead any more turns
    // only with the whole link.
    if (bead < 0 ? first > 0 || last < link.bead_count - 1 : bead < first || bead > last) continue;
    for (Vector3* const v : {&point->at, &point->direction}) *v = frame_to_local(*v, frame.u, frame.v, frame.w);
  }
}

/// Loops of an earlier solution bring it back whole, so that figures and files are made of what the link shows.
void loops_come_back(const std::any& copy, int first_bead) {
  // A copy that is added behind other beads leaves the present loops in charge.
  if (first_bead > 0) return;
  const std::shared_ptr<const DnaSolution> present = dna.solution;
  static_cast<DnaLoops&>(dna) = std::any_cast<const DnaLoops&>(copy);
  if (!dna.solution) dna.solution = present;
  if (dna.solution == present) return;
  // Results and the snapshots `inv` and `dir` have to follow the solution, or fetching would show
  // loops of another one.
  dna.inverse = dna.solution->inverse, dna.direct = dna.solution->direct;
  for (const auto& [name, loops] : {std::pair{"inv", dna.solution->inverse_loops}, {"dir", dna.solution->direct_loops}})
    loops ? snapshot_store(name, *loops) : snapshot_delete(name);
}

}  // namespace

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

// Gives points on an arc that leaves both ends along their directions, or nothing if `wanted` is
// shorter than the chord or the tries run out. The length is that of the polygon with this number
// of edges, not of the smooth curve.
std::vector<Vector3> dna_bezier_arc(const ExitPoint& a, const ExitPoint& b, int edges, double wanted) {
  constexpr double kGrowth = 1.4;
  constexpr int kMostTries = 21;
  const double chord = vec_dist(a.at, b.at);
  if (!(chord <= wanted)) return {};
  // The reach of the control points grows or shrinks until two of them enclose the length, then it is halved in.
  struct Try {
    double reach, length;
  };
  // With no reach the arc is the straight chord, which is a first, too short try. For a wanted
  // length of 7 the next reach is 5; it goes on to 7 if that is too short and to about 3.57 if too
  // long.
  Try before{0, chord}, low{}, high{};
  bool enclosed = false;
  double reach = wanted / kGrowth;
  for (int i = 0; i < kMostTries; ++i) {
    const std::array control{a.at, a.at + reach * a.direction, b.at + reach * b.direction, b.at};
    const Try now{reach, polygon_length(control, edges)};
    if (enclosed) {
      (now.length < wanted ? low : high) = now;
      // The present try is one of the two bounds, so its length is within 0.2 percent of the
      // wanted one.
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

// Fits centre and radius by least squares, without rotation. Points at x = 1 and -1 with beads at
// 3 and -1 give a radius of 4 / 2 = 2 and a centre at 1. With fewer than two beads, or no positive
// radius, utility_sphere is the answer.
UtilitySphere dna_protein() {
  std::vector<std::pair<Vector3, Vector3>> places;  // exit points with their beads
  Vector3 middle, middle_of_beads;
  for (const ExitPoint* const point : kExitPoints)
    if (const int bead = dna.type ? point->bead.number() : -1; bead >= 0) {
      places.emplace_back(point->at, link.position[bead]);
      middle += point->at, middle_of_beads += link.position[bead];
    }
  if (places.size() < 2) return utility_sphere;
  middle /= double(places.size()), middle_of_beads /= double(places.size());
  double along = 0, size = 0;  // the radius that brings the points nearest to the beads is their quotient
  for (const auto& [point, bead] : places) {
    along += vec_dot(point - middle, bead - middle_of_beads);
    size += vec_length2(point - middle);
  }
  const double radius = along / size;
  return radius > 0 ? UtilitySphere{middle_of_beads - radius * middle, radius} : utility_sphere;
}
// Each bead has to lie within a hundredth of the radius of its point; points without a bead are
// passed over.
bool dna_protein_holds() {
  const auto& [centre, radius] = dna_protein();
  return dna.type && std::ranges::all_of(kExitPoints, [&](const ExitPoint* point) {
           const int bead = point->bead.number();
           return bead < 0 || vec_dist(link.position[bead], centre + radius * point->at) < 0.01 * radius;
         });
}

// An order is three bits: bits 0 and 1 tell that component 0 or 1 runs backwards, bit 2 that the
// two loops have changed places. All eight are tried.
std::optional<int> dna_loop_order() {
  if (link.component_count != 2 || (dna.type != kInverseLoops && dna.type != kDirectLoops)) return {};
  if (link.component[0].closed || link.component[1].closed) return {};
  std::optional<int> best;
  double most = -std::numeric_limits<double>::infinity();
  for (int order = 0; order < 8; ++order) {
    bool fits = true;
    double along = 0;  // greatest where the ends are nearest to their points, wherever the protein has gone
    for (const ExitPoint* const point : kExitPoints) {
      const int end = dna_end_at(*point, dna.type, order), bead = point->bead.number();
      fits = fits && (bead == end || !bead_is_open_end(bead));  // else the user has cut it off
      along += vec_dot(point->at, link.position[end]);
    }
    if (fits && along > most) most = along, best = order;
  }
  return best;
}
int dna_end_at(const ExitPoint& point, int type, int order) {
  const std::array<DnaLoop, 2> loops = dna_loops_of(type);
  // Inverse loops with order 5, binary 101: bit 2 puts the second loop, v to t, in component 0,
  // and bit 0 reverses it, so t is at its first bead and v at its last. Orders above 7 would lead
  // to components that aren't loops.
  const int i = &point == &loops[1].from || &point == &loops[1].to, k = i ^ order >> 2;
  const bool reversed = order >> k & 1;
  return (&point == &loops[i].from) == reversed ? link.component[k].last : link.component[k].first;
}
void dna_take_ends(int type, int order) {
  if (link.component_count != 2) return;
  for (ExitPoint* const point : kExitPoints) point->bead = dna_end_at(*point, type, order);
}
bool dna_restore_loops(int type) {
  if (!snapshot_restore(type == kInverseLoops ? "inv" : "dir")) return false;
  if (!dna.type && dna.solution) {  // a copy that `undo` has made
    static_cast<ExitPoints&>(dna) = dna.solution->points;
    dna_take_ends(type);
  }
  dna.type = type;
  return true;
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
  // A search gives up at the first bad loop and leaves the link alone; otherwise both are made and
  // shown even if they are bad.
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
  // The sampled value was only an estimate, so the limits are applied again to the measured one.
  if (!allowed(results.chosen.acn) || !is_safe()) return false;
  dna.type = type;
  dna_take_ends(type);
  par.auto_colour ? spread_component_hues() : colour_components_by_hue();
  return true;
}

void dna_measure_unless_known() {
  if ((dna.type != kInverseLoops && dna.type != kDirectLoops) || link.component_count != 2) return;
  DnaLoopResults& results = dna.results_of(dna.type);
  // A length above 0 marks results that are known already.
  if (results.length[0] > 0) return;
  const Kept protein(utility_sphere, dna_protein());
  measure(dna.type, results);
}
void dna_begin_solution() {
  // The checkpoint comes first, so that the copy for `undo` still refers to the solution that is
  // dropped next.
  undo_checkpoint();
  dna.solution.reset();
}
// Both snapshots have to be stored by now. The solution is constant and shared, so copies of the
// link can refer to it while `dna` changes.
void dna_keep_solution() {
  dna.solution = std::make_shared<const DnaSolution>(
      DnaSolution{dna, dna.inverse, dna.direct, snapshot_knot("inv"), snapshot_knot("dir")});
}

void dna_remake_loops() {
  if (!dna.solution) return report_message("!No solution found.");
  if (!choose_edges()) return;
  output_text("Remaking loops with new parameters, may change ACN.\n");
  const bool closely = dna_seen_closely();
  // A file of another link may have brought its own.
  if (!dna.type) static_cast<ExitPoints&>(dna) = dna.solution->points;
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
                            // Only a real pair is remembered, without its figure bits, so clearing
                            // the link twice doesn't lose it.
                            if (dna.type & kPairMask) dna.last_pair = dna.type & kPairMask;
                            dna.type = 0;
                          },
                      .copy = [] { return dna.type ? std::any(static_cast<const DnaLoops&>(dna)) : std::any(); },
                      .add = loops_come_back});
  beads_turned_hooks.add(0, exit_points_turn);
  add_reset_hook(ResetStep::Collections, [] {
    dna.solution.reset();
    dna.type = dna.last_pair = 0;
  });
}

}  // namespace vortikal
