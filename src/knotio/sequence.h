#pragma once

#include <string>
#include <string_view>

namespace vortikal {

/// Opens a file of many knots and loads its first one; `sequence next` loads the others. False after a message.
bool sequence_open(const std::string& name);
/// Adds to the file that `sequence write` has opened; false after a message when there is none.
bool sequence_write(std::string_view record);

void register_sequence_command();

}  // namespace vortikal
