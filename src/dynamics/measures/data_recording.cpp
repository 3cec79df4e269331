/*
 * Collects what the measures hand in and writes it as rows to the console and a file. The
 * data_record functions store each value under the letter of its field, with a fingerprint of the
 * link, but only while a file is open and nothing is being drawn. The command `data` walks through
 * the layout string and looks up each letter in kFields. For means, `data +` adds the latest
 * values to sums, which the next row divides and clears.
 */
#include "dynamics/measures/data_recording.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <string>
#include <utility>

#include "app/shell/display.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/fingerprint.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/file_names.h"

namespace vortikal {

namespace {

/// What the measures have handed in for a column. Each trial of a mean gives it one value: the last one.
struct Measured {
  // 0 for codes, which are shown through their text only.
  double value = 0;
  std::string text = {};   ///< as a row shows it: a number of any size, or a code
  std::uint64_t link = 0;  ///< the fingerprint of what it was measured for
  bool answered = false;
  bool in_trial = false;  ///< since the last `data +`
  double sum = 0;         ///< over the trials that gave a value
  int count = 0;
};
/// By the letter of the field, which may have several columns: B the lattice moves -2, 0 and +2, E two evaluations.
std::map<std::pair<char, int>, Measured> measured;
// The column, 0 or 1, that the next E value goes to. It flips with each value or failure and goes
// back to 0 with each trial and row.
int next_evaluation = 0;
std::string user_text;
std::uint64_t link_of_row = 0;  ///< the fingerprint of what a row or a trial tells about

// The numbers must agree with the labels in kFields, where B names three columns and E two.
int columns(char key) {
  return key == 'B' ? 3 : key == 'E' ? 2 : 1;
}

struct DataFile {
  GrowingFile stream;
  int records = 0;
};
DataFile file;

std::string format;
bool data_output_gate = true;  ///< after a bad format nothing is written until a good one comes
bool data_averaging = false;
int trial = 1;

// The fingerprint is taken at the time of storing, so a value goes out of use by itself as soon as
// the link changes.
void store(char key, int column, double value, std::string text) {
  Measured& place = measured[{key, column}];
  place.value = value;
  place.text = std::move(text);
  place.link = link_fingerprint();
  place.answered = place.in_trial = true;
}
void store(char key, double value, std::string text) {
  store(key, key == 'E' ? std::exchange(next_evaluation, 1 - next_evaluation) : 0, value, std::move(text));
}
void clear_field(char key) {
  // The text must be emptied too, since data_record_string appends to it. Sums of earlier trials
  // stay.
  const auto clear = [key](int column) {
    Measured& place = measured[{key, column}];
    place.answered = place.in_trial = false;
    place.text.clear();
  };
  // A failed evaluation uses up its turn, so that the following one still lands in its own column.
  if (key == 'E') return clear(std::exchange(next_evaluation, 1 - next_evaluation));
  for (int column = 0; column < columns(key); ++column) clear(column);
}
// link_of_row must be set before, which end_trial and a row of data do.
bool of_this_link(const Measured& place) {
  return place.answered && place.link == link_of_row;
}

// A value counts if it came in since the last trial and belongs to the present link. Trials that
// give 4, nothing and 6 leave a sum of 10 and a count of 2, so the mean is 5. Lowering in_trial
// keeps a value from being counted twice.
void end_trial() {
  link_of_row = link_fingerprint();
  for (auto& [key, place] : measured) {
    if (place.in_trial && of_this_link(place)) place.sum += place.value, ++place.count;
    place.in_trial = false;
  }
  next_evaluation = 0;
}
void begin_mean() {
  // Only the sums go. The values stay, so a further row for the same link can show them again.
  for (auto& [key, place] : measured) place.sum = place.count = 0;
  next_evaluation = 0;
}

// The fields of a row.

/// What was measured for another link, or not at all, is no answer for this one.
constexpr const char* kNotMeasured = "nan";

std::string measured_text(char code) {
  std::string text;
  for (int column = 0; column < columns(code); ++column) {
    // Looking up a column that nobody has filled creates an empty one, which shows as "nan". If
    // only the middle column of B holds a 5, the text is "nan, 5, nan".
    const Measured& place = measured[{code, column}];
    text += (column ? ", " : "") + (of_this_link(place) ? place.text : kNotMeasured);
  }
  return text;
}
std::string measured_number(char code) {
  if (!data_averaging) return measured_text(code);
  std::string text;
  bool whole = true;
  for (int column = 0; column < columns(code); ++column) {
    // The link isn't compared here, because end_trial did so before it added the value.
    const Measured& place = measured[{code, column}];
    text += (column ? ", " : "") + (place.count ? text_printf("%f", place.sum / place.count) : kNotMeasured);
    whole &= place.count > 0;
  }
  // One message for the whole field, however many of its columns are empty.
  if (!whole) report_message("!no data values recorded");
  return text;
}
std::string text_or_unknown(const std::string& text) {
  return text.empty() ? "?" : text;
}
std::string current_folder(char) {
  // With the error code a failure gives an empty path instead of an exception.
  std::error_code error;
  return std::filesystem::current_path(error).string();
}

struct DataField {
  char code;
  const char* label;  ///< in the header row; null: the same as in a row of data
  std::string (*text)(char code);
};
// Fields with measured_number show a mean when averaging is on; those with measured_text hold
// codes or lists, which have none, and show the last text. The letters are what follows a slash in
// a layout.
const DataField kFields[] = {
    {'#', "Trial", [](char) { return std::to_string(trial); }},
    {'$', "Time", [](char) { return text_printf("%f", elapsed_seconds()); }},
    {'*', nullptr, [](char) { return text_or_unknown(program.host); }},
    {'/', nullptr, [](char) { return std::string("/"); }},
    {'0', "User 0", [](char) { return text_or_unknown(user_text); }},
    {':', nullptr, current_folder},
    {'=', "TED", measured_number},
    {'?', nullptr, [](char) { return text_or_unknown(program.user); }},
    {'@', nullptr, [](char) { return date_string(); }},
    {'B', "BFACF -2 moves, BFACF 0 moves, BFACF +2 moves", measured_number},
    {'C', "Coords", nullptr},  // goes to the file only
    {'D', "Alex ev.", measured_number},
    {'E', "Alex ev. A, Alex ev. B", measured_number},
    {'F', "Linking Numbers", measured_text},
    {'I', "iteration", [](char) { return std::to_string(par.iteration); }},
    {'L', "Linking Number", measured_number},
    {'M', "Mean length", measured_number},
    {'N', "Nbeads", [](char) { return std::to_string(link.bead_count); }},
    {'P', "Piercings", measured_number},
    {'R', "R", measured_number},
    {'T', "BFACF entropy", measured_number},
    {'U', "Unsigned Linking Number", measured_number},
    {'V', "V", measured_number},
    {'W', "Space Writhe", measured_number},
    {'a', "ACN", measured_number},
    {'b', "ABN", measured_number},
    {'d', "DT code", measured_text},
    {'e', "Energy", measured_number},
    {'f', "File", [](char) { return text_or_unknown(link_file_name); }},
    {'g', "RoG", measured_number},
    {'h', "HOMFLY", measured_text},
    {'i', "ID", [](char) { return std::string("?"); }},
    {'l', "Length", measured_number},
    {'n', "name", [](char) { return text_or_unknown(link.name); }},
    {'q', "EQ Measure", measured_number},
    {'t', "Thickness", measured_number},
    {'w', "Writhe", measured_number},
};

void write_everywhere(std::string_view text) {
  output_text(text);
  file.stream.write(text);
}
void write_coordinates() {
  for (int i = 0; i < link.bead_count; ++i) {
    const Vector3& p = link.position[i];
    file.stream.write(text_printf("%.12f %.12f %.12f ", p.x, p.y, p.z));
  }
}

enum class Row { Header, Data, Check };  ///< Check writes nothing and only finds errors

/// Writes one row; false after a message when the layout is wrong. Checking a layout and writing a header begin a new
/// series of trials, as a row of data does.
bool data_record(Row row, const std::string& layout, bool newline = true) {
  const bool writes = row != Row::Check && data_output_gate;
  // This doesn't stop the row, which still appears on the console.
  if (writes && !file.stream) report_message("!no file open for recording!");
  if (layout.empty()) return report_failure("!no data format set!");
  if (row == Row::Data) link_of_row = link_fingerprint();
  // A slash calls for a field, a backslash for a special character, and all else is copied. With
  // 100 beads and a linking number of 2, the layout `/N\t/L' gives 100, a tab and 2.
  for (std::size_t i = 0; i < layout.size(); ++i) {
    const char c = layout[i];
    if (c != '\\' && c != '/') {
      if (writes) write_everywhere({&c, 1});
      continue;
    }
    // A layout that ends in a single slash or backslash yields a null character here, which
    // matches nothing and so is reported as an error.
    const char code = ++i < layout.size() ? layout[i] : '\0';
    if (c == '\\') {
      if (code != '\\' && code != 'n' && code != 't')
        return report_failure(text_printf("!unknown escaped character `%c'", code));
      if (writes) write_everywhere(code == 'n' ? "\n" : code == 't' ? "\t" : "\\");
      continue;
    }
    const auto* const field = std::ranges::find(kFields, code, &DataField::code);
    if (field == std::end(kFields)) return report_failure(text_printf("!unknown data field `%c'", code));
    // A check must not call the functions of the fields, as they may report missing values.
    if (!writes) continue;
    // A header falls back on the text of a field without a label, such as the date. Coordinates
    // are written for C alone, which has no function for its text.
    if (row == Row::Header && field->label)
      write_everywhere(field->label);
    else if (field->text)
      write_everywhere(field->text(code));
    else
      write_coordinates();
  }
  // Reached only if the whole layout was valid, so an error leaves the sums as they were.
  begin_mean();
  if (writes) {
    if (newline) write_everywhere("\n");
    // Flushed after each row, so that finished rows don't wait in the buffer.
    file.stream.flush();
  }
  // Raised after writing, so the row shows its own trial number.
  if (row == Row::Data) {
    ++trial;
    ++file.records;
  }
  return true;
}

void data_close() {
  if (!file.stream) return output_text("no data file currently opened\n");
  // Both are asked, since an earlier write may have failed although the last flush works.
  if (!file.stream.flush() || !file.stream.whole())
    report_messagef("!some data records have not reached the file `%s'", file.stream.name().c_str());
  else
    output_textf("%d data records written to file `%s'%s\n", file.records, file.stream.name().c_str(),
                 data_averaging ? " (averages)" : "");
  file = {};
}

// The words of the command `data`.

void data_open(const CommandWords& line) {
  if (line.count() < 2) {
    if (!file.stream) return output_text("no data file currently opened\n");
    return output_textf("data currently being written to file `%s'\n", file.stream.name().c_str());
  }
  // The old file is closed first, with its count of records. If the new one can't be opened, none
  // is open and the trial number stays.
  if (file.stream) data_close();
  file.stream = GrowingFile(line.word(2));
  if (!file.stream) return;
  file.records = 0;
  trial = 1;
  begin_mean();
  output_textf("data will be written to file `%s'\n", file.stream.name().c_str());
}
void data_format(const CommandWords& line) {
  if (line.count() >= 2) {
    format = line.word(2);
    // A dry run finds mistakes before any row is written. A wrong layout is dropped and shuts the
    // gate, and the old one doesn't come back. The check also clears the sums of a running mean.
    data_output_gate = data_record(Row::Check, format);
    if (!data_output_gate) return format.clear();
  }
  if (format.empty()) return output_text("no data format set\n");
  output_textf("current data format is `%s'\n", format.c_str());
}
void data_trial(const CommandWords& line) {
  if (line.count() >= 2) trial = line.integer(2);
  output_textf("next data trial number is %d\n", trial);
}
void data_average(const CommandWords& line) {
  if (line.count() >= 2) data_averaging = line.integer(2) != 0;
  output_textf("recording averages: %s\n", data_averaging ? "yes" : "no");
}

const OptionWord<> kOptions[] = {
    {"open", data_open},
    {"close", [](const CommandWords&) { data_close(); }},
    {"format", data_format},
    {"header", [](const CommandWords& line) { data_record(Row::Header, line.count() >= 2 ? line.word(2) : format); }},
    {"trial", data_trial},
    {"average", data_average},
};

void data_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (line.count() == 0) {
    data_record(Row::Data, format);
    return;
  }
  // The named words are tried first; what remains are `+', `-n' for a row without a line end, and
  // a slash with a digit.
  if (run_option(kOptions, line)) return;
  if (word.starts_with('+')) {
    end_trial();
  } else if (word == "-n" && line.count() == 1) {
    data_record(Row::Data, format, false);
  } else if (word.size() == 2 && word[0] == '/' && std::isdigit(static_cast<unsigned char>(word[1])) &&
             line.count() == 2) {
    // Any digit sets this one text, which the field `/0' shows.
    user_text = line.word(2);
  }
}

}  // namespace

