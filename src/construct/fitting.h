#pragma once

namespace vortikal {

/// Centres the link and scales it so that its half-extent along the longest axis is this; false after a message.
bool fit_link_to_size(double half_extent = 1.5);
/// Scales the link about its centroid until the farthest bead lies at this distance. Takes no undo step.
void scale_knot_to_size(double radius);
/// Moves every bead along its own direction to this distance from the origin. Takes no undo step.
void project_beads_to_sphere(double radius);

void register_fitting_command();

}  // namespace vortikal
