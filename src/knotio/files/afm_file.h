#pragma once

#include <string>

namespace vortikal {

/// Heights of a surface, measured with an atomic force microscope: a row of whole numbers for each of so many lines.
/// The link becomes their points. False after a message, and the link is as it was.
bool afm_read(const std::string& path, int columns = 256, int rows = 256);

}  // namespace vortikal
