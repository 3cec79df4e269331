#pragma once

#include <vector>

#include "core/kept_beads.h"
#include "lattice/engine/engine.h"

namespace vortikal {

// The link as the knot of the main engine.

/// The engine has just read the link.
void link_is_engines_knot();
/// The engine's knot becomes the link; false after a message. A link that was this knot before stays the same one: its
/// components, and what belongs to it, keep all but their places.
bool clk_show_engine();
/// The user has added, taken out, opened or closed components since the link was last shown.
bool link_has_other_components();
/// Two components of the engine have become one, and those behind the one that is gone have moved up.
void engine_components_joined(int kept, int gone);
/// The engine's last component has been a part of this one, and looks like it from the next `clk_show_engine` on.
void engine_component_split(int whole);
/// The engine has just got the components of a link behind its own ones, which stay alone when that is undone.
void engine_was_combined(const KeptBead& link_before, std::size_t own_components);
/// After an undo, or when the link was mirrored or reversed, the engine goes on from what the link shows.
void engine_follows_undo();
/// The same before the view shows the lattice, tried once for each form of the knot.
void shown_sites_follow_undo();
/// A knot that is centred in the view wanders through the lattice. Before sites are set or shown this brings it back to
/// where the view has it.
void engine_follows_centring();
/// Another number for each knot that was shown; 0: the link is another one.
int shown_lattice_knot();
/// The link is a knot of the engine without a bead for each edge, whatever `clk equilateral` says by now, and also when
/// the engine has been dropped.
bool shows_corners_only();

/// A component's sites, centred: one for each edge, or only the corners.
std::vector<Vector3> clk_component_to_beads(const CubicLatticeKnot& engine, const LatticeComponent& c,
                                            bool equilateral);
/// The centred site of a bead, wherever the link has been moved; in a link of another origin the nearest one.
IntVector3 site_of_bead(int bead);
/// From centred sites to places in the link as it lies now.
struct LatticeFrame {
  Vector3 origin, x = kAxisX, y = kAxisY, z = kAxisZ;
  Vector3 operator()(const Vector3& site) const { return origin + site.x * x + site.y * y + site.z * z; }
};
LatticeFrame lattice_frame();
/// The centred site that is meant by a place which a user has read off the link.
IntVector3 site_at(const Vector3& place);

void register_shown_knot();

}  // namespace vortikal
