#pragma once

namespace vortikal {

/// Fine open strands, as at the start.
void reset_braid_settings();
/// Bends the link, an upright braid of open strands, to rings about the z axis and joins them to its closure.
void close_braid_in_plane();

void register_braid_command();

}  // namespace vortikal
