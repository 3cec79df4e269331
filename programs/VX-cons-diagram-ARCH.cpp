// Draws the knot of a Dowker code: "construct diagram-ARCH CALLER FLAGS REFINEMENT 4 6 2". Flag 1 lets the new knot
// relax, flag 2 turns it into its principal axes.

#include <cstdio>
#include <cstdlib>

#include "construct/links/constructors.h"
#include "construct/links/dt_diagram.h"

using namespace vortikal;

int main(int count, char** words) {
  std::puts("% Vortikal");
  std::puts("% no temp files");
  const auto number = [&](int i) { return i < count ? int(std::strtol(words[i], nullptr, 10)) : 0; };
  if (number(3) != kConstructorCaller || count < 7 || number(5) > kMostRefinement) {
    std::puts("echo usage: diagram 4 6 2");
    return 0;
  }
  const int flags = number(4), refinement = number(5);
  std::vector<int> code;
  for (int i = 6; i < count; ++i) code.push_back(number(i));
  const std::vector<Vector3> knot = knot_from_dt_code(code, refinement);
  if (knot.empty()) return constructor_fails("no knot has this code");
  std::puts("delete all");
  for (const Vector3& p : knot) std::printf("addbead %f %f %f\n", p.x, p.y, p.z);
  std::puts("close 0");
  if (flags & 2) std::puts("align axes");
  if (flags & 1) std::puts("go 300");
}
