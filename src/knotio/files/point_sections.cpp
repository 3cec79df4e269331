/*
 * Converts the points of a component to and from five binary layouts that trade size for
 * precision. The table kSections ties each PointFormat to its tag, byte counts and writer;
 * write_points picks a row, after can_hold has had its chance to switch to doubles. Reading goes
 * from point_format to count_points, which sizes the caller's array, and then to read_points. The
 * writers of shorts and steps calculate with the rounded floats that the reader will get.
 */
#include "knotio/files/point_sections.h"

#include <algorithm>
#include <cmath>

#include "core/numbers.h"
#include "core/output.h"

namespace vortikal {

namespace {

using Points = std::span<const Vector3>;

void write_floats(ByteWriter& out, Points points, bool) {
  out.write_floats_be(points);
}
void write_doubles(ByteWriter& out, Points points, bool) {
  out.write_doubles_be(points);
}
// Each point is written, however far it moves; those displaced by more than 0.01 are counted for
// one message. (1.004, 2, 3) goes unnoticed, (1.3, 2, 3) counts.
void write_whole_numbers(ByteWriter& out, Points points, bool) {
  int moved = 0;
  for (const Vector3& point : points) {
    const IntVector3 p = ivec_from_vec(point);
    moved += vec_dist(vec_from_ivec(p), point) > 0.01;
    for (int x : {p.x, p.y, p.z}) out.write_int_be(x);
  }
  if (moved) report_messagef("!some vertices (%d) had locations moved significantly", moved);
}
// Needs at least one point. The longest side of the box gets 64000 steps and the other axes share
// its scale: a side of 6.4 gives 0.0001, and a point 3.2 from the corner is stored as 32000.
void write_shorts(ByteWriter& out, Points points, bool) {
  Vector3 low = points[0], high = low;
  for (const Vector3& p : points) {
    low = vec_min(low, p);
    high = vec_max(high, p);
  }
  const Vector3 size = high - low;
  // The reader will have these as floats, so the steps are counted with them.
  const float scale = float(std::max({size.x, size.y, size.z}) / 64000);
  const float origin[] = {float(low.x), float(low.y), float(low.z)};
  out.write_float_be(scale);
  for (float x : origin) out.write_float_be(x);
  for (const Vector3& p : points)
    for (int axis = 0; axis < 3; ++axis) {
      // When all points coincide the scale is 0 and can't be a divisor. The origin, rounded to
      // float, may lie slightly above the lowest point; the clamp keeps such a negative count from
      // wrapping round.
      const double steps = scale > 0 ? (p[axis] - origin[axis]) / scale : 0;
      out.write_short_be(std::uint16_t(std::clamp(std::floor(steps + 0.5), 0.0, 65535.0)));
    }
}
void write_steps(ByteWriter& out, Points points, bool closed) {
  Vector3 longest = closed ? vec_abs(points.front() - points.back()) : kOrigin;
  for (std::size_t i = 1; i < points.size(); ++i) longest = vec_max(longest, vec_abs(points[i] - points[i - 1]));
  float scale[3];
  Vector3 place;  // where the reader will be
  // 0.008 is 1/125, so the longest step takes 125 units and leaves 2 of the 127 for catching up on
  // earlier rounding. A longest x step of 2 gives a scale of 0.016, and a step of 0.8 becomes 50.
  for (int axis = 0; axis < 3; ++axis) out.write_float_be(scale[axis] = float(longest[axis] * 0.008));
  for (int axis = 0; axis < 3; ++axis) {
    place[axis] = float(points[0][axis]);
    out.write_float_be(float(place[axis]));
  }
  // Each step goes to the true place, so that rounding doesn't add up along the component.
  for (const Vector3& p : points.subspan(1))
    for (int axis = 0; axis < 3; ++axis) {
      const double steps = scale[axis] > 0 ? (p[axis] - place[axis]) / scale[axis] : 0;
      const int step = std::clamp(round_to_int(steps), -127, 127);
      place[axis] += double(scale[axis]) * step;
      out.write_byte(std::uint8_t(step));
    }
}

/// Whether the shape survives the first rounding of its coordinates. Far from the origin, or when it is tiny, it may
/// not.
bool can_hold(PointFormat format, Points points) {
  constexpr double kSmallest = 1e-30, kLargest = 1e38, kGood = 1e-4, kRounding = 6e-8;  // of a float
  const bool whole = format == PointFormat::WholeNumbers;
  Vector3 low = points[0], high = low;
  for (const Vector3& p : points) {
    low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
  }
  const Vector3 extent = high - low, away = vec_max(vec_abs(low), vec_abs(high));
  const double longest = std::max({extent.x, extent.y, extent.z}), farthest = std::max({away.x, away.y, away.z});
  const double size = longest > 0 ? longest : farthest;
  if (!whole && size <= kSmallest) return size == 0;
  // A quick yes without trying each coordinate: a shape 1 wide at a distance of 1000 passes, as
  // 6e-5 is below 1e-4. At 2000 it is 1.2e-4, and the loop measures the real error.
  if (!whole && farthest < kLargest && kRounding * farthest < kGood * size) return true;
  double error = 0;
  for (const Vector3& p : points)
    for (const double x : {p.x, p.y, p.z}) error = std::max(error, std::fabs((whole ? round_to_int(x) : float(x)) - x));
  return error < (whole ? 1 : kGood * size);
}

/// In the order of `PointFormat`.
constexpr struct {
  std::string_view tag;
  // `Steps` has 12 bytes of scale, 12 for the first point and 3 for each further one: 24 + 3 * (n
  // - 1) = 21 + 3 * n.
  std::size_t head, point;  ///< bytes of the payload; the first of `Steps` has its place in the head
  void (*write)(ByteWriter& out, Points points, bool closed);
} kSections[] = {{"LOCF", 0, 12, write_floats},
                 {"LOCD", 0, 24, write_doubles},
                 {"LOCI", 0, 12, write_whole_numbers},
                 {"LOCS", 16, 6, write_shorts},
                 {"LOCC", 21, 3, write_steps}};

Vector3 floats(ByteReader& in) {
  const float x = in.read_float_be(), y = in.read_float_be(), z = in.read_float_be();
  return {x, y, z};
}

}  // namespace

std::optional<PointFormat> point_format(std::string_view tag) {
  for (const auto& section : kSections)
    if (section.tag == tag) return PointFormat(&section - kSections);
  return {};
}

void write_points(ByteWriter& out, PointFormat format, Points points, bool closed) {
  if (!points.empty() && format != PointFormat::Doubles && !can_hold(format, points)) format = PointFormat::Doubles;
  const auto& section = kSections[int(format)];
  out.text(section.tag);
  // Without points even the head is left out, which count_points takes for no points. The writers
  // of shorts and steps use points[0], so they mustn't be called then.
  out.write_unsigned_be(points.empty() ? 0 : std::uint32_t(section.head + section.point * points.size()));
  if (!points.empty()) section.write(out, points, closed);
}

// A rest that doesn't fill a point is dropped: 32 bytes of `LOCC` give (32 - 21) / 3 = 3 points.
std::size_t count_points(PointFormat format, std::size_t size) {
  const auto& section = kSections[int(format)];
  return size < section.head ? 0 : (size - section.head) / section.point;
}

void read_points(ByteReader& in, PointFormat format, std::span<Vector3> points) {
  switch (format) {
    case PointFormat::Floats:
      for (Vector3& p : points) p = floats(in);
      break;
    case PointFormat::Doubles:
      for (Vector3& p : points) p.x = in.read_double_be(), p.y = in.read_double_be(), p.z = in.read_double_be();
      break;
    case PointFormat::WholeNumbers:
      for (Vector3& p : points) p.x = in.read_int_be(), p.y = in.read_int_be(), p.z = in.read_int_be();
      break;
    case PointFormat::Shorts: {
      const double scale = in.read_float_be();
      const Vector3 origin = floats(in);
      for (Vector3& p : points) {
        const double u = in.read_short_be(), v = in.read_short_be(), w = in.read_short_be();
        p = origin + scale * Vector3{u, v, w};
      }
      break;
    }
    case PointFormat::Steps: {
      const Vector3 scale = floats(in);
      Vector3 place = floats(in);
      if (!points.empty()) points[0] = place;
      for (std::size_t i = 1; i < points.size(); ++i) {
        // The cast brings back the sign of the step: a byte of 0xFF means -1.
        const double a = std::int8_t(in.read_byte()), b = std::int8_t(in.read_byte()), c = std::int8_t(in.read_byte());
        points[i] = place += vec_mul(scale, {a, b, c});
      }
      break;
    }
  }
}

}  // namespace vortikal
