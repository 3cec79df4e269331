#pragma once

namespace vortikal {

/// The steps of `reset all` in their order. A module fills a step with `add_reset_hook`; within a step the order is
/// that of registration.
enum class ResetStep {
  Borrowers,     ///< what gives back values of its own, which the next steps then replace
  Parameters,    ///< every parameter gets its start value
  DrawingMode,   ///< layers, colour cycle
  Materials,     ///< silhouette, blending, culling, depth test, materials
  DrawTables,    ///< arrows, tube tables, proportions, clear colour
  DrawSwitches,  ///< head mode, per-component resolution and radius, texture, fog
  DisplayFunction,
  ShadeModel,
  Readouts,   ///< labels, frame rate, background picture
  Specials,   ///< utility sphere, special items, lines, 3D options
  Trackball,  ///< trackball, angle unit, flight
  Camera,     ///< left out after `reset keepview`
  Lights,
  Textures,     ///< accumulation buffer, shaders, textures
  Forces,       ///< forces, masses, jitter
  Crossings,    ///< projection, codes
  Collections,  ///< what the user has made: snapshots, movies, texts, scenery and the like; and what he measures
  Constructions,
  Editing,  ///< drag mode, selection
  FourD,
  Sketch,
  Exporters,
  DrawFunction,  ///< the drawing function "normal" or "nothing"
  Tangles,
  Models,  ///< Celtic knots, DNA, wave fronts
  Others,  ///< what belongs to no step
};

void add_reset_hook(ResetStep step, void (*function)());
void reset_all();
/// Whether the reset that runs is the user's own: typed, in a script of his, or behind a button that says so. Any other
/// makes way for a link or a show of the program's own, and keeps what the user has made.
bool reset_is_users();
/// A switch by which the user sees what he has made. The shows of the program's own begin with it off.
void off_in_shows(bool& shown);
/// It is again as he had it.
void end_show();
/// After `reset keepview` every reset leaves the camera alone.
bool reset_keeps_view();

}  // namespace vortikal
