#include "dynamics/measures/data_recording.h"

#include <array>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <map>
#include <string>

#include "command/command.h"
#include "command/reset.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"

namespace vortikal {

namespace {

/// What the measures have handed in, by the letter of their field.
struct RecordedValues {
  std::map<char, double> numbers;
  std::map<char, std::string> texts;
  std::array<double, 3> moves{};        ///< of the lattice Monte Carlo: -2, 0, +2
  std::array<double, 2> evaluations{};  ///< of the Alexander polynomial
  int next_evaluation = 0;
  std::vector<int> linking;  ///< n x n; off the diagonal twice the linking numbers
  int linking_size = 0;
};
RecordedValues recorded;

struct DataFile {
  File stream;
  std::string name;
  int records = 0;
};
DataFile file;

std::string format;
bool format_is_valid = true;  ///< after a bad format nothing is written until a good one comes
bool averaging = false;
unsigned summed_trials = 0;
int trial = 1;

void store(double& place, double value) {
  place = averaging && summed_trials > 0 ? place + value : value;
}

// The fields of a row.

/// Text of a number, or of its mean over the summed trials.
std::string number_text(double value) {
  if (!averaging) return text_printf("%.15g", value);
  if (summed_trials > 0) return text_printf("%f", value / summed_trials);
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
  for (double count : recorded.moves) {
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

void write_to_file(std::string_view text) {
  if (file.stream) std::fwrite(text.data(), 1, text.size(), file.stream.get());
}
void write_everywhere(std::string_view text) {
  output_text(text);
  write_to_file(text);
}
void write_coordinates() {
  for (int i = 0; i < link.bead_count; ++i) {
    const Vector3& p = link.position[i];
    write_to_file(text_printf("%.12f %.12f %.12f ", p.x, p.y, p.z));
  }
}

enum class Row { Header, Data, Check };  ///< Check writes nothing and only finds errors

/// Writes one row; false after a message when the layout is wrong. Checking a layout and writing a header begin a new
/// series of trials, as a row of data does.
bool write_row(Row row, const std::string& layout, bool newline = true) {
  const bool writes = row != Row::Check && format_is_valid;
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
    if (file.stream) flush_growing_file(file.stream, file.name);
  }
  if (row == Row::Data) {
    ++trial;
    ++file.records;
  }
  return true;
}

void close_data_file() {
  if (!file.stream) return output_text("no data file currently opened\n");
  output_textf("%d data records written to file `%s'%s\n", file.records, file.name.c_str(),
               averaging ? " (averages)" : "");
  file = {};
}

// The words of the command `data`.

void data_open(const CommandWords& line) {
  if (line.count() < 2) {
    if (!file.stream) return output_text("no data file currently opened\n");
    return output_textf("data currently being written to file `%s'\n", file.name.c_str());
  }
  if (file.stream) close_data_file();
  file.stream = open_growing_file(line.word(2));
  if (!file.stream) return;
  file.name = line.word(2);
  file.records = 0;
  trial = 1;
  summed_trials = 0;
  output_textf("data will be written to file `%s'\n", file.name.c_str());
}
void data_format(const CommandWords& line) {
  if (line.count() >= 2) {
    format = line.word(2);
    format_is_valid = write_row(Row::Check, format);
    if (!format_is_valid) return format.clear();
  }
  if (format.empty()) return output_text("no data format set\n");
  output_textf("current data format is `%s'\n", format.c_str());
}
void data_trial(const CommandWords& line) {
  if (line.count() >= 2) trial = line.integer(2);
  output_textf("next data trial number is %d\n", trial);
}
void data_average(const CommandWords& line) {
  if (line.count() >= 2) averaging = line.integer(2) != 0;
  output_textf("recording averages: %s\n", averaging ? "yes" : "no");
}

struct Option {
  std::string_view word;
  void (*action)(const CommandWords& line);
};
const Option kOptions[] = {
    {"open", data_open},
    {"close", [](const CommandWords&) { close_data_file(); }},
    {"format", data_format},
    {"header", [](const CommandWords& line) { write_row(Row::Header, line.count() >= 2 ? line.word(2) : format); }},
    {"trial", data_trial},
    {"average", data_average},
};

void data_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (line.count() == 0) {
    write_row(Row::Data, format);
    return;
  }
  for (const Option& option : kOptions)
    if (match_abbrev(word, option.word)) return option.action(line);
  if (word.starts_with('+')) {
    ++summed_trials;
  } else if (word == "-n" && line.count() == 1) {
    write_row(Row::Data, format, false);
  } else if (word.size() == 2 && word[0] == '/' && std::isdigit(static_cast<unsigned char>(word[1])) &&
             line.count() == 2) {
    data_record_string('0', line.word(2));
  }
}

}  // namespace

bool data_recording() {
  return file.stream != nullptr;
}

void data_record_value(char key, double value) {
  store(recorded.numbers[key], value);
}
void data_record_int(char key, int value) {
  data_record_int_at(key, value, 0);
}
void data_record_int_at(char key, int value, int which) {
  if (key == 'B') {
    if (which == -2 || which == 0 || which == 2) store(recorded.moves[which / 2 + 1], value);
  } else if (key == 'E') {
    store(recorded.evaluations[recorded.next_evaluation], value);
    recorded.next_evaluation = 1 - recorded.next_evaluation;
  } else {
    store(recorded.numbers[key], value);
  }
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

File open_growing_file(std::string_view name) {
  if (!write_whole_file(name, "")) return nullptr;
  File stream(std::fopen(path_for_writing(name).c_str(), "ab"));
  if (!stream) report_messagef("!can't open file `%.*s'", int(name.size()), name.data());
  return stream;
}
bool flush_growing_file(const File& stream, std::string_view name) {
  if (std::fflush(stream.get()) == 0 && !std::ferror(stream.get())) return true;
  report_messagef("!can't write file `%.*s': %s", int(name.size()), name.data(), std::strerror(errno));
  std::clearerr(stream.get());
  return false;
}

void register_data_commands() {
  register_command("data", data_command);
  on_reset(ResetStep::Exporters, [] { averaging = false; });
}

}  // namespace vortikal
