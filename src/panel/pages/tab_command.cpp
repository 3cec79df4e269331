/*
 * Lets users and scripts give the tabs other labels and pages, and provides the page with ten
 * sliders for Lua. A tab is addressed by its position in panel_tabs and its new page by the label
 * that the page's tab had at the start, so a renamed tab does not change how pages are found. Both
 * copies of a tab are changed together. Labels of the Lua sliders are kept apart from the sliders,
 * so that they can be set before the page is built.
 */
#include "panel/pages/tab_command.h"

#include <array>
#include <map>
#include <utility>
#include <vector>

#include "command/command.h"
#include "command/options.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "panel/pages/panel_pages.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

namespace {

// Each preset is a list of `tab` commands. The first row has positions 1 to 7 and the second
// begins at 8, so t1 exchanges Main and Edit.
const OptionWord<std::vector<const char*>> kPresets[] = {
    {"t1", {"tab Edit 1 Edit", "tab Main 8 Main"}},
    {"t2", {"tab Dina 1 Dyna", "tab Mane 2 Main"}},
    {"t3", {"tab Dina 8 Dyna", "tab Mane 9 Main", "tab Edad 2 Edit", "tab Serf 1 Surf"}}};

// This runs for `tabinfo` and for `tab info`. Only the first form can name a preset, since in the
// second the first word is "info".
void tabinfo_command(const CommandWords& line) {
  if (const auto* preset = find_option(kPresets, line.word(1), match_whole)) {
    for (const char* command : *preset) execute_command(command);
    return;
  }
  int position = 0;
  for (const PanelTab& tab : panel_tabs()) {
    const PanelButton &a = *tab.near->button(), &b = *tab.far->button();
    output_textf("%d: %s %s %s %s : %d %d\n", ++position, a.off_label.c_str(), b.off_label.c_str(), a.on_label.c_str(),
                 b.on_label.c_str(), a.argument, b.argument);
  }
}

/// The masks of the pages that a tab can open, by the label of their tab at the start, in lower case.
using TabPanelMap = std::map<std::string, int>;
TabPanelMap pages_for_tabs() {
  // These two pages have no tab at the start, so they are added by hand.
  TabPanelMap pages{{"lua", panel_mask(kLuaPanel)}, {"4d", panel_mask(k4DPanel)}};
  for (const PanelTab& tab : panel_tabs()) pages[tab.name] = tab.panels;
  return pages;
}

void tab_command(const CommandWords& line) {
  const TabPanelMap pages = pages_for_tabs();
  // The first use of the command lists the known pages, whatever its arguments are.
  static bool first = true;
  if (std::exchange(first, false))
    for (const auto& [name, mask] : pages) output_textf("%s %d\n", name.c_str(), mask);
  if (line.word(1) == "info") return tabinfo_command(line);
  if (line.count() != 3) return output_text("usage: tab LABEL POSITION TAB\n");
  const std::string& label = line.word(1);
  const int position = line.integer(2);
  // Positions count from 1. Before the bar is built the list is empty and every position is
  // refused.
  if (position < 1 || position > std::ssize(panel_tabs())) return report_messagef("!`%d' is out of bounds", position);
  const auto found = pages.find(string_to_lower(line.word(3)));
  if (found == pages.end()) return report_messagef("!there is no tab named `%s'", line.word(3).c_str());
  const int page = found->second;
  output_textf("tab is %s %d %d\n", label.c_str(), position, page);
  const PanelTab& tab = panel_tabs()[position - 1];
  // Only the buttons change; the name and mask kept in the PanelTab stay as they were, and
  // pages_for_tabs relies on that.
  for (PanelObject* button : {tab.near, tab.far}) {
    set_button_label(button, label);
    button->button()->argument = page;
  }
}

// The page LUA.

std::array<PanelObject*, 10> lua_sliders{};
std::array<std::string, 10> lua_labels{" par0", " par1", " par2", " par3", " par4",
                                       " par5", " par6", " par7", " par8", " par9"};

// The Lua function gets no arguments, so a script has to read par0 to par9 to see what moved.
void lua_slider_callback() {
  execute_command("lua . interfaceCallback ()");
}

void build_lua_slider_panel() {
  const PageBuilder page{panel_mask(kLuaPanel)};
  page.label("Lua", 4, 275);
  double* values[] = {&par.par0, &par.par1, &par.par2, &par.par3, &par.par4,
                      &par.par5, &par.par6, &par.par7, &par.par8, &par.par9};
  for (int i = 0; i < 10; ++i)
    lua_sliders[i] = page.slider(kLinear, *values[i], lua_labels[i], lua_slider_callback, 4, 263 - 12 * i, 152, 0, 1);
}

/// luaslider par3 LABEL; without one the slider has its first label again.
void luaslider_command(const CommandWords& line) {
  constexpr std::size_t kLongestLabel = 30;
  const std::string& name = line.word(1);
  output_text(name + "\n");
  if (line.kind(1) != kWord) return;
  // Exactly par0 to par9 pass; par10 is too long.
  const bool known = name.size() == 4 && name.starts_with("par") && name[3] >= '0' && name[3] <= '9';
  if (!known) return output_textf("can't find `%s\n", name.c_str());
  const int number = name[3] - '0';
  // The limit of 30 is applied before the space is put in front. `luaslider par3 speed` gives "
  // speed", and `luaslider par3` gives " par3" again.
  lua_labels[number] = " " + (line.count() > 1 ? line.word(2) : name).substr(0, kLongestLabel);
  // The page is built when it is first seen.
  if (lua_sliders[number]) lua_sliders[number]->slider()->label = lua_labels[number];
}

}  // namespace

void register_tab_commands() {
  register_command("tab", tab_command);
  register_command("tabinfo", tabinfo_command);
  register_command("luaslider", luaslider_command);
  register_panel_page({.panel = kLuaPanel, .build = build_lua_slider_panel});
}

}  // namespace vortikal
