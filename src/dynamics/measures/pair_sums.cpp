#include "dynamics/measures/pair_sums.h"

#include <algorithm>
#include <cmath>

#include "core/link.h"
#include "core/numbers.h"
#include "core/parallel.h"
#include "core/program.h"

namespace vortikal {

namespace {

/// So many cylinders are looked at together that what is kept of them stays in the fastest memory.
constexpr int kBlock = 256;

/// The solid angles of all directions from which a cylinder crosses each of up to `kBlock` others. The ways from one to
/// the other fill a parallelogram, which is measured as two triangles, after van Oosterom and Strackee.
FOR_ALL_PROCESSORS
void solid_angles(const Vector3& start, const Vector3& end, const double* __restrict x, const double* __restrict y,
                  const double* __restrict z, const double* __restrict length, int count, double* __restrict angle,
                  double* __restrict signed_angle) {
  double from_start[kBlock + 1], from_end[kBlock + 1];
  const Vector3 a = start, b = end, u = b - a;
  const double u2 = vec_length2(u), farthest = vec_length(a);
  for (int j = 0; j <= count; ++j) {
    const Vector3 at{x[j], y[j], z[j]};
    from_start[j] = vec_dist(at, a), from_end[j] = vec_dist(at, b);
  }
  for (int j = 0; j < count; ++j) {
    const Vector3 c{x[j], y[j], z[j]}, d{x[j + 1], y[j + 1], z[j + 1]}, v = d - c;
    const Vector3 p = c - a, q = d - a, r = d - b, s = c - b;
    const double lp = from_start[j], lq = from_start[j + 1], lr = from_end[j + 1], ls = from_end[j];
    const double side = vec_dot(vec_cross(v, u), p), volume = std::abs(side);
    // Cylinders in one plane count nothing. Where they touch, the rounding of their coordinates must not decide.
    const double span = lp + lq + lr + ls, noise = 2e-16 * (farthest + span) * span;
    const bool flat = volume * volume <= noise * noise * (u2 + vec_length2(v));
    const double diagonal = lp * lr + vec_dot(p, r);
    const double first = diagonal * lq + vec_dot(p, q) * lr + vec_dot(q, r) * lp;
    const double second = diagonal * ls + vec_dot(p, s) * lr + vec_dot(s, r) * lp;
    // Twice the sum of atan2(volume, first) and atan2(volume, second): the tangent of a quarter, and the series.
    const double up = volume * std::abs(first + second), along = first * second - volume * volume;
    const double half = up / (std::sqrt(up * up + along * along) + std::abs(along));
    const double quarter = half / (1 + std::sqrt(1 + half * half)), quarter2 = quarter * quarter;
    double series = 1.0 / 33;
#pragma GCC unroll 16
    for (int k = 31; k >= 1; k -= 2) series = 1.0 / k - quarter2 * series;
    const double small = 8 * quarter * series, whole = along < 0 ? 2 * kPi - small : small;
    angle[j] = flat || length[j] < 0 ? 0 : whole;
    signed_angle[j] = side < 0 ? -angle[j] : angle[j];
  }
}

inline double square_to_segment(const Vector3& from_start, const Vector3& along, double part) {
  return vec_length2(from_start - (part < 0 ? 0 : part > 1 ? 1 : part) * along);
}

/// The terms of the MD energy of a cylinder and up to `kBlock` others, with distances as `segment_distance` finds them.
FOR_ALL_PROCESSORS
void md_terms(const Vector3& start, const Vector3& end, const double* __restrict x, const double* __restrict y,
              const double* __restrict z, const double* __restrict length, int count, double* __restrict term) {
  const Vector3 a = start, u = end - a;
  const double uu = vec_length2(u), by_uu = uu > 0 ? 1 / uu : 0, own_length = std::sqrt(uu), farthest2 = vec_length2(a);
  for (int j = 0; j < count; ++j) {
    const Vector3 b{x[j], y[j], z[j]}, v = Vector3{x[j + 1], y[j + 1], z[j + 1]} - b, w = a - b;
    const double uv = vec_dot(u, v), vv = vec_length2(v), uw = vec_dot(u, w), vw = vec_dot(v, w);
    const double by_vv = vv > 0 ? 1 / vv : 0, determinant = uu * vv - uv * uv;
    const double s = (uv * vw - vv * uw) / determinant, t = (uu * vw - uv * uw) / determinant;
    const double inside = vec_length2(w + s * u - t * v);
    const double a0 = square_to_segment(w, v, vw * by_vv), a1 = square_to_segment(w + u, v, (vw + uv) * by_vv);
    const double b0 = square_to_segment(-w, u, -uw * by_uu), b1 = square_to_segment(v - w, u, (uv - uw) * by_uu);
    const double from_a = a0 < a1 ? a0 : a1, from_b = b0 < b1 ? b0 : b1, at_end = from_a < from_b ? from_a : from_b;
    // Where they touch, the rounding of their coordinates must not decide how much it is.
    const double noise2 = 1e-30 * (farthest2 + uu + vv);
    const bool is_inside = (determinant > 1e-12 * uu * vv) & (s >= 0) & (s <= 1) & (t >= 0) & (t <= 1);
    const double square = is_inside ? inside : at_end;
    term[j] = length[j] < 0 ? 0 : own_length * length[j] / (square <= noise2 ? 0 : square);
  }
}

}  // namespace

PairSums::PairSums() {
  const auto add = [this](int bead, double length) {
    const Vector3& p = link.position[bead];
    x_.push_back(p.x), y_.push_back(p.y), z_.push_back(p.z);
    length_.push_back(length);
  };
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    first_.push_back(int(x_.size()));
    for (int i = c.first; i <= last_cylinder(c) && c.beads() > 1; ++i)
      add(i, vec_dist(link.position[i], link.position[link.next[i]]));
    add(c.closed ? c.first : c.last, -1);
  }
  first_.push_back(int(x_.size()));
}

