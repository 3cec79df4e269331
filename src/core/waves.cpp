/*
 * Turns the sine into straight ramps with asin; the square waves take their sign, with 0 giving
 * -1.
 */
#include "core/waves.h"

#include <cmath>

#include "core/numbers.h"

namespace vortikal {

double ssaw_wave(double x) {
  return 2 / kPi * std::asin(std::sin(x));
}
double csaw_wave(double x) {
  return 2 / kPi * std::asin(std::sin(x + kPi / 2));
}
double ssquare_wave(double x) {
  return ssaw_wave(x) > 0 ? 1 : -1;
}
double csquare_wave(double x) {
  return csaw_wave(x) > 0 ? 1 : -1;
}

}  // namespace vortikal
