#include "models/dna/worms.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

#include "command/command.h"
#include "command/options.h"
#include "core/belongings.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/sections.h"
#include "panel/editing/edit_tools.h"
#include "render/appearance/colour.h"
#include "render/draw/draw_knot.h"
#include "render/draw/primitives.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

struct WormSegment {
  double length = 1;
  std::array<double, 3> angles{};  ///< theta, phi and tau in radians
};
struct Worm {
  Vector3 start;
  std::vector<WormSegment> segments;
  int first_bead = -1;  ///< in the link; each segment begins at the next one

  long beads() const { return long(segments.size()) + 1; }
};
std::vector<Worm> worms;
/// The worms that the link was made of. Angles change before the link follows them, so this is what `undo` keeps.
std::vector<Worm> embedded;

/// Normal distributions of what a new worm is made of, angles in degrees.
struct Choice {
  double mean, deviation;
  double draw() const { return random_gaussian(mean, deviation); }
};
struct {
  Choice number{20, 0}, edge{1, 0};
  std::array<Choice, 3> angles{{{30, 0}, {30, 0}, {30, 0}}};
} settings;

/// The frame of a segment from that of the one before it.
Frame turned(const Frame& f, const std::array<double, 3>& angles) {
  const double st = std::sin(angles[0]), ct = std::cos(angles[0]), sp = std::sin(angles[1]), cp = std::cos(angles[1]),
               sx = std::sin(angles[2]), cx = std::cos(angles[2]);
  return {cp * cx * f.u + (sp * cx * st + ct * sx) * f.v + (sx * st - ct * sp * cx) * f.w,
          -sx * cp * f.u + (cx * ct - st * sp * sx) * f.v + (sp * sx * ct + st * cx) * f.w,
          sp * f.u - cp * st * f.v + ct * cp * f.w};
}
/// The other way round.
std::array<double, 3> worm_angles_from_frames(const Frame& before, const Frame& f) {
  const double theta = fmod_floor(std::atan2(vec_dot(f.w, before.w), vec_dot(f.w, before.v)) + 1.5 * kPi, 2 * kPi);
  const double phi = std::asin(std::clamp(vec_dot(f.w, before.u), -1.0, 1.0));
  const Vector3 v = std::cos(theta) * before.v + std::sin(theta) * before.w, u = vec_cross(v, f.w);
  return {theta, phi, std::atan2(vec_dot(f.u, v), vec_dot(f.u, u))};
}

/// Calls (place, frame) for every segment, and gives the place of the end.
template <class Visit>
Vector3 follow(const Worm& worm, Visit visit) {
  Vector3 place = worm.start;
  Frame frame;
  for (const WormSegment& segment : worm.segments) {
    frame = turned(frame, segment.angles);
    visit(place, frame);
    place += segment.length * frame.w;
  }
  return place;
}

std::vector<Vector3> points_of(const Worm& worm) {
  std::vector<Vector3> points;
  points.reserve(std::size_t(worm.beads()));
  points.push_back(follow(worm, [&](const Vector3& place, const Frame&) { points.push_back(place); }));
  return points;
}
bool is_component(const Worm& worm) {
  if (!valid_bead(worm.first_bead)) return false;
  const ComponentRecord& c = link.component[component_of_bead(worm.first_bead)];
  return c.first == worm.first_bead && c.beads() == worm.beads();
}
/// Whether its beads lie elsewhere by now.
bool has_other_shape(const Worm& worm) {
  const std::vector<Vector3> points = points_of(worm);
  double length = 0, moved = 0;
  for (std::size_t b = 0; b < points.size(); ++b) {
    moved = std::max(moved, vec_dist(points[b], link.position[worm.first_bead + b]));
    if (b > 0) length += vec_dist(points[b - 1], points[b]);
  }
  return moved > 1e-5 * length;  // files have fewer digits
}
/// A component that was this worm, or became it, goes on with its name, colour and radius, and its beads with theirs.
Filament filament_of(const Worm& worm) {
  Filament filament(points_of(worm));
  if (!valid_bead(worm.first_bead)) return filament;
  static_cast<ComponentRecord&>(filament) = link.component[component_of_bead(worm.first_bead)];
  filament.closed = filament.closed && is_component(worm) && !has_other_shape(worm);  // a ring opens to be bent
  filament.coloured = true;
  filament.beads_of_points.assign(filament.points.size(), -1);
  const long known = std::min<long>(filament.beads(), worm.beads());
  std::iota(filament.beads_of_points.begin(), filament.beads_of_points.begin() + known, filament.first);
  return filament;
}

