#pragma once

namespace vortikal {

/// The waves that can stand for sine and cosine. All have the period 2 pi and the range -1 to 1.
double ssaw_wave(double x);  ///< triangles, in phase with the sine
double csaw_wave(double x);
double ssquare_wave(double x);
double csquare_wave(double x);

}  // namespace vortikal
