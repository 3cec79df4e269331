#pragma once

#include <string>

#include "command/command.h"

namespace vortikal {

/// Forms of `save` that begin with '*': numbered names.
void save_index_command(const CommandWords& line);

/// Forms of `save` that begin with '/': names from the day and a letter, never used twice.
void lettered_save(const std::string& word);
/// The file that `load /` means, or with letters that of this day's save.
std::string lettered_name(const std::string& letters);

}  // namespace vortikal
