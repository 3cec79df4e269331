#pragma once

namespace vortikal {

/// `cable`, `companion` and `double`: curves along the surface of the link's tubes.
void register_cable_commands();

}  // namespace vortikal
