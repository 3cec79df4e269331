/*
 * Turns the `button` command of scripts into panel buttons. A line goes through button_command to
 * the flow settings, the short forms or the full form; the last two meet in add_command_button,
 * which finds a place and stores the command line. A click comes back to run_panel_button with the
 * index of that record, so records are switched off and never erased. The flow cursor and the
 * memory of the short forms outlive the single command, so the order of a script's lines decides
 * where its buttons land.
 */
#include "panel/pages/command_buttons.h"

#include <algorithm>
#include <cstdio>
#include <deque>
#include <utility>

#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "panel/pages/panel_pages.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

namespace {

// Bits to be added up: 17 makes a button that works once and is refused if its command is already
// stored. Both 8 and 128 take the button away after its click, and 8 also calls
// set_panel_last_subpanel.
enum ButtonFlag { kOnce = 1, kLabelOnly = 4, kRemoveAndShow = 8, kNoDouble = 16, kRemove = 128 };

struct ButtonCommandRecord {
  StoredLine line;
  int flags;
  PanelObject* object;
  bool active = true;
};
std::deque<ButtonCommandRecord> buttons;  // the place is the argument of the button's callback

/// Buttons without a place of their own flow from left to right and from top to bottom.
struct ButtonCursor {
  double x = 0, y = 0;
  double saved_x = 0, saved_y = 0;
  double vspace = 5, hspace = 5, height = 10;
  int columns = 4;
  char blank = '_';

