#pragma once

namespace vortikal {

/// The buttons and sliders that build a braid letter by letter, from this height of the panels downwards.
void build_braids_panel(unsigned panels, double y);
void register_braids_panel();

}  // namespace vortikal
