/*
 * Gathers the registration calls of the tangle modules behind one function, so that a caller needs
 * a single call for the whole group.
 */
#include "app/modules.h"
#include "tangle/calculator_panel.h"
#include "tangle/calculator_view.h"
#include "tangle/commands.h"
#include "tangle/fraction_lists.h"
#include "tangle/holder_command.h"
#include "tangle/holder_drawing.h"
#include "tangle/holder_picking.h"
#include "tangle/holders.h"
#include "tangle/ravelix.h"
#include "tangle/ravelix_panel.h"
#include "tangle/ravelix_zoo.h"
#include "tangle/reaction_tree.h"
#include "tangle/solution_display.h"
#include "tangle/templates.h"

namespace vortikal {

// The calls run in the order written, holders first. A further module joins the group with its
// header above and its call here.
void register_tangle_modules() {
  register_tangle_holders();
  register_tangle_templates();
  register_tangle_commands();
  register_tholder_commands();
  register_holder_picking();
  register_holder_drawing();
  register_calculator_view();
  register_calculator_panel();
  register_solution_display();
  register_reaction_tree();
  register_fraction_lists();
  register_ravelix_commands();
  register_ravelix_zoo();
  register_ravelix_panel();
}

}  // namespace vortikal
