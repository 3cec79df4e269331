#pragma once

namespace vortikal {

// Drawing a link with the mouse. The left button draws a strand that passes over what it crosses, the right one a
// strand that passes under; each press goes on from where the strand ended, also while the other button is down. A
// strand that comes back to its start is closed.

struct SketchSettings {
  int threshold = 12;  ///< pixels from bead to bead
  int auto_split = 0;  ///< long cylinders are split at the end
};
extern SketchSettings sketch_settings;

void sketch_start();
/// Closes the last strand and goes back to the view that was.
void sketch_finish();
void sketch_delete_all();
void sketch_delete_last_bead();
/// Completes the strand; the next press begins a new one.
void sketch_close_component(bool closed);
/// Hides all that is complete, or shows it again.
void sketch_hide_toggle();

void register_sketch_mode();

}  // namespace vortikal
