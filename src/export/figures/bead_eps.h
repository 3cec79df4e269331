#pragma once

#include <string>
#include <utility>
#include <vector>

#include "core/hooks.h"

namespace vortikal {

/// Writes the figure of a view that shows beads or cylinders: discs and straight pieces. A number as the second word is
/// the length into which cylinders are cut. True when the file stands; else there was a message.
bool PL_output(const std::string& file_name, const std::string& second_word);

/// The edges of the graph in graph mode, as pairs of beads.
extern Slot<std::vector<std::pair<int, int>>()> graph_edges;

}  // namespace vortikal
