#pragma once

#include <string>
#include <vector>

namespace vortikal {

/// Registers every module and brings the program into its start state, without windows.
void start_program_core();
/// The whole run of the program; gives its exit status.
int run_program_with(const std::vector<std::string>& options);
/// The folder of the installation: VORTIKAL_HOME, else "home" or "share/vortikal" beside or above the program.
std::string find_vortikal_home();

}  // namespace vortikal
