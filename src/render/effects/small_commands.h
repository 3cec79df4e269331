#pragma once

namespace vortikal {

/// Registers `edge`, which tells lengths and places to scripts, and `leap`.
void register_small_commands();

}  // namespace vortikal
