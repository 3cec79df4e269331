#include "app/modules.h"
#include "export/dxf.h"
#include "export/figure_pieces.h"
#include "export/jvx.h"
#include "export/nurbs.h"
#include "export/obj.h"
#include "export/postscript_options.h"
#include "export/stl.h"
#include "export/surface_writers.h"
#include "export/wavefront.h"

namespace vortikal {

void register_export_modules() {
  register_figure_modes();
  register_postscript_commands();
  register_obj_export_commands();
  register_stl_export();
  register_wavefront_export();
  register_dxf_export();
  register_surface_writers();
  register_jvx_export();
  register_nurbs_commands();
}

}  // namespace vortikal
