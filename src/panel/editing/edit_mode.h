#pragma once

#include <string>

namespace vortikal {

// Manipulation mode: the left button edits the item under the mouse; on the background it turns the view, as the other
// buttons do always. It is on while the Edit page is shown, and while the link relaxes with the parameter `drag`.

void set_manipulate_callbacks(bool on);
/// The mouse pulls beads of a relaxing link.
void set_drag_mode(bool on);
bool manipulating();

int edit_action();
/// For as long as a key is held; the items under the mouse are marked for it at once.
void set_edit_action(int action);
/// Goes back to the action that the user has chosen, when no button is down, else at its release.
void restore_edit_action();
bool mouse_button_down();

/// Stores a step of undo before the first change from a press to its release.
void edit_checkpoint();
/// The edit of this moment has brought strands too near to each other, which the user doesn't allow.
bool edit_made_link_unsafe();
void restore_link_before_edit();

/// Runs at every press (with 0 behind it) and release (0, then 1) on an item; shorter than 4 letters: not at all.
void set_click_callback(const std::string& line);

void register_edit_mode();

}  // namespace vortikal
