#pragma once

namespace vortikal {

struct TxtObject;

/// Runs the object's command line as a click does: in its group it becomes the selected one.
void txt_run_action(const TxtObject& object);
/// Texts and the cursor are shown again, for as long as the mouse then stays still.
void txt_wake();

/// Draws the texts in each frame, lets time pass for them and hands clicks to the buttons.
void register_txt_drawing();

}  // namespace vortikal
