#pragma once

namespace vortikal {

/// The commands `PCmap` and `PCcom` and their page of the control panel: eight input channels, of which each can drive
/// the radius, the twist or the start angle of the tubes in every frame.
void register_procomp_commands();

}  // namespace vortikal
