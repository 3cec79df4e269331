/*
 * Carries settings from one run of the program to the next as plain command lines. Modules hand in
 * a word with functions that set and write it. `guipref` looks the word up in that list, and the
 * remembered file is run like any other command file, so a module must register before the file
 * runs or its line is reported as unknown. At the exit the same list produces the file anew. The
 * start-up files take the same way through `read_command_file`.
 */
#include "app/shell/preferences.h"

#include <filesystem>
#include <vector>

#include "app/shell/display.h"
#include "command/trust.h"
#include "core/kept.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

namespace fs = std::filesystem;

namespace {

constexpr char kStartupFile[] = "vortikalrc.vxc";
constexpr char kInterfaceFile[] = "&guipref.vxc";

std::vector<InterfacePreference> preferences;

// Without words it prints the very lines that the exit would save.
void guipref_command(const CommandWords& line) {
  if (line.count() == 0) {
    std::string lines;
    for (const InterfacePreference& preference : preferences) preference.write(lines);
    return output_text(lines);
  }
  for (const InterfacePreference& preference : preferences)
    if (preference.word == line.word(1)) return preference.set(line);
  report_messagef("!unknown option `%s'", line.word(1).c_str());
}

void write_interface_preferences() {
  // A run without graphics leaves the remembered file as it is.
  if (!program.graphics) return;
  std::string lines = "% Written by the program at its end\n";
  for (const InterfacePreference& preference : preferences) preference.write(lines);
  const std::string path = find_file_path(kInterfaceFile);
  // A file that is missing or can't be read counts as empty. `lines` has at least its heading, so
  // it differs then and is written.
  const std::string before = path.empty() ? "" : read_whole_file(path).value_or("");
  if (lines != before) write_whole_file(kInterfaceFile, lines);
}

bool restoring = false;

void run_if_there(const std::string& name) {
  if (!find_file_path(name).empty()) read_command_file(name);
}

}  // namespace

void register_interface_preference(const InterfacePreference& preference) {
  preferences.push_back(preference);
}

void open_preferences_folder() {
  std::error_code error;
  fs::create_directories(program.preferences, error);
  if (error) return report_messagef("!can't make the folder `%s'", program.preferences.c_str());
  const std::string own = std::string("&") + kStartupFile;
  // An existing file stays untouched, since it belongs to the user.
  if (find_file_path(own).empty())
    write_whole_file(own,
                     "% These command lines run whenever Vortikal starts.\n"
                     "% A text behind a percent sign is a comment.\n"
                     "silent = false\n");
}

void run_startup_files() {
  const std::string home = program.home + "/" + kStartupFile, own = program.preferences + "/" + kStartupFile;
  const std::string here = std::string("./") + kStartupFile;
  run_if_there(home);
  run_if_there(own);
  std::error_code error;
  // Compares the files themselves, not their paths, so a start in the home or preferences folder
  // doesn't run the same file twice. With `error` given, a missing file yields false and throws
  // nothing.
  if (fs::equivalent(here, home, error) || fs::equivalent(here, own, error)) return;
  if (find_file_path(here).empty()) return;
  // The current folder may hold what others made, so its lines start no program and write no file.
  const SecureScope secure(2, false);
  read_command_file(here);
}

void run_interface_preferences(bool all_windows) {
  const Kept now(restoring, true);
  run_if_there("&pref.vxc");
  if (all_windows)
    for (const char* name : {"&layout.vxc", "&cpanelMemo.vxc"}) run_if_there(name);
  // Comes last, so where lines set the same thing, those of `guipref` win over the files before.
  run_if_there(kInterfaceFile);
}
bool restoring_preferences() {
  return restoring;
}

void register_preference_commands() {
  register_command("guipref", guipref_command);
  on_exit(write_interface_preferences);
}

}  // namespace vortikal
