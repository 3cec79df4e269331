/*
 * Turns a question about two fractions into a solution on screen, asked by a typed command or from
 * the panel. A new question goes into `tangle_solver`, set_tangle_solver2_button goes back to its
 * first solution and checks the fractions, and solve_tangle_equation2 does the work. That one
 * passes the whole state to Ravelix_REDUX, and show_answer runs the lines found in
 * `solver_script`, or a single `construct Ravelix` line when the outside programs are in use. On
 * the built-in route an empty script means a refusal, and the picture stays.
 */
#include "tangle/ravelix/ravelix.h"

#include <filesystem>
#include <numeric>
#include <optional>
#include <utility>

#include "command/arguments.h"
#include "command/command.h"
#include "command/harmless.h"
#include "command/lending.h"
#include "command/options.h"
#include "command/trust.h"
#include "construct/links/constructors.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "knotio/collections/history.h"
#include "knotio/objects/snapshots.h"
#include "panel/toolkit/panel_window.h"
#include "tangle/calculator/templates.h"
#include "tangle/ravelix/fraction_lists.h"
#include "tangle/ravelix/reaction_paths.h"
#include "tangle/ravelix/reaction_tree.h"
#include "tangle/ravelix/solution_display.h"
#include "tangle/solver/solutions.h"
#include "tangle/solver/solver.h"

