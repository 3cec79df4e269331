#include "panel/editing/sketch_strand.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/link.h"

namespace vortikal {

namespace {

constexpr double kSlope = 0.7;  // of strands that come from a crossing, wherever there is room

/// Where two segments cross, seen along z, as parts of both.
struct Crossing {
  double t, u;
};
bool find_crossing(const Vector3& p, const Vector3& q, const Vector3& a, const Vector3& b, Crossing& found) {
  const auto cross = [](const Vector3& v, const Vector3& w) { return v.x * w.y - v.y * w.x; };
  const Vector3 along = q - p, other = b - a;
  const double d = cross(along, other);
  if (d == 0) return false;
  found = {cross(a - p, other) / d, cross(a - p, along) / d};
  return found.t >= 0 && found.t < 1 && found.u >= 0 && found.u < 1;
}

double flat_distance(const Vector3& a, const Vector3& b) {
  return std::hypot(a.x - b.x, a.y - b.y);
}

}  // namespace

void SketchStrand::adopt(std::vector<Vector3> points) {
  beads = std::move(points);
  fixed.assign(beads.size(), 1);
}

void SketchStrand::drop_last() {
  beads.pop_back();
  fixed.pop_back();
}

void SketchStrand::insert(std::size_t place, const Vector3& bead) {
  beads.insert(beads.begin() + long(place), bead);
  fixed.insert(fixed.begin() + long(place), 1);
}

/// Looks where a new edge crosses other components and the own edges from one bead to another. Own strands that are
/// crossed keep their heights from now on.
SketchStrand::Passage SketchStrand::find_passage(const Vector3& from, const Vector3& to, int first_own, int last_own,
                                                 bool above, double distance, int others) {
  Passage passage;
  const auto meet = [&](const Vector3& a, const Vector3& b) {
    Crossing at;
    if (!find_crossing(from, to, a, b, at)) return false;
    const double z = a.z + at.u * (b.z - a.z), height = above ? z + distance : z - distance;
    passage.height = !passage.found ? height
                     : above        ? std::max(passage.height, height)
                                    : std::min(passage.height, height);
    passage.first = std::min(passage.first, at.t);
    passage.last = std::max(passage.last, at.t);
    return passage.found = true;
  };
  for (int k = 0; k < others; ++k)
    for (int i = link.component[k].first, end = last_cylinder(link.component[k]); i <= end; ++i)
      meet(link.position[i], link.position[link.next[i]]);
  for (int i = first_own; i < last_own; ++i)
    if (meet(beads[i], beads[i + 1])) fixed[i] = fixed[i + 1] = 1;
  return passage;
}

/// Brings a bead to the height of a passage, unless it is bound to another one that doesn't allow it.
bool SketchStrand::hold(int bead, double height, bool above) {
  if (fixed[bead]) return above ? beads[bead].z >= height : beads[bead].z <= height;
  beads[bead].z = height;
  fixed[bead] = 1;
  return true;
}

void SketchStrand::run_to(const Vector3& point, bool above, double distance, int others) {
  if (!beads.empty()) {
    const int last = int(beads.size()) - 1;
    const Vector3 from = beads[last];
    const Passage passage = find_passage(from, point, 0, last - 1, above, distance, others);
    if (passage.found) {
      if (!hold(last, passage.height, above)) {
        Vector3 ramp = vec_lerp(from, point, passage.first / 2);
        ramp.z = passage.height;
        insert(beads.size(), ramp);
      }
      insert(beads.size(), {point.x, point.y, passage.height});
      return level(false);
    }
  }
  beads.push_back({point.x, point.y, 0});
  fixed.push_back(0);
  level(false);
}

void SketchStrand::close(bool above, double distance, int others) {
  const int last = int(beads.size()) - 1;
  if (last < 2) return;
  const Vector3 from = beads[last], to = beads[0];
  const Passage passage = find_passage(from, to, 1, last - 1, above, distance, others);
  if (passage.found) {
    const auto ramp = [&](double t) {
      Vector3 bead = vec_lerp(from, to, t);
      bead.z = passage.height;
      insert(beads.size(), bead);
    };
    const bool begins = hold(last, passage.height, above), ends = hold(0, passage.height, above);
    if (!begins) ramp(passage.first / 2);
    if (!ends) ramp((1 + passage.last) / 2);
  }
  level(true);
}

/// Lets the free beads come down to the plane and rise to the next passage, no steeper than need be.
void SketchStrand::level(bool closed) {
  const int n = int(beads.size());
  const auto first = std::ranges::find(fixed, char(1));
  if (first == fixed.end()) return;
  const auto bead = [&](int i) -> Vector3& { return beads[i % n]; };

  // From one fixed bead to the next; at the ends of an open strand there is only one.
  const auto set_run = [&](int a, int b, bool a_holds, bool b_holds) {
    double length = 0, gone = 0;
    for (int i = a; i < b; ++i) length += flat_distance(bead(i), bead(i + 1));
    const double from = bead(a).z, to = bead(b).z;
    const double slope = a_holds && b_holds && length > 0 ? std::max(kSlope, std::fabs(to - from) / length) : kSlope;
    for (int i = a; i <= b; ++i) {
      if (i > a) gone += flat_distance(bead(i - 1), bead(i));
      if ((i == a && a_holds) || (i == b && b_holds)) continue;
      double low = -1e9, high = 1e9;
      const auto limit = [&](double z, double away) {
        low = std::max(low, z - slope * away);
        high = std::min(high, z + slope * away);
      };
      if (a_holds) limit(from, gone);
      if (b_holds) limit(to, length - gone);
      bead(i).z = low > high ? (low + high) / 2 : std::clamp(0.0, low, high);
    }
  };
  const int start = int(first - fixed.begin());
  int before = start;
  for (int i = start + 1; i < n; ++i)
    if (fixed[i]) set_run(std::exchange(before, i), i, true, true);
  if (closed) {
    set_run(before, start + n, true, true);
  } else {
    set_run(0, start, false, true);
    set_run(before, n - 1, true, false);
  }

  // Round ramps look better than straight ones.
  constexpr int kRounds = 12;
  for (int round = 0; round < kRounds; ++round)
    for (int i = closed ? 0 : 1; i < (closed ? n : n - 1); ++i)
      if (!fixed[i]) beads[i].z = (bead(i + n - 1).z + 2 * beads[i].z + bead(i + 1).z) / 4;
}

}  // namespace vortikal
