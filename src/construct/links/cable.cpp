#include "construct/links/cable.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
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
#include "dynamics/measures/shape_measures.h"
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
  double bead = 0;      ///< where it stands along the component: 2.5 is halfway between beads 2 and 3
  bool wanted = false;  ///< the curves have one for each bead; the others tell how they run between
  Vector3 centre() const { return (corner[0] + corner[1] + corner[2] + corner[3]) / 4; }
};
using Tube = std::vector<Ring>;

struct Samples {
  int quads = 0;
  Tube rings;
};
Samples samples;

/// Quads come ring by ring, four to a ring.
void companion_quad_hook() {
  const int corner = samples.quads++ % 4;
  if (corner == 0) samples.rings.emplace_back();
  samples.rings.back().corner[std::size_t(corner)] = tube_quad.vertex[0];
}

/// Selects the present way to draw again at the end of the block.
struct KeptDrawFunction {
  KeptDrawFunction() { save_restore_draw_function(0); }
  ~KeptDrawFunction() { save_restore_draw_function(1); }
};

/// The tube of one component, as it is drawn; empty after a message.
Tube sample_tube(int component) {
  samples = {};
  draw_component_range = {component, component};
  ComponentRecord& c = link.component[component];
  samples.rings.reserve(std::size_t(c.beads()) * std::size_t(par.ncurve) + 1);
  {
    const Kept shown(c.flags, c.flags & ~kHiddenFlag);
    draw_whole_tubes();
  }
  Tube tube = std::move(samples.rings);
  const int corners = c.closed ? c.beads() : c.beads() - 2;
  if (corners < 1 || std::ssize(tube) < long(corners) * par.ncurve) {
    report_message("!Construction failed because of overly acute cylinder join (see manual).");
    return {};
  }
  for (std::size_t i = 0; i < tube.size(); ++i) {
    tube[i].bead = double(i + 1) / par.ncurve - 0.5;
    tube[i].wanted = i % std::size_t(par.ncurve) == 1;
  }
  if (!c.closed) {
    tube.front().wanted = tube.back().wanted = true;
    return tube;
  }
  // The curves begin at the second ring. The two that come last then are numbered like those of the start.
  for (Ring* ring : {&tube.front(), &tube.back()})
    std::ranges::rotate(ring->corner, ring->corner.end() - smooth_tube_closing_offset());
  tube.front().bead += c.beads();
  std::ranges::rotate(tube, tube.begin() + 1);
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
std::vector<Tube> sample_tubes(Kind kind, std::optional<double> radius) {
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
    tubes.push_back(sample_tube(k));
    if (tubes.back().empty()) return {};
  }
  return tubes;
}

/// Without the rings between which the tube runs straight, so that long ones are looked through quickly. The clasp
/// stays.
Tube sparse(Tube tube) {
  constexpr double kStraight = 0.01;  // of the radius
  const auto is_straight = [](const Ring& before, const Ring& ring, const Ring& after) {
    const double most = kStraight * vec_dist(ring.corner[0], ring.centre());
    for (std::size_t c = 0; c < 4; ++c)
      if (point_segment_distance(ring.corner[c], before.corner[c], after.corner[c]) > most) return false;
    return true;
  };
  for (std::size_t size = 0; size != tube.size();) {
    size = tube.size();
    Tube kept;
    bool may_go = false;  // never two neighbours in one round, or small steps would make a large one
    for (std::size_t i = 0; i < size; ++i) {
      may_go = may_go && i + 1 < size && tube[i].bead > kClaspBeads && is_straight(kept.back(), tube[i], tube[i + 1]);
      if (!may_go) kept.push_back(tube[i]);
      may_go = !may_go;
    }
    tube = std::move(kept);
  }
  return tube;
}

struct Curve {
  std::vector<Vector3> points;
  std::vector<bool> wanted;

  void append(const Curve& more) {
    points.insert(points.end(), more.points.begin(), more.points.end());
    wanted.insert(wanted.end(), more.wanted.begin(), more.wanted.end());
  }
  Curve backwards() const { return {{points.rbegin(), points.rend()}, {wanted.rbegin(), wanted.rend()}}; }
};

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
      curve.points.push_back(vec_lerp(ring.centre(), ring.corner[corner], part * ease));
      curve.wanted.push_back(ring.wanted);
    }
    return curve;
  };
  Curve first = strand(2);
  if (kind == Kind::Double) return {first, strand(0)};
  if (kind == Kind::Companion) {
    // Both sides of the tube, joined by a clasp at its start: the end of the band reaches between the two sides.
    first.append(strand(1));
    first.append(strand(3).backwards());
    first.append(strand(0).backwards());
  } else {
    first.append(strand(0));
  }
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
    for (const Ring& ring : tubes[std::size_t(k)]) {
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
  for (const Tube& tube : tubes) {
    for (Curve& curve : curves_on_tube(kind, tube, kVeryThin)) thin.emplace_back(std::move(curve.points), true);
    for (const Curve& curve : curves_on_tube(kind, tube))
      places.insert(places.end(), curve.points.begin(), curve.points.end());
  }
  return Strands(thin).move_all(places).empty();
}

