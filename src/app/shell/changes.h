#pragma once

// Keeps the view and the control panel up to date, so that no command and no handler has to ask for a redraw.

namespace vortikal {

/// Something has run that may have changed any module's settings: a command, a click, a key, the end of a run.
void note_possible_change();
/// The view shows everything as it is now.
void note_view_drawn();
/// Posts the redraws that are due since the last look. For the main loop, after every event, timer and line.
void show_changes();
/// The same after a round of idle work. Runs draw at their own pace, so only the lines that they ran count.
void show_idle_changes();
void register_change_watch();

}  // namespace vortikal
