#pragma once

#include <string>

namespace vortikal {

// Graph mode: while the parameter `HVA` is on, the beads are the vertices of a graph, whose edges take the place of the
// components'.

/// Moves the beads by their springs; with a matrix, beads without a common edge push each other away.
void graph_forces_step(int steps);

/// What `save` writes in graph mode; empty after a message. Numbers have their lowest byte first.
std::string graph_file_content();
/// Reads such a file; false after a message, and the link is as it was.
bool graph_load(const std::string& path);

/// `graph`, `cgraph`, `penta` and `tree`.
void register_graph_commands();

}  // namespace vortikal