namespace vortikal {

RavelixState tangle_solver;
bool Ravelix_legacy = true;

namespace {

std::vector<std::string> lastCommands;
std::optional<RavelixState> users_question;  ///< while a line of a stranger's link has asked another

/// Both fractions are in lowest terms.
bool can_solve() {
  // The gcd ignores signs and is 0 for a pair of zeros, so 0/1 and -3/2 pass, while 6/4 (gcd 2)
  // and 0/0 don't.
  const RavelixState& r = tangle_solver;
  return std::gcd(long(r.A), long(r.B)) == 1 && std::gcd(long(r.Z), long(r.V)) == 1;
}

// The place reached among the solutions means nothing for another question, so it goes back to 0
// along with the buttons.
void hide_browse_buttons() {
  tangle_solver.can_browse = false;
  tangle_solver.N = tangle_solver.i = tangle_solver.j = 0;
}

int solver_flags() {
  // For crossing changes the filter on the second tangle and the one on duplicates are on,
  // whatever the user's boxes say. In mode 2 the boxes decide.
  const bool crossing_change = tangle_solver.mode == 1;
  int flags = par.Debug ? Ravelix::kVerbose : 0;
  if (par.Debug >= 2) flags |= Ravelix::kMoreVerbose;
  if (tangle_solver.filter_f2g2 || crossing_change) flags |= Ravelix::kFilterSecond;
  if (crossing_change) flags |= Ravelix::kCrossingChange;
  if (tangle_solver.ignore_duplicates || crossing_change) flags |= Ravelix::kIgnoreDuplicates;
  if (tangle_solver.use_horizontal_0) flags |= Ravelix::kZeroAsUnderscore;
  return flags;
}

/// Runs the lines that show the answer, here or from the program outside.
void show_answer(const std::vector<int>& arguments) {
  if (ravelix_uses_programs()) {
    output_text("using legacy method\n");
    std::string line = text_printf("construct Ravelix %d ", kConstructorCaller);
    for (int argument : arguments) line += " " + std::to_string(argument);
    // The entry keeps a copy of the question as it was asked, to bring the panel's numbers back
    // with it. The place in the neighbour list returns only while the list has the same centre, as
    // the index would point at some other knot in another list.
    history_save_command(line, [asked = tangle_solver, centre = distZoo.centre, neighbour = distZoo.current] {
      tangle_solver = asked;
      if (distZoo.centre == centre) distZoo.current = neighbour;
      update_control_panel();
    });
    output_text(line + "\n");
    return execute_command(line);
  }
  if (!solver_error_text.empty()) output_text(solver_error_text + "\n");
  // The loop below walks a copy, so a line that leads to another solve may replace `solver_script`
  // and `lastCommands` without upsetting it.
  const std::vector<std::string> script = lastCommands = solver_script;
  if (script.empty()) return;  // the question is refused, and what is shown stays
  run_with_own_settings(LinesOf::Answer, [&] {
    // Only a line that asked the outside program stands in the history and has to leave it after a failure.
    for (const std::string& line : script)
      if (line != "history delete last") execute_command(line);
    return true;
  });
}

void read_distances(const CommandWords& line) {
  // Emptying the list first drops its centre too, so the old neighbours can't pass for those in
  // the new file.
  distZoo = {};
  tsolver_read_fractions(line.word(2), line.integer(3), distZoo);
}

void choose_options(const CommandWords& line) {
  if (line.count() < 2) return output_text("!Choose one of: cat rat zero\n");
  // The words are taken in turn: of `cat` and `rat` the later one wins, and each `zero` flips its
  // setting, so `zero zero` changes nothing.
  for (int k = 2; k <= line.count(); ++k) {
    if (match_abbrev(line.word(k), "cat")) ravelix_zoo_kind = 1;
    if (match_abbrev(line.word(k), "rat")) ravelix_zoo_kind = 2;
    if (!match_abbrev(line.word(k), "zero")) continue;
    tangle_solver.use_horizontal_0 = !tangle_solver.use_horizontal_0;
    output_textf("option is %s\n", tangle_solver.use_horizontal_0 ? "on" : "off");
  }
}

/// Takes the files that a search for paths has left in the current folder to the preferences.
void keep_path_files() {
  namespace fs = std::filesystem;
  std::error_code error;
  // In the preferences folder itself the copy would land on its own source, and the removal would
  // then lose the file.
  if (!may_write_files() || fs::equivalent(".", program.preferences, error)) return;
  for (const std::string& name : list_directory(".")) {
    if (!name.starts_with("__3drp_")) continue;
    const std::optional<std::string> content = read_whole_file(name);
    // The source goes only once its copy has been written; a file that can't be read or copied
    // stays where it is.
    if (content && write_whole_file("&" + name, *content)) fs::remove(name, error);
  }
}

void do_actions(const CommandWords& line) {
  if (line.count() < 2) return output_text("!Choose one of: copy memo\n");
  for (int k = 2; k <= line.count(); ++k) {
    if (match_abbrev(line.word(k), "copy")) keep_path_files();
    if (match_abbrev(line.word(k), "memo") && program.graphics)
      memorize_previous_rpath({line.integer(k + 1), line.integer(k + 2), line.integer(k + 3), line.integer(k + 4)});
  }
}

void print_last_commands(const CommandWords&) {
  for (const std::string& line : lastCommands) output_text(line + "\n");
}

constexpr OptionWord<> kOptions[] = {
    {"new", start_solution_display},
    {"init", end_solution_display},
    {"eqbox", add_equation_box},
    {"distances", read_distances},
    {"rpdata", tsolver_reaction_pathway_data},
    {"rpath", tsolver_reaction_pathway},
    {"get", tsolver_get},
    {"tzoo", [](const CommandWords& line) { tsolver_tangle_zoo(line.word(2), line.integer(3)); }},
    {"tdist", choose_distance_table},
    {"title", add_solution_text},
    {"annote", add_solution_text},
    {"option", choose_options},
    {"action", do_actions},
    {"last", print_last_commands}};

void tsolver_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  findDistanceFile2021();
  if (word == "legacy") {
    if (line.count() == 2) Ravelix_legacy = line.integer(2);
    return output_textf("using Ravelix %s\n", Ravelix_legacy ? "Legacy" : "Modern");
  }
  ensure_sum_template();
  // A lone `3` could pass for an abbreviation of 3drpath, so the word has to begin with `3d`. That
  // way `tsolver 3 1 5 2` remains a question about 3/1 and 5/2.
  if (word.starts_with("3d") && match_abbrev(word, "3drpath")) return make_3drpath(line);
  if (run_option(kOptions, line)) return;
  if (line.count() != 4) return report_messagef("!unknown Ravelix option `%s'", word.c_str());
  const int A = whole_number(line, 1), B = whole_number(line, 2), Z = whole_number(line, 3), V = whole_number(line, 4);
  forget_clusters();
  tangle_solver.A = A, tangle_solver.B = B, tangle_solver.Z = Z, tangle_solver.V = V;
  // Has to come before the test of `solvable`, which it works out from the new numbers: `tsolver 6
  // 4 3 1` ends in the message.
  set_tangle_solver2_button();
  update_control_panel();
  if (!tangle_solver.solvable) return report_message("!A and B must be relatively prime, and so must Z and V");
  solve_tangle_equation2();
}

}  // namespace

