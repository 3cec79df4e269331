#pragma once

namespace vortikal {

/// `swirl`, `skew` and `stretch`.
void register_swirl_commands();

}  // namespace vortikal
