#pragma once

#include <string_view>

namespace vortikal {

/// Adds to the file that `sequence write` has opened; false after a message when there is none.
bool sequence_write(std::string_view record);

void register_sequence_command();

}  // namespace vortikal
