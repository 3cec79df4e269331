/*
 * Draws the link as a stack of layers, chosen by the bits of `knot_drawing_mode` and taken in the
 * fixed order of `draw_knot`. For tubes and cylinders a `ComponentSettings` first puts the
 * component's own resolution, radius and twist into `par`, where the emitting functions read them,
 * and puts the old values back afterwards. Smooth tubes and cylinder chains then go through a
 * `KeptGeometry` with a fingerprint of what they are made from, so an input that an emitter newly
 * reads must also enter its fingerprint, or an old shape stays on the screen. Layers of other
 * modules are found in a table that `register_draw_layer` fills. Translucent surfaces may be held
 * back while the layers are drawn and come last.
 */
#include "render/draw/draw_knot.h"

#include <algorithm>
#include <map>

#include <GL/gl.h>
#include <malloc.h>

#include "app/shell/display.h"
#include "command/reset.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/time.h"
#include "dynamics/relax/forces.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/materials.h"
#include "render/camera/camera.h"
#include "render/draw/beads.h"
#include "render/draw/draw_function.h"
#include "render/draw/kept_geometry.h"
#include "render/draw/primitives.h"
#include "render/draw/radius_functions.h"
#include "render/draw/shapes.h"
#include "render/draw/surface_modes.h"
#include "render/draw/swept_tube.h"
#include "render/draw/textures.h"
#include "render/draw/tube_geometry.h"
#include "render/effects/shaders.h"

