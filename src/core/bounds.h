#pragma once

#include <string_view>

namespace vortikal {

/// For a count from outside that sizes a loop or an array. False after a message that names the bounds.
bool count_in_bounds(std::string_view what, double count, int least, int most);

}  // namespace vortikal
