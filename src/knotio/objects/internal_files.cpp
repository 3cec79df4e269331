#include "knotio/objects/internal_files.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <unordered_map>
#include <vector>

#include "command/command.h"
#include "command/language.h"
#include "command/trust.h"
#include "core/output.h"
#include "core/strings.h"
#include "platform/process.h"

namespace vortikal {

namespace {

struct InternalFile {
  std::string name;
  std::vector<StoredLine> lines;
  bool open = true;
};
std::unordered_map<int, InternalFile> files;
std::map<std::string, int, std::less<>> ids;
int last_id = 0;

bool run_lines_of_file(std::string_view name) {
  const int id = internal_file_lookup(name);
  if (!id) return false;
  const RunningScript script;
  // A line may add lines to its own file, or do away with it.
  for (std::size_t i = 0; script && files.contains(id) && i < files[id].lines.size() && !lines_must_stop(); ++i) {
    const StoredLine line = files[id].lines[i];
    line.run_at_click();
  }
  return true;
}

/// `read FILE V1 V2`: a line "% PARAM A B" gives the names that the values stand for from there on.
void read_param_file(const CommandWords& line) {
  const std::optional<Script> found = find_and_read_script(line.word(1));
  if (!found) return;
  std::vector<std::string> names;
  Script script{"", found->own};
  for (std::string text : string_split(found->text, "\n")) {
    if (text.starts_with("% PARAM ")) {
      names = string_split(text.substr(8), " \r");
      continue;
    }
    for (int i = 0; i < std::min(int(names.size()), line.count() - 1); ++i)
      text = string_replace_all(text, names[i], line.word(i + 2));
    if (string_trim(text, "\r") == "exit") break;
    script.text += text + "\n";
  }
  run_script_lines(script);
}

/// `file show NAME` opens a file with the desktop's program for it.
void file_command(const CommandWords& line) {
  if (line.count() != 2 || line.word(1) != "show") return;
  std::error_code error;
  if (!std::filesystem::exists(line.word(2), error))
    return report_messagef("!can't find file `%s'", line.word(2).c_str());
  // As a full path it can be neither an option nor an address.
  open_with_desktop(std::filesystem::absolute(line.word(2), error).string());
}

}  // namespace

int open_internal_file(const std::string& name) {
  files[++last_id].name = name;
  return ids[name] = last_id;
}
int internal_file_lookup(std::string_view name) {
  const auto found = ids.find(name);
  if (found != ids.end()) return found->second;
  report_messagef("!can't find internal file `%s'", std::string(name).c_str());
  return 0;
}
void internal_file_append(int id, const std::string& line) {
  const auto found = files.find(id);
  if (found == files.end()) return;
  if (!found->second.open) return report_messagef("!internal file `%s' is closed", found->second.name.c_str());
  found->second.lines.emplace_back(line);
}
void internal_file_close(int id) {
  if (const auto found = files.find(id); found != files.end()) found->second.open = false;
}
void forget_internal_files() {
  files.clear();
  ids.clear();
}

void register_internal_files() {
  run_internal_file = run_lines_of_file;
  read_parameter_file = read_param_file;
  register_command("file", file_command);
}

}  // namespace vortikal
