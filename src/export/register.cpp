/*
 * Enters the export modules into the program: one function calls the registration function of each
 * in turn, and what a module offers, such as a command or a draw layer, is known only once its
 * call has run. A further module needs both its header and its call here.
 */
#include "app/modules.h"
#include "export/animate.h"
#include "export/delaunay_layer.h"
#include "export/dxf.h"
#include "export/figure_pieces.h"
#include "export/jvx.h"
#include "export/knot_path.h"
#include "export/mrc.h"
#include "export/nurbs.h"
#include "export/obj.h"
#include "export/postscript_options.h"
#include "export/povray.h"
#include "export/qmap.h"
#include "export/stl.h"
#include "export/surface_writers.h"
#include "export/tiled_images.h"
#include "export/voxels.h"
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
  register_povray_export();
  register_knot_path_export();
  register_voxel_commands();
  register_mrc_commands();
  register_animate_command();
  register_qmap_commands();
  register_tiled_images();
  register_delaunay_commands();
}

}  // namespace vortikal
