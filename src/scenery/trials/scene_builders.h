#pragma once

namespace vortikal {

// Trials that build small links to look at.

/// Arcs between two random points with random directions there: the lengths go from `length / factor` up to `length *
/// factor`, each `growth` times the one before.
void bezier_test_scene(double length, double factor, double growth);
/// A segment of length 1 from a point of the utility sphere, which an empty link chooses anew, within this angle in
/// degrees.
void fan_segment(double degrees);
/// A segment of length 1 from the top of the utility sphere, within a cone of this opening angle in degrees.
void cone_segment(double degrees);
/// A curve that shows how high the middle of the window lies in space as its depth goes from 0 to 1.
void depth_ramp();

}  // namespace vortikal
