#pragma once

// Keeps the view and the control panel up to date, so that no command and no handler has to ask for a redraw. Only what
// nobody has started, an idle run or a timer, and the mere touch of the mouse call `redisplay_view`.

#include "core/hooks.h"

namespace vortikal {

/// Something has run that may have changed any module's settings: a command, a click, a key, the end of a run.
void note_possible_change();
/// Raises `dirty` when a parameter has changed since the last look, and tells whether it is up.
bool check_for_dirt();
extern Slot<void()> parameters_changed;
/// Posts a redraw of the view when anything may have changed since the last one.
void redisplay_if_dirty();
/// Posts the redraws that are due since the last look. For the main loop, after every event, timer and line.
void show_changes();
/// The same after a round of idle work. Runs draw at their own pace, so only the lines that they ran count.
void show_idle_changes();
void register_change_watch();

}  // namespace vortikal
