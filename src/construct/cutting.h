#pragma once

#include <functional>

#include "core/link.h"

namespace vortikal {

/// Takes out the cylinders whose start beads are marked, and the beads that lose both. False when none is.
bool cut_cylinders(const std::vector<bool>& marked);
/// Deletes the components for which this holds; false when there is none.
bool reap_components(const std::function<bool(const ComponentRecord&)>& chosen);
/// Opens a closed component behind a bead, or splits an open one there; false after a message.
bool cut_at_bead(int bead);

void register_cutting_commands();

}  // namespace vortikal
