#pragma once

#include <string>
#include <vector>

#include "tangle/solver/solver_state.h"

namespace vortikal {

/// The command lines that show the outcome of a solve.
extern std::vector<std::string> solver_script;

/// Two expressions of the tangle calculator for one row of the display.
struct EquationBox {
  std::string left, right;
};

/// One solution with the texts that explain it.
struct SolutionRecord {
  Whole A, B, Z, V;
  Whole i, j;       ///< the free parameters, which a filter chooses for each solution
  int nparams = 1;  ///< how many of them its family has
  char letter1 = 'h', letter2 = '?';
  std::vector<std::string> titles, top_annotations, bottom_annotations;
  EquationBox top, bottom;
  bool duplicate = false;
  std::vector<Whole> key;  ///< by which duplicates are found
  bool rational = false;
};

/// How the error text begins when the equations have no solution.
inline constexpr char kNoSolutionError[] = "something went wrong";

namespace Ravelix {

void clearSolutions();
bool any_solutions();
SolutionRecord& new_tangle_solution(Whole A, Whole B, Whole Z, Whole V, int nparams, char letter1, char letter2);
void add_title(SolutionRecord& solution, const std::string& text);
void add_top_annotation(SolutionRecord& solution, const std::string& text);
void add_bot_annotation(SolutionRecord& solution, const std::string& text);
void set_top_tc_commands(SolutionRecord& solution, const std::string& left, const std::string& right);
void set_bot_tc_commands(SolutionRecord& solution, const std::string& left, const std::string& right);

/// Compare the newest solution with the earlier ones. The first is for rational tangles U = num/den.
void check_duplicate_solution2(SolutionRecord& solution, Whole num, Whole den, Whole T, Whole sign);
void check_duplicate_solution(SolutionRecord& solution, Whole p1, Whole q1, Whole p2, Whole q2, Whole T, Whole sign,
                              Whole i);

void recordCommand(const std::string& text);
/// Appends the script of solution N, or one that tells why there is none.
void output_solution(Whole N);

}  // namespace Ravelix

}  // namespace vortikal
