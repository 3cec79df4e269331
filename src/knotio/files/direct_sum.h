#pragma once

#include "command/command.h"

namespace vortikal {

/// `load sum FILE [C1 [C2]]`: the connected sum of a component of the link and one of a file. False after a message,
/// and the link is as it was.
bool direct_sum(const CommandWords& line);
/// `load osum`, once the file is read: the two components of the link are put side by side and become their connected
/// sum. Any other number stays as it is, more than two after a message. False when the joining fails, and the link is
/// as it was.
bool sum_side_by_side();

}  // namespace vortikal
