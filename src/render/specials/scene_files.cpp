/*
 * Writes the link as text for a renderer, one object for each bead and one for each edge, in two
 * files. An object is a unit shape that is scaled, turned and moved into its place.
 */
#include "render/specials/scene_files.h"

#include <algorithm>
#include <cmath>

#include "app/shell/help.h"
#include "command/command.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "render/draw/draw_knot.h"

namespace vortikal {

namespace {

// The stick is stretched along z, tilted from z by theta, turned about z by phi and moved to the
// middle of the edge. An edge (0, 3, 0) gives phi 90, theta 90 and length 3.
void write_stick(OutputFile& file, const Vector3& a, const Vector3& b) {
  const Vector3 middle = vec_midpoint(a, b), edge = b - a;
  const double length = vec_length(edge), width = 2 * par.cyl_rad;
  const double phi = std::atan2(edge.y, edge.x) / kDegree;
  // Rounding can push the quotient just past 1, where acos has no value, hence the clamp. An edge
  // without length gets angle 0 instead of a division by zero.
  const double theta = length > 0 ? std::acos(std::clamp(edge.z / length, -1.0, 1.0)) / kDegree : 0;
  file.printf(
      "{\n   trn (%f, %f, %f);\n   rot (zaxis, %f);\n   rot (yaxis, %f);\n   scale (%f, %f, %f);\n"
      "   inst VXstick ();\n}\n",
      middle.x, middle.y, middle.z, phi, theta, width, width, length);
}

/// Writes BEADS-b.sdl and STICKS-s.sdl, which hold hidden components, too.
void write_bead_stick_sdl(const std::string& beads, const std::string& sticks) {
  if (link.bead_count == 0) return report_message("!Nothing to output.");
  OutputFile bead_file(beads + "-b.sdl");
  if (!bead_file) return;
  // Both files are opened before anything is committed, so a bad name for the sticks leaves no
  // bead file behind.
  OutputFile stick_file(sticks + "-s.sdl");
  if (!stick_file) return;
  const double size = 2 * par.bradius;
  for (int b = 0; b < link.bead_count; ++b) {
    const Vector3& p = link.position[b];
    bead_file.printf("{\n   trn (%f, %f, %f);\n   scale (%f, %f, %f);\n   inst VXbead ();\n}\n", p.x, p.y, p.z, size,
                     size, size);
  }
  if (!bead_file.commit()) return;
  output_textf("Bead data written to file `%s'.\n", (beads + "-b.sdl").c_str());

  std::size_t count = 0;
  for_each_edge([&](int b, int next, int) {
    write_stick(stick_file, link.position[b], link.position[next]);
    ++count;
  });
  // A link can have beads but no edges; then only the bead file is kept.
  if (!nothing_to_write(count) && stick_file.commit())
    output_textf("\nStick data written to file `%s'.\n", (sticks + "-s.sdl").c_str());
}

void bssdl_command(const CommandWords& line) {
  // One name serves both files: `bssdl x` writes x-b.sdl and x-s.sdl, `bssdl x y` writes x-b.sdl
  // and y-s.sdl.
  const std::string beads = line.count() ? line.word(1) : "knot";
  write_bead_stick_sdl(beads, line.count() > 1 ? line.word(2) : beads);
}

void ar_command(const CommandWords&) {
  show_help_topic("ar");
}

}  // namespace

void register_extras_commands() {
  register_command("bssdl", bssdl_command);
  register_command("ar,AR", ar_command);
}

}  // namespace vortikal
