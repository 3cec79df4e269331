#pragma once

#include <cstdint>

#include "core/hooks.h"
#include "core/kept_beads.h"
#include "core/link.h"
#include "core/vector.h"

namespace vortikal {

/// One bead, in the material that is current.
void draw_bead(const Vector3& at, double radius);
/// The shape of every bead until the next reset: a sphere, or with 0 slices a cube.
void set_bead_shape(int slices, int stacks);

void draw_component_beads(int component);
void draw_component_arrows(int component);
void draw_knot_points();
void draw_knot_lines();
/// A component's shadow on the grid plane.
void draw_shadow_component();

/// How beads, lines and the shadow look; the user sets it with `3dop` and `grid`.
struct LineStyle {
  std::uint32_t point_colour = 0xFFFFFFFF;
  double line_width = 1;
  KeptComponent shadow_component = 0;
  double grid_height = 0;
};
extern LineStyle line_style;
/// Sets the colour of the points, darker on a light background.
extern Slot<void(std::uint32_t)> gl_point_colour;
/// Beads in front are drawn larger while the user sketches.
extern bool sketching_heights;

/// What `head` leaves of a component: all of it, or an open chain of its first beads.
ComponentRecord shown_part(ComponentRecord component);

void register_beads();

}  // namespace vortikal
