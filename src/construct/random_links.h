#pragma once

namespace vortikal {

/// A closed polygon of edges of one length in random directions, with an even number of vertices; false after a
/// message.
bool construct_hedgehog(int vertices, double edge_length);

/// `random` and `hedgehog`.
void register_random_commands();

}  // namespace vortikal
