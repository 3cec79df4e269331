#pragma once

#include <string_view>

namespace vortikal {

/// Appends the beads of a plain text to the link: three numbers a line, and every other line begins a component. False
/// after a message, or when the text holds no bead.
bool read_ascii_coordinates(std::string_view text);

}  // namespace vortikal
