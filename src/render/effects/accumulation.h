#pragma once

namespace vortikal {

/// Registers `accbuffer`: frames leave traces, which fade in the following ones.
void register_accbuff_commands();

}  // namespace vortikal
