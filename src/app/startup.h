#pragma once

#include <string>

namespace vortikal {

/// Registers every module and brings the program into its start state, without windows.
void start_program_core();
/// Runs the commands of standard input until it ends or `exit`.
void run_standard_input();
/// The folder of the installation: VORTIKAL_HOME, else "home" or "share/vortikal" beside or above the program.
std::string find_vortikal_home();

}  // namespace vortikal
