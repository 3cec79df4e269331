#include "app/shell/menus.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include <GL/freeglut.h>

#include "app/shell/flat_drawing.h"
#include "app/shell/shell_options.h"
#include "app/shell/windows.h"
#include "command/trust.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

Slot<void()> draw_panel_overlay;

namespace {

struct Entry {
  std::string label;
  StoredLine command;
  std::vector<Entry> below = {};  // a menu that opens beside it
};

std::vector<Entry> main_menu = {
    {"Colour scheme",
     {},
     {{"Grey background", {"background = 0x444444"}},
      {"Black background", {"background = 0"}},
      {"White background", {"background = 0xffffff"}},
      {"Blue background", {"background = 0x402818"}}}},
    {"View",
     {},
     {{"Show from the front", {"rotate identity; trx = 0; try = 0; trz = 0"}},
      {"Larger", {"vscale *= 1.25"}},
      {"Smaller", {"vscale /= 1.25"}},
      {"Full screen", {"fullscreen"}}}},
    {"Windows",
     {},
     {{"Large view", {"layout 1"}},
      {"Large Command Window", {"layout 2"}},
      {"Command Window at the left", {"layout 3"}},
      {"Remember the places", {"layout save"}}}},
    {"Help", {"help"}},
    {"Extras", {}, {{"Listen to other programs", {"notify listen on"}}, {"Stop listening", {"notify listen off"}}}},
    {"Quit", {"exit"}}};

/// One open menu; the next level belongs to the marked entry.
struct Level {
  const std::vector<Entry>* entries;
  int x, y;  // upper left corner, y downwards
  int marked = -1;
  int width() const {
    std::size_t longest = 0;
    for (const Entry& entry : *entries) longest = std::max(longest, entry.label.size());
    return window_font().width * int(longest + 4);
  }
  static int row() { return window_font().height + 4; }
  int height() const { return row() * int(entries->size()) + 8; }
  bool holds(int px, int py) const { return px >= x && px < x + width() && py >= y && py < y + height(); }
};
std::vector<Level> levels;
int window_of_menu = -1;
int opened_x = 0, opened_y = 0;  ///< by a click here

/// Opens a level at the right of its owner, the level before or the mouse, which ends at `owner_x` at the left. Without
/// room there it opens at the left, so that it covers neither, as far as the window allows.
void add_level(const std::vector<Entry>& entries, int owner_x, int x, int y) {
  Level level{&entries, x, y};
  const WindowRecord& window = windows[std::size_t(window_of_menu)];
  if (x + level.width() > window.width && owner_x > window.width - x) x = owner_x - level.width();
  level.x = std::max(0, std::min(x, window.width - level.width()));
  level.y = std::max(0, std::min(y, window.height - level.height()));
  levels.push_back(level);
}
void close_menu() {
  levels.clear();
  redisplay_window(window_of_menu);
}

/// The entry under the pointer; it is marked, and its own menu opens.
const Entry* mark(int x, int y) {
  const auto level = std::find_if(levels.rbegin(), levels.rend(), [&](const Level& l) { return l.holds(x, y); });
  if (level == levels.rend()) return nullptr;
  const int row = std::clamp((y - level->y - 4) / Level::row(), 0, int(level->entries->size()) - 1);
  const Entry& entry = (*level->entries)[std::size_t(row)];
  if (level->marked != row) {
    level->marked = row;
    const Level owner = *level;
    levels.erase(level.base(), levels.end());
    if (!entry.below.empty())
      add_level(entry.below, owner.x + 2, owner.x + owner.width() - 2, owner.y + row * Level::row());
    redisplay_window(window_of_menu);
  }
  return &entry;
}

}  // namespace

void add_colour_scheme_menu_entry(const std::string& label, const std::string& command) {
  std::vector<Entry>& schemes = main_menu[0].below;
  if (schemes.size() >= 20) return report_message("!Too many entries in menu");
  schemes.push_back({label, command});
}

void open_menu(int window, int x, int y) {
  if (shell_options.exhibit) return;
  if (!levels.empty()) close_menu();
  window_of_menu = window;
  add_level(main_menu, x - 2, x + 2, y + 2);
  opened_x = x, opened_y = y;
  redisplay_window(window);
}

void draw_menu(int window) {
  if (levels.empty() || window != window_of_menu) return;
  const int width = glutGet(GLUT_WINDOW_WIDTH), height = glutGet(GLUT_WINDOW_HEIGHT);
  const FlatDrawing flat(width, height);
  for (const Level& level : levels) {
    set_ink(Ink::Bar);
    fill_rectangle(level.x, height - level.y - level.height(), level.width(), level.height());
    set_ink(Ink::Raised);
    fill_rectangle(level.x + 1, height - level.y - level.height() + 1, level.width() - 2, level.height() - 2);
    for (int row = 0; row < int(level.entries->size()); ++row) {
      const Entry& entry = (*level.entries)[std::size_t(row)];
      const int bottom = height - level.y - 4 - (row + 1) * Level::row();
      set_ink(Ink::Marked);
      if (row == level.marked) fill_rectangle(level.x + 1, bottom, level.width() - 2, Level::row());
      set_ink(Ink::Text);
      draw_row(entry.label, level.x + window_font().width, bottom + 2);
      if (!entry.below.empty()) draw_row(">", level.x + level.width() - 2 * window_font().width, bottom + 2);
    }
  }
}

bool menu_takes_mouse(int window, int button, int state, int x, int y) {
  static int pressed = -1;  // over a menu, so the release is no one else's, even when the menu has closed
  const bool released = state == GLUT_UP && button == pressed;
  if (state == GLUT_UP) pressed = -1;
  if (levels.empty()) return released;
  if (button > GLUT_RIGHT_BUTTON) return true;  // the wheel
  if (state == GLUT_DOWN) pressed = button;
  // In a narrow window the menu lies under the mouse, and the click that has opened it chooses nothing.
  constexpr int kStill = 3;  // pixels
  const bool same_click =
      button != GLUT_LEFT_BUTTON && std::abs(x - opened_x) <= kStill && std::abs(y - opened_y) <= kStill;
  const Entry* entry = window == window_of_menu && !same_click ? mark(x, y) : nullptr;
  if (!entry && state == GLUT_DOWN) close_menu();
  if (entry && state == GLUT_UP && !entry->command.empty()) {
    const StoredLine line = entry->command;
    close_menu();
    line.run_at_click();
  }
  return true;
}
bool menu_takes_motion(int window, int x, int y) {
  if (levels.empty() || window != window_of_menu) return false;
  mark(x, y);
  return true;
}
bool menu_takes_escape() {
  if (levels.empty()) return false;
  close_menu();
  return true;
}

}  // namespace vortikal
