#pragma once

namespace vortikal {

/// charge / max(distance2, 0.01)^exponent, with the constants of the present step: times a difference of places it is
/// the repulsion between two beads.
double repulsion_factor(double distance2);
/// Adds to every bead's force the repulsion of all beads but its neighbours, or only of those that are at most `aelmag`
/// away. The sums are taken in the order of the beads, so they don't depend on the processor.
void apply_elecforce();
void apply_aelecforce();

}  // namespace vortikal
