#pragma once

#include <vector>

namespace vortikal {

namespace Ravelix {

/// Bits of the solver's flags.
enum SolverFlag {
  kFilterSecond = 1,
  kVerbose = 2,
  kCrossingChange = 4,  ///< 1/1 becomes -1/1 or the other way round
  kIgnoreDuplicates = 8,
  kOneToMinusOne = 16,  ///< the same move without the mode
  kMoreVerbose = 32,    ///< for programs outside
  kZeroAsUnderscore = 64
};

/// Solves N(U + f1/g1) = N(A/B), N(U + R) = N(Z/V). The arguments are A B Z V f1 g1 f2 g2, the solution to show, its
/// two free parameters and the flags. `solver_script` then holds the lines that show it, also after a failure;
/// `solver_error_text` tells what went wrong.
bool Ravelix_REDUX(const std::vector<int>& arguments);
/// Whether any tangle U solves the equations of a single crossing change.
bool one_crossing_change_apart(int A, int B, int Z, int V);

}  // namespace Ravelix

}  // namespace vortikal
