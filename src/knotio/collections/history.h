#pragma once

#include <functional>
#include <string>

#include "core/hooks.h"

namespace vortikal {

// Command lines and shapes that the user may want to go back to. Each remembers the page of the control panel and how
// the view was zoomed and shifted.

/// The function puts back the settings that the line was made from, before it runs again.
void history_save_command(const std::string& line, std::function<void()> prepare = nullptr);
/// False when no entry was made. Whoever goes back to the knot runs `show` after it has come.
bool history_save_knot(std::function<void()> show = nullptr);

void history_back();
void history_forward();
/// Whether there is something to go back to, or forward to.
bool history_has_older();
bool history_has_newer();
/// Called after every change of these answers.
extern Slot<void()> history_moved;

void register_history();

}  // namespace vortikal
