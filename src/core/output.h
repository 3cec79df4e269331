#pragma once

#include <cstdarg>
#include <cstdio>
#include <string>
#include <string_view>

#include "core/hooks.h"
#include "core/kept.h"

namespace vortikal {

// Everything the program says goes through here: to the record file, the log, a redirection, a capture, and to the
// Command Window or standard output.

#define VORTIKAL_PRINTF(format_index) __attribute__((format(printf, format_index, format_index + 1)))

/// Prints a text as it is, of any length.
void output_text(std::string_view text);
void output_textf(const char* format, ...) VORTIKAL_PRINTF(1);
/// Only while `verbose` is not 0.
void print_verbose(std::string_view text);

std::string text_printf(const char* format, ...) VORTIKAL_PRINTF(1);
std::string text_vprintf(const char* format, std::va_list arguments);
/// As "%.6f" prints it with six decimals, in a fraction of the time.
void append_fixed(std::string& text, double x, int decimals);

/// Tells the user something. A text that begins with '!' is an error. A plain message is not repeated at once.
void report_message(std::string_view text);
/// A new line of the user's gets its answer, also when the line before got the same.
void forget_last_message();
void report_messagef(const char* format, ...) VORTIKAL_PRINTF(1);
/// The same for a function that answers false when it fails.
bool report_failure(std::string_view text);
/// Tells whether an error was reported since it was made.
class ErrorWatch {
 public:
  ErrorWatch();
  bool failed() const;

 private:
  unsigned long before_;
};
/// Notes the text in the log and ends the program. Only for start-up.
[[noreturn]] void fatal_error(std::string_view text);
/// "- %.0f%% \t" with i over n in per cent.
void show_progress(double i, double n);

/// While it lives, what the program prints is collected in place of being shown. Captures and redirections nest: the
/// innermost gets the text. It was asked for, so that only a silence that begins later holds it back.
class OutputCapture {
 public:
  OutputCapture();
  const std::string& text() const { return text_; }

 private:
  friend void output_text(std::string_view);
  std::string text_;
  Kept<OutputCapture*> capture_;
  Kept<std::FILE*> redirection_;
  Kept<int> silence_;
};

/// While it lives, output goes to this stream instead of the console. The caller closes the stream.
class OutputRedirection {
 public:
  explicit OutputRedirection(std::FILE* stream);

 private:
  Kept<std::FILE*> redirection_;
  Kept<int> silence_;
};

/// Silences output while it lives, by the parameter `silent`; with false it ends a silence for that time.
class SilentScope {
 public:
  explicit SilentScope(bool silent = true);

 private:
  Kept<int> silent_, silence_;
};

/// Shows text in the Command Window. While empty, text goes to standard output.
extern Slot<void(std::string_view)> console_window;
/// The record file gets everything, silent or not; the log file what is shown.
void open_record_file(const std::string& path);
void open_log_file(const std::string& path);
/// Results could not be written, so the run does not end as a success.
void note_lost_output();
/// False when some of the program's answers were lost: on standard output, in these two files, or as noted.
bool close_output_files();

}  // namespace vortikal
