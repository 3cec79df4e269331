#pragma once

#include <map>
#include <vector>

#include "export/figures/postscript_prolog.h"

namespace vortikal {

// Crossings of strokes. Where strands pass close to each other, the surfaces of their strokes, which are wider than the
// strands, cut each other. So the strands themselves tell which one is painted later, at the crossing and around it.

struct StrokeCrossing {
  int upper, lower;                 ///< by number
  Vector3 at;                       ///< on the page
  double reach;                     ///< how far around it the strokes overlap, in their widths
  double upper_place, lower_place;  ///< on the curves, from 0 to 1
  double height;                    ///< of the upper one
};

/// Rough: quick, and enough for most links. Exact: also where strands nearly touch or hook into each other.
enum class StrokeSearch { Rough, Exact };

std::vector<StrokeCrossing> find_crossings(const std::vector<psoutFragment>& fragments, StrokeSearch search);
/// An exact search that leaves out by how much the strokes reach beyond the curves of the strands.
std::vector<StrokeCrossing> find_crossings_of_strands(const std::vector<psoutFragment>& strokes);
/// Leaves out kinks, where a strand crosses itself with no crossing in between: either way they show the same knot.
std::vector<StrokeCrossing> without_kinks(const std::vector<StrokeCrossing>& crossings,
                                          const std::vector<psoutFragment>& strokes);
/// Turns the crossings of pieces of strokes like those of the strands nearby.
void turn_like(std::vector<StrokeCrossing>& crossings, const std::vector<psoutFragment>& pieces,
               const std::vector<StrokeCrossing>& strands);

/// The pieces into which each stroke has been cut, by number.
std::vector<std::vector<int>> pieces_of_strokes(const std::vector<psoutFragment>& fragments);
/// The pieces of a strand near a crossing, with their distances from it. The strand is that of one of its pieces.
std::map<int, double> pieces_near(const std::vector<psoutFragment>& fragments,
                                  const std::vector<std::vector<int>>& pieces_of, int piece, const Vector3& at,
                                  double reach);
/// At how many crossings the painted figure shows the lower strand, or the white beside it. The crossings are those of
/// whole strokes.
int count_wrong(const std::vector<psoutFragment>& painted, const std::vector<StrokeCrossing>& crossings);

}  // namespace vortikal
