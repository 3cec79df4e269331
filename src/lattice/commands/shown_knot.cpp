#include "lattice/commands/shown_knot.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "command/trust.h"
#include "core/belongings.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "dynamics/relax/relax.h"
#include "knotio/objects/file_names.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/undo.h"
#include "lattice/commands/clk_chances.h"
#include "lattice/commands/settings.h"
#include "render/camera/rotate.h"

namespace vortikal {

namespace {

/// What a bead stands for.
struct LatticeBead {
  IntVector3 site;       ///< centred when the knot was loaded
  int component = 0;     ///< of the engine
  int engine = 0;        ///< the number of its loading; 0: none
  int knot = 0;          ///< another number for each knot that was shown
  bool between = false;  ///< it was put in later and lies somewhere beside the site
};
std::vector<LatticeBead> beads;  // of the link
int loads = 0, knots_shown = 0;
/// By loading: from the sites that were centred then to the present ones, see engine_follows_centring.
std::vector<IntVector3> wandered(1);
int knot_in_engine = 0, link_of_engine = 0;
bool engine_is_being_shown = false;
int split_component = -1;  ///< which the last one was a part of, until that is shown
/// The link and the engine's knot before `clk combine` joined them. An undo brings both back.
struct {
  KeptBead link;
  std::vector<LatticePath> paths;
} before_combining;
/// The engine's knot without its points, for when the link has been another one meanwhile.
Knot last_shown;

const LatticeBead* lattice_bead(int bead) {
  return bead < std::ssize(beads) && beads[bead].engine == loads && main_engine ? &beads[bead] : nullptr;
}

/// The link is about to go.
void remember_components() {
  last_shown.filaments.clear();
  if (!main_engine) return;
  last_shown.filaments.resize(main_engine->components.size());
  const int records = int(link.component.size()), count = int(beads.size());
  for (int k = 0, b = 0; k < records && b < count; b = link.component[k++].last + 1)
    if (const LatticeBead* const bead = lattice_bead(b); bead && bead->component < last_shown.numFilaments()) {
      Filament& filament = last_shown.filaments[bead->component];
      static_cast<ComponentRecord&>(filament) = link.component[k];
      filament.coloured = true;
    }
}
void forget_beads() {
  if (!beads.empty()) remember_components();
  beads.clear();
}

/// The link has been made another form of its knot, which the engine takes up as it does after `undo`.
void is_another_knot() {
  const int before = beads[0].knot;
  ++knots_shown;
  for (LatticeBead& bead : beads)
    if (bead.knot == before) bead.knot = knots_shown;
}
bool comes_from_engine() {
  return !beads.empty() && beads[0].engine != 0 && std::ssize(beads) == link.bead_count;
}
void beads_follow(int old_bead_count, const NewBeadNumber& number) {
  bead_values<beads>().follow(old_bead_count, number);
  for (std::size_t b = 0; b < beads.size(); ++b)
    if (number.self_or_heir(number.origins[b]) != int(b)) beads[b].between = true;
  if (!comes_from_engine()) return;
  bool reversed = false;
  for (int b = 1; b < old_bead_count && !reversed; ++b) reversed = number(b) >= 0 && number(b) == number(b - 1) - 1;
  if (reversed) is_another_knot();
}
void sites_are_mirrored(const Frame& frame, int first, int last) {
  if (!comes_from_engine() || last - first + 1 < link.bead_count) return;
  if (vec_dot(vec_cross(frame.u, frame.v), frame.w) > 0) return;
  const double x = frame.u.x, y = frame.v.y, z = frame.w.z;
  int IntVector3::*const axis = x <= y && x <= z ? &IntVector3::x : y <= z ? &IntVector3::y : &IntVector3::z;
  for (LatticeBead& bead : beads) bead.site.*axis = 2 * wandered[bead.engine].*axis - bead.site.*axis;
  is_another_knot();
}

using Chains = std::vector<std::vector<Vector3>>;

/// The engine's knot with names, colours and the rest of its components from an older form of it.
Knot engine_knot(Knot knot, Chains chains, bool from_link) {
  std::vector<Filament> old(chains.size());
  for (int k = 0; k < knot.numFilaments(); ++k) {
    const LatticeBead* const bead = from_link ? lattice_bead(knot.filaments[k].first) : nullptr;
    const std::size_t component = std::size_t(bead ? bead->component : k);
    if (component < old.size() && !old[component].coloured) old[component] = std::move(knot.filaments[k]);
  }
  if (const int whole = std::exchange(split_component, -1);
      whole >= 0 && whole + 1 < std::ssize(old) && !old.back().coloured) {
    ComponentRecord part = old[whole];
    part.first = 0, part.last = -1;
    part.red = part.green = part.blue = 0;
    part.name.clear();
    static_cast<ComponentRecord&>(old.back()) = part;
  }
  knot.filaments = std::move(old);
  for (std::size_t k = 0; k < chains.size(); ++k) {
    knot.filaments[k].closed = !main_engine->components[k].open;
    knot.filaments[k].points = std::move(chains[k]);
  }
  return knot;
}

/// The link has the engine's components in their order.
bool has_same_components() {
  if (link.component_count != std::ssize(main_engine->components)) return false;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    const LatticeBead* const bead = lattice_bead(c.first);
    if (!bead || bead->component != k || c.closed == main_engine->components[k].open) return false;
  }
  return true;
}

/// Gives each component its new points; what is at a bead stays about as far along. This is what each batch of moves
/// costs, so it does without a `Knot`.
void move_components(const Chains& chains) {
  undo_checkpoint();
  beads.clear();
  const std::size_t before = std::size_t(link.bead_count);
  NewBeadNumber number{std::vector<int>(before, -1), {}, std::vector<int>(before, -1)};
  bool renumbered = false;
  link.bead_count = 0;
  for (int k = 0; k < link.component_count; ++k) {
    ComponentRecord& c = link.component[k];
    const int first = link.bead_count, points = int(chains[k].size()), old_beads = c.beads(), open = !c.closed;
    number.origins.resize(std::size_t(first + points), -1);
    const int steps = std::max(old_beads - open, 1);
    for (int i = 0, now = first, rest = 0; i < old_beads; ++i, rest += points - open) {
      for (; rest >= steps; rest -= steps) ++now;
      int& origin = number.origins[now];
      (origin < 0 ? number.numbers : number.heirs)[c.first + i] = now;
      if (origin < 0) origin = c.first + i;
    }
    for (int b = first + 1; b < first + points; ++b)
      if (number.origins[b] < 0) number.origins[b] = number.origins[b - 1];
    renumbered |= first != c.first || points != old_beads;
    std::ranges::copy(chains[k], link.position.begin() + first);
    link.bead_count += points;
    c.first = first;
    c.last = link.bead_count - 1;
    relink_component(k);
  }
  if (renumbered) {
    if (beads_have_masses()) {
      std::vector<double>& masses = link.rmass.change();
      const std::vector<double> old(masses.begin(), masses.begin() + std::ptrdiff_t(before));
      std::fill(masses.begin(), masses.begin() + link.bead_count, 1.0);
      for (std::size_t b = 0; b < before; ++b)
        if (old[b] != 1) masses[number.self_or_heir(int(b))] = old[b];
    }
    beads_renumbered(number);
  }
  knot_changed();
}

void note_sites(const std::vector<LatticeBead>& before) {
  beads.clear();
  beads.reserve(std::size_t(link.bead_count));
  knot_in_engine = knots_shown + 1;
  for (int k = 0; k < link.component_count; ++k)
    for (int b = link.component[k].first; b <= link.component[k].last; ++b) {
      const Vector3& p = link.position[b];
      beads.push_back({IntVector3{int(p.x), int(p.y), int(p.z)} + wandered[loads], k, loads, knot_in_engine});
    }
  link_of_engine = link_number;
  if (before.empty() || !std::ranges::equal(before, beads, {}, &LatticeBead::site, &LatticeBead::site))
    return void(++knots_shown);
  knot_in_engine = before[0].knot;
  for (LatticeBead& bead : beads) bead.knot = knot_in_engine;
}

/// The sites of a component of the link, also those between corners. Beads that were put in between since have that of
/// a neighbour. They may have been edited: then it isn't sure that each is one step from the next.
LatticePath lattice_path(const ComponentRecord& c) {
  LatticePath corners, path;
  for (int b = c.first; b <= c.last; ++b)
    if (const IntVector3 site = beads[b].site - wandered[beads[b].engine]; corners.empty() || site != corners.back())
      corners.push_back(site);
  if (c.closed && corners.size() > 1 && corners.front() == corners.back()) corners.pop_back();
  for (std::size_t i = 0; i < corners.size(); ++i) {
    path.push_back(corners[i]);
    if (i + 1 == corners.size() && !c.closed) break;
    const IntVector3 way = corners[(i + 1) % corners.size()] - corners[i];
    const int steps = std::abs(way.x) + std::abs(way.y) + std::abs(way.z);
    for (int k = 1; k < steps; ++k)
      path.push_back(path.back() + IntVector3{way.x / steps, way.y / steps, way.z / steps});
  }
  if (c.closed && !lattice.equilateral && !path.empty())
    std::ranges::rotate(path, path.begin() + 1);  // so that the same corner leads
  return path;
}

void separate_if_undone(int number) {
  if (before_combining.paths.empty() || number != undone_link || !before_combining.link.of_present_link()) return;
  if (put_knot_in_lattice(*main_engine, std::exchange(before_combining.paths, {}))) knot_in_engine = ++knots_shown;
}

/// The engine takes up the form that the link has; the number is the link's `link_number`.
void engine_follows_link(int number) {
  if (!main_engine) return;
  if (beads.empty()) return separate_if_undone(number);
  if (std::ssize(beads) != link.bead_count) return;
  if (beads[0].engine == 0 || beads[0].knot == knot_in_engine) return;
  if (number != link_of_engine && number != undone_link) return;
  std::vector<LatticePath> paths(std::size_t(link.component_count));
  for (int k = 0; k < link.component_count; ++k) {
    const LatticeBead& bead = beads[link.component[k].first];
    if (bead.knot == beads[0].knot && bead.component < link.component_count)
      paths[bead.component] = lattice_path(link.component[k]);
  }
  if (beads[0].engine != loads)  // what is frozen belongs to another knot
    for (int k = 0; k < std::ssize(main_engine->components); ++k) freeze_component(*main_engine, k, false);
  if (!put_knot_in_lattice(*main_engine, paths)) return;
  knot_in_engine = beads[0].knot;
  for (LatticeBead& bead : beads) {
    bead.site += wandered[loads] - wandered[bead.engine];
    bead.engine = loads;
  }
}

}  // namespace

