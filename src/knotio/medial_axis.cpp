/*
 * Grows a line inside a closed curve, seen along z, that keeps as far as it can from the curve and
 * from its own older part. `start` lays the first points beside the border's first point and cuts
 * off the two oldest edges; `trace` then lengthens the line at both ends. Both go through `step`,
 * which tries a circle of directions and adds the best point, or returns false where the line has
 * to end.
 */
#include "knotio/medial_axis.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

namespace {

constexpr double kStep = 0.2, kSharpestTurn = 102.2 * kDegree;
constexpr int kMostSteps = 1023;

/// Seen along z: a ray from the point leaves the curve an odd number of times.
bool encloses(const Filament& border, const Vector3& p) {
  bool inside = false;
  for (int i = 0; i < border.numEdges(); ++i)
    inside ^= segment_crosses(p, kAxisY, border.edgeStart(i), border.edgeEnd(i));
  return inside;
}

}  // namespace

double distance_from_filament(const Filament& filament, const Vector3& p) {
  double nearest = 1e19;
  for (int i = 0; i < filament.numEdges(); ++i)
    nearest = std::min(nearest, point_segment_distance(p, filament.edgeStart(i), filament.edgeEnd(i)));
  // A lone point has no edge. `step` needs its distance to place the second point away from the
  // first.
  if (filament.numEdges() == 0)
    for (const Vector3& q : filament.points) nearest = std::min(nearest, vec_dist(p, q));
  return nearest;
}

bool MedialAxis::step(const Filament& border, bool at_end, bool straight) {
  if (border.points.empty()) return false;
  Vector3 from = border.points[0];
  std::optional<Vector3> before;
  if (const int n = line.numVertices(); n >= 2) {
    from = line.points[at_end ? n - 1 : 0];
    before = line.points[at_end ? n - 2 : 1];
  }
  // Every step lies near the last edges; only the older ones tell where the line has been.
  Filament older = line;
  for (int i = 0; i < 3; ++i) older.removeEndEdge(at_end);
  std::optional<Vector3> best;
  double farthest = 0;
  for (int degrees = 0; degrees < 360; ++degrees) {
    const Vector3 p = from + kStep * Vector3{std::cos(degrees * kDegree), std::sin(degrees * kDegree), 0};
    const double distance = std::min(distance_from_filament(border, p), distance_from_filament(older, p));
    if (distance > farthest && encloses(border, p)) farthest = distance, best = p;
  }
  if (!best) return false;
  if (before && straight) {
    // Straight on is a turn of 0 degrees, doubling back one of 180. The clamp keeps rounding from
    // giving `acos` a value just above 1, which would yield no number.
    const Vector3 u = vec_unit(from - *before), w = vec_unit(*best - from);
    if (std::acos(std::clamp(vec_dot(u, w), -1., 1.)) > kSharpestTurn) return false;
  }
  return line.addPoint(*best, at_end);
}

void MedialAxis::start(const Filament& border) {
  for (int i = 0; i < 4; ++i) step(border, true, false);
  for (int i = 0; i < 2; ++i) line.removeEndEdge(false);
}

void MedialAxis::trace(const Filament& border) {
  int steps = 0;
  // Both ends share one count of steps, so the first may use up the whole limit.
  for (const bool at_end : {true, false})
    while (step(border, at_end, true) && !user_interrupt_requested())
      if (++steps == kMostSteps) return output_text("PANIC!\n");
}

}  // namespace vortikal
