#pragma once

namespace vortikal {

/// The page beside the view while the user draws a link, and the one with the parameters of Lorenz knots.
void register_sketch_page();

}  // namespace vortikal
