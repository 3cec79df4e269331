#pragma once

#include <string>

namespace vortikal {

/// Heights of a surface, measured with an atomic force microscope: 256 rows of 256 whole numbers.
/// The link becomes their points. False after a message, and the link is as it was.
bool afm_read(const std::string& path);

}  // namespace vortikal
