#include "models/dna/worms.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <utility>
#include <vector>

#include "command/command.h"
#include "command/options.h"
#include "construct/shaping/construction.h"
#include "core/belongings.h"
#include "core/fingerprint.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/sections.h"
#include "panel/editing/edit_tools.h"
#include "render/appearance/colour.h"
#include "render/camera/rotate.h"
#include "render/draw/draw_knot.h"
#include "render/draw/primitives.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

/// The segment that begins at a bead of a worm. At the last bead it lies ahead, for what will be joined there.
struct WormSegment {
  Frame frame;
  std::array<double, 3> angles{};  ///< theta, phi and tau in radians; they may change before the link follows them
  double side = 0;                 ///< 1: its cylinder runs along w, -1: against it, 0: this bead was no worm's
};
std::vector<WormSegment> segments;  ///< for each bead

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

bool is_worm(const ComponentRecord& c) {
  return c.beads() > 1 && c.first < std::ssize(segments) && segments[c.first].side != 0;
}
bool link_has_worms() {
  return std::any_of(link.component.begin(), link.component.begin() + link.component_count, is_worm);
}

/// Calls (bead, place, frame) for where the angles of this moment have the beads. A visitor may move each of them
/// there.
template <class Visit>
void follow(const ComponentRecord& worm, Visit visit) {
  Vector3 place = link.position[worm.first];
  Frame frame;
  for (int b = worm.first; b <= worm.last; ++b) {
    const Frame old = segments[b].frame;
    const Vector3 way = b < worm.last ? link.position[b + 1] - link.position[b] : kOrigin;
    frame = turned(frame, segments[b].angles);
    visit(b, place, frame);
    place += frame_to_world(frame_to_local(way, old.u, old.v, old.w), frame.u, frame.v, frame.w);
  }
}

/// The frame, turned as little as needed for its w.
Frame turned_towards(Frame frame, const Vector3& w) {
  constexpr double kNear = 1e-4;  // files have fewer digits
  if (vec_is_zero(w) || vec_dist(frame.w, w) < kNear) return frame;
  frame.w = w;
  frame.u = vec_unit(frame.u - vec_dot(frame.u, w) * w);
  if (vec_is_zero(frame.u)) vec_unit_perp(frame.u, frame.v, w);
  frame.v = vec_cross(w, frame.u);
  return frame;
}
/// Frames follow their cylinders, and the angles tell the frames.
void fit_segments_to_link() {
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (!is_worm(c)) continue;
    Frame before;
    for (int b = c.first; b <= c.last; ++b) {
      WormSegment& segment = segments[b];
      if (segment.side == 0) segment.side = 1;
      if (b <= last_cylinder(c))
        segment.frame =
            turned_towards(segment.frame, segment.side * vec_unit(link.position[link.next[b]] - link.position[b]));
      const Frame told = turned(before, segment.angles);
      if (vec_dist(told.u, segment.frame.u) + vec_dist(told.w, segment.frame.w) > 1e-9)
        segment.angles = worm_angles_from_frames(before, segment.frame);
      before = segment.frame;
    }
  }
}
/// Worms stay what the link shows when it has been moved, relaxed, cut or joined.
void worms_follow_link() {
  static std::uint64_t known_link = 0;
  if (segments.empty()) return;
  segments.resize(link.bead_count);
  if (const std::uint64_t now = link_fingerprint(); std::exchange(known_link, now) != now) fit_segments_to_link();
}

/// The link follows the angles.
void worm_embed_all() {
  belongings_change();
  for (int k = 0; k < link.component_count; ++k)
    if (const ComponentRecord& c = link.component[k]; is_worm(c) && !c.closed)
      follow(c, [](int bead, const Vector3& place, const Frame& frame) {
        link.position[bead] = place;
        segments[bead].frame = frame;
      });
  knot_changed();
}

/// Behind the last one.
void add_segment(const Frame& before, const std::array<double, 3>& angles, double length) {
  segments.push_back({turned(before, angles), angles, std::copysign(1, length)});
}

void worm_new(const Vector3& start) {
  const int count = std::max(round_to_int(settings.number.draw()), 1);
  const bool joins = link_has_worms();
  if (!start_construction(count + 1L, 1, !joins))
    return report_messagef("!Failed to embed worm #%d", joins ? link.component_count + 1 : 1);
  segments.resize(link.bead_count);
  std::vector<Vector3> points{start};
  Frame frame;
  for (int i = 0; i < count; ++i) {
    const double length = settings.edge.draw();
    std::array<double, 3> angles;
    std::ranges::transform(settings.angles, angles.begin(), [](const Choice& c) { return c.draw() * kDegree; });
    add_segment(frame, angles, length);
    frame = segments.back().frame;
    points.push_back(points.back() + length * frame.w);
  }
  add_segment(frame, {}, 1);
  append_component(points, false);
}

/// The same curves as worms; a closed component gets an end that lies at its start.
void worm_from_link() {
  if (link.component_count == 0) return report_message("!No current knot or link.");
  Knot knot = knot_from_scene();
  const auto too_short = [](const Filament& filament) { return filament.numVertices() < 2; };
  for (const Filament& filament : knot.filaments)
    if (too_short(filament)) report_message("!Inappropriate number of edges in component.");
  std::erase_if(knot.filaments, too_short);
  if (knot.filaments.empty()) return;
  for (Filament& filament : knot.filaments) {
    if (!std::exchange(filament.closed, false)) continue;
    filament.beads_of_points = beads_of_points(filament);
    filament.beads_of_points.push_back(-1);
    filament.points.push_back(filament.points[0]);
  }
  if (!edited_knot_to_scene(knot)) return;
  segments.assign(link.bead_count, {{}, {}, 1});
  for_each_cylinder([](int bead, int) {
    Frame frame;
    frame.w = vec_unit(link.position[bead + 1] - link.position[bead]);
    vec_unit_perp(frame.u, frame.v, frame.w);
    if (!vec_is_zero(frame.w)) segments[bead].frame = frame;
  });
  fit_segments_to_link();
}

