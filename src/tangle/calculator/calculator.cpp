/*
 * Evaluates tangle expressions one character at a time on tangle_stack, whose front is the top.
 * tangle_evaluate feeds execute_tc_command, which hands the character to the fraction reader while
 * a parenthesis is open and otherwise to apply_operator, which tries the table and then templates
 * and digits. Compound operators send strings of simpler ones back through the same path. Flags in
 * this file carry state from one character to the next, and the first refused character ends the
 * expression.
 */
#include "tangle/calculator/calculator.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <list>

#include "command/trust.h"
#include "construct/shaping/transform.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "tangle/calculator/fraction_reader.h"
#include "tangle/calculator/operations.h"
#include "tangle/calculator/tangle.h"
#include "tangle/calculator/templates.h"
#include "tangle/calculator/to_link.h"
#include "tangle/solver/rational.h"

namespace vortikal {

bool interactive_tc = false;

namespace {

FractionReader fraction;
bool may_duplicate = false;  ///< the next operator may copy tangles that are missing
bool closes_result = false;  ///< at the end of the expression
bool plain_digits = false;   ///< the program writes the operators and means numbers, whatever is installed under them

/// Applies them one after the other, silently.
void execute_tc_command_string(std::string_view operators) {
  const SilentScope quiet;
  // Strings such as "3@!z#@" mean the number 3, even where a template is installed under that
  // digit.
  const Kept numbers(plain_digits, true);
  for (char c : operators) execute_tc_command(c);
}

/// True after a message when there are too few and the missing ones may not be copied.
bool wrong_number_of_tangles(int needed, char c, bool exactly = false) {
  const int count = int(tangle_stack.size());
  // Extra tangles are no error, also with `exactly`, which changes just the wording of the
  // message.
  if (count >= needed) return false;
  if (count == 0 || !may_duplicate) {
    report_messagef(exactly ? "!wrong number of tangles (%d) for `%c' command (expecting %d)"
                            : "!wrong number of tangles (%d) for `%c' command (expecting at least %d)",
                    count, c, needed);
    return true;
  }
  // The permission is used up here, by the copying, and not by operators that had enough tangles.
  // After a backquote, `#` with one tangle on the stack copies it and adds the two.
  may_duplicate = false;
  print_verbose("duplicating missing tangles...\n");
  while (std::ssize(tangle_stack) < needed)
    if (!dup_tangle()) return true;
  return false;
}

/// The expression says by itself what becomes of its result.
void copy_to_link(int count, bool from_template = false) {
  // Cleared so that tangle_evaluate doesn't close the result a second time.
  closes_result = false;
  copy_tangles_to_arena(count, from_template);
}
void close_into_link() {
  if (tangle_stack.empty())
    report_message("No tangles on tangle stack.\n");
  else if (tangles_fit_link(1))
    put_tangle_in_1star_polyhedron(tangle_stack.front());
  copy_to_link(1);
}

void push_random_tangle() {
  switch (random_int_range(0, 4)) {
    case 0:
      return tangle_push_integer(0);
    case 1:
      return void(new_type_0_1_Infinity_tangle(ElementaryTangle::Infinity));
    case 2:
      return tangle_push_integer(1);
    default:
      tangle_push_integer(1);
      return reflect_tangle_in_z(tangle_stack.front(), 'Z');
  }
}

/// Makes one tangle of the whole stack.
void combine_stack() {
  // The count is taken once, as the stack shrinks below. Of four tangles the first joining leaves
  // three and the two rounds of "<*" leave one.
  const int n = int(tangle_stack.size());
  for (int i = 2; i < n; ++i) execute_tc_command('>');
  execute_tc_command_string(n % 2 ? "*" : "#");
  for (int i = 2; i < n; ++i) execute_tc_command_string("<*");
}

bool apply_template(char c) {
  const bool digit = c >= '1' && c <= '9';
  // A template installed under a digit goes before the number, unless plain_digits is set. Without
  // one, `7` pushes the integer 7, while any other unknown character is refused.
  const TangleTemplate* pattern = digit && plain_digits ? nullptr : find_tangle_template(c);
  if (!pattern) {
    if (digit) {
      tangle_push_integer(c - '0');
      return true;
    }
    return report_failure(text_printf("!unknown tangle operator `%c'", c));
  }
  const int holders = int(pattern->holders.size());
  if (wrong_number_of_tangles(holders, c, true) || !tangles_fit_link(holders)) return false;
  put_tangles_in_template(*pattern);
  copy_to_link(holders, true);
  return true;
}

/// Keeps the user's tangles out of reach while a stranger's line works; then they lie below what it has left.
class UsersTangles {
 public:
  UsersTangles() {
    if (secure_level() < 2) return;
    // The iterator moves on before the splice, since the node it would stand on then belongs to
    // the other list. Splicing moves nodes without copying tangles.
    for (auto next = tangle_stack.begin(); next != tangle_stack.end();)
      if (const auto tangle = next++; !tangle->strangers) tangles_.splice(tangles_.end(), tangle_stack, tangle);
  }
  ~UsersTangles() { tangle_stack.splice(tangle_stack.end(), tangles_); }
  UsersTangles(const UsersTangles&) = delete;
  UsersTangles& operator=(const UsersTangles&) = delete;