  // Gaps stand on both sides of a column: four columns with gaps of 5 leave (160 - 25) / 4 =
  // 33.75.
  double column_width() const { return (160 - (columns + 1) * hspace) / columns; }
} flow;

/// What the short forms `button panel`, `button section` and `button LABEL COMMAND` remember.
struct {
  std::string panel = "MAIN";
  double y = -1;
  bool after_section = false;
} brief;

void run_panel_button(int id) {
  ButtonCommandRecord& button = buttons[id];
  const int flags = button.flags;
  PanelObject* object = button.object;
  if (button.active) {
    const StoredLine line = button.line;  // its own command may remove the button
    line.run_at_click();
    if (par.Debug) std::fprintf(stderr, "Button #%d.\n", id);
  }
  // This ends the command but leaves the button on its page, where further clicks run nothing.
  if (flags & kOnce) buttons[id].active = false;
  if (!(flags & (kRemoveAndShow | kRemove))) return;
  // Read now, because the object's mask is overwritten before set_panel_last_subpanel needs it.
  const unsigned panel = object->panels;
  buttons[id].active = false;
  buttons[id].line = {};
  object->panels = panel_mask(kReservedPanel);
  if (!(flags & kRemove)) set_panel_last_subpanel(int(panel));
}

// Here x = -1 takes the next place in the flow and x = -2 the left margin. A width of 0 is one
// column and -n spans n columns with the gaps between them.
struct NewButton {
  std::string panel, label, command;
  double x = -1, y = -1, width = 0, height = 0;
  int flags = 0, subpanel = 0;
};

/// A button for a script that isn't there would only disappoint.
bool script_is_missing(const std::string& command) {
  if (!command.starts_with('<')) return false;
  // From `<demo;draw` this takes `demo`. Without a semicolon the count is huge and substr stops at
  // the end of the text.
  const std::string name = command.substr(1, command.find(';') - 1);
  const FileUse use = running_own_lines() ? FileUse::Own : FileUse::Text;
  if (!find_file_path(name, use).empty() || !find_file_path(add_extension(".vxc", name), use).empty()) return false;
  if (par.Debug) std::fprintf(stderr, "file `%s' not found\n", name.c_str());
  return true;
}

// Each refusal comes before the cursor moves, so a button that isn't added leaves no gap in the
// flow.
void add_command_button(NewButton wanted) {
  if (script_is_missing(wanted.command)) return;
  if (wanted.label.starts_with("BFACF ")) {
    std::fprintf(stderr, " *** Ignoring button with label `%s'\n", wanted.label.c_str());
    return;
  }
  if (wanted.flags & kNoDouble &&
      std::ranges::any_of(buttons, [&](auto& b) { return b.line.text() == wanted.command; })) {
    if (par.Debug) std::fputs("Ignoring this button addition.\n", stderr);
    return;
  }
  const std::optional<int> panel = panel_number_from_name(wanted.panel);
  if (!panel) return;
  // The number becomes a shift in a mask of 32 bits, hence the limit of 31.
  if (wanted.subpanel < 0 || wanted.subpanel > 31) return report_messagef("!Unknown sub-panel `%d'", wanted.subpanel);

  if (wanted.width <= 0) {
    const double columns = std::max(-wanted.width, 1.0);
    wanted.width = columns * flow.column_width() + (columns - 1) * flow.hspace;
  }
  if (wanted.height < 0.0001) wanted.height = flow.height;
  const double row_below = flow.y - flow.vspace - wanted.height;
  if (wanted.x == -2) wanted.x = flow.hspace;
  if (wanted.x >= 0) {
    if (wanted.y < 0) wanted.y = row_below;
  } else if (flow.hspace + wanted.width + flow.x <= 160.0001) {
    // With the defaults, columns start at 5, 43.75, 82.5 and 121.25. The fourth ends with its gap
    // at exactly 160, so the test has a little slack for rounding.
    wanted.x = flow.x;
    if (wanted.y < 0) wanted.y = flow.y;
  } else {
    wanted.x = flow.hspace;
    wanted.y = row_below;
  }
  flow.x = wanted.x + wanted.width + flow.hspace;
  flow.y = wanted.y;

  const unsigned panels = panel_mask(*panel), subpanels = 1u << wanted.subpanel;
  if (wanted.flags & kLabelOnly) {
    new_label(wanted.label, panels, wanted.x, wanted.y, wanted.width, wanted.height, subpanels);
  } else {
    std::ranges::replace(wanted.label, flow.blank, ' ');
    const PackedColour colour = panel_colours.default_button;
    // The size before push_back is the index of the record added below, so nothing may be stored
    // in between.
    PanelObject* object = new_button(nullptr, run_panel_button, int(buttons.size()), wanted.label, {}, colour, colour,
                                     panels, wanted.x, wanted.y, wanted.width, wanted.height, subpanels);
    buttons.push_back({StoredLine(wanted.command), wanted.flags, object});
  }
}

void add_brief_button(const CommandWords& line) {
  if (line.word(1) == "panel") {
    brief.panel = line.word(2);
    brief.y = 275;
  } else if (line.word(1) == "section") {
    add_command_button({.panel = brief.panel,
                        .label = line.word(2),
                        .command = "nop",
                        .x = -2,
                        .y = brief.y,
                        .width = 102,
                        .height = 10,
                        .flags = kLabelOnly});
    brief.y = -1;
    brief.after_section = true;
  } else {
    const std::string& span = line.word(3);
    // A span of `2x` gives '0' - '2' = -2, so two columns; anything without the x gives 0, one
    // column.
    const double width = span.size() > 1 && span[1] == 'x' ? '0' - span[0] : 0;
    add_command_button({.panel = brief.panel,
                        .label = line.word(1),
                        .command = line.word(2),
                        .x = std::exchange(brief.after_section, false) ? -2.0 : -1.0,
                        .y = brief.y,
                        .width = width});
  }
}

// Columns count from 0: with the defaults, 2 gives 2 * 33.75 + 3 * 5 = 82.5. Set `hspace` and
// `Nbuttons` first, since the place is worked out at once.
void column_option(const CommandWords& line) {
  const double column = line.real(2);
  flow.x = column * flow.column_width() + (column + 1) * flow.hspace;
}
/// `button NAME VALUE` for the flow of buttons.
const OptionWord<> kFlowOptions[] = {
    {"vspace", [](const CommandWords& line) { flow.vspace = line.real(2); }},
    {"hspace", [](const CommandWords& line) { flow.hspace = line.real(2); }},
    {"Nbuttons", [](const CommandWords& line) { flow.columns = std::max(line.integer(2), 1); }},
    {"height", [](const CommandWords& line) { flow.height = line.real(2); }},
    {"pos", column_option},
    {"blank", [](const CommandWords& line) { flow.blank = line.word(2)[0]; }}};

void button_command(const CommandWords& line) {
  if (line.count() < 2) {
    // There is one saved place, not a stack: a second push overwrites the first, and pop can be
    // repeated.
    if (match_abbrev(line.word(1), "push"))
      flow.saved_x = flow.x, flow.saved_y = flow.y;
    else if (match_abbrev(line.word(1), "pop"))
      flow.x = flow.saved_x, flow.y = flow.saved_y;
    else
      output_text("not enough arguments\n");
    return;
  }
  if (run_option(kFlowOptions, line, match_whole)) return;
  if (line.count() < 4) return add_brief_button(line);
  add_command_button({line.word(1), line.word(2), line.word(3), line.real(4), line.count() < 5 ? 0 : line.real(5),
                      line.real(6), line.real(7), line.integer(8), line.integer(9)});
}

}  // namespace

void register_command_buttons() {
  register_command("button", button_command);
}

}  // namespace vortikal