namespace vortikal {

DrawComponentRange draw_component_range;
double tube_radius_factor = 1;
Slot<bool()> draw_coloured_beads, draw_graph_edges;
Slot<std::vector<std::pair<int, int>>()> graph_edges;
Slot<void(int pass, int component)> component_draw_hook;

namespace {

std::map<DrawLayers, void (*)()> layer_drawers;
void (*letter_drawer)(int k) = nullptr;  ///< while components go by their own letters

// Letters count only while `draw_knot_by_letters` runs; at other times such a component is drawn
// by the ordinary layers.
bool has_letters(const ComponentRecord& c) {
  return letter_drawer && !c.draw_letters.empty();
}

bool shown(DrawLayers layers) {
  return knot_drawing_mode & layers;
}

// A layer whose bit is set but for which nobody has registered a drawer is passed over silently.
void draw_other_layer(DrawLayers layer) {
  const auto drawer = layer_drawers.find(layer);
  if (drawer != layer_drawers.end() && shown(layer)) drawer->second();
}

// Covers what tubes and cylinder chains have in common. What only one of them depends on, such as
// the twist or the mitring, is added by the caller.
Fingerprint shape_of(const ComponentRecord& c, double radius) {
  Fingerprint shape;
  shape.add(int(c.closed));
  for (int b = c.first; b <= c.last; ++b) shape.add(link.position[b]);
  shape.add(radius), shape.add(par.bezcpp), shape.add(par.nsegments), shape.add(par.ncurve);
  return shape;
}

// Sends one tube to the hooks: a closed one as corners and a closing step, an open one as cap,
// inner corners, cap. The angle step spreads one full turn over all path points: with `ncurve` 4
// and 50 beads it is 2 pi / 200. It overwrites counters and angles in `par`, which the caller's
// `ComponentSettings` restores.
void emit_smooth_tube(const ComponentRecord& c) {
  if (c.beads() < 2) return;
  par.HVC = 2 * kPi / (par.ncurve * c.beads());
  par.HVB = 0;
  par.par_Npoly = 0;
  tube_quad.rings = par.ncurve * c.beads();
  tube_quad.bead = c.first;
  tube_path_start();
  const auto& at = link.position;
  if (!c.closed) draw_end_cap(TubeEnd::Start, at[c.first], at[c.first + 1]);
  // The end beads of an open tube belong to the caps, so open beads 0 to 9 give the corners 1 to
  // 8, closed ones all ten. An open component of two beads has caps and no corner.
  const int inner = c.closed ? 0 : 1;
  for (int b = c.first + inner; b <= c.last - inner; ++b) {
    tube_quad.bead = b;
    tube_path_round_corner(at[b], at[link.prev[b]], at[link.next[b]]);
  }
  if (c.closed) return smooth_tube_close();
  tube_quad.bead = c.last;
  draw_end_cap(TubeEnd::End, at[c.last], at[c.last - 1]);
}

/// The beads of a long link may lie so near on the screen that nobody sees path points between them.
bool beads_lie_dense(const ComponentRecord& c) {
  // Measures the mean distance of neighbouring beads in pixels; the edge that closes a component
  // is left out. With 6000 beads, a length of 600 and 20 pixels per unit it is about 2, below the
  // limit of 3, so the beads count as dense.
  if (link.bead_count < 5000 || present_surface() == KeptSurface::No) return false;
  double length = 0;
  for (int b = c.first; b < c.last; ++b) length += vec_dist(link.position[b], link.position[b + 1]);
  return length / c.beads() * pixels_per_unit() < 3;
}

KeptGeometry kept_tubes(true), kept_cylinders(false);

// With `whole` the tubes are not cut down to their shown part and get no arrows. Hidden components
// and those outside `draw_component_range` are left out in either case.
void draw_smooth_tubes(bool whole) {
  // The hook may change the link, so the component count is read only after this call, and each
  // record only after the hook has run for its component.
  component_draw_hook(0, -1);
  const int low = std::max(0, draw_component_range.low);
  const int high = std::min(link.component_count - 1, draw_component_range.high);
  for (int k = low; k <= high; ++k) {
    if (!layers_show(link.component[k])) continue;
    component_draw_hook(0, k);
    tube_quad.component = k;
    const ComponentRecord c = whole ? link.component[k] : shown_part(link.component[k]);
    // Must outlive the drawing of the tube, which takes its radius, sides and path points from
    // `par`.
    const ComponentSettings settings(c);
    draw_smooth_tube(k, c);
    if (!whole && shown(kArrowLayer)) draw_component_arrows(k);
  }
  // Components that no longer exist must not hold on to their geometry.
  kept_tubes.trim(link.component_count);
}

/// Rings that follow the curvature of the path. The first corners come twice, so that the tube closes.
void draw_path_tubes() {
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (!layers_show(c)) continue;
    const ComponentSettings settings(c);
    tube_quad.component = k;
    // The open ones take the way of the smooth tubes, with caps and kept geometry; the closed ones
    // below are emitted anew for every picture.
    if (!c.closed) {  // it has no corners beyond its ends
      draw_smooth_tube(k, c);
      continue;
    }
    par.par_Npoly = 0;
    tube_quad.rings = par.ncurve * c.beads();
    use_component_colour(par.scmode, kTubeMaterial, component_colour(k));
    path_tube_begin(par.ncurve * c.beads());
    // Follows `link.next` three steps beyond a full round: ten beads from 0 on give the corners 0
    // to 9 and then 0, 1, 2.
    for (int i = 0, b = c.first; i < c.beads() + 3; ++i, b = link.next[b]) {
      tube_quad.bead = b;
      path_tube_round_corner(link.position[b], link.position[link.prev[b]], link.position[link.next[b]]);
    }
  }
}

/// The pieces of a tube that is mitred at its joints. An open end is cut square.
void emit_segments(const ComponentRecord& c) {
  for (int b = c.first; b <= last_cylinder(c); ++b) {
    const int next = link.next[b];
    // Each piece needs the beads before and after it for its two mitre planes. At an open end the
    // end bead stands in for the missing neighbour: with beads 0 to 4 the first piece gets 0, 0,
    // 1, 2 and the last one 2, 3, 4, 4.
    const int before = !c.closed && b == c.first ? b : link.prev[b],
              after = !c.closed && next == c.last ? next : link.next[next];
    tube_quad.bead = b;
    draw_tube_segment(link.position[before], link.position[b], link.position[next], link.position[after], par.cradius);
  }
}

// Every piece is drawn by its two ends alone, without regard to the direction of its neighbours.
void emit_cylinders(const ComponentRecord& c) {
  for (int b = c.first; b <= last_cylinder(c); ++b) {
    tube_quad.bead = b;
    draw_cylinder(link.position[b], link.position[link.next[b]], par.cradius);
  }
}

void draw_cylinders() {
  for (int k = 0; k < link.component_count; ++k) {
    if (!layers_show(link.component[k])) continue;
    tube_quad.component = k;
    const ComponentRecord c = shown_part(link.component[k]);
    const ComponentSettings settings(c, ComponentSettings::kCylinders);
    use_component_colour(par.ccmode, kCylinderMaterial, cylinder_colour(k));
    // Serves two layers: when the bits of both are set, plain cylinders win over the mitred ones.
    draw_cylinder_chain(k, c, !shown(kCylinderLayer));
  }
  kept_cylinders.trim(link.component_count);
}

void draw_beads() {
  for (int k = 0; k < link.component_count; ++k) {
    if (!layers_show(link.component[k])) continue;
    draw_component_beads(k);
  }
}

/// Beads at the places that the velocities point to.
void draw_velocities() {
  use_material(kBeadMaterial);
  for (int b = 0; b < link.bead_count; ++b) draw_bead(par.par0 * link.velocity[b], par.bradius);
}

void draw_forces() {
  // Has to come before the loop, which reads `link.force`.
  refresh_shown_forces();
  use_material(kArrowMaterial);
  for_each_shown_bead([](int b, int) { draw_arrow(link.position[b], link.force[b], par.fscale); });
}

}  // namespace

