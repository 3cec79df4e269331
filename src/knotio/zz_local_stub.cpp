/*
 * Supplies weak fallback definitions of variables and functions, so that a program links without
 * the modules that define them; a strong definition of the same name wins at link time.
 */
#include "dynamics/measures/energy.h"
#include "dynamics/measures/info.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/measures/data_recording.h"
#include "dynamics/relax/masses.h"
#include "render/view/camera.h"
#include "render/appearance/gl_options.h"
#include "render/draw/draw_function.h"
#define WEAK __attribute__((weak))
namespace vortikal {
WEAK MassSwitches mass_switches;
WEAK ViewState view;
WEAK DrawLayers knot_drawing_mode = 1;
// Stays at 1 whatever the link looks like.
WEAK double link_energy() { return 1; }
WEAK bool read_vect_file(std::string_view) { return false; }
WEAK bool vect_supplied_colours() { return false; }
WEAK void set_knot_number_label(int, int, int, int) {}
WEAK void compute_twists(double) {}
WEAK Box knot_bbox() { return {}; }
WEAK bool data_recording() { return false; }
WEAK void data_record_string(char, std::string_view) {}
}
