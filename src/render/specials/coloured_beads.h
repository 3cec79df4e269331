#pragma once

namespace vortikal {

/// Registers `cbc`: every bead and every cylinder has a colour and a radius of its own, which knot files keep.
void register_coloured_beads();
/// `cbc` is on.
bool beads_are_coloured();

}  // namespace vortikal