// The old parameters are already saved here, since the member initialisers run before this body.
// An own radius of 0 means none. The factor comes after it and leaves `cyl_rad` alone: an own
// radius of 0.3 with factor 2 gives `sradius` and `cradius` 0.6, but `cyl_rad` 0.3.
ComponentSettings::ComponentSettings(const ComponentRecord& c, Shape shape) {
  if (!par.HVA) {  // the edges of a graph belong to no component
    if (shape == kTube) par.nsegments = sides_of_tube(c), par.ncurve = path_points_per_bead(c);
    if (const double own = own_radius(c)) par.cyl_rad = par.sradius = par.cradius = own;
  }
  par.sradius *= tube_radius_factor, par.cradius *= tube_radius_factor;
  if (par.itw) par.twist = c.twist;
  ensure_draw_tables();
}
ComponentSettings::~ComponentSettings() {
  par.nsegments = nsegments_, par.ncurve = ncurve_, par.par_Npoly = quads_;
  par.sradius = sradius_, par.cradius = cradius_, par.cyl_rad = cyl_rad_, par.twist = twist_;
  par.HVB = angle_, par.HVC = angle_step_;
  // The resolution has just changed back, so the tables are looked at again, as they were after
  // the change in the constructor.
  ensure_draw_tables();
}

void for_each_shown_bead(const std::function<void(int bead, int component)>& use) {
  for (int k = 0; k < link.component_count; ++k) {
    if (link.component[k].hidden() && !par.HVA) continue;  // a graph has no components that could be hidden
    for (int b = link.component[k].first; b <= link.component[k].last; ++b) use(b, k);
  }
}
void for_each_shown_cylinder(const std::function<void(int bead, int next, int component)>& use) {
  for_each_edge([&](int bead, int next, int component) {
    // `par.HVA` is tested first, because the component 0 that comes with the edges of a graph is a
    // mere placeholder and must not be looked up.
    if (par.HVA || !link.component[component].hidden()) use(bead, next, component);
  });
}
void for_each_edge(const std::function<void(int bead, int next, int component)>& use) {
  if (par.HVA) {
    for (const auto& [from, to] : graph_edges()) use(from, to, 0);
    return;
  }
  for_each_cylinder([&](int bead, int component) { use(bead, link.next[bead], component); });
}

