#pragma once

#include "dynamics/measures/crossings.h"

namespace vortikal {

/// The crossings of the link with its beads at these places, seen along z. They are those that it shows from a
/// direction tilted by an infinitesimal angle, without the loops and overlaps that have no area.
XingList find_diagram(std::vector<Vector3> points, bool between_components = false);

/// Whether closed strands lie apart in space, and every component is large enough to be seen; false after a message.
bool check_strands(bool between_components = false);
/// The same, and whether the crossings are those of a link: their faces obey Euler's formula, for which no crossing may
/// be left out.
bool check_diagram(const XingList& list, bool between_components = false);

/// Whether a picture of the link, seen along z, is fine enough for its crossings. One that shows shapes as they are is.
bool picture_tells_strands_apart(std::vector<Vector3> points, bool between_components = false);

}  // namespace vortikal
