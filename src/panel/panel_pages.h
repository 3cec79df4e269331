#pragma once

#include <optional>
#include <string_view>

namespace vortikal {

/// The number of a page by its name or an abbreviation of it, or by the number itself; nothing after a message.
std::optional<int> panel_number_from_name(std::string_view name);

/// Makes the two rows of tabs and gives the lower edge of the lower one. The row that holds the tab of the current page
/// is always the lower one.
double build_tab_bar();

/// The common buttons and the main page; and pages that scripts fill.
void register_panel_pages();

}  // namespace vortikal
