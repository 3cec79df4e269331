#pragma once

namespace vortikal {

/// Registers `bssdl`, which writes scene descriptions for a renderer that knows the objects VXbead and VXstick, and
/// `ar`.
void register_extras_commands();

}  // namespace vortikal
