/*
 * Runs the `panel` command, which looks up the word after it in a table of options and hands the
 * whole line to that option's handler, and the smaller `alert` and `ppp` commands. The handlers
 * change shared panel state such as the colours, the page and the angle. Panels and subpanels are
 * numbers in commands but single-bit masks inside, so a subpanel number is checked against its
 * range before it becomes a shift. At exit a memo is written as a script of the same commands,
 * which brings the page back when it is run.
 */
#include "panel/pages/panel_command.h"

#include "app/shell/display.h"
#include "app/shell/menus.h"
#include "app/shell/shell_options.h"
#include "app/shell/text_switch.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "panel/pages/panel_eps.h"
#include "panel/pages/panel_pages.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

namespace {

constexpr int kLayoutVersion = 7;  // of the tabs; an older memo is not for this panel
bool memo_on = true;

// Colours.

using ColourRole = PackedColour PanelColours::*;
// Each colour stands here once, with the word that scripts use for it. The inversion in
// `colour_option` relies on this: in the table below `bgcolour` occurs three times and `high`
// twice, and a second XOR would undo the first.
const OptionWord<ColourRole> kScriptColours[] = {
    {"svalue", &PanelColours::svalue},    {"sbox", &PanelColours::sbox},     {"sbutton", &PanelColours::sbutton},
    {"label", &PanelColours::label},      {"rbfill", &PanelColours::rbfill}, {"rbborder", &PanelColours::rbborder},
    {"press", &PanelColours::press},      {"high", &PanelColours::high},     {"low", &PanelColours::default_button},
    {"highlab", &PanelColours::highlab},  {"lowlab", &PanelColours::lowlab}, {"ghost", &PanelColours::ghost},
    {"bgcolour", &PanelColours::bgcolour}};

/// In the order in which an abbreviation is tried. The second role is null where there is only one.
const OptionWord<ColourRole[2]> kColourWords[] = {{"svalue", {&PanelColours::svalue}},
                                                  {"background", {&PanelColours::bgcolour}},
                                                  {"bgcolor", {&PanelColours::bgcolour}},
                                                  {"bgcolour", {&PanelColours::bgcolour}},
                                                  {"sbox", {&PanelColours::sbox}},
                                                  {"sbutton", {&PanelColours::sbutton}},
                                                  {"label", {&PanelColours::label}},
                                                  {"rbfill", {&PanelColours::rbfill}},
                                                  {"rbborder", {&PanelColours::rbborder}},
                                                  {"ghost", {&PanelColours::ghost}},
                                                  {"press", {&PanelColours::press}},
                                                  {"high", {&PanelColours::high}},
                                                  {"low", {&PanelColours::default_button}},
                                                  {"highlab", {&PanelColours::highlab}},
                                                  {"lowlab", {&PanelColours::lowlab}},
                                                  {"blab", {&PanelColours::lowlab, &PanelColours::highlab}},
                                                  {"button", {&PanelColours::default_button, &PanelColours::high}}};

// The buttons hold copies of the colours, so a change of `panel_colours` must be followed by this
// call to reach them. Labels and tabs have the same text colour on and off.
void apply_colours_to_objects() {
  for (const auto& object : panel_objects()) {
    PanelButton* button = object->button();
    if (!button) continue;
    const bool plain = button->label_only || button->tab;
    button->on_colour = panel_colours.high;
    button->off_colour = panel_colours.default_button;
    button->on_label_colour = plain ? panel_colours.label : panel_colours.highlab;
    button->off_label_colour = plain ? panel_colours.label : panel_colours.lowlab;
  }
}

void write_colour_script(const std::string& name) {
  const std::string file_name = add_extension(".vxc", name);
  std::string script;
  for (const auto& [word, colour] : kScriptColours) {
    // Red is in the lowest byte, so the packed value 0xff0080ff is written as #ff8000; the top
    // byte is left out. The lines have the form that `colour_option` takes with a count of 3.
    const PackedColour c = panel_colours.*colour;
    script +=
        text_printf("panel colour %s #%02x%02x%02x\n", std::string(word).c_str(), c & 255, c >> 8 & 255, c >> 16 & 255);
  }
  if (write_whole_file(file_name, script))
    output_textf("Panel colour commands written to file `%s'.\n", file_name.c_str());
}

void set_colour(const std::string& name, const std::string& text) {
  if (name == "set") return;
  // The colour is checked before the name, so an unreadable colour ends the call with no message
  // from here, even if the name is unknown too.
  const std::optional<ColourSpec> spec = parse_colour_spec(text);
  if (!spec) return;
  const auto* roles = find_option(kColourWords, name, match_abbrev_nocase);
  if (!roles) return report_messagef("!Unrecognized option `%s'.", name.c_str());
  // `blab` and `button` set two roles; elsewhere the second is null. The top byte is set to 255,
  // whatever the text gave.
  for (const ColourRole role : *roles)
    if (role) panel_colours.*role = spec->packed | 0xff000000;
  apply_colours_to_objects();
}

void colour_option(const CommandWords& line) {
  if (line.count() == 2 && line.word(2) == "-") {
    // The XOR leaves the top byte alone, and a second `panel colour -` brings the old colours
    // back.
    for (const auto& [word, colour] : kScriptColours) panel_colours.*colour ^= 0xffffff;
    return apply_colours_to_objects();
  }
  if (line.count() == 2) return write_colour_script(line.word(2));
  if (line.count() != 3) return;
  const SilentScope silence;
  set_colour(line.word(2), line.word(3));
}

// Pages.

void set_option(const CommandWords& line) {
  const int subpanel = line.count() > 2 ? line.integer(3) : 0;
  // 31 is turned away before the panel name is looked at. The range check below must stay before
  // the shift, as shifting a 32-bit value by 32 or more, or by a negative count, is undefined.
  if (subpanel == 31) return report_message("Ignoring subpanel of 31.");
  const std::optional<int> panel = panel_number_from_name(line.word(2));
  if (!panel) return;
  if (*panel == kReservedPanel && !shell_options.developer) {
    alert_dialog("I'm afraid you can't do that.", "OK", "OK");
    return;
  }
  if (subpanel < 0 || subpanel > 31) return report_messagef("!Unknown sub-panel `%d'", subpanel);
  reopen_panel();
  set_panel(panel_mask(*panel), 1u << subpanel);
}

void last_subpanel_option(const CommandWords& line) {
  const int subpanel = line.integer(3);
  if (subpanel == 31) return report_message("Ignoring lastsubpanel of 31.");
  const std::optional<int> panel = panel_number_from_name(line.word(2));
  if (!panel || subpanel < 0 || subpanel > 31) return;
  last_subpanels()[*panel] = 1u << subpanel;
}

void angle_option(const CommandWords& line) {
  // `invert` switches between upright and half a turn: an angle other than 0 goes to 0. Numbers
  // are given in degrees and kept in radians.
  if (match_abbrev(line.word(2), "invert")) return set_panel_angle(panel_angle() == 0 ? kPi : 0);
  if (line.count() > 1) set_panel_angle(line.real(2) * kDegree);
}

void reset_option(const CommandWords&) {
  set_panel_angle(0);
  switch_bitmap_text_on();
}

void move_option(const CommandWords& line) {
  const std::optional<int> panel = panel_number_from_name(line.word(3));
  if (!panel) return;
  // Every button whose on-label fits the word is moved, not just the first, and it then belongs to
  // this one panel only.
  for (const auto& object : panel_objects())
    if (object->button() && match_abbrev(line.word(2), object->button()->on_label)) object->panels = panel_mask(*panel);
}

// Without a label this lists the visible buttons and clicks none. With one, the on-label must be
// equal to it, and word 3 picks among buttons of the same name, counted from 0: of three such
// buttons, 1 clicks the second.
void click_option(const CommandWords& line) {
  if (!panel_is_on()) return;
  int found = 0;
  for (PanelObject* object : visible_panel_objects()) {
    const PanelButton* button = object->button();
    if (!button || button->label_only || (!line.word(2).empty() && button->on_label != line.word(2))) continue;
    const std::string place = text_printf("%s at %.0f,%.0f\n", button->on_label.c_str(), object->x, object->y);
    output_text(place);
    if (line.word(2).empty() || found++ != line.integer(3)) continue;
    output_text("clicking on " + place);
    click_panel_button(*object);
  }
}

/// panel psout FILE Y0 Y1
void psout_option(const CommandWords& line) {
  const double top = windows[kPanelWindow].max_y;
  panel_eps_write(line.count() < 2 ? "cpanel" : line.word(2), line.integer(3),
                  line.count() < 4 ? top : line.integer(4));
}

void info_option(const CommandWords&) {
  output_text("List of visible panel objects:\n");
  int total = 0, rounded_total = 0;
  for (PanelObject* object : visible_panel_objects()) {
    std::string prefix;
    int size = 88;
    if (const PanelSlider* slider = object->slider()) {
      prefix = "SLIDER " + slider->label;
      size += 376;
    } else if (const PanelButton* button = object->button()) {
      prefix = "BUTTON " + button->off_label + "/" + button->on_label;
      size += 228 + int(button->off_label.size() + button->on_label.size());
    } else {
      prefix = "RADIO BUTTON " + object->radio()->labels[0];
      size += 128;
    }
    // Goes up to the next multiple of 16, even from an exact one: a slider's 88 + 376 = 464
    // becomes 480.
    const int rounded = size / 16 * 16 + 16;
    output_textf("%s at  (%.1f, %.1f), size (%.1f, %.1f), panel %d, %d (%d) bytes.\n", prefix.c_str(), object->x,
                 object->y, object->width, object->height, int(object->panels), size, rounded);
    total += size, rounded_total += rounded;
  }
  output_textf("Total memory used is %d (%d) bytes.\nCurrent control panel is %d, subpanel %d\n", total, rounded_total,
               int(current_panel()), int(current_subpanel()));
}

// The memo: what the next start shows.

void memo_option(const CommandWords& line) {
  // The memo's own line `panel memo 1` has a count of 2, so it passes without either message.
  if (line.count() < 2 && memo_on) return report_message("!Already enabled, no need to enable again.");
  memo_on = true;
  if (line.count() < 2) output_text("\n *** Panel settings upon Vortikal exit will be restored at next session.\n\n");
}

void write_panel_memo() {
  if (!program.graphics || !current_panel() || !memo_on) return;
  std::string memo = text_printf("require cPanelTabLayout %d\n\n", kLayoutVersion);
  // A panel still on subpanel 0, which is the mask 1, needs no line; the Ravelix panel gets one in
  // any case. The masks go out as numbers, so 8 is written as 3.
  for (int panel = 0; panel < 32; ++panel)
    if (const unsigned last = last_subpanels()[panel]; last != 1 || panel == kRavelixPanel)
      memo += text_printf("panel lastsubpanel %d %d\n", panel, bit_index(last));
  constexpr unsigned kNotAtStart = panel_mask(kSketchPanel) | panel_mask(kEditPanel) | panel_mask(kBenchPanel) |
                                   panel_mask(kTanglePanel) | panel_mask(kMapPanel) | panel_mask(kCelticPanel);
  if (const int panel = bit_index(chosen_panel()); !(chosen_panel() & kNotAtStart))
    memo += text_printf("panel set %d %d\n", panel, bit_index(last_subpanels()[panel]));
  memo += "panel memo 1\n";
  const SilentScope silence;
  // Cleared so that an existing memo can be overwritten. This runs as an exit handler and doesn't
  // put the old value back.
  par.noclobber = 0;
  write_whole_file("&cpanelMemo.vxc", memo);
}

void on_option(const CommandWords&) {
  reopen_panel();
  switch_panel(true);
}
void colour_menu_option(const CommandWords& line) {
  if (line.count() != 3) return report_message("!panel: Wrong number of parameters.");
  add_colour_scheme_menu_entry(line.word(2), line.word(3));
}
void update_option(const CommandWords& line) {
  // A known panel name and none at all lead to the same update, which isn't limited to the named
  // panel.
  if (line.count() < 2 || panel_number_from_name(line.word(2))) update_control_panel();
}

// Compared as whole words, so no option hides another by its beginning and the order is free. Both
// spellings of colour share a handler.
const OptionWord<> kOptions[] = {{"off", [](const CommandWords&) { switch_panel(false); }},
                                 {"on", on_option},
                                 {"set", set_option},
                                 {"draw", [](const CommandWords&) { draw_panel_now(); }},
                                 {"angle", angle_option},
                                 {"reset", reset_option},
                                 {"info", info_option},
                                 {"psout", psout_option},
                                 {"lastsubpanel", last_subpanel_option},
                                 {"memo", memo_option},
                                 {"colmenu", colour_menu_option},
                                 {"colour", colour_option},
                                 {"color", colour_option},
                                 {"move", move_option},
                                 {"click", click_option},
                                 {"update", update_option}};

void panel_command(const CommandWords& line) {
  if (!panel_ready()) return;
  // `set` takes a panel and perhaps a subpanel, a count of 2 or 3; other counts are reported below
  // as an unknown option.
  const bool bad_set = line.word(1) == "set" && (line.count() < 2 || line.count() > 3);
  if (!bad_set && run_option(kOptions, line, match_whole)) return;
  report_messagef("!panel: unknown option `%s'", line.word(1).c_str());
}

void alert_command(const CommandWords& line) {
  alert_dialog(line.word(1), line.word(2), line.word(3));
}

void ppp_command(const CommandWords&) {
  if (program.graphics) report_message("!Not implemented yet.");
}

}  // namespace

bool alert_dialog(const std::string& text, const std::string& first_label, const std::string& second_label) {
  // No answer is awaited. "OK" with "Cancel" gives the plain text and true; "OK" with "OK", as in
  // `set_option`, gives the `!ALERT: ` form and false.
  const bool plain = first_label == "OK" && !second_label.empty() && second_label != "OK";
  report_message(plain ? text : "!ALERT: " + text);
  return plain;
}

void register_panel_commands() {
  register_command("panel", panel_command);
  register_command("alert", alert_command);
  register_command("ppp", ppp_command);
  on_exit(write_panel_memo);
}

}  // namespace vortikal
