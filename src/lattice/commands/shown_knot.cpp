#include "lattice/commands/shown_knot.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <span>
#include <utility>

#include "construct/shaping/bead_edits.h"
#include "construct/shaping/transform.h"
#include "core/belongings.h"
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

/// Goes with a link that the engine has shown or read.
struct Shown {
  int link = 0;                         ///< its `link_id`
  int engine = 0;                       ///< that has shown or read it last
  std::shared_ptr<const Chains> sites;  ///< of its beads then, counted from the first site 0 of all
  bool mirrored = false;                ///< since then
  double jitter = 0;                    ///< has taken the beads so far from them at most
  bool operator==(const Shown&) const = default;
};
Shown shown;
/// Which of these sites each bead had. So edits, swaps and `undo` tell by themselves what they leave of the knot.
struct Place {
  int component = -1, number = 0;
  bool operator==(const Place&) const = default;
};
std::vector<Place> places;

Vector3 origin;            ///< where the first site 0 lies in the view
Vector3 wandered;          ///< from there to the present site 0
bool off_lattice = false;  ///< and the user knows

/// Another one, also a copy of it from memory, is the user's own.
bool is_engines_link() {
  return main_engine && link.component_count > 0 && shown.sites && shown.link == link_id;
}
/// Whether the link has all components of the engine and no others. They may have another order.
bool has_same_components(bool in_order) {
  const std::vector<LatticeComponent>& own = main_engine->components;
  for (int k = 0; k < std::ssize(own); ++k)
    if (const int now = own[k].in_link();
        now < 0 || link.component[now].closed == own[k].open || (in_order && now != k))
      return false;
  return link.component_count == std::ssize(own);
}

/// The engine has the components of the link, in its order.
void match_components() {
  CubicLatticeKnot& engine = *main_engine;
  for (int k = 0; k < link.component_count; ++k)
    engine.components[k].shown_by = k, engine.components[k].look = link.component[k];
  engine.name = link.name, engine.file = link_file_name, engine.meta = scene_meta;
}
/// The link lies as the engine has it.
void note_link(double jitter = 0) {
  shown = {link_id, main_engine->number, main_engine->shown, false, jitter};
  places.clear();
  places.reserve(std::size_t(link.bead_count));
  for (int k = 0; k < link.component_count; ++k)
    for (int i = 0; i < link.component[k].beads(); ++i) places.push_back({k, i});
  match_components();
}
std::shared_ptr<const Chains> rounded(Chains chains) {
  for (std::vector<Vector3>& chain : chains)
    for (Vector3& p : chain) p = vec_from_ivec(ivec_from_vec(p));
  return std::make_shared<const Chains>(std::move(chains));
}

/// Along the axis where they are farthest apart. Strands of the lattice can't pass when all beads move less than 0.5.
double distance(const Vector3& a, const Vector3& b) {
  return std::max({std::fabs(a.x - b.x), std::fabs(a.y - b.y), std::fabs(a.z - b.z)});
}
/// A bead that lies nearer to its site is still there. Where the link was moved to isn't known better than its jitter.
double most_astray() {
  return std::max(0.5, 1.5 * shown.jitter);
}
/// The site that the bead had; none for one that came later.
const Vector3* site_of(int bead) {
  if (bead >= std::ssize(places) || places[bead].component < 0) return nullptr;
  return &(*shown.sites)[places[bead].component][places[bead].number];
}
/// Nothing has happened since it was shown, as between two batches of moves.
bool lies_as_shown() {
  if (shown.mirrored || main_engine->shown != shown.sites || std::ssize(places) != link.bead_count ||
      !has_same_components(true))
    return false;
  const double most = std::max(0.25, shown.jitter);
  for (int k = 0, b = 0; k < link.component_count; ++k)
    for (int i = 0; i < link.component[k].beads(); ++i, ++b)
      if (places[b] != Place{k, i} || distance(link.position[b] - origin, (*shown.sites)[k][i]) > most) return false;
  return true;
}
/// How far the link has been moved since, by the median: a turned link stays about where it was. Where components still
/// lie as they were shown, only the others were moved, and don't count.
Vector3 find_origin() {
  std::vector<Vector3> ways, still;
  for (int k = 0; k < link.component_count; ++k) {
    const std::ptrdiff_t before = std::ssize(ways);
    for (int b = link.component[k].first; b <= link.component[k].last; ++b)
      if (const Vector3* site = site_of(b); site && (b == 0 || places[b] != places[b - 1]))  // not made from that one
        ways.push_back(link.position[b] - *site);
    const std::span own(ways.begin() + before, ways.end());
    if (std::ranges::all_of(own, [](const Vector3& way) { return distance(way, origin) < most_astray(); }))
      still.insert(still.end(), own.begin(), own.end());
  }
  if (ways.empty()) return origin;
  if (!still.empty()) ways.swap(still);
  Vector3 median;
  const auto middle = ways.begin() + std::ssize(ways) / 2;
  for (int axis = 0; axis < 3; ++axis) {
    std::ranges::nth_element(ways, middle, {}, [axis](const Vector3& way) { return way[axis]; });
    median[axis] = (*middle)[axis];
  }
  return median;
}

