#pragma once

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "command/meta.h"
#include "core/link.h"

namespace vortikal {

/// A crossing where a link was cut open, for a tangle to be put in.
struct TangleSite {
  Vector3 place;
  double angle = 0;            ///< of the upper strand plus 45 degrees, in radians
  int type = 0;                ///< sign of the crossing
  std::vector<int> ends = {};  ///< the beads around it, in the order of a tangle holder's
};

/// One component of a `Knot`: a chain of points, with all that a component record of the link holds; `first` and `last`
/// are the beads that it was copied from, if any. Edge i runs from point i to the next one; a closed filament has one
/// edge more, from the last point to the first. What a filament's state forbids is refused with false and changes
/// nothing.
struct Filament : ComponentRecord {
  std::vector<Vector3> points;
  std::vector<int> beads_of_points;  ///< after an edit that takes the points out of the order first to last
  int tag = 0;                       ///< a free label
  double sort_key = 0;               ///< scratch of sorting
  unsigned serial;                   ///< copies share it
  bool coloured = false;             ///< else black means no colour yet

  Filament();  ///< open and empty
  explicit Filament(std::vector<Vector3> chain, bool close_it = false);

  int numVertices() const { return int(points.size()); }
  int numEdges() const { return points.empty() ? 0 : numVertices() - !closed; }
  const Vector3& edgeStart(int i) const { return points[i]; }
  const Vector3& edgeEnd(int i) const { return points[i + 1 == numVertices() ? 0 : i + 1]; }
  double length() const;
  /// The mean of the middles of its edges; a filament without edges has its point, or the origin.
  Vector3 centroid() const;
  /// The root of the summed squares of the distances from each point to the other's; 0 unless both have as many.
  double distanceTo(const Filament& other) const;
  /// The nearest point of its edges lies so far away; 1e19 for an empty filament.
  double distanceFromPoint(const Vector3& p) const;
  /// The name of the component, or "F" and the serial for one without a name.
  std::string label() const;
  /// 0 for a sound filament, 5 when an edge runs from a vertex to itself.
  int sanityCode() const { return closed && numVertices() == 1 ? 5 : 0; }
  /// Tells that code from `verbose` 2 on, for a filament that was rebuilt and has this place in its knot.
  void reportSanity(int position) const;

  /// To an open filament only.
  bool addPoint(const Vector3& point, bool at_end = true);
  bool close();  ///< from 2 edges on
  bool open();   ///< from 3 edges on
  bool toggleClosed() { return closed ? open() : close(); }
  /// Closes a chain whose last point repeats the first, which then goes.
  bool closeCoincidentEnds();
  bool removeEndEdge(bool at_end);
  void reverse();
  /// Makes the last k edges of a closed filament its first ones.
  void rotateEdges(int k);
  void liftEnds(double dz);
  void scale(const Vector3& factors);

  /// Spaces the points evenly along the chain, in n edges or in edges of about this length. A closed filament needs 3;
  /// false with a message for fewer.
  bool resampleTo(int n);
  bool resample(double edge_length);

  // These answer whether anything has changed. Too few edges left are refused with a message.

  /// Removes one edge and joins its neighbours across the gap.
  bool removeEdge(int i);
  /// Removes edges up to this length and joins the others across the gaps.
  bool dropShortEdges(double length);
  /// Makes one edge of each run that stays within this angle, in degrees, of its first edge.
  bool mergeEdges(double degrees);
  /// Gives each edge of a closed filament a new point where, seen along z, the lines of its two neighbours meet.
  bool splitAtCorners();
};

/// By ascending key; those that are equal but for rounding keep their order.
template <class Key>
void sortFilaments(std::vector<Filament>& filaments, Key key) {
  double largest = 0;
  for (Filament& filament : filaments) {
    filament.sort_key = key(filament);
    largest = std::max(largest, std::fabs(filament.sort_key));
  }
  if (largest > 0)
    for (Filament& filament : filaments) filament.sort_key = std::round(1e9 * (filament.sort_key / largest));
  std::vector<Filament*> order(filaments.size());  // quicker to move than the filaments
  std::ranges::transform(filaments, order.begin(), [](Filament& filament) { return &filament; });
  std::ranges::stable_sort(order, {}, &Filament::sort_key);
  std::vector<Filament> sorted;
  sorted.reserve(filaments.size());
  for (Filament* filament : order) sorted.push_back(std::move(*filament));
  filaments.swap(sorted);
}

inline unsigned knots_made = 0;

/// A whole link as a value, apart from the one that the program works on. It costs 24 bytes a bead.
struct Knot {
  unsigned serial = knots_made++;  ///< copies share it
  std::string name, file;          ///< `file` is where it was loaded from
  MetaList meta;
  unsigned own_colours = 0;  ///< its colours were chosen, so these layers show them: bits of `OwnColours`
  std::vector<Filament> filaments;

  int numFilaments() const { return int(filaments.size()); }
  int numVertices() const;
  int numEdges() const;
  double length() const;
  std::vector<double> edgeLengths() const;
  /// The sum over the filaments; 0 after a message unless both have one configuration.
  double distanceTo(const Knot& other) const;
  /// "60c:12o": the edges of each filament, and whether it is closed or open; ends in "..." after nine of them. Equal
  /// texts mean the same configuration.
  std::string describeFilaments() const;

  /// The vertex numbers of the open ends nearest to a site, at most four. They run counter-clockwise in the xy plane,
  /// from where the upper strand comes in.
  std::vector<int> nearestOpenEnds(const TangleSite& site) const;
  /// The same for each site that has four.
  std::vector<std::vector<int>> findTangleEnds(const std::vector<TangleSite>& sites) const;

  /// Appends copies of the other knot's filaments. A name gets " (copy)" behind it where that fits a component's name.
  void appendCopiesOf(const Knot& other);
  /// Unless its colours were chosen for it, each component takes the colour of the place that it gets in the link.
  void leaveColoursToPlaces();
  /// Resamples every filament; false after a message, and then nothing has changed.
  bool resample(double edge_length);
  /// The same to this many vertices in all, shared out by length.
  bool resampleTo(int vertices);
};

/// Moves the points of the result to (1 - p) a + p b. False after a message unless all three have one configuration.
bool knot_interpolate(Knot& result, const Knot& a, const Knot& b, double p);

/// Several lines: the name and the filaments with their vertex numbers.
std::string knot_describe(const Knot& knot);

}  // namespace vortikal
