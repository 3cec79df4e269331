#pragma once

#include <string_view>

#include "core/vector.h"

namespace vortikal {

// Component groups: line figures made of the link, which change between two states. Scenery objects show them.

int group_count();
/// -1 when there is none of this name.
int group_find(std::string_view name);
/// The origin for an unknown group.
Vector3 group_position(int group);
void group_draw(int group);
/// Whether it looks different in the next frame.
bool group_moves(int group);
/// How far the group rolls on its rim in some seconds.
double group_roll_distance(int group, double seconds);

void register_group_commands();

}  // namespace vortikal
