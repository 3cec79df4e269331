#pragma once

#include <vector>

#include "core/vector.h"

namespace vortikal {

/// The mouse makes tangle holders of the four free ends nearest to a click.
void tangle_holder_select();
void exit_tangle_holder_select();

/// A place where a construction has cut the link open at a crossing.
struct TangleSite {
  Vector3 place;
  double angle = 0;  ///< of the upper strand, in radians
  int type = 0;      ///< sign of the crossing
};
void tholder_set_point_list(std::vector<TangleSite> points);
/// Clicks at every point, as the window shows it.
void place_holders_by_clicks();
/// Makes a holder of the four free ends nearest to each point.
void place_holders_at_points();

void register_holder_picking();

}  // namespace vortikal
