/*
 * Spins an arc of the link about a plane into a surface in four dimensions, and projects and
 * colours it for drawing. Building has two stages: the arc is spun again only when its `Recipe`
 * differs from the one last built, while projection and colours follow on every build. A `Sight`
 * records what the last projection used, so that later readers can tell whether the images are
 * stale. The suspension of a link shares that record and the view. Hooks on the link's lifetime
 * hide a surface when its link goes and show it again when that link returns.
 */
#include "construct/four_d/spun_surface.h"

#include <algorithm>
#include <any>
#include <cmath>

#include "construct/four_d/spin_plane.h"
#include "construct/shaping/bead_map.h"
#include "core/belongings.h"
#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "knotio/objects/snapshots.h"
#include "render/appearance/gl_options.h"
#include "render/specials/special_items.h"

namespace vortikal {

SpunSurface spun_surface;
DepthHues depth_hues;
LatitudeBand latitude_band;

namespace {

constexpr long kMostSpinSegments = 8'000'000;
constexpr double kHueSpan = 260;  ///< along the arc
constexpr PackedColour kLoadedColour = 0xFFAA8844;

Suspension suspended;
int colour_mode = 1;

/// All that a spun surface is made of; the same recipe gives the same surface.
struct Recipe {
  Vector3 origin, normal;
  int slices = 0, colours = 0, twists = 0, twist_from = 0, twist_to = 0, first = 0, last = 0;
  std::vector<Vector3> beads;
  bool operator==(const Recipe&) const = default;
};
Recipe built;  ///< empty for a surface from a file
// `colour_mode` is part of the recipe, so `surface_colour_mode` has to run first when the
// parameters may have changed. A change of mode alone also spins the arc again.
Recipe present_recipe() {
  const SpinPlane& plane = spin_plane();
  return {plane.origin, plane.e3,   std::max(par.p4dss, 1), colour_mode, par.tsn, par.tsba, par.tsbb,
          plane.first,  plane.last, bead_places()};
}
// Serves as an identity for the surface: a stored copy of a link remembers the number, and a
// different one later means that another surface has taken its place.
int surfaces_spun = 0;
int culling_choices_before = 0;  ///< the surface was shown

/// What a surface in four dimensions looks like depends on these, apart from how it is turned.
struct Sight {
  // The initialisers read the current parameters, so a default-constructed `Sight` is a snapshot
  // of the present state.
  int projection = view4d.projection, test_axis = par.p4dsl, colours = colour_mode, fades = par.p4dvalue;
  std::array<double, 8> values{par.p4deye, par.p4dw,   par.p4dvdepth, par.p4dv0,
                               par.p4dv1,  par.p4dhue, par.p4dsat,    par.p4dhmult};
  DepthHues hues = depth_hues;
  bool operator==(const Sight&) const = default;
};
std::optional<Sight> seen;
/// Not while the user holds the surface.
bool seen_otherwise() {
  // `seen` is empty until the first projection, and an empty optional differs from any `Sight`, so
  // the first use always projects unless the surface is held.
  return !(view4d.hold & 1) && seen != Sight{};
}
DrawLayers layers_of_link = kTubeLayer;  ///< from before a surface took its place
bool gone_with_link = false;             ///< the surface, and nothing else has been shown since
bool link_is_newer = false;              ///< than the surface

void show_surface(Shown4d what) {
  view4d.shown = what;
  // Saved only when coming from another mode. Showing a surface twice would otherwise store the
  // surface's own layer as the one to go back to.
  if (knot_drawing_mode != kFourDLayer) {
    layers_of_link = knot_drawing_mode;
    culling_choices_before = culling_choices();
  }
  knot_drawing_mode = kFourDLayer;
  gone_with_link = false;
}

// A surface belongs to the link that was there when it came, also from a file.

void go_with_link() {
  if (link_is_set_aside) return;
  // No link has -1 beads, so the next look at a shown suspension builds it again even if the new
  // link has as many beads as the old one.
  suspended.bead_count = -1;
  link_is_newer = true;
  if (knot_drawing_mode != kFourDLayer) return;
  knot_drawing_mode = layers_of_link;
  gone_with_link = true;
}
std::any copy_if_shown() {
  const bool wanted = knot_drawing_mode == kFourDLayer || spun_surface.from_file;
  return wanted ? std::any(std::pair(view4d.shown, surfaces_spun)) : std::any();
}
void come_back_with_link(const std::any& copy, int) {
  // The link brings its surface back only if the same kind is current and nothing has been spun or
  // loaded since the copy was made.
  if (std::any_cast<std::pair<Shown4d, int>>(copy) != std::pair(view4d.shown, surfaces_spun)) return;
  link_is_newer = false;
  if (gone_with_link && knot_drawing_mode == layers_of_link) show_surface(view4d.shown);
}

int spin_slices() {
  return std::max(par.p4dss, 1);
}
/// Of a surface from a file: a new ring begins where a segment doesn't go on from the one before. Curves have no rings.
int slices_of(const std::vector<SpinSegment4d>& s) {
  // Within a ring, corners 3 and 2 of one segment are exactly corners 0 and 1 of the next. If the
  // first break comes after 24 segments, there are 24 slices; if the second segment already fails
  // to join, the parameter decides.
  std::size_t n = 1;
  while (n < s.size() && s[n].corners[0] == s[n - 1].corners[3] && s[n].corners[1] == s[n - 1].corners[2]) ++n;
  return n > 1 ? int(n) : spin_slices();
}

/// Turns the height above the spin plane into the fourth dimension.
Vector4 spun(const Vector3& p, double angle) {
  // A point at height 2 goes to height 0 and w = 2 after a quarter turn. Points with z = 0 stay
  // where they are at every angle, so an arc that ends on the plane closes to a pole there.
  return {p.x, p.y, p.z * std::cos(angle), p.z * std::sin(angle)};
}

/// The surface between two neighbouring beads, in coordinates of the spin plane.
void spin_segment(const Vector3& a, const Vector3& b, const TwistBall* ball) {
  // The leading edge of each segment becomes the trailing edge of the next, so neighbours share
  // their corners exactly. With 4 slices the new edges lie at 90, 180, 270 and 360 degrees.
  Vector4 last_a = spun(a, 0), last_b = spun(b, 0);
  const int slices = spun_surface.slices;
  for (int k = 1; k <= slices; ++k) {
    const double angle = 2 * kPi * k / slices;
    const Vector4 now_a = spun(ball ? ball->twist_rotate(a, angle) : a, angle);
    const Vector4 now_b = spun(ball ? ball->twist_rotate(b, angle) : b, angle);
    spun_surface.segments.push_back({.corners = {last_a, last_b, now_b, now_a}});
    last_a = now_a, last_b = now_b;
  }
}

void spin_arc(const SpinPlane& plane) {
  if (par.Debug) output_text("\nRespinning ... ");
  spun_surface.segments.clear();
  spun_surface.slices = spin_slices();
  latitude_band = {};
  ++surfaces_spun;
  const std::optional<TwistBall> ball = par.tsn ? twist_spin_setup() : std::nullopt;
  // The two end beads are left out because the twist axis runs through them: rotating them changes
  // nothing. A segment with one twisted bead can therefore pass both through the ball.
  const auto twisted = [&](int bead) { return ball && bead > par.tsba && bead < par.tsbb; };
  int u = plane.first;
  // The test comes last, so at least one segment is spun, and equal first and last beads mean a
  // full round of the component.
  do {
    const int v = link.next[u];
    spin_segment(plane.to_local(link.position[u]), plane.to_local(link.position[v]),
                 twisted(u) || twisted(v) ? &*ball : nullptr);
    u = v;
  } while (u != plane.last);
  if (par.Debug) output_text("Done.\n\n");
}

/// A slice of the surface in depth can be shown alone: 1 within it, 0 outside.
double depth_weight(double w) {
  if (!par.p4dvalue) return 1;
  // With depth 0, `p4dv0` 0.5 and `p4dv1` 0.2, w = 0.6 lies 0.1 beyond the slice and gets about
  // 0.5. A zero `p4dv1` never reaches the division, because `beyond` is not negative here.
  const double beyond = std::abs(w - par.p4dvdepth) - par.p4dv0;
  if (beyond < 0) return 1;
  return beyond < par.p4dv1 ? 1 - beyond / par.p4dv1 : 0;
}

void colour_by_depth(SpinSegment4d& s, const std::array<double, 4>& w) {
  constexpr double kFaintest = 0.1;
  if (depth_hues.on) {
    s.colour = pack_colour(hsv_to_rgb_hook(depth_hues.hue(w[0]), par.p4dsat, 1));
    return;
  }
  const double weight = depth_weight(w[0]);
  // The hue uses the sum of the four corner depths, not their mean, but the weight uses corner 0
  // alone.
  s.colour = pack_colour(hsv_to_rgb_hook(par.p4dhue + par.p4dhmult * (w[0] + w[1] + w[2] + w[3]), par.p4dsat, weight));
  if (s.active <= 1) s.active = s.chosen && weight >= kFaintest;  // marks stay
}

/// Sees and colours all segments anew.
void reproject_spin_segments() {
  seen.emplace();
  for (std::size_t k = 0; k < spun_surface.segments.size(); ++k) {
    SpinSegment4d& s = spun_surface.segments[k];
    std::array<double, 4> w;
    for (int i = 0; i < 4; ++i) s.images[i] = project_4d_point_w(s.corners[i], w[i]);
    // The cross product of the diagonals still gives a normal when one edge has shrunk to a point,
    // as at a pole.
    s.normal = vec_unit(vec_cross(s.images[3] - s.images[1], s.images[0] - s.images[2]));
    if (colour_mode >= 10) {
      colour_by_depth(s, w);
      continue;
    }
    // The integer division gives all segments of one ring the same hue. With 24 slices and 100
    // beads, segment 50 is in ring 2 and gets 5.2. It is a lambda so that nothing is divided by
    // the zero slices of a loaded surface.
    const auto hue = [&] { return kHueSpan * double(k / built.slices) / double(built.beads.size()); };
    s.colour = built.slices ? pack_colour(hsv_to_rgb_hook(hue(), 1, 1)) : kLoadedColour;
    if (s.active <= 1) s.active = s.chosen;
  }
}

/// The first segment of a latitude.
int segment_at(double latitude) {
  // Latitude is measured by position in the segment list: of 4800 segments, -90 gives 0, 0 gives
  // 2400 and 90 gives 4800. That last value is one past the end, so use results as range bounds,
  // not as an index.
  const double count = double(spun_surface.segments.size());
  return int(std::clamp((latitude + 90) / 180 * count, 0.0, count));
}
void activate(int from, int to, int active) {
  for (int i = from; i < to; ++i) activate(spun_surface.segments[i], active);
}

}  // namespace

void activate(SpinSegment4d& segment, int active) {
  // `chosen` has to follow, since each projection may derive `active` from it again.
  segment.active = (unsigned char)active;
  segment.chosen = segment.active;
}

int surface_colour_mode() {
  // With 1, the last digit picks a depth mode, so 3 becomes 13; with 2, the number is taken as it
  // is. Other values keep the mode from before.
  if (par.p4dscm == 1) colour_mode = par.p4dsm % 10 + 10;
  if (par.p4dscm == 2) colour_mode = par.p4dsm;
  return colour_mode;
}

void update_spun_images() {
  surface_colour_mode();
  if (seen_otherwise()) reproject_spin_segments();
}
bool only_outer_sides() {
  return colour_mode == 0 && culling_choices() == culling_choices_before;
}

void leave_figure_style() {
  par.p4dsm = colour_mode = 1;
}

double DepthHues::hue(double w) const {
  // Depths outside the range take the hue of the nearer end. From -1 to 1 with hues 0 to 240, w =
  // 0 gives 120 and w = 2 gives 240.
  return w < from ? from_hue : w > to ? to_hue : from_hue + (to_hue - from_hue) * (w - from) / (to - from);
}

Vector3 TwistBall::twist_rotate(const Vector3& p, double angle) const {
  // Splits the offset from the centre along u, v and the axis, rotates the first two parts and
  // keeps the third. This needs the three vectors to be perpendicular unit vectors.
  const Vector3 d = p - centre;
  const double c = std::cos(angle * turns), s = std::sin(angle * turns), du = vec_dot(d, u), dv = vec_dot(d, v);
  return (du * c - dv * s) * u + (du * s + dv * c) * v + vec_dot(d, axis) * axis + centre;
}
std::optional<TwistBall> twist_spin_setup() {
  if (par.Debug) output_text(" * Twist spinning * ");
  if (par.tsba >= par.tsbb || !valid_bead(par.tsba) || !valid_bead(par.tsbb)) {
    report_message("!Bad order for tsba and tsbb.  You'll get ordinary spinning.");
    return {};
  }
  const SpinPlane& plane = spin_plane();
  const Vector3 from = plane.to_local(link.position[par.tsba]), to = plane.to_local(link.position[par.tsbb]);
  const Vector3 axis = vec_unit(from - to), u = vec_unit(vec_perp(axis));
  return TwistBall{vec_midpoint(from, to), axis, u, vec_cross(axis, u), double(par.tsn)};
}

void take_spun_surface(std::vector<SpinSegment4d> segments) {
  // The slices have to be counted before the vector is moved away.
  const int slices = slices_of(segments);
  spun_surface = {std::move(segments), true, slices};
  built = {};
  latitude_band = {};
  ++surfaces_spun;
  link_is_newer = false;
  forget_spin_plane();
}

bool build_spin_segments() {
  // A loaded surface gives way only once a newer link exists; with no component it stays.
  if (link_is_newer && link.component_count) spun_surface.from_file = false;
  if (!spun_surface.from_file && link.component_count != 1)
    return report_failure("!Spinning only implemented for proper knots.");
  surface_colour_mode();
  compose_4d_rotation();
  if (!spun_surface.from_file) {
    if (long(spin_slices()) * link.bead_count > kMostSpinSegments)
      return report_failure("!Can't get memory for SpinSegment4ds.");
    Recipe recipe = present_recipe();
    const bool new_surface = spun_surface.segments.empty() || recipe != built;
    if (!spin_plane().positioned && (new_surface || !view4d.movie))  // not in every frame of a movie
      report_message("!Spin plane not positioned! \n         Results are unpredictable.");
    // Projection reads `built` for the hues, so the recipe is stored before it runs.
    if (new_surface) {
      spin_arc(spin_plane());
      built = std::move(recipe);
    }
  }
  reproject_spin_segments();
  set_special_mode("-labels");
  show_surface(Shown4d::SpunKnot);
  return true;
}

bool spin_changed_link() {
  const bool unchanged = spun_surface.from_file ? !link_is_newer : present_recipe() == built;
  return unchanged || link.component_count == 0 || build_spin_segments();
}

const Suspension& suspension() {
  surface_colour_mode();
  // Besides a changed bead count, a changed parameter or projection also calls for new images.
  if (view4d.shown == Shown4d::Suspension && (suspended.bead_count != link.bead_count || seen_otherwise()))
    build_segments_4d();
  return suspended;
}
void build_segments_4d() {
  surface_colour_mode();
  compose_4d_rotation();
  seen.emplace();
  suspended.top = project_4d_point({0, 0, 0, par.p4dw});
  suspended.bottom = project_4d_point({0, 0, 0, -par.p4dw});
  const auto image = [](int bead) {
    const Vector3& p = link.position[bead];
    return project_4d_point({p.x, p.y, p.z, 0});
  };
  suspended.bead_count = link.bead_count;
  suspended.edges.clear();
  for_each_cylinder([&](int bead, int component) {
    if (!link.component[component].hidden()) suspended.edges.push_back({image(bead), image(link.next[bead])});
  });
  show_surface(Shown4d::Suspension);
}

void register_spun_surface() {
  register_belonging({.forget = go_with_link, .copy = copy_if_shown, .add = come_back_with_link});
}

void refresh_4d_view() {
  if (view4d.hold & 1) return;
  if (view4d.shown == Shown4d::SpunKnot) build_spin_segments();
  if (view4d.shown == Shown4d::Suspension) build_segments_4d();
}

void activate_spun_band() {
  // Spinning again resets the band to its default, so the wanted one is kept aside and put back.
  const LatitudeBand wanted = latitude_band;
  refresh_4d_view();  // a surface that is spun anew shows all latitudes
  latitude_band = wanted;
  const double low = latitude_band.centre - latitude_band.range, high = latitude_band.centre + latitude_band.range;
  activate(0, int(spun_surface.segments.size()), 0);
  activate(segment_at(low), segment_at(high), 1);
  // Activation has overwritten what depth decided, so the segments are projected once more to hide
  // the faint ones again.
  refresh_4d_view();
}

void set_band_activity(const CommandWords& line) {
  if (line.count() < 2)
    return report_message(
        "Command needs at least two parameters (start and stop in                   degrees latitude.");
  // Either order of the two latitudes works. The flag goes into the segments as given, so values
  // from 2 up become marks that later projections keep.
  const int from = segment_at(std::min(line.real(1), line.real(2)));
  const int to = segment_at(std::max(line.real(1), line.real(2)));
  const int active = line.count() == 2 ? 1 : line.integer(3);
  if (!line.integer(4))
    output_textf("%s from %d to %d of %zu segments.\n", active ? "Activating" : "Deactivating", from, to,
                 spun_surface.segments.size());
  activate(from, to, active);
}

}  // namespace vortikal
