#pragma once

#include <functional>
#include <vector>

#include "knotio/objects/knot.h"

namespace vortikal {

/// A copy of the link, or of those components for which a function holds.
Knot knot_from_scene(const std::function<bool(const ComponentRecord&)>& wanted = {});
/// Makes the knot the new link, with its name and META data, and calls `knot_changed`. False after a message when there
/// is no room; then the link is as it was.
bool knot_to_scene(const Knot& knot);
/// The same for a copy of the link that was edited: it stays the same link, and what belongs to its beads follows them.
/// Of a filament with a new number of points only the ends of an open one count as the old beads.
bool edited_knot_to_scene(const Knot& knot);
/// The bead of the link that each point of an edited filament was; -1 for new points.
std::vector<int> beads_of_points(const Filament& filament);
/// Appends the knot's filaments to the link in the same way.
bool append_to_scene(const Knot& knot);
/// Gives components without colours of their own those that new ones get.
void recolour_after_load();
/// For readers of files: a component begins behind the last one, and grows by n beads whose positions stand at the end
/// of the link. False after a message when there is no room.
bool begin_component();
bool extend_last_component(long n);

}  // namespace vortikal
