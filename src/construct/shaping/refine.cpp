/*
 * Changes the number and spacing of beads by one command. A number splits the cylinders of the
 * link directly, while the other words work on a knot copied from the scene. After resampling or
 * thinning, keep_needed_corners puts back the old corners that keep strands apart, and only then
 * is the knot loaded. Splitting at corners takes its own way: it loads first, then tests and
 * warns.
 */
#include "construct/shaping/refine.h"

#include <algorithm>
#include <vector>

#include "command/command.h"
#include "construct/shaping/strands.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/objects/scene.h"

namespace vortikal {

namespace {

void report_sanity(const Knot& knot) {
  for (int i = 0; i < knot.numFilaments(); ++i) knot.filaments[i].reportSanity(i);
}

/// Every cylinder becomes n.
void subdivideEdges(int n) {
  if (n < 2) return report_message("!refine needs at least 2 parts for each cylinder");
  std::vector<int> new_beads(link.bead_count, 0);
  // Three parts need two new beads, hence n - 1. Beads at which no cylinder starts keep 0.
  for_each_cylinder([&](int bead, int) { new_beads[bead] = std::min(n, kMostBeads) - 1; });
  split_cylinders(new_beads);
  if (par.verbose >= 2) report_sanity(knot_from_scene());
}

/// Changes every filament; true when one has changed.
template <class Change>
bool change_filaments(Knot& knot, Change change) {
  bool changed = false;
  // The operator |= doesn't stop at the first success, so every filament is changed.
  for (Filament& filament : knot.filaments) changed |= change(filament);
  if (changed) report_sanity(knot);
  return changed;
}

/// Out of a plane the new corners may lie beyond other strands.
void split_at_corners(Knot& knot) {
  std::vector<int> new_corners;
  int points = 0;
  for (Filament& filament : knot.filaments) {
    const std::vector<Vector3> old = filament.points;
    filament.splitAtCorners();
    std::size_t kept = 0;
    for (const Vector3& p : filament.points) {
      // Old points are recognised by meeting them in their order. If A B becomes A X B, then X
      // differs from the awaited B and its number 1 is noted. Numbers run on over all filaments,
      // as Strands counts them.
      const bool is_old = kept < old.size() && p == old[kept];
      is_old ? void(++kept) : new_corners.push_back(points);
      ++points;
    }
  }
  if (new_corners.empty() || !edited_knot_to_scene(knot)) return;
  // This is only a test on the points held by Strands; the loaded link keeps its new corners.
  // Those that can't be taken out again have another strand in the way.
  Strands(knot.filaments).remove_all(new_corners);
  if (!new_corners.empty()) report_passed_strands();
}

void refine_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (line.numeric(1)) return subdivideEdges(line.integer(1));
  const Knot before = knot_from_scene();
  Knot knot = before;
  bool good = false;
  if (match_abbrev(word, "equilateral"))
    good = knot.resampleTo(knot.numVertices());
  else if (match_abbrev(word, "nbeads") && line.numeric(2))
    good = knot.resampleTo(line.integer(2));
  else if (match_abbrev(word, "length") && line.real(2) > 0)
    good = knot.resample(line.real(2));
  else if (match_abbrev(word, "drop") && line.numeric(2))
    good = change_filaments(knot, [&](Filament& filament) { return filament.dropShortEdges(line.real(2)); });
  else if (match_abbrev(word, "merge") && line.numeric(2))
    good = change_filaments(knot, [&](Filament& filament) { return filament.mergeEdges(line.real(2)); });
  else if (match_abbrev(word, "corners"))
    return split_at_corners(knot);
  else
    return report_message("!usage: refine N, equilateral, nbeads N, length L, drop LENGTH, merge ANGLE or corners");
  if (!good) return;
  // The comparison pairs filaments by their index, so the changes above must keep their number and
  // order.
  report_needed_beads(keep_needed_corners(before, knot), "kept");
  edited_knot_to_scene(knot);
}

}  // namespace

void register_refine() {
  register_command("refine", refine_command, kHarmless);
}

}  // namespace vortikal
