#pragma once

#include <string_view>

namespace vortikal {

/// "allow", "none" or "fast", abbreviated.
void set_collision_mode(std::string_view word);
void set_force_type(int type);
/// Every bead's anchor becomes its present position.
void anchors_clear();
void register_forces_commands();

}  // namespace vortikal
