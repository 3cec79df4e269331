#pragma once

#include <string>

namespace vortikal {

/// Splits the program in two that share some memory. The parent reads standard input and hands command lines and
/// parameters over; only the child comes back from here and goes on as the program with its windows.
void shm_fork_init();

// The two halves of that, for one process.

void shm_create_block();
/// What the parent does with a line; false when it was the last one.
bool shm_parent_line(const std::string& line);

/// The command `shm`.
void register_shared_memory_command();

}  // namespace vortikal
