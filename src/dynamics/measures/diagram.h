#pragma once

#include "dynamics/measures/crossings.h"

namespace vortikal {

/// The crossings of the link with its beads at these places, seen along z. They are those that it shows from a
/// direction tilted by an infinitesimal angle, without the loops and overlaps that have no area.
XingList find_diagram(std::vector<Vector3> points, bool between_components = false);

/// Whether the crossings are those of a link: no strands meet in space, and the faces obey Euler's formula, for which
/// no crossing may be left out. False after a message.
bool check_diagram(const XingList& list, bool between_components = false);

}  // namespace vortikal