/// The sum of row(i, from, to), which adds up cylinder i with those from `from` to `to` - 1, over all pairs that share
/// no bead. It uses all processor cores and doesn't depend on their number.
template <class Sum, class Row>
Sum PairSums::add_rows(PairSet set, Row row) const {
  const int n = int(x_.size());
  const auto term = [&](int i) {
    Sum sum{};
    if (length_[i] < 0) return sum;
    const int k = int(std::upper_bound(first_.begin(), first_.end(), i) - first_.begin()) - 1, gap = first_[k + 1] - 1;
    int from = set == PairSet::All ? i + 2 : gap + 1;
    if (i == first_[k] && link.component[k].closed && from < gap) {  // the last one leads back to it
      sum += row(i, from, gap - 1);
      from = gap + 1;
    }
    sum += row(i, from, n - 1);
    return sum;
  };
  return parallel_sum<Sum>(n, term, n > 50);
}

PairIntegral PairSums::gauss_row(int i, int from, int to) const {
  PairIntegral sum;
  double angle[kBlock], signed_angle[kBlock];
  for (int j = from; j < to; j += kBlock) {
    const int count = std::min(to - j, kBlock);
    solid_angles(point(i), point(i + 1), &x_[j], &y_[j], &z_[j], &length_[j], count, angle, signed_angle);
    for (int k = 0; k < count; ++k) sum += {angle[k], signed_angle[k]};
  }
  return sum;
}

PairIntegral PairSums::gauss_integral(PairSet set) const {
  return add_rows<PairIntegral>(set, [this](int i, int from, int to) { return gauss_row(i, from, to); });
}

PairIntegral PairSums::gauss_integral(int component, int later_component) const {
  PairIntegral sum;
  for (int i = first_[component]; i < first_[component + 1] - 1; ++i) {
    end_if_interrupted();
    sum += gauss_row(i, first_[later_component], first_[later_component + 1] - 1);
  }
  return sum;
}

double PairSums::md_energy(PairSet set) const {
  return add_rows<double>(set, [this](int i, int from, int to) {
    double sum = 0, term[kBlock];
    for (int j = from; j < to; j += kBlock) {
      const int count = std::min(to - j, kBlock);
      md_terms(point(i), point(i + 1), &x_[j], &y_[j], &z_[j], &length_[j], count, term);
      for (int k = 0; k < count; ++k) sum += term[k];
    }
    return sum;
  });
}

}  // namespace vortikal
