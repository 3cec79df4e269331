#include "app/modules.h"
#include "tangle/calculator_panel.h"
#include "tangle/calculator_view.h"
#include "tangle/commands.h"
#include "tangle/holder_command.h"
#include "tangle/holder_drawing.h"
#include "tangle/holder_picking.h"
#include "tangle/holders.h"
#include "tangle/templates.h"

namespace vortikal {

void register_tangle_modules() {
  register_tangle_holders();
  register_tangle_templates();
  register_tangle_commands();
  register_tholder_commands();
  register_holder_picking();
  register_holder_drawing();
  register_calculator_view();
  register_calculator_panel();
}

}  // namespace vortikal
