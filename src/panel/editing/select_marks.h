#pragma once

#include <string>

#include "core/vector.h"
#include "render/draw/shapes.h"

namespace vortikal {

// Marks and lines of text in the view. They are drawn without light, within a frame.

struct Tint {
  double red, green, blue;
};
void use_tint(const Tint& tint);
void gl_vertex(const Vector3& p);
void draw_marked_line(const Vector3& a, const Vector3& b);

void draw_shape(const Vector3& at, double size, const Tint& tint, void (*shape)());
/// Marks a bead, or a place that has to do with it, in the size that the user has chosen by `select scale`.
void draw_mark(int bead, const Vector3& at, double size, const Tint& tint, void (*shape)() = draw_wire_icosahedron);
/// The cylinder that starts at a bead.
void draw_cylinder_mark(int bead, double radius, const Tint& tint);
/// Sizes that stand out from beads and cylinders as they are shown.
double bead_mark_size();
double cylinder_mark_size();
/// A size that is at least seen around the tube as it is drawn at a bead. All marks have it.
double outside_tube(int bead, double size);

/// Facts stand in the upper left corner, help in the middle below, where the user wants it.
void add_info_line(const std::string& text);
void add_help_line(const std::string& text);
/// Draws the lines that were added since the last frame.
void draw_text_lines();

}  // namespace vortikal
