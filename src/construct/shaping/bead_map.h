#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/borrowing.h"
#include "core/link.h"
#include "core/output.h"

namespace vortikal {

/// The places of all beads.
inline std::vector<Vector3> bead_places() {
  return {link.position.begin(), link.position.begin() + link.bead_count};
}

/// Moves every bead to where the function sends it; none, with a message, when one of these places is no number.
template <class Function>
void map_beads(Function function) {
  tell_borrower(kLinkEdited);  // who may show the beads elsewhere
  std::vector<Vector3> places = bead_places();
  for (Vector3& p : places) {
    p = function(p);
    if (!std::isfinite(p.x + p.y + p.z)) return report_message("!these values would throw beads out of all bounds");
  }
  undo_checkpoint();
  std::copy(places.begin(), places.end(), link.position.begin());
  knot_moved();
}

}  // namespace vortikal
