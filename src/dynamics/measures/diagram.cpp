#include "dynamics/measures/diagram.h"

#include <algorithm>
#include <cmath>

#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "dynamics/measures/crossing_search.h"

namespace vortikal {

namespace {

constexpr const char* kStrandsMeet = "!The crossings make no plane diagram: strands lie on each other.";
constexpr double kTiny = 1e-12;
/// What a picture shows nearer than this, in steps of its grid, may be nothing but rounding.
constexpr double kBlur = 8;

using Wide = __int128;
template <class Number>
int sign_of(Number x) {
  return (x > 0) - (x < 0);
}

/// The sign of a sum of products of numbers below 2^80.
class ProductSum {
 public:
  void add(Wide a, Wide b) {
    high_ += a * (b >> kBits);
    low_ += a * (b & kMask);
  }
  int sign() const {
    const Wide high = high_ + (low_ >> kBits);
    return high != 0 ? sign_of(high) : (low_ & kMask) != 0;
  }

 private:
  static constexpr int kBits = 40;
  static constexpr Wide kMask = (Wide(1) << kBits) - 1;
  Wide high_ = 0, low_ = 0;
};

/// A number in the tilted picture: the second part counts e times, which is infinitely small, and the third f times,
/// which is smaller than any power of e.
using Tilted = std::array<Wide, 3>;

int sign_of(const Tilted& x) {
  for (Wide part : x)
    if (part != 0) return sign_of(part);
  return 0;
}

/// The distance of two strands, also where they cross at a tiny angle, as in a link that is almost a line.
double strand_distance(const Vector3& a0, const Vector3& a1, const Vector3& b0, const Vector3& b1) {
  const Vector3 u = a1 - a0, v = b1 - b0, gap = b0 - a0, normal = vec_cross(u, v);
  const double along_a = vec_dot(vec_cross(gap, v), normal), along_b = vec_dot(vec_cross(gap, u), normal),
               whole = vec_length2(normal);
  if (whole > 0 && along_a >= 0 && along_a <= whole && along_b >= 0 && along_b <= whole)
    return std::abs(vec_dot(gap, normal)) / std::sqrt(whole);
  return segment_distance(a0, a1, b0, b1);
}

/// The picture in whole steps of its grid, where nothing is rounded.
struct Plane {
  const std::vector<Vector3>& points;
  Vector3 scale;  ///< steps for each unit

  struct Steps {
    Wide x, y, z;
  };
  Steps steps(int from, int to) const {
    const Vector3 way = vec_mul(points[to] - points[from], scale);
    return {std::int64_t(way.x), std::int64_t(way.y), std::int64_t(way.z)};
  }
  /// Twice the area of the triangle of b's ends and the bead, which is positive on the left of b.
  Tilted side(int b, int bead) const {
    const Steps u = steps(b, link.next[b]), v = steps(b, bead);
    return {u.x * v.y - u.y * v.x, u.z * v.y - u.y * v.z, u.x * v.z - u.z * v.x};
  }
  /// Both sides of b on which the ends of a lie.
  struct Ends {
    Tilted from, to;
    Tilted fall() const { return {from[0] - to[0], from[1] - to[1], from[2] - to[2]}; }
    /// Where a crosses b, from 0 to 1, and whether that is exactly its end but for the tilt.
    std::pair<double, bool> crossing() const {
      for (int i = 0; i < 3; ++i)
        if (from[i] != to[i]) return {std::abs(double(from[i]) / double(from[i] - to[i])), to[i] == 0};
      return {0, false};
    }
  };
  Ends ends(int a, int b) const { return {side(b, a), side(b, link.next[a])}; }

