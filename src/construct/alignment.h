#pragma once

namespace vortikal {

/// Turns the link about z until a crossing of the present projection lies on the positive y axis.
void align_crossing(int id);

/// `align`: turns the link so that a part of it lies along the axes.
void register_alignment_command();

}  // namespace vortikal
