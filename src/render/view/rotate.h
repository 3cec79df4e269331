#pragma once

#include <string>
#include <string_view>

#include "core/vector.h"

namespace vortikal {

/// Turns the view. x, y, z: about the model's own axes, i, j, k: about the screen's, r: about a random axis, all by an
/// angle in degrees and only with windows; "identity": back to the start; "fix": the beads take the turn; "xZ": these
/// axes point right and up.
void rotate_view(std::string_view option, double degrees);
void rotate_view(std::string_view option);
/// These directions of the link point right and up.
void set_view_axes(const Vector3& right, const Vector3& up);
/// Prints lines that bring the view back; with "euler" as three turns.
void print_view_state(std::string_view word = {});
/// The six numbers of the `viewmatrix` command, with a newline.
std::string format_view_info();

/// "1/3" of a full turn in degrees; false after a message.
bool parse_fraction(const std::string& text, double& degrees);

void register_rotation_commands();

}  // namespace vortikal
