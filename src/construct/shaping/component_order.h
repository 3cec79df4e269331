#pragma once

namespace vortikal {

// The order of components and of their beads. The curves stay where they are.

/// Renumbers a closed component, so that its bead i becomes bead i + n.
void shift_component(int component, long n);

void register_order_commands();

}  // namespace vortikal