  /// How the strands a and b wind about each other: the sign of their crossing from any direction, 0 when they meet.
  int handedness(int a, int b) const {
    const Steps u = steps(a, link.next[a]), v = steps(b, link.next[b]), gap = steps(b, a);
    return sign_of(gap.x * (u.y * v.z - u.z * v.y) + gap.y * (u.z * v.x - u.x * v.z) + gap.z * (u.x * v.y - u.y * v.x));
  }
  /// Whether the cylinder a crosses b (1) or c (-1) first.
  int order_along(int a, int b, int c) const {
    const Ends p = ends(a, b), q = ends(a, c);
    constexpr int kPowers[][2] = {{0, 0}, {0, 1}, {1, 1}, {0, 2}, {1, 2}, {2, 2}};  // of e and f, falling
    for (const auto& [i, j] : kPowers) {
      ProductSum sum;
      sum.add(p.from[i], q.to[j]), sum.add(-q.from[i], p.to[j]);
      if (i != j) sum.add(p.from[j], q.to[i]), sum.add(-q.from[j], p.to[i]);
      if (const int sign = sum.sign()) return sign * sign_of(p.fall()) * sign_of(q.fall());
    }
    return 0;
  }

  double distance(int a, int b) const {
    const auto at = [this](int bead) { return vec_mul(points[bead], scale); };
    return strand_distance(at(a), at(link.next[a]), at(b), at(link.next[b]));
  }

  const Vector3& start(int a) const { return points[a]; }
  const Vector3& end(int a) const { return points[link.next[a]]; }
  bool flat(int a) const { return start(a).x == end(a).x && start(a).y == end(a).y; }
};

/// A strand's way through a crossing.
struct Passage {
  int xing;
  int cylinder, other;  ///< start beads of this strand and of the one that it crosses
  double t;             ///< position along the cylinder, 0 to 1
  bool at_end;          ///< exactly, but for the tilt
  Vector3 point;
  bool over, tilted;
  int previous = -1, next = -1, mate = -1;  ///< passages; previous and next along the strand, mate at the crossing
  bool removed = false;
  bool moved = false;  ///< here from the cylinder before
};

void sort_along_strands(const Plane& plane, std::vector<Passage>& passages) {
  std::sort(passages.begin(), passages.end(), [&](const Passage& p, const Passage& q) {
    if (p.cylinder != q.cylinder) return p.cylinder < q.cylinder;
    if (std::abs(p.t - q.t) > kTiny) return p.t < q.t;
    const int order = p.xing == q.xing ? 0 : plane.order_along(p.cylinder, p.other, q.other);
    return order != 0 ? order > 0 : p.xing > q.xing;
  });
}

/// Takes loops and overlaps without area out of the diagram. Both steps keep the link, whatever their area: that only
/// tells which crossings nobody sees.
class Reduction {
 public:
  Reduction(const Plane& plane, std::vector<Passage>& passages) : plane_(plane), passages_(passages) {}

  void run() {
    connect();
    for (bool changed = true; changed;) {
      changed = false;
      for (int p = 0; p < int(passages_.size()); ++p)
        while (!passages_[p].removed && passages_[p].tilted && reduce_at(p)) changed = true;
    }
  }

 private:
  void connect() {
    const int count = int(passages_.size());
    std::vector<int> seen(count / 2, -1);
    for (int p = 0, first = 0; p < count; ++p) {
      Passage& passage = passages_[p];
      int& other = seen[passage.xing];
      if (other >= 0) passage.mate = other, passages_[other].mate = p;
      other = p;
      const ComponentRecord& c = link.component[component_of_bead(passage.cylinder)];
      const bool last = p + 1 == count || passages_[p + 1].cylinder > c.last;
      if (!last || c.closed) join(p, last ? first : p + 1);
      if (last) first = p + 1;
    }
  }
  void join(int p, int q) {
    if (p >= 0) passages_[p].next = q;
    if (q >= 0) passages_[q].previous = p;
  }
  void remove(int p) {
    for (int i : {p, passages_[p].mate}) {
      const int before = passages_[i].previous, after = passages_[i].next;
      passages_[i].removed = true;
      join(before == i ? -1 : before, after == i ? -1 : after);
    }
  }

  bool reduce_at(int p) {
    const int q = passages_[p].next;
    if (q < 0 || q == p || !passages_[q].tilted) return false;
    if (passages_[p].mate == q) {  // a loop
      if (!is_flat(p, q)) return false;
      remove(p);
      return true;
    }
    const int r = passages_[p].mate, s = passages_[q].mate;  // one strand lies over the other twice
    if (passages_[p].over != passages_[q].over) return false;
    if (!(passages_[r].next == s && is_flat(p, q, r, s)) && !(passages_[s].next == r && is_flat(p, q, s, r)))
      return false;
    remove(p);
    remove(q);
    return true;
  }

