#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vortikal {

/// The fugacity at which polygons of a knot ("3_1", "6c_2") have this mean length; nothing when it isn't known.
std::optional<double> findz(int length, std::string_view knot);
/// Every length for which it is known, each with a blank behind it.
std::string get_known_lengths(std::string_view knot);

}  // namespace vortikal
