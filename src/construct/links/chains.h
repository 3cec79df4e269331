#pragma once

#include <optional>

namespace vortikal {

/// A necklace of rings, each linked with its two neighbours. It is twisted by this many half turns on the way round,
/// and all rings are turned by the angle in degrees.
void construct_chain(int rings, int beads_per_ring, double half_twists = 0, std::optional<double> angle = {});

void register_chain_commands();

}  // namespace vortikal