// In any other mode nothing is set, and the material that was current stays.
void use_component_colour(int mode, MaterialIndex material, const Colour& colour) {
  if (mode == kMaterialColour) use_material(material);
  if (mode == kHueRamp || mode == kOwnColours) use_material(material, colour);
}

// The material and the shader are set first because `surfaces_let_through` asks GL for both.
// Opaque tubes with coloured beads are emitted directly; translucent ones are kept even then,
// since they have to be sorted by depth before they are drawn.
void draw_smooth_tube(int k, const ComponentRecord& c) {
  const Colour colour = component_colour(k);
  use_component_colour(par.scmode, kTubeMaterial, colour);
  glsl_use_for(ShadedObject::Tubes);
  glsl_component_colour(colour);
  const Kept ncurve(par.ncurve);
  // Must precede the fingerprint: the coarse tube then differs from the fine one, and zooming in
  // makes it anew. `Kept` brings the old value back at the end.
  if (beads_lie_dense(c)) par.ncurve = 1;
  Fingerprint tube = shape_of(c, par.sradius);
  for (double x : {par.twist, par.vcA, par.vcphi}) tube.add(x);
  for (int i : {par.vcn, par.match, surface_version()}) tube.add(i);
  const bool coloured_beads = surface_has_colours();
  if (coloured_beads && !surfaces_let_through()) {
    emit_smooth_tube(c);
  } else {
    const Colour own = tube_colour(k);
    if (coloured_beads) {
      tube.add(Vector3{own.red, own.green, own.blue});
      // A bead without a colour of its own enters as -1, -1, -1, so that gaining or losing one
      // changes the fingerprint.
      for (int b = c.first; b <= c.last; ++b) tube.add(surface_colour(b) ? *surface_colour(b) : Vector3{-1, -1, -1});
    }
    // The third argument is the expected number of quads, used to reserve room: 12 sides, 4 path
    // points and 50 beads make 2400.
    kept_tubes.draw(k, tube, par.nsegments * par.ncurve * c.beads(), [&] {
      if (coloured_beads) colour_surface(own);  // up to the first bead that has another
      emit_smooth_tube(c);
    });
  }
  glsl_use_for(ShadedObject::Nothing);
}

void draw_cylinder_chain(int k, const ComponentRecord& c, bool mitred) {
  par.par_Npoly = 0;
  tube_quad.rings = c.beads();
  Fingerprint pieces = shape_of(c, par.cradius);
  // Both kinds are kept in the same place for a component, so a switch between them must change
  // the fingerprint.
  pieces.add(int(mitred));
  kept_cylinders.draw(k, pieces, par.nsegments * c.beads(), [&] { mitred ? emit_segments(c) : emit_cylinders(c); });
}

// Registering a layer again replaces its earlier drawer.
void register_draw_layer(DrawLayers layer, void (*draw)()) {
  layer_drawers[layer] = draw;
}

void draw_whole_tubes() {
  if (par.HVA) return;  // a graph has none
  set_surface_time(user_timer.seconds_at(picture_seconds()));
  const Kept quad_count(par.par_Npoly);
  // Starts the count of quads afresh. Unlike `par_Npoly` it isn't restored, so that it can be read
  // after the drawing.
  par.npoly = 0;
  draw_smooth_tubes(true);
}

