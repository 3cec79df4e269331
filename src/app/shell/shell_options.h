#pragma once

#include <string>
#include <vector>

namespace vortikal {

/// How the program was started. Modules read what concerns them.
struct ShellOptions {
  bool graphics = true;         ///< wanted; whether there is a display, `program.graphics` tells
  bool standard_input = false;  ///< with windows, commands come from standard input too
  bool echo = false;            ///< the lines of standard input are shown
  bool panels = true;           ///< there is a control panel
  bool panel_in_view = false;   ///< the control panel is a part of a root window
  bool exhibit = false;         ///< no control panel, Command Window and menus
  bool developer = false;
  bool hide_cursor = false;  ///< never a cursor in the view
  bool quad_buffer_stereo = false, split_stereo = false;
  bool accumulation = false, stencil = false;  ///< buffers asked for
  bool shared_memory = false;
  int tiling = 1;                       ///< which layout of the windows
  std::string command;                  ///< runs first
  std::string folder;                   ///< where the program works
  std::vector<std::string> parameters;  ///< "NAME = VALUE" lines
};
inline ShellOptions shell_options;

}  // namespace vortikal
