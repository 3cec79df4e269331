/*
 * Installs the celtic, worm, base pair, DNA, `ldna` and `entangling` modules by calling their
 * registration functions one after another, so that a caller needs this one function and a new
 * module of this kind needs one more line here.
 */
#include "app/modules.h"
#include "models/base_pairs.h"
#include "models/celtic_command.h"
#include "models/celtic_panel.h"
#include "models/celtic_section.h"
#include "models/celtic_view.h"
#include "models/dna_files.h"
#include "models/dna_loops.h"
#include "models/dna_panel.h"
#include "models/dna_view.h"
#include "models/entangling.h"
#include "models/ldna_command.h"
#include "models/worms.h"

namespace vortikal {

void register_models_modules() {
  register_celtic_section();
  register_celtic_command();
  register_celtic_view();
  register_celtic_panel();
  register_worms();
  register_base_pairs();
  register_dna_loops();
  register_dna_files();
  register_dna_view();
  register_dna_panel();
  register_ldna_commands();
  register_entangling_commands();
}

}  // namespace vortikal
