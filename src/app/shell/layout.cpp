#include "app/shell/layout.h"

#include <algorithm>
#include <optional>

#include "app/shell/command_window.h"
#include "app/shell/shell_options.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "core/files.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"

namespace vortikal {

namespace {

// Pixels. A place is the corner of the window manager's frame and the size of what lies inside it.
constexpr int kMargin = 8, kTitleBar = 30, kTop = 15;
constexpr int kLowestHelp = 290;
constexpr int kLayouts = 3;

constexpr std::pair<const char*, int> kNamedWindows[] = {{"view", kViewWindow},
                                                         {"panel", kPanelWindow},
                                                         {"commands", kCommandWindow},
                                                         {"help", kHelpWindow},
                                                         {"map", kMapWindow}};

/// Where the user wants the Help window, which opens only when it is asked for.
std::optional<WindowPlace> help_place;

/// No window covers another: the help is read while its lines are typed, and they act on the view and the panel.
WindowPlace place_in_layout(int index, bool with_help) {
  const int width = screen_width(), height = screen_height();
  if (shell_options.exhibit) return {0, 0, width, height};
  // The control panel is a column of fixed proportions at the right edge; the others share what is left of it.
  const int panel_width = std::min(428, std::min((height - kTop - kTitleBar) * 429 / 827, width / 3));
  const WindowPlace panel{width - kMargin - panel_width, kTop, panel_width, panel_width * 827 / 429};
  if (index == kPanelWindow) return panel;

  const bool beside_panel = shell_options.panels && !shell_options.panel_in_view;
  const WindowPlace room{kMargin, kTop, (beside_panel ? panel.x : width) - 2 * kMargin,
                         height - kTop - kTitleBar - kMargin};
  WindowPlace view = room, commands = room, help = room;
  const auto put_below = [&](WindowPlace& upper, WindowPlace& lower, int lower_height) {
    lower.height = lower_height;
    upper.height = room.height - lower_height - kTitleBar - kMargin;
    lower.y = upper.y + upper.height + kTitleBar + kMargin;
  };
  if (shell_options.tiling == 3) {
    commands.width = help.width = room.width * 2 / 5;
    view.width = room.width - commands.width - kMargin;
    view.x += commands.width + kMargin;
    view.height = std::min(view.height, view.width);  // the link is scaled to the height
    if (with_help) put_below(help, commands, room.height * 2 / 5);
  } else {
    const int share = (room.height + kTitleBar) * (shell_options.tiling == 2 ? 55 : 28) / 100;
    const int lowest = with_help ? std::min(kLowestHelp, room.height * 2 / 5) : 70;
    put_below(view, commands, std::max(lowest, std::min(share, 640) - kTitleBar));
    help = commands;
    help.width = std::min(640, room.width * 11 / 20);
    help.x += room.width - help.width;
    if (with_help) commands.width -= help.width + kMargin;
  }
  return index == kViewWindow ? view : index == kCommandWindow ? commands : help;
}

void place_all() {
  help_place.reset();
  if (!shell_options.exhibit) {  // they may have been closed
    if (shell_options.panels && !windows[kPanelWindow].open) open_panel_window();
    open_command_window();
  }
  for (int index : {kViewWindow, kPanelWindow, kCommandWindow, kHelpWindow})
    set_window_place(index, window_place(index));
}

/// A place on a screen that is missing now would be out of reach.
WindowPlace within_reach(WindowPlace place) {
  constexpr int kHandle = 80;  // of the title bar
  const int width = screen_width(), height = screen_height();
  if (place.x > width - kHandle || place.x + place.width < kHandle)
    place.x = std::clamp(place.x, 0, std::max(width - kMargin - place.width, 0));
  if (place.y > height - kHandle || place.y < 0)
    place.y = std::clamp(place.y, 0, std::max(height - kTitleBar - kMargin - place.height, 0));
  return place;
}

void place_help(const WindowPlace& place) {
  if (!size_is_possible(place.width, place.height)) return;
  help_place = place;
  set_window_place(kHelpWindow, place);
  share_room_with_help();  // the others may have been remembered beside it
}

void save_layout() {
  update_window_geometry();
  OutputFile file("&layout.vxc");
  if (!file) return;
  // The layout comes first, since it tells where windows open later.
  file.printf("%% Places of the windows, written by `layout save'\nlayout %d\n", shell_options.tiling);
  for (const auto& [name, index] : kNamedWindows) {
    const WindowRecord& window = windows[std::size_t(index)];
    std::optional<WindowPlace> place;
    if (index == kHelpWindow) place = help_place;
    if (window.open) place = {window.x, window.y, window.width, window.height};
    if (place) file.printf("layout %s %d %d %d %d\n", name, place->x, place->y, place->width, place->height);
  }
  if (file.commit()) output_text("the windows will open where they are now\n");
}

/// layout; layout N; layout save; layout WINDOW X Y WIDTH HEIGHT
void layout_command(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.kind(1) == kInteger || line.count() == 0) {
    const int wanted = line.count() ? line.integer(1) : shell_options.tiling;
    if (wanted < 1 || wanted > kLayouts) return report_messagef("!there are layouts 1 to %d", kLayouts);
    shell_options.tiling = wanted;
    return place_all();
  }
  if (line.word(1) == "save") return save_layout();
  for (const auto& [name, index] : kNamedWindows)
    if (match_abbrev(line.word(1), name) && line.numeric(2, 5)) {
      const WindowPlace place = within_reach({line.integer(2), line.integer(3), line.integer(4), line.integer(5)});
      return index == kHelpWindow ? place_help(place) : set_window_place(index, place);
    }
  report_message("!usage: layout, layout N, layout save or layout WINDOW X Y WIDTH HEIGHT");
}

}  // namespace

WindowPlace window_place(int index) {
  if (index == kHelpWindow && help_place) return *help_place;
  return place_in_layout(index, index == kHelpWindow || windows[kHelpWindow].open);
}

void share_room_with_help() {
  if (shell_options.exhibit) return;
  for (int index : {kViewWindow, kCommandWindow}) {
    const WindowPlace before = place_in_layout(index, !windows[kHelpWindow].open), wanted = window_place(index);
    const auto has_size = [&window = windows[std::size_t(index)]](const WindowPlace& place) {
      return window.width == place.width && window.height == place.height;
    };
    if (has_size(before) && !has_size(wanted)) set_window_place(index, wanted);
  }
}

void register_layout_command() {
  register_command("layout", layout_command);
}

}  // namespace vortikal
