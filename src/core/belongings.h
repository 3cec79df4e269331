#pragma once

#include <any>
#include <functional>
#include <type_traits>
#include <utility>
#include <vector>

namespace vortikal {

// What names beads by their numbers, or is said about the link, without standing in its arrays: glue marks, tangle
// holders, the edges of a graph, META data. It follows the beads through edits, goes with the link, and is part of
// every snapshot. Who only keeps the number of a bead or component needs none of this, but a `KeptBead`
// (core/kept_beads.h).

/// What an edit has made of the beads.
struct NewBeadNumber {
  std::vector<int> numbers;  ///< of each old bead now; -1 when it is gone
  std::vector<int> origins;  ///< for each present bead the old one that it looks like; -1 for a wholly new one
  /// For each old bead the one that lies where it was, when its component has got beads at other places; else empty.
  std::vector<int> heirs;

  int operator()(int old_bead) const {
    return old_bead >= 0 && old_bead < int(numbers.size()) ? numbers[std::size_t(old_bead)] : -1;
  }
  /// The old bead itself, or the heir of one that is gone.
  int self_or_heir(int old_bead) const {
    const int now = (*this)(old_bead);
    return now < 0 && old_bead >= 0 && old_bead < int(heirs.size()) ? heirs[std::size_t(old_bead)] : now;
  }
};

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

/// A vector with an entry for each bead, or for the first ones: `register_belonging(bead_values<colours>())`. A new
/// bead gets the value of the one that it was made from.
template <auto& values>
Belonging bead_values() {
  using Values = std::remove_reference_t<decltype(values)>;
  return {.forget = [] { values.clear(); },
          .follow =
              [](int, const NewBeadNumber& number) {
                if (values.empty()) return;
                const Values old = std::exchange(values, Values(number.origins.size()));
                for (std::size_t b = 0; b < values.size(); ++b)
                  if (const int from = number.origins[b]; from >= 0 && from < int(old.size())) values[b] = old[from];
              },
          .copy = [] { return values.empty() ? std::any() : std::any(values); },
          .add =
              [](const std::any& copy, int first_bead) {
                const Values& added = std::any_cast<const Values&>(copy);
                values.resize(std::size_t(first_bead));
                values.insert(values.end(), added.begin(), added.end());
              }};
}

/// A single value that goes with the link, and that one added to another link leaves behind:
/// `register_belonging(link_value<word>())`. A link without it has `{}`.
template <auto& value>
Belonging link_value() {
  using Value = std::remove_reference_t<decltype(value)>;
  return {.forget = [] { value = {}; },
          .copy = [] { return value == Value() ? std::any() : std::any(value); },
          .add =
              [](const std::any& copy, int first_bead) {
                if (first_bead == 0) value = std::any_cast<const Value&>(copy);
              }};
}

/// From the old number of each present bead; -1 for a new one. Of several copies the first is the bead itself.
NewBeadNumber new_bead_number(int old_bead_count, std::vector<int> old_numbers);
/// For everybody who deletes, inserts or reorders beads, as soon as the components are in order again.
void beads_renumbered(const NewBeadNumber& number);
/// The same from the number that each old bead has now; -1 when it is gone.
void beads_renumbered(int old_bead_count, const std::function<int(int)>& number);
void beads_renumbered(int old_bead_count, const std::vector<int>& old_numbers);
/// Reorders the beads from `first` on among themselves, with all they have: bead first + i is the old bead from[i].
void reorder_beads(int first, const std::vector<int>& from);

/// In place of `undo_checkpoint`, before an edit that changes belongings alone and so looks like none.
void belongings_change();
extern int belonging_edits;  ///< so far

void forget_belongings();
using Belongings = std::vector<std::any>;
Belongings copy_belongings();
void add_belongings(const Belongings& copies, int first_bead);

}  // namespace vortikal
