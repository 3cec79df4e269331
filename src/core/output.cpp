/*
 * Sends the program's text to its targets and counts the errors it reports. Printing and reporting
 * calls end in output_text, which chooses by shared state: the two files, `redirection`, `capture`
 * and the silence values; fatal_error alone writes past it. OutputCapture, OutputRedirection and
 * SilentScope change that state through their Kept members while they live. At the end
 * close_output_files flushes the streams and answers whether anything was lost.
 */
#include "core/output.h"

#include <array>
#include <charconv>
#include <cstdlib>
#include <limits>

#include <unistd.h>

#include "core/files.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"

namespace vortikal {

Slot<void(std::string_view)> console_window;

namespace {

File record_file, log_file;
std::FILE* redirection = nullptr;
OutputCapture* capture = nullptr;
std::string last_message;
unsigned long errors_reported = 0;
bool output_lost = false;
int old_silence = 0;  // the value of `silent` when the innermost capture or redirection began; it doesn't count there

void put(std::FILE* stream, std::string_view text) {
  std::fwrite(text.data(), 1, text.size(), stream);
}

/// What was said can be read at once, also after a crash.
File open_line_by_line(const std::string& path) {
  File file(std::fopen(path.c_str(), "a"));
  if (file)
    std::setvbuf(file.get(), nullptr, _IOLBF, 0);
  else
    report_messagef("!can't open file `%s'", path.c_str());
  return file;
}

}  // namespace

// The order of the tests decides who gets the text. The record file comes before the silence test,
// and captured text returns before it reaches the log. A redirection made inside a capture wins
// over it; a capture sets `redirection` to null to win over an outer one.
void output_text(std::string_view text) {
  if (record_file) put(record_file.get(), text);
  // If `silent` is 1 when a capture begins, old_silence becomes 1 too, and 1 > 1 lets the text be
  // collected; if `silent` then rises to 2, it is held back.
  if (par.silent > old_silence) return;
  if (capture && !redirection) {
    capture->text_.append(text);
    return;
  }
  if (log_file) put(log_file.get(), text);
  if (redirection) return put(redirection, text);
  if (console_window) return console_window(text);
  // A terminal obeys what follows an escape sign, and the text may come from a stranger's file.
  static const bool terminal = ::isatty(STDOUT_FILENO);
  // Declared outside the condition because `text` may view its bytes until put has written them.
  std::string tame;
  if (terminal && text.find('\x1b') != text.npos) text = tame = string_replace_all(text, "\x1b", "?");
  put(stdout, text);
}

std::string text_vprintf(const char* format, std::va_list arguments) {
  va_list again;
  // The measuring pass uses up the list it is given, so it gets a copy.
  va_copy(again, arguments);
  const int length = std::vsnprintf(nullptr, 0, format, again);
  va_end(again);
  if (length < 0) return {};
  // vsnprintf also writes a closing zero that its count leaves out: for "abc" the length is 3,
  // four characters are made and the last is dropped.
  std::string text(std::size_t(length) + 1, '\0');
  std::vsnprintf(text.data(), text.size(), format, arguments);
  text.pop_back();
  return text;
}
std::string text_printf(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  std::string text = text_vprintf(format, arguments);
  va_end(arguments);
  return text;
}
void append_fixed(std::string& text, double x, int decimals) {
  // 308 + 20 = 328 characters: a sign, up to 309 digits before the point, the point, and 17
  // decimals for the largest numbers.
  std::array<char, std::numeric_limits<double>::max_exponent10 + 20> digits;
  text.append(digits.begin(), std::to_chars(digits.begin(), digits.end(), x, std::chars_format::fixed, decimals).ptr);
}
void output_textf(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  output_text(text_vprintf(format, arguments));
  va_end(arguments);
}
void print_verbose(std::string_view text) {
  if (par.verbose) output_text(text);
}

void report_message(std::string_view text) {
  par.panic = 1;
  const bool error = text.starts_with('!');
  if (error) {
    ++errors_reported;
    // Errors are heard in silence too, and by the user in place of a file; what a quiet run was after is its result.
    const OutputRedirection to_the_user(nullptr);
    output_text("*** " + string_add_suffix(text.substr(1), "\n"));
  } else if (text != last_message) {
    output_text(string_add_suffix(text, "\n"));
  }
  // Errors are remembered too, so a plain message that comes again after an error is printed
  // again.
  last_message = text;
}
void forget_last_message() {
  last_message.clear();
}
void report_messagef(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  report_message(text_vprintf(format, arguments));
  va_end(arguments);
}
bool report_failure(std::string_view text) {
  report_message(text);
  return false;
}

// The counter only grows, so watches can nest, each comparing with its own start.
ErrorWatch::ErrorWatch() : before_(errors_reported) {}
bool ErrorWatch::failed() const {
  return errors_reported != before_;
}

void fatal_error(std::string_view text) {
  const std::string line = "*** Fatal error: " + std::string(text) + "\n";
  put(stderr, line);
  if (log_file) put(log_file.get(), line);
  close_output_files();
  remove_temporary_folder();
  std::exit(1);
}

void show_progress(double i, double n) {
  output_textf("- %.0f%% \t", n ? 100 * i / n : 100.0);
}

OutputCapture::OutputCapture()
    : capture_(capture, this), redirection_(redirection, nullptr), silence_(old_silence, par.silent) {}
OutputRedirection::OutputRedirection(std::FILE* stream)
    : redirection_(redirection, stream), silence_(old_silence, par.silent) {}
// With old_silence at 0, a `silent` of 1 counts even inside a capture that began in silence.
SilentScope::SilentScope(bool silent) : silent_(par.silent, silent), silence_(old_silence, 0) {}

void open_record_file(const std::string& path) {
  record_file = open_line_by_line(path);
}
void open_log_file(const std::string& path) {
  log_file = open_line_by_line(path);
}
void note_lost_output() {
  output_lost = true;
}
bool close_output_files() {
  // A buffered write may fail only when flushed, and ferror recalls earlier failures. output_lost
  // isn't cleared, so a second call still answers false.
  for (std::FILE* stream : {stdout, record_file.get(), log_file.get()})
    if (stream && (std::fflush(stream) != 0 || std::ferror(stream))) output_lost = true;
  record_file.reset();
  log_file.reset();
  return !output_lost;
}

}  // namespace vortikal
