#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "lattice/engine/engine.h"

namespace vortikal {

// Lattice polygons as the letters of their steps: N, E, W, S, U, D.

/// "unknown" for several components.
std::string clk_news_string(const CubicLatticeKnot& engine);
/// The same text for every turned or shifted copy of a polygon, whatever its first edge and direction; with achiral for
/// its mirror images too. An open one keeps its ends. Other characters than the six letters fall out.
std::string newsstand(std::string_view news, bool achiral, bool closed = true);
/// All texts among which `newsstand` chooses without mirror images, sorted: 48 for each edge of a closed polygon.
std::vector<std::string> all_news_strings(std::string_view news, bool closed);
std::string clk_canonical_news_string(const CubicLatticeKnot& engine, bool achiral);

}  // namespace vortikal
