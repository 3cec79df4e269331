#include "app/modules.h"
#include "knotio/duplicate.h"
#include "knotio/internal_files.h"
#include "knotio/osave.h"
#include "knotio/read_knot.h"
#include "knotio/refine.h"
#include "knotio/sections.h"
#include "knotio/undo.h"
#include "knotio/write_knot.h"

namespace vortikal {

void register_knotio_modules() {
  register_link_sections();
  register_load();
  register_save();
  register_osave();
  register_undo();
  register_internal_files();
  register_duplicate();
  register_refine();
}

}  // namespace vortikal
