#include "dynamics/measures/diagram.h"

#include <algorithm>
#include <cmath>

#include "core/link.h"
#include "core/numbers.h"

namespace vortikal {

namespace {

constexpr double kTiny = 1e-12;

/// A strand's way through a crossing.
struct Passage {
  int xing;
  int cylinder, other;  ///< start beads of this strand and of the one that it crosses
  double t;             ///< position along the cylinder, 0 to 1
  Vector3 point;
  bool over, tilted;
  int previous = -1, next = -1, mate = -1;  ///< passages; previous and next along the strand, mate at the crossing
  bool removed = false;
  bool moved = false;  ///< here from the cylinder before
};

struct Plane {
  const std::vector<Vector3>& points;

  /// Twice the area of the triangle of b's ends and the point, and how it grows when the picture is tilted.
  Vector3 side(int b, const Vector3& p) const { return vec_cross(points[link.next[b]] - points[b], p - points[b]); }
  const Vector3& start(int a) const { return points[a]; }
  const Vector3& end(int a) const { return points[link.next[a]]; }

  double position(int a, int b) const {
    const double from = side(b, start(a)).z, to = side(b, end(a)).z;
    return from == to ? 0 : clamp01(from / (from - to));
  }
  /// Crossings at one point of a cylinder lie in the order in which they are met in the tilted picture. How far they
  /// move along the cylinder a, first with x and then with y.
  std::array<double, 2> drift(const Passage& p) const {
    const Vector3 from = side(p.other, start(p.cylinder)), to = side(p.other, end(p.cylinder));
    if (from.z == to.z) return {0, 0};
    const Vector3 change = (from - p.t * (from - to)) / (from.z - to.z);
    return {-change.x, -change.y};
  }
};

/// Whether p comes before q, which stands before it though at the same place.
bool comes_before(const Plane& plane, const Passage& p, const Passage& q) {
  const auto a = plane.drift(p), b = plane.drift(q);
  for (int i = 0; i < 2; ++i)
    if (std::abs(a[i] - b[i]) > 1e-9 * (std::abs(a[i]) + std::abs(b[i]))) return a[i] < b[i];
  return false;
}

void sort_along_strands(const Plane& plane, std::vector<Passage>& passages) {
  std::sort(passages.begin(), passages.end(), [](const Passage& p, const Passage& q) {
    return p.cylinder != q.cylinder ? p.cylinder < q.cylinder : p.t != q.t ? p.t < q.t : p.xing > q.xing;
  });
  for (std::size_t i = 1; i < passages.size(); ++i) {
    for (std::size_t j = i; j > 0; --j) {
      Passage &before = passages[j - 1], &p = passages[j];
      if (before.cylinder != p.cylinder || p.t - before.t > kTiny || !comes_before(plane, p, before)) break;
      std::swap(before, p);
    }
  }
}

/// Takes loops and overlaps without area out of the diagram. Both steps are moves that keep the link as it is.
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

/// A crossing at the end of a cylinder belongs to the next one that has a length in the picture.
void give_to_owner(const Plane& plane, Passage& p) {
  if (p.t < kTiny) p.t = 0;
  if (p.t <= 1 - kTiny) return;
  p.t = 0;
  p.moved = true;
  auto flat = [&](int i) { return plane.start(i).x == plane.end(i).x && plane.start(i).y == plane.end(i).y; };
  const int first = p.cylinder;
  do p.cylinder = link.next[p.cylinder];
  while (flat(p.cylinder) && p.cylinder != first);
}

XingRecord make_record(const Plane& plane, const Passage& over, const Passage& under) {
  XingRecord xing;
  xing.over_cyl = over.cylinder, xing.t_over = over.t;
  xing.under_cyl = under.cylinder, xing.t_under = under.t;
  xing.x = over.point.x, xing.y = over.point.y;
  xing.z = (link.position[over.cylinder].z + link.position[under.cylinder].z) / 2;
  const Vector3 along = plane.end(over.cylinder) - plane.start(over.cylinder);
  xing.angle = std::atan2(along.y, along.x) + kPi / 4;
  return xing;
}

}  // namespace

std::span<const int> XingList::along(int cylinder) const {
  if (cylinder < 0 || cylinder + 1 >= int(first_passage.size())) return {};
  return std::span(passages).subspan(first_passage[cylinder], first_passage[cylinder + 1] - first_passage[cylinder]);
}

XingList build_diagram(const std::vector<Vector3>& points, const std::vector<CrossingPair>& pairs) {
  const Plane plane{points};
  std::vector<Passage> passages;
  std::vector<int> signs;
  passages.reserve(2 * pairs.size());
  bool tilted = false;
  for (const CrossingPair& pair : pairs) {
    const int id = int(signs.size());
    const double ta = plane.position(pair.a, pair.b), tb = plane.position(pair.b, pair.a);
    const Vector3 on_a = vec_lerp(plane.start(pair.a), plane.end(pair.a), ta);
    const Vector3 on_b = vec_lerp(plane.start(pair.b), plane.end(pair.b), tb);
    const bool a_over = on_a.z > on_b.z;
    const double turn = vec_cross(plane.end(pair.a) - plane.start(pair.a), plane.end(pair.b) - plane.start(pair.b)).z;
    signs.push_back((turn > 0) == a_over ? 1 : -1);
    passages.push_back({id, pair.a, pair.b, ta, on_a, a_over, pair.tilted});
    passages.push_back({id, pair.b, pair.a, tb, on_a, !a_over, pair.tilted});
    tilted |= pair.tilted;
  }
  sort_along_strands(plane, passages);
  if (tilted) {
    Reduction(plane, passages).run();
    std::erase_if(passages, [](const Passage& p) { return p.removed; });
    for (Passage& p : passages)
      if (p.tilted) give_to_owner(plane, p);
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

  XingList list;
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

}  // namespace vortikal
