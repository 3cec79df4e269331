/*
 * Connects the construction commands to the program. The one function calls the register functions
 * of the construct modules one after another and keeps no state itself. Modules such as alignment,
 * bead edits and component order answer by handing command names and handlers to register_command,
 * so `align`, `snap` or `swap` can be entered only once this has run. A new module takes part when
 * its header is included and its call is added to the list.
 */
#include "app/modules.h"
#include "construct/alignment.h"
#include "construct/bead_edits.h"
#include "construct/braid.h"
#include "construct/cable.h"
#include "construct/chains.h"
#include "construct/circles.h"
#include "construct/component_order.h"
#include "construct/constructors.h"
#include "construct/coordinate_maps.h"
#include "construct/cutting.h"
#include "construct/deform.h"
#include "construct/diagram.h"
#include "construct/dla.h"
#include "construct/fitting.h"
#include "construct/four_d_commands.h"
#include "construct/four_d_panel.h"
#include "construct/graph.h"
#include "construct/hausdorff.h"
#include "construct/joining.h"
#include "construct/lines.h"
#include "construct/lissajous.h"
#include "construct/lorenz.h"
#include "construct/lsystem.h"
#include "construct/mangle.h"
#include "construct/pots.h"
#include "construct/random_links.h"
#include "construct/swirl.h"
#include "construct/torus.h"
#include "construct/transform.h"
#include "construct/turtle.h"
#include "construct/warps.h"

namespace vortikal {

void register_construct_modules() {
  register_torus_commands();
  register_lissajous_commands();
  register_lorenz_command();
  register_circle_commands();
  register_line_commands();
  register_chain_commands();
  register_order_commands();
  register_joining_command();
  register_pot_command();
  register_cutting_commands();
  register_deform_commands();
  register_transform_commands();
  register_hausdorff_command();
  // Does more than name commands: it also passes the flag behind `addbead newcomp` to
  // lend_with_link.
  register_bead_edit_commands();
  register_constructor_commands();
  register_warp_command();
  register_braid_command();
  register_random_commands();
  register_coordinate_map_command();
  register_swirl_commands();
  register_fitting_command();
  register_alignment_command();
  register_mangle_commands();
  register_diagram_command();
  register_cable_commands();
  register_turtle_commands();
  register_lsystem_command();
  register_dla_command();
  // The commands and the panel for four dimensions are registered by separate calls, so one can be
  // left out without the other.
  register_4d_commands();
  register_4d_panel();
  register_graph_commands();
}

}  // namespace vortikal
