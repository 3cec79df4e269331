#pragma once

#include <span>
#include <string>

namespace vortikal {

/// Opens the Command Window, where lines are typed and what the program says is shown.
void open_command_window();
/// What is said before it opens will be found in it too.
void keep_for_command_window();
/// A key typed in the Command Window, or in another window that has no use for it.
void command_line_key(unsigned char key, int x, int y);
void command_line_special_key(int key, int x, int y);
/// What is typed into the view while the Command Window is out of sight brings it up and becomes its line. The first is
/// asked before the key gets its meaning in the view, the second behind it; true when the line has the key.
bool line_goes_on_from_view(unsigned char key);
bool line_begins_in_view(unsigned char key, bool has_meaning);
/// A row of a table of keys.
struct KeyAction {
  int key;
  void (*run)();
};
/// False for a key that the table doesn't have.
bool run_key(std::span<const KeyAction> table, int key);
/// Runs every line of the clipboard.
void run_pasteboard_commands();
/// The text in front of a typed line.
const std::string& prompt();
/// What the program says also goes to standard output, for somebody who types there.
void also_answer_on_standard_output();

}  // namespace vortikal
