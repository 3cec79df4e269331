#pragma once

#include <list>
#include <string>
#include <string_view>
#include <vector>

#include "tangle/holders/holders.h"

namespace vortikal {

/// A link with tangle holders as an operator of the tangle calculator.
struct TangleTemplate {
  struct Strand {
    int first, last;
    bool closed;
  };
  char command = 't';
  std::vector<TangleHolder> holders;
  std::vector<Vector3> beads;
  std::vector<Strand> strands;
};
extern std::list<TangleTemplate> tangle_templates;

/// Chooses a family of files for the basic polyhedra: "X" makes 6stpolyX.k of 6stpoly.k.
extern std::string template_suffix;

/// Makes the link and its holders an operator, named by the first letter. False after a message.
bool install_tangle_template(std::string_view name);
/// The template of a letter; that of a basic polyhedron is read from its file at first use. Null when there is none.
TangleTemplate* find_tangle_template(char command);
/// Puts the newest tangles into the holders and joins them to the strands.
void put_tangles_in_template(const TangleTemplate& pattern);

/// The first holder of the last template, as it was enlarged.
extern double tsolver_circle_scale;
extern Vector3 tsolver_circle_loc;

void register_tangle_templates();

}  // namespace vortikal
