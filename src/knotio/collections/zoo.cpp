/*
 * Keeps named collections of knots in memory and runs the `zoo` command on them. The word after
 * `zoo` picks a handler from `kWords`, which gets the rest of the line. Most handlers work on the
 * current zoo, which is set by creating or reading one or by `zoo set`. Cells hold copies of
 * knots, taken from the scene, from a folder or from a sequence file, and `zoo load` puts one back
 * into the scene. A reset drops all zoos.
 */
#include "knotio/collections/zoo.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <system_error>
#include <vector>

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "knotio/collections/catalogue.h"
#include "knotio/collections/sequence_file.h"
#include "knotio/files/object_file.h"
#include "knotio/objects/scene.h"

namespace vortikal {

namespace {

// `load_cell` takes a cell for one without a knot when `create_command` isn't empty. Cells from
// folders and sequences have no name and are reached by their index.
struct ZooCell {
  std::string name;
  Knot knot;
  std::string create_command = {};  ///< of a cell without a knot: the command that would build it
};
using Zoo = std::vector<ZooCell>;
std::map<std::string, Zoo> zoos;
// Points into `zoos`. Entries of a std::map don't move when others are added, so it stays valid
// until the map is cleared; `zoo_reset` therefore has to null it.
std::map<std::string, Zoo>::value_type* current = nullptr;
// Numbers the zoos created without a name: `zoo1`, `zoo2`. A reset doesn't set it back.
int next_number = 1;

// Entries 1 to 36 must exist in the knot table, as `build_basic_zoo` uses each name without a
// check.
constexpr int kBasicEntries = 36;

// A zoo that already has this name loses its old cells.
void make_current(const std::string& name, Zoo zoo) {
  const auto place = zoos.insert_or_assign(name, std::move(zoo)).first;
  current = &*place;
}
void create(const std::string& name) {
  make_current(name, {});
  output_text("created zoo `" + name + "'\n");
}
// Gives the map entry, so that the caller has name and cells at once, or null after a message.
std::map<std::string, Zoo>::value_type* find_zoo(const std::string& name) {
  const auto found = zoos.find(name);
  if (found != zoos.end()) return &*found;
  report_messagef("!no zoo with name `%s'", name.c_str());
  return nullptr;
}
bool has_current() {
  return current || report_failure("!no current zoo");
}
// `has_current` must come first, because the test for cells goes through `current`.
bool has_cells() {
  return has_current() && (!current->second.empty() || report_failure("!current zoo has no cells"));
}
// Knots that bring their own colours keep them; others are recoloured once the scene has taken
// them.
void load_knot(const Knot& knot) {
  if (knot_to_scene(knot) && !knot.own_colours) recolour_after_load();
}

void zoo_reset() {
  zoos.clear();
  current = nullptr;
}

// The words of `zoo`. Word 1 is the first one behind them.

void list_zoos(const CommandWords& line) {
  if (zoos.empty()) return output_text("no zoos\n");
  if (line.count() != 1) {
    for (const auto& [name, zoo] : zoos) output_text(name + ": " + count_noun(long(zoo.size()), "cell") + "\n");
    return;
  }
  const auto* zoo = find_zoo(line.word(1));
  if (!zoo) return;
  output_text("Zoo " + zoo->first + "\n");
  for (const ZooCell& cell : zoo->second)
    output_text(cell.name + ": " + count_noun(cell.knot.numEdges(), "edge") + ", " +
                count_noun(cell.knot.numFilaments(), "filament") + "\n");
}

// Needs a current zoo. An integer is always an index from 0, so a cell named "3" can't be found by
// that name. Among cells of the same name the first one wins. The pointer is good only until cells
// are added to the zoo.
const ZooCell* find_cell(const CommandWords& line) {
  const Zoo& zoo = current->second;
  if (line.kind(1) == kInteger) {
    const int n = line.integer(1);
    if (n >= 0 && n < std::ssize(zoo)) return &zoo[n];
    // The size is told only for positive numbers: index 7 in a zoo of 5 cells gets it, index -1
    // doesn't.
    report_message("!invalid index " + std::to_string(n) +
                   (n > 0 ? ", zoo has only " + count_noun(long(zoo.size()), "cell") : ""));
    return nullptr;
  }
  const std::string& name = line.word(1);
  const auto found = std::find_if(zoo.begin(), zoo.end(), [&](const ZooCell& cell) { return cell.name == name; });
  if (found != zoo.end()) return &*found;
  report_messagef("!zoo `%s' has no cell with name `%s'", current->first.c_str(), name.c_str());
  return nullptr;
}
// A cell with a create command loads nothing; the command is printed but not run.
void load_cell(const CommandWords& line) {
  if (!has_cells()) return;
  const ZooCell* cell = find_cell(line);
  if (!cell) return;
  if (cell->create_command.empty()) return load_knot(cell->knot);
  output_text("would use command `" + cell->create_command + "' to create the cell's knot\n");
}

void add_create_command(const CommandWords& line) {
  if (!has_current()) return;
  if (line.count() != 1) return output_text("Usage: zoo create CREATE-COMMAND\n");
  current->second.push_back({"", {}, line.word(1)});
  output_text("create command `" + line.word(1) + "' added to zoo `" + current->first + "'\n");
}
void add_link(const CommandWords& line) {
  if (link.component_count == 0) return report_message("!nothing to add");
  if (!has_current()) return;
  // Unnamed additions are all called "cell", so by name only the first of them can be loaded.
  current->second.push_back({line.count() == 1 ? line.word(1) : "cell", knot_from_scene()});
  if (par.verbose >= 2) output_text("current knot added to zoo `" + current->first + "'\n");
}

// Makes a zoo named after the folder, with a cell for each regular file that can be read as a
// knot. Folders inside it are not entered.
void read_directory(const CommandWords& line) {
  namespace fs = std::filesystem;
  if (line.count() != 1) return output_text("Usage: zoo dir DIRECTORY-PATH\n");
  const std::string& folder = line.word(1);
  std::error_code error;
  if (!fs::exists(folder, error) || !may_be_read(folder))
    return report_messagef("!directory `%s' does not exist", folder.c_str());
  fs::directory_iterator entries(folder, error);
  if (error) return report_messagef("!can't read directory `%s': %s", folder.c_str(), error.message().c_str());
  // Comes after the folder has been opened, so a failure up to here leaves the current zoo as it
  // was.
  create(folder);
  std::vector<std::string> paths;
  // When `increment` fails, the iterator becomes the end iterator, so the loop stops and the paths
  // found so far are used.
  for (; entries != fs::directory_iterator(); entries.increment(error)) {
    std::error_code unknown;
    if (entries->is_regular_file(unknown)) paths.push_back(entries->path().string());
  }
  // A directory lists its entries in no fixed order; sorting gives the cells the same indices each
  // time.
  std::ranges::sort(paths);
  for (const std::string& path : paths) {
    if (!may_be_read(path) || !File(std::fopen(path.c_str(), "rb"))) continue;
    end_if_interrupted();
    par.silent = 0;
    std::optional<Knot> knot;
    {
      // Silences the reader only. The block ends before the message below, so `par.silent` is 0
      // again by then and the message appears.
      const Kept meanwhile(par.silent, 1);
      knot = read_knot_object(path);
    }
    output_text((knot ? "added `" + path + "' to zoo\n" : "ignoring `" + path + "'\n") +
                (program.graphics ? "\t" : ""));
    if (knot) current->second.push_back({"", std::move(*knot)});
  }
}

/// The zoo "basic": the first knots of the table.
void build_basic_zoo(const CommandWords&) {
  // Collected in a local zoo, so a file that isn't found leaves the existing zoos alone. A file
  // that is found but gives no knot becomes a cell with an empty one, which keeps entry `i` at
  // index `i - 1`.
  Zoo zoo;
  for (int i = 1; i <= kBasicEntries; ++i) {
    const std::string name = knot_table_name(i)->name, path = find_file_or_complain(name);
    if (path.empty()) return;
    zoo.push_back({name, read_knot_object(path).value_or(Knot())});
  }
  make_current("basic", std::move(zoo));
}

/// Every knot of a sequence, or every pair of knots as one link.
void read_sequence(const CommandWords& line, bool pairs) {
  const std::string usage = "zoo " + line.word(0) + " fileName";
  if (line.count() != 1 && line.count() != 2)
    return output_text("Usage: " + usage + " zooName\n       " + usage + "\n");
  // The last word is the zoo's name. With a single word, that is the file name itself.
  const std::string &file = line.word(1), &name = line.word(line.count());
  std::optional<std::string> content = read_whole_file(find_file_or_complain(file));
  if (!content) return;
  SequenceFile sequence(std::move(*content));
  Zoo zoo;
  // Stops at the first empty result, be it the end or damaged data; knots read before the damage
  // are kept.
  while (std::optional<Knot> knot = pairs ? sequence.next_pair() : sequence.next())
    zoo.push_back({"", std::move(*knot)});
  // Checked before `make_current`, so a file without knots doesn't replace a zoo of that name.
  if (zoo.empty()) return report_messagef("!no knot found in `%s'", file.c_str());
  make_current(name, std::move(zoo));
  output_text("Loaded `" + file + "' into zoo `" + name + "'\n");
}

// Goes straight from file to scene; no zoo is needed or changed.
void load_object_file(const CommandWords& line) {
  const std::string path = find_file_or_complain(line.word(1));
  if (path.empty()) return;
  const std::optional<Knot> knot = read_knot_object(path);
  knot ? load_knot(*knot) : output_text("*****  no...  :-(  *****\n");
}
void write_movie(const CommandWords& line) {
  if (!has_cells()) return;
  if (line.count() != 1) return output_text("Usage: zoo movie MOVIE-FILE\n");
  OutputFile file(line.word(1));
  // Knots follow one another in cell order. A cell that has only a create command contributes its
  // empty knot.
  for (const ZooCell& cell : current->second) file.write(knot_write_binary(cell.knot));
  if (file.commit()) output_text("exported movie to file `" + line.word(1) + "'\n");
}

// Words must match whole, so `s` and `set` or `list` and `load` don't get in each other's way.
const OptionWord<> kWords[] = {
    {"init", [](const CommandWords&) { zoo_reset(); }},
    {"test", build_basic_zoo},
    {"stest", [](const CommandWords&) { read_own_script("75trefoils.vxc"); }},
    {"list", list_zoos},
    {"load", load_cell},
    {"create", add_create_command},
    {"dir", read_directory},
    {"2sap", [](const CommandWords& line) { read_sequence(line, true); }},
    {"sequence", [](const CommandWords& line) { read_sequence(line, false); }},
    {"new",
     [](const CommandWords& line) {
       // The counter moves on only when no name is given.
       create(line.count() == 1 ? line.word(1) : "zoo" + std::to_string(next_number++));
     }},
    {"add", add_link},
    {"set",
     [](const CommandWords& line) {
       if (line.count() != 1) return output_text("Usage: zoo set ZOO-NAME\n");
       auto* zoo = find_zoo(line.word(1));
       if (!zoo) return;
       current = zoo;
       output_text("current zoo set to `" + zoo->first + "'\n");
     }},
    {"s", [](const CommandWords&) {}},
    {"f", load_object_file},
    {"movie", write_movie},
};

// A leading `!` marks a message for `report_message`; other text is printed with a line end added.
void print_reader_message(std::string_view text) {
  text.starts_with('!') ? report_message(text) : output_text(std::string(text) + "\n");
}

void zoo_command(const CommandWords& line) {
  chunk_message_hook = print_reader_message;
  // `behind(1)` drops the word `zoo`, so the option becomes word 0 and its first argument word 1.
  if (const CommandHandler* run = find_option(kWords, line.word(1), match_whole)) return (*run)(line.behind(1));
  report_messagef("!unknown option `%s'", line.word(1).c_str());
}

}  // namespace

void register_zoo_commands() {
  add_reset_hook(ResetStep::Collections, zoo_reset);
  register_command("zoo", zoo_command);
}

}  // namespace vortikal