/// The worm with the shape that its beads have now. What was only moved, turned or scaled keeps its angles.
Worm reshaped(const Worm& old, const Vector3* beads) {
  std::vector<Frame> frames;
  follow(old, [&](const Vector3&, const Frame& frame) { frames.push_back(frame); });
  const std::size_t count = frames.size();
  const auto direction = [&](std::size_t i) {
    const Vector3 edge = beads[i + 1] - beads[i];
    return std::copysign(1, old.segments[i].length) * vec_unit(edge);
  };
  /// The frame, turned as little as needed for its w.
  const auto towards = [](Frame frame, const Vector3& w) {
    if (vec_is_zero(w) || vec_dist2(frame.w, w) < 1e-12) return frame;
    frame.w = w;
    frame.u = vec_unit(frame.u - vec_dot(frame.u, w) * w);
    if (vec_is_zero(frame.u)) vec_unit_perp(frame.u, frame.v, w);
    frame.v = vec_cross(w, frame.u);
    return frame;
  };
  // How the worm was turned tell its first segment and the one that leaves the line of that most.
  const auto side = [&](std::size_t i) { return vec_cross(frames[0].w, frames[i].w); };
  std::size_t bent = 0;
  for (std::size_t i = 1; i < count; ++i)
    if (vec_length2(side(i)) > vec_length2(side(bent)) + 1e-6) bent = i;
  Frame first = frames[0];
  const Vector3 a = direction(0), b = vec_unit(vec_cross(a, direction(bent)));
  if (!vec_is_zero(a) && !vec_is_zero(b)) {
    const Vector3 w = frames[0].w, n = vec_unit(side(bent)), m = vec_cross(n, w), c = vec_cross(b, a);
    const auto turn = [&](const Vector3& v) { return vec_dot(v, w) * a + vec_dot(v, n) * b + vec_dot(v, m) * c; };
    if (const Frame now{turn(frames[0].u), turn(frames[0].v), a}; vec_dist2(now.u, first.u) > 1e-12) first = now;
  }

  Worm worm = old;
  worm.start = beads[0];
  Frame before;
  for (std::size_t i = 0; i < count; ++i) {
    WormSegment& segment = worm.segments[i];
    segment.length = std::copysign(vec_dist(beads[i], beads[i + 1]), segment.length);
    const Frame expected = turned(before, segment.angles), now = towards(i == 0 ? first : expected, direction(i));
    if (vec_dist2(now.u, expected.u) + vec_dist2(now.w, expected.w) > 1e-12)
      segment.angles = worm_angles_from_frames(before, now);
    before = turned(before, segment.angles);
  }
  return worm;
}
long beads_of(const std::vector<Worm>& list) {
  return std::accumulate(list.begin(), list.end(), 0L,
                         [](long beads, const Worm& worm) { return beads + worm.beads(); });
}
/// One for each bead; those at the ends of worms are straight.
std::vector<WormSegment> segments_of(const std::vector<Worm>& list) {
  std::vector<WormSegment> segments;
  for (const Worm& worm : list) {
    segments.insert(segments.end(), worm.segments.begin(), worm.segments.end());
    segments.emplace_back();
  }
  return segments;
}
/// What was cut out of worms, joined of them or refined is a worm, too. The segments are those of the present beads.
void add_pieces(std::vector<Worm>& list, const std::vector<WormSegment>& segments) {
  std::vector<Worm> found;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    const auto known = std::ranges::lower_bound(list, c.first, {}, &Worm::first_bead);
    if (known != list.end() && known->first_bead == c.first && known->beads() == c.beads()) {
      found.push_back(*known);
    } else if (c.beads() > 1) {
      const Worm piece{.start = {}, .segments = {&segments[c.first], &segments[c.last]}, .first_bead = c.first};
      found.push_back(reshaped(piece, &link.position[c.first]));
    }
  }
  list = std::move(found);
}