void link_is_engines_knot() {
  before_combining.paths.clear();
  ++loads;
  wandered.emplace_back();
  note_sites({});
  // From the engine, since the link may lie half-way between the sites, where rounding would stretch it.
  std::size_t b = 0;
  main_engine->for_each_vertex([&](const IntVector3& site) { beads[b++].site = site - main_engine->offset; });
}

bool link_has_other_components() {
  if (link.component_count != std::ssize(main_engine->components)) return true;
  return std::any_of(link.component.begin(), link.component.begin() + link.component_count, [](const auto& c) {
    const LatticeBead* const bead = lattice_bead(c.first);
    return !bead || bead->component >= link.component_count ||
           c.closed == main_engine->components[bead->component].open;
  });
}

void engine_components_joined(int kept, int gone) {
  undo_checkpoint();  // an undo brings back the old numbers
  for (LatticeBead& bead : beads) {
    if (bead.engine != loads) continue;
    if (bead.component == gone) bead.component = kept;
    if (bead.component > gone) --bead.component;
  }
  if (gone < last_shown.numFilaments()) last_shown.filaments.erase(last_shown.filaments.begin() + gone);
}

void engine_component_split(int whole) {
  split_component = whole;
}

void engine_was_combined(const KeptBead& link_before, std::size_t own_components) {
  before_combining = {link_before, std::vector<LatticePath>(own_components)};
  for (std::size_t k = 0; k < own_components; ++k)
    for (const Vector3& p : clk_component_to_beads(*main_engine, main_engine->components[k], true))
      before_combining.paths[k].push_back(ivec_from_vec(p));
}

