#pragma once

#include <string>

#include "lattice/engine/engine.h"

namespace vortikal {

/// What is wrong with an engine's structures.
enum LatticeFault {
  kConsistent = 0,
  kWrongPoolPlace = 1,
  kPreviousDoesNotLink = 2,
  kNextDoesNotLink = 3,
  kRingDoesNotClose = 4,
  kWrongComponent = 5,
  kWrongCount = 6,
  kTooShort = 7,
  kSiteNotMarked = 8,
  kNotConnected = 9,
};
LatticeFault clk_validate(const CubicLatticeKnot& engine);

/// Prints how the sites agree with the knot; false when some don't. Obstacles are counted and are no fault.
bool clk_check_lattice(CubicLatticeKnot& engine);

/// One line about an edge.
std::string edge_info(const CubicLatticeKnot& engine, const char* label, int e);
/// A table of all edges; false after a message when it can't be written.
bool clk_verbose_knot_path_info(const CubicLatticeKnot& engine, const std::string& path);

}  // namespace vortikal
