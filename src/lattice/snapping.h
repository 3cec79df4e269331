#pragma once

#include <vector>

#include "core/vector.h"

namespace vortikal {

/// The lattice points from one to another, both included: first along x, then y, then z.
std::vector<IntVector3> lattice_path(const IntVector3& from, const IntVector3& to);

void register_lattice_commands();

}  // namespace vortikal
