#pragma once

namespace vortikal {

/// `test`, the developer's bench: its first word chooses one of many trials, which measure forces, exercise geometry
/// and files or build small scenes. And `camel`.
void register_test_commands();

/// False after a message when there are no windows.
bool trial_has_graphics();

}  // namespace vortikal
