// Where the windows stand.

#include <algorithm>

#include "app/command_window.h"
#include "app/startup.h"
#include "app/windows.h"
#include "command/command.h"
#include "core/files.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"

namespace vortikal {

namespace {

// Pixels left free: kMargin at the screen's edges and between neighbouring windows, kTitleBar in
// addition above a window that stands under another one, kTop above the upper row.
constexpr int kMargin = 8, kTitleBar = 30, kTop = 15;  // pixels
constexpr int kLayouts = 3;

struct NamedWindow {
  const char* name;
  int index;
};
// The names serve both ways, to read a typed line and to write the saved one. An abbreviation goes
// to the first row that it matches, so the order of the rows counts.
const NamedWindow kNamedWindows[] = {{"view", kViewWindow},
                                     {"panel", kPanelWindow},
                                     {"commands", kCommandWindow},
                                     {"help", kHelpWindow},
                                     {"map", kMapWindow}};

void place_all() {
  if (!shell_options.exhibit) open_command_window();  // it may have been closed
  // Help and the map are left where they are. The tiling reaches window_place through
  // shell_options, so it must be set before this call.
  for (int index : {kViewWindow, kPanelWindow, kCommandWindow}) set_window_place(index, window_place(index));
}

void save_layout() {
  // The lines below are written from the window records, so these are brought up to date first.
  update_window_geometry();
  OutputFile file("&layout.vxc");
  if (!file) return;
  file.printf("%% Places of the windows, written by `layout save'\n");
  // Each open window but the help gives one line that layout_command can read back, such as
  // "layout view 8 15 1468 724".
  for (const auto& [name, index] : kNamedWindows)
    if (const WindowRecord& window = windows[std::size_t(index)]; window.open && index != kHelpWindow)
      file.printf("layout %s %d %d %d %d\n", name, window.x, window.y, window.width, window.height);
  if (file.commit()) output_text("the windows will open where they are now\n");
}

/// layout; layout N; layout save; layout WINDOW X Y WIDTH HEIGHT
void layout_command(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.kind(1) == kInteger || line.count() == 0) {
    const int wanted = line.count() ? line.integer(1) : shell_options.tiling;
    // The range is tested before the number is stored, so a wrong one leaves the present tiling as
    // it was. A bare "layout" applies the stored tiling again, which brings moved windows back.
    if (wanted < 1 || wanted > kLayouts) return report_messagef("!there are layouts 1 to %d", kLayouts);
    shell_options.tiling = wanted;
    return place_all();
  }
  if (line.word(1) == "save") return save_layout();
  for (const auto& [name, index] : kNamedWindows)
    if (match_abbrev(line.word(1), name) && line.numeric(2, 5))
      return set_window_place(index, {line.integer(2), line.integer(3), line.integer(4), line.integer(5)});
  report_message("!usage: layout, layout N, layout save or layout WINDOW X Y WIDTH HEIGHT");
}

// Tells the forms that only move windows from "save", which writes a file. The word is excluded by
// name because layout_command saves on that word alone, even if four numbers follow it.
bool harmless_layout(const CommandWords& line) {
  return line.count() == 0 || line.kind(1) == kInteger || (line.numeric(2, 5) && line.word(1) != "save");
}

}  // namespace

// Only computes a place from the screen and the options; set_window_place does the moving. An
// exhibit gives the whole screen to whichever window is asked for.
WindowPlace window_place(int index) {
  const int width = screen_width(), height = screen_height();
  if (shell_options.exhibit) return {0, 0, width, height};
  // The control panel is a column of fixed proportions at the right edge; the others share what is left of it.
  const int panel_width = std::min(428, std::min((height - kTop - kTitleBar) * 429 / 827, width / 3));
  // The products come before the divisions, since these are integers. On a screen of 1920 x 1080
  // the width is min(428, 536, 640) = 428, the height 428 * 827 / 429 = 825 and x = 1920 - 8 - 428
  // = 1484.
  const WindowPlace panel{width - kMargin - panel_width, kTop, panel_width, panel_width * 827 / 429};
  if (index == kPanelWindow) return panel;

  // The column of the panel is kept free only while the panel has a window of its own. In the
  // example the room is then 1484 - 16 = 1468 wide and ends at 1476, one margin before the panel;
  // its height is 1057.
  const WindowPlace room{
      kMargin, kTop, shell_options.panels && !shell_options.panel_in_view ? panel.x - 2 * kMargin : width - 2 * kMargin,
      height - kTop - kMargin};
  WindowPlace view = room, commands = room;
  if (shell_options.tiling == 3) {
    // With a room of 1468 the commands get 587 and the view 873, starting at x = 603, so that both
    // together end at 1476 again.
    commands.width = room.width * 2 / 5;
    view.width = room.width - commands.width - kMargin;
    view.x += commands.width + kMargin;
  } else {
    // In layout 1 a room 1057 high gives the commands 295 and the view 1057 - 295 - 38 = 724. The
    // commands then start at y = 777 and end at 1072, one margin above the bottom of the screen.
    commands.height = std::clamp(room.height * (shell_options.tiling == 2 ? 55 : 28) / 100, 100, 640);
    view.height = room.height - commands.height - kTitleBar - kMargin;
    commands.y = view.y + view.height + kTitleBar + kMargin;
  }
  // An index that is none of the three tiled windows falls through to the place for texts at the
  // lower right.
  if (index == kViewWindow) return view;
  if (index == kCommandWindow) return commands;
  // A text to read while typing what it tells: in the corner where it hides neither the link nor the typed line.
  const int text_width = std::min(640, width - 2 * kMargin), text_height = std::clamp(height * 2 / 5, 300, 520);
  return {width - kMargin - text_width, height - kMargin - text_height, text_width, text_height};
}

void register_layout_command() {
  register_command("layout", layout_command, harmless_layout);
}

}  // namespace vortikal