void engine_follows_undo() {
  engine_follows_link(link_number);
}

void shown_sites_follow_undo() {
  if (beads.empty()) return;
  static std::pair tried(0, 0);
  const std::pair now(beads[0].knot, knot_in_engine);
  if (std::exchange(tried, now) == now || now.first == now.second) return;
  engine_follows_undo();
  engine_follows_centring();
}

void engine_follows_centring() {
  if (!main_engine || !lattice.auto_centre || !main_engine->recentres) return;
  const IntVector3 by = bring_knot_to_origin(*main_engine);
  if (by == IntVector3{}) return;
  wandered[loads] += by;
  prepare_method();
  if (!lattice_bead(0)) return;
  knot_in_engine = ++knots_shown;
  for (LatticeBead& bead : beads) bead.knot = knot_in_engine;
}

bool clk_show_engine() {
  if (nuthin_loaded()) return false;
  const CubicLatticeKnot& engine = *main_engine;
  if (!lattice.equilateral && std::ranges::any_of(engine.components, &LatticeComponent::open)) {
    report_message("!can't handle open-ended nonequilateral!");
    lattice.equilateral = true;
  }
  Chains chains;
  long count = 0;
  for (const LatticeComponent& c : engine.components) {
    chains.push_back(clk_component_to_beads(engine, c, lattice.equilateral));
    count += std::ssize(chains.back());
  }
  if (!make_room_for_construction(count, std::ssize(chains), true)) return false;
  relax_stop();  // it would take the beads off the lattice again
  const std::vector<LatticeBead> before = beads;
  const bool same_link = link.component_count > 0 && lattice_bead(0);
  if (same_link) last_shown.name = link.name, last_shown.file = link_file_name, last_shown.meta = scene_meta;
  pending_iteration = int(std::min<std::int64_t>(engine.iterations, INT_MAX));
  const Kept shown(engine_is_being_shown, true);
  if (has_same_components()) {
    move_components(chains);
  } else {
    const Knot knot = engine_knot(same_link ? knot_from_scene() : last_shown, std::move(chains), same_link);
    same_link ? edited_knot_to_scene(knot) : knot_to_scene(knot);
    if (par.auto_colour && !(same_link && std::ranges::all_of(knot.filaments, &Filament::coloured)))
      spread_component_hues();  // they may have been spread over another link
  }
  note_sites(before);
  if (std::exchange(main_engine->other_type, false)) {
    forget_knot_type();
    last_shown.name = link.name, last_shown.file = link_file_name;
  }
  return true;
}

