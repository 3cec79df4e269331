#pragma once

#include "core/hooks.h"
#include "core/vector.h"

namespace vortikal {

struct TxtObject;

/// Called before a click on a button does its work.
extern Slot<void()> text_button_pressed;
/// Runs the object's command line as a click does: in its group it becomes the selected one.
void txt_run_action(const TxtObject& object);
/// Texts and the cursor are shown again, for as long as the mouse then stays still.
void txt_wake();

/// The point of the scene where a text is seen; the origin when there is no such text.
Vector3 txt_world_position_by_id(int id);

/// Draws the texts in each frame, lets time pass for them and hands clicks to the buttons.
void register_txt_drawing();

}  // namespace vortikal
