#pragma once

#include "core/link.h"

namespace vortikal {

/// Sweeps the profile that `trough xsect` took from the link along a component, in the component's colour. On the
/// screen only.
void draw_trough(const ComponentRecord& component);
/// The beads of the link become the profile; it is open when the first component is.
void trough_install_cross_section();

void register_trough();

}  // namespace vortikal
