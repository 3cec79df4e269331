#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "core/geometry.h"
#include "core/kept_beads.h"
#include "core/vector.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/relax/integrators.h"

namespace vortikal {

struct Knot;

// Two loops of DNA that a protein holds at four places. The protein is the utility sphere: places and directions are
// those of a unit sphere about the origin, lengths are in its radii.

/// Where DNA leaves the protein.
struct ExitPoint {
  Vector3 at, direction;
  KeptBead bead = -1;  ///< that lies there; -1: unknown
};
struct ExitPoints {
  ExitPoint t{kAxisZ, kAxisZ}, u{kAxisX, kAxisX}, v{-kAxisZ, -kAxisZ}, w{-kAxisX, -kAxisX};
};
/// Two ways to pair the exit points, and what has been made of a pair.
enum DnaLoopType {
  kDirectLoops = 1,   ///< u-v and w-t
  kInverseLoops = 2,  ///< u-w and v-t
  kPairMask = 3,
  kPreRecombination = 4,
  kPostRecombination = 8,
  kHollidayJunction = 16,
  kFigureMask = 28
};
struct DnaLoopResults {
  Entanglement chosen;   ///< by the chosen way to count
  Entanglement between;  ///< of the two loops with each other; only once they are written
  Entanglement total;    ///< over all pairs of cylinders
  Entanglement post;     ///< after recombination; only of direct loops
  std::array<double, 2> length{}, separation{};
};
struct Limits {
  double low, high;
};

/// What belongs to a pair of loops for as long as `undo` can bring it back.
struct DnaSolution {
  ExitPoints points;
  DnaLoopResults inverse, direct;
  std::shared_ptr<const Knot> inverse_loops, direct_loops;
};

/// What goes with the loops in the link, or with a figure made of them. The exit points are turned with their beads.
struct DnaLoops : ExitPoints {
  int type = 0;  ///< 0: none, and the points are those of the last ones
  /// Its loops are in the snapshots `inv` and `dir`. None while the next one is being made.
  std::shared_ptr<const DnaSolution> solution;
};

struct DnaLoopState : DnaLoops {
  int last_pair = 0;  ///< type of the loops that another link has replaced

  std::array<double, 2> length{7.2, 14.4};  ///< wanted
  int edges = 10;                           ///< of the shorter loop
  std::array<int, 2> loop_edges{};          ///< of the loops made last
  Limits inverse_acn{0, 0.1}, direct_acn{0.6, 3};
  int exclude = 1;  ///< crossings of a loop with itself don't count
  int splits = 3;   ///< of each edge, for a first look at the crossing number of loops that were drawn
  int join = 2;     ///< recombined ends are joined by 1 curves, 2 lines
  DnaLoopResults inverse, direct;
  DnaLoopResults& results_of(int loops) { return loops == kInverseLoops ? inverse : direct; }
};
extern DnaLoopState dna;
inline ExitPoint* const kExitPoints[] = {&dna.t, &dna.u, &dna.v, &dna.w};

/// A point of the unit sphere's space in the scene.
Vector3 dna_place(const Vector3& p);
/// Of the link, by the chosen way to count.
Entanglement dna_measure_acn();

/// The points of an arc from a to b with this length, which leaves and arrives along the exit directions; none when it
/// can't be fitted.
std::vector<Vector3> dna_bezier_arc(const ExitPoint& a, const ExitPoint& b, int edges, double length);
/// Adds an open component through these points of the unit sphere's space.
void dna_add_component(std::vector<Vector3> points);

/// The protein as the exit points have it in the link, which may have been moved or scaled since; the utility sphere
/// when their beads are unknown or gone.
UtilitySphere dna_protein();
/// Whether these beads still lie at their exit points. Relaxation moves them unless they are held.
bool dna_protein_holds();
/// How the loops in the link are turned: 1 the first, 2 the second component is reversed, 4 they are swapped. Their old
/// ends may have been cut off. Nothing when the link is no pair of loops.
std::optional<int> dna_loop_order();
/// The bead at which a loop of this type then begins or ends.
int dna_end_at(const ExitPoint& point, int type, int order);
/// Two components that have become loops of this type begin and end at the exit points.
void dna_take_ends(int type, int order = 0);
/// Brings a pair of the solution back; false after a message.
bool dna_restore_loops(int type);
/// The link becomes a pair of loops. With `search` the crossing number has to lie in its limits, and a pair that fails
/// before it is measured leaves the link as it was. False when the loops can't be made, touch each other or run through
/// the protein.
bool make_loop(int type, bool search);
/// Whether the settings allow any loops; false after a message. Saves a search from telling it at every trial.
bool dna_can_search();
/// Files may hold loops without their measurements.
void dna_measure_unless_known();
/// Before and after the snapshots `inv` and `dir` become other loops.
void dna_begin_solution();
void dna_keep_solution();
/// Makes the loops of both types anew, by the present settings.
void dna_remake_loops();

void register_dna_loops();

}  // namespace vortikal
