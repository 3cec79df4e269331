#pragma once

#include <vector>

#include "export/figures/postscript_prolog.h"

namespace vortikal {

/// Puts the pieces in the order in which they are painted. Pieces that lie over and under each other in a ring are cut.
/// False when strings are so thick that some crossing can't be shown rightly.
bool order_fragments(std::vector<psoutFragment>& fragments);

}  // namespace vortikal
