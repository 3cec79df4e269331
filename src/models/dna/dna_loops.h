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
  double acn = 0, writhe = 0;                  ///< by the chosen way to count
  double acn_between = 0, writhe_between = 0;  ///< of the two loops with each other; only once they are written
  double acn_total = 0, writhe_total = 0;      ///< over all pairs of cylinders
  double acn_post = 0, writhe_post = 0;        ///< after recombination; only of direct loops
  std::array<double, 2> length{}, separation{};
};
struct Limits {
  double low, high;
};

/// What belongs to a pair of loops for as long as `undo` can bring it back.
struct DnaSolution {
  std::array<ExitPoint, 4> points;  ///< t, u, v, w
  DnaLoopResults inverse, direct;
  std::shared_ptr<const Knot> inverse_loops, direct_loops;
};

struct DnaLoopState {
  ExitPoint t{kAxisZ, kAxisZ}, u{kAxisX, kAxisX}, v{-kAxisZ, -kAxisZ}, w{-kAxisX, -kAxisX};
  int type = 0;                    ///< of the loops in the link, with which it goes; 0: none
  int last_pair = 0;               ///< of the loops that another link has replaced
  std::vector<int> bead_order;     ///< of the beads when the loops were made or read; empty: as they are now
  int order_read = 0;              ///< of the loops in the file that they came from, as `dna_loop_order` tells it
  bool mirrored = false;           ///< since then
  std::array<KeptBead, 4> joined;  ///< where a figure that was made of them has t, u, v and w
  bool solved = false;             ///< the snapshots `inv` and `dir` hold loops of both types
  std::shared_ptr<const DnaSolution> solution;  ///< none while the next one is being made
  std::array<ExitPoint, 4> points() const { return {t, u, v, w}; }
  void set_points(const std::array<ExitPoint, 4>& points) {
    t = points[0], u = points[1], v = points[2], w = points[3];
  }
  /// A knot file may have brought others since.
  void bring_points_back() {
    if (solution) set_points(solution->points);
  }
  /// The loops in the link, or those that it was made of, came from a file of another solution.
  bool shows_other_loops() const;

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

/// A point of the unit sphere's space in the scene.
Vector3 dna_place(const Vector3& p);
/// Of the link, by the chosen way to count.
Entanglement dna_measure_acn();

/// The points of an arc from a to b with this length, which leaves and arrives along the exit directions; none when it
/// can't be fitted.
std::vector<Vector3> dna_bezier_arc(const ExitPoint& a, const ExitPoint& b, int edges, double length);
/// Adds an open component through these points of the unit sphere's space.
void dna_add_component(std::vector<Vector3> points);

struct DnaLoop {
  const ExitPoint &from, &to;
};
/// Where the two loops of a type begin and end.
std::array<DnaLoop, 2> dna_loops_of(int type);
/// Where the protein would have to be, and how it would lie.
struct DnaPose {
  UtilitySphere sphere;
  Frame turn;  ///< a left-handed one for loops that were mirrored
  /// The beads at which each loop begins and ends. Components may have been reversed or swapped.
  std::array<std::array<int, 2>, 2> ends;
  double error;  ///< how badly the directions fit
};
/// For the loops in the link, which may have been moved, scaled or turned since, as may have the utility sphere.
/// Nothing when their ends don't lie like those of this type.
std::optional<DnaPose> dna_pose_of_loops(int type);
/// The same or, for loops whose ends have moved apart, as relaxation does it, about where the protein would be.
std::optional<DnaPose> dna_pose_of_moved_loops(int type);
/// How the loops in the link have been turned since they were made: 1 the first, 2 the second is reversed, 4 they are
/// swapped. Ends that have moved apart don't tell it.
int dna_loop_order();
/// For what the link shows, loops or a figure; nothing while it shows neither.
std::optional<DnaPose> dna_pose_on_show();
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
