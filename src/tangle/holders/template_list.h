#pragma once

#include <list>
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
  std::vector<double> free_parts;  ///< of the holders' radii, for tangles to fit in
  std::vector<Vector3> beads;
  std::vector<Strand> strands;
  bool from_file = false;  ///< of a basic polyhedron
};
extern std::list<TangleTemplate> tangle_templates;

/// Makes the link and its holders an operator, named by the first letter. False after a message.
bool install_tangle_template(std::string_view name);
/// Null when there is none under this letter.
TangleTemplate* installed_template(char command);

}  // namespace vortikal