/// The curves of all components, with a point for each bead and those more that keep strands apart.
std::vector<Filament> finished_curves(Kind kind, const std::vector<Tube>& tubes, const std::vector<Tube>& bends) {
  std::vector<Filament> curves;
  std::vector<int> surplus;
  std::vector<bool> goes;
  for (std::size_t k = 0; k < tubes.size(); ++k) {
    Tube tube;
    auto bend = bends[k].begin();
    for (const Ring& ring : tubes[k]) {
      const bool bends_here = bend != bends[k].end() && bend->bead == ring.bead;
      if (bends_here) ++bend;
      if (bends_here || ring.wanted) tube.push_back(ring);
    }
    for (Curve& curve : curves_on_tube(kind, tube)) {
      for (const bool wanted : curve.wanted) {
        if (!wanted) surplus.push_back(int(goes.size()));
        goes.push_back(!wanted);
      }
      Filament& filament = curves.emplace_back(std::move(curve.points), true);
      filament.flags = link.component[int(k)].flags & kHiddenFlag;
    }
  }
  Strands(curves).remove_all(surplus);
  for (const int point : surplus) goes[std::size_t(point)] = false;
  auto go = goes.begin();
  for (Filament& curve : curves) std::erase_if(curve.points, [&](const Vector3&) { return *go++; });
  return curves;
}

struct Tubes {
  std::vector<Tube> whole, bends;  ///< the latter are sparse
};
/// None after a message. Cylinders whose corners would be cut off are halved in the link.
Tubes make_tubes(Kind kind, std::optional<double> radius) {
  constexpr int kMostRounds = 6;
  Tubes tubes;
  for (int round = 0; round == 0 || (round < kMostRounds && halve_cut_corners(tubes.bends)); ++round) {
    tubes = {sample_tubes(kind, radius), {}};
    for (const Tube& tube : tubes.whole) tubes.bends.push_back(sparse(tube));
    if (tubes.whole.empty()) break;
  }
  return tubes;
}

/// A smaller radius, of one digit, with which the tube is free; 0 when there is none.
double find_free_radius(Kind kind, double radius, const KeptLink& present) {
  constexpr int kMostTries = 40;
  radius = std::min(radius, knot_bbox_centroid_radius().radius);
  for (int i = 0; i < kMostTries && radius > 0; ++i) {
    radius *= 0.8;
    const double unit = std::pow(10, std::floor(std::log10(radius)));
    radius = unit * std::floor(radius / unit + 1e-9);
    const Tubes tubes = make_tubes(kind, radius);
    const bool found = !tubes.whole.empty() && tubes_are_free(kind, tubes.bends);
    present.put_back();
    if (found) return radius;
  }
  return 0;
}

template <Kind kind>
void build_cable(const CommandWords& line) {
  if (link.component_count == 0) return output_text("nothing loaded\n");
  if (link.component_count > kMostComponents) return report_message("!too many components");
  std::optional<double> radius;
  if (line.count() > 0) radius = line.real(1);
  if (radius && !(*radius > 0)) return report_message("!the tube needs a radius above 0");
  run_with_own_rights([] { run_command({"head", "off"}); });
  const KeptLink before;
  const int beads_before = link.bead_count;
  const Tubes tubes = make_tubes(kind, radius);
  if (tubes.whole.empty()) return before.put_back();
  if (kind == Kind::Companion &&
      std::ranges::any_of(tubes.whole, [](const Tube& t) { return t.back().bead < kClaspBeads; })) {
    before.put_back();
    return report_message("!too few beads");
  }
  if (!tubes_are_free(kind, tubes.bends)) {
    const Ring& ring = tubes.whole[0][0];
    before.put_back();
    const double smaller = find_free_radius(kind, radius.value_or(vec_dist(ring.corner[0], ring.centre())), before);
    return report_message("!the tube runs into itself" +
                          (smaller > 0 ? text_printf(": choose a smaller radius, such as %g", smaller) : ""));
  }
  Knot knot;
  knot.filaments = finished_curves(kind, tubes.whole, tubes.bends);
  const ManyChanges one_change;
  if (!start_construction(knot.numVertices(), knot.numFilaments(), true)) return before.put_back();
  if (par.verbose >= 2) output_textf("number of beads is %d before\n", beads_before);
  for (const Filament& curve : knot.filaments) {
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
