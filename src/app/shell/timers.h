#pragma once

#include <string>

namespace vortikal {

/// Runs a command line once after a delay in seconds; with an interval above 0 again and again.
void tfunction_schedule(const std::string& command, double delay, int group = 0, double interval = 0);
/// The same for a script of the program; see `read_own_script`.
void schedule_own_script(const std::string& name, double delay);
void cancel_timed_commands();
/// Calls a function once after a delay; for blinking, double clicks and the like.
void after_delay(double seconds, void (*function)());
/// The line that runs in every idle moment of normal viewing; empty for none. `ended` is called when anybody takes
/// the line away or sets another.
void set_idle_command(const std::string& line, void (*ended)() = nullptr);
bool has_idle_command();
/// Runs it; false when there is none.
bool run_idle_command();
/// Whether runs redraw the control panel.
bool draw_panel_when_idle();

// For the main loop.

/// Runs what is due; false when there was nothing.
bool run_due_commands();
double seconds_to_next_command();  ///< below 0: there is none
void register_timer_commands();

}  // namespace vortikal
