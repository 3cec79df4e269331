/*
 * Lets the user toggle mirror images, a swap and reversals on a table entry and see the result at
 * once. The state is a table number and a set of bits; each change makes show() build one command
 * line that loads the entry afresh and applies the chosen operations. `w` then writes the bits as
 * a number to a file named after the entry.
 */
#include "knotio/collections/catalogue_repair.h"

#include <string>

#include "command/command.h"
#include "command/options.h"
#include "core/files.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/collections/catalogue.h"

namespace vortikal {

namespace {

struct Operation {
  int bit;
  std::string_view line;
};
// Each operation has its own bit, so a set fits one number: x and s together are 1 + 8 = 9. Their
// order here is the order in which they are applied, whatever order they were typed in.
constexpr OptionWord<Operation> kOperations[] = {{"x", {1, ";refl x"}},      {"y", {2, ";refl y"}},
                                                 {"z", {4, ";refl z"}},      {"s", {8, ";swap 0 1"}},
                                                 {"0", {16, ";revbeads 0"}}, {"1", {32, ";revbeads 1"}}};

struct CatFixState {
  int knot = 0;  ///< its place in the table; 0: none
  int operations = 0;
} repair;

void show() {
  output_textf("operations = %d\n", repair.operations);
  if (repair.knot == 0) return output_text("nothing to do\n");
  // Loading again each time keeps earlier tries from adding up. Entry 2 with operations 9 gives
  // `knot number 2;refl x;swap 0 1;fitto 11`.
  std::string line = "knot number " + std::to_string(repair.knot);
  for (const auto& [word, operation] : kOperations)
    if (repair.operations & operation.bit) line += operation.line;
  line += ";fitto 11";
  output_text(line + "\n");
  execute_command(line);
}

void cat_write_ops() {
  if (repair.knot == 0) return output_text("nothing to do\n");
  const std::string name = text_printf("op/%03d.txt", repair.knot);
  if (write_whole_file(name, std::to_string(repair.operations) + "\n"))
    output_textf("%d written to file %s\n", repair.operations, name.c_str());
  else
    report_message("!couldn't open file for write");
}

void cat_command(const CommandWords& line) {
  if (!match_abbrev(line.word(1), "fix")) return report_messagef("!unknown option `%s'", line.word(1).c_str());
  const std::string& word = line.word(2);
  if (word == "w") return cat_write_ops();
  if (const Operation* operation = find_option(kOperations, word, match_whole)) {
    // Typing the same letter twice takes the operation away again.
    repair.operations ^= operation->bit;
    return show();
  }
  if (word != "n" && word != "r") return report_messagef("!unknown option `%s'", word.c_str());
  if (word == "n") {
    const int number = line.integer(3);
    if (number != 0 && !knot_table_name(number)) return;  // the operations would meet the user's link
    repair.knot = number;
  }
  // Both `n` and `r` start with no operations; `r` keeps the entry.
  repair.operations = 0;
  show();
}

}  // namespace

void register_cat_commands() {
  register_command("cat", cat_command);
}

}  // namespace vortikal
