#pragma once

#include <string_view>
#include <vector>

#include "core/files.h"

namespace vortikal {

/// Whether a data file is open. Measures hand in their results only then, by the letter that the `data format` uses.
bool data_recording();

void data_record_value(char key, double value);
void data_record_int(char key, int value);
/// Counters that come in several: the key 'B' has -2, 0 and 2.
void data_record_int_at(char key, int value, int which);
/// The key 'd' or 'h' joins texts until one that begins with '!' empties it.
void data_record_string(char key, std::string_view text);
/// The key 'F': n x n numbers row by row.
void data_record_int_matrix(char key, const std::vector<int>& matrix, int n);

/// An empty file that is written bit by bit while the program runs; none after a message.
File open_growing_file(std::string_view name);
/// What was written so far reaches the file; false after a message.
bool flush_growing_file(const File& file, std::string_view name);

void register_data_commands();

}  // namespace vortikal
