#pragma once

namespace vortikal {

/// Worms are chains whose every segment has a length and three angles against the one before it. A change of one angle
/// moves all that follows.
void register_worms();

}  // namespace vortikal
