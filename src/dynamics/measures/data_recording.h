#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vortikal {

/// Whether a data file is open.
bool data_recording();

/// Lives while a measure runs and names its fields. Unless the measure says that it has its answer, they are cleared
/// at the end and `panic` is raised: a row never shows the value of an earlier link in the place of a refused one, and
/// a mean leaves that trial out.
class Measurement {
 public:
  explicit Measurement(std::string_view keys) : keys_(keys) {}
  ~Measurement();
  Measurement(const Measurement&) = delete;
  Measurement& operator=(const Measurement&) = delete;
  void answered() { answered_ = true; }
  /// The answer of a measure with one field.
  void answer(double value);

 private:
  std::string_view keys_;
  bool answered_ = false;
};

// Measures hand in their results by the letter that the `data format` uses. They are kept while a data file is open.

void data_record_value(char key, double value);
void data_record_int(char key, int value);
/// A whole number of any size.
void data_record_digits(char key, const std::string& digits);
/// Counters that come in several: the key 'B' has -2, 0 and 2.
void data_record_int_at(char key, int value, int which);
/// The key 'd' or 'h' joins texts until one that begins with '!' empties it.
void data_record_string(char key, std::string_view text);
/// The key 'F': n x n numbers row by row.
void data_record_int_matrix(char key, const std::vector<int>& matrix, int n);

void register_data_commands();

}  // namespace vortikal
