/*
 * Makes each colour channel a sine wave of the hue and lets `cmode` tune the waves. The command
 * changes the phases, frequencies and amplitudes that the file shares and points `hsv_to_rgb_hook`
 * either at `cyclic_hsv_to_rgb` or back at the plain conversion. A reset puts back the hook but
 * not the waves, so a later `cmode 1` without numbers cycles with the old ones.
 */
#include "render/appearance/colour_cycle.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "command/command.h"
#include "command/reset.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"

namespace vortikal {

namespace {

/// One value each for red, green and blue.
using Triple = std::array<double, 3>;
Triple phases{0, 60, 120};  ///< degrees
Triple frequencies{1, 1, 1}, amplitudes{1, 1, 1};

void shuffle_three(Triple& values) {
  // Swaps from the end down; the upper bound is exclusive, so i = 2 draws an index from 0 to 2 and
  // i = 1 one from 0 to 1.
  for (int i = 2; i > 0; --i) std::swap(values[i], values[random_int_range(0, i + 1)]);
}
void fill(Triple& values, double (*draw)()) {
  std::generate(values.begin(), values.end(), draw);
}

void print_cycle() {
  if (hsv_to_rgb_hook == hsv_to_rgb) return output_text("cmode 0\n");
  int option = 1;
  for (const Triple& t : {phases, frequencies, amplitudes})
    output_textf("cmode %d %f %f %f\n", option++, t[0], t[1], t[2]);
}

void set_waves(Triple& values, const char* name, const CommandWords& line) {
  // Numbers that are left out keep their old value: `cmode 1 30` changes the phase of red alone.
  Triple wanted = values;
  if (line.count() <= 4)
    for (int i = 0; i < line.count() - 1; ++i) wanted[i] = line.real(2 + i);
  values = wanted;
  hsv_to_rgb_hook = cyclic_hsv_to_rgb;
  if (par.verbose) output_textf("%s = (%.3f, %.3f, %.3f).\n", name, values[0], values[1], values[2]);
}

void cmode_command(const CommandWords& line) {
  if (line.kind(1) == kWord) return print_cycle();
  switch (line.integer(1)) {
    case 0:
      hsv_to_rgb_hook = hsv_to_rgb;
      break;
    case 1:
      return set_waves(phases, "phases", line);
    case 2:
      return set_waves(frequencies, "frequencies", line);
    case 3:
      return set_waves(amplitudes, "amplitudes", line);
    case -1:
      hsv_to_rgb_hook = cyclic_hsv_to_rgb;
      fill(phases, [] { return random_real_range(0, 360); });
      fill(amplitudes, random_uniform);
      fill(frequencies, [] { return double(random_int_range(2, 6)); });
      break;
    case 102:
      for (Triple* values : {&phases, &amplitudes, &frequencies}) shuffle_three(*values);
      break;
    default:
      report_message("!Unknown option.");
  }
}

}  // namespace

Colour cyclic_hsv_to_rgb(double hue, double saturation, double value) {
  // 7200 is twenty full turns, so with whole frequencies the wave is the same: hue -30 becomes
  // 7170 and gives the colour of 330.
  if (hue < 0) hue += 7200;
  Triple c;
  // With saturation and value 1 and the initial waves, hue 0 gives red 0.5 * sin 0 + 0.5 = 0.5,
  // and green and blue, at 60 and 120 degrees, about 0.93.
  for (int i = 0; i < 3; ++i)
    c[i] =
        clamp01(amplitudes[i] * (saturation / 2 * std::sin(frequencies[i] * (hue + phases[i]) * kDegree) + value / 2));
  if (anaglyph_greys) c.fill((c[0] + c[1] + c[2]) / 3);
  return {c[0], c[1], c[2]};
}

void register_colour_cycle() {
  register_command("cmode", cmode_command);
  add_reset_hook(ResetStep::DrawingMode, [] { hsv_to_rgb_hook = hsv_to_rgb; });
}

}  // namespace vortikal
