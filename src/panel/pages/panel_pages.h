#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "panel/toolkit/panel_objects.h"

namespace vortikal {

/// The number of a page by its name or an abbreviation of it, or by the number itself; nothing after a message.
std::optional<int> panel_number_from_name(std::string_view name);
/// Empty for a number without a name.
std::string panel_name(int panel);

/// Makes the two rows of tabs and gives the lower edge of the lower one. The row that holds the tab of the current page
/// is always the lower one.
double build_tab_bar();

/// A tab of the two rows, which stands twice: next to the page and above the other row.
struct PanelTab {
  std::string name;  ///< in lower case, as at the start
  int panels;        ///< the mask of the page that it opened then
  PanelObject *near, *far;
};
const std::vector<PanelTab>& panel_tabs();

/// The pages that scripts of the installation fill.
void register_script_pages();

}  // namespace vortikal