int shown_lattice_knot() {
  return lattice_bead(0) ? beads[0].knot : 0;
}
bool shows_corners_only() {
  if (!comes_from_engine()) return false;
  bool far_apart = !lattice.equilateral;
  for_each_cylinder([&](int bead, int) {
    const IntVector3 way = beads[link.next[bead]].site - beads[bead].site;
    far_apart |= std::abs(way.x) + std::abs(way.y) + std::abs(way.z) > 1;
  });
  return far_apart;
}

std::vector<Vector3> clk_component_to_beads(const CubicLatticeKnot& engine, const LatticeComponent& c,
                                            bool equilateral) {
  std::vector<Vector3> points;
  points.reserve(std::size_t(c.nedges) + 1);
  const auto add = [&](const IntVector3& site) { points.push_back(vec_from_ivec(site - engine.offset)); };
  for (int i = 0, e = c.first; i < c.nedges; ++i, e = engine.next(e))
    if (equilateral || engine.edges[e].direction != engine.edges[engine.prev(e)].direction) add(engine.edges[e].start);
  if (c.open) add(engine.end_of(c.last));
  if (!equilateral) std::ranges::rotate(points, points.end() - 1);  // the last corner leads
  return points;
}

IntVector3 site_of_bead(int bead) {
  const LatticeBead* const known = lattice_bead(bead);
  return known ? known->site - wandered[loads] : ivec_from_vec(link.position[bead]);
}

LatticeFrame lattice_frame() {
  std::array<Vector3, 3> axis;
  std::array<double, 3> length{};
  Vector3 sites, places;
  int count = 0;
  const auto add_way = [&](int a, int b) {
    const LatticeBead &from = beads[a], &to = beads[b];
    ++count;
    sites += vec_from_ivec(from.site - wandered[loads]);
    places += link.position[a];
    const Vector3 step = vec_from_ivec(to.site - from.site);
    for (int i = 0; i < 3; ++i)
      if (step[i] != 0 && std::fabs(step[i]) == vec_length(step)) {
        axis[i] += (step[i] > 0 ? 1 : -1) * (link.position[b] - link.position[a]);
        length[i] += std::fabs(step[i]);
      }
  };
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    int first = -1, last = -1;
    for (int b = c.first; b <= c.last; ++b) {
      if (const LatticeBead* const bead = lattice_bead(b); !bead || bead->between) continue;
      first < 0 ? void(first = b) : add_way(last, b);
      last = b;
    }
    if (c.closed && first != last) add_way(last, first);
  }
  const auto missing = std::ranges::count(length, 0.0);
  if (missing == 3) return {};
  for (int i = 0; i < 3; ++i)
    if (length[i] > 0) axis[i] = axis[i] / length[i];
  for (int i = 0; i < 3 && missing == 1; ++i)
    if (length[i] == 0) {  // a flat knot
      const Vector3 &a = axis[(i + 1) % 3], &b = axis[(i + 2) % 3];
      axis[i] = vec_length(a) * vec_unit(vec_cross(a, b));
    }
  LatticeFrame frame;  // a straight arc tells only where the lattice lies
  if (missing < 2) frame = {kOrigin, axis[0], axis[1], axis[2]};
  frame.origin = (places - frame(sites)) / count;
  return frame;
}

IntVector3 site_at(const Vector3& place) {
  if (!main_engine) return ivec_from_vec(place);
  // Centring may show the sites half a step below whole numbers, which then mean them, too.
  constexpr double kJustOverHalf = 0.51;
  const LatticeFrame frame = lattice_frame();
  const Vector3 from_origin = place - frame.origin;
  const auto along = [&](const Vector3& axis) {
    return std::ceil(vec_dot(from_origin, axis) / vec_length2(axis) - kJustOverHalf);
  };
  return ivec_from_vec({along(frame.x), along(frame.y), along(frame.z)});
}

void register_shown_knot() {
  Belonging kind = bead_values<beads>();
  kind.forget = forget_beads;
  kind.follow = beads_follow;
  register_belonging(kind);
  beads_turned_hooks.add(0, sites_are_mirrored);
  after_leaving_link.add(0, [] {  // the last chance to see what the user has undone or mirrored
    if (!engine_is_being_shown) engine_follows_link(link_number - 1);
  });
}

}  // namespace vortikal
