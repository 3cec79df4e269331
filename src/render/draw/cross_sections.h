#pragma once

#include <string>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// The outline of a tube, kept by name. At 10 units from its origin a point lies at the tube's radius; z is free.
struct CrossSection {
  std::vector<Vector3> points;
  std::vector<int> triangles;  ///< three indices each, for the ends of open tubes; empty: found by themselves
};
/// Null when there is none of this name.
const CrossSection* xsection_lookup(const std::string& name);
/// Another number whenever a cross-section has changed.
int xsection_version();

/// Cuts a simple polygon into triangles, given as indices of its corners.
std::vector<int> triangulate_polygon(const std::vector<Vector3>& corners);

void register_cross_sections();

}  // namespace vortikal