/// The worm that has a segment at this bead.
const ComponentRecord* worm_at(int bead) {
  if (!valid_bead(bead)) return nullptr;
  const ComponentRecord& c = link.component[component_of_bead(bead)];
  return is_worm(c) && bead < c.last ? &c : nullptr;
}
double* angles_at_bead(int bead, int steps) {
  if (steps == 0) worms_follow_link();
  const ComponentRecord* const worm = worm_at(bead);
  return worm && !worm->closed && bead + steps < worm->last ? segments[bead + steps].angles.data() : nullptr;
}

void worm_segment_set(const CommandWords& line) {
  const int count = line.count();
  if (count != 2 && count != 5 && count != 6) return report_message("!Inappropriate use of `worm' command!");
  const bool all = count == 5 && match_abbrev(line.word(2), "all");
  const int first = all ? 0 : line.integer(2);
  const ComponentRecord* const worm = worm_at(first);
  if (!worm) return report_messagef("!No worm segment with ID `%d'.", first);
  if (count == 2) {
    const auto& angles = segments[first].angles;
    return output_textf("worm segment #%d: theta = %f, phi = %f, tau = %f\n", first, angles[0] / kDegree,
                        angles[1] / kDegree, angles[2] / kDegree);
  }
  if (worm->closed) return report_message("!a ring can't be bent; `worm current' opens it");
  const int end = worm->last - 1;
  const int last = all ? end : count == 5 ? first : std::clamp(line.integer(3), first, end);
  const Vector3 angles = kDegree * line.vector(count - 2);
  undo_checkpoint();
  for (int bead = first; bead <= last; ++bead) segments[bead].angles = {angles.x, angles.y, angles.z};
  worm_embed_all();
}

void worms_turn(const Frame& turn, int first, int last) {
  for (int b = first; b <= std::min(last, int(segments.size()) - 1); ++b) {
    Frame& f = segments[b].frame;
    for (Vector3* axis : {&f.u, &f.w}) *axis = frame_to_local(*axis, turn.u, turn.v, turn.w);
    f.v = vec_cross(f.w, f.u);  // right-handed, also in a mirror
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
  execute_command("delete all");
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
    for (int k = 0; k < link.component_count; ++k)
      if (const ComponentRecord& c = link.component[k]; is_worm(c) && !c.hidden())
        follow(c, [&, axis = axis](int bead, const Vector3& place, const Frame& frame) {
          if (bead < c.last) emit_line(place, place + frame.*axis);
        });
  }
}

// The section of knot files, one for each worm. Its length word doesn't count 12 of its bytes.

constexpr std::uint32_t kUncounted = 12, kHead = 16, kSegment = 16;

/// Behind other parts of the link a worm is saved as a component only, since the reader counts on nothing before it.
void worm_section_write(ByteWriter& out) {
  worms_follow_link();
  for (int k = 0; k < link.component_count && is_worm(link.component[k]); ++k) {
    const ComponentRecord& c = link.component[k];
    out.text("WORM");
    out.write_unsigned_be(kHead + kSegment * std::uint32_t(c.beads() - 1) - kUncounted);
    out.write_unsigned_be(0);
    for (int axis = 0; axis < 3; ++axis) out.write_float_be(float(link.position[c.first][axis]));
    for (int b = c.first; b < c.last; ++b) {
      out.write_float_be(float(segments[b].side * vec_dist(link.position[b], link.position[b + 1])));
      for (const double angle : segments[b].angles) out.write_float_be(float(angle));
    }
  }
}

/// The beads of the file come behind it, those of its worms first.
bool worm_section_read(ByteReader& in) {
  if (in.read_unsigned_be() != 0) {
    report_message("!Illegal version code found.");
    return false;
  }
  const auto read = [&in] {
    const double value = in.read_float_be();
    if (!std::isfinite(value)) in.fail();
    return value;
  };
  for (int axis = 0; axis < 3; ++axis) read();  // its start, which is its first bead
  const std::size_t count = in.left() / kSegment;
  Frame frame;
  for (std::size_t i = 0; i < count; ++i) {
    const double length = read();
    std::array<double, 3> angles;
    for (double& angle : angles) angle = read();
    add_segment(frame, angles, length);
    frame = segments.back().frame;
  }
  add_segment(frame, {}, 1);
  if (in.ok() && count > 0) return true;
  report_message("!a worm in the file is damaged");
  return false;
}

}  // namespace

void register_worms() {
  register_command("worm", worm_command);
  register_special_item(kSpecialWorms, ItemLight::Flat, worm_draw_all);
  register_knot_section(
      {.tag = "WORM", .read = worm_section_read, .write = worm_section_write, .uncounted = kUncounted});
  register_belonging(bead_values<segments>());
  beads_turned_hooks.add(0, worms_turn);
  worm_angles_at_bead = angles_at_bead;
  rebuild_worms = worm_embed_all;
}

}  // namespace vortikal
