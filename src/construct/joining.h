#pragma once

namespace vortikal {

/// Joins two ends of open components, or closes one when both are its own; false after a message. Components are
/// reordered and reversed where the new one needs it, and it keeps what belongs to its first part.
bool join_beads(int a, int b);

void register_joining_command();

}  // namespace vortikal