/// Worms stay what the link shows when it has been moved, relaxed, cut or joined.
void worms_follow_link() {
  if (beads_of(worms) == link.bead_count && !std::ranges::all_of(worms, is_component)) {
    add_pieces(worms, segments_of(worms));
    embedded = worms;
  }
  for (std::size_t i = 0; i < embedded.size() && embedded.size() == worms.size(); ++i) {
    Worm& worm = embedded[i];
    if (!valid_bead(worm.first_bead) || worm.first_bead + worm.beads() > link.bead_count) continue;
    if (has_other_shape(worm)) worms[i] = worm = reshaped(worm, &link.position[worm.first_bead]);
  }
}
bool link_is_worms() {
  return link.component_count == std::ssize(worms) && std::ranges::all_of(worms, [](const Worm& worm) {
           return is_component(worm) && !link.component[component_of_bead(worm.first_bead)].closed;
         });
}

/// The link becomes the worms, one open component for each. When it is so already, just its beads move.
void worm_embed_all() {
  if (link_is_worms()) {
    undo_checkpoint();
    for (const Worm& worm : worms) std::ranges::copy(points_of(worm), link.position.begin() + worm.first_bead);
    embedded = worms;
    return knot_changed();
  }
  const ManyChanges together;
  std::vector<Worm> made = worms;  // the old link takes its own along
  Knot knot;
  for (const Worm& worm : made) knot.filaments.push_back(filament_of(worm));
  const bool grows = std::ranges::any_of(made, [](const Worm& worm) { return valid_bead(worm.first_bead); });
  if (!(grows ? edited_knot_to_scene(knot) : knot_to_scene(knot)))
    return report_messagef("!Failed to embed worm #%d", int(worms.size()));
  for (int k = 0; k < std::ssize(made); ++k) made[k].first_bead = link.component[k].first;
  worms = embedded = std::move(made);
  if (par.auto_colour) spread_component_hues();
}

/// Room in the link for one more worm; false after a message.
bool room_for(long segments) {
  long beads = segments + 1;
  for (const Worm& worm : worms) beads += worm.beads();
  if (make_room_for_construction(beads, long(worms.size()) + 1, true)) return true;
  report_messagef("!Failed to embed worm #%d", int(worms.size()) + 1);
  return false;
}

void worm_new(const Vector3& start) {
  const int count = std::max(round_to_int(settings.number.draw()), 1);
  if (!room_for(count)) return;
  Worm worm{.start = start, .segments = std::vector<WormSegment>(count)};
  for (WormSegment& segment : worm.segments) {
    segment.length = settings.edge.draw();
    for (int i = 0; i < 3; ++i) segment.angles[i] = settings.angles[i].draw() * kDegree;
  }
  worms.push_back(std::move(worm));
  worm_embed_all();
}

/// The same curve as a worm; a closed component gets an end that lies at its start.
Worm worm_of(const ComponentRecord& component) {
  Worm worm{.start = link.position[component.first], .segments = {}, .first_bead = component.first};
  Frame before;
  for (int bead = component.first; bead <= last_cylinder(component); ++bead) {
    const Vector3 edge = link.position[link.next[bead]] - link.position[bead];
    const double length = vec_length(edge);
    Frame frame;
    frame.w = length > 0 ? edge / length : before.w;
    vec_unit_perp(frame.u, frame.v, frame.w);
    worm.segments.push_back({length, worm_angles_from_frames(before, frame)});
    before = frame;
  }
  return worm;
}
void worm_from_link() {
  if (link.component_count == 0) return report_message("!No current knot or link.");
  std::vector<Worm> found;
  for (int i = 0; i < link.component_count; ++i) {
    if (link.component[i].beads() < 2)
      report_message("!Inappropriate number of edges in component.");
    else
      found.push_back(worm_of(link.component[i]));
  }
  if (found.empty()) return;
  worms = std::move(found);
  worm_embed_all();
}

/// Nothing when the link has got other parts since, which a change of angles would take away.
Worm* worm_at(int bead) {
  if (beads_of(worms) != link.bead_count) return nullptr;
  for (Worm& worm : worms)
    if (bead >= worm.first_bead && bead < worm.first_bead + int(worm.segments.size())) return &worm;
  return nullptr;
}
double* angles_at_bead(int bead, int steps) {
  if (steps == 0) worms_follow_link();
  Worm* const worm = worm_at(bead);
  const std::size_t segment = worm ? std::size_t(bead - worm->first_bead + steps) : 0;
  return worm && segment < worm->segments.size() ? worm->segments[segment].angles.data() : nullptr;
}

