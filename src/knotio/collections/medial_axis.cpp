#include "knotio/collections/medial_axis.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

Filament workbench_filament;
bool medial_axis_messages = false;

namespace {

constexpr double kStep = 0.2, kSharpestTurn = 102.2 * kDegree;
constexpr double kWholeStep = kStep - 1e-9;  // whatever the rounding
constexpr int kMostSteps = 1023;

/// Seen along z: a ray from the point leaves the curve an odd number of times.
bool encloses(const Filament& border, const Vector3& p) {
  bool inside = false;
  for (int i = 0; i < border.numEdges(); ++i)
    inside ^= segment_crosses(p, kAxisY, border.edgeStart(i), border.edgeEnd(i));
  return inside;
}

/// The best place one step away; nothing when there is none.
std::optional<Vector3> medial_axis_best_point(const Filament& border, const Vector3& from,
                                              const std::optional<Vector3>& before, bool straight) {
  const auto place = [&](int degrees) {
    return from + kStep * Vector3{std::cos(degrees * kDegree), std::sin(degrees * kDegree), 0};
  };
  const auto room = [&](int degrees) { return border.distanceFromPoint(place(degrees)); };
  // No place is farther from the line than a step. Among all those that are so far, the border decides.
  std::optional<int> best;
  std::pair<double, double> best_score{0, 0};
  for (int degrees = 0; degrees < 360; ++degrees) {
    end_if_interrupted();
    const double free = room(degrees);
    const std::pair score{std::min({free, workbench_filament.distanceFromPoint(place(degrees)), kWholeStep}), free};
    if (score.first > 0 && score > best_score && encloses(border, place(degrees))) best_score = score, best = degrees;
  }
  if (!best) return {};
  const Vector3 next = place(*best);
  if (before) {
    const double turn = std::acos(std::clamp(vec_dot(vec_unit(from - *before), vec_unit(next - from)), -1., 1.));
    if (medial_axis_messages) output_textf("turning angle is %.1f degrees\n", turn / kDegree);
    // Where a direction beside it has more room, the line only dodges itself: the middle has come to its end.
    const bool dodges = std::max(room(*best - 1), room(*best + 1)) > best_score.second + 1e-9;
    if (straight && (turn > kSharpestTurn || dodges)) return {};
  }
  return next;
}

}  // namespace

void medial_axis_init() {
  workbench_filament = {};
  workbench_filament.name = "medial axis";
  if (medial_axis_messages) output_text("axis init\n");
}

bool medial_axis_step(const Filament& border, bool at_end, bool straight) {
  if (border.points.empty()) return false;
  Vector3 from = border.points[0];
  std::optional<Vector3> before;
  if (const int n = workbench_filament.numVertices(); n >= 2) {
    from = workbench_filament.points[at_end ? n - 1 : 0];
    before = workbench_filament.points[at_end ? n - 2 : 1];
  }
  const std::optional<Vector3> next = medial_axis_best_point(border, from, before, straight);
  if (!next || !workbench_filament.addPoint(*next, at_end)) return false;
  if (medial_axis_messages)
    output_textf("numVertices = %d, numEdges = %d\n", workbench_filament.numVertices(), workbench_filament.numEdges());
  return true;
}

void medial_axis_start(const Filament& border) {
  for (int i = 0; i < 4; ++i) medial_axis_step(border, true, false);
  for (int i = 0; i < 2; ++i) workbench_filament.removeEndEdge(false);
  workbench_filament.reportSanity(0);
}

void medial_axis_trace(const Filament& border) {
  int steps = 0;
  for (const bool at_end : {true, false})
    while (medial_axis_step(border, at_end, true))
      if (++steps == kMostSteps) return output_text("PANIC!\n");
}

}  // namespace vortikal
