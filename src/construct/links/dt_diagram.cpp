#include "construct/links/dt_diagram.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "construct/links/circle_packing.h"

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
    code.over[labels[i] > 0 ? second : first] = true;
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
  std::vector<bool> turns(n, true), found(n);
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

/// A face as the nodes around it, and the pieces of the strand between them. Node c is crossing c, behind them come
/// those of the edges. Piece i begins at the strand's node number i.
struct Border {
  std::vector<int> nodes, pieces;
};

/// The outer one comes first: the face with the most sides.
std::vector<Border> borders_of(const Code& code, std::vector<std::vector<int>> faces) {
  std::swap(faces.front(), *std::ranges::max_element(faces, {}, std::ranges::size));
  std::vector<Border> borders;
  for (const std::vector<int>& face : faces) {
    Border& border = borders.emplace_back();
    for (int half : face) {
      const int position = half / 2;
      const bool back = half % 2;
      const int edge = back ? (position + code.length() - 1) % code.length() : position;
      border.nodes.push_back(code.crossing(position));
      for (int i = 0; i < kEdgeNodes; ++i)
        border.nodes.push_back(code.crossings + kEdgeNodes * edge + (back ? kEdgeNodes - 1 - i : i));
      for (int i = 0; i <= kEdgeNodes; ++i) border.pieces.push_back((kEdgeNodes + 1) * edge + i);
    }
  }
  return borders;
}

/// The places of all nodes.
std::vector<Vector3> lay_out(const Code& code, const std::vector<Border>& borders) {
  CirclePacking packing(code.crossings + kEdgeNodes * code.length());
  // A ring of nodes within each face keeps apart what the face touches twice.
  for (const Border& border : borders) packing.add_face(border.nodes, &border == &borders.front());
  std::vector<Vector3> places;
  for (const Circle& circle : packing.solve()) places.push_back(circle.centre);
  return places;
}

/// For each piece of the strand the other nodes within reach that lie on one of its two faces. No node can come to it
/// from elsewhere.
std::vector<std::vector<int>> nodes_near_pieces(const std::vector<Vector3>& places, const std::vector<int>& strand,
                                                const std::vector<Border>& borders, double reach) {
  std::vector<std::vector<int>> near(strand.size());
  const auto x_of = [&](int node) { return places[node].x; };
  std::vector<int> nodes;
  for (const Border& border : borders) {
    nodes = border.nodes;
    std::ranges::sort(nodes, {}, x_of);
    for (int piece : border.pieces) {
      const int a = strand[piece], b = strand[(piece + 1) % strand.size()];
      const Vector3 middle = vec_midpoint(places[a], places[b]);
      const double far = reach + vec_dist(places[a], middle);
      for (auto node = std::ranges::lower_bound(nodes, middle.x - far, {}, x_of);
           node != nodes.end() && x_of(*node) <= middle.x + far; ++node)
        if (*node != a && *node != b && vec_dist2(places[*node], middle) <= far * far) near[piece].push_back(*node);
    }
  }
  for (std::vector<int>& list : near) {
    std::ranges::sort(list);
    list.erase(std::unique(list.begin(), list.end()), list.end());
  }
  return near;
}

/// Evens the drawing out: the strand pulls itself together, wants to be straight and keeps off from itself. Its nodes
/// are then about 1 apart. A node goes at most a third of its way to the next strand, and that one as far towards it,
/// so that nothing crosses anew.
void spread_out(std::vector<Vector3>& places, const std::vector<int>& strand, const std::vector<Border>& borders) {
  constexpr int kRounds = 1000, kRoundsOfOneSearch = 20;
  constexpr double kStiffness = 2, kPush = 0.2, kReach = 6, kLongestStep = 0.1;
  static_assert(2 * kLongestStep * kRoundsOfOneSearch < kReach, "a node could reach a piece unseen");
  const int length = int(strand.size()), nodes = int(places.size());
  double total = 0;
  for (int i = 0; i < length; ++i) total += vec_dist(places[strand[i]], places[strand[(i + 1) % length]]);
  for (Vector3& p : places) p *= length / total;
  std::vector<Vector3> force(nodes);
  std::vector<double> room(nodes);
  std::vector<std::vector<int>> near_nodes;
  for (int round = 0; round < kRounds; ++round) {
    if (round % kRoundsOfOneSearch == 0) near_nodes = nodes_near_pieces(places, strand, borders, kReach);
    const double step = kLongestStep * (1 - double(round) / kRounds);
    force.assign(nodes, kOrigin);
    room.assign(nodes, step);
    for (int i = 0; i < length; ++i) {
      const int before = strand[(i + length - 1) % length], a = strand[i], b = strand[(i + 1) % length];
      const Vector3 from = places[a], edge = places[b] - from;
      const double length2 = vec_length2(edge), size = std::sqrt(length2);
      const Vector3 pull = size * edge, bend = kStiffness * (places[before] + places[b] - 2 * from);
      force[before] -= bend;
      force[a] += pull + 2 * bend;
      force[b] -= pull + bend;
      for (int node : near_nodes[i]) {
        const Vector3 way = places[node] - from;
        const double t = std::clamp(vec_dot(way, edge) / length2, 0.0, 1.0);
        const Vector3 gap = way - t * edge;
        const double gap2 = vec_length2(gap), third = std::sqrt(gap2) / 3;
        const Vector3 push = kPush / (gap2 * gap2) * gap;
        force[node] += push;
        force[a] -= (1 - t) * push;
        force[b] -= t * push;
        for (int near : {node, a, b}) room[near] = std::min(room[near], third);
      }
    }
    for (int node = 0; node < nodes; ++node) {
      const double size = vec_length(force[node]);
      if (size > 0) places[node] += std::min(step, room[node] / size) * force[node];
    }
  }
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

  std::vector<int> strand;
  for (int position = 0; position < code.length(); ++position) {
    strand.push_back(code.crossing(position));
    for (int i = 0; i < kEdgeNodes; ++i) strand.push_back(code.crossings + kEdgeNodes * position + i);
  }
  const std::vector<Border> borders = borders_of(code, faces);
  std::vector<Vector3> places = lay_out(code, borders);
  spread_out(places, strand, borders);
  Vector3 low = places[0], high = low;
  for (const Vector3& p : places) low = vec_min(low, p), high = vec_max(high, p);
  const Vector3 middle = vec_midpoint(low, high), size = high - low;
  const double scale = std::max(20 / std::max(size.x, size.y), 1.0), height = std::min(scale / 2, 1.0);
  std::vector<Vector3> points;
  for (int node : strand) points.push_back(scale * (places[node] - middle));
  for (int position = 0; position < code.length(); ++position)
    points[(kEdgeNodes + 1) * position].z = code.over[position] ? height : -height;
  return smooth(points, std::max(refinement, 1));
}

}  // namespace vortikal
