/*
 * Turns the newest tangles of the stack into the link, one component for each strand. Strands may
 * run through several tangles, so the beads of all of them are marked before the first walk, and
 * no tangle is removed until every strand is copied out. A walk clears the marks of the beads it
 * passes, which keeps a strand from being taken twice. The holder numbers travel with the points,
 * so that the placed tangles can be found again in the link.
 */
#include "tangle/calculator/to_link.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "construct/shaping/bead_edits.h"
#include "construct/shaping/construction.h"
#include "construct/shaping/strands.h"
#include "construct/shaping/transform.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "render/view/link_zoom.h"
#include "tangle/calculator/calculator.h"
#include "tangle/calculator/tangle.h"
#include "tangle/calculator/templates.h"
#include "tangle/holders/placed_tangles.h"

namespace vortikal {

namespace {

struct Strand {
  std::vector<Vector3> points;
  std::vector<int> holders;  ///< of the points, as in `Bead`
  bool closed = false;
};

/// Walks from the start of a bead's strand to its end and clears the marks.
Strand take_strand(Bead* bead) {
  Strand strand;
  Bead* const start = tangle_start_of_strand(bead);
  const Bead* previous = nullptr;
  // The walk ends in two ways: null after the last bead leaves the strand open, and coming back to
  // `start` makes it closed. The test for `start` runs after the step, or the first bead would end
  // the walk at once.
  for (Bead* at = start; at && !strand.closed; strand.closed = at == start) {
    strand.points.push_back(at->position);
    // A number without a radius counts as no holder: with three radii, 3 stays and 4 becomes 0.
    strand.holders.push_back(at->holder <= std::ssize(placed_tangle_radii) ? at->holder : 0);
    at->mark = false;
    previous = std::exchange(at, next_bead_in_knot(at, previous));
  }
  return strand;
}

std::vector<Strand> take_strands(int count) {
  const auto end = std::next(tangle_stack.begin(), count);
  for (auto tangle = tangle_stack.begin(); tangle != end; ++tangle)
    for (Bead& bead : tangle->beads) bead.mark = true;
  std::vector<Strand> strands;
  for (auto tangle = tangle_stack.begin(); tangle != end; ++tangle)
    for (Bead& bead : tangle->beads)
      if (bead.mark) strands.push_back(take_strand(&bead));
  for (int i = 0; i < count; ++i) remove_first_tangle();
  return strands;
}

}  // namespace

bool tangles_fit_link(int count) {
  if (tangle_stack.empty()) return report_failure("!no tangles on tangle stack\n");
  if (std::ssize(tangle_stack) < count) return report_failure("!too few tangles to perform operation");
  long beads = 0;
  // `count` is used up as the loop's counter; the size test above keeps the iterator inside the
  // list.
  for (auto tangle = tangle_stack.begin(); count-- > 0; ++tangle) beads += std::ssize(tangle->beads);
  if (beads <= kMostBeads) return true;
  return report_failure(text_printf("!too many beads (%ld) in tangle", beads));
}

void copy_tangles_to_arena(int count, bool from_template) {
  if (!tangles_fit_link(count)) return;
  // Takes the tangles off the stack, so the test of their number and size has to come first.
  const std::vector<Strand> strands = take_strands(count);
  long beads = 0;
  for (const Strand& strand : strands) beads += std::ssize(strand.points);
  if (!start_construction(beads, std::ssize(strands), true)) return;

  const ManyChanges one_refresh;
  std::vector<int> holders;
  for (const Strand& strand : strands) {
    // The points go behind the beads that the link has already, so each strand must be added as a
    // component before the next one is copied.
    std::copy(strand.points.begin(), strand.points.end(), link.position.begin() + link.bead_count);
    holders.insert(holders.end(), strand.holders.begin(), strand.holders.end());
    add_component(int(strand.points.size()), strand.closed);
  }
  // `holders` has one entry for each bead in the order of the link. It is used before long
  // cylinders are split, while the two still match.
  place_tangles(holders, placed_tangle_radii);
  if (!from_template) centre_link();
  if (par.tgas && par.tgvas > 0)
    split_long_cylinders(par.tgvas);
  else if (par.tgas)
    report_message("!long cylinders stay whole while `tgvas' isn't above 0");
  if (par.tgfuzz > 0) tell_passed_strands([] { jitter_link(par.tgfuzz); });
  if (!interactive_tc) return;
  output_text("copied to Arena: " + count_noun(link.component_count, "component") + ", " +
              count_noun(link.bead_count, "bead") + "\n");
  zoom_out_to_link();  // polyhedra and long tangles are larger than the page's picture of the link, and the view
}

}  // namespace vortikal
