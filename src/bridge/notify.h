#pragma once

namespace vortikal {

/// The command `notify`: running copies of the program send each other command lines, their view and their state. Only
/// copies of the same user on the same machine hear each other.
void register_notify_commands();

}  // namespace vortikal
