#pragma once

#include <string>
#include <string_view>

#include "command/command.h"
#include "core/geometry.h"
#include "core/hooks.h"
#include "core/vector.h"

namespace vortikal {

/// "identity": back to the start; "fix": the beads take the turn; "xZ": these axes of the link point right and up.
void rotate_view(std::string_view option);
/// Turns the view by an angle: x, y, z about the link's own axes, i, j, k about the screen's, r about a random one.
/// Only with windows.
void rotate_view(std::string_view option, double degrees);
/// These directions of the link point right and up.
void set_view_axes(const Vector3& right, const Vector3& up);
/// The six numbers of the `viewmatrix` command and a newline.
std::string format_view_info();

/// For whatever has directions at beads: those from the first to the last have been turned or mirrored, and a direction
/// becomes its coordinates in the frame.
extern HookList<int, const Frame&, int, int> beads_turned_hooks;

/// The rotation about a unit vector.
Matrix4 rotation_about(const Vector3& axis, double degrees);
/// Turns a rotation on about an axis of the outer space. Rounding errors don't add up.
void turn_on_screen(Matrix4& rotation, const Vector3& axis, double degrees);
/// Turns the view about an axis of the window.
void turn_view_on_screen(const Vector3& axis, double degrees);
/// An angle as typed: a fraction of a full turn, or a number in the user's unit. False after a message.
bool read_angle(const CommandWords& line, int argument, double& degrees);

/// The line "rotate inunits 1t".
void set_angle_unit(const CommandWords& line);

void register_rotation_commands();

}  // namespace vortikal
