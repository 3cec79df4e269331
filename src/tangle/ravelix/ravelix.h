#pragma once

#include <string>
#include <vector>

namespace vortikal {

struct TangleTemplate;

/// What the user asks the tangle solver: N(U + f1/g1) = N(A/B) becomes N(U + R) = N(Z/V).
struct RavelixState {
  int A = 1, B = 1, Z = 3, V = 1;
  int f1 = 0, g1 = 1, f2 = 2, g2 = 1;
  int N = 0, i = 0, j = 0;  ///< the solution and its free parameters
  int num_solutions = 0, num_free_params = 0;
  char name_i = 'i', name_j = 'j';
  int filter_f2g2 = 0, set_bead_masses = 0, ignore_duplicates = 1;
  bool use_horizontal_0 = true;
  int mode = 1;  ///< 1: crossing changes; 2: any tangles
  bool can_browse = false;
  int solvable = 1;
  bool operator==(const RavelixState&) const = default;
};
extern RavelixState tangle_solver;
/// The work is done by programs outside.
extern bool Ravelix_legacy;
/// The work goes to the outside programs. A line that may start none takes the built-in route.
bool ravelix_uses_programs();

/// Looks at the knots and shows the solution that is asked for. Nothing when a fraction isn't in lowest terms.
void solve_tangle_equation2();
/// The same with the arguments of "construct Ravelix". False when the question is refused, and what is shown stays.
bool construct_answer(const std::vector<std::string>& arguments);
/// After a change of the question: its solutions are looked at from the first one on.
void set_tangle_solver2_button();
/// 0 next solution, 1 previous, 2 and 3 more and less of the first free parameter, 4 and 5 of the second.
void tsolver_browse(int button);
void randomize_tangle_solver2();
/// The closed sum of two tangles, which the solver's expressions call s; null when its file is missing.
TangleTemplate* sum_template();
/// Makes it the calculator's operator s, unless the user has one of his own. The link stays.
void ensure_sum_template();

void register_ravelix_commands();

}  // namespace vortikal
