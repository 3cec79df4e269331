#pragma once

namespace vortikal {

/// `button`: panel buttons made by scripts, each of which runs a command line.
void register_command_buttons();

}  // namespace vortikal
