#pragma once

#include <utility>
#include <vector>

namespace vortikal {

/// Joins two ends of open components, or closes one when both are its own; false after a message. Components are
/// reordered and reversed where the new one needs it, and it keeps what belongs to its first part.
bool join_beads(int a, int b);
/// Joins these pairs of end beads, in the order and with the directions that `join all` gives.
void join_pairs_of_ends(const std::vector<std::pair<int, int>>& pairs);

void register_joining_command();

}  // namespace vortikal
