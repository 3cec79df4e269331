#pragma once

namespace vortikal {

/// The command `plugin`: shared libraries that add functions, move the beads in every step of a relaxation while the
/// parameter `extforce` is on, and make knots. They come from the preferences folder and the installation only.
void register_plugin_commands();

}  // namespace vortikal
