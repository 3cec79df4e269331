/*
 * Gathers the registering functions of the scenery parts in one function, which calls them in a
 * fixed order, the scenery and its drawing before the commands. A new part joins the rest by one
 * more call here.
 */
#include "app/modules.h"
#include "scenery/bsplines.h"
#include "scenery/direction_art.h"
#include "scenery/exhibit.h"
#include "scenery/fun.h"
#include "scenery/groups.h"
#include "scenery/particles.h"
#include "scenery/rotors.h"
#include "scenery/scenery.h"
#include "scenery/scenery_command.h"
#include "scenery/scenery_drawing.h"
#include "scenery/trials/test_command.h"
#include "scenery/wave_fronts.h"

namespace vortikal {

void register_scenery_modules() {
  register_scenery();
  register_scenery_drawing();
  register_scenery_commands();
  register_group_commands();
  register_rotor_commands();
  register_test_commands();
  register_wavefront_commands();
  register_spline_commands();
  register_particle_commands();
  register_ascii_commands();
  register_exhibit_commands();
  register_fun_command();
}

}  // namespace vortikal
