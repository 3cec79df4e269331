#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/geometry.h"
#include "knotio/objects/knot.h"

namespace vortikal {

/// What a turtle remembers at a '[' and takes up again at the ']'. Angles in degrees.
struct TurtleState {
  double delta = 0;  ///< of one turn
  double angle = 0;  ///< of the heading, while it walks in the plane
  Vector3 heading = kAxisX, position;
  Matrix3 orientation;
};

/// Walks through space as the letters of a string tell it, and draws its way.
struct Turtle {
  TurtleState state;  ///< after a run: where it ended
  long most_edges = kMostBeads, most_filaments = kMostBeads;
};
/// The drawing. After a failure it is empty and its name tells why.
Knot turtle_run(Turtle& turtle, std::string_view letters, double alpha, double delta);

/// What a file with a lattice walk holds: its letters in the first line, or in the second behind a headline, which can
/// tell where the walk starts.
struct LatticeWalk {
  std::string headline, letters;
  std::optional<IntVector3> start;
  bool goes_on = false;  ///< more lines follow, which nobody reads
};
LatticeWalk parse_lattice_walk(std::string_view content);

/// Replaces the link by a drawing and centres it when the user wants that; false after a message.
bool load_turtle_drawing(const Knot& drawing);

/// While it is filled and true, lattice walks in files are left to a constructor.
extern Slot<bool(const std::string& path)> walk_by_constructor;

/// `turtle` and `news`.
void register_turtle_commands();

}  // namespace vortikal
