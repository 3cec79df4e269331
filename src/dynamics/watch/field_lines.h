#pragma once

namespace vortikal {

/// Traces the field lines from all start points and draws them, in the coordinates of the link. Without windows it only
/// traces.
void field_draw_lines();

void register_field_commands();

}  // namespace vortikal
