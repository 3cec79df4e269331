/*
 * Makes up the names for saves that number themselves and passes them to save_knot_file. Two
 * independent states live here for the whole run: a printf format with a number, and a prefix with
 * a count of letters. Commands either change such a state or take the next name from it, so what a
 * save is called depends on the commands before it.
 */
#include "knotio/files/save_index.h"

#include <vector>

#include "command/meta.h"
#include "core/bounds.h"
#include "core/kept.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "core/time.h"
#include "knotio/files/write_knot.h"

namespace vortikal {

namespace {

// Far enough below the largest int that stepping the index up or down from a number that was set
// has ample room.
constexpr int kMostSaves = 1'000'000'000;
struct SaveIndex {
  std::string format = "%d.k";  // with one conversion for a whole number
  int index = 0;
} numbered;

// The format goes to printf as it is, so it must have exactly one conversion for an int.
// save_index_command checks that before it stores one.
std::string numbered_name() {
  return text_printf(numbered.format.c_str(), numbered.index);
}

// The index belongs to the next save, 0 being a. last_prefix is kept apart from prefix, so that a
// new prefix doesn't change which files lettered_name finds.
struct LetteredSaveState {
  std::string prefix;
  int index = 0;
  std::string last_name = "__not_set", last_prefix;
} lettered;

/// a to z, then aa, ab and so on.
std::string letters_of(int index) {
  // 0 gives a, 25 gives z, 26 gives aa, 27 gives ab and 701 gives zz.
  const std::string last(1, char('a' + index % 26));
  return index < 26 ? last : char('a' - 1 + index / 26) + last;
}

/// The day, such as 15dec26.
std::string prefix_of_today() {
  // Day, month and the last two digits of the year are the third, second and fifth word. A date of
  // another shape gives the prefix "save".
  const std::vector<std::string> words = string_split(local_date_string(), " ");
  if (words.size() < 5 || words[4].size() < 4) return "save";
  return string_to_lower(words[2] + words[1] + words[4].substr(2, 2));
}

// The letters are used up before the file is written, so a save that fails leaves a gap instead of
// trying the same name again.
void save_next_letter() {
  meta_set("CreationDate", date_string());
  lettered.last_name = lettered.prefix + letters_of(lettered.index++);
  lettered.last_prefix = lettered.prefix;
  const Kept noclobber(par.noclobber, 1);
  save_knot_file(lettered.last_name + ".k");
}

}  // namespace

// Valid forms change the state first, then tell the next name, and save last. With the format
// "%d.k" and index 7, "*f++" takes the name 7.k, announces 8.k and then writes 7.k, while "*f"
// keeps the index and so announces 7.k again.
void save_index_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  std::string name;  // that this line saves to
  if (line.count() == 1 && (word == "*f" || word == "*f++")) {
    name = numbered_name();
    if (word == "*f++") ++numbered.index;
  } else if (line.count() == 1 && word == "*++") {
    ++numbered.index;
  } else if (line.count() == 1 && word == "*--") {
    --numbered.index;
  } else if (line.count() == 2 && word == "*f") {
    if (!format_has_one_conversion(line.word(2), "di"))
      return report_messagef("!bad name format `%s', it needs one number like %%d", line.word(2).c_str());
    numbered.format = line.word(2);
  } else if (line.count() == 2 && word == "*i") {
    // Checked as a real number, since a value out of range might not fit the int that is taken
    // below.
    if (!count_in_bounds("the index", line.real(2), -kMostSaves, kMostSaves)) return;
    numbered.index = line.integer(2);
    output_textf("index set to %d\n", numbered.index);
  } else if (line.count() > 2) {
    report_message("!bad usage of command");
  } else if (word != "*f?" || line.count() != 1) {
    return report_message("!unknown option");
  }
  output_text("next save will be to file `" + numbered_name() + "'\n");
  if (!name.empty()) save_knot_file(name);
}

// The word still has its slash. "/" alone saves, "/?" tells the last name, "/.abc" sets the prefix
// abc and "/c" moves the index. The day is looked up only while the prefix is empty, so a run that
// passes midnight keeps its first day.
void lettered_save(const std::string& word) {
  const std::string text = word.substr(1);
  if (text == "?") return output_text(lettered.last_name + "\n");
  if (text == ".") return;
  if (text.starts_with('.')) {
    lettered.prefix = text.substr(1);
    return;
  }
  if (lettered.prefix.empty()) lettered.prefix = prefix_of_today();
  if (text.empty()) return save_next_letter();
  // The next save gets the letters behind these.
  int index = 0;
  // Letters count from 1 here but from 0 in letters_of, which gives the step to the next name: "c"
  // becomes 3, which is d, and "ab" becomes 26 * 1 + 2 = 28, which is ac.
  for (char c : text) {
    if (c < 'a' || c > 'z' || text.size() > 2) return report_messagef("unknown usage `%s'", word.c_str());
    index = 26 * index + c - 'a' + 1;
  }
  lettered.index = index;
}

std::string lettered_name(const std::string& letters) {
  return (letters.empty() ? lettered.last_name : lettered.last_prefix + letters) + ".k";
}

}  // namespace vortikal
