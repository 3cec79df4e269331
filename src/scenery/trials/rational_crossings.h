#pragma once

namespace vortikal {

/// The crossing number of the rational tangle p/q: the sum of the partial quotients of |p|/|q|, but 0 for 1/1. The
/// fraction need not be reduced.
int rational_nxings(int p, int q);
/// Builds the tangle p/q and prints its crossing number.
void nxings_test(int p, int q);

}  // namespace vortikal
