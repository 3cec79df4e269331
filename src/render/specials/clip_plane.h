#pragma once

namespace vortikal {

/// Registers `clipplane`: a plane that cuts the scene, and that the mouse turns and moves by a handle. The special item
/// `clipplane` shows both.
void register_clip_plane();

}  // namespace vortikal