 private:
  std::list<Tangle> tangles_;
};

// The needed number is checked before apply is called, so the functions may use that many tangles
// without a test of their own. Letters that share an entry are told apart by the character passed
// in.
struct Operator {
  std::string_view letters;
  int needs;
  void (*apply)(char c);
};

constexpr Operator kOperators[] = {
    {"0", 0, [](char) { tangle_push_integer(0); }},
    {"i", 0, [](char) { new_type_0_1_Infinity_tangle(ElementaryTangle::Infinity); }},
    {"_", 0, [](char) { new_type_0_1_Infinity_tangle(ElementaryTangle::FlatZero); }},
    {"X", 0, [](char) { new_type_0_1_Infinity_tangle(ElementaryTangle::FlatCrossing); }},
    {"?", 0, [](char) { push_random_tangle(); }},
    {"(", 0, [](char) { fraction.start(); }},
    {"$", 0, [](char) { execute_tc_command_string("3@!z#@"); }},
    {"|", 0, [](char) { execute_tc_command_string("2@!z#"); }},
    {",", 0, [](char) { closes_result = false; }},
    {"`", 0, [](char) { may_duplicate = true; }},
    {"\1", 0, [](char) {}},
    {"N", 0, [](char) { close_into_link(); }},
    {".", 0, [](char) { copy_to_link(1); }},
    {"D", 1,
     [](char) {
       tangle_unary_operation('@', tangle_stack.front());
       close_into_link();
       // The turn is applied to the link, so it has to come after the tangle has been closed into
       // one.
       rotate_link('z', -90);
     }},
    {"!", 1, [](char) { dup_tangle(); }},
    {"~", 1, [](char) { remove_first_tangle(); }},
    {"+-", 1, [](char c) { twist_bottom_strands(c, tangle_stack.front()); }},
    {"zZ", 1, [](char c) { reflect_tangle_in_z(tangle_stack.front(), c); }},
    {"@rxy", 1, [](char c) { tangle_unary_operation(c, tangle_stack.front()); }},
    {"e", 2, [](char) { exchange_top_two_tangles(); }},
    {"<>", 2, roll_tangle_stack},
    {"#", 2, [](char) { add_tangles(); }},
    {"*", 2,
     [](char) {
       tangle_unary_operation('r', stacked_tangle(1));
       add_tangles();
     }},
    {"&", 2, [](char) { execute_tc_command_string("@e@e#@@@"); }},
    {"o", 2, [](char) { combine_stack(); }},
};

bool apply_operator(char c) {
  // Stands outside the table because it can still be refused when the link has no room, and the
  // functions of the table return nothing.
  if (c == 'c') {
    if (wrong_number_of_tangles(6, c, true) || !tangles_fit_link(6)) return false;
    put_tangles_in_cube();
    copy_to_link(6);
    return true;
  }
  const auto found =
      std::ranges::find_if(kOperators, [c](const Operator& o) { return o.letters.find(c) != o.letters.npos; });
  if (found == std::end(kOperators)) return apply_template(c);
  if (wrong_number_of_tangles(found->needs, c)) return false;
  found->apply(c);
  return true;
}

}  // namespace

void tangle_load_geometry_settings() {
  constexpr double kLeastSpace = 0.001;  // without any, strands would lie on each other
  // The sign of the spacing is dropped, so -0.2 counts as 0.2, and 0 becomes 0.001.
  tangle_geometry = {std::max(std::abs(par.tgspace), kLeastSpace), par.tgzlow, par.tgzhigh, par.tg1offset};
}

bool execute_tc_command(char c) {
  tangle_load_geometry_settings();
  // Between the parentheses of a fraction a character belongs to the reader, so the 0 in `(10/3)`
  // is a digit there and pushes no tangle.
  if (fraction.active()) return fraction.take(c);
  if (!apply_operator(c)) return false;
  if (fraction.active()) return true;
  if (par.verbose >= 4) {
    if (interactive_tc) output_textf("number of tangles = %d\n", int(tangle_stack.size()));
    blurt_tangle_info();
  }
  return true;
}

bool construct_rational_tangle(int p, int q) {
  // The sign moves to the numerator: 3/-2 becomes -3/2.
  if (q < 0) p = -p, q = -q;
  const std::optional<std::string> text = rational_to_tcalc_string(p, q);
  if (!text) return false;
  long crossings = 1;
  if (q != 0)
    for (long term : fraction_expand(p, q)) crossings += std::labs(term) + 2;
  // Room is asked for before the first operator runs, so a refusal leaves the stack untouched. If
  // the expansion were 1 and 2, the count would be 1 + 3 + 4 = 8 and the request 48 beads; with q
  // = 0 it is 6.
  if (!room_for_tangle_beads(6 * crossings)) return false;
  execute_tc_command_string(*text);
  if (par.verbose >= 2) output_textf("(%d/%d) --> %s\n", p, q, text->c_str());
  return true;
}

void evaluate_own_expression(std::string_view expression) {
  const Kept numbers(plain_digits, true);
  tangle_evaluate(expression);
}

void tangle_evaluate(std::string_view expression) {
  // Declared first and so destroyed last: the tangles set aside come back after the closing `N`
  // has run.
  const UsersTangles out_of_reach;
  closes_result = true;
  for (char c : expression)
    if (!execute_tc_command(c)) return;
  // Within parentheses that stayed open it is refused and ends them.
  if ((closes_result && !interactive_tc) || fraction.active()) execute_tc_command('N');
}

}  // namespace vortikal
