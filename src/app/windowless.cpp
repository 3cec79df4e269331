// The service functions of the shell as they behave without windows.

#include "app/display.h"
#include "app/modes.h"
#include "app/timers.h"
#include "app/windows.h"
#include "core/program.h"

namespace vortikal {

// Defined here so that code which indexes it links; no function of this variant fills it in.
std::array<WindowRecord, 10> windows;

// Makes no window current, so the destructor has none to give back.
CurrentWindow::CurrentWindow(int) : outer_(0) {}
CurrentWindow::~CurrentWindow() {}
void redisplay_window(int) {}
void check_gl_error(const char*) {}
void update_window_geometry() {}
void set_window_size(int, int, int) {}
int screen_width() { return 0; }
int screen_height() { return 0; }
void set_view_cursor(int) {}
void set_prompt(const std::string&) {}
void show_help_text(const std::string&, const std::string&) {}
void draw_text(const std::string&, const Vector3&) {}
void draw_text_font(int, const std::string&, const Vector3&) {}
void draw_label_3d(const std::string&, const Vector3&) {}
// Takes each byte as 8 wide whatever the font: "axis" measures 32, and a letter of two UTF-8 bytes
// counts as 16.
int text_width(int, const std::string& text) { return 8 * int(text.size()); }
int text_width_current(const std::string& text) { return 8 * int(text.size()); }

// Drops the function, as there is no OpenGL context in which it could run.
void on_graphics_start(void (*)()) {}

namespace {
// A mode that is set can be read back, though no handlers belong to it.
int mode_now = 0;
}
void register_interaction_mode(int, const InteractionModeRecord&) {}
void set_interaction_mode(int mode) { mode_now = mode; }
int interaction_mode() { return mode_now; }
void set_passive_motion_handler(void (*)(int, int)) {}
void on_mouse(InputStep, bool (*)(const MouseEvent&)) {}
void on_motion(InputStep, bool (*)(int, int)) {}
void on_key(InputStep, bool (*)(const KeyEvent&)) {}

void tfunction_schedule(const std::string&, double, int, double) {}
void cancel_timed_commands() {}
// The function is neither kept nor run at once, so callers can't count on its effects here.
void after_delay(double, void (*)()) {}
void set_idle_command(const std::string&) {}
bool draw_panel_when_idle() { return true; }
void run_due_commands() {}

}  // namespace vortikal
