/*
 * Reads colour names from a text file into a database and answers lookups by name, by nearest
 * colour and by chance. The public functions first call `load_colour_database`, which tries the
 * default file once; `load_colour_file` then puts another in its place. A file is parsed into a
 * fresh database that replaces the shared one only when the whole file was good. References from
 * `colour_list` point into that shared database, so they should not be kept across a load.
 */
#include "render/appearance/colour_names.h"

#include <charconv>
#include <fstream>
#include <map>
#include <unordered_map>

#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/vector.h"
#include "render/appearance/colour.h"

namespace vortikal {

namespace {

// The index knows every name, also the second and third of one colour, while the list has one
// entry for each packed value. `parse_colour_file` fills the three members together, and they must
// stay in step.
struct ColourDatabase {
  std::unordered_map<std::string, ColourEntry> index;  ///< by normalised name
  std::vector<ColourEntry> list;                       ///< the first name of each colour, in the order of the file
  std::map<PackedColour, std::vector<std::string>> names_of;
};
ColourDatabase database;
// `default_tried` keeps a missing default file from being read and reported again at each lookup;
// `loaded` becomes true with the first good file, whichever it is, and stays so.
bool default_tried = false, loaded = false;

std::string normalised_colour_name(const std::string& name) {
  return string_replace_all(string_to_lower(name), " ", "");
}

/// True when the text begins with a whole number, whatever stands behind it.
bool read_channel(std::string_view text, int& channel) {
  // `std::from_chars` takes a minus sign but no plus, so "+12" would fail without this.
  if (text.starts_with('+')) text.remove_prefix(1);
  return std::from_chars(text.data(), text.data() + text.size(), channel).ec == std::errc();
}

/// Reads a line's words; false when they are no colour.
bool read_entry(const std::vector<std::string>& words, ColourEntry& entry) {
  std::size_t name_at = 1;
  if (words[0].starts_with('#')) {
    const auto colour = parse_colour_spec(words[0]);
    if (!colour) return false;
    entry.red = colour->red, entry.green = colour->green, entry.blue = colour->blue;
  } else {
    if (words.size() < 4) return false;
    if (!read_channel(words[0], entry.red) || !read_channel(words[1], entry.green) ||
        !read_channel(words[2], entry.blue))
      return false;
    name_at = 3;
  }
  // Joins the rest of the line without blanks: `255 250 250 snow white` is stored as "snowwhite".
  for (std::size_t i = name_at; i < words.size(); ++i) entry.name += words[i];
  return true;
}

void print_values(const ColourDatabase& names) {
  for (const auto& [value, same] : names.names_of) {
    output_textf("%x\n", value);
    for (const std::string& name : same) output_textf("%s ", name.c_str());
    output_text("\n\n");
  }
  output_textf("size is %zu\n", names.names_of.size());
}

/// Replaces the database, or leaves it as it was after a message.
bool parse_colour_file(std::string path) {
  path = add_extension(".txt", path);
  std::ifstream file(path);
  if (!file || !may_be_read(path)) {
    report_messagef("couldn't open file `%s'", path.c_str());
    return false;
  }
  // Errors below return before this replaces the shared database, which is how the old names
  // survive a bad file.
  ColourDatabase fresh;
  int line_number = 0;
  for (std::string line; std::getline(file, line);) {
    ++line_number;
    if (line.ends_with('\r')) line.pop_back();
    const auto words = string_split(line, " ");
    // Skips empty lines, lines of a single word and those that begin with '%'. The size is tested
    // first, so `words[0]` exists, here and in `read_entry`.
    if (words.size() < 2 || words[0].starts_with('%')) continue;
    ColourEntry entry;
    if (!read_entry(words, entry)) {
      report_messagef("!line %d of `%s' is no colour", line_number, path.c_str());
      return false;
    }
    // Names are compared in their normalised form, so "Light Blue" and "lightblue" clash, and one
    // such pair rejects the file.
    if (!fresh.index.emplace(normalised_colour_name(entry.name), entry).second) {
      report_messagef("colour `%s' already seen (line %d)", entry.name.c_str(), line_number);
      return false;
    }
    // Packed as 0xAABBGGRR with full alpha: 255 128 0 becomes 0xff0080ff.
    const PackedColour value =
        PackedColour(entry.red & 255) | (entry.green & 255) << 8 | (entry.blue & 255) << 16 | 0xff000000u;
    auto& same = fresh.names_of[value];
    // Later names of the same colour stay out of the list, so a colour with many names is no
    // likelier to be drawn at random.
    if (same.empty()) fresh.list.push_back(entry);
    same.push_back(entry.name);
  }
  if (fresh.list.empty()) {
    report_messagef("!there is no colour in `%s'", path.c_str());
    return false;
  }
  if (par.verbose >= 4) print_values(fresh);
  database = std::move(fresh);
  return loaded = true;
}

bool load_colour_database() {
  if (!default_tried) {
    // Set before the read, so that a failure counts as a try too.
    default_tried = true;
    if (!parse_colour_file(program.home + "/colours.txt")) report_message("!colours database is missing or corrupted");
  }
  return loaded;
}

}  // namespace

std::optional<ColourEntry> colour_name_lookup(std::string_view name) {
  if (!load_colour_database()) return {};
  std::string wanted(name);
  // The drawn name replaces the word, so the lookup below, its messages and the returned entry
  // speak of the real colour.
  if (wanted == "random") {
    wanted = random_colour_name();
    if (par.verbose >= 2) output_textf("%s\n", wanted.c_str());
  }
  const auto found = database.index.find(normalised_colour_name(wanted));
  if (found == database.index.end()) {
    report_messagef("!colour `%s' not found", wanted.c_str());
    return std::nullopt;
  }
  const ColourEntry& entry = found->second;
  if (par.verbose >= 2)
    output_textf("colour `%s' can also be specified as `rgbi:%d/%d/%d',\n`#%02x%02x%02x' or `rgb:%.2f/%.2f/%.2f'\n",
                 wanted.c_str(), entry.red, entry.green, entry.blue, entry.red, entry.green, entry.blue,
                 entry.red / 255.0, entry.green / 255.0, entry.blue / 255.0);
  return entry;
}

std::string nearest_colour_name(double red, double green, double blue) {
  if (!load_colour_database()) return "unknown";
  const Vector3 wanted{red, green, blue};
  // Squared distances do for a comparison and save the root. With channels from 0 to 1 they are at
  // most 3, far below this start; on a tie the earlier entry of the file wins.
  double best = 1e9;
  const ColourEntry* nearest = nullptr;
  for (const ColourEntry& entry : database.list) {
    const double distance =
        vec_dist2(wanted, Vector3{double(entry.red), double(entry.green), double(entry.blue)} / 255);
    if (distance < best) best = distance, nearest = &entry;
  }
  return nearest ? nearest->name : "none";
}

std::string random_colour_name() {
  const auto& list = colour_list();
  return list.empty() ? "" : list[random_int_range(0, int(list.size()))].name;
}

const std::vector<ColourEntry>& colour_list() {
  load_colour_database();
  return database.list;
}

void load_colour_file(std::string_view name) {
  // The default goes first: otherwise the next lookup would still try it and replace the names
  // chosen here. It also leaves names to fall back on if the other file is bad.
  load_colour_database();
  parse_colour_file(program.home + "/" + std::string(name));
}

}  // namespace vortikal
