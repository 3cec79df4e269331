#pragma once

#include <string_view>

#include "knotio/knot.h"

namespace vortikal {

/// A copy of the link.
Knot knot_from_scene();
/// Replaces the link and calls `knot_changed`. A name or META data that the knot hasn't got stay as they are. False
/// after a message when there is no room; then the link is as it was.
bool knot_to_scene(const Knot& knot);
/// The same for a copy that was stored: the link gets its name and META data too, even if these are empty.
bool stored_knot_to_scene(const Knot& knot);
/// Appends the knot's filaments to the link in the same way.
bool append_to_scene(const Knot& knot);
/// Gives components without colours of their own those that new ones get.
void colour_loaded_components();
/// For readers of files: a component begins behind the last one, and grows by n beads whose positions stand at the end
/// of the link. False after a message when there is no room.
bool begin_component();
bool extend_last_component(long n);
/// An empty text removes the name.
void set_knot_name(std::string_view name);

}  // namespace vortikal
