#pragma once

#include <string>
#include <vector>

namespace vortikal {

/// Runs the program "VX-cons-NAME" from the execute path and obeys the command lines that it prints. Each argument
/// reaches it as it is. False after a message.
///
/// It gets a base name for files of its own, the number of the run from 0 and then these arguments. Its first line
/// begins with
/// "% Vortikal". Later lines with '%' are comments, but for "% run again" (start it once more when it has ended) and
/// "% no temp files" (there is nothing to remove).
bool run_constructor(const std::string& name, const std::vector<std::string>& arguments);

/// The first argument that the program gives to its own constructors, so that they know who calls.
inline constexpr int kConstructorCaller = 74'210'563;

void register_constructor_commands();

}  // namespace vortikal
