/*
 * Builds a scene of the named colours: each is a block, placed by its red, green and blue in a
 * cube from -10 to 10, with a tiny ring that carries its label and action. show_from_anywhere()
 * sets the scale and a random view, then the old components and blocks are deleted and the new
 * ones made. Registering puts this function behind show_colour_palette.
 */
#include "scenery/shows/colour_palette.h"

#include <cstdio>
#include <string>
#include <vector>

#include "command/command.h"
#include "command/language.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "render/appearance/colour_names.h"
#include "render/appearance/component_colours.h"
#include "scenery/objects/blocks.h"

namespace vortikal {

namespace {

/// A tiny ring, which the mouse can find. The view shows what its component says for itself.
bool add_ring(const Vector3& at) {
  constexpr double kRadius = 0.1;
  std::vector<Vector3> corners;
  for (int i = 0; i < 3; ++i) corners.push_back(at + vec_from_cylindrical(kRadius, i * 2 * kPi / 3, 0));
  return append_component(corners, true);
}

void colour_palette_scene() {
  constexpr double kHalfSide = 10, kBlockSize = 0.4;
  delete_all_components();
  block_clear();
  par.new_link = 0;
  run_command({"select", "init"});
  define_alias("~clickOnColour", "nop");                  // until the user gives it a meaning
  const bool list_names = par.Debug || par.verbose >= 4;  // past the silence in which the scene is made
  {
    const ManyChanges one_refresh;
    for (const auto& [name, red, green, blue] : colour_list()) {
      if (list_names) std::printf("%s ", name.c_str());
      const Colour colour{red / 255.0, green / 255.0, blue / 255.0};
      // Each part of the colour is stretched from 0 to 1 onto -10 to 10, so 255 128 0 lies at
      // about (10, 0.04, -10).
      const Vector3 place = kHalfSide * Vector3{2 * colour.red - 1, 2 * colour.green - 1, 2 * colour.blue - 1};
      block_add({name, place, {kBlockSize, kBlockSize, kBlockSize}, colour});
      // A failure leaves the scene half made, before selecting and text are turned on.
      if (!add_ring(place)) return;
      const std::string rgb = text_printf("%d %d %d", red, green, blue);
      // Components are numbered from 0, so the ring just added is component_count - 1; this has to
      // be read after add_ring() and before the next one.
      const std::string number = std::to_string(link.component_count - 1), label = name + " " + rgb,
                        action = "~clickOnColour " + rgb + " " + name;
      output_textf("%s\nselect action %s \"%s\" \"%s\"\n", label.c_str(), number.c_str(), label.c_str(),
                   action.c_str());
      run_command({"select", "action", number, label, action});
    }
  }
  if (list_names) std::printf("\n");
  run_command({"select", "on"});
  par.sradius = 0.1;
  run_command({"txt", "on"});
  run_command({"mode", "s"});
}

void show_from_anywhere() {
  if (!program.graphics) return;
  const SilentScope silence;
  par.vscale = 0.26;
  const Vector3 from = vec_random_unit();
  execute_commandf("rotate dir %f %f %f", from.x, from.y, from.z);
  colour_palette_scene();
}

}  // namespace

void register_colour_palette() {
  show_colour_palette = show_from_anywhere;
}

}  // namespace vortikal
