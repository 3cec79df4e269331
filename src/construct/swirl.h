#pragma once

namespace vortikal {

/// Turns every bead about an axis through the origin by this many degrees for each unit of its height. The axis is x, y
/// or z, r a random one, a the last one. False after a message.
bool swirl_about_axis(char axis, double degrees);

/// `swirl`, `skew` and `stretch`.
void register_swirl_commands();

}  // namespace vortikal
