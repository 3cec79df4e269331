#pragma once

#include <array>
#include <string>

#include "command/command.h"
#include "core/hooks.h"
#include "core/vector.h"

namespace vortikal {

/// Writes the present view as one page of Encapsulated PostScript. The mode word "broken" asks for a broken surface;
/// while beads or cylinders are shown it is the length into which cylinders are cut. A label is printed on every shaded
/// patch. True when the file stands; else there was a message.
bool psout(const std::string& name, const std::string& mode_word = {}, const std::string& label = {});
void psout_command(const CommandWords& line);

/// The end-of-quads hook of the figure that is being made, for surfaces that don't come from `draw_scene`.
void ps_emit_quad();

// Where later modules join.

extern Slot<void()> break_up_quad;          ///< displaces the quad in hand, for broken surfaces
extern Slot<void()> spun_ps_emit_segments;  ///< sends the surface of a spun knot to `ps_emit_quad`
/// The corners of the plane of a spin; false while it isn't shown.
extern Slot<bool(std::array<Vector3, 4>& corners)> spin_plane_corners;

void register_figure_modes();

}  // namespace vortikal
