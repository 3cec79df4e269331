#pragma once

namespace vortikal {

/// Prints the largest force on any bead; with set it becomes the parameter `fmax`.
void fmax_report(bool set);
void register_diagnostic_commands();

}  // namespace vortikal
