/*
 * Calls the registration function of each knotio module in a fixed order, which is how their
 * commands, hooks and file sections become known to the program. Nothing is found automatically: a
 * new module needs its header included above and its own call in the list below, or it stays
 * unregistered here.
 */
#include "app/modules.h"
#include "knotio/anim_file.h"
#include "knotio/catalogue.h"
#include "knotio/catalogue_repair.h"
#include "knotio/duplicate.h"
#include "knotio/history.h"
#include "knotio/internal_files.h"
#include "knotio/movie.h"
#include "knotio/news_command.h"
#include "knotio/osave.h"
#include "knotio/read_knot.h"
#include "knotio/refine.h"
#include "knotio/sections.h"
#include "knotio/sequence.h"
#include "knotio/undo.h"
#include "knotio/workbench.h"
#include "knotio/write_knot.h"
#include "knotio/zoo.h"
#include "knotio/zoo_grid.h"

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
  register_history();
  register_catalogue_commands();
  register_catalogue_repair();
  register_sequence_command();
  register_zoo_commands();
  register_zoo_grid();
  register_movie_commands();
  register_anim_command();
  register_workbench();
  register_news_command();
}

}  // namespace vortikal
