/*
 * Gives the link a random look and sometimes plays a short scene on top of it. The handler passes
 * the number of its words to one routine, which turns or mirrors the link, picks the drawing style
 * and colours, and then may start one or more scenes. Nearly everything goes through the program's
 * own commands and parameters, so the steps depend on their order: a later setting overrides an
 * earlier one. The scenes come last, since they show the look chosen before them, and each ends by
 * loading a knot again.
 */
#include "scenery/shows/fun.h"

#include <algorithm>

#include "app/shell/display.h"
#include "command/command.h"
#include "construct/shaping/transform.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/program.h"
#include "core/time.h"
#include "dynamics/measures/shape_measures.h"
#include "render/appearance/materials.h"
#include "render/view/draw_params.h"
#include "scenery/shows/lottery.h"

namespace vortikal {

namespace {

bool chance(double probability) {
  return random_uniform() < probability;
}
/// True once in n times.
bool one_in(int n) {
  return random_int_range(0, n) == 0;
}
/// As the user would set it, with all that hangs on it.
void set(const char* parameter, double value) {
  execute_commandf("%s = %.9g", parameter, value);
}
void new_first_hue() {
  set("hstart", random_real_range(0, 360));
}
void pause_scene() {
  execute_commandf("nap %f", random_real_range(0, 3) + 2);
}

void fun_orient(bool rotate) {
  if (chance(0.5)) reflect_link("x");
  if (chance(0.5)) reflect_link("y");
  if (chance(0.01)) reflect_link("z");
  if (!rotate || !one_in(102)) return;
  for (const char axis : {'x', 'y', 'z'}) rotate_link(axis, random_real_range(0, 360));
}

void fun_colours() {
  // A hue between 102.2 and 206.4 is redrawn more often: with a chance of 0.25 + 0.75 * 0.5 =
  // 0.625 instead of 0.25.
  if (chance(0.25) || (par.hstart > 102.2 && par.hstart < 206.4 && chance(0.5))) new_first_hue();
  if (chance(0.04)) set("hstart", 250);
  if (chance(0.1)) set("saturation", random_uniform());
  // Comes after the random saturation and overrides it half of the time.
  if (chance(0.5)) set("saturation", 1);

  // Spreads the hues of the components evenly round the circle: three components are 120 degrees
  // apart. An empty link keeps the present step, which avoids a division by zero.
  double step = link.component_count > 0 ? 360.0 / link.component_count : par.hincr;
  const int steps = random_int_range(0, 20);
  if (steps == 1 || steps == 2) step = random_real_range(0, 120);
  // Without a step all components share one hue.
  if (steps == 0) step = 0;
  set("hincr", chance(0.5) ? -step : step);

  const int brightness = random_int_range(0, 30);
  // Dark draws let the value go down to 0.3, others to 0.8 only; a draw of 0 makes it 0.
  const bool dark = (brightness >= 1 && brightness <= 6) || brightness == 8;
  set("value", brightness == 0 ? 0 : random_real_range(dark ? 0.3 : 0.8, 1));
}

/// Now and then the tubes glow red until the next call.
void flicker() {
  // Kept between calls, so that the next call can put out the glow before it draws lots again.
  static bool glowing = false;
  if (glowing) set_material_colour(kCylinderMaterial, MaterialPart::Emission, {0, 0, 0});
  glowing = one_in(20);
  if (glowing) set_material_colour(kCylinderMaterial, MaterialPart::Emission, {1, 0, 0});
}

/// `command` lays strands on a tube, which must fit between those that there are. Returns its radius.
double lay_on_tubes(const char* command, double radius) {
  const double gap = closest_cylinder_pair().distance;
  // The radius is at most three tenths of the gap: a gap of 1 allows 0.3. A gap of 0 or less sets
  // no limit here.
  if (gap > 0) radius = std::min(radius, 0.3 * gap);
  set("cyl-rad", radius);
  execute_command(command);
  return radius;
}
void double_tubes() {
  const SavedLook look;
  const int beads = link.bead_count;
  const double radius = lay_on_tubes("double", random_real_range(0.5, 1.02));
  // An unchanged number of beads shows that the command laid nothing, so the look goes back to
  // what it was before the radius was touched.
  if (link.bead_count == beads) return look.put_back();  // strands that touch leave no room
  const bool again = chance(0.33);
  // Each laying halves the tubes once more: a radius of 0.8 ends as 0.4 after one and as 0.2 after
  // two.
  if (again) lay_on_tubes("cable", radius);
  set("cyl-rad", radius / (again ? 4 : 2));
}

void coarse_scene() {
  new_first_hue();
  if (one_in(4)) execute_command("draw spectrum");
  {
    // The block ends before the next hue is drawn, so that the kept look doesn't take that hue
    // away again.
    const KeptLook look;
    set("nsegments", 10);
    set("ncurve", 2);
    display_view();
    pause_scene();
  }
  new_first_hue();
  execute_command("knot");
}

void gapped_tube_scene() {
  new_first_hue();
  {
    const KeptLook look;
    execute_command("draw broken");
    execute_command("backface true");
    set("nsegments", random_int_range(6, 11));
    set("ncurve", 2);
    set("cyl-rad", random_real_range(1.02, 2.04));
    execute_command("twfix");
    const double gap = random_real_range(0.102, 1.02);
    set("broff", chance(0.5) ? -gap : gap);
    display_view();
    pause_scene();
  }
  execute_command("backface false");  // else open tubes would stay without an inside
  new_first_hue();
  execute_command("draw normal");
  execute_command("knot");
}

void mangling_scene() {
  const KeptLook look;
  display_view();
  pause_scene();
  execute_command("delete all");
  display_view();
  execute_command("dbuffer");
  execute_command("knot");
  if (chance(0.3)) {
    execute_command("draw normal");
  } else {
    execute_command("draw broken");
    set("broff", chance(0.5) ? 0.05 : 0.07 * random_gaussian());
  }
  set("vcn", 0);
  set("ncurve", 1);
  for (const char* line : {"backface f", "zbuffer f", "blend one one"}) execute_command(line);
  set("cyl-rad", -5);
  if (chance(0.66)) set("saturation", 1);

  const Stopwatch watch;
  // At least two seconds: a random number of -1 would give 0 and is raised to 2, while +1 gives 6.
  const double duration = std::max(2.0, 3 + 3 * random_gaussian());
  int sides = random_int_range(4, 20);
  do {
    // The number of sides wanders by one at a time; a step out of 4 to 20 jumps to a new random
    // place within.
    sides += chance(0.5) ? -1 : 1;
    if (sides < 4 || sides > 20) sides = random_int_range(4, 20);
    set("nsegments", sides);
    execute_command("mangle 1 10");
    display_view();
  } while (watch.seconds() < duration && !user_interrupt_requested());

  execute_command("delete all");
  display_view();
  // Depth test and blending are set back by hand, after the mangled link is gone.
  for (const char* line : {"knot", "zbuffer t", "blend sa msa"}) execute_command(line);
}

// More words leave less to chance: without words both vcn and vcA are random, with one or two only
// vcA is, and from three on both are 0.
void random_scene(int words) {
  fun_orient(true);
  set("vcn", words == 0 ? random_int_range(0, 4) : 0);
  set("vcA", words <= 2 ? random_real_range(0, 0.9) : 0);
  set("vcphi", random_real_range(0, 2 * kPi));
  if (!one_in(14))
    execute_command("draw normal");
  else
    execute_command(one_in(7) ? "draw sbroken" : "draw spectrum");
  flicker();
  if (one_in(20)) double_tubes();
  fun_colours();
  if (one_in(30)) execute_command("draw flat");
  if (one_in(14)) coarse_scene();
  if (one_in(30)) gapped_tube_scene();
  if (one_in(50)) mangling_scene();
}

void fun_handler(const CommandWords& line) {
  if (line.word(1) == "nothing") return;
  if (line.word(1) == "oracle") return lottery_start(line.word(2));
  random_scene(line.count());
}

}  // namespace

void register_fun_command() {
  register_command("Fun", fun_handler);
}

}  // namespace vortikal
