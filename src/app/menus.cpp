/*
 * Builds the pop-up menus in GLUT and turns a chosen line into a typed command. Each entry pairs a
 * label with command text; the text goes into one list shared by the menus, and its index there is
 * the number that GLUT gives back to choose. Colour schemes may be added before or after
 * init_menus has built the menus.
 */
#include "app/menus.h"

#include <vector>

#include <GL/freeglut.h>

#include "app/loop.h"
#include "app/windows.h"
#include "command/command.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

namespace {

struct Entry {
  std::string label, command;
};
std::vector<Entry> colour_schemes = {{"Grey background", "background = 0x444444"},
                                     {"Black background", "background = 0"},
                                     {"White background", "background = 0xffffff"},
                                     {"Dark blue background", "background = 0x402010"}};
const std::vector<Entry> kView = {{"Show from the front", "vscale = 0.35; trx = 0; try = 0; trz = 0; rotate identity"},
                                  {"Larger", "vscale *= 1.25"},
                                  {"Smaller", "vscale /= 1.25"},
                                  {"Full screen", "fullscreen"}};
const std::vector<Entry> kLayout = {{"Large view", "layout 1"},
                                    {"Large Command Window", "layout 2"},
                                    {"Command Window beside the view", "layout 3"},
                                    {"Remember the windows", "layout save"}};

// Zero until init_menus has run; GLUT numbers its menus from 1.
int colour_menu = 0;
/// Every line of all menus, by its number in GLUT.
std::vector<std::string> commands;

// The command is posted as an event and does not run inside GLUT's menu callback. The closure
// holds its own copy of the text, so it doesn't matter if the list grows in the meantime.
void choose(int number) {
  post_event([line = commands[std::size_t(number)]] { execute_typed_line(line); });
}
// Works on GLUT's current menu. The number is taken before the push, so it is the index of the new
// command; removing or reordering commands would make existing lines run the wrong one.
void add_entry(const Entry& entry) {
  glutAddMenuEntry(entry.label.c_str(), int(commands.size()));
  commands.push_back(entry.command);
}
int make_menu(const std::vector<Entry>& entries) {
  const int menu = glutCreateMenu(choose);
  for (const Entry& entry : entries) add_entry(entry);
  return menu;
}

}  // namespace

void init_menus() {
  colour_menu = make_menu(colour_schemes);
  // The submenus are made before the main menu because glutCreateMenu makes its menu the current
  // one, and the entries for help and quitting must go to the main menu.
  const int view = make_menu(kView), layout = make_menu(kLayout);
  const int main_menu = glutCreateMenu(choose);
  glutAddSubMenu("Colour scheme", colour_menu);
  glutAddSubMenu("View", view);
  glutAddSubMenu("Windows", layout);
  add_entry({"Help", "help"});
  add_entry({"Quit", "exit"});
  attach_menu(kCommandWindow, main_menu, false);
  attach_menu(kViewWindow, main_menu, true);
}

void add_colour_scheme_menu_entry(const std::string& label, const std::string& command) {
  // The limit counts the four built-in schemes too, which leaves room for 16 more.
  if (colour_schemes.size() >= 20) return report_message("!Too many entries in menu");
  colour_schemes.push_back({label, command});
  // Before the menus exist it is enough to store the entry, as init_menus makes a line of each
  // stored scheme.
  if (!colour_menu) return;
  // GLUT doesn't allow a menu to be changed while one is open. The entry stays in colour_schemes
  // but gets no line.
  if (menus_in_use()) return report_message("!the menu is open, it shows the entry after the next start");
  // The caller's current menu is put back afterwards, so that its own GLUT menu calls still reach
  // the right one.
  const int before = glutGetMenu();
  glutSetMenu(colour_menu);
  add_entry(colour_schemes.back());
  glutSetMenu(before);
}

}  // namespace vortikal
