#pragma once

#include "app/shell/windows.h"

namespace vortikal {

/// Connects to the X server and opens the view window; false when there is no display with OpenGL.
bool open_view_window();
/// What the view window does in the present interaction mode.
const WindowHandlers& view_handlers();
/// The view window's own answer to a new size, and the one of the present mode when the size is the same.
void reshape_view_window(int width, int height);
void reshape_view();
void print_gl_facts();
void register_program_commands();

}  // namespace vortikal
