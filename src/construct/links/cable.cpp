#include "construct/links/cable.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "command/command.h"
#include "command/trust.h"
#include "construct/shaping/construction.h"
#include "construct/shaping/strands.h"
#include "core/geometry.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "knotio/objects/snapshots.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"
#include "render/draw/swept_tube.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

constexpr int kMostComponents = 40;
constexpr int kClaspBeads = 5;

/// Four points a quarter turn apart around the tube.
struct Ring {
  std::array<Vector3, 4> corner;
  double bead = 0;  ///< where it stands along the component: 2.5 is halfway between beads 2 and 3
  Vector3 centre() const { return (corner[0] + corner[1] + corner[2] + corner[3]) / 4; }
};
using Tube = std::vector<Ring>;

std::vector<Vector3> corners_drawn;  ///< ring by ring, four to a ring
void companion_quad_hook() {
  corners_drawn.push_back(tube_quad.vertex[0]);
}

/// Selects the present way to draw again at the end of the block.
struct KeptDrawFunction {
  KeptDrawFunction() { save_restore_draw_function(0); }
  ~KeptDrawFunction() { save_restore_draw_function(1); }
};

/// The angle in radians by which a tube bends or winds from one ring to another.
double turn_between(const Ring& a, const Ring& b) {
  double cosine = 1;
  for (const std::size_t corner : {0, 1})
    cosine =
        std::min(cosine, vec_dot(vec_unit(a.corner[corner] - a.centre()), vec_unit(b.corner[corner] - b.centre())));
  return std::acos(std::max(cosine, -1.0));
}
/// The tube of one component, as it is drawn; empty after a message. It has a ring for each bead, and more where it
/// turns by more than this angle from one to the next.
Tube sample_tube(int component, double most_turn) {
  draw_component_range = {component, component};
  ComponentRecord& c = link.component[component];
  corners_drawn.reserve(4 * (std::size_t(c.beads()) * std::size_t(par.ncurve) + 1));
  {
    const Kept shown(c.flags, c.flags & ~kHiddenFlag);
    draw_whole_tubes();
  }
  const std::vector<Vector3> drawn = std::exchange(corners_drawn, {});
  const int corners = c.closed ? c.beads() : c.beads() - 2, count = int(drawn.size() / 4);
  if (corners < 1 || count < long(corners) * par.ncurve) {
    report_message("!Construction failed because of overly acute cylinder join (see manual).");
    return {};
  }
  const auto ring_at = [&](int i) {
    Ring ring;
    ring.bead = double(i + 1) / par.ncurve - 0.5;
    std::copy_n(&drawn[4 * std::size_t(i % count)], 4, ring.corner.begin());
    if (c.closed && i >= count - 1)  // these are numbered like those of the start
      std::ranges::rotate(ring.corner, ring.corner.end() - smooth_tube_closing_offset());
    return ring;
  };
  Tube tube;
  const auto add_between = [&](const auto& self, int from, int to) -> void {
    if (to - from < 2 || turn_between(ring_at(from), ring_at(to)) < most_turn) return;
    const int middle = (from + to) / 2;
    self(self, from, middle);
    tube.push_back(ring_at(middle));
    self(self, middle, to);
  };
  const int at_bead = par.ncurve / 2 - 1;
  const int first = c.closed ? at_bead : 0;
  const int end = c.closed ? first + count : count - 1;  // a closed one comes back to its start
  for (int from = first, to; from < end; from = to) {
    to = std::min(from + par.ncurve - (from + par.ncurve - at_bead) % par.ncurve, end);  // the next bead
    tube.push_back(ring_at(from));
    add_between(add_between, from, to);
  }
  if (!c.closed) tube.push_back(ring_at(end));
  return tube;
}

/// How many rings there are at each bead: an even number, so that one stands at the bead itself. Sharp corners need
/// many.
int rings_for_each_bead() {
  constexpr double kStep = 10 * kDegree;
  constexpr int kMostRings = 200'000;
  double least = 1;  // cosine of the turn
  for (int i = 0; i < link.bead_count; ++i)
    if (!bead_is_open_end(i)) {
      const Vector3 &p = link.position[i], in = p - link.position[link.prev[i]], out = link.position[link.next[i]] - p;
      least = std::min(least, vec_dot(vec_unit(in), vec_unit(out)));
    }
  const int most = std::clamp(kMostRings / std::max(link.bead_count, 1), 6, 24) / 2;
  return 2 * std::clamp(int(std::acos(least) / kStep), 1, most);
}