bool ravelix_uses_programs() {
  return Ravelix_legacy && secure_level() == 0;
}

TangleTemplate* sum_template() {
  static TangleTemplate sum;
  // No holders means that nothing has been loaded, so a file that was missing is looked for again
  // at the next call.
  if (sum.holders.empty()) {
    // The script installs its template among the user's, so their list is copied first and put
    // back once `s` has been taken out.
    const std::list<TangleTemplate> users = tangle_templates;
    const SilentScope silent;
    const LinkSetAside users_link;
    read_own_script("Ravelix-init.vxc");
    if (const TangleTemplate* made = installed_template('s')) sum = *made;
    tangle_templates = users;
  }
  return sum.holders.empty() ? nullptr : &sum;
}
void ensure_sum_template() {
  if (const TangleTemplate* sum = sum_template(); sum && !installed_template('s')) tangle_templates.push_back(*sum);
}

bool construct_answer(const std::vector<std::string>& arguments) {
  std::vector<int> question;
  // Starts at 1, as show_answer writes the caller's number ahead of the twelve numbers of the
  // question.
  for (std::size_t k = 1; k < arguments.size(); ++k) question.push_back(parse_value(arguments[k]).integer);
  Ravelix::Ravelix_REDUX(question);
  if (solver_script.empty()) return false;
  run_with_own_settings(LinesOf::Answer, [&] { return run_constructor("Ravelix", arguments); });
  return true;
}

void set_tangle_solver2_button() {
  hide_browse_buttons();
  tangle_solver.solvable = can_solve();
}

void solve_tangle_equation2() {
  // A reference, so the count tested in the last line is the one after the solve.
  const RavelixState& r = tangle_solver;
  tangle_solver.solvable = can_solve();
  if (!r.solvable) return hide_browse_buttons();
  // construct_answer reads the same numbers back from a line in this order, so none can be moved
  // here alone.
  const std::vector<int> arguments{r.A, r.B, r.Z, r.V, r.f1, r.g1, r.f2, r.g2, r.N, r.i, r.j, solver_flags()};
  Ravelix::Ravelix_REDUX(arguments);
  // The old solution is dropped before the new lines run, but not after a refusal, when it is
  // still what is shown.
  if (!solver_script.empty()) forget_solution();
  show_answer(arguments);
  if (r.num_solutions == 0) hide_browse_buttons();
}

void tsolver_browse(int button) {
  RavelixState& r = tangle_solver;
  // Even buttons step up, odd ones down. Adding `count` keeps the remainder from going negative:
  // with 5 solutions, button 1 at solution 0 gives (0 + 5 - 1) % 5 = 4, and button 0 leads from 4
  // back to 0. The free parameters don't wrap.
  const int count = r.num_solutions, step = button % 2 ? -1 : 1;
  if (count < 1) return;
  if (button < 2)
    r.N = (r.N + count + step) % count;
  else
    (button < 4 ? r.i : r.j) += step;
  solve_tangle_equation2();
}

void randomize_tangle_solver2() {
  // The cast cuts towards zero: a draw of 0.3 gives -2.4 and so -2, and 0 comes up more often than
  // its neighbours. A pair may share a factor, so `solvable` is worked out afterwards.
  for (int* number : {&tangle_solver.A, &tangle_solver.B, &tangle_solver.Z, &tangle_solver.V})
    *number = int(12 * random_uniform() - 6);
  set_tangle_solver2_button();
  update_control_panel();
}

void register_ravelix_commands() {
  register_command(
      "tsolver,ravelix,rave",
      [](const CommandWords& line) {
        // The first line of a link saves the user's question; a later one would save what the
        // first has put there.
        if (secure_level() >= 2 && running_links_lines() && !users_question) users_question = tangle_solver;
        run_with_own_rights([&] { tsolver_command(line); });
      },
      only_numbers);
  after_leaving_link.add(0, [] {
    // Emptying the store in the same step lets the next link save afresh.
    if (users_question) tangle_solver = *std::exchange(users_question, std::nullopt);
  });
  register_path_graph_files();
}

}  // namespace vortikal
