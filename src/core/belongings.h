#pragma once

#include <any>
#include <functional>
#include <vector>

namespace vortikal {

// What names beads by their numbers, or is said about the link, without standing in its arrays: glue marks, tangle
// holders, the edges of a graph, META data. It follows the beads through edits, goes with the link, and is part of
// every snapshot.

/// From the number that a bead had to the one that it has now; -1 for a bead that is gone.
using NewBeadNumber = std::function<int(int)>;

/// One kind of such things. Empty members do nothing.
struct Belonging {
  void (*forget)() = nullptr;
  /// Tells the user of what it has to drop.
  void (*follow)(int old_bead_count, const NewBeadNumber& number) = nullptr;
  /// Nothing while the link has none.
  std::any (*copy)() = nullptr;
  /// Adds a copy, whose beads now stand from `first_bead` on.
  void (*add)(const std::any& copy, int first_bead) = nullptr;
};
void register_belonging(const Belonging& kind);

/// For everybody who deletes, inserts or reorders beads, as soon as the components are in order again.
void beads_renumbered(int old_bead_count, const NewBeadNumber& number);
/// The same from the old number of each present bead; -1 for a new one.
void beads_renumbered(int old_bead_count, const std::vector<int>& old_numbers);
/// Reorders the beads from `first` on among themselves, with all they have: bead first + i is the old bead from[i].
void reorder_beads(int first, const std::vector<int>& from);

void forget_belongings();
using Belongings = std::vector<std::any>;
Belongings copy_belongings();
void add_belongings(const Belongings& copies, int first_bead);

}  // namespace vortikal
