#include "app/modules.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/measures/data_recording.h"
#include "dynamics/measures/knot_codes.h"
#include "dynamics/measures/linking.h"

namespace vortikal {

void register_measure_modules() {
  register_crossing_commands();
  register_knot_code_commands();
  register_linking_commands();
  register_data_commands();
}

}  // namespace vortikal
