#include "dynamics/measures/data_recording.h"

#include <array>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <string>

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"

namespace vortikal {

namespace {

/// The last value of a field, or its sum over the trials.
struct Number {
  double value = 0;
  std::string digits = {};         ///< of a whole number that a double may not hold
  std::set<unsigned> failed = {};  ///< trials of the sum that gave no value
};

/// What the measures have handed in, by the letter of their field.
struct RecordedValues {
  std::map<char, Number> numbers;
  std::map<char, std::string> texts;
  std::array<Number, 3> moves;        ///< of the lattice Monte Carlo: -2, 0, +2
  std::array<Number, 2> evaluations;  ///< of the Alexander polynomial
  int next_evaluation = 0;
  std::vector<int> linking;  ///< n x n; off the diagonal twice the linking numbers
  int linking_size = 0;
};
RecordedValues recorded;

struct DataFile {
  GrowingFile stream;
  int records = 0;
};
DataFile file;

std::string format;
bool data_output_gate = true;  ///< after a bad format nothing is written until a good one comes
bool data_averaging = false;
unsigned summed_trials = 0;
int trial = 1;

/// Without a number the measure has failed.
void store(Number& place, std::optional<Number> number) {
  if (!data_averaging || summed_trials == 0) place = {};
  if (!number) return void(place.failed.insert(summed_trials));
  place.failed.erase(summed_trials);  // a second try has done it
  place.value += number->value;
  place.digits = data_averaging ? "" : number->digits;
}
void store(char key, const std::optional<Number>& number) {
  if (key != 'E') return store(recorded.numbers[key], number);
  store(recorded.evaluations[recorded.next_evaluation], number);
  recorded.next_evaluation = 1 - recorded.next_evaluation;
}
void clear_field(char key) {
  if (key == 'B')
    for (Number& count : recorded.moves) store(count, std::nullopt);
  else if (key == 'F')
    recorded.linking_size = 0;
  else if (key == 'd' || key == 'f' || key == 'h')
    recorded.texts[key].clear();
  else
    store(key, std::nullopt);
}

// The fields of a row.

/// Text of a number, or of its mean over the summed trials that gave one.
std::string number_text(const Number& number) {
  if (!data_averaging) return number.digits.empty() ? text_printf("%.15g", number.value) : number.digits;
  const auto failed = std::distance(number.failed.begin(), number.failed.lower_bound(summed_trials));
  if (summed_trials > failed) return text_printf("%f", number.value / double(summed_trials - failed));
  report_message("!no data values recorded");
  return "";
}
std::string recorded_number(char code) {
  return number_text(recorded.numbers[code]);
}
std::string recorded_text(char code) {
  const std::string& text = recorded.texts[code];
  return text.empty() && code != 'd' && code != 'h' ? "?" : text;
}
std::string text_or_unknown(const std::string& text) {
  return text.empty() ? "?" : text;
}
std::string moves_text(char) {
  std::string text;
  for (const Number& count : recorded.moves) {
    const std::string number = number_text(count);
    if (number.empty()) return "";
    text += (text.empty() ? "" : ", ") + number;
  }
  return text;
}
std::string evaluations_text(char) {
  const std::string first = number_text(recorded.evaluations[0]);
  return first.empty() ? "" : first + ", " + number_text(recorded.evaluations[1]);
}
std::string linking_text(char) {
  const int n = recorded.linking_size;
  if (n == 0) report_message("!no linking numbers available");
  std::string text;
  for (int i = 0; i < n; ++i)
    for (int j = i; j < n; ++j)
      text += text_printf("%s %d", i + j > 0 ? " " : "", recorded.linking[i * n + j] / (i == j ? 1 : 2));
  return text;
}
std::string current_folder(char) {
  std::error_code error;
  return std::filesystem::current_path(error).string();
}

struct DataField {
  char code;
  const char* label;  ///< in the header row; null: the same as in a row of data
  std::string (*text)(char code);
};
const DataField kFields[] = {
    {'#', "Trial", [](char) { return std::to_string(trial); }},
    {'$', "Time", [](char) { return text_printf("%f", elapsed_seconds()); }},
    {'*', nullptr, [](char) { return text_or_unknown(program.host); }},
    {'/', nullptr, [](char) { return std::string("/"); }},
    {'0', "User 0", recorded_text},
    {':', nullptr, current_folder},
    {'=', "TED", recorded_number},
    {'?', nullptr, [](char) { return text_or_unknown(program.user); }},
    {'@', nullptr, [](char) { return date_string(); }},
    {'B', "BFACF -2 moves, BFACF 0 moves, BFACF +2 moves", moves_text},
    {'C', "Coords", nullptr},  // goes to the file only
    {'D', "Alex ev.", recorded_number},
    {'E', "Alex ev. A, Alex ev. B", evaluations_text},
    {'F', "Linking Numbers", linking_text},
    {'I', "iteration", [](char) { return std::to_string(par.iteration); }},
    {'L', "Linking Number", recorded_number},
    {'M', "Mean length", recorded_number},
    {'N', "Nbeads", [](char) { return std::to_string(link.bead_count); }},
    {'P', "Piercings", recorded_number},
    {'R', "R", recorded_number},
    {'T', "BFACF entropy", recorded_number},
    {'U', "Unsigned Linking Number", recorded_number},
    {'V', "V", recorded_number},
    {'W', "Space Writhe", recorded_number},
    {'a', "ACN", recorded_number},
    {'b', "ABN", recorded_number},
    {'d', "DT code", recorded_text},
    {'e', "Energy", recorded_number},
    {'f', "File", recorded_text},
    {'g', "RoG", recorded_number},
    {'h', "HOMFLY", recorded_text},
    {'i', "ID", recorded_text},
    {'l', "Length", recorded_number},
    {'n', "name", [](char) { return text_or_unknown(link.name); }},
    {'q', "EQ Measure", recorded_number},
    {'t', "Thickness", recorded_number},
    {'w', "Writhe", recorded_number},
};

const DataField* find_field(char code) {
  for (const DataField& field : kFields)
    if (field.code == code) return &field;
  return nullptr;
}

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
  if (writes && !file.stream) report_message("!no file open for recording!");
  if (layout.empty()) {
    report_message("!no data format set!");
    return false;
  }
  for (std::size_t i = 0; i < layout.size(); ++i) {
    const char c = layout[i];
    if (c != '\\' && c != '/') {
      if (writes) write_everywhere({&c, 1});
      continue;
    }
    const char code = ++i < layout.size() ? layout[i] : '\0';
    if (c == '\\') {
      if (code != '\\' && code != 'n' && code != 't') {
        report_messagef("!unknown escaped character `%c'", code);
        return false;
      }
      if (writes) write_everywhere(code == 'n' ? "\n" : code == 't' ? "\t" : "\\");
      continue;
    }
    const DataField* const field = find_field(code);
    if (!field) {
      report_messagef("!unknown data field `%c'", code);
      return false;
    }
    if (!writes) continue;
    if (row == Row::Header && field->label)
      write_everywhere(field->label);
    else if (field->text)
      write_everywhere(field->text(code));
    else
      write_coordinates();
  }
  recorded.next_evaluation = 0;
  summed_trials = 0;
  if (writes) {
    if (newline) write_everywhere("\n");
    file.stream.flush();
  }
  if (row == Row::Data) {
    ++trial;
    ++file.records;
  }
  return true;
}

void data_close() {
  if (!file.stream) return output_text("no data file currently opened\n");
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
  if (file.stream) data_close();
  file.stream = GrowingFile(line.word(2));
  if (!file.stream) return;
  file.records = 0;
  trial = 1;
  summed_trials = 0;
  output_textf("data will be written to file `%s'\n", file.stream.name().c_str());
}
void data_format(const CommandWords& line) {
  if (line.count() >= 2) {
    format = line.word(2);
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
  if (run_option(kOptions, line)) return;
  if (word.starts_with('+')) {
    ++summed_trials;
  } else if (word == "-n" && line.count() == 1) {
    data_record(Row::Data, format, false);
  } else if (word.size() == 2 && word[0] == '/' && std::isdigit(static_cast<unsigned char>(word[1])) &&
             line.count() == 2) {
    data_record_string('0', line.word(2));
  }
}

}  // namespace

bool data_recording() {
  return bool(file.stream);
}

Measurement::~Measurement() {
  if (answered_ || keys_.empty()) return;
  par.panic = 1;
  if (data_recording())
    for (const char key : keys_) clear_field(key);
}
void Measurement::answer(double value) {
  answered();
  if (data_recording()) data_record_value(keys_[0], value);
}

void data_record_value(char key, double value) {
  store(key, Number{value});
}
void data_record_int(char key, int value) {
  data_record_int_at(key, value, 0);
}
void data_record_digits(char key, const std::string& digits) {
  store(key, Number{std::strtod(digits.c_str(), nullptr), digits});
}
void data_record_int_at(char key, int value, int which) {
  if (key != 'B') return data_record_value(key, value);
  if (which == -2 || which == 0 || which == 2) store(recorded.moves[which / 2 + 1], Number{double(value)});
}
void data_record_string(char key, std::string_view text) {
  if (key == '0' || key == 'f' || key == 'i') recorded.texts[key] = text;
  if (key != 'd' && key != 'h') return;
  std::string& joined = recorded.texts[key];
  if (text.starts_with('!')) return joined.clear();
  joined += text;
  if (key == 'h' && joined.ends_with('\n')) joined.back() = ' ';
}
void data_record_int_matrix(char key, const std::vector<int>& matrix, int n) {
  if (key != 'F') return;
  recorded.linking = matrix;
  recorded.linking_size = n;
}

void register_data_commands() {
  register_command("data", data_command);
  add_reset_hook(ResetStep::Exporters, [] { data_averaging = false; });
}

}  // namespace vortikal
