#pragma once

#include <string>

namespace vortikal {

/// Reads a volume, prints what its header tells and writes its middle section as `section.pgm`. Sizes are given through
/// the last three arguments. False after a message.
bool mrc_read(const std::string& name, int& nx, int& ny, int& nz);

/// The command `mrcout`: the link as a volume for electron microscopy.
void register_mrc_commands();

}  // namespace vortikal
