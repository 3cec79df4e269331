#pragma once

#include <array>
#include <initializer_list>
#include <list>

#include "dynamics/measures/shape_measures.h"

namespace vortikal {

/// One bead of a tangle. An open end has one neighbour only.
struct Bead {
  std::array<Bead*, 2> neighbour{};
  Vector3 position;
  bool mark = false;
  int holder = 0;  ///< the template's holder that it was put into, counted from 1; 0 for none
};

enum TangleEnd { kNorthWest, kNorthEast, kSouthEast, kSouthWest };

/// A piece of a link in a square, with four free ends at its corners; x to the right, y up, z to the viewer. Its beads
/// keep their addresses when tangles are joined.
struct Tangle {
  std::list<Bead> beads;
  std::array<Bead*, 4> end{};
  int free_ends = 4;  ///< 0 once it is closed
  int serial = 0;
  bool strangers = false;    ///< made by a stranger's line; such lines reach no others
  double display_scale = 0;  ///< 0 until it is shown in its present form
  double template_scale = 1;
};

/// The tangles of the calculator, the newest in front.
extern std::list<Tangle> tangle_stack;
Tangle& stacked_tangle(int i);

/// The measures that the operations work with.
struct TangleGeometry {
  double space = 0.6;     ///< between the beads of a crossing
  double z_low = -0.6;    ///< depth of a strand that passes below
  double z_high = 0.6;    ///< of the arcs that close a tangle
  double close_by = 2.0;  ///< distance of these arcs from the ends
};
extern TangleGeometry tangle_geometry;

Bead* new_Bead(Tangle& tangle, const Vector3& position);
/// Joins two beads; nothing when one of them has two neighbours already.
void tie_beads(Bead* a, Bead* b);
/// Joins each bead to the next one.
void tie_row(std::initializer_list<Bead*> beads);
/// From an end on, with null for the previous bead.
inline Bead* next_bead_in_knot(const Bead* bead, const Bead* previous) {
  return bead->neighbour[0] != previous ? bead->neighbour[0] : bead->neighbour[1];
}
/// The free end that is reached towards neighbour 0, or the bead itself on a loop.
Bead* tangle_start_of_strand(Bead* bead);

/// The number of tangles left.
int remove_first_tangle();
/// Whether the tangles on the stack may have so many beads more; false after a message.
bool room_for_tangle_beads(long more);
enum class ElementaryTangle { Zero, Crossing, Infinity, FlatZero, FlatCrossing };
Tangle& new_type_0_1_Infinity_tangle(ElementaryTangle kind);
/// n crossings in a row, mirrored for a negative n; against the sense of biology, too.
void tangle_push_integer(int n);
/// Puts a copy of the newest tangle on the stack. False after a message.
bool dup_tangle();
void exchange_top_two_tangles();
/// '<' brings the oldest tangle to the front, '>' puts the newest one behind all.
void roll_tangle_stack(char direction);
/// Moves the middle of the box to the z axis; gives the box about its middle.
Box centre_beads_in_tangle(Tangle& tangle);
/// Prints the serial numbers and sizes.
void blurt_tangle_info();

}  // namespace vortikal
