#pragma once

#include <string_view>

#include "core/hooks.h"

namespace vortikal {

/// How the scene is painted: "normal", "glowing", "symmetry" with n copies and mirror images by m, "flatten", "new"
/// (each component by its own letters).
void set_display_function(std::string_view word);
void set_display_function(std::string_view word, int n);
void set_display_function(std::string_view word, int n, int m);
/// The copies that "symmetry" draws; 0: none set.
int symmetry_count();
/// Draws the scene as the display function has it; the Scene step of every frame.
void draw_scene();
/// Draws every component by its own letters.
extern Slot<void()> draw_scene_by_letters;

/// The buffers that a frame clears, as letters: c or f colour, d or z depth, n none, t both after the trackball has
/// moved.
void set_clear_buffers(std::string_view letters);
/// The next frame clears everything, whatever `clrfun` says.
void request_full_clear();
void set_double_buffering(bool on);

void register_display_functions();

}  // namespace vortikal
