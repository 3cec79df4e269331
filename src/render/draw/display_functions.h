#pragma once

#include <string_view>

#include "core/hooks.h"

namespace vortikal {

/// Paints the scene as `dfunc` has chosen it: the link, symmetric copies of it, a flat or a glowing one. The Scene step
/// of every frame.
void draw_scene();
/// The copies that a symmetric scene has; 0: it is none.
int symmetry_count();
/// Draws every component by its own letters, for `dfunc new`.
extern Slot<void()> draw_scene_by_letters;

/// The buffers that a frame clears, as letters: c or f colour, d or z depth, n none, t both after the trackball has
/// moved.
void set_clear_buffers(std::string_view letters);
/// The next frame clears everything, whatever `clrfun` says.
void request_full_clear();
void set_double_buffering(bool on);

void register_display_functions();

}  // namespace vortikal
