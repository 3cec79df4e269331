#pragma once

#include <memory>

#include "command/trust.h"
#include "lattice/engine/engine.h"
#include "lattice/engine/moves.h"
#include "render/appearance/colour.h"

namespace vortikal {

/// The sites that `clk` shows.
enum LatticeShow { kShowOccupied = 2, kShowEmpty = 4 };
enum LatticePlot {
  kPlotNothing = 1,
  kPlotLength = 2,
  kPlotRog = 4,
  kPlotAcn = 8,
  kPlotWrithe = 16,
  kPlotEntropy = 32,
  kPlotSticks = 64,
  kPlotVolume = 128
};

/// What `clk init` puts back.
struct LatticeSettings {
  int show = kShowOccupied;
  int method = kBfacf;
  bool equilateral = true;  ///< the link gets a bead for each edge, else for each corner
  double jitter = 0.001;    ///< of the link after every conversion
  bool auto_centre = false;
  bool edited = false;  ///< the sites of the knot may have been cleared
  int step_size = 1000;
  double nap = -0.1;  ///< seconds between batches
  int running = 0;
  bool stopped_here = false;  ///< `before_step` has ended the run at this knot, from which the next run goes on
  int plot = kPlotNothing;

  double z = 0.20815;  ///< fugacity
  double plus2 = 0, zero = 0, minus2 = 0;
  int energy_filtering = 0;

  bool search = false, stop_at_target = false;
  int best = 2'000'000'000;      ///< steps of the shortest knot that was saved
  int shortest = 2'000'000'000;  ///< edges that a knot had in the middle of a batch
  int target = 0, new_target = 0;
  StoredLine found_target, found_improvement, new_minimum, before_step;

  int wall = 16008;  ///< place of the moving wall
  StoredLine wall_action;
  IntVector3 fill_offset;
  Colour occupied_colour{1.0, 0.8, 0.6}, empty_colour{0.6, 0.8, 1.0};
};
extern LatticeSettings lattice;
/// Above it the length has no mean.
inline constexpr double kCriticalFugacity = 0.2134;
extern double lattice_q;

/// The engine that all commands work on; empty until something is loaded.
extern std::unique_ptr<CubicLatticeKnot> main_engine;

/// Without an engine: true after a message.
bool lattice_is_empty();
/// The same, also when the method can't handle the engine.
bool nuthin_loaded();
/// Drops an engine that a move has found inconsistent, after a message.
void abandon_engine(const std::string& text);
/// Marks the knot's own sites again when an edit may have cleared them.
void refill_after_edits();
void refill_knot_sites();

/// The link becomes the engine's knot, with all that `clk load` does; false after a message.
bool load_engine_from_link();
/// A knot of these letters becomes the link and the engine's knot; false after a message.
bool bfacf_load_news(std::string_view news);

}  // namespace vortikal
