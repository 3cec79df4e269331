#pragma once

namespace vortikal {

/// Fine open strands, as at the start.
void reset_braid_settings();
/// Bends the link, an upright braid of open strands, to rings about the z axis and joins them to its closure.
void close_braid_in_plane();
/// The buttons and sliders that build a braid letter by letter, from this height of the panels downwards.
void build_braids_panel(unsigned panels, double y);

void register_braid_command();

}  // namespace vortikal
