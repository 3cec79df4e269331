#pragma once

#include <array>
#include <optional>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// A place of the link where a tangle can be put: four free ends of open components around a disc.
struct TangleHolder {
  std::array<int, 4> bead{};  ///< north-east, north-west, south-west, south-east
  bool left_handed = false;
  double mass = 1;
};
extern std::vector<TangleHolder> tangle_holders;

/// Where the disc is while the beads lie as they do.
struct HolderFrame {
  double radius = 0;
  Vector3 centre;
  Vector3 u, v, w;  ///< east, north and the normal of the disc
};
/// Nothing when the ends lie in a line or don't follow each other around the disc, or when there are no such beads.
/// They need not lie in one plane.
std::optional<HolderFrame> holder_frame(const TangleHolder& holder, const std::vector<Vector3>& beads);

/// The number of holders that there may be. It only grows.
int most_tangle_holders();
void tholder_alloc(int most);

/// Whether its beads are four free ends that span a disc; false after a message.
bool tangle_holder_is_sound(const TangleHolder& holder);
/// Whether all are, up to the first that isn't.
bool tangle_holders_are_sound();
void tholder_clear();
/// Tells of the first two holders that overlap.
void checkTangleHolders();
/// Moves the ends of every holder onto a square; with a radius of 0 the holder's own is taken.
void embed_tangle_holders(double radius);
/// -1 for none.
int tangle_holder_containing_bead(int bead);
/// True after a message.
bool invalid_tangle_holder_index(int holder);
void swap_tangle_holders(int i, int j);

// These change which bead is which.

void shift_tangle_holder(TangleHolder& holder, int steps);
void flip_tangle_holder(TangleHolder& holder);
void reverse_tangle_holder(TangleHolder& holder);

/// The twelve edges of a cube with holders on its six faces.
void cubic_tangle_holder(int beads_per_edge, double distance, double radius);
/// Cuts two open components so that a holder joins them.
void tholder_current();

void register_tangle_holders();

}  // namespace vortikal
