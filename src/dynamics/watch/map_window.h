#pragma once

namespace vortikal {

/// Opens the window of the proximity map, or gives the open one a new size.
void map_open_window(int width, int height);
void map_close_window();
bool map_window_is_open();
void map_redisplay();

}  // namespace vortikal