  /// Adds up the area between the strand from passage p to q and the origin point.
  void follow(int p, int q, const Vector3& origin, double& area, double& length) const {
    Vector3 at = passages_[p].point;
    auto go = [&](const Vector3& to) {
      area += (at.x - origin.x) * (to.y - origin.y) - (at.y - origin.y) * (to.x - origin.x);
      length += std::abs(to.x - at.x) + std::abs(to.y - at.y);
      at = to;
    };
    int bead = passages_[p].cylinder;
    const int last = passages_[q].cylinder;
    if (bead != last || q < p) do
        go(plane_.points[bead = link.next[bead]]);
      while (bead != last);
    go(passages_[q].point);
  }
  bool is_flat(int p, int q) const {
    double area = 0, length = 0;
    follow(p, q, passages_[p].point, area, length);
    return std::abs(area) <= kTiny * length * length;
  }
  bool is_flat(int p, int q, int r, int s) const {
    double area = 0, other_area = 0, length = 0;
    follow(p, q, passages_[p].point, area, length);
    follow(r, s, passages_[p].point, other_area, length);
    const bool same_way = passages_[r].mate == p;
    return std::abs(same_way ? area - other_area : area + other_area) <= kTiny * length * length;
  }

  const Plane& plane_;
  std::vector<Passage>& passages_;
};

/// A crossing at the end of a cylinder belongs to the next one.
void give_to_owner(Passage& p) {
  const int next = link.next[p.cylinder];
  if (!p.at_end) return;
  if (next < p.cylinder && !link.component[component_of_bead(next)].closed) return;
  p.cylinder = next;
  p.t = 0;
  p.moved = true;
}

XingRecord make_record(const Plane& plane, const Passage& over, const Passage& under) {
  XingRecord xing;
  xing.over_cyl = over.cylinder, xing.t_over = over.t;
  xing.under_cyl = under.cylinder, xing.t_under = under.t;
  xing.x = over.point.x, xing.y = over.point.y;
  xing.z = (link.position[over.cylinder].z + link.position[under.cylinder].z) / 2;
  const int seen = plane.flat(over.cylinder) ? under.other : over.cylinder;
  const Vector3 along = plane.end(seen) - plane.start(seen);
  xing.angle = std::atan2(along.y, along.x) + kPi / 4;
  return xing;
}

/// Where a strand goes back the way it came, its two cylinders meet others in no defined order. Such a spike has no
/// area, so the link stays the same when it is drawn in. The points go where their places in space go.
void draw_in_spikes(std::vector<Vector3>& space, std::vector<Vector3>& points, const ComponentRecord& c) {
  const int count = c.beads();
  const auto bead = [&](int step) { return c.first + (step < count ? step : step - count); };
  const auto at = [&](int step) -> const Vector3& { return space[bead(step)]; };
  const auto move = [&](int from, int to) {
    space[bead(from)] = Vector3(at(to));
    points[bead(from)] = Vector3(points[bead(to)]);
  };
  std::vector<int> way;  // the steps that are left
  for (int step = 0; step < (c.closed ? 2 : 1) * count; ++step) {
    while (way.size() > 1) {
      const int base = way[way.size() - 2];
      const Vector3 out = at(way.back()) - at(base), back = at(step) - at(way.back());
      const double along = vec_dot(out, back);
      if (along >= 0 || vec_length2(vec_cross(out, back)) > 1e-20 * along * along) break;
      if (vec_dist2(at(step), at(base)) < 1e-20 * vec_length2(out)) move(step, base);
      const int tip = vec_length2(back) < vec_length2(out) ? step : base;
      for (int later = base + 1; later < step; ++later) move(later, tip);
      way.pop_back();
    }
    if (way.empty() || at(step) != at(way.back())) way.push_back(step);
  }
}

/// Whether only beads at one place lie between two cylinders, so that they are neighbours. Two edges that are too short
/// to count may lie there too: it takes more of them to tie a knot.
bool are_neighbours(const std::vector<Vector3>& points, int a, int b, double distance = 0) {
  const auto leads = [&](int from, int to) {
    if (to < from && !link.component[component_of_bead(from)].closed) return false;
    const int end = link.next[from];
    int edges = 0;
    for (int bead = end; bead != from && vec_dist2(points[bead], points[end]) <= distance * distance;
         bead = link.next[bead]) {
      if (bead == to) return true;
      edges += points[bead] != points[link.next[bead]];
      if (edges > 2) return false;
    }
    return false;
  };
  return leads(a, b) || leads(b, a);
}

/// Strands that are nearer meet: a picture on the grid can't tell which one is above.
double least_distance(const std::vector<Vector3>& space) {
  Vector3 low = space[0], high = low;
  for (const Vector3& p : space) low = vec_min(low, p), high = vec_max(high, p);
  const double size = vec_length(high - low);
  return size == 0 ? 0 : std::max(1e-9 * size, 1e-14 * std::max(vec_length(low), vec_length(high)));
}

/// The first component that is no larger than a few such distances, though its beads lie at different places; or -1.
int find_speck(const std::vector<Vector3>& points, double too_near) {
  for (int k = 0; k < link.component_count; ++k) {
    const int first = link.component[k].first;
    bool small = true, point = true;
    for (int i = first; i <= link.component[k].last; ++i) {
      small &= vec_dist(points[i], points[first]) <= 4 * too_near;
      point &= link.position[i] == link.position[first];
    }
    if (small && !point) return k;
  }
  return -1;
}

/// Whether closed strands touch: in space, or in a picture of it as deep as wide. Where one of them turns back there, a
/// diagram may show no crossing.
bool closed_strands_touch(const std::vector<Vector3>& points, double too_near, bool between_components) {
  std::vector<Vector3> space(link.position.begin(), link.position.begin() + link.bead_count), drawn_in = points;
  for (int k = 0; k < link.component_count; ++k) draw_in_spikes(space, drawn_in, link.component[k]);
  if (find_speck(drawn_in, too_near) >= 0) return true;  // all of a component lies on one line
  struct Box {
    Vector3 low, high;
    int cylinder, component;
  };
  std::vector<Box> boxes;
  Vector3 low = points[0], high = low;
  const Vector3 margin{too_near, too_near, too_near};
  for_each_cylinder([&](int i, int component) {
    const Vector3 &a = points[i], &b = points[link.next[i]];
    if (a == b || !link.component[component].closed) return;
    boxes.push_back({vec_min(a, b), vec_max(a, b) + margin, i, component});
    low = vec_min(low, a), high = vec_max(high, a);
  });
  const Vector3 size = high - low;
  const int axis = size.x >= std::max(size.y, size.z) ? 0 : size.y >= size.z ? 1 : 2;  // few overlap along the longest
  std::ranges::sort(boxes, {}, [axis](const Box& box) { return box.low[axis]; });
  for (auto a = boxes.begin(); a != boxes.end(); ++a)
    for (auto b = a + 1; b != boxes.end() && b->low[axis] <= a->high[axis]; ++b) {
      const int i = a->cylinder, j = b->cylinder;
      if (between_components && a->component == b->component) continue;
      if (a->low.x > b->high.x || b->low.x > a->high.x || a->low.y > b->high.y || b->low.y > a->high.y ||
          a->low.z > b->high.z || b->low.z > a->high.z || link.next[i] == j || link.next[j] == i)
        continue;
      // The legs of a spike lie on each other, but are neighbours once it is drawn in.
      if (strand_distance(points[i], points[link.next[i]], points[j], points[link.next[j]]) <= too_near &&
          !are_neighbours(points, i, j, too_near) && !are_neighbours(drawn_in, i, j, too_near))
        return true;
    }
  return false;
}

/// In a link that is larger or smaller than areas can be, nothing tells its strands apart.
bool measurable(double too_near) {
  return too_near > 1e-150 && too_near < 1e140;
}

/// Whether two strands wind about each other in space the other way than a picture shows.
bool contradicts_space(const std::vector<Vector3>& space, int a, int b, int handedness) {
  const Vector3 u = space[link.next[a]] - space[a], v = space[link.next[b]] - space[b], gap = space[a] - space[b];
  const double volume = handedness * vec_dot(gap, vec_cross(u, v));
  // The places are rounded, and so each of the three edges by as much, however short it is.
  const double g = vec_length(gap), l = vec_length(u), m = vec_length(v),
               largest = std::max({vec_length(space[a]), vec_length(space[b]), l, m});
  return volume < -1e-14 * largest * (g * l + l * m + m * g);
}

/// For each piece that hangs together by crossings: faces = crossings + 2, or one less for every open strand.
bool obeys_euler(const XingList& list) {
  struct Way {
    int next, previous;  ///< along the strand, -1 at an open end
    int mate;            ///< of the other strand
    bool to_left;        ///< where the other strand leads
  };
  std::vector<Way> ways(list.passages.size());
  std::vector<int> mate(list.count(), -1), piece(link.component_count);
  int pieces = 0, open = 0;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    const int first = list.first_passage[c.first], last = list.first_passage[c.last + 1] - 1;
    const int behind_last = c.closed ? first : -1, before_first = c.closed ? last : -1;
    piece[k] = k;
    pieces += first <= last;
    open += first <= last && !c.closed;
    for (int bead = c.first; bead <= c.last; ++bead)
      for (int p = list.first_passage[bead]; p < list.first_passage[bead + 1]; ++p) {
        const XingRecord& xing = list.xings[list.passages[p]];
        ways[p] = {p == last ? behind_last : p + 1, p == first ? before_first : p - 1, mate[xing.id],
                   (xing.sign > 0) == (xing.over_cyl == bead)};
        if (mate[xing.id] >= 0) ways[mate[xing.id]].mate = p;
        mate[xing.id] = p;
      }
  }

