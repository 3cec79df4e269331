/*
 * Bends the link into rings, or along a ribbon taken from an earlier link. The `warp` command
 * picks a function by its option word; that function measures the link or reads numbers, then
 * hands a map of points to `bend_space` or `map_beads`. The ribbon and the style outlast a call:
 * "install" must come before "along" or "about", and a style word changes only how later ones of
 * these run. The wrap around y, the map from square to disk and the ribbon's edges are offered to
 * other code as well.
 */
#include "construct/shaping/warps.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "command/arguments.h"
#include "command/command.h"
#include "command/options.h"
#include "construct/shaping/bead_map.h"
#include "construct/shaping/strands.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "dynamics/measures/shape_measures.h"

namespace vortikal {

namespace {

// Along a ribbon.

/// The ribbon lies between two closed curves.
struct Ribbon {
  // Both have the same number of points, and point i of one lies across from point i of the other.
  // They are empty until a link is installed.
  std::vector<Vector3> a, b;
  double length = 0;  ///< of its middle line
  Vector3 middle(int i) const { return vec_midpoint(a[i], b[i]); }
};
Ribbon ribbon;

enum class WarpStyle { Conformal, Boundary, Upright };
WarpStyle style = WarpStyle::Conformal;
// Indexed by the value of `WarpStyle`, so the order must be the same in both.
constexpr const char* kStyleNames[] = {"conformal", "boundary", "bbconformal"};

void install_warping_link() {
  if (link.component_count != 2 || link.component[0].beads() != link.component[1].beads())
    return report_message("!Can't use that thing as warping link.");
  const auto points = [](const ComponentRecord& c) {
    return std::vector(link.position.begin() + c.first, link.position.begin() + c.last + 1);
  };
  // The points are copied, so the link can be replaced by the one that is to be warped. The
  // assignment also sets `length` back to 0, from where the sum below starts.
  ribbon = {points(link.component[0]), points(link.component[1])};
  const int n = int(ribbon.a.size());
  for (int i = 0; i < n; ++i) ribbon.length += vec_dist(ribbon.middle(i), ribbon.middle((i + 1) % n));
  if (par.verbose >= 2) output_textf("warp path length is %.2f, (bytes = %d)\n", ribbon.length, 48 * n);
}

void warp_along_link() {
  const int n = int(ribbon.a.size());
  if (n == 0) return report_message("!nothing installed as warping link");
  const Range radius = knot_axis_distance_range();
  const double middle_radius = (radius.smallest + radius.largest) / 2;
  if (par.verbose >= 2) output_textf("using %s warping\n", kStyleNames[int(style)]);
  // Fits the circle of middle radius to the ribbon's middle line. With radius 2 and a length of 8
  // pi the scale is 2, so that distances across the ribbon double too.
  const double scale = middle_radius > 0 ? ribbon.length / (2 * kPi * middle_radius) : 1;
  const double width = radius.largest > radius.smallest ? radius.largest - radius.smallest : 1;
  bend_space([&](const Vector3& bead) -> Vector3 {
    const Cylindrical c = vec_to_cylindrical(bead);
    // Angles from 0 to a full turn become a place among the n points, kept just below n by the
    // small subtraction. For n = 100, an angle of -90 degrees counts as 270 and gives 74.99999:
    // piece 74, nearly at its end.
    const double place = (c.theta < 0 ? c.theta + 2 * kPi : c.theta) * (n - 1e-5) / (2 * kPi);
    const int i = place >= 0 ? std::min(int(place), n - 1) : 0, j = (i + 1) % n;
    const double f = place - i, across = scale * (c.r - middle_radius);
    if (style == WarpStyle::Boundary) {
      // The smallest radius comes to lie on edge a and the largest on edge b, whatever the width
      // of the ribbon there. Height is not scaled in this style.
      const Vector3 a = ribbon.b[i] - ribbon.a[i], b = ribbon.a[j] - ribbon.a[i];
      return ribbon.a[i] + (c.r - radius.smallest) / width * a + f * b + c.z * vec_unit(vec_cross(a, b));
    }
    const Vector3 b = ribbon.middle(j) - ribbon.middle(i);
    const Vector3 a = vec_unit(style == WarpStyle::Upright ? vec_cross(b, kAxisZ) : ribbon.b[i] - ribbon.a[i]);
    const Vector3 up = style == WarpStyle::Upright ? kAxisZ : vec_unit(vec_cross(a, b));
    return ribbon.middle(i) + across * a + f * b + scale * c.z * up;
  });
}

// Rectangles, annuli and strips. The arguments are the numbers behind the option word.

void rect_to_annulus(const CommandWords& line) {
  const int n = line.count() - 1;
  if (n == 2 || n == 3) return report_message("!bad use of this command");
  Box box = knot_bbox();
  // Measured before the box is replaced, since the check at the end compares the link's own height
  // with that of the rectangle.
  const double link_height = box.high.y - box.low.y;
  if (n >= 4) {
    box = {{line.real(2), line.real(3), 0}, {line.real(4), line.real(5), 0}};
  } else {
    // A single number is a gap, split between both ends in y, which keeps top and bottom apart
    // where they meet in the ring.
    box.low.y -= line.real(2) / 2;
    box.high.y += line.real(2) / 2;
  }
  const double width = box.high.x - box.low.x, height = box.high.y - box.low.y;
  if (width == 0 || height == 0) return report_message("!bad values for rectangle");
  const double middle = (box.low.x + box.high.x) / 2;
  // By default the middle circle is twice as long as the rectangle is high, but its radius is at
  // least half the width, so the inner side doesn't pass the centre. Height 10 and width 8 give 4,
  // not 3.18.
  const double radius = n >= 5 ? line.real(6) : std::max(height / kPi, width / 2);
  const double factor = n >= 6 ? line.real(7) / width : 1;
  bend_space([&](const Vector3& p) {
    return vec_from_cylindrical(radius + (p.x - middle) * factor, 2 * kPi * (p.y - box.low.y) / height, p.z);
  });
  if (clearly_less(std::fabs(height), link_height)) report_passed_strands();  // more than once around
  knot_changed();
}

/// Radii r1 to r2 become R1 to R2.
void annulus_to_annulus(double r1, double r2, double R1, double R2) {
  if (r1 == 0 || r1 == r2) return report_message("!Bad values for arguments.");
  bend_space([&](const Vector3& p) {
    const Cylindrical c = vec_to_cylindrical(p);
    // Three straight pieces that join at r1 and r2: proportional inside, stretched between,
    // shifted outside. When 1 to 2 becomes 3 to 5, radius 0.5 goes to 1.5, 1.5 to 4 and 3 to 6.
    const double r = c.r < r1 ? c.r * R1 / r1 : c.r < r2 ? R1 + (c.r - r1) * (R2 - R1) / (r2 - r1) : R2 + (c.r - r2);
    return vec_from_cylindrical(r, c.theta, p.z);
  });
  knot_changed();
}
void annulus_command(const CommandWords& line) {
  if (line.count() < 4) return report_message("!Needs more arguments.");
  const double r1 = line.real(2), r2 = line.real(3), R1 = line.real(4);
  annulus_to_annulus(r1, r2, R1, line.count() > 4 ? line.real(5) : R1 + (r2 - r1));
}
void squeeze_annulus(const CommandWords& line) {
  if (line.count() < 2) return report_message("!Needs more arguments.");
  if (line.real(2) == 0) return report_message("!Bad values for arguments.");
  const Range range = knot_axis_distance_range();
  // Slightly widened, so that the beads lie within the ring and it has some width even when all
  // radii are equal. Factor 0.5 then takes radii 1 to 3 to about 1.5 to 2.5.
  const double r1 = range.smallest / 1.001, r2 = 1.001 * range.largest;
  const double middle = (r1 + r2) / 2, half = line.real(2) * (r2 - r1) / 2;
  annulus_to_annulus(r1, r2, middle - half, middle + half);
}

/// Bends a strip along x to a ring. What comes to lie at positive y rises towards a fixed height.
void warp_strip_to_ring(const std::array<double, 8>& a) {
  if (par.verbose > 1) output_textf("Warping along %f %f %f %f %f %f %f\n", a[0], a[1], a[2], a[3], a[4], a[5], a[6]);
  map_beads([&](const Vector3& p) -> Vector3 {
    const double r = a[0] * p.y + a[1], angle = a[2] * p.x + a[3];
    const double x = r * std::cos(angle) + a[4], y = r * std::sin(angle) + a[5];
    // The old z is not used. The rise is complete at y = 0.2: with a[6] = 0 and a[7] = 2, the
    // height is 1 at 0.1 and 2 from 0.2 on. It joins the flat half without a step only if a[6] is
    // 0.
    return {x, y, y > 0 ? a[6] + a[7] * std::min(5 * y, 1.0) : 0};
  });
}
void x_lorenz(const CommandWords&) {
  const double R = par.R_torus, d = par.d_torus;
  warp_strip_to_ring({R - d, d, -2 * kPi, 0, (d - R) / 2 - d, 0, 0, 2 * par.close});
}
void y_lorenz(const CommandWords&) {
  const double R = par.R_torus, d = par.d_torus;
  // At x = 0 this ring and that of `x_lorenz` meet: both put the strip's end on the x-axis, from
  // (d - R) / 2 for y = 0 to (R - d) / 2 for y = 1. With R = 3 and d = 1 that is -1 to 1. Changing
  // the centre or start angle of one alone breaks this.
  warp_strip_to_ring({d - R, R, 2 * kPi, kPi, d + (R - d) / 2, 0, 0, -2 * par.close});
}

template <WarpStyle wanted>
void choose_style(const CommandWords&) {
  style = wanted;
}

const OptionWord<> kOptions[] = {{"install", [](const CommandWords&) { install_warping_link(); }},
                                 {"along", [](const CommandWords&) { warp_along_link(); }},
                                 {"about", [](const CommandWords&) { warp_along_link(); }},
                                 {"rec2ann", rect_to_annulus},
                                 {"ann2ann", annulus_command},
                                 {"sannulus", squeeze_annulus},
                                 {"xlorenz", x_lorenz},
                                 {"ylorenz", y_lorenz},
                                 {"conformal", choose_style<WarpStyle::Conformal>},
                                 {"bbconformal", choose_style<WarpStyle::Upright>},
                                 {"boundary", choose_style<WarpStyle::Boundary>}};

void warp_link(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word.size() == 1 && read_axis(word[0])) return wrap_link_around_y(line.count() > 1 ? line.real(2) : 1);
  if (!run_option(kOptions, line)) report_messagef("!unknown warping option `%s'", word.c_str());
}

}  // namespace

