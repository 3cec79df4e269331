#include "lattice/commands/shown_knot.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <utility>

#include "core/belongings.h"
#include "core/link.h"
#include "core/output.h"
#include "knotio/objects/scene.h"
#include "lattice/commands/settings.h"

namespace vortikal {

namespace {

/// What a bead stands for.
struct LatticeBead {
  IntVector3 site;    ///< centred
  int component = 0;  ///< of the engine
  int engine = 0;     ///< the number of its loading; 0: none
};
std::vector<LatticeBead> beads;  // of the link
int loads = 0, knots_shown = 0;
/// The knot in the engine as it was shown last, for when the link has been another one meanwhile.
Knot last_shown;

const LatticeBead* lattice_bead(int bead) {
  return bead < std::ssize(beads) && beads[bead].engine == loads && main_engine ? &beads[bead] : nullptr;
}

/// The engine's knot with names, colours and the rest of its components from an older form of it.
Knot engine_knot(Knot knot, bool from_link) {
  const CubicLatticeKnot& engine = *main_engine;
  std::vector<Filament> old(engine.components.size());
  for (int k = 0; k < knot.numFilaments(); ++k) {
    const LatticeBead* const bead = from_link ? lattice_bead(knot.filaments[k].first) : nullptr;
    const std::size_t component = std::size_t(bead ? bead->component : k);
    if (component < old.size() && !old[component].coloured) old[component] = std::move(knot.filaments[k]);
  }
  knot.filaments = std::move(old);
  for (std::size_t k = 0; k < engine.components.size(); ++k) {
    Filament& filament = knot.filaments[k];
    filament.closed = !engine.components[k].open;
    filament.points = clk_component_to_beads(engine, engine.components[k], lattice.equilateral);
  }
  return knot;
}

void note_sites() {
  const std::vector<LatticeBead> before = std::exchange(beads, {});
  for (int k = 0; k < link.component_count; ++k)
    for (int b = link.component[k].first; b <= link.component[k].last; ++b)
      beads.push_back({ivec_from_vec(link.position[b]), k, loads});
  if (!std::ranges::equal(before, beads, {}, &LatticeBead::site, &LatticeBead::site)) ++knots_shown;
}

}  // namespace

void link_is_engines_knot() {
  ++loads;
  note_sites();
}

bool clk_show_engine() {
  if (nuthin_loaded()) return false;
  if (!lattice.equilateral && std::ranges::any_of(main_engine->components, &LatticeComponent::open)) {
    report_message("!can't handle open-ended nonequilateral!");
    lattice.equilateral = true;
  }
  const bool same_link = link.component_count > 0 && lattice_bead(0);
  last_shown = engine_knot(same_link ? knot_from_scene() : std::move(last_shown), same_link);
  pending_iteration = int(std::min<std::int64_t>(main_engine->iterations, INT_MAX));
  if (!(same_link ? edited_knot_to_scene(last_shown) : knot_to_scene(last_shown))) {
    pending_iteration = 0;
    return false;
  }
  note_sites();
  if (par.auto_colour && !std::ranges::all_of(last_shown.filaments, &Filament::coloured)) spread_component_hues();
  return true;
}

int shown_lattice_knot() {
  return knots_shown;
}

std::vector<Vector3> clk_component_to_beads(const CubicLatticeKnot& engine, const LatticeComponent& c,
                                            bool equilateral) {
  std::vector<Vector3> points;
  const auto add = [&](const IntVector3& site) { points.push_back(vec_from_ivec(site - engine.offset)); };
  for (int i = 0, e = c.first; i < c.nedges; ++i, e = engine.next(e))
    if (equilateral || engine.edges[e].direction != engine.edges[engine.prev(e)].direction) add(engine.edges[e].start);
  if (c.open) add(engine.end_of(c.last));
  if (!equilateral) std::ranges::rotate(points, points.end() - 1);  // the last corner leads
  return points;
}

IntVector3 site_of_bead(int bead) {
  const LatticeBead* const known = lattice_bead(bead);
  return known ? known->site : ivec_from_vec(link.position[bead]);
}

LatticeFrame lattice_frame() {
  std::array<Vector3, 3> axis;
  std::array<double, 3> length{};
  Vector3 sites, places;
  int count = 0;
  for_each_cylinder([&](int b, int) {
    const LatticeBead *const from = lattice_bead(b), *const to = lattice_bead(link.next[b]);
    if (!from || !to) return;
    ++count;
    sites += vec_from_ivec(from->site);
    places += link.position[b];
    const Vector3 step = vec_from_ivec(to->site - from->site);
    for (int i = 0; i < 3; ++i)
      if (step[i] != 0 && std::fabs(step[i]) == vec_length(step)) {
        axis[i] += (step[i] > 0 ? 1 : -1) * (link.position[link.next[b]] - link.position[b]);
        length[i] += std::fabs(step[i]);
      }
  });
  if (std::ranges::count(length, 0.0) > 1) return {};
  for (int i = 0; i < 3; ++i)
    if (length[i] > 0) axis[i] = axis[i] / length[i];
  for (int i = 0; i < 3; ++i)
    if (length[i] == 0) {  // a flat knot
      const Vector3 &a = axis[(i + 1) % 3], &b = axis[(i + 2) % 3];
      axis[i] = vec_length(a) * vec_unit(vec_cross(a, b));
    }
  LatticeFrame frame{kOrigin, axis[0], axis[1], axis[2]};
  frame.origin = (places - frame(sites)) / count;
  return frame;
}

void register_shown_knot() {
  register_belonging(bead_values<beads>());
}

}  // namespace vortikal
