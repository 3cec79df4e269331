#include "dynamics/measures/crossing_search.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>

#include "core/link.h"
#include "core/program.h"

namespace vortikal {

namespace {

int sign_of(double x) {
  return (x > 0) - (x < 0);
}

/// The sign of a sum without any rounding: the partial sums are kept as numbers that don't overlap.
int sign_of_sum(const std::array<double, 12>& terms) {
  std::array<double, 12> parts;
  int count = 0;
  for (double carry : terms) {
    int kept = 0;
    for (int i = 0; i < count; ++i) {
      const double sum = carry + parts[i], virtual_part = sum - carry;
      const double rest = (carry - (sum - virtual_part)) + (parts[i] - virtual_part);
      if (rest != 0) parts[kept++] = rest;
      carry = sum;
    }
    if (carry != 0) parts[kept++] = carry;
    count = kept;
  }
  return count > 0 ? sign_of(parts[count - 1]) : 0;
}

/// Twice the area of the triangle p, q, r, and whether rounding can't have changed its sign.
struct Turn {
  double area;
  bool sure;
};
inline Turn turn(double px, double py, double qx, double qy, double rx, double ry) {
  const double left = (px - rx) * (qy - ry), right = (py - ry) * (qx - rx);
  constexpr double kRounding = 3.3306690738754716e-16;
  return {left - right, std::abs(left - right) > kRounding * (std::abs(left) + std::abs(right))};
}
inline Turn turn(const Vector3& p, const Vector3& q, const Vector3& r) {
  return turn(p.x, p.y, q.x, q.y, r.x, r.y);
}

int exact_turn(double px, double py, double qx, double qy, double rx, double ry) {
  if (const Turn t = turn(px, py, qx, qy, rx, ry); t.sure) return sign_of(t.area);
  std::array<double, 12> terms;
  int n = 0;
  auto add = [&](double a, double b) {
    terms[n++] = a * b;
    terms[n] = std::fma(a, b, -terms[n - 1]);
    ++n;
  };
  add(px, qy), add(-py, qx), add(qx, ry), add(-qy, rx), add(rx, py), add(-ry, px);
  return sign_of_sum(terms);
}
int exact_turn(const Vector3& p, const Vector3& q, const Vector3& r) {
  return exact_turn(p.x, p.y, q.x, q.y, r.x, r.y);
}

/// The sign for beads i, j, k in the tilted picture: x has grown by e z and y by a still much smaller part of z. Three
/// points on one line in space are told apart by bead numbers, as if each bead had moved a little, the lower the more.
/// Never 0 for different beads.
int tilted_turn(const std::vector<Vector3>& points, int i, int j, int k) {
  int flip = 1;
  if (i > j) std::swap(i, j), flip = -flip;
  if (j > k) std::swap(j, k), flip = -flip;
  if (i > j) std::swap(i, j), flip = -flip;
  const Vector3 &p = points[i], &q = points[j], &r = points[k];
  if (const int s = exact_turn(p, q, r)) return flip * s;
  if (const int s = exact_turn(p.z, p.y, q.z, q.y, r.z, r.y)) return flip * s;
  if (const int s = exact_turn(p.x, p.z, q.x, q.z, r.x, r.z)) return flip * s;
  auto order = [](double a, double b, double depth_a, double depth_b) {
    return a != b ? sign_of(a - b) : sign_of(depth_a - depth_b);
  };
  if (const int s = order(q.y, r.y, q.z, r.z)) return flip * s;
  if (const int s = order(r.x, q.x, r.z, q.z)) return flip * s;
  if (const int s = order(r.y, p.y, r.z, p.z)) return flip * s;
  if (const int s = order(p.x, r.x, p.z, r.z)) return flip * s;
  return flip;
}

/// Whether the ends of the cylinder a lie on different sides of the cylinder b. An open component that starts exactly
/// on the other strand crosses it, one that ends there does not: a cylinder owns its start point.
bool on_both_sides(const std::vector<Vector3>& points, int a, int b, bool& tilted) {
  const int a1 = link.next[a], b1 = link.next[b];
  const int start = exact_turn(points[b], points[b1], points[a]), end = exact_turn(points[b], points[b1], points[a1]);
  if (start != 0 && end != 0) return start != end;
  tilted = true;
  const ComponentRecord& c = link.component[component_of_bead(a)];
  if (!c.closed && start == 0 && end != 0 && a == c.first) return true;
  if (!c.closed && end == 0 && start != 0 && a1 == c.last) return false;
  return tilted_turn(points, b, b1, a) != tilted_turn(points, b, b1, a1);
}

}  // namespace

Vector3 snap_to_grid(std::vector<Vector3>& points) {
  if (link.bead_count == 0) return {1, 1, 1};
  Vector3 low = points[0], high = low;
  for (int i = 1; i < link.bead_count; ++i) {
    const Vector3& p = points[i];
    low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
  }
  // A power of 2, and no smaller than the numbers themselves are exact.
  const auto step_for = [](double width, double farthest) {
    const double size = std::max({width / 2, std::ldexp(farthest, -18), 1e-290});
    return std::isfinite(size) ? std::ldexp(1, std::ilogb(size) - 32) : 1;  // beads may lie out of all bounds
  };
  const double across = step_for(std::max(high.x - low.x, high.y - low.y), std::max({high.x, -low.x, high.y, -low.y}));
  const double deep = step_for(high.z - low.z, std::max(high.z, -low.z));
  // Adding and taking away such a number rounds to whole steps.
  const double x = 0x1.8p52 * across, z = 0x1.8p52 * deep;
  for (int i = 0; i < link.bead_count; ++i) {
    Vector3& p = points[i];
    p = {(p.x + x) - x, (p.y + x) - x, (p.z + z) - z};
  }
  return {across, across, deep};
}

Meeting cylinders_meet(const std::vector<Vector3>& points, int a, int b) {
  const Vector3 &a0 = points[a], &a1 = points[link.next[a]], &b0 = points[b], &b1 = points[link.next[b]];
  const Turn s = turn(b0, b1, a0), t = turn(b0, b1, a1);
  if (s.sure && t.sure && (s.area > 0) == (t.area > 0)) return Meeting::None;
  const Turn u = turn(a0, a1, b0), v = turn(a0, a1, b1);
  if (u.sure && v.sure && (u.area > 0) == (v.area > 0)) return Meeting::None;
  if (s.sure && t.sure && u.sure && v.sure) return Meeting::Cross;
  bool tilted = false;
  if (!on_both_sides(points, a, b, tilted) || !on_both_sides(points, b, a, tilted)) return Meeting::None;
  return tilted ? Meeting::CrossWhenTilted : Meeting::Cross;
}

void CrossingSearch::collect_boxes(const std::vector<Vector3>& points) {
  boxes_.clear();
  for_each_cylinder([&](int i, int component) {
    const int end = link.next[i];
    const Vector3 &a = points[i], &b = points[end];
    if (end == i || !std::isfinite(a.x + a.y + b.x + b.y)) return;
    boxes_.push_back(
        {std::min(a.x, b.x), std::max(a.x, b.x), std::min(a.y, b.y), std::max(a.y, b.y), i, end, component});
  });
}

/// Cells are about as large as the boxes, and there are not many more cells than boxes.
void CrossingSearch::choose_grid() {
  const double n = double(boxes_.size());
  double left = boxes_[0].left, right = left, bottom = boxes_[0].bottom, top = bottom, sides = 0;
  for (const Box& box : boxes_) {
    left = std::min(left, box.left), right = std::max(right, box.right);
    bottom = std::min(bottom, box.bottom), top = std::max(top, box.top);
    sides += (box.right - box.left) + (box.top - box.bottom);
  }
  const double width = right - left, height = top - bottom;
  double size = std::max({sides / (2 * n), std::sqrt(width / n * height), std::max(width, height) / n});
  if (!(size > 0) || !std::isfinite(size)) size = 1;
  grid_ = {left, bottom, 1 / size, int(std::min(width / size, n)) + 1, int(std::min(height / size, n)) + 1};
}

void CrossingSearch::fill_cells() {
  auto for_each_cell = [this](const Box& box, auto visit) {
    const int first = grid_.column(box.left), last = grid_.column(box.right);
    for (int row = grid_.row(box.bottom), top = grid_.row(box.top); row <= top; ++row)
      for (int column = first; column <= last; ++column) visit(row * grid_.columns + column);
  };
  for (;;) {  // a few very long cylinders among short ones would lie in very many cells
    double places = 0;
    for (const Box& box : boxes_)
      places += double(grid_.column(box.right) - grid_.column(box.left) + 1) *
                (grid_.row(box.top) - grid_.row(box.bottom) + 1);
    if (places <= 16 * double(boxes_.size())) break;
    grid_.scale /= 2;
    grid_.columns = grid_.columns / 2 + 1;
    grid_.rows = grid_.rows / 2 + 1;
  }
  cell_start_.assign(std::size_t(grid_.columns) * grid_.rows + 1, 0);
  for (const Box& box : boxes_) for_each_cell(box, [this](int cell) { ++cell_start_[cell]; });
  int sum = 0;
  for (int& start : cell_start_) start = sum += start;
  entries_.resize(sum);
  for (int i = int(boxes_.size()); i-- > 0;)
    for_each_cell(boxes_[i], [this, i](int cell) { entries_[--cell_start_[cell]] = i; });
}

const std::vector<CrossingPair>& CrossingSearch::find(const std::vector<Vector3>& points, bool between_components) {
  found_.clear();
  collect_boxes(points);
  if (boxes_.size() < 2) return found_;
  choose_grid();
  fill_cells();
  const bool trace = par.Debug != 0;
  for (int row = 0, cell = 0; row < grid_.rows; ++row) {
    for (int column = 0; column < grid_.columns; ++column, ++cell) {
      const int* const end = entries_.data() + cell_start_[cell + 1];
      for (const int* first = entries_.data() + cell_start_[cell]; first < end; ++first) {
        const Box& a = boxes_[*first];
        if (end - first > 10'000) end_if_interrupted();  // nearly all cylinders lie in one cell
        for (const int* second = first + 1; second < end; ++second) {
          const Box& b = boxes_[*second];
          if (b.left > a.right || a.left > b.right || b.bottom > a.top || a.bottom > b.top) continue;
          if (a.end == b.cylinder || b.end == a.cylinder || (between_components && a.component == b.component))
            continue;
          // Two boxes that share several cells are looked at where the corner of their common part lies.
          if (grid_.column(std::max(a.left, b.left)) != column || grid_.row(std::max(a.bottom, b.bottom)) != row)
            continue;
          if (trace) std::printf("%d %d\n", a.cylinder, b.cylinder);
          const Meeting meeting = cylinders_meet(points, a.cylinder, b.cylinder);
          if (meeting != Meeting::None) found_.push_back({a.cylinder, b.cylinder, meeting == Meeting::CrossWhenTilted});
        }
      }
    }
  }
  std::sort(found_.begin(), found_.end(),
            [](const CrossingPair& p, const CrossingPair& q) { return p.a != q.a ? p.a < q.a : p.b < q.b; });
  return found_;
}

}  // namespace vortikal
