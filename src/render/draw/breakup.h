#pragma once

namespace vortikal {

/// Moves the quad in hand as `breakup` has chosen it: apart from its neighbours, to a place of its own on a plane grid,
/// by a matrix in its own frame, or as perspective would. Every broken surface calls it for each quad.
void break_up_stuff();
/// 2 grid, 3 matrix, 4 perspective, others apart only.
void set_breakup_mode(int mode);

/// Whether it takes the pieces away from where the tube was, so that the flat ends of an open one would be left behind.
bool breakup_leaves_tube();
/// Whether a piece may show its back where the tube showed its outside.
bool breakup_turns_pieces();

/// Another number whenever a setting of `breakup` has changed.
int breakup_version();

void register_breakup();

}  // namespace vortikal
