#pragma once

#include <string>

namespace vortikal {

/// The name of this copy, and of the partner program that `notify state` talks to.
void setNotifyNames(const std::string& my, const std::string& other);
/// The command `notify`: running copies of the program send each other command lines, their view and their state. Only
/// copies of the same user on the same machine hear each other.
void register_notify_commands();

}  // namespace vortikal
