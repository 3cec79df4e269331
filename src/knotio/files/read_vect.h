#pragma once

#include <string_view>

namespace vortikal {

/// Appends the components of a VECT file to the link without `knot_changed`. Gets the text behind its first line; false
/// after a message, and the link may then hold a part of it.
bool read_vect_file(std::string_view text);

}  // namespace vortikal
