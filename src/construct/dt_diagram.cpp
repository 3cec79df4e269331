#include "construct/dt_diagram.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <numeric>

#include "construct/circle_packing.h"

namespace vortikal {

namespace {

/// The curve passes its crossings at the positions 0 to 2n - 1; edge i runs from position i to the next one.
struct Code {
  int crossings = 0;
  std::vector<int> partner;  ///< the other passage of the same crossing
  std::vector<bool> over;
  int length() const { return 2 * crossings; }
  int next(int position) const { return (position + 1) % length(); }
  /// Crossings are numbered by their even position.
  int crossing(int position) const { return (position % 2 ? partner[position] : position) / 2; }
};

/// No crossings when a label is missing, odd or there twice.
Code read_code(const std::vector<int>& labels) {
  Code code;
  const int n = int(labels.size());
  code.partner.assign(2 * n, -1);
  code.over.assign(2 * n, false);
  for (int i = 0; i < n; ++i) {
    const long label = std::labs(labels[i]);
    if (label % 2 || label < 2 || label > 2L * n || code.partner[label - 1] >= 0) return {};
    const int first = 2 * i, second = int(label) - 1;
    code.partner[first] = second;
    code.partner[second] = first;
    code.over[labels[i] > 0 ? first : second] = true;
  }
  code.crossings = n;
  return code;
}

/// For each crossing, whether the strand of its odd position runs from right to left over the plane, seen along the
/// strand of its even one. Two crossings are interlaced when the curve passes them in turn. Interlaced ones turn the
/// same way just when an odd number of crossings is interlaced with both; crossings that aren't tied together in this
/// way turn independently.
std::vector<bool> find_turns(const Code& code) {
  const int n = code.crossings, words = (n + 63) / 64;
  std::vector<std::vector<std::uint64_t>> interlaced(n, std::vector<std::uint64_t>(words));
  const auto tied = [&](int a, int b) { return interlaced[a][b / 64] >> (b % 64) & 1; };
  for (int c = 0; c < n; ++c) {
    const int from = std::min(2 * c, code.partner[2 * c]), to = std::max(2 * c, code.partner[2 * c]);
    for (int position = from + 1; position < to; ++position) {
      const int other = code.crossing(position);
      interlaced[c][other / 64] ^= std::uint64_t(1) << (other % 64);  // twice: not interlaced
    }
  }
  std::vector<bool> turns(n), found(n);
  for (int start = 0; start < n; ++start) {
    if (found[start]) continue;
    std::vector<int> waiting{start};
    found[start] = true;
    while (!waiting.empty()) {
      const int a = waiting.back();
      waiting.pop_back();
      for (int b = 0; b < n; ++b) {
        if (found[b] || !tied(a, b)) continue;
        int common = 0;
        for (int w = 0; w < words; ++w) common += __builtin_popcountll(interlaced[a][w] & interlaced[b][w]);
        turns[b] = common % 2 ? turns[a] : !turns[a];
        found[b] = true;
        waiting.push_back(b);
      }
    }
  }
  return turns;
}

/// A half-edge leaves a crossing: 2 i along edge i, 2 i + 1 back along the edge before position i.
struct PlaneMap {
  std::vector<int> clockwise;  ///< the next half-edge at the same crossing

  PlaneMap(const Code& code, const std::vector<bool>& turns) : clockwise(2 * code.length()) {
    for (int c = 0; c < code.crossings; ++c) {
      const int a = 2 * c, b = code.partner[a];
      const int left = turns[c] ? 2 * b : 2 * b + 1;  // the half-edge on the left of strand a
      clockwise[2 * a] = left ^ 1;
      clockwise[left ^ 1] = 2 * a + 1;
      clockwise[2 * a + 1] = left;
      clockwise[left] = 2 * a;
    }
  }
  /// The faces on the left of their half-edges.
  std::vector<std::vector<int>> faces(const Code& code) const {
    std::vector<std::vector<int>> faces;
    std::vector<bool> seen(clockwise.size());
    for (int start = 0; start < std::ssize(seen); ++start) {
      if (seen[start]) continue;
      faces.emplace_back();
      for (int half = start; !seen[half];) {
        seen[half] = true;
        faces.back().push_back(half);
        const int position = half / 2;
        const int twin = half % 2 ? 2 * ((position + code.length() - 1) % code.length()) : 2 * code.next(position) + 1;
        half = clockwise[twin];
      }
    }
    return faces;
  }
};

constexpr int kEdgeNodes = 2;  ///< circles along each edge between its crossings

/// The places of all crossings and edge nodes: node c is crossing c, behind them come those of the edges.
std::vector<Circle> lay_out(const Code& code, std::vector<std::vector<int>> faces) {
  // The face with the most sides is the outer one.
  std::swap(faces.front(),
            *std::max_element(faces.begin(), faces.end(), [](auto& a, auto& b) { return a.size() < b.size(); }));
  const int nodes = code.crossings + kEdgeNodes * code.length();
  CirclePacking packing(nodes);
  for (const std::vector<int>& face : faces) {
    std::vector<int> border;
    for (int half : face) {
      const int position = half / 2;
      const bool back = half % 2;
      const int edge = back ? (position + code.length() - 1) % code.length() : position;
      border.push_back(code.crossing(position));
      for (int i = 0; i < kEdgeNodes; ++i)
        border.push_back(code.crossings + kEdgeNodes * edge + (back ? kEdgeNodes - 1 - i : i));
    }
    // A ring of nodes within each face keeps apart what the face touches twice.
    packing.add_face(border, &face == &faces.front());
  }
  return packing.solve();
}

/// Points on a smooth closed curve through the given ones.
std::vector<Vector3> smooth(const std::vector<Vector3>& points, int steps) {
  const int n = int(points.size());
  std::vector<Vector3> curve;
  for (int i = 0; i < n; ++i) {
    const Vector3 &a = points[(i + n - 1) % n], &b = points[i], &c = points[(i + 1) % n], &d = points[(i + 2) % n];
    for (int k = 0; k < steps; ++k) {
      const double t = double(k) / steps;
      curve.push_back(b + t / 2 * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a))));
    }
  }
  return curve;
}

}  // namespace

std::vector<Vector3> knot_from_dt_code(const std::vector<int>& labels, int refinement) {
  const Code code = read_code(labels);
  if (code.crossings == 0) return {};
  const std::vector<std::vector<int>> faces = PlaneMap(code, find_turns(code)).faces(code);
  if (std::ssize(faces) != code.crossings + 2) return {};  // it doesn't lie in a plane

  const std::vector<Circle> circles = lay_out(code, faces);
  std::vector<Vector3> points;
  for (int position = 0; position < code.length(); ++position) {
    const Circle& crossing = circles[code.crossing(position)];
    points.push_back(crossing.centre + (code.over[position] ? 1 : -1) * crossing.radius * kAxisZ);
    for (int i = 0; i < kEdgeNodes; ++i) points.push_back(circles[code.crossings + kEdgeNodes * position + i].centre);
  }
  Vector3 low = points[0], high = low;
  for (const Vector3& p : points) low = vec_min(low, p), high = vec_max(high, p);
  const Vector3 middle = vec_midpoint(low, high), size = high - low;
  for (Vector3& p : points) p = (p - middle) * (20 / std::max(size.x, size.y));
  return smooth(points, std::max(refinement, 1));
}

}  // namespace vortikal
