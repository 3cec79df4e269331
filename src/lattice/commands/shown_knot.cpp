#include "lattice/commands/shown_knot.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <numbers>
#include <span>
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
#include "lattice/commands/settings.h"
#include "render/camera/rotate.h"

namespace vortikal {

namespace {

/// Goes with a link that the engine has shown.
struct Shown {
  int link = 0;    ///< its `link_number` then; 0: never
  int engine = 0;  ///< by loading
  int form = 0;    ///< of that engine's knot; an `undo` brings back an earlier one
  bool mirrored = false;
  bool off_lattice = false;  ///< it can't be read any more
  Vector3 origin;            ///< where the site lies that was the centred site 0 at the loading
  bool operator==(const Shown&) const = default;
};
Shown shown;

int engines = 0;                  ///< loaded so far
int forms = 0;                    ///< of their knots so far
bool engine_is_mirrored = false;  ///< since then
Vector3 wandered;                 ///< from that site to the present site 0
bool engine_is_being_shown = false;
std::vector<Vector3> shown_beads;  ///< as centred sites, when the link was last the engine's knot
Knot shown_knot;                   ///< its name, file and META data

/// The link of this number. Another one that was loaded from memory is the user's own.
bool is_engines_link(int number = link_number) {
  return main_engine && link.component_count > 0 && shown.link && (number == shown.link || number == undone_link);
}
bool has_same_components() {
  return std::ranges::equal(std::span(link.component).first(std::size_t(link.component_count)), main_engine->components,
                            [](const ComponentRecord& c, const LatticeComponent& own) { return c.closed != own.open; });
}

/// Each component of the engine looks like the one of the link that shows it.
void note_looks() {
  for (int k = 0; k < link.component_count; ++k) main_engine->components[k].look = link.component[k];
  shown_knot.name = link.name, shown_knot.file = link_file_name, shown_knot.meta = scene_meta;
}
/// The link is the engine's knot now, with the present site 0 here.
void note_link(const Vector3& origin) {
  shown = {link_number, engines, ++forms, engine_is_mirrored, false, origin - wandered};
  shown_beads.resize(std::size_t(link.bead_count));
  for (int b = 0; b < link.bead_count; ++b) shown_beads[b] = link.position[b] - origin;
  note_looks();
}

/// It still is, but for one shift and the jitter.
bool lies_as_shown() {
  if (std::ssize(shown_beads) != link.bead_count || !has_same_components()) return false;
  const double most = 0.1 + std::fmax(lattice.jitter, 0);
  Vector3 origin;
  for (int b = 0; b < link.bead_count; ++b) origin += (link.position[b] - shown_beads[b]) / link.bead_count;
  for (int b = 0; b < link.bead_count; ++b) {
    const Vector3 off = link.position[b] - origin - shown_beads[b];
    if (!(std::max({std::fabs(off.x), std::fabs(off.y), std::fabs(off.z)}) <= most)) return false;
  }
  shown.origin = origin - wandered;
  return true;
}

/// A knot that is centred in the view would wander away from the sites and obstacles that are seen around it. How far
/// its site 0 has moved.
Vector3 centre_engine() {
  if (!lattice.auto_centre || !main_engine->recentres) return {};
  const Vector3 way = vec_from_ivec(bring_knot_to_origin(*main_engine));
  wandered += way;
  return way;
}

/// From the sites to the beads, at most half a step. Beads on the way from one site to the next cancel out.
Vector3 way_off_sites(const Vector3& origin) {
  constexpr double kTurn = 2 * std::numbers::pi;
  Vector3 way;
  for (int axis = 0; axis < 3; ++axis) {
    double x = 0, y = 0;
    for (int b = 0; b < link.bead_count; ++b) {
      const double angle = kTurn * (link.position[b] - origin)[axis];
      x += std::cos(angle), y += std::sin(angle);
    }
    way[axis] = std::atan2(y, x) / kTurn;
  }
  return way;
}

}  // namespace

bool engine_reads_link(bool tells) {
  Vector3 origin = shown.engine == engines ? shown.origin + wandered : kOrigin;
  origin += way_off_sites(origin);
  int misfit = -1;
  std::vector<LatticePath> paths = paths_of_link(origin, misfit);
  if (misfit >= 0) return false;
  if (!lattice.equilateral)  // the same corner leads when the knot is shown again
    for (LatticePath& path : paths)
      if (closes(path)) std::ranges::rotate(path, path.begin() + 1);
  if (shown.engine != engines)  // what is frozen belongs to another knot
    for (int k = 0; k < std::ssize(main_engine->components); ++k) freeze_component(*main_engine, k, false);
  if (const std::string failure = put_knot_in_lattice(*main_engine, paths); !failure.empty()) {
    if (tells) report_message(failure);
    return false;
  }
  engine_is_mirrored = shown.mirrored;
  note_link(origin + centre_engine());
  return true;
}

namespace {

void mirror_engine() {
  std::vector<LatticePath> paths;
  for (const LatticeComponent& c : main_engine->components) {
    LatticePath& path = paths.emplace_back();
    for (const Vector3& p : clk_component_to_beads(*main_engine, c, true))
      path.push_back(ivec_from_vec({-p.x, p.y, p.z}));
  }
  if (put_knot_in_lattice(*main_engine, paths).empty()) engine_is_mirrored = !engine_is_mirrored;
}

/// The number is that of the link. False when it can't be read.
bool follow_link(int number, bool tells = false) {
  if (!is_engines_link(number)) return true;
  shown.link = link_number;
  shown.form = forms;
  if (lies_as_shown()) {
    shown.engine = engines;
    engine_is_mirrored = shown.mirrored;
    note_looks();
    return true;
  }
  if (engine_reads_link(tells)) return true;
  if (shown.engine == engines && shown.mirrored != engine_is_mirrored) mirror_engine();
  return false;
}

using Chains = std::vector<std::vector<Vector3>>;

/// The engine's knot with the names, colours and all that its components have.
Knot engine_knot(Chains chains) {
  Knot knot = shown_knot;
  for (std::size_t k = 0; k < chains.size(); ++k) {
    const LatticeComponent& c = main_engine->components[k];
    Filament& filament = knot.filaments.emplace_back();
    static_cast<ComponentRecord&>(filament) = c.look;
    filament.coloured = c.look.beads() > 0;
    if (!valid_bead(c.look.last)) filament.first = 0, filament.last = -1;  // a line of the user's has changed the link
    filament.closed = !c.open;
    filament.points = std::move(chains[k]);
  }
  return knot;
}

/// Gives each component its new points; what is at a bead stays about as far along. This is what each batch of moves
/// costs, so it does without a `Knot`.
void move_components(const Chains& chains) {
  undo_checkpoint();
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

}  // namespace

void engine_is_new(bool from_link) {
  ++engines;
  engine_is_mirrored = false;
  wandered = {};
  if (!from_link) return void(shown_knot = {});
  const CubicLatticeKnot& engine = *main_engine;
  note_link(link.position[0] - vec_from_ivec(engine.edges[engine.components[0].first].start - engine.offset));
}

bool engine_follows_link() {
  const bool was_off_lattice = shown.off_lattice, other_components = is_engines_link() && !has_same_components();
  shown.off_lattice = !follow_link(link_number, !was_off_lattice);
  if (shown.off_lattice && !was_off_lattice)
    report_message("the link has left the lattice, so clk goes on from the knot that was there");
  return was_off_lattice || !other_components;
}
void shown_sites_follow_link() {
  if (!shown.off_lattice) engine_follows_link();
}

bool clk_show_engine() {
  if (nuthin_loaded()) return false;
  CubicLatticeKnot& engine = *main_engine;
  if (!lattice.equilateral && std::ranges::any_of(engine.components, &LatticeComponent::open)) {
    report_message("!can't handle open-ended nonequilateral!");
    lattice.equilateral = true;
  }
  centre_engine();
  Chains chains;
  long count = 0;
  for (const LatticeComponent& c : engine.components) {
    chains.push_back(clk_component_to_beads(engine, c, lattice.equilateral));
    count += std::ssize(chains.back());
  }
  if (!make_room_for_construction(count, std::ssize(chains), true)) return false;
  relax_stop();  // it would take the beads off the lattice again
  pending_iteration = int(std::min<std::int64_t>(engine.iterations, INT_MAX));
  const Kept showing(engine_is_being_shown, true);
  const bool same_link = is_engines_link() && shown.engine == engines;
  if (same_link && has_same_components()) {
    move_components(chains);
  } else {
    const Knot knot = engine_knot(std::move(chains));
    same_link ? edited_knot_to_scene(knot) : knot_to_scene(knot);
    if (par.auto_colour && !(same_link && std::ranges::all_of(knot.filaments, &Filament::coloured)))
      spread_component_hues();  // they may have been spread over another link
  }
  if (std::exchange(engine.other_type, false)) forget_knot_type();
  note_link(kOrigin);
  return true;
}

bool link_is_engines_knot() {
  return is_engines_link() && !shown.off_lattice;
}
bool places_mean_nothing() {
  if (!is_engines_link() || !shown.off_lattice) return false;
  report_message("!the link has left the lattice, see `clk copy'");
  return true;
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

Vector3 lattice_origin() {
  return is_engines_link() ? shown.origin + wandered : kOrigin;
}
IntVector3 site_at(const Vector3& place) {
  // Centring may show the sites half a step below whole numbers, which then mean them, too.
  constexpr double kJustOverHalf = 0.51, kFarthest = 1e8;  // so that sums stay in range
  const Vector3 site = place - lattice_origin();
  const auto whole = [&](double x) { return std::clamp(std::ceil(x - kJustOverHalf), -kFarthest, kFarthest); };
  return ivec_from_vec({whole(site.x), whole(site.y), whole(site.z)});
}

void register_shown_knot() {
  register_belonging(link_value<shown>());
  beads_turned_hooks.add(0, [](const Frame& frame, int first, int last) {
    if (last - first + 1 == link.bead_count && vec_dot(vec_cross(frame.u, frame.v), frame.w) < 0)
      shown.mirrored = !shown.mirrored;
  });
  // The last chances to see what the user has undone or mirrored: the next edit may take it off the lattice.
  before_undo_step.add(0, [] {
    if (!engine_is_being_shown && shown.form != forms) follow_link(link_number);
  });
  after_leaving_link.add(0, [] {
    if (!engine_is_being_shown) follow_link(link_number - 1);
  });
}

}  // namespace vortikal
