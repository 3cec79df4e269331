#pragma once

#include "core/hooks.h"
#include "core/vector.h"
#include "lattice/engine/engine.h"

namespace vortikal {

// Where scenery and sound join.

/// Puts a scenery file at a point of the link, as a member of a group; and removes the group.
extern Slot<void(const char* object, const Vector3& at, int group)> place_lattice_marker;
extern Slot<void(int group)> remove_lattice_markers;
/// Sets the sites inside a scenery object; reports an unknown one itself.
extern Slot<void(int id, std::uint8_t value, CubicLatticeKnot& engine)> fill_lattice_with_object;
extern Slot<void(int note, int velocity)> play_lattice_note;

}  // namespace vortikal
