#include "tangle/calculator/to_link.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "construct/shaping/bead_edits.h"
#include "construct/shaping/construction.h"
#include "construct/shaping/transform.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/shape_measures.h"
#include "tangle/calculator/calculator.h"
#include "tangle/calculator/tangle.h"
#include "tangle/calculator/templates.h"

namespace vortikal {

namespace {

struct Strand {
  std::vector<Vector3> points;
  bool closed = false;
};

/// Walks from the start of a bead's strand to its end and clears the marks.
Strand take_strand(Bead* bead, std::vector<PlacedTangleHolder>& holders) {
  Strand strand;
  Bead* const start = tangle_start_of_strand(bead);
  const Bead* previous = nullptr;
  for (Bead* at = start; at && !strand.closed; strand.closed = at == start) {
    strand.points.push_back(at->position);
    at->mark = false;
    if (at->holder > 0 && at->holder <= std::ssize(holders)) {
      PlacedTangleHolder& holder = holders[at->holder - 1];
      ++holder.beads;
      holder.centre += at->position;
    }
    previous = std::exchange(at, next_bead_in_knot(at, previous));
  }
  return strand;
}

/// Counts and adds up the beads in each holder too.
std::vector<Strand> take_strands(int count, std::vector<PlacedTangleHolder>& holders) {
  for (PlacedTangleHolder& holder : holders) holder.beads = 0, holder.centre = kOrigin;
  const auto end = std::next(tangle_stack.begin(), count);
  for (auto tangle = tangle_stack.begin(); tangle != end; ++tangle)
    for (Bead& bead : tangle->beads) bead.mark = true;
  std::vector<Strand> strands;
  for (auto tangle = tangle_stack.begin(); tangle != end; ++tangle)
    for (Bead& bead : tangle->beads)
      if (bead.mark) strands.push_back(take_strand(&bead, holders));
  for (int i = 0; i < count; ++i) remove_first_tangle();
  return strands;
}

}  // namespace

bool tangles_fit_link(int count) {
  if (tangle_stack.empty()) return report_failure("!no tangles on tangle stack\n");
  if (std::ssize(tangle_stack) < count) return report_failure("!too few tangles to perform operation");
  long beads = 0;
  for (auto tangle = tangle_stack.begin(); count-- > 0; ++tangle) beads += std::ssize(tangle->beads);
  if (beads <= kMostBeads) return true;
  return report_failure(text_printf("!too many beads (%ld) in tangle", beads));
}

void copy_tangles_to_arena(int count, bool from_template) {
  if (!tangles_fit_link(count)) return;
  std::vector<PlacedTangleHolder> holders = placed_tangle_holders;
  const std::vector<Strand> strands = take_strands(count, holders);
  long beads = 0;
  for (const Strand& strand : strands) beads += std::ssize(strand.points);
  if (!start_construction(beads, std::ssize(strands), true)) return;

  const ManyChanges one_refresh;
  for (const Strand& strand : strands) {
    std::copy(strand.points.begin(), strand.points.end(), link.position.begin() + link.bead_count);
    add_component(int(strand.points.size()), strand.closed);
  }
  const Vector3 corner = knot_bbox().high;
  if (!from_template) centre_link();
  const Vector3 shift = knot_bbox().high - corner;
  std::erase_if(holders, [](const PlacedTangleHolder& holder) { return holder.beads == 0; });
  for (PlacedTangleHolder& holder : holders) holder.centre = holder.centre / holder.beads + shift;
  tangleHolderForDisplay = std::move(holders);
  if (par.tgas) split_long_cylinders(par.tgvas);
  if (par.tgfuzz > 0) jitter_link(par.tgfuzz);
  if (interactive_tc)
    output_text("copied to Arena: " + count_noun(link.component_count, "component") + ", " +
                count_noun(link.bead_count, "bead") + "\n");
}

}  // namespace vortikal
