#pragma once

namespace vortikal {

/// Torus knots, Lissajous knots, chains and braids from sliders.
void register_constructions_page();

}  // namespace vortikal
