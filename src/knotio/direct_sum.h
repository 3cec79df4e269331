#pragma once

#include "command/command.h"

namespace vortikal {

/// `load sum FILE [C1 [C2]]`: the connected sum of a component of the link and one of a file. False after a message,
/// and the link is as it was.
bool load_direct_sum(const CommandWords& line);

}  // namespace vortikal