/// The whole components of which the link has beads, in its order and sense; none when some were cut or joined.
Chains knot_that_was_there() {
  Chains knot;
  std::vector<bool> taken(shown.sites->size());
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    const int from = site_of(c.first) && site_of(c.last) ? places[c.first].component : -1;
    if (from < 0 || taken[from]) return {};
    taken[from] = true;
    int up = 0, down = 0;
    for (int b = c.first; b <= c.last; ++b) {
      if (places[b].component != from) return {};
      const int step = places[link.next[b]].number - places[b].number;
      up += step > 0, down += step < 0;
    }
    if (std::min(up, down) > 1) return {};
    std::vector<Vector3>& chain = knot.emplace_back((*shown.sites)[from]);
    if (c.closed) std::ranges::rotate(chain, chain.begin() + places[c.first].number + (down > up));
    if (down > up) std::ranges::reverse(chain);
  }
  return knot;
}
Chains mirrored(Chains knot) {
  double low = knot[0][0].x, high = low;
  for (const std::vector<Vector3>& chain : knot)
    for (const Vector3& p : chain) low = std::min(low, p.x), high = std::max(high, p.x);
  for (std::vector<Vector3>& chain : knot)
    for (Vector3& p : chain) p.x = low + high - p.x;  // where it is, so that it stays between its obstacles
  return knot;
}

/// The engine gets the knot that leads through these sites, unless it had it last. Its beads lay `before` at other
/// sites, where some of its edges may be frozen. The answer tells why it can't be; else "".
std::string engine_takes(const Chains& sites, const Chains& before) {
  CubicLatticeKnot& engine = *main_engine;
  bool has_it = engine.shown && *engine.shown == sites;
  for (int k = 0; has_it && k < link.component_count; ++k)
    has_it = !(link.component[k].closed && engine.components[k].open);
  if (has_it) return "";
  const auto paths_along = [&](Chains chains, int& misfit) {
    for (std::vector<Vector3>& chain : chains)
      for (Vector3& p : chain) p -= wandered;
    return lattice_paths(chains, misfit);
  };
  int misfit = -1, unused = -1;
  std::vector<LatticePath> paths = paths_along(sites, misfit), old = paths_along(before, unused);
  const char* const kNoPath = "the link has left the lattice";
  if (misfit >= 0) return kNoPath;
  for (int k = 0; k < link.component_count; ++k) {
    if (link.component[k].closed && !closes(paths[k])) return kNoPath;
    if (lattice.equilateral || !closes(paths[k])) continue;
    // The same corner leads when the knot is shown again.
    if (old.size() == paths.size() && old[k].size() == paths[k].size()) std::ranges::rotate(old[k], old[k].begin() + 1);
    std::ranges::rotate(paths[k], paths[k].begin() + 1);
  }
  std::string failure = put_knot_in_lattice(engine, paths, old);
  if (failure.empty()) engine.shown = rounded(sites);
  return failure;
}

/// A knot that is centred in the view would wander away from the sites and obstacles that are seen around it.
void centre_engine() {
  if (lattice.auto_centre && main_engine->recentres) wandered += vec_from_ivec(bring_knot_to_origin(*main_engine));
}

/// The engine's knot with the names, colours and all that its components have.
Knot engine_knot(const Chains& chains) {
  Knot knot;
  knot.name = main_engine->name, knot.file = main_engine->file, knot.meta = main_engine->meta;
  for (std::size_t k = 0; k < chains.size(); ++k) {
    const LatticeComponent& c = main_engine->components[k];
    const int now = c.in_link();
    const ComponentRecord& look = now < 0 ? c.look : link.component[now];
    Filament& filament = knot.filaments.emplace_back();
    static_cast<ComponentRecord&>(filament) = look;
    filament.coloured = look.beads() > 0;
    if (now < 0) filament.first = 0, filament.last = -1;
    filament.closed = !c.open;
    filament.points = chains[k];
  }
  return knot;
}

