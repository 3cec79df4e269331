/*
 * Gathers the registration calls of the measuring commands and the invariants behind one function,
 * so that a caller needs just that one.
 */
#include "app/modules.h"
#include "dynamics/invariants/invariants.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/measures/data_recording.h"
#include "dynamics/measures/energy.h"
#include "dynamics/measures/info.h"
#include "dynamics/measures/knot_codes.h"
#include "dynamics/measures/linking.h"
#include "dynamics/measures/piercing.h"
#include "dynamics/measures/shape_measures.h"

namespace vortikal {

// The commands of `register_geometry_commands` have no direct call here. `register_stats_commands`
// comes from piercing.h, not from a header of its own name.
void register_measure_modules() {
  register_crossing_commands();
  register_knot_code_commands();
  register_linking_commands();
  register_crossing_measure_commands();
  register_shape_commands();
  register_energy_commands();
  register_stats_commands();
  register_data_commands();
  register_info_commands();
  register_name_commands();
  register_invariant_modules();
}

}  // namespace vortikal
