#pragma once

namespace vortikal {

/// Registers `ascii`, which prints the link as a drawing of the characters - / | and \, and `ooo`, which turns them.
void register_ascii_commands();

}  // namespace vortikal
