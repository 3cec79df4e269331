#pragma once

#include "core/borrowing.h"

namespace vortikal {

/// A run writes over the link in every batch, so a new link ends it, unless that comes from the lattice too.
extern const Borrower kLatticeRun;
/// The strip chart follows the setting `plot`.
void bfacf_set_plot();

}  // namespace vortikal