  const auto piece_of = [&](int bead) {
    int k = component_of_bead(bead);
    while (piece[k] != k) k = piece[k] = piece[piece[k]];
    return k;
  };
  for (const XingRecord& xing : list.xings) {
    const int a = piece_of(xing.over_cyl), b = piece_of(xing.under_cyl);
    pieces -= a != b;
    piece[a] = b;
  }

  // A face is walked along its left side. Passage p is left forwards in step 2 p and backwards in step 2 p + 1.
  int faces = 0;
  std::vector<bool> seen(2 * ways.size());
  for (int start = 0; start < std::ssize(seen); ++start) {
    faces += !seen[start];
    for (int step = start; !seen[step];) {
      seen[step] = true;
      bool forwards = step % 2 == 0;
      int p = forwards ? ways[step / 2].next : ways[step / 2].previous;
      if (p < 0) p = step / 2, forwards = !forwards;  // round the open end
      step = 2 * ways[p].mate + (ways[p].to_left != forwards);
    }
  }
  return faces == list.count() + 2 * pieces - open;
}

}  // namespace

std::span<const int> XingList::along(int cylinder) const {
  if (cylinder < 0 || cylinder + 1 >= int(first_passage.size())) return {};
  return std::span(passages).subspan(first_passage[cylinder], first_passage[cylinder + 1] - first_passage[cylinder]);
}

