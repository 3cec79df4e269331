#pragma once

#include <array>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// A place of the link where a tangle can be put: four free ends of open components around a disc.
struct TangleHolder {
  std::array<int, 4> bead{};  ///< north-east, north-west, south-west, south-east
  bool left_handed = false;
  bool installed = false;  ///< what follows belongs to the beads as they lie
  double mass = 1, radius = 0;
  Vector3 centre;
  Vector3 u, v, w;  ///< the frame: east, north and the normal of the disc
};
extern std::vector<TangleHolder> tangle_holders;

/// The number of holders that there may be. It only grows.
int most_tangle_holders();
void tholder_alloc(int most);

/// Computes centre, radius and frame; false after a message.
bool normalize_tangle_holder(TangleHolder& holder);
/// All of them, up to the first that fails; false then.
bool tholder_install_all();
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

/// Where the tangles of the last template lie in the link.
struct PlacedTangleHolder {
  double radius = 0;
  Vector3 centre, u, v, w;
  int beads = 0;
};
extern std::vector<PlacedTangleHolder> tangleHolderForDisplay;

void register_tangle_holders();

}  // namespace vortikal