void worm_segment_set(const CommandWords& line) {
  const int count = line.count();
  if (count != 2 && count != 5 && count != 6) return report_message("!Inappropriate use of `worm' command!");
  const bool all = count == 5 && match_abbrev(line.word(2), "all");
  const int first = all ? 0 : line.integer(2);
  Worm* const worm = worm_at(first);
  if (!worm && !worms.empty() && valid_bead(first) && beads_of(worms) != link.bead_count)
    return report_message("!the link has other parts than its worms; `worm current' makes worms of them all");
  if (!worm) return report_messagef("!No worm segment with ID `%d'.", first);
  if (count == 2) {
    const auto& angles = worm->segments[first - worm->first_bead].angles;
    return output_textf("worm segment #%d: theta = %f, phi = %f, tau = %f\n", first, angles[0] / kDegree,
                        angles[1] / kDegree, angles[2] / kDegree);
  }
  const int end = worm->first_bead + int(worm->segments.size()) - 1;
  const int last = all ? end : count == 5 ? first : std::clamp(line.integer(3), first, end);
  const Vector3 angles = kDegree * line.vector(count - 2);
  for (int bead = first; bead <= last; ++bead)
    worm->segments[bead - worm->first_bead].angles = {angles.x, angles.y, angles.z};
  worm_embed_all();
}

void worm_clear() {
  worms.clear();
  embedded.clear();
}
/// Those of a link that was added join a link that is all worms; files have no others.
void add_worms(const std::any& copy, int first_bead) {
  if (first_bead == 0) worm_clear();
  if (beads_of(worms) != first_bead) return;
  for (Worm worm : std::any_cast<const std::vector<Worm>&>(copy)) {
    worm.first_bead += first_bead;
    worms.push_back(std::move(worm));
  }
  embedded = worms;
}
/// Copies of whole components.
std::vector<Worm> duplicates(const std::vector<Worm>& list, const NewBeadNumber& number) {
  std::vector<Worm> found;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    const int from = number.origins[c.first];
    const auto worm = std::ranges::lower_bound(list, from, {}, &Worm::first_bead);
    if (worm == list.end() || worm->first_bead != from || c.beads() != worm->beads()) continue;
    bool copied = number(from) != c.first;
    for (int i = 0; copied && i < c.beads(); ++i) copied = number.origins[c.first + i] == from + i;
    if (!copied) continue;
    found.push_back(*worm);
    found.back().first_bead = c.first;
  }
  return found;
}
/// Once beads have come that were none of worms, one whose beads don't follow each other is a component like others.
void worms_follow(int old_bead_count, const NewBeadNumber& number) {
  const auto follows = [&](Worm& worm) {
    const int first = worm.first_bead, last = first + int(worm.beads()) - 1;
    const bool reversed = number(last) < number(first);  // its angles follow like those of any new shape
    worm.first_bead = number(reversed ? last : first);
    for (int i = 0; i < worm.beads(); ++i)
      if (worm.first_bead < 0 || number(reversed ? last - i : first + i) != worm.first_bead + i) return false;
    return true;
  };
  for (std::vector<Worm>* const list : {&worms, &embedded}) {
    const bool all = !list->empty() && beads_of(*list) == old_bead_count &&
                     std::ranges::all_of(number.origins, [](int from) { return from >= 0; });
    const std::vector<WormSegment> old = segments_of(*list);
    const std::vector<Worm> copies = duplicates(*list, number);
    std::erase_if(*list, [&](Worm& worm) { return !follows(worm); });
    list->insert(list->end(), copies.begin(), copies.end());
    std::ranges::sort(*list, {}, &Worm::first_bead);  // in the order of their components, as files have them
    if (!all || beads_of(*list) == link.bead_count) continue;
    std::vector<WormSegment> segments;
    for (const int from : number.origins) segments.push_back(old[from]);
    add_pieces(*list, segments);
  }
}

void set_choice(Choice& choice, const CommandWords& line) {
  choice = {line.real(2), line.real(3)};
  const auto& [theta, phi, tau] = settings.angles;
  output_textf("number: (%.1f, %.1f), edge: (%.3f, %.3f),\ntheta: (%.1f, %.1f), phi (%.1f, %.1f), tau (%.1f, %.1f)\n",
               settings.number.mean, settings.number.deviation, settings.edge.mean, settings.edge.deviation, theta.mean,
               theta.deviation, phi.mean, phi.deviation, tau.mean, tau.deviation);
}

