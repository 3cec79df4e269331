#pragma once

#include <string>
#include <vector>

namespace vortikal {

/// The whole run of the program with its command-line options; gives the exit status.
int run_vortikal(const std::vector<std::string>& options);
/// Registers every module and brings the program into its start state, without windows.
void start_program_core();
/// The folder of the installation: VORTIKAL_HOME, else "home" or "share/vortikal" beside or above the program, else the
/// one of the sources.
std::string find_Vortikal_home();

}  // namespace vortikal
