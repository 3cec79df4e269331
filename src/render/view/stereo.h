#pragma once

#include "core/hooks.h"
#include "core/kept.h"
#include "core/vector.h"

namespace vortikal {

// The view for two eyes: in red and cyan for coloured glasses (`anaglyph`), side by side, or on a stereo display.

/// Some way of stereo is on.
bool stereo_on();
bool anaglyph_mode();
/// Places the viewer, for a flying camera; until the window changes.
void stereo_set_eye(const Vector3& eye, const Vector3& direction, const Vector3& up);

/// For displays of their own, until the next frame for two eyes.
void back_to_single_eye();
/// While it lives, frames are drawn for one eye and without trails. For pictures that are put together from several.
class PlainFrames {
 public:
  PlainFrames();

 private:
  Kept<Slot<bool()>> whole_frame_;
};

void register_stereo_commands();

}  // namespace vortikal
