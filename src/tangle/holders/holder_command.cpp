/*
 * Runs the `tholder` command, which lists, makes and changes tangle holders. A line without
 * arguments lists them, and a known option word runs its entry of the table; what remains is read
 * as four beads and a hand for a new holder. Holders are named by their place in `tangle_holders`,
 * counted from 0, so deleting, cycling or swapping gives others new numbers. Where this code
 * alters the holders itself, it calls `belongings_change` first.
 */
#include "tangle/holders/holder_command.h"

#include <algorithm>
#include <optional>
#include <set>

#include "command/command.h"
#include "command/options.h"
#include "core/belongings.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "tangle/holders/holder_picking.h"
#include "tangle/holders/holders.h"
#include "tangle/holders/template_list.h"

namespace vortikal {

namespace {

/// The holder that the second argument names, to be changed; null after a message.
TangleHolder* named_holder(const CommandWords& line, int arguments) {
  // The option word counts too: `delete 3` has 2 arguments and `mass 3 0.5` has 3. The count is
  // tested before the second argument is read.
  if (line.count() != arguments) {
    report_messagef("!wrong number (%d) of arguments", line.count());
    return nullptr;
  }
  if (invalid_tangle_holder_index(line.integer(2))) return nullptr;
  // Comes before the pointer is handed out, so that the caller's change follows it. The pointer
  // holds only until a holder is added or erased.
  belongings_change();
  return &tangle_holders[line.integer(2)];
}

void list_holders() {
  output_text(count_noun(long(tangle_holders.size()), "tangle holder") + "\n");
  int number = 0;
  for (const TangleHolder& holder : tangle_holders) {
    const auto& bead = holder.bead;
    // A holder without a frame is listed with the values of a default one, so the numbers in the
    // list stay complete.
    const auto [radius, centre, u, v, w] = holder_frame(holder, link.position).value_or(HolderFrame());
    output_textf("%2d: %d %d %d %d  radius: %.3f  ", number++, bead[0], bead[1], bead[2], bead[3], radius);
    output_textf("centre: %.2f %.2f %.2f  %s: ", centre.x, centre.y, centre.z, holder.left_handed ? "LHS" : "RHS");
    output_textf("u: %.2f %.2f %.2f  v: %.2f %.2f %.2f  ", u.x, u.y, u.z, v.x, v.y, v.z);
    output_textf("w: %.2f %.2f %.2f\n", w.x, w.y, w.z);
  }
}

/// As commands that make the holders again.
void print_holders(const CommandWords&) {
  // Clears the list first when the lines are run, so that they replace the holders there instead
  // of adding to them.
  output_text("thold init\n");
  for (const TangleHolder& holder : tangle_holders) {
    const auto& bead = holder.bead;
    output_textf("thold %d %d %d %d %s %f\n", bead[0], bead[1], bead[2], bead[3], holder.left_handed ? "L" : "R",
                 holder.mass);
  }
}

void install(const CommandWords& line) {
  // The option word is counted as well, so one name at most may follow it.
  if (line.count() >= 3) return report_messagef("!wrong number of arguments (%d)", line.count());
  install_tangle_template(line.word(2));
}

void delete_holder(const CommandWords& line) {
  if (!named_holder(line, 2)) return;
  // The holders behind it move down by one number.
  tangle_holders.erase(tangle_holders.begin() + line.integer(2));
  output_textf("tangle holder #%d deleted\n", line.integer(2));
}

/// The holder with this number becomes the first; tangles go into the holders in their order.
void cycle(const CommandWords& line) {
  const int count = int(tangle_holders.size());
  if (count < 2) return;
  // Brings the steps into the range from 0 to count - 1. The remainder keeps the sign of a
  // negative number, hence the second sum: with 5 holders, -1 gives 4 and 7 gives 2. Without a
  // number it is one step.
  const int steps = ((line.count() > 1 ? line.integer(2) : 1) % count + count) % count;
  belongings_change();
  std::rotate(tangle_holders.begin(), tangle_holders.begin() + steps, tangle_holders.end());
  output_textf("cycle by %d\n", steps);
}

void cube(const CommandWords& line) {
  const int n = line.count();
  // `n` includes the option word, so `cube 3` has n = 2 and passes 3, 2 and 1.
  cubic_tangle_holder(n > 1 ? line.integer(2) : 2, n > 2 ? line.real(3) : 2, n > 3 ? line.real(4) : 1);
}

void reverse_order(const CommandWords&) {
  // Swaps from both ends inwards: 5 holders need 0-4 and 1-3, and the middle one stays. The cast
  // lets `j` start at -1 for an empty list, where the unsigned size would wrap round.
  for (int i = 0, j = int(tangle_holders.size()) - 1; i < j; ++i, --j) swap_tangle_holders(i, j);
}

void shift(const CommandWords& line) {
  if (TangleHolder* holder = named_holder(line, 3)) shift_tangle_holder(*holder, line.integer(3));
}

/// The first one that begins with the word is taken.
constexpr OptionWord<> kOptions[] = {
    {"init",
     [](const CommandWords&) {
       // An empty list loses nothing, so no change is announced for it.
       if (!tangle_holders.empty()) belongings_change();
       tholder_clear();
       output_text("tangle holders initialized (cleared)\n");
     }},
    {"alloc", [](const CommandWords& line) { tholder_alloc(line.integer(2)); }},
    {"install", install},
    {"info", print_holders},
    {"delete", delete_holder},
    {"shift", shift},
    {"rotate", shift},
    {"select", [](const CommandWords&) { tangle_holder_select(); }},
    {"exit", [](const CommandWords&) { exit_tangle_holder_select(); }},
    {"flip",
     [](const CommandWords& line) {
       if (TangleHolder* holder = named_holder(line, 2)) flip_tangle_holder(*holder);
     }},
    {"hand",
     [](const CommandWords& line) {
       if (TangleHolder* holder = named_holder(line, 2)) reverse_tangle_holder(*holder);
     }},
    {"cycle", cycle},
    {"normalize", [](const CommandWords&) { tangle_holders_are_sound(); }},
    {"embed", [](const CommandWords& line) { embed_tangle_holders(line.real(2)); }},
    {"cube", cube},
    {"mass",
     [](const CommandWords& line) {
       if (TangleHolder* holder = named_holder(line, 3)) holder->mass = line.real(3);
     }},
    {"swap",
     [](const CommandWords& line) {
       if (tangle_holders.size() >= 2) swap_tangle_holders(line.integer(2), line.integer(3));
     }},
    {"reverse", reverse_order},
    {"current", [](const CommandWords&) { tholder_current(); }},
    {"oauto", [](const CommandWords&) { tholderAutoSelectOld(); }},
    {"auto", [](const CommandWords&) { tholderAutoSelect(); }},
};

/// 17, f0 the first or l2 the last bead of a component; nothing after a message.
std::optional<int> bead_argument(const CommandWords& line, int argument) {
  if (line.numeric(argument)) return line.integer(argument);
  const std::string& word = line.word(argument);
  if (word.size() < 2) {
    report_messagef("!invalid argument `%s', should be something like `f0', `l2' and so on", word.c_str());
    return {};
  }
  if (word[0] != 'f' && word[0] != 'l') {
    report_messagef("!first character of `%s' must be a `f' or an `l'", word.c_str());
    return {};
  }
  const Value number = parse_value(word.substr(1));
  // Text that isn't a whole number, as in `fx`, becomes -1, which is no component, and so ends in
  // the message below.
  const int component = number.kind == kInteger ? number.integer : -1;
  if (!valid_component(component)) {
    report_messagef("!invalid component number of %d", component);
    return {};
  }
  return word[0] == 'f' ? link.component[component].first : link.component[component].last;
}

void add_holder(const CommandWords& line) {
  const int count = int(tangle_holders.size());
  if (count >= most_tangle_holders()) return report_messagef("!too many (%d) tangle holders", count);
  if (line.count() < 4)
    return report_messagef("!wrong number of arguments (only %d given, need at least 4)\n", line.count());
  // Built aside and stored only after all the tests, so a refused line leaves the list as it was.
  TangleHolder holder;
  for (int i = 0; i < 4; ++i) {
    const std::optional<int> bead = bead_argument(line, i + 1);
    if (!bead) return;
    holder.bead[i] = *bead;
  }
  const std::string& hand = line.word(5);
  // Only the first character matters. A missing hand, or one that begins otherwise, makes the
  // holder right-handed.
  holder.left_handed = !hand.empty() && (hand[0] == '1' || hand[0] == 'L' || hand[0] == 'l');
  const auto& bead = holder.bead;
  // The set drops duplicates: beads 4, 7, 7, 9 leave three entries and are refused.
  if (std::set<int>(bead.begin(), bead.end()).size() < 4)
    return report_messagef("!all four beads must be distinct (%d, %d, %d, %d)", bead[0], bead[1], bead[2], bead[3]);
  if (!tangle_holder_is_sound(holder)) return;
  belongings_change();
  tangle_holders.push_back(holder);
}

void tholder_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (line.count() == 0) return list_holders();
  // This word isn't in the table, so it is compared here in full. With further arguments it is no
  // match, and the line goes on to the table and then to `add_holder`.
  if (line.count() == 1 && word == "check") return checkTangleHolders();
  // Bead numbers and words such as f0 match no option, which is how they get to `add_holder`.
  if (!run_option(kOptions, line)) add_holder(line);
}

}  // namespace

void register_tholder_commands() {
  register_command("tholder,thold", tholder_command);
}

}  // namespace vortikal