bool data_recording() {
  return file.stream && !is_drawing();
}

// A measure that ends without an answer raises the panic flag and clears its fields. The next row
// then shows "nan" instead of an older value for the same link. While drawing, neither happens.
Measurement::~Measurement() {
  if (answered_ || keys_.empty() || is_drawing()) return;
  par.panic = 1;
  if (data_recording())
    for (const char key : keys_) clear_field(key);
}
void Measurement::answer(double value) {
  // Marked as answered before storing, so the destructor leaves the new value alone. It goes to
  // the first key only.
  answered();
  data_record_value(keys_[0], value);
}

void data_record_value(char key, double value) {
  if (data_recording()) store(key, value, text_printf("%.15g", value));
}
void data_record_int(char key, int value) {
  data_record_int_at(key, value, 0);
}
void data_record_digits(char key, const std::string& digits) {
  // The digits are kept as text, so numbers too long for a double are shown in full; a mean uses
  // the rounded value.
  if (data_recording()) store(key, std::strtod(digits.c_str(), nullptr), digits);
}
void data_record_int_at(char key, int value, int which) {
  // For B, moves of -2, 0 and 2 become columns 0, 1 and 2, and anything further out is clamped to
  // the ends. Other keys ignore `which`.
  if (data_recording()) store(key, key == 'B' ? std::clamp(which / 2 + 1, 0, 2) : 0, value, std::to_string(value));
}
void data_record_string(char key, std::string_view text) {
  if (!data_recording()) return;
  // Pieces of a code are joined to the text already there until it is cleared. A text that begins
  // with an exclamation mark is a failure message and clears it.
  if (text.starts_with('!')) return clear_field(key);
  std::string joined = measured[{key, 0}].text.append(text);
  // The line end becomes a blank, so that the code stays within its row.
  if (key == 'h' && joined.ends_with('\n')) joined.back() = ' ';
  store(key, 0, 0, std::move(joined));
}
// Takes the upper half of a symmetric n by n matrix, row by row with the diagonal, and halves what
// lies off the diagonal. For n = 2 the matrix 3, 4, 4, -1 gives 3, 2 and -1.
void data_record_int_matrix(char key, const std::vector<int>& matrix, int n) {
  if (!data_recording()) return;
  std::string text;
  for (int i = 0; i < n; ++i)
    for (int j = i; j < n; ++j)
      text += text_printf("%s %d", i + j > 0 ? " " : "", matrix[std::size_t(i) * n + j] / (i == j ? 1 : 2));
  store(key, 0, 0, std::move(text));
}

void register_data_commands() {
  register_command("data", data_command);
  // A reset ends averaging and drops the sums, but the open file, the layout and the trial number
  // stay.
  add_reset_hook(ResetStep::Exporters, [] {
    data_averaging = false;
    begin_mean();
  });
}

}  // namespace vortikal