enum class Kind { Cable, Companion, Double };

/// The tubes of all components; none after a message.
std::vector<Tube> sample_tubes(Kind kind, std::optional<double> radius, double most_turn) {
  const KeptDrawFunction way;
  const Kept layers(knot_drawing_mode, kTubeLayer);
  const Kept range(draw_component_range);
  const Kept resolution(component_resolution, false), radii(component_radii);
  const Kept sradius(par.sradius), twist(par.twist);
  const Kept limits(tube_limits, TubeLimits{});
  const Kept ncurve(par.ncurve, rings_for_each_bead());
  const Kept nsegments(par.nsegments, 4), atw(par.atw, 1), itw(par.itw);
  // Where the second half of a cable begins: on the other side of the tube; a clasp lies between the sides.
  const Kept twalign(par.twalign, kind == Kind::Cable ? 2 : kind == Kind::Companion ? 1 : 0);
  if (radius) par.sradius = *radius, component_radii = false;
  compute_twists();
  set_draw_function("companion");
  std::vector<Tube> tubes;
  for (int k = 0; k < link.component_count; ++k) {
    tubes.push_back(sample_tube(k, most_turn));
    if (tubes.back().empty()) return {};
  }
  return tubes;
}

/// Without the rings between which the tube runs straight, so that long ones are looked through quickly. The clasp
/// stays.
Tube sparse(const Tube& tube) {
  constexpr double kStraight = 0.01;  // of the radius
  Tube kept;
  double turn = 0;  // on the way from the last ring that was kept; in a step there and back add up
  for (std::size_t i = 0; i < tube.size(); ++i) {
    const Ring& next = tube[std::min(i + 1, tube.size() - 1)];
    const double here = turn_between(tube[i], next), radius = vec_dist(next.corner[0], next.centre());
    turn += here;
    const bool straight = !kept.empty() && turn * (vec_dist(kept.back().centre(), next.centre()) + turn * radius) / 8 <
                                               kStraight * radius;
    if (straight && tube[i].bead > kClaspBeads && i + 1 < tube.size()) continue;
    kept.push_back(tube[i]);
    turn = here;
  }
  return kept;
}

using Curve = std::vector<Vector3>;
/// The curves that replace one component, on a tube with this part of its radius.
std::vector<Curve> curves_on_tube(Kind kind, const Tube& tube, double part = 1) {
  const auto strand = [&](std::size_t corner) {
    Curve curve;
    for (const Ring& ring : tube) {
      const double from_start = ring.bead - tube[0].bead, to_end = kClaspBeads - from_start;
      const bool clasp = corner % 2;
      if (clasp && to_end < -1e-9) break;
      // Where a band turns round, its strands come nearer to each other.
      const double ease = kind == Kind::Companion ? std::min(1., (1 + (clasp ? to_end : from_start)) / 4) : 1;
      curve.push_back(vec_lerp(ring.centre(), ring.corner[corner], part * ease));
    }
    return curve;
  };
  Curve first = strand(2), second = strand(0);
  if (kind == Kind::Double) return {first, second};
  if (kind == Kind::Companion) {
    // Both sides of the tube, joined by a clasp at its start: the end of the band reaches between the two sides.
    const Curve out = strand(1), back = strand(3);
    first.insert(first.end(), out.begin(), out.end());
    first.insert(first.end(), back.rbegin(), back.rend());
    std::ranges::reverse(second);
  }
  first.insert(first.end(), second.begin(), second.end());
  return {first};
}

/// Tubes cut off corners. Where another strand passes there, the cylinders at the corner are halved, and the answer is
/// true: the tubes run otherwise now.
bool halve_cut_corners(const std::vector<Tube>& tubes) {
  std::vector<Filament> chains(tubes.size());
  std::vector<Vector3> places;
  std::vector<int> beads;  // the nearest ones
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (!c.closed) continue;
    chains[std::size_t(k)].closed = true;
    for (const Ring& ring : sparse(tubes[std::size_t(k)])) {
      const double bead = fmod_floor(ring.bead, c.beads()), part = bead - std::floor(bead);
      const int before = c.first + int(bead), after = link.next[before];
      chains[std::size_t(k)].points.push_back(vec_lerp(link.position[before], link.position[after], part));
      beads.push_back(part < 0.5 ? before : after);
      places.push_back(ring.centre());
    }
  }
  std::vector<int> halves(std::size_t(link.bead_count), 0);
  const std::vector<int> blocked = Strands(chains).move_all(places);
  for (const int point : blocked) {
    const int bead = beads[std::size_t(point)];
    halves[std::size_t(bead)] = halves[std::size_t(link.prev[bead])] = 1;
  }
  return !blocked.empty() && split_cylinders(halves);
}

