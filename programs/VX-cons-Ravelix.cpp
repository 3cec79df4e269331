// Solves the equations of the tangle solver: "construct Ravelix CALLER A B Z V f1 g1 f2 g2 N i j FLAGS".

#include <cstdio>
#include <cstdlib>
#include <vector>

#include "construct/links/constructors.h"
#include "tangle/solver/solutions.h"
#include "tangle/solver/solver.h"

using namespace vortikal;

int main(int count, char** words) {
  std::puts("% Vortikal");
  std::puts("% no temp files");
  std::vector<int> arguments;
  for (int i = 3; i < count; ++i) arguments.push_back(int(std::strtol(words[i], nullptr, 10)));
  if (arguments.empty() || arguments[0] != kConstructorCaller) {
    std::puts("echo usage: ravelix 1 1 3 1");
    return 0;
  }
  arguments.erase(arguments.begin());
  const bool solved = Ravelix::Ravelix_REDUX(arguments);
  for (const std::string& line : solver_script) std::puts(line.c_str());
  // That there is no solution is a sound answer, which the lines above have given.
  if (!solved && !solver_error_text.starts_with(kNoSolutionError)) return constructor_fails(solver_error_text);
}
