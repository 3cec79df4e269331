#pragma once

#include <string>

namespace vortikal {

/// Writes the figure of a view that shows beads or cylinders: discs and straight pieces. A number as the second word is
/// the length into which cylinders are cut. True when the file stands; else there was a message.
bool PL_output(const std::string& file_name, const std::string& second_word);

}  // namespace vortikal
