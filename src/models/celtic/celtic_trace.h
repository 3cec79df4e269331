#pragma once

#include <array>
#include <vector>

#include "core/vector.h"
#include "render/appearance/colour.h"

namespace vortikal {

/// A tertiary point of a cell.
struct CelticPlace {
  int cell = -1, tertiary = 0;
  bool operator==(const CelticPlace&) const = default;
};

struct CelticPathPoint {
  CelticPlace place;
  int serial = 0;                             ///< counts through all paths
  int turn = 0;                               ///< change of direction here, in steps of 45 degrees to the left
  int partner_path = -1, partner_point = -1;  ///< the other strand, where the line to the next point is crossed
  int sign = 0;                               ///< +1: goes over at that crossing, -1: under, 0: none
  bool nugatory = false;                      ///< the strand comes straight back to the crossing

  bool crosses() const { return partner_path >= 0; }
};
Vector3 celtic_position(const CelticPathPoint& point);
/// Of the cell that it lies in.
const Vector3& celtic_normal(const CelticPathPoint& point);

/// A strand of the knot.
struct CelticPath {
  std::vector<CelticPathPoint> points;
  bool closed = false;
  Colour colour;

  const CelticPathPoint& after(std::size_t i) const { return points[i + 1 < points.size() ? i + 1 : 0]; }
  /// The middle of the line from a point to the next one, where a crossing lies.
  Vector3 middle(std::size_t i) const;
};

struct CelticTrace {
  std::vector<CelticPath> paths;
  // Of the last full trace:
  int segments = 0, crossings = 0;
  int nugatory = 0;  ///< each nugatory crossing may count twice
  int smallest = 0;  ///< points of the shortest strand
};
const CelticTrace& celtic_trace();

/// Finds the whole knot of the grid. False after a message; what was found until then stays to be seen.
bool celtic_trace_all();
void celtic_discard_paths();
/// How often strands have come to or left each tertiary point of a cell.
std::array<int, 4> celtic_visits(int cell);

// Step by step.

/// Starts a strand where none has passed, if there is such a place.
void celtic_new_path();
/// Lets the newest strand run on by one point and tells where it goes, as further steps do then.
void celtic_report_step();
/// Lets the newest strand run on while the program is idle, until it is complete.
void celtic_trace_slowly();
void celtic_print_path();

}  // namespace vortikal
