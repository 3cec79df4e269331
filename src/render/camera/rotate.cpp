/*
 * Keeps the turn of the link in `view.rotation_matrix`, whose first three rows are the link
 * directions that it turns right, up and forward. Typed commands are read into angles or axes,
 * which end in `rotate_view`, `turn_on_screen` or `set_view_axes`; these change the matrix. Turns
 * about axes of the link multiply it from the right, turns about axes of the screen from the left,
 * and both then remove rounding errors. `fix` instead moves the turn out of the matrix and into
 * the bead positions. Typed angles pass through `read_angle`, which applies the shared
 * `angle_unit`.
 */
#include "render/camera/rotate.h"

#include <array>
#include <cctype>
#include <cmath>
#include <cstdio>

#include "app/shell/modes.h"
#include "command/arguments.h"
#include "command/command.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/camera/camera.h"

namespace vortikal {

// Run by `fix_view_rotation` once the positions are rewritten. Listeners get the frame in the old
// directions of the link and the first and last bead turned, both inclusive.
HookList<int, const Frame&, int, int> beads_turned_hooks;

namespace {

double angle_unit = 1;  ///< degrees in one unit of the angles that the user types to `about` and `rotate`

/// Makes an almost orthonormal rotation exactly so. One that was set to something else on purpose stays as it is.
void remove_rounding_errors(Matrix4& m) {
  const Vector3 right{m[0], m[4], m[8]}, up{m[1], m[5], m[9]}, towards{m[2], m[6], m[10]};
  // A frame that is not close to orthonormal, or that mirrors (negative triple product), is left
  // alone, because forcing it into a rotation would change the picture.
  if (!frame_is_orthonormal({right, up, towards}) || vec_dot(vec_cross(right, up), towards) < 0) return;
  const Vector3 unit_right = vec_unit(right);
  // Right keeps its direction and only gets length 1. Up loses its part along right, so the whole
  // error in the angle between them goes into up.
  m = mat4_from_axes(unit_right, vec_unit(up - vec_dot(up, unit_right) * unit_right));
}

// Starts from the identity and turns about z, then y, then x. Each turn multiplies from the right,
// so the result is Z * Y * X and a point is turned about x first. Another order gives another
// view.
void turn_by_euler_angles(const Vector3& degrees) {
  view.rotation_matrix = {};
  for (int i = 2; i >= 0; --i) rotate_view(std::string(1, char('x' + i)), degrees[i]);
}

/// The directions of the link that the rotation turns right, up and forward, wherever the eye is.
Frame rotation_axes() {
  // The matrix is stored column by column, so a row is found in steps of four.
  const Matrix4& m = view.rotation_matrix;
  return {{m[0], m[4], m[8]}, {m[1], m[5], m[9]}, {m[2], m[6], m[10]}};
}

/// The beads take the orientation that they have on the screen.
void fix_view_rotation() {
  // The checkpoint has to come before the loop, which overwrites the positions in place.
  undo_checkpoint();
  auto [right, up, towards] = rotation_axes();
  // Forward is computed anew from right and up, so the beads are turned by a right-handed frame
  // even if the matrix has a different third row.
  right = vec_unit(right), up = vec_unit(up), towards = vec_unit(vec_cross(right, up));
  for (int i = 0; i < link.bead_count; ++i) link.position[i] = frame_to_local(link.position[i], right, up, towards);
  beads_turned_hooks.run({right, up, towards}, 0, link.bead_count - 1);
  knot_moved();
}

/// "xZ": x points right, -z up.
void rotate_axes(std::string_view letters) {
  Vector3 axes[2];
  for (int i = 0; i < 2; ++i) {
    const auto axis = read_axis(letters[i], kAxisCapitals);
    if (!axis)
      return report_messagef(
          "!bad parameter %s, must be of form RU\n     where R and U are one of x y z X Y Z\n"
          "     R and U are right and up pointing axes, respectively\n     use upper case for negative axis",
          std::string(letters).c_str());
    axes[i] = axis->direction;
  }
  // Setting bit 32 makes an ASCII letter small, so "xX" is refused just like "xx": opposite
  // directions are parallel too.
  if ((letters[0] | 32) == (letters[1] | 32))
    return report_messagef("!axes must be perpendicular (%c and %c are parallel)", letters[0], letters[1]);
  if (par.verbose >= 2)
    output_textf("%f %f %f   %f %f %f\n", axes[0].x, axes[0].y, axes[0].z, axes[1].x, axes[1].y, axes[1].z);
  set_view_axes(axes[0], axes[1]);
}

// Six choices for right times four perpendicular ones for up give 24 entries. The index is the
// number that the user types, so the order must stay; 3, for example, is "xZ".
const char* const kPresetAxes[] = {"xy", "xz", "xY", "xZ", "yx", "yz", "yX", "yZ", "zx", "zy", "zX", "zY",
                                   "Xy", "Xz", "XY", "XZ", "Yx", "Yz", "YX", "YZ", "Zx", "Zy", "ZX", "ZY"};

void rotate_preset(int n) {
  if (n < 0 || n >= std::ssize(kPresetAxes))
    return report_messagef("bad value of %d for preset index (should be from 0 to 23)", n);
  rotate_axes(kPresetAxes[n]);
  static bool notice_shown = false;
  if (notice_shown) return;
  notice_shown = true;
  int other = n, third = n;
  // Draws again until both examples differ from the chosen preset and from each other.
  while (other == n || third == n || other == third) {
    other = random_int_range(0, 23);
    third = random_int_range(0, 23);
  }
  output_textf(
      "the `preset' option is deprecated, instead type something like:\n"
      "rotate %s\nrotate %s\nrotate %s       <--- what you just selected\n",
      kPresetAxes[other], kPresetAxes[third], kPresetAxes[n]);
}

/// "1/3" of a full turn in degrees; false after a message.
bool parse_fraction(const std::string& text, double& degrees) {
  int numerator, denominator;
  if (std::sscanf(text.c_str(), "%d/%d", &numerator, &denominator) != 2) {
    report_messagef("!badly formed fraction `%s'", text.c_str());
    return false;
  }
  if (denominator == 0) {
    report_messagef("!denominator of 0 in `%s'", text.c_str());
    return false;
  }
  // The result is in degrees whatever `angle_unit` is: "1/3" gives 1 * 360.0 / 3 = 120. The
  // floating-point factor keeps the division from dropping the remainder.
  degrees = numerator * 360.0 / denominator;
  return true;
}

}  // namespace

// The axis must have length 1, since it enters the formula without being normalised; another
// length would give a matrix that also distorts.
Matrix4 rotation_about(const Vector3& axis, double degrees) {
  const double c = std::cos(degrees * kDegree), s = std::sin(degrees * kDegree);
  Matrix4 m;
  for (int column = 0; column < 3; ++column) {
    const Vector3 e = std::array{kAxisX, kAxisY, kAxisZ}[column];
    // Rodrigues' formula gives the image of a unit vector, which is a column of the matrix. For 90
    // degrees about z, c is 0 and s is 1, so x goes to z cross x = y and the first column is (0,
    // 1, 0).
    const Vector3 turned = c * e + s * vec_cross(axis, e) + (1 - c) * axis[column] * axis;
    for (int row = 0; row < 3; ++row) m[4 * column + row] = turned[row];
  }
  return m;
}

void turn_on_screen(Matrix4& rotation, const Vector3& axis, double degrees) {
  // The new turn stands on the left and acts after the old one, so the axis counts in directions
  // that are already turned.
  rotation = rotation_about(axis, degrees) * rotation;
  remove_rounding_errors(rotation);
}

void turn_view_on_screen(const Vector3& axis, double degrees) {
  // The axis is given in window directions, which differ from those of the matrix when the eye has
  // moved, so it is converted first.
  turn_on_screen(view.rotation_matrix, mat4_transform_point(window_to_view(), axis), degrees);
}

void rotate_view(std::string_view option) {
  if (option == "norotate" || option == "home" || option == "identity" || option == "unit")
    return void(view.rotation_matrix = {});
  if (option == "fix") {
    // The beads are turned while the matrix still holds the rotation; clearing it afterwards
    // leaves the picture as it was.
    fix_view_rotation();
    return rotate_view("identity");
  }
  if (option.size() == 2) return rotate_axes(option);
  report_messagef("unknown option: %s", std::string(option).c_str());
}

void rotate_view(std::string_view option, double degrees) {
  const char letter = option.size() == 1 ? option[0] : '\0';
  // The letters i, j and k stand for x, y and z of the screen; 'j' - 'i' + 'x' gives 'y'.
  const bool on_screen = letter >= 'i' && letter <= 'k';
  const auto named = read_axis(on_screen ? char(letter - 'i' + 'x') : letter);
  if (!named && letter != 'r') return report_messagef("unknown option: %s", std::string(option).c_str());
  const Vector3 axis = named ? named->direction : vec_random_unit();
  if (!program.graphics) return;
  if (on_screen) return turn_view_on_screen(axis, degrees);
  // Multiplied from the right, the turn acts before the present rotation, so the axis is one of
  // the link and not of the screen.
  view.rotation_matrix = view.rotation_matrix * rotation_about(axis, degrees);
  remove_rounding_errors(view.rotation_matrix);
}

void set_view_axes(const Vector3& right, const Vector3& up) {
  // Parallel directions, or one of length 0, have a zero cross product and leave no third
  // direction for the matrix.
  if (vec_cross(right, up) == kOrigin) return report_message("!the directions right and up can't be parallel");
  if (par.verbose >= 3)
    output_textf("mag = (%f, %f, %f)\n", vec_length(right), vec_length(up), vec_length(vec_cross(right, up)));
  view.rotation_matrix = mat4_from_axes(right, up);
}

// Right and up are enough: `viewmatrix` takes these six numbers in this order and hands them to
// `set_view_axes`.
std::string format_view_info() {
  const auto [right, up, towards] = rotation_axes();
  return text_printf("%f %f %f %f %f %f\n", right.x, right.y, right.z, up.x, up.y, up.z);
}

void set_angle_unit(const CommandWords& line) {
  const std::string& word = line.word(2);
  if (line.count() >= 2) {
    double unit = 0;
    if (word.size() >= 2 && std::isalpha((unsigned char)word.back())) {
      const char letter = word.back();
      // Degrees in one of each unit: an hour is 15, a 24th of a turn. So "2h" sets 30 and "0.5t"
      // sets 180.
      const double degrees = letter == 'd'   ? 1
                             : letter == 'h' ? 15
                             : letter == 'r' ? 1 / kDegree
                             : letter == 't' ? 360
                                             : 0;
      if (degrees == 0) return report_messagef("!unknown unit `%c', use one of :d r h t", letter);
      unit = parse_value(word.substr(0, word.size() - 1)).real * degrees;
    } else if (word.size() >= 2) {
      unit = line.real(2);
    }
    // The unit is stored only after this test, so bad input leaves the old one in force.
    if (!std::isfinite(unit) || unit == 0)
      return output_text(
          "example usages:\nrotate inunits 1d\nrotate inunits 1t\nrotate inunits 1h\nrotate inunits 1r\n"
          "where `1' can be any number and can use `about' instead of `rotate'\n");
    angle_unit = unit;
  }
  output_textf("angle units are %f degrees / %f turns / %f hours / %f radians\n", angle_unit, angle_unit / 360,
               angle_unit / 15, angle_unit * kDegree);
}

// A word with a slash is a fraction of a full turn and ignores `angle_unit`; a plain number is
// multiplied by it. On false, a message is out and `degrees` is untouched.
bool read_angle(const CommandWords& line, int argument, double& degrees) {
  if (line.word(argument).find('/') != std::string::npos) return parse_fraction(line.word(argument), degrees);
  degrees = line.real(argument) * angle_unit;
  return true;
}

namespace {

/// Turns to a part of the angles about z, y and x that the line holds from a word on.
void turn_by_typed_angles(const CommandWords& line, int at, double part) {
  Vector3 angles;
  // All three angles are read before the view changes, so a bad fraction leaves it as it was.
  if (!read_angle(line, at, angles.z) || !read_angle(line, at + 1, angles.y) || !read_angle(line, at + 2, angles.x))
    return;
  turn_by_euler_angles(angles * part);
}

/// `rotate incr AZ AY AX I N`: step I of N on the way to a view.
void rotate_increment(const CommandWords& line) {
  const double n = line.real(6);
  if (n == 0) return report_message("!illegal value of 0");
  // Each step is counted from the identity, not from the step before: `rotate incr 90 0 0 1 4`
  // gives 22.5 degrees about z, and step 4 of 4 the full 90.
  turn_by_typed_angles(line, 2, line.real(5) / n);
}

/// `rotate dir X Y Z [UP]`: looks from this direction.
void rotate_dir(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.count() <= 3)
    return output_text(
        "\nUsage: \n  rotate dir X Y Z [UP-AXIS]\n  where optional UP-AXIS is `x', `y' or `z' (default is y)\n"
        "  examples:\n    rotate dir 1 1 1\n    rotate dir -1 .7 1.4 x\n");
  const Vector3 direction = line.vector(2);
  if (vec_length2(direction) == 0) return report_message("!null vector specified for view direction!");
  const char letter = line.count() < 5 ? 'y' : line.word(5)[0];
  const auto axis = read_axis(letter, kAxisDigits);
  if (!axis) return report_messagef("!unknown axis `%c', use one of `x', `y' or 'z'", letter);
  const int up = axis->index;
  if (par.verbose)
    output_textf("rotating view to direction (%f, %f, %f) with %c-axis up\n", direction.x, direction.y, direction.z,
                 'x' + up);
  // The up axis is put upright first. Then the link turns about it until the direction lies above the line of sight,
  // and tips over until it points to the viewer.
  rotate_view("identity");
  // Turning by 90 about z brings x upright. For z, the turns by -90 about x and 180 about z bring
  // it upright with y towards the viewer.
  if (up == 0) rotate_view("z", 90);
  if (up == 2) rotate_view("x", -90), rotate_view("z", 180);
  // The two parts of the direction across the up axis, taken in cyclic order: x and z when y is
  // up.
  const double p = direction[(up + 2) % 3], q = direction[(up + 1) % 3];
  const double height = direction[up] / vec_length(direction);
  // A direction along the up axis has no angle about it, so a quarter turn forward or back is
  // enough.
  if (p == 0 && q == 0) return turn_on_screen(view.rotation_matrix, kAxisX, height > 0 ? 90 : -90);
  // For `rotate dir 1 1 1` with y up, `atan2` gives 45 degrees, so the link turns by -45 about y.
  rotate_view(std::string(1, char('x' + up)), (up == 1 ? 0 : 90) - std::atan2(p, q) / kDegree);
  // In the same example the height is 0.577 and its `acos` 54.74 degrees, so the link tips by
  // 35.26 about the screen's x.
  turn_on_screen(view.rotation_matrix, kAxisX, 90 - std::acos(height) / kDegree);
}

void rotate_command(const CommandWords& line) {
  const std::string& option = line.word(1);
  if (line.count() == 3 && line.numeric(1, 3)) return turn_by_typed_angles(line, 1, 1);
  if (line.count() == 1 && option == "euler") {
    const Vector3 angles = matrix_to_euler(view.rotation_matrix);
    return output_textf("%f %f %f\n", angles.z, angles.y, angles.x);
  }
  if (option == "incr") return rotate_increment(line);
  if (option == "inunits") return set_angle_unit(line);
  if (match_abbrev(option, "dir")) return rotate_dir(line);
  if (option == "preset") {
    if (line.count() == 2) return rotate_preset(round_to_int(line.real(2)));
    return output_text("usage: rotate preset N   (where 0 <= N <= 23)\n");
  }
  // Two letters name a pair of axes and take no angle, so a further word is refused here instead
  // of being dropped by the next line.
  if (line.count() >= 2 && option.size() == 2) return report_messagef("unknown option: %s", option.c_str());
  if (line.count() < 2 || option.size() != 1) return rotate_view(option);
  double degrees;
  if (read_angle(line, 2, degrees)) rotate_view(option, degrees);
}

/// Prints lines that bring the view back; with "euler" as three turns.
void print_view_state(std::string_view word) {
  if (word == "euler" || word == "angles" || word == "test") {
    const Vector3 angles = matrix_to_euler(view.rotation_matrix);
    if (word == "test" && program.graphics) turn_by_euler_angles(angles);
    return output_textf("rotate norotate\nrotate z %f\nrotate y %f\nrotate x %f\n", angles.z, angles.y, angles.x);
  }
  if (word.empty()) {
    const auto [right, up, towards] = rotation_axes();
    for (const Vector3& axis : {right, up, towards}) output_textf("%% %f %f %f\n", axis.x, axis.y, axis.z);
  } else {
    for (const char* line :
         {"param vscale", "param ccmode", "param hst", "param cradius", "param sradius", "param cradius", "mode ?"})
      execute_command(line);
    if (par.trx != 0 || par.try_ != 0 || par.trz != 0)
      execute_command("param tr");
    else
      output_text("untran\n");
  }
  // Comes last because `untran`, which may stand in the lines above, clears the rotation as well
  // as the shift.
  output_text("viewmatrix " + format_view_info() + "\n");
}

void untran_command(const CommandWords&) {
  par.trx = par.try_ = par.trz = 0;
  rotate_view("identity");
}

void viewmatrix_command(const CommandWords& line) {
  if (line.count() == 6) return set_view_axes(line.vector(1), line.vector(4));
  if (line.count() > 1) return report_message("!wrong number of arguments");
  print_view_state(line.word(1));
}

void aug8_command(const CommandWords&) {
  execute_command("date");
}
void triv_command(const CommandWords& line) {
  output_textf("trivalent: %s!\n", line.word(1).c_str());
}

bool show_from_front_at_home_key(const KeyEvent& key) {
  if (!key.name || std::string_view(key.name) != "home") return false;
  par.trx = par.try_ = par.trz = 0;
  rotate_view("identity");
  return true;
}

}  // namespace

void register_rotation_commands() {
  register_command("rotate,rota,rot", rotate_command, kHarmless);
  register_command("untran,untransform", untran_command, kHarmless);
  register_command("viewmatrix", viewmatrix_command);
  register_command("aug8", aug8_command);
  register_command("triv,trivalent", triv_command);
  lend_with_link(view.rotation_matrix);
  lend_with_link(angle_unit);
  add_reset_hook(ResetStep::Trackball, [] { angle_unit = 1; });
  add_reset_hook(ResetStep::Camera, [] { rotate_view("identity"); });
  on_key(InputStep::View, show_from_front_at_home_key);
}

}  // namespace vortikal
