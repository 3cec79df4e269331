#pragma once

namespace vortikal {

/// GLUT drops typed letters beyond Latin-1, and a file would get another name than the one that was typed. From now on
/// this hears of them, except for those typed into the current window.
void on_lost_letter(void (*function)());

}  // namespace vortikal
