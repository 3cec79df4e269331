#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "core/hooks.h"
#include "core/link.h"
#include "render/appearance/colour.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/materials.h"

namespace vortikal {

/// Draws the layers of `knot_drawing_mode`. Tubes, cylinders and segments go through the hooks of `pfun`, also without
/// windows; all the rest is drawn on the screen only.
void draw_knot();
/// The same, but each component with draw letters of its own is left to this function: it takes the place of the layers
/// that show tubes, cylinders and beads.
void draw_knot_by_letters(void (*draw_component)(int k));
/// Whether those layers show a component now.
bool layers_show(const ComponentRecord& component);
/// The beads and the cylinders of the components that are shown. In graph mode these are all beads and its edges.
void for_each_shown_bead(const std::function<void(int bead, int component)>& use);
void for_each_shown_cylinder(const std::function<void(int bead, int next, int component)>& use);
/// The same for files that hold hidden components, too.
void for_each_edge(const std::function<void(int bead, int next, int component)>& use);
/// Makes a material current as a `ColourMode` asks: as it is, or with the component's colour in it.
void use_component_colour(int mode, MaterialIndex material, const Colour& colour);
/// While it lives, the component's own resolution, radius and twist take the place of the parameters, where they are
/// on. Then the parameters are as before, also those in which the tubes count.
class ComponentSettings {
 public:
  enum Shape { kTube, kCylinders };  ///< cylinders always have `nsegments` sides
  explicit ComponentSettings(const ComponentRecord& component, Shape shape = kTube);
  ~ComponentSettings();
  ComponentSettings(const ComponentSettings&) = delete;
  ComponentSettings& operator=(const ComponentSettings&) = delete;

 private:
  int nsegments_ = par.nsegments, ncurve_ = par.ncurve, quads_ = par.par_Npoly;
  double sradius_ = par.sradius, cradius_ = par.cradius, cyl_rad_ = par.cyl_rad, twist_ = par.twist;
  double angle_ = par.HVB, angle_step_ = par.HVC;
};
/// Multiplies the radii of all tubes and cylinders, for who draws the link in several sizes.
extern double tube_radius_factor;
/// The smooth tubes alone and whole, whatever else the view shows. For exporters and measures.
void draw_whole_tubes();
/// One component in its own colour, with the radius `sradius`.
void draw_smooth_tube(int k, const ComponentRecord& component);
/// In the colour that is current, with the radius `cradius`.
void draw_cylinder_chain(int k, const ComponentRecord& component, bool mitred = false);
/// Another module draws this layer whenever its bit is set.
void register_draw_layer(DrawLayers layer, void (*draw)());

/// The lowest and the highest component that the tube layer draws.
struct DrawComponentRange {
  int low = 0, high = 1'000'000'000;
};
extern DrawComponentRange draw_component_range;

/// How large a unit of the link is in the view window, at its origin.
double pixels_per_unit();
/// Lattice knots and the like show cylinders and beads in place of smooth tubes.
void ensure_default_draw_style();
void gl_colour_packed(PackedColour colour);
void gl_clear_colour_packed(PackedColour colour);

// Where later modules join.

extern Slot<bool()> draw_coloured_beads;                      ///< draws the whole link and returns true while it is on
extern Slot<bool()> draw_graph_edges;                         ///< the same for graphs
extern Slot<std::vector<std::pair<int, int>>()> graph_edges;  ///< those on show, as pairs of beads
/// Pass 0 are the tubes, with component -1 before the first; pass 1 the orientation arrows. It may change the link.
extern Slot<void(int pass, int component)> component_draw_hook;

void register_draw_knot();

}  // namespace vortikal
