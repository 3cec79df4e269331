#pragma once

#include <string>
#include <string_view>

namespace vortikal {

// Files of command lines that live in memory; `run_internal_file` of command/language.h runs one. A line runs under the
// level that it was added under. An id is never given twice; 0 means none. A second file of one name takes the name
// over.

int open_internal_file(const std::string& name);
/// 0 after a message.
int internal_file_lookup(std::string_view name);
void internal_file_append(int id, const std::string& line);
/// No more lines can be added. It can still run.
void internal_file_close(int id);
void forget_internal_files();

void register_internal_files();

}  // namespace vortikal