void squish_worms(const CommandWords&) {
  execute_command("delete all");  // which remembers the worms for `undo`
  worm_clear();
}

const OptionWord<Choice*> kChoices[] = {{"edge", &settings.edge},     {"length", &settings.edge},
                                        {"number", &settings.number}, {"theta", &settings.angles[0]},
                                        {"phi", &settings.angles[1]}, {"tau", &settings.angles[2]}};
const OptionWord<> kOptions[] = {{"squish", squish_worms},
                                 {"delete", squish_worms},
                                 {"set", worm_segment_set},
                                 {"current", [](const CommandWords&) { worm_from_link(); }}};

void worm_command(const CommandWords& line) {
  worms_follow_link();
  if (const auto* const choice = find_option(kChoices, line.word(1))) return set_choice(**choice, line);
  if (run_option(kOptions, line)) return;
  if (line.count() == 0 || line.count() == 3) return worm_new(line.vector(1));
  report_message("!Inappropriate use of `worm' command!");
}

/// Three short axes at the start of every segment, where the angles of this moment have them.
void worm_draw_all() {
  worms_follow_link();
  const std::pair<PackedColour, Vector3 Frame::*> axes[] = {
      {special_colours.colx, &Frame::u}, {special_colours.coly, &Frame::v}, {special_colours.colz, &Frame::w}};
  for (const auto& [colour, axis] : axes) {
    gl_colour_packed(colour);
    for (const Worm& worm : worms) {
      if (valid_bead(worm.first_bead) && link.component[component_of_bead(worm.first_bead)].hidden()) continue;
      follow(worm,
             [&, axis = axis](const Vector3& place, const Frame& frame) { emit_line(place, place + frame.*axis); });
    }
  }
}

// The section of knot files, one for each worm. Its length word doesn't count 12 of its bytes.

constexpr std::uint32_t kUncounted = 12, kHead = 16, kSegment = 16;

/// Behind other parts of the link a worm is saved as a component only, since the reader counts on nothing before it.
void worm_section_write(ByteWriter& out) {
  worms_follow_link();
  long first_bead = 0;
  for (const Worm& worm : worms) {
    if (worm.first_bead != first_bead) return;
    first_bead += worm.beads();
    out.text("WORM");
    out.write_unsigned_be(std::uint32_t(kHead + kSegment * worm.segments.size() - kUncounted));
    out.write_unsigned_be(0);
    for (int axis = 0; axis < 3; ++axis) out.write_float_be(float(worm.start[axis]));
    for (const WormSegment& segment : worm.segments) {
      out.write_float_be(float(segment.length));
      for (const double angle : segment.angles) out.write_float_be(float(angle));
    }
  }
}

/// The link of the file has been made of its worms, in their order.
bool worm_section_read(ByteReader& in) {
  if (in.read_unsigned_be() != 0) {
    report_message("!Illegal version code found.");
    return false;
  }
  Worm worm;
  worm.first_bead = worms.empty() ? 0 : worms.back().first_bead + int(worms.back().beads());
  const auto read = [&in] {
    const double value = in.read_float_be();
    if (!std::isfinite(value)) in.fail();
    return value;
  };
  for (int axis = 0; axis < 3; ++axis) worm.start[axis] = read();
  worm.segments.resize(in.left() / kSegment);
  for (WormSegment& segment : worm.segments) {
    segment.length = read();
    for (double& angle : segment.angles) angle = read();
  }
  if (!in.ok() || worm.segments.empty() || worm.beads() > kMostBeads) {
    report_message("!a worm in the file is damaged");
    return false;
  }
  worms.push_back(std::move(worm));
  embedded = worms;
  return true;
}

}  // namespace

void register_worms() {
  register_command("worm", worm_command);
  register_special_item(kSpecialWorms, ItemLight::Flat, worm_draw_all);
  register_knot_section(
      {.tag = "WORM", .read = worm_section_read, .write = worm_section_write, .uncounted = kUncounted});
  before_load_hooks.add(0, worm_clear);
  register_belonging({.forget = worm_clear,
                      .follow = worms_follow,
                      .copy = [] { return embedded.empty() ? std::any() : embedded; },
                      .add = add_worms});
  worm_angles_at_bead = angles_at_bead;
  rebuild_worms = worm_embed_all;
}

}  // namespace vortikal
