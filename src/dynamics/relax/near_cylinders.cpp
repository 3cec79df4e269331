/*
 * Finds cylinders near a given one by looking into 27 cells of space instead of at the whole link.
 * The constructor cuts long cylinders into pieces and sorts these by a hash of the cell that holds
 * their middle. A search cuts its own cylinder in the same way, visits the cells around each piece
 * and measures the true distance of what it meets. It reads the present positions but the stored
 * pieces, so near cylinders can be missed once beads have moved.
 */
#include "dynamics/relax/near_cylinders.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "core/geometry.h"
#include "core/link.h"
#include "dynamics/relax/collision.h"

namespace vortikal {

bool too_close(const Vector3& a0, const Vector3& a1, const Vector3& b0, const Vector3& b1) {
  // Most pairs are told apart by their boxes.
  auto apart = [](double a0, double a1, double b0, double b1) {
    // A gap along one axis is enough: with `close` 0.2, the ranges 0 to 1 and 1.5 to 2 settle it.
    return std::min(a0, a1) - std::max(b0, b1) > par.close || std::min(b0, b1) - std::max(a0, a1) > par.close;
  };
  return !apart(a0.x, a1.x, b0.x, b1.x) && !apart(a0.y, a1.y, b0.y, b1.y) && !apart(a0.z, a1.z, b0.z, b1.z) &&
         segment_distance(a0, a1, b0, b1) < par.close;
}

CylinderGrid::CylinderGrid(double reach) : reach_(reach), component_(link.bead_count) {
  double length = 0;
  int cylinders = 0;
  for (int k = 0; k < link.component_count; ++k)
    std::fill(component_.begin() + link.component[k].first, component_.begin() + link.component[k].last + 1, k);
  for_each_cylinder([&](int i, int) {
    length += vec_dist(link.position[i], link.position[link.next[i]]);
    ++cylinders;
  });
  // Pieces of twice the mean length: most cylinders are one piece, and there are at most half as many more.
  piece_length_ = 2 * length / std::max(cylinders, 1);
  if (piece_length_ == 0) piece_length_ = 1;
  if (!(piece_length_ < 1e100)) piece_length_ = HUGE_VAL;  // beyond all measure: no pieces, and one cell
  // Where two cylinders come within reach, the middles of the pieces there are at most the reach
  // and two half pieces apart. With cells of this size they lie in the same or in adjoining cells.
  cell_size_ = reach + piece_length_;

  std::vector<Piece> all;
  std::vector<unsigned> bucket_of;
  all.reserve(cylinders * 3 / 2);
  for_each_cylinder([&](int i, int) {
    for (int n = pieces_of(i), part = 0; part < n; ++part) all.push_back(piece(i, part, n));
  });
  // A power of two and one entry more, which marks the end of the last bucket: 10 pieces give 32
  // buckets and 33 entries. The mask in bucket() relies on this size.
  bucket_begin_.resize(std::bit_ceil(all.size() * 2 + 1) + 1);
  bucket_of.reserve(all.size());
  for (const Piece& p : all) {
    bucket_of.push_back(bucket(cell(p.middle.x), cell(p.middle.y), cell(p.middle.z)));
    ++bucket_begin_[bucket_of.back()];
  }
  int sum = 0;
  // Counts become the ends of the buckets, and filling from the back moves each down to its
  // beginning: counts 2, 0, 1 turn into 2, 2, 3 and at last into 0, 2, 2.
  for (int& begin : bucket_begin_) sum += begin, begin = sum;
  pieces_.resize(all.size());
  for (std::size_t i = all.size(); i-- > 0;) pieces_[--bucket_begin_[bucket_of[i]]] = all[i];
}

int CylinderGrid::pieces_of(int bead) const {
  const double length = vec_dist(link.position[bead], link.position[link.next[bead]]);
  return length > piece_length_ ? int(std::fmin(std::ceil(length / piece_length_), link.bead_count)) : 1;
}
CylinderGrid::Piece CylinderGrid::piece(int bead, int i, int pieces) const {
  const Vector3 &a = link.position[bead], &b = link.position[link.next[bead]];
  return {vec_lerp(a, b, (i + 0.5) / pieces), vec_dist(a, b) / (2 * pieces), bead};
}
int CylinderGrid::cell(double x) const {
  const double place = std::floor(x / cell_size_);
  // NaN and places too far out for an int share cell 0.
  return std::fabs(place) < 1e9 ? int(place) : 0;
}
unsigned CylinderGrid::bucket(int x, int y, int z) const {
  const unsigned hash = (unsigned(x) * 73856093u) ^ (unsigned(y) * 19349663u) ^ (unsigned(z) * 83492791u);
  return (hash ^ hash >> 15) & unsigned(bucket_begin_.size() - 2);
}

bool CylinderGrid::find(int bead, int most, std::vector<NearCylinder>& found) const {
  const std::size_t first = found.size();
  const int next = link.next[bead], component = component_[bead];
  const bool avoids_itself = self_avoid_table[component % 6] != 0;
  const Vector3 &a = link.position[bead], &b = link.position[next];
  bool complete = true;
  for (int n = pieces_of(bead), part = 0; part < n && complete; ++part) {
    const Piece own = piece(bead, part, n);
    const int x = cell(own.middle.x), y = cell(own.middle.y), z = cell(own.middle.z);
    for (int neighbour = 0; neighbour < 27 && complete; ++neighbour) {
      const unsigned at = bucket(x + neighbour % 3 - 1, y + neighbour / 3 % 3 - 1, z + neighbour / 9 - 1);
      for (int i = bucket_begin_[at]; i < bucket_begin_[at + 1] && complete; ++i) {
        const Piece& other = pieces_[i];
        const double most_apart = reach_ + own.half_length + other.half_length;
        if (vec_dist2(own.middle, other.middle) > most_apart * most_apart) continue;
        const int start = other.start, end = link.next[start];
        // Leaves out the cylinder itself and those that share a bead with it, which touch it at
        // distance 0.
        if (start == bead || start == next || end == bead || end == next) continue;
        if (component_[start] == component && !avoids_itself) continue;
        const double distance = segment_distance(a, b, link.position[start], link.position[end]);
        if (!(distance < reach_)) continue;
        found.push_back({start, distance});
        // Repeats count too, as they are taken out only after the search; what is left after a
        // stop may be fewer than `most`.
        complete = std::ssize(found) - std::ptrdiff_t(first) < most;
      }
    }
  }
  // Pieces of one cylinder give the same entry.
  std::sort(found.begin() + first, found.end(), [](const NearCylinder& p, const NearCylinder& q) {
    return p.distance < q.distance || (p.distance == q.distance && p.start < q.start);
  });
  // std::unique sees only repeats that stand side by side, which the sorting by distance and then
  // by start provides.
  found.erase(std::unique(found.begin() + first, found.end(),
                          [](const NearCylinder& p, const NearCylinder& q) { return p.start == q.start; }),
              found.end());
  return complete;
}

}  // namespace vortikal
