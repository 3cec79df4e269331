#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/hooks.h"

namespace vortikal {

/// Runs the program "VX-cons-NAME" from the execute path and obeys the command lines that it prints. Each argument
/// reaches it as it is. False after a message.
///
/// It gets a base name for files of its own, the number of the run from 0 and then these arguments. Its first line
/// begins with "% Vortikal". Later lines with '%' are comments, but for "% run again" (start it once more when it has
/// ended), "% no temp files" (there is nothing to remove) and "% error: TEXT" (it has failed, and why).
bool run_constructor(const std::string& name, const std::vector<std::string>& arguments);

/// Asked before a `construct` line runs its program. True when it has done so itself, since what comes isn't a link
/// that the user goes on with.
extern Slot<bool(const std::string& name, const std::vector<std::string>& arguments)> construct_something_else;

/// The first argument that the program gives to its own constructors, so that they know who calls.
inline constexpr int kConstructorCaller = 74'210'563;

// For the constructors themselves.

/// Tells the program why there is no result. Gives the status to end with.
int constructor_fails(std::string_view reason);
/// Writes a file as the program does; false after telling the program why not.
bool constructor_writes(const std::string& path, std::string_view content);

void register_constructor_commands();

}  // namespace vortikal
