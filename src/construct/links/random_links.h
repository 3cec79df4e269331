#pragma once

namespace vortikal {

/// `random` and `hedgehog`.
void register_random_commands();

}  // namespace vortikal
