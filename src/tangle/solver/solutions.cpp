/*
 * Collects the solutions of one solve and turns the chosen one into command lines. A record starts
 * in new_tangle_solution, gets its texts and expressions from the add and set functions, and is
 * compared with earlier ones by a duplicate check. output_solution then picks one by number and
 * appends its script to solver_script, or a message when there is none to show. The list, the
 * script and solver_settings are shared by the whole solve, so clearSolutions has to come before
 * the next one.
 */
#include "tangle/solver/solutions.h"

#include <list>

#include "core/strings.h"

namespace vortikal {

std::vector<std::string> solver_script;

namespace {

constexpr std::size_t kMostTexts = 20;
constexpr char kVersion[] = "Oct 21 2026";

// A list, because new_tangle_solution hands out references that must stay good while further
// records are appended; a vector could move them.
std::list<SolutionRecord> solutions;

// The twenty-first text isn't stored and raises the complaint as an error instead. Titles added by
// mark_duplicate and output_solution count towards the limit too.
void add_text(std::vector<std::string>& texts, const std::string& text, const char* complaint) {
  if (texts.size() >= kMostTexts) return Ravelix::error_exit2(complaint);
  texts.push_back(text);
}

void mark_duplicate(SolutionRecord& solution) {
  solution.duplicate = true;
  Ravelix::add_title(solution, "(duplicate)");
}

std::string version_text() {
  return fill_in("Ravelix-%c Version ", {solver_settings.mode_letter()}) + kVersion;
}

/// A text in the middle of the window in place of a solution.
void graceful_exit(const std::string& message) {
  Ravelix::recordCommand("echo\necho\necho \" *** " + message + "\"\necho\ntsolver init\nspec vwt\nnstring");
  Ravelix::recordCommand("nstring cm cm \"" + message + "\" 1");
  Ravelix::recordCommand("nstring cm -20 \"" + version_text() + "\"\nhistory delete last");
  Ravelix::error_exit2(kNoSolutionError);
}

void tell_no_solution() {
  const SolverSettings& s = solver_settings;
  if (s.crossing_change) {
    Ravelix::recordCommand(
        "scenery init\ntxt init\ntxt on\ntxt centre\ntxt fcolour hsv:102/.6/.6\ntxt fill on\ntxt font 4");
    Ravelix::recordCommand(
        fill_in("txt c 150 \"find path between N(%d/%d) and N(%d/%d)\" \"ravelix 3drp short %d %d %d %d\"",
                {s.A, s.B, s.Z, s.V, s.A, s.B, s.Z, s.V}));
    return graceful_exit(fill_in("It is not possible to convert N(%d/%d) into N(%d/%d) via a single crossing change.",
                                 {s.A, s.B, s.Z, s.V}));
  }
  // A determinant beyond 1 in size lets the text say that the move is impossible: 0/1 and 5/1 give
  // 1 * 5 - 1 * 0 = 5. In the remaining cases the search may have missed a solution, and the text
  // admits it.
  const Whole det = s.g1 * s.f2 - s.g2 * s.f1;
  if (whole_abs(det) > 1 || (s.A == 1 && s.Z % 2 == 0 && whole_abs(s.V) == 1))
    return graceful_exit(fill_in("It is not possible to convert N(%d/%d) into N(%d/%d) by an (%d/%d, %d/%d) move.",
                                 {s.A, s.B, s.Z, s.V, s.f1, s.g1, s.f2, s.g2}));
  graceful_exit("No solution found, but Ravelix-R may not find all solutions in this case.");
}

void record_row(const EquationBox& box, const std::vector<std::string>& annotations) {
  Ravelix::recordCommand("tsolver eqbox \"" + box.left + "\" \"" + box.right + "\"");
  for (const std::string& text : annotations) Ravelix::recordCommand("tsolver annote \"" + text + "\"");
}

}  // namespace

namespace Ravelix {

void clearSolutions() {
  solutions.clear();
}
bool any_solutions() {
  return !solutions.empty();
}

SolutionRecord& new_tangle_solution(Whole A, Whole B, Whole Z, Whole V, int nparams, char letter1, char letter2) {
  SolutionRecord& solution = solutions.emplace_back();
  solution.A = A, solution.B = B, solution.Z = Z, solution.V = V;
  // The parameters are copied from the settings as they stand now, so a filter must have chosen
  // them before this call.
  solution.i = solver_settings.i, solution.j = solver_settings.j;
  solution.nparams = nparams;
  solution.letter1 = letter1, solution.letter2 = letter2;
  return solution;
}

void add_title(SolutionRecord& solution, const std::string& text) {
  add_text(solution.titles, text, "too many titles");
}
void add_top_annotation(SolutionRecord& solution, const std::string& text) {
  add_text(solution.top_annotations, text, "too many top annotations");
}
void add_bot_annotation(SolutionRecord& solution, const std::string& text) {
  add_text(solution.bottom_annotations, text, "too many bottom annotations");
}
void set_top_tc_commands(SolutionRecord& solution, const std::string& left, const std::string& right) {
  solution.top = {left, right};
  // When verbose, the expressions also take up one of the row's twenty annotations.
  if (solver_settings.verbose) add_top_annotation(solution, left + " " + right);
}
void set_bot_tc_commands(SolutionRecord& solution, const std::string& left, const std::string& right) {
  solution.bottom = {left, right};
  if (solver_settings.verbose) add_bot_annotation(solution, left + " " + right);
}

// Two records match if they share num and T, their denominators differ by k * num, and sign falls
// by k * T. With num 3 and T 2, den 1 and sign 1 match den 4 and sign -1, where k = 1. The record
// must already be in the list, since the walk stops on reaching it. A numerator of 0 is never
// compared.
void check_duplicate_solution2(SolutionRecord& solution, Whole num, Whole den, Whole T, Whole sign) {
  if (num < 0) num = -num, den = -den;
  solution.rational = true;
  solution.key = {num, T, den, sign};
  if (num == 0) return;
  for (const SolutionRecord& old : solutions) {
    if (&old == &solution) return;
    if (!old.rational || old.key[0] != num || old.key[1] != T) continue;
    const Whole difference = den - old.key[2];
    if (difference % num == 0 && sign - old.key[3] + T * (difference / num) == 0) return mark_duplicate(solution);
  }
}

void check_duplicate_solution(SolutionRecord& solution, Whole p1, Whole q1, Whole p2, Whole q2, Whole T, Whole sign,
                              Whole i) {
  // This key has seven numbers and that of a rational record four, so the two kinds never match
  // each other.
  solution.key = {p1, q1, p2, q2, T, sign, i};
  for (const SolutionRecord& old : solutions) {
    if (&old == &solution) return;
    if (old.key == solution.key) return mark_duplicate(solution);
  }
}

void recordCommand(const std::string& text) {
  // One call may carry several commands separated by line breaks; each becomes a line of its own.
  for (std::string& line : string_split(text, "\n")) solver_script.push_back(std::move(line));
}

// N counts from 0 while the texts show N + 1. When duplicates are ignored they get no number, so
// the same N may mean another solution than with them.
void output_solution(Whole N) {
  const SolverSettings& s = solver_settings;
  std::vector<SolutionRecord*> numbered;
  for (SolutionRecord& solution : solutions)
    if (!s.ignore || !solution.duplicate) numbered.push_back(&solution);
  const long count = std::ssize(numbered);
  if (count == 0) return tell_no_solution();
  if (N < 0 || N >= count)
    return graceful_exit(fill_in("Solution requested (%d) out of range 1 to %d", {N + 1, count}));

  SolutionRecord& solution = *numbered[N.value()];
  recordCommand(fill_in("tsolver new %d %d %c %c", {count, solution.nparams, solution.letter1, solution.letter2}));
  std::string title = fill_in("Solution #%d of %d for %c = %d", {N + 1, count, solution.letter1, solution.i});
  if (solution.nparams == 2) title += fill_in(", %c = %d", {solution.letter2, solution.j});
  title += fill_in(": A = %d, B = %d, Z = %d, V = %d", {solution.A, solution.B, solution.Z, solution.V});
  recordCommand("tsolver title \"" + title + "\"");
  // These titles go into the record itself, so a second call for the same solution would show them
  // twice.
  add_title(solution, version_text());
  if (s.filter && !s.crossing_change) add_title(solution, fill_in("Filtering f2/g2 to %d/%d", {s.f2, s.g2}));
  for (const std::string& text : solution.titles) recordCommand("tsolver title \"" + text + "\"");
  record_row(solution.top, solution.top_annotations);
  record_row(solution.bottom, solution.bottom_annotations);
}

}  // namespace Ravelix

}  // namespace vortikal
