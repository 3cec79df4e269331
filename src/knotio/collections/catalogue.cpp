/*
 * Picks a knot or link by number or by chance and loads its file. Three sources are served: the
 * numbered table, whose file names are computed from counts, the numbered shapes of the folders c
 * and d, and two lists of names read from disk at first use. knot_command sorts out the words;
 * table picks go through knot_table_name, which turns a number into crossings, components and a
 * name, and then through load_entry. The lists and the ages of the special collection last for the
 * session.
 */
#include "knotio/collections/catalogue.h"

#include <iterator>
#include <utility>
#include <vector>

#include "command/command.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "export/figures/postscript.h"
#include "knotio/files/read_knot.h"

namespace vortikal {

int catalogue_kind = 1;

namespace {

/// Entries of the table with 1 to 5 components and 0 to 10 crossings.
constexpr int kTable[][11] = {{1, 0, 0, 1, 1, 2, 3, 7, 21, 49, 165},
                              {1, 0, 1, 0, 1, 1, 3, 8, 16, 61, 0},
                              {1, 0, 0, 0, 0, 0, 3, 1, 10, 21, 0},
                              {1, 0, 0, 0, 0, 0, 0, 0, 3, 1, 0},
                              {1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}};
/// Shapes with many beads, by crossings from 3 on.
constexpr int kFewest = 3, kMost = 8;
// The index is crossings - 3, and the files are numbered from 0, so 160 stands for 0.k to 159.k.
constexpr int kShapesOfC[] = {160, 162, 160, 134, 160, 63}, kShapesOfD[] = {160, 160, 160, 160, 160, 64};

// Chooses between names such as 3_1 and 3.1 when a table entry is looked up.
bool underscore_names = false;

struct SpecialEntry {
  std::string name;
  int age;  ///< picks since it was chosen
};
std::vector<SpecialEntry> special_collection;
std::vector<std::string> newcd_names;

// A file that can't be read gives an empty list, the same as an empty file. With `shortest` 1 just
// the blank lines go.
std::vector<std::string> read_lines(const std::string& path, std::size_t shortest) {
  std::vector<std::string> lines = string_split(read_whole_file(path).value_or(""), "\r\n");
  std::erase_if(lines, [shortest](const std::string& line) { return line.size() < shortest; });
  return lines;
}

void load_special_collection() {
  static bool read = false;
  // The flag is set before the search, so a missing database is reported once and not looked for
  // again.
  if (std::exchange(read, true)) return;
  const std::string path = find_file_path("SpecialCollection.txt");
  if (path.empty()) return report_message("!can't find special collection database");
  const std::vector<std::string> names = read_lines(path, 3);
  // Starting at the full count puts every age above the limit of random_special_pick, so at first
  // any entry can be drawn.
  for (const std::string& name : names) special_collection.push_back({name, int(names.size())});
  output_textf("%d knots & links loaded from the special collection\n", int(names.size()));
}

/// An entry of the table by chance: of knots for 1, of links with so many components for 2 to 4, of all links for -1.
int random_entry(int class_number) {
  // `end` is one past the last entry. The bounds are running sums of the rows of kTable: the first
  // row adds up to 250, so links of two components start at 251, and their 92 entries end at 342.
  // Knots start at 2 because entry 1 has no crossings.
  constexpr struct {
    int number, first, end;
  } kClasses[] = {{1, 2, 251}, {2, 251, 343}, {3, 343, 379}, {4, 379, 384}, {-1, 251, 384}};
  for (const auto& [number, first, end] : kClasses)
    if (number == class_number) return random_int_range(first, end);
  // Any other class number, 0 among them, draws from all components.
  return random_int_range(1, 384);
}

void choose_names(const CommandWords& line) {
  if (line.count() >= 2) {
    const auto is = [&](std::string_view keyword) { return match_abbrev_nocase(line.word(2), keyword); };
    if (is("zedeDI") || is("writhe"))
      underscore_names = true;
    else if (is("VX") || is("Vortikal"))
      underscore_names = false;
    else
      report_message("unknown option, choose from: writhe Vortikal");
  }
  output_textf("knot catalog is currently %s\n", underscore_names ? "writhe" : "Vortikal");
}

// A folder of a single character is ignored. The label is set only after the file has loaded, so a
// failed load doesn't rename the present link.
void load_entry(int index, const std::string& folder, bool with_label) {
  const std::optional<TableEntry> entry = knot_table_name(index);
  if (!entry) return;
  if (par.verbose) output_textf("%4d: ", index);
  if (!load_knot_file(folder.size() >= 2 ? folder + "/" + entry->name : entry->name) || !with_label) return;
  if (entry->components == 1)
    set_knot_number_label(entry->crossings, entry->number, 0, 2);
  else
    set_knot_number_label(entry->crossings, entry->components, entry->number, 3);
}

/// A knot of the special collection, which doesn't come again soon.
void random_special_pick() {
  load_special_collection();
  const std::size_t n = special_collection.size();
  if (n == 0) return;
  int pick;
  // Draws until an entry has rested for three quarters of the collection's size. With 8 names the
  // limit is 6, so the 6 latest picks are barred and at least 2 stay free; the loop can therefore
  // end for any size above 0.
  do {
    pick = random_int_range(0, int(n));
    if (par.Debug) output_textf("%d:%d ", pick, special_collection[pick].age);
  } while (special_collection[pick].age < int(3 * n / 4));
  if (par.Debug) output_text("\n");
  load_knot_file(special_collection[pick].name);
  // All entries grow older, then the pick goes back to 0. This happens even if its file didn't
  // load, so a bad name isn't drawn again at once.
  for (SpecialEntry& entry : special_collection) ++entry.age;
  special_collection[pick].age = 0;
}

void newcd_random_pick() {
  // The manifest is kept once it has given names; while the list is empty, each call tries to read
  // it again.
  if (newcd_names.empty()) {
    const std::string path = find_file_or_complain("newcd/Manifest.txt");
    if (path.empty()) return;
    newcd_names = read_lines(path, 1);
    output_textf("found %d knots in newcd catalogue\n", int(newcd_names.size()));
  }
  if (newcd_names.empty()) return;
  load_knot_file("newcd/" + newcd_names[random_int_range(0, int(newcd_names.size()))]);
}

void knot_command(const CommandWords& line) {
  const auto is = [&](std::string_view keyword) { return match_abbrev(line.word(1), keyword); };
  if (is("special")) return random_special_pick();
  if (is("catalog") || is("catalogue")) return choose_names(line);
  if (is("cd")) return catalogue_random_pick(line.integer(2), line.count() < 3 ? "a" : line.word(3));
  if (line.word(1) == "newcd") return newcd_random_pick();
  const bool by_number = is("number") || is("name");
  // The draw is from 1 to 99, so `vary` gives a link of two components in 70 of 99 cases and a
  // knot in the other 29.
  const auto random_class = [] { return random_int_range(1, 100) >= 30 ? 2 : 1; };
  // Without `number` or `name` the first word is a class for random_entry, not an index. An
  // abbreviation that fits both keywords counts as `number` and sets no label.
  load_entry(by_number ? line.integer(2) : random_entry(is("vary") ? random_class() : line.integer(1)),
             line.count() == 3 ? line.word(3) : "", is("name") && !is("number"));
}

}  // namespace

std::optional<TableEntry> knot_table_name(int index) {
  if (index < 1 || index > kTableEntries) {
    output_textf("index must be in the range from 1 to %d\n", kTableEntries);
    return std::nullopt;
  }
  int crossings = 0, components = 1;
  // Takes off the count of each cell until the rest falls inside one. Entry 5 loses 1, 0, 0, 1 and
  // 1 and is left with 2 at 5 crossings, hence 5.2; entry 252 loses the 250 knots and 1 more and
  // becomes 2.2.1. Empty cells are passed since the rest is at least 1, and the check above keeps
  // the walk inside the table.
  while (index > kTable[components - 1][crossings]) {
    index -= kTable[components - 1][crossings];
    if (++crossings == std::ssize(kTable[0])) crossings = 0, ++components;
  }
  const std::string separator = underscore_names ? "_" : ".";
  std::string name = catalogue_kind == 2 ? "ms/" : catalogue_kind == 4 ? "mseq/" : catalogue_kind == 8 ? "mscl/" : "";
  name += std::to_string(crossings) + separator;
  if (components > 1) name += std::to_string(components) + separator;
  return TableEntry{crossings, components, index, name + std::to_string(index)};
}

void catalogue_random_pick(int crossings, const std::string& kind) {
  // A kind that starts with neither `a` nor `c` is taken as d.
  const bool c = kind.starts_with('a') ? random_uniform() < 0.5 : kind.starts_with('c');
  if (crossings == 0) crossings = random_int_range(kFewest, kMost + 1);
  if (crossings < kFewest || crossings > kMost) return report_messagef("!Bad catalogue number (%d).", crossings);
  const int shapes = (c ? kShapesOfC : kShapesOfD)[crossings - kFewest];
  load_knot_file((c ? "c" : "d") + std::to_string(crossings) + "/" + std::to_string(random_int_range(0, shapes)) +
                 ".k");
}

void register_catalogue_commands() {
  lend_with_link(underscore_names);
  register_command("knot,k", knot_command, kHarmless);
  register_command(
      "link",
      [](const CommandWords&) {
        // The word -1 matches no keyword and reaches random_entry as the class of all links.
        knot_command({"knot", "-1"});
      },
      kHarmless);
}

}  // namespace vortikal
