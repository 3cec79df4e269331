/*
 * Alters the pieces of a tube one quad at a time, in place in tube_quad. Every piece is first
 * pushed outwards along its normals, then the mode may blend it into a plane grid, transform it in
 * its own frame or project it in perspective. The `breakup` command changes the settings, and each
 * change raises a version number by which others can notice it.
 */
#include "render/draw/breakup.h"

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/geometry.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "render/camera/rotate.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

struct BreakupSettings {
  int mode = 1;
  Vector3 break_up_2_xHat{1.5, 0, 0}, break_up_2_yHat{0, 0.2, 0}, break_up_2_origin{-5, -5, 0};  ///< of the plane grid
  Vector3 shift, angles, scale{1, 1, 1};  ///< angles in degrees about x, y and z
  Matrix4 broken_matrix;                  ///< made of these three
};
BreakupSettings settings;
int version = 0;

// The rightmost factor acts first: a piece is scaled, turned about z, y and x, and then shifted.
// Elements 12 to 14 hold the translation, and 0, 5 and 10 the scale.
void set_broken_matrix() {
  Matrix4 shift, scale;
  for (int axis = 0; axis < 3; ++axis) shift[12 + axis] = settings.shift[axis], scale[5 * axis] = settings.scale[axis];
  const auto& angles = settings.angles;
  settings.broken_matrix = shift * rotation_about(kAxisX, angles.x) * rotation_about(kAxisY, angles.y) *
                           rotation_about(kAxisZ, angles.z) * scale;
}

void break_up_stuff_2() {
  // Pieces fill the grid row by row. With 5 segments, piece 17 goes to column 2, row 3, and by
  // default its first corner aims at (-2, -4.4, 0).
  const int column = par.par_Npoly % par.nsegments, row = par.par_Npoly / par.nsegments;
  constexpr int kRight[] = {0, 1, 1, 0}, kUp[] = {0, 0, 1, 1};
  for (int i = 0; i < 4; ++i) {
    const Vector3 cell = (column + kRight[i]) * settings.break_up_2_xHat + (row + kUp[i]) * settings.break_up_2_yHat +
                         settings.break_up_2_origin;
    // At par0 = 0 the piece stays on the tube, and at 1 it lies in the grid.
    tube_quad.vertex[i] = vec_lerp(tube_quad.vertex[i], cell, par.par0);
  }
}

void test_break_up_stuff() {
  auto& corner = tube_quad.vertex;
  // The origin must be a copy, since the loop below overwrites the first corner while the others
  // still need it.
  const Vector3 origin = corner[0], x = vec_unit(corner[1] - origin), y = vec_unit(corner[3] - origin),
                z = vec_cross(x, y);
  for (Vector3& p : corner)
    p = origin +
        frame_to_world(mat4_transform_point(settings.broken_matrix, frame_to_local(p - origin, x, y, z)), x, y, z);
  // The old normals no longer fit a turned piece, so all corners get the one normal of the new
  // face.
  tube_quad.normal.fill(vec_unit(vec_cross(corner[1] - corner[0], corner[3] - corner[0])));
}

void break_up_stuff_4() {
  for (Vector3& p : tube_quad.vertex) {
    // With v_dist = 10, a corner at z = 5 moves out by a factor of 2, while its z stays.
    const double factor = par.v_dist / (par.v_dist - p.z);
    p.x *= factor, p.y *= factor;
  }
}

struct BreakupVector {
  Vector3* value;
  bool of_matrix;
};
const OptionWord<BreakupVector> kVectors[] = {{"o", {&settings.break_up_2_origin, false}},
                                              {"x", {&settings.break_up_2_xHat, false}},
                                              {"y", {&settings.break_up_2_yHat, false}},
                                              {"r", {&settings.angles, true}},
                                              {"s", {&settings.scale, true}},
                                              {"t", {&settings.shift, true}}};

void set_break_up_stuff(const CommandWords& line) {
  const std::string letter = line.word(1).substr(0, 1);
  // Otherwise `breakup s 2` would scale y and z by 0 and flatten the piece to a line.
  const bool shrinks_to_nothing = letter == "s" && line.count() < 4;  // a number that isn't there is 0
  if (line.count() == 1 || shrinks_to_nothing) return report_message("!Command needs some parameters.");
  if (const BreakupVector* vector = find_option(kVectors, letter, match_whole)) {
    *vector->value = line.vector(2);
    ++version;
    // Only mode 3 rebuilds the matrix, so a change to one of its vectors selects that mode.
    if (vector->of_matrix) return set_breakup_mode(3);
  }
  if (letter == "f") return set_breakup_mode(line.integer(2));
  const auto print = [](const char* name, const Vector3& v) {
    output_textf("%s = (%.3f, %.3f, %.3f)\n", name, v.x, v.y, v.z);
  };
  print("xHat", settings.break_up_2_xHat), print("yHat", settings.break_up_2_yHat),
      print("origin", settings.break_up_2_origin);
}

}  // namespace

void break_up_stuff() {
  Vector3 sum;
  for (const Vector3& normal : tube_quad.normal) sum += normal;
  // The normals are summed, not averaged: four equal unit normals and broff = 0.1 move the piece
  // by 0.4. All corners move alike, so its shape is kept.
  for (Vector3& corner : tube_quad.vertex) corner += par.broff * sum;
  if (settings.mode == 2) break_up_stuff_2();
  if (settings.mode == 3) test_break_up_stuff();
  if (settings.mode == 4) break_up_stuff_4();
}

// Modes other than 2, 3 and 4 leave just the outward push.
void set_breakup_mode(int mode) {
  settings.mode = mode;
  ++version;
  if (mode == 3) set_broken_matrix();
}

bool breakup_leaves_tube() {
  return (settings.mode == 2 && par.par0 != 0) || settings.mode == 4;
}
bool breakup_turns_pieces() {
  return settings.mode == 3 || breakup_leaves_tube();
}
int breakup_version() {
  return version;
}

void register_breakup() {
  register_command("breakup", set_break_up_stuff);
  // A reset returns to mode 1 but keeps the vectors as the user set them.
  add_reset_hook(ResetStep::DrawFunction, [] { set_breakup_mode(1); });
}

}  // namespace vortikal
