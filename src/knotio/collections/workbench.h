#pragma once

namespace vortikal {

/// `copy`: a second link beside the one of the program, whose parts are reordered, opened and reversed, and the medial
/// axes of its plane curves. `mode n` shows it.
void register_workbench_commands();

}  // namespace vortikal
