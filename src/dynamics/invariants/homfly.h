#pragma once

#include <string>

namespace vortikal {

/// Runs a script in the Lua state "zoptab", behind zoptabSettings.lua. Both find the link's diagram in the global
/// `crossingsVX`. The link must be fit for crossing computations.
void run_zoptab_script(const std::string& name);

void register_homfly_command();

}  // namespace vortikal
