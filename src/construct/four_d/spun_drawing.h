#pragma once

#include "command/command.h"

namespace vortikal {

/// Draws the active segments in the style of surface_colour_mode(). In the styles 8, 18 and 28 the segments are points
/// of curves, among which marks can stand.
void draw_spun_surface();
/// In style 102: writes what was drawn as lines to the PostScript file "spun-knot.ps", the farthest first.
void spun_wireframe_finish();

/// `spslice POLE SLICE GAP`: leaves out the poles and cuts the rest into bands; all in beads.
void spun_slice(const CommandWords& line);

/// For figures of the link: every active segment goes to the end-quads hook as a quad that faces the viewer.
void spun_ps_emit_segments();

}  // namespace vortikal
