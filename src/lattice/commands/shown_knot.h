#pragma once

#include <vector>

#include "lattice/engine/engine.h"

namespace vortikal {

// The link as the knot of the main engine.

/// The engine's knot becomes the link; false after a message. A link that was this knot before stays the same one: its
/// components, and what belongs to it, keep all but their places.
bool clk_show_engine();
/// What follows: centring and jitter as they are set.
void centre_if_wanted();
void jitter_if_wanted();
/// The engine has just been given the link as it lies.
void link_became_engines_knot();
/// Where the link was the engine's knot and has been changed or undone since, the engine gets the knot that it is now.
/// False when the user has just added, taken out, opened or closed components.
bool engine_follows_link(bool tells = true);
/// Since `engine_follows_link`.
bool link_is_engines_knot();
/// True after a message when the link was that knot, but has left the lattice.
bool places_mean_nothing();

/// A component's sites, centred: one for each edge, or only the corners.
std::vector<Vector3> clk_component_to_beads(const CubicLatticeKnot& engine, const LatticeComponent& c,
                                            bool equilateral);
/// Where the centred site 0 lies in the view.
Vector3 lattice_origin();
/// The centred site that is meant by a place which a user has read off the link.
IntVector3 site_at(const Vector3& place);

void register_shown_knot();

}  // namespace vortikal
