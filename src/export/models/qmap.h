#pragma once

namespace vortikal {

/// The commands `qmap` and `qmop`: the link as a level of a game, made of convex brushes, and its preview in the view.
void register_qmap_commands();

}  // namespace vortikal
