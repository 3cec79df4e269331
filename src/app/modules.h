#pragma once

namespace vortikal {

/// Registers the commands, hooks and sections of every module, once at start-up.
void register_all_modules();

}  // namespace vortikal
