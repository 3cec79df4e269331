#pragma once

#include <string>

#include "core/files.h"

namespace vortikal {

/// The comment lines that every EPS file of the program begins with. The box is in points.
void write_eps_header(OutputFile& file, const std::string& title, int llx, int lly, int urx, int ury);

}  // namespace vortikal
