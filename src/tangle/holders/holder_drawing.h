#pragma once

namespace vortikal {

/// A ring with an L at every tangle holder, whose upright line points north.
void register_holder_drawing();

}  // namespace vortikal
