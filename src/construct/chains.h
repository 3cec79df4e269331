#pragma once

#include <optional>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// A necklace of rings, each linked with its two neighbours. It is twisted by this many half turns on the way round,
/// and all rings are turned by the angle in degrees. False after a message.
bool construct_chain(int rings, int beads_per_ring, double half_twists = 0, double angle = 0);
/// A random walk of unit steps between a cylinder of radius r about the z axis and a sphere of radius R; h limits the
/// change of height and radius in a step. Nothing after a message.
std::optional<std::vector<Vector3>> spool_walk(int beads, double R, double r, double h);

void register_chain_commands();

}  // namespace vortikal
