#pragma once

namespace vortikal {

/// `celtic`: all that the module can do, for scripts and for the buttons of its page.
void register_celtic_commands();

}  // namespace vortikal
