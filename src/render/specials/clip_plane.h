#pragma once

#include "core/vector.h"

namespace vortikal {

/// Registers `clipplane`: a plane that cuts the scene, and that the mouse turns and moves by a handle. The special item
/// `clipplane` shows both.
void register_clip_plane();
/// Takes off the part of a line that the plane hides; false when it hides all of it.
bool leave_shown_part(Vector3& from, Vector3& to);

}  // namespace vortikal
