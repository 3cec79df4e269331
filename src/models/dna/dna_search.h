#pragma once

#include <string>

#include "models/dna/dna_loops.h"

namespace vortikal {

/// What a search for loops draws from. Angles in degrees.
struct DnaSearchSettings {
  int method = 1;         ///< 1: anywhere on the protein, 2: near a great circle
  Limits arc{90, 90};     ///< between t and u, and between v and w
  Limits inside{0, 180};  ///< between the chords t-u and v-w, as the panel shows it
  Limits cosine{-1, 1};   ///< the same as the search uses it
  double closest = 0;     ///< of the other pairs of points
  double closest_cosine = 1;
  double cone = 60, fan = 60;  ///< of exit directions, full width
  double seconds = 1.02;       ///< for searches without a limit of their own
};
extern DnaSearchSettings dna_search;
/// How the exit points and their directions lie, in degrees and in the words of the settings.
struct DnaAngles {
  double arc, inside;
  double cone_at_t, cone_at_v, fan_at_u, fan_at_w;
};
DnaAngles dna_angles();

double arccos_degrees(double cosine);
double angle_degrees(const Vector3& a, const Vector3& b);  ///< between unit vectors
/// A random direction in the cone about an exit point.
Vector3 dna_cone_direction(const Vector3& point);
/// A direction at a point that is perpendicular to another one, turned by an angle drawn from the fan.
Vector3 dna_fan_direction(const Vector3& other, const Vector3& point);

/// Looks for exit points that allow loops of both types. A whole number limits the trials, another one the seconds.
/// With `again` a search that fails starts anew a moment later.
void dna_run_search(const std::string& limit, bool again);
/// Goes on after a failure, unless there is another link by now.
void dna_search_again(const std::string& limit);
/// Measures what the search doesn't need; the link holds the direct loops before and the inverse ones afterwards.
void dna_complete_solution();

// A table of all solutions, as comma-separated values.

void dna_csv_open(const std::string& name, int first_record);
void dna_csv_close();

}  // namespace vortikal