/// Whether the curves are those of a very thin tube, which touches no other.
bool tubes_are_free(Kind kind, const std::vector<Tube>& tubes) {
  constexpr double kVeryThin = 1e-3;
  std::vector<Filament> thin;
  std::vector<Vector3> places;
  for (std::size_t k = 0; k < tubes.size(); ++k) {
    const Tube bends = sparse(tubes[k]);
    // What joins the ends of an open strand's curves may run anywhere.
    const bool closed = link.component[k].closed;
    const Kind tested = closed ? kind : Kind::Double;
    for (Curve& curve : curves_on_tube(tested, bends, kVeryThin)) thin.emplace_back(std::move(curve), closed);
    for (const Curve& curve : curves_on_tube(tested, bends)) places.insert(places.end(), curve.begin(), curve.end());
  }
  return Strands(thin).move_all(places).empty();
}

/// None after a message. Cylinders whose corners would be cut off are halved in the link.
std::vector<Tube> make_tubes(Kind kind, std::optional<double> radius, double most_turn) {
  constexpr int kMostRounds = 6;
  std::vector<Tube> tubes = sample_tubes(kind, radius, most_turn);
  for (int round = 1; round < kMostRounds && !tubes.empty() && halve_cut_corners(tubes); ++round)
    tubes = sample_tubes(kind, radius, most_turn);
  return tubes;
}

template <Kind kind>
void build_cable(const CommandWords& line) {
  if (link.component_count == 0) return output_text("nothing loaded\n");
  if (link.component_count > kMostComponents) return report_message("!too many components");
  std::optional<double> radius;
  if (line.count() > 0) radius = line.real(1);
  if (radius && !(*radius > 0)) return report_message("!the tube needs a radius above 0");
  if (kind == Kind::Companion && std::any_of(link.component.begin(), link.component.begin() + link.component_count,
                                             [](const ComponentRecord& c) { return c.beads() <= kClaspBeads; }))
    return report_message("!too few beads");
  run_with_own_rights([] { run_command({"head", "off"}); });
  const KeptLink before;
  const int beads_before = link.bead_count;
  std::vector<Tube> tubes;
  for (const double most_turn : {91 * kDegree, 40 * kDegree, 0.}) {  // as few rings as keep the strands apart
    tubes = make_tubes(kind, radius, most_turn);
    if (tubes.empty() || tubes_are_free(kind, tubes)) break;
    before.put_back();
    tubes.clear();
    if (most_turn == 0) report_message("!the tube runs into itself: choose a smaller radius");
  }
  if (tubes.empty()) return before.put_back();
  std::vector<Filament> curves;
  long beads = 0;
  for (int k = 0; k < link.component_count; ++k)
    for (Curve& curve : curves_on_tube(kind, tubes[k])) {
      beads += std::ssize(curve);
      curves.emplace_back(std::move(curve)).flags = link.component[k].flags & kHiddenFlag;
    }
  const ManyChanges one_change;
  if (!start_construction(beads, std::ssize(curves), true)) return before.put_back();
  if (par.verbose >= 2) output_textf("number of beads is %d before\n", beads_before);
  for (const Filament& curve : curves) {
    append_component(curve.points, true);
    link.component[link.component_count - 1].flags = curve.flags;
  }
  if (par.verbose >= 2)  // every ring has given one point to each side
    output_textf("number of beads is %d after\ncindex = %d, cflip = 0, v's = %d, a's = %d.\n", link.bead_count,
                 link.bead_count / 2, link.bead_count / 2, link.bead_count / 2);
}

}  // namespace

void register_cable_commands() {
  register_draw_function({.name = "companion", .hooks = quad_hooks(companion_quad_hook), .writes_file = true});
  register_command("cable", build_cable<Kind::Cable>, kHarmless);
  register_command("companion", build_cable<Kind::Companion>, kHarmless);
  register_command("double", build_cable<Kind::Double>, kHarmless);
}

}  // namespace vortikal
