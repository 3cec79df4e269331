#pragma once

#include "command/command.h"

namespace vortikal {

/// Moves every object to what it is attached to and draws it, then the crossing sphere.
void draw_scenery();

/// For who asks for their places between two frames.
void move_scenery_to_anchors();

/// `scenery snapshot WORD N`: a picture of the knot as it is now, which stands at a bead, component or text.
void scenery_snapshot(const CommandWords& line);
/// `scenery snsize`, `sncyl` and `snluxo`.
void set_snapshot_size(const CommandWords& line);
void set_snapshot_radius(const CommandWords& line);
void set_snapshot_light(const CommandWords& line);
void reset_snapshots();

void register_scenery_drawing();

}  // namespace vortikal
