#pragma once

#include <array>
#include <optional>
#include <vector>

#include "command/command.h"
#include "construct/four_d/four_d.h"
#include "render/appearance/colour.h"

namespace vortikal {

/// One piece of a spun knot: corners 0 and 1 are two beads at one angle of the spin, 3 and 2 the same beads at the
/// next.
struct SpinSegment4d {
  std::array<Vector4, 4> corners;
  std::array<Vector3, 4> images{};  ///< as they are seen in three dimensions
  Vector3 normal{};
  PackedColour colour = 0;
  unsigned char active = 1;  ///< 0: not drawn; 2 to 5: marks in curves, see draw_spun_surface
  bool chosen = true;        ///< by latitude; whether it is drawn may also depend on its depth
};
struct SpunSurface {
  std::vector<SpinSegment4d> segments;  ///< bead by bead along the arc, and angle by angle for each
  bool from_file = false;               ///< then it is seen until a new link or plane is spun
  int slices = 1;                       ///< segments from bead to bead
};
extern SpunSurface spun_surface;
/// From a file.
void take_spun_surface(std::vector<SpinSegment4d> segments);
void activate(SpinSegment4d& segment, int active);

/// Spins the arc above the spin plane, with `tsn` also twisting a part of it, or just sees the surface anew when
/// nothing but the view has changed. Then the view shows it. False after a message.
bool build_spin_segments();
/// The same only when the link is another one, or lies otherwise, than when it was spun.
bool spin_changed_link();
/// How the surface is coloured and drawn: 0 plain, below 10 hues along the arc, from 10 on hues by depth, 102 a figure.
int surface_colour_mode();
/// Before the images or colours of the segments are used: parameters and the projection may have changed since the last
/// `spin`.
void update_spun_images();
/// Plain surfaces show their outer sides alone, unless `backface` has said otherwise since they came.
bool only_outer_sides();
/// For a figure that has been written.
void leave_figure_style();

/// The link joined to two points on the w axis.
struct Suspension {
  struct Edge {
    Vector3 from, to;
  };
  std::vector<Edge> edges;
  Vector3 top, bottom;
  int bead_count = 0;  ///< of the link that it was built from; -1 when that has gone
};
const Suspension& suspension();
void build_segments_4d();

/// After a change of colours, angles or the eye: builds again what is shown, unless `hold` forbids it.
void refresh_4d_view();
/// At the end of the link that it was spun from the surface goes, and the next link is drawn as links were before. It
/// comes back with its link.
void register_spun_surface();

/// The part of a twist spin that turns about its own axis, in coordinates of the spin plane.
struct TwistBall {
  Vector3 centre, axis, u, v;
  double turns = 0;

  Vector3 twist_rotate(const Vector3& p, double angle) const;  ///< at this angle of the spin, in radians
};
/// From `tsn`, `tsba` and `tsbb`; nothing after a message.
std::optional<TwistBall> twist_spin_setup();

/// The hues that depths of w get; without them `4dhue` and `4dhmult` tell.
struct DepthHues {
  bool on = false;
  double from = 0, to = 0, from_hue = 0, to_hue = 0;
  bool operator==(const DepthHues&) const = default;

  double hue(double w) const;
};
extern DepthHues depth_hues;

/// Shows the latitudes of the two sliders alone.
struct LatitudeBand {
  double centre = 0, range = 180;
};
extern LatitudeBand latitude_band;
void activate_spun_band();
/// `spactivate START STOP FLAG QUIET`
void set_band_activity(const CommandWords& line);

}  // namespace vortikal
