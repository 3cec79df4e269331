#pragma once

namespace vortikal {

/// `nbeads` and `deform`.
void register_deform_commands();

}  // namespace vortikal
