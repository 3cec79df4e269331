#pragma once

namespace vortikal {

/// The mouse makes tangle holders of the four free ends nearest to a click.
void tangle_holder_select();
void exit_tangle_holder_select();

/// Clicks at every point of `tholder_point_list`, as the window shows it.
void tholderAutoSelectOld();
/// Makes a holder of the four free ends nearest to each point.
void tholderAutoSelect();

void register_holder_picking();

}  // namespace vortikal
