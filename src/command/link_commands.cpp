/*
 * Carries out the typed commands that delete, hide, split, glue, open or close components, reserve
 * room for them and set their resolution. register_core_commands ties words to handlers, which
 * turn component arguments into indices through chosen_components, some of them by way of
 * listed_components. An index holds only until a component before it is deleted, so the loops that
 * delete start at the highest one.
 */
#include <algorithm>
#include <set>
#include <vector>

#include "command/arguments.h"
#include "command/language.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

// delete_command hands selector words to this slot, and tests first whether it is filled.
Slot<bool(const CommandWords&)> delete_beads;

namespace {

/// The components that all the arguments name, in order; none after a message.
std::vector<int> listed_components(const CommandWords& line) {
  // Made before the first argument is read, so an error in one argument gives an empty list, not
  // the part that was understood.
  const ErrorWatch errors;
  // Sorts and drops repeats: `3 1 3` becomes 1, 3. Callers need that order, to delete from the
  // back and for the binary search in keep_command.
  std::set<int> chosen;
  for (int argument = 1; argument <= line.count(); ++argument)
    for (int k : chosen_components(line, argument)) chosen.insert(k);
  if (errors.failed()) return {};
  return {chosen.begin(), chosen.end()};
}

void delete_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word.empty()) return report_message("!usage: delete all, delete last, delete COMPONENT or delete downto BEADS");
  if (word == "all") return delete_all_components();
  if (word == "selected") return delete_selected_components(false);
  // The three words excepted here are left to the component list below.
  if (is_selector_word(word) && word != "last" && word != "open" && word != "largest") {
    if (!delete_beads || !delete_beads(line)) report_messagef("!`delete %s' is not possible", word.c_str());
    return;
  }
  const ManyChanges together;
  std::vector<int> chosen = listed_components(line);
  // With 1 and 3 chosen, 3 goes first; if 1 went first, the old 3 would have become 2.
  for (; !chosen.empty(); chosen.pop_back()) delete_component(chosen.back());  // which moves those behind
}

void keep_command(const CommandWords& line) {
  if (line.count() == 0) return report_message("!usage: keep COMPONENT or keep selected");
  if (line.word(1) == "selected") return delete_selected_components(true);
  if (line.count() == 1 && line.kind(1) == kInteger) return keep_one_component(line.integer(1));
  const std::vector<int> kept = listed_components(line);
  const ManyChanges together;
  // An empty list would make the search fail for every component and so delete them all. Of four
  // components, `keep 0 2` deletes 3 and then 1; the numbers still to be tested don't move.
  for (int k = link.component_count - 1; k >= 0 && !kept.empty(); --k)
    if (!std::ranges::binary_search(kept, k)) delete_component(k);
}

void hide_command(const CommandWords& line) {
  if (line.count() == 0) return report_message("!usage: hide COMPONENT [0 or toggle] or hide all");
  // `hide 2` hides and `hide 2 0` shows. The test for toggle comes first, so that this word isn't
  // read as a number.
  const bool toggle = line.word(2) == "toggle", hide = toggle || line.count() < 2 || line.integer(2) != 0;
  for (int k : chosen_components(line, 1)) {
    unsigned& flags = link.component[k].flags;
    flags = toggle ? flags ^ kHiddenFlag : hide ? flags | kHiddenFlag : flags & ~kHiddenFlag;
  }
}

void split_command(const CommandWords& line) {
  if (line.numeric(1)) return split_long_cylinders(line.real(1));
  if (!match_abbrev(line.word(1), "cylinder") || !line.numeric(2))
    return report_message("split cyl <<cylinder number>> [<<number new beads>>]");
  split_cylinder(line.integer(2), line.count() < 3 ? 1 : line.integer(3));
}

void glue_command(const CommandWords& line) {
  if (match_abbrev(line.word(1), "init")) return forget_clusters();
  if (line.word(1) == "fix") return gather_clusters();
  int ends[] = {-1, -1};
  for (int i = 0; i < 2; ++i) {
    // parse_bead_reference gets the word and, if it is numeric, its number too; if it refuses
    // either end, nothing is glued.
    if (line.numeric(i + 1)) ends[i] = line.integer(i + 1);
    if (!parse_bead_reference(ends[i], line.word(i + 1))) return;
  }
  glue_beads(ends[0], ends[1]);
}

/// The command's name tells which.
void open_close_components(const CommandWords& line) {
  if (line.count() == 0)
    return report_messagef("!usage: %s COMPONENT or %s all", line.word(0).c_str(), line.word(0).c_str());
  const ManyChanges together;
  for (int k : listed_components(line)) open_close_component(k, line.word(0) == "close");
}

void alloc_command(const CommandWords& line) {
  // The index of the number: 1 in `alloc 100`, which means beads, and 2 in `alloc comp 20`.
  const int argument = line.numeric(1) ? 1 : 2;
  if (line.integer(argument) < 1) return report_message("!usage: alloc bead N or alloc comp N");
  if (argument == 1 || match_abbrev(line.word(1), "bead"))
    allocate_beads(line.integer(argument));
  else if (match_abbrev(line.word(1), "comp"))
    allocate_components(line.integer(argument));
  else
    report_messagef("!unknown option `%s'", line.word(1).c_str());
}

/// N for all components, or COMPONENT N.
void set_resolution(const CommandWords& line, int ComponentRecord::*member, int least, int most) {
  // `nseg 5` sets all components, `nseg 2 5` only component 2. A number out of range is clamped,
  // not refused: `nseg 1` stores 2.
  const int argument = line.count() >= 2 ? 2 : 1;
  if (!line.numeric(argument)) return report_messagef("!usage: %s [COMPONENT] N", line.word(0).c_str());
  const CommandWords all{"", "all"};
  for (int k : argument == 2 ? chosen_components(line, 1) : chosen_components(all, 1))
    link.component[k].*member = std::clamp(line.integer(argument), least, most);
  component_resolution = true;
}
void ncur_command(const CommandWords& line) {
  set_resolution(line, &ComponentRecord::ncur, 1, tube_limits.ncurve);
}
void nseg_command(const CommandWords& line) {
  set_resolution(line, &ComponentRecord::nseg, 2, tube_limits.nsegments);
}

}  // namespace

// Being marked kHarmless, these commands are open to lines of secure level 2 as well.
void register_core_commands() {
  register_command("delete,del,dele", delete_command, kHarmless);
  register_command("keep", keep_command, kHarmless);
  register_command("hide", hide_command, kHarmless);
  register_command("split", split_command, kHarmless);
  register_command("glue", glue_command, kHarmless);
  register_command("open,close", open_close_components, kHarmless);
  register_command("alloc", alloc_command, kHarmless);
  register_command("ncur", ncur_command, kHarmless);
  register_command("nseg", nseg_command, kHarmless);
  lend_with_link(component_resolution);
  add_reset_hook(ResetStep::DrawSwitches, [] { component_resolution = false; });
}

}  // namespace vortikal
