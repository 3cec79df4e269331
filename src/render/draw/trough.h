#pragma once

#include "core/link.h"

namespace vortikal {

/// Sweeps the profile that `trough xsect` took from the link along a component, in the component's colour. On the
/// screen only.
void draw_trough(const ComponentRecord& component);

void register_trough();

}  // namespace vortikal
