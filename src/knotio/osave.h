#pragma once

#include <string>

namespace vortikal {

/// Writes the raw arrays of the link in the machine's own byte order, for programs on the same kind of machine. A name
/// like "frame%04d.raw" gets the iteration count. False after a message.
bool write_raw_image(const std::string& name);

void register_osave();

}  // namespace vortikal
