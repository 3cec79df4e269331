#pragma once

#include <optional>
#include <string>
#include <vector>

#include "tangle/solver/rational.h"
#include "tangle/solver/tangle_zoo.h"

namespace vortikal {

/// A two-bridge knot or link with its place in the published tables.
struct ConwayFraction {
  std::string name;
  int p = 0, q = 1;
  bool marked = false;  ///< in mathematics it is the mirror image of what the tables show
  bool mirrored() const { return marked != knot_is_mirrored(p, q); }
  std::string label() const { return name + (mirrored() ? "*" : ""); }
};
/// 0 the knots, 1 the links.
extern int current_fzoo;
/// The list in use, read from its file at first need; empty after a message.
const std::vector<ConwayFraction>& read_fractions();
/// The label of the entry with just these numbers in the list in use, or "".
std::string get_abcr_name(int p, int q);

/// Fractions to choose from: a whole list, or a page of an endless one.
struct RatZoo {
  std::vector<Fraction> fractions;
  std::optional<Fraction> centre;  ///< of a list of neighbours that needn't be asked for again
  int offset = 0;                  ///< of the first one shown
  int current = 0;
  bool paged = false;
};
extern RatZoo distZoo, f1g1Zoo, f2g2Zoo;

/// Reads pairs of numbers in this machine's byte order, as the solver's helpers write them.
bool tsolver_read_fractions(const std::string& file, int count, RatZoo& zoo);
/// Fills the page that starts at the list's offset.
bool tsolver_load_zoo_fg(RatZoo& zoo, int count);
/// Takes the answer to the last such request from a file.
void tsolver_tangle_zoo(const std::string& file, int count);

void register_fraction_lists();

}  // namespace vortikal
