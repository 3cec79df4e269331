#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>

#include "core/hooks.h"
#include "core/vector.h"

namespace vortikal {

struct WindowRecord {
  int id = 0;  ///< of GLUT; 0: not open
  int x = 0, y = 0, width = 0, height = 0;
  bool open = false;
  int mouse_width = 0, mouse_height = 0;              ///< half the width in split stereo
  double min_x = 0, min_y = 0, max_x = 0, max_y = 0;  ///< relative placement in panel units
  double units_per_pixel_x = 1, units_per_pixel_y = 1;
  std::string name;
};
enum WindowIndex {
  kViewWindow = 0,
  kPanelWindow = 1,
  kCommandWindow = 2,
  kRootWindow = 3,
  kHelpWindow = 4,
  kMapWindow = 5
};
extern std::array<WindowRecord, 10> windows;
/// Runs the drawing of a window's frame. When something stops it, the next one comes after the next change. What fails
/// in one frame fails in the next ones too, so it is told once.
void run_frame(int index, const std::function<void()>& draw);
/// How many frames were stopped so far.
extern int stopped_frames;

struct WindowPlace {
  int x = 0, y = 0, width = 0, height = 0;
};
/// Where a window of the table opens, so that they stand beside each other on any screen.
WindowPlace window_place(int index);

/// What a window does; empty members do nothing. The window is current in all of them. Only `display` and `reshape` run
/// in GLUT's callbacks, at any moment that a long command lets windows answer. The others wait until no command is
/// running, so they may run commands themselves. The buffers are swapped after `display`.
struct WindowHandlers {
  void (*display)() = nullptr;
  void (*reshape)(int width, int height) = nullptr;
  void (*mouse)(int button, int state, int x, int y) = nullptr;
  void (*motion)(int x, int y) = nullptr;
  void (*passive_motion)(int x, int y) = nullptr;
  void (*keyboard)(unsigned char key, int x, int y) = nullptr;
  void (*keyboard_up)(unsigned char key, int x, int y) = nullptr;
  void (*special)(int key, int x, int y) = nullptr;
  void (*close)() = nullptr;  ///< by the user; the window is gone already
};
/// False after a message when there are no windows, for commands that would do nothing then.
bool windows_exist_for(std::string_view command);
/// False after a message for a window that is too large.
bool size_is_possible(int width, int height);
/// Opens a window of the table, or shows it again when it is open. False without graphics.
bool open_window(int index, const std::string& title, const WindowPlace& place, const WindowHandlers& handlers);
void close_window(int index);
/// Takes a window off the screen; it counts as open.
void hide_window(int index);
/// Draws the current window at once, also while it is hidden.
void draw_current_window();

/// Makes a window current while it lives and then puts back the one that was. Every GL or GLUT call that isn't made
/// from the window's own callback stands under one of these.
class CurrentWindow {
 public:
  explicit CurrentWindow(int glut_id);
  ~CurrentWindow();
  CurrentWindow(const CurrentWindow&) = delete;
  CurrentWindow& operator=(const CurrentWindow&) = delete;

 private:
  int outer_;
};

/// Posts a redisplay. Call this and not glutPostRedisplay, of which an idle program takes no notice.
void redisplay_window(int index);
void check_gl_error(const char* label);
/// Reads position and size of every open window back.
void update_window_geometry();
/// Waits until the window has the size, as far as the window manager allows it.
void set_window_size(int index, int width, int height);
void set_window_place(int index, const WindowPlace& place);
/// The view covers the other windows.
bool view_fills_screen();
void toggle_full_screen();
/// When somebody has asked for it; false otherwise.
bool leave_full_screen();
/// Opens the control panel at the start.
extern Slot<void()> open_panel_window;
void register_layout_command();
int screen_width();
int screen_height();
/// 0 the normal cursor, 1 hidden.
void set_view_cursor(int state);
/// Sets the text in front of a typed line.
void set_prompt(const std::string& text);
/// Shows a text of the installation in the help window.
void show_help_text(const std::string& title, const std::string& text);

// Text in the current window. Fonts: 1 Helvetica 12, 2 Helvetica 18, 3 Times 24, 4 Times 10, 5 9 x 15, 10 Helvetica
// 10, others 8 x 13.

void draw_text(const std::string& text, const Vector3& at);  ///< in the font that `font` chose
void draw_text_font(int font, const std::string& text, const Vector3& at);
/// "^" and "_" raise and lower, a backquote and H, h, T or P choose a font.
void draw_label_3d(const std::string& text, const Vector3& at);
int text_width(int font, const std::string& text);
int text_width_current(const std::string& text);
int text_height_current();  ///< from one line to the next
/// Chooses the font of `draw_text`; 21 switches the texts of the view off.
void set_text_font(int font);
/// UTF-8 as the fonts have it, with a sign for letters that they don't have.
std::string latin1_text(std::string_view text, char other = '?');
std::string utf8_text(std::string_view latin1);

}  // namespace vortikal
