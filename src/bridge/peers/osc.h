#pragma once

namespace vortikal {

/// The command `osc`: an outside program receives Open Sound Control packets and prints them as command lines, which
/// run here as lines from outside.
void register_osc_commands();

}  // namespace vortikal