// The first drawer that claims the whole link ends the function: coloured beads before all else,
// graph edges once the texture is set up. Otherwise components with letters come first, then one
// kind of tube, then cylinders or the sample shape, and then the remaining layers.
void draw_knot() {
  const Kept quad_count(par.par_Npoly);  // every layer counts in it
  par.npoly = 0;
  if (draw_coloured_beads()) return;
  set_surface_time(user_timer.seconds_at(picture_seconds()));
  ensure_draw_tables();
  // The four-dimensional layer is let through because it may have something to show without any
  // beads.
  if (link.bead_count == 0 && !shown(kFourDLayer)) return;
  const TexturedSurfaces texture;
  if (draw_graph_edges()) return;
  for (int k = 0; k < link.component_count; ++k)
    if (has_letters(link.component[k]) && !link.component[k].hidden()) letter_drawer(k);

  // Of these the first one that is on.
  if (shown(kTubeLayer))
    draw_smooth_tubes(false);
  else if (shown(kTubeMeshLayer))
    draw_other_layer(kTubeMeshLayer);
  else if (shown(kPathTubeLayer))
    draw_path_tubes();
  else
    draw_other_layer(kFourDLayer);

  if (shown(kCylinderLayer | kMitredLayer)) {
    draw_cylinders();
  } else if (shown(kShapeLayer)) {
    use_material(kBeadMaterial);  // not that of whatever was drawn last
    glColor3d(1, 1, 1);           // nor its colour, for the edges
    draw_shape_sample();
  }
  if (shown(kBeadLayer)) texture.draw_without_length(draw_beads);

  if (shown(kShadowLayer)) draw_shadow_component();
  draw_other_layer(kDelaunayLayer);
  if (shown(kPointLayer)) draw_knot_points();
  draw_other_layer(kClusterLayer);
  draw_other_layer(kAnchorLayer);
  if (shown(kLineLayer)) draw_knot_lines();
  for (DrawLayers layer :
       std::initializer_list<DrawLayers>{kBrushLayer, kBrushListLayer, kTessellatedLayer, kFieldLayer, kWavefrontLayer,
                                         kEndLayer, kWorkbenchLayer, kTriadLayer})
    draw_other_layer(layer);
  if (shown(kVelocityLayers)) draw_velocities();
  if (shown(kForceLayer)) draw_forces();
  // Must run before `texture` ends: within a frame of the view, textured surfaces are drawn here,
  // while others go on waiting.
  draw_translucent_surfaces();
  // The early returns above do not get here and leave both flags as they were.
  par.locdirty = par.dirty = 0;
}

// `Kept` takes the drawer out again when this ends, so later pictures don't use it.
void draw_knot_by_letters(void (*draw_component)(int k)) {
  const Kept drawer(letter_drawer, draw_component);
  draw_knot();
}
bool layers_show(const ComponentRecord& c) {
  return !c.hidden() && !has_letters(c);
}

// Projects the origin and the tip of a view axis and takes their distance in the window, scaled by
// `line_width_scale`.
double pixels_per_unit() {
  return vec_dist(view_project(kOrigin), view_project(get_view_axes().u)) * line_width_scale;
}

void ensure_default_draw_style() {
  // Replaces the whole mode, so other layers that were on together with the tubes go off. Without
  // the tube layer nothing changes.
  if (shown(kTubeLayer)) knot_drawing_mode = kCylinderLayer | kBeadLayer;
}

void gl_colour_packed(PackedColour colour) {
  const Colour c = unpack_colour(colour);
  // Without graphics there is no GL context to call into.
  if (program.graphics) glColor4d(c.red, c.green, c.blue, c.alpha);
}

void gl_clear_colour_packed(PackedColour colour) {
  const Colour c = unpack_colour(colour);
  if (program.graphics) glClearColor(float(c.red), float(c.green), float(c.blue), float(c.alpha));
}

void register_draw_knot() {
  add_reset_hook(ResetStep::DrawTables, ensure_draw_tables);
  on_graphics_start([] {
    glEnable(GL_NORMALIZE);  // the view scales surfaces, and their normals with them
    // Software rendering takes memory for every frame; handing it back each time costs more than the drawing.
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    // Each time the heap grows it takes 16 MB more than was asked for, so that it has to grow less
    // often.
    mallopt(M_TOP_PAD, 16 << 20);
  });
}

}  // namespace vortikal
