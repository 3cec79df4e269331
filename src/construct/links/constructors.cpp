/*
 * Runs separate programs that build links and obeys the lines they print as if they were commands.
 * A constructor gets a base name, a run number and the user's arguments; it must greet first, and
 * then its lines that start with a percent sign steer the run while the others are executed. It
 * may ask for another run, which gets the same base name and the next number. The last functions
 * serve the other side of this dialogue: they print failures in the form that the reading side
 * recognises.
 */
#include "construct/links/constructors.h"

#include <cstdio>
#include <string_view>

#include "command/command.h"
#include "command/trust.h"
#include "core/borrowing.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "platform/process.h"

namespace vortikal {

// `construct` asks this before it looks for a program; true means that the request has been dealt
// with.
Slot<bool(const std::string& name, const std::vector<std::string>& arguments)> construct_something_else;

namespace {

constexpr std::size_t kMostQuoted = 554;  ///< letters of a wrong answer that a message shows

// Answer::take looks for this and constructor_fails prints it, so both sides must keep the same
// text.
constexpr std::string_view kErrorMark = "% error: ";

/// Never has the scene: it only tells that a constructor's lines aren't the user's.
constexpr Borrower kConstructor{};

/// Given by `construct -basename`; its files are kept.
std::string constructor_basename;

/// Empty after a message.
std::string find_constructor(const std::string& name) {
  const std::string program_name = "VX-cons-" + name, path = find_file_path(program_name, FileUse::Execute);
  if (path.empty()) report_messagef("!constructor `%s' not found in path", program_name.c_str());
  return path;
}

/// What a constructor has said in one run.
struct Answer {
  std::string first_line;
  bool greeted = false, run_again = false, no_files = false, failed = false;

  /// Obeys a line; false when the constructor is to be stopped.
  bool take(std::string_view line) {
    // Nothing is executed before the greeting: any other first line returns false, and its
    // beginning is kept for the message in run_constructor.
    if (!greeted) {
      greeted = line.starts_with("% Vortikal");
      first_line = line.substr(0, kMostQuoted);
      return greeted;
    }
    if (line.starts_with("% run again")) {
      run_again = true;
    } else if (line.starts_with("% no temp files")) {
      no_files = true;
    } else if (line.starts_with(kErrorMark)) {
      failed = true;
      report_message("!" + std::string(line.substr(kErrorMark.size())));
    } else if (!line.starts_with('%')) {
      {
        // The braces end this guard before the command runs, so that it covers the checkpoint
        // alone.
        const OwnWork no_edit;  // the line itself tells whether it is one
        undo_checkpoint();      // all its lines are one step of the user
      }
      const OwnWork constructors(&kConstructor);
      execute_command(line);
    }
    return !user_interrupt_requested();
  }
};

void construct_command(const CommandWords& line) {
  if (line.count() == 0) return report_message("!needs some parameters");
  if (line.count() == 2 && match_abbrev(line.word(1), "-whereis")) {
    const std::string &name = line.word(2), path = find_constructor(name);
    if (path.empty()) return;
    output_textf("Constructor `%s' executable is `%s'\n", name.c_str(), path.c_str());
    const std::string standard = program.home + "/macOS/VX-cons-" + name;
    if (path != standard) output_textf("Standard location is `%s'.\n", standard.c_str());
    return;
  }
  if (line.count() == 2 && match_abbrev(line.word(1), "-basename")) {
    // Constructors answer with lines that hold it between double quotes.
    if (line.word(2).find_first_of("\"\n\r") != std::string::npos)
      return report_message("!a base name holds no double quote and no line end");
    // Holds for all later constructors until another is given; an empty one brings back temporary
    // names.
    constructor_basename = line.word(2);
    return;
  }
  std::vector<std::string> arguments;
  for (int i = 2; i <= line.count(); ++i) arguments.push_back(line.word(i));
  if (!construct_something_else(line.word(1), arguments)) run_constructor(line.word(1), arguments);
}

void whereis_command(const CommandWords& line) {
  const std::string path = find_file_or_complain(line.word(1));
  if (!path.empty()) output_text(path + "\n");
}

}  // namespace

// True only when the last run went well. What earlier runs or lines have already done to the link
// is not taken back here.
bool run_constructor(const std::string& name, const std::vector<std::string>& arguments) {
  const std::string path = find_constructor(name);
  if (path.empty() || !may_start_programs()) return false;
  const bool keep_files = !constructor_basename.empty();
  const std::string base = keep_files ? constructor_basename : make_temp_name();
  bool good = true, files = true;
  // A constructor that prints `% run again` in run 0 but not in run 1 is started twice, with the
  // numbers 0 and 1. A failed run ends the loop even if it asked for another.
  for (int run = 0, again = true; again && good; ++run) {
    std::vector<std::string> words{path, base, std::to_string(run)};
    words.insert(words.end(), arguments.begin(), arguments.end());
    Answer answer;
    const ProcessResult result = run_program(words, {}, {}, [&](std::string_view text) { return answer.take(text); });
    good = false;
    // The order matters: a constructor stopped early may not have greeted yet, and a bad exit
    // status needs no message when an error line has already given the reason.
    if (!result.started)
      report_message("!can't open output pipe!");
    else if (result.interrupted || user_interrupt_requested())
      report_messagef("!constructor `%s' was stopped", name.c_str());
    else if (!answer.greeted)
      report_messagef("!constructor failed, returning: %s", answer.first_line.c_str());
    else if (result.status != 0 && !answer.failed)
      report_messagef("!constructor `%s' ended with an error", name.c_str());
    else
      good = !answer.failed;
    again = answer.run_again;
    // One run that says it has no temporary files is enough to skip the removal after the loop.
    files &= !answer.no_files;
  }
  if (keep_files)
    output_text("*** not removing temporary files\n");
  else if (files)
    remove_temporary_files(base);
  return good;
}

// Line ends become blanks because the reader works line by line: the rest of a longer reason would
// be executed as a command. The result can serve as exit status.
int constructor_fails(std::string_view reason) {
  std::puts((std::string(kErrorMark) + string_trim(newlines_to_blanks(std::string(reason)))).c_str());
  return 1;
}
bool constructor_writes(const std::string& path, std::string_view content) {
  const OutputCapture message;  // on standard output it would be taken for a command
  if (write_whole_file(path, content)) return true;
  constructor_fails(string_replace_all(message.text(), "*** ", ""));
  return false;
}

void register_constructor_commands() {
  register_command("construct,cons", construct_command);
  register_command("whereis", whereis_command);
}

}  // namespace vortikal
