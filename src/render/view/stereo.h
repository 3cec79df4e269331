#pragma once

#include "core/geometry.h"
#include "core/hooks.h"
#include "core/kept.h"

namespace vortikal {

// The view for two eyes: in red and cyan for coloured glasses (`anaglyph`), side by side, or on a stereo display.

/// Some way of stereo is on.
bool stereo_on();
bool anaglyph_mode();
/// The parameter, or what it will be again without the glasses, which take the colours away.
double& users_saturation();
/// While it lives, colours are the user's, also in anaglyph mode. For what is printed, written or lent. An inner one
/// does nothing.
class WithoutGlasses {
 public:
  WithoutGlasses();
  ~WithoutGlasses();
  WithoutGlasses(const WithoutGlasses&) = delete;
  WithoutGlasses& operator=(const WithoutGlasses&) = delete;

 private:
  bool worn_;
  int worn_scmode_, users_scmode_;
};
/// Places the viewer, for a flying camera.
void stereo_set_eye(const Vector3& eye, const Vector3& direction, const Vector3& up);
/// Puts the viewer back in front of the screen.
void stereo_setup_eyes();
/// Half the width and height of what is seen around the origin after a reset, with one eye or two.
Vector3 usual_half_extents();
/// The look-at of ordinary viewing, also while two eyes see.
Matrix4& single_eye_matrix();

/// The steps from Clear to Texts. GL's viewport is where the whole picture lies.
void draw_for_all_eyes();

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