void wrap_link_around_y(double gap) {
  const Box box = knot_bbox();
  // The circumference at z = 0, so lengths along x are kept there. An extent of 9 with a gap of 1
  // gives 10, and the ends lie 36 degrees apart. The angle divides by it, hence the test.
  const double around = gap + box.high.x - box.low.x;
  if (negligible(around, gap)) return report_message("!the link has no extent in x, it needs a gap");
  bend_space([&](const Vector3& p) -> Vector3 {
    const double angle = 2 * kPi * p.x / around, radius = around / (2 * kPi) + p.z;
    return {radius * std::sin(angle), p.y, radius * std::cos(angle)};
  });
}

std::complex<double> conformal_square_to_disk(std::complex<double> point) {
  if (point == 0.0) return 0;
  // The elliptic function of a square lattice, by its series about 0. Half a period is 1.854074677 times the root of 2.
  const std::complex<double> z = 1.854074677 * std::polar(1.0, kPi / 4) * point, w = z * z;
  // For point 1, w is about 3.44i and the series -0.25i, so the root below has modulus 1: the
  // middle of a side lands on the unit circle, turned by 45 degrees as the whole image is.
  const std::complex<double> series = 1.0 / w + w / 80.0 + w * w * w / 19200.0 + w * w * w * w * w / 9984000.0;
  const std::complex<double> root = 0.5 * std::sqrt(1.0 / series);
  // The square root leaves the sign open. Taking the root that points the same way as z keeps
  // opposite points opposite.
  return (root * std::conj(z)).real() >= 0 ? root : -root;
}

const std::vector<Vector3>& warping_link_edge(int edge) {
  // A reference to the stored ribbon, whose contents change with the next "install".
  return edge == 0 ? ribbon.a : ribbon.b;
}

void register_warp_command() {
  register_command("warp", warp_link);
}

}  // namespace vortikal
