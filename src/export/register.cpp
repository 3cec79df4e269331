#include "app/modules.h"
#include "export/figure_pieces.h"
#include "export/obj.h"
#include "export/postscript_options.h"

namespace vortikal {

void register_export_modules() {
  register_figure_modes();
  register_postscript_commands();
  register_obj_export_commands();
}

}  // namespace vortikal