/// Gives each component its new points; what is at a bead stays about as far along. This is what each batch of moves
/// costs, so it does without a `Knot`.
void move_components(const Chains& chains) {
  undo_checkpoint();
  places.clear();  // they are noted anew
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

void link_became_engines_knot() {
  origin = link.position[0] - vec_from_ivec(ivec_from_vec(link.position[0])) - wandered;
  main_engine->shown = rounded(link_from(origin));
  note_link();
}

bool engine_follows_link(bool tells) {
  if (!is_engines_link()) return true;
  if (lies_as_shown()) {
    off_lattice = false;
    match_components();
    return true;
  }
  if (shown.engine == main_engine->number && !main_engine->components[0].shown_by.of_present_link())
    for (int k = 0; k < std::ssize(main_engine->components); ++k)
      main_engine->components[k].shown_by = k;  // another link has shown the knot meanwhile
  const bool same_components = has_same_components(false);
  origin = find_origin();
  Chains sites = link_from(origin), before = sites;
  bool only_moved = !shown.mirrored;  // a wide jitter would hide it
  for (int k = 0, b = 0; k < link.component_count; ++k)
    for (std::size_t i = 0; i < sites[k].size(); ++i, ++b) {
      const Vector3* const site = site_of(b);
      only_moved = only_moved && site && distance(sites[k][i], *site) < most_astray();
      if (site) before[k][i] = *site;
    }
  if (only_moved) sites = before;
  if (const std::string failure = engine_takes(sites, before); failure.empty()) {
    off_lattice = false;
    note_link(shown.jitter);
  } else {
    if (tells && !std::exchange(off_lattice, true))
      report_message(failure + ", so clk goes on from the knot that was there");
    const Chains knot = knot_that_was_there();
    if (!knot.empty() && engine_takes(shown.mirrored ? mirrored(knot) : knot, knot).empty()) match_components();
  }
  centre_engine();
  return same_components;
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
  const bool same_link = is_engines_link() && engine.components[0].shown_by.of_present_link();
  if (same_link && has_same_components(true)) {
    move_components(chains);
  } else {
    const Knot knot = engine_knot(chains);
    undo_checkpoint();
    if (!same_link) shown = {};  // the engine has another knot now
    same_link ? edited_knot_to_scene(knot) : knot_to_scene(knot);
    link.name = knot.name, link_file_name = knot.file;  // what was added meanwhile may have brought others
    if (par.auto_colour && !(same_link && std::ranges::all_of(knot.filaments, &Filament::coloured)))
      spread_component_hues();  // they may have been spread over another link
  }
  if (std::exchange(engine.other_type, false)) forget_knot_type();
  for (std::vector<Vector3>& chain : chains)
    for (Vector3& p : chain) p += wandered;
  engine.shown = std::make_shared<const Chains>(std::move(chains));
  origin = -wandered;
  off_lattice = false;
  note_link();
  return true;
}

void centre_if_wanted() {
  if (!lattice.auto_centre) return;
  const Vector3 before = link.position[0];
  centre_link();
  origin += link.position[0] - before;
}
void jitter_if_wanted() {
  if (lattice.jitter <= 0) return;
  jitter_link(lattice.jitter);
  shown.jitter += lattice.jitter;
  knot_moved();
}

bool link_is_engines_knot() {
  return is_engines_link() && !off_lattice;
}
bool places_mean_nothing() {
  if (!is_engines_link() || !off_lattice) return false;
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
  return is_engines_link() ? origin + wandered : kOrigin;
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
  Belonging kind = bead_values<places>();
  kind.add = link_value<places>().add;  // a link that joins another one has its sites elsewhere
  register_belonging(kind);
  beads_turned_hooks.add(0, [](const Frame& frame, int first, int last) {
    if (last - first + 1 == link.bead_count && vec_dot(vec_cross(frame.u, frame.v), frame.w) < 0)
      shown.mirrored = !shown.mirrored;
  });
  after_leaving_link.add(0, [] {  // `clk copy' brings back what it was then
    engine_follows_link(false);
  });
}

}  // namespace vortikal
