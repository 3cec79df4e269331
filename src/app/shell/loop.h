#pragma once

#include <functional>
#include <optional>
#include <string>
#include <utility>

namespace vortikal {

/// Keeps something that the user did until no command is running. Outside a running command that is at once. One that
/// interrupts also ends the command that runs before it.
void post_event(std::function<void()> event, bool interrupts = false);
/// The event that is handled now has ended the command that ran before it.
bool key_has_ended_command();
/// Handles windows, timed commands, idle work and, when asked, the lines of standard input, until the program shall
/// end. Without anything to do it sleeps.
/// Gives the exit status: 0, or 128 and the number of the signal that has cut the run short.
int run_main_loop(bool standard_input);
/// For a command that reads on from standard input: what has been read already, up to the end of its next line.
std::string take_input_read_ahead();
/// Lets the main loop look again before it sleeps.
void wake_main_loop();
/// Handles what the windows have sent and draws what was posted, without running commands. When nothing has come yet,
/// it may sleep so many seconds for something.
void answer_windows(double patience = 0);
/// The user holds no key, and the windows have heard of every release that they will hear of.
bool all_keys_are_up();
/// Where the mouse is, seen from the current window; nothing while a button is held.
std::optional<std::pair<int, int>> free_mouse_place();
/// The window manager brings the current window to the front.
void ask_for_keyboard();
/// It lets the current window fill the screen, or go back. GLUT would ask for whatever window has had the last event.
void ask_for_full_screen(bool full);
/// The windows answer while nothing else runs.
bool at_rest();

}  // namespace vortikal
