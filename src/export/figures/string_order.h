#pragma once

#include <vector>

#include "export/figures/postscript_prolog.h"

namespace vortikal {

/// Puts the strokes of strings, and the marks between them, in the order in which they are painted. Where no order of
/// whole strokes is right, they are cut. False when strands pass so close to each other that a crossing may look wrong.
bool order_strings(std::vector<psoutFragment>& fragments);

}  // namespace vortikal