XingList find_diagram(std::vector<Vector3> points, bool between_components) {
  XingList list;
  points.resize(link.bead_count);
  if (points.empty()) return list;
  std::vector<Vector3> space(link.position.begin(), link.position.begin() + link.bead_count);
  const double too_near = least_distance(space);
  list.strands_meet = !measurable(too_near) ||
                      !std::ranges::all_of(points, [](const Vector3& p) { return std::isfinite(p.x + p.y + p.z); });
  if (list.strands_meet) return list;
  for (int k = 0; k < link.component_count; ++k) draw_in_spikes(space, points, link.component[k]);
  const Vector3 step = snap_to_grid(points);
  const Plane plane{points, {1 / step.x, 1 / step.y, 1 / step.z}};
  thread_local CrossingSearch search;
  std::vector<Passage> passages;
  std::vector<int> signs;
  bool tilted = false;
  for (const auto& [a, b, by_tilt] : search.find(points, between_components)) {
    if (by_tilt && are_neighbours(points, a, b)) continue;
    const int a1 = link.next[a], b1 = link.next[b], id = int(signs.size());
    const bool meet =
        strand_distance(space[a], space[a1], space[b], space[b1]) <= too_near || plane.distance(a, b) <= kBlur;
    list.strands_meet |= meet && !are_neighbours(space, a, b, too_near);
    const Plane::Ends ends_of_a = plane.ends(a, b), ends_of_b = plane.ends(b, a);
    const int turn = sign_of(ends_of_a.fall()), sign = plane.handedness(a, b);
    if (turn == 0) continue;  // on one line in space
    list.strands_meet |= contradicts_space(space, a, b, sign);
    const bool a_over = turn == sign;
    const auto [ta, a_at_end] = ends_of_a.crossing();
    const auto [tb, b_at_end] = ends_of_b.crossing();
    const Vector3 point = vec_lerp(points[a], points[a1], ta);
    signs.push_back(a_over ? turn : -turn);
    passages.push_back({id, a, b, ta, a_at_end, point, a_over, by_tilt});
    passages.push_back({id, b, a, tb, b_at_end, point, !a_over, by_tilt});
    tilted |= by_tilt;
  }
  sort_along_strands(plane, passages);
  if (tilted) {
    Reduction(plane, passages).run();
    std::erase_if(passages, [](const Passage& p) { return p.removed; });
    for (Passage& p : passages) give_to_owner(p);
    std::stable_sort(passages.begin(), passages.end(), [](const Passage& p, const Passage& q) {
      return p.cylinder != q.cylinder ? p.cylinder < q.cylinder : p.moved > q.moved;
    });
  }

  // Crossings are numbered by their lower cylinder and then by the other one.
  std::vector<std::array<const Passage*, 2>> sides(signs.size());
  for (const Passage& p : passages) sides[p.xing][p.over] = &p;
  std::vector<int> order;
  for (int i = 0; i < int(sides.size()); ++i)
    if (sides[i][0]) order.push_back(i);
  auto cylinders = [&](int i) { return std::minmax(sides[i][0]->cylinder, sides[i][1]->cylinder); };
  if (tilted) std::stable_sort(order.begin(), order.end(), [&](int i, int j) { return cylinders(i) < cylinders(j); });

  std::vector<int> id(signs.size());
  for (int i : order) {
    XingRecord xing = make_record(plane, *sides[i][1], *sides[i][0]);
    xing.id = id[i] = list.count();
    xing.sign = signs[i];
    list.writhe += xing.sign;
    list.xings.push_back(xing);
  }
  list.first_passage.assign(link.bead_count + 1, 0);
  for (const Passage& p : passages) {
    list.passages.push_back(id[p.xing]);
    ++list.first_passage[p.cylinder + 1];
  }
  for (int i = 0; i < link.bead_count; ++i) list.first_passage[i + 1] += list.first_passage[i];
  return list;
}

bool check_strands(bool between_components) {
  if (link.bead_count == 0) return true;
  const std::vector<Vector3> space(link.position.begin(), link.position.begin() + link.bead_count);
  const double too_near = least_distance(space);
  const int speck = measurable(too_near) ? find_speck(space, too_near) : -1;
  if (speck >= 0)
    return report_failure(
        text_printf("!component #%d is too small to be told from a point; `keep %d; centre' helps", speck, speck));
  if (!measurable(too_near) || closed_strands_touch(space, too_near, between_components))
    return report_failure(kStrandsMeet);
  return true;
}

bool check_diagram(const XingList& list, bool between_components) {
  if (!check_strands(between_components)) return false;
  if (!list.strands_meet && (between_components || obeys_euler(list))) return true;
  return report_failure(kStrandsMeet);
}

bool picture_tells_strands_apart(std::vector<Vector3> points, bool between_components) {
  if (points.empty()) return true;
  const Vector3 step = snap_to_grid(points);
  for (Vector3& p : points) p = vec_mul(p, {1 / step.x, 1 / step.y, 1 / step.z});
  return find_speck(points, kBlur) < 0 && !closed_strands_touch(points, kBlur, between_components);
}

}  // namespace vortikal
