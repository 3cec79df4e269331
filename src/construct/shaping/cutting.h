#pragma once

namespace vortikal {

/// Opens a closed component behind a bead, or splits an open one there; false after a message.
bool cut_at_bead(int bead);

void register_cutting_commands();

}  // namespace vortikal
