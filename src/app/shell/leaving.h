#pragma once

#include <string_view>

namespace vortikal {

/// Ends the program. With windows the first wish only prints the question, and a second one within ten seconds counts.
void leave_when_confirmed(std::string_view question);
/// From now on the x of the current window leaves that window open and is such a wish.
void confirm_closing_of_current_window();

}  // namespace vortikal
