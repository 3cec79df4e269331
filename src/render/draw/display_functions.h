#pragma once

#include "core/hooks.h"

namespace vortikal {

/// Paints the scene as `dfunc` has chosen it: the link, symmetric copies of it, a flat or a glowing one. The Scene step
/// of every frame.
void draw_scene();
/// The same without copies and glow, which are made on the screen only.
void draw_scene_once();
/// Whether the screen shows more than `draw_scene_once` draws.
bool scene_has_copies();
/// Components that have draw letters of their own are drawn by them.
bool scene_goes_by_letters();
/// Draws a frame of the Celtic view, for `disp celtic`.
extern Slot<void()> celtic_display_hook;
/// The next frame clears everything, whatever `clrfun` says.
void request_full_clear();

void register_display_functions();

}  // namespace vortikal
