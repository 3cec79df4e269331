/*
 * Makes figures of a found DNA solution and carries out what the panel buttons ask for. The figure
 * makers refuse to work without dna.solution. They fetch a pair of loops through fetch_loops,
 * which dna_make_pre_post does only when the link shows no usable pair, and then add pieces
 * between the exit points t, u, v and w. Each marks its figure with a further bit in dna.type, so
 * that present_pair can still tell the pair beneath it.
 */
#include "models/dna/dna_figures.h"

#include <optional>

#include "app/shell/timers.h"
#include "command/command.h"
#include "command/lending.h"
#include "command/trust.h"
#include "construct/shaping/joining.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/parameters.h"
#include "dynamics/relax/relax.h"
#include "knotio/objects/snapshots.h"
#include "models/dna/dna_loops.h"
#include "models/dna/dna_panel.h"
#include "models/dna/dna_view.h"
#include "panel/toolkit/panel_window.h"
#include "render/appearance/component_colours.h"
#include "render/draw/component_letters.h"

namespace vortikal {

namespace {

/// The loops in the link, or those that it was made of, came from a file of another solution.
bool link_shows_other_loops() {
  // Three dot products between places and directions stay the same under any rotation, so loops
  // that were only turned compare as equal to those of the solution.
  const auto shape = [](const ExitPoints& p) {  // however they are turned
    return Vector3{vec_dot(p.t.at, p.v.at), vec_dot(p.t.at, p.w.direction), vec_dot(p.u.at, p.v.direction)};
  };
  return dna.type && dna.solution && vec_dist(shape(dna), shape(dna.solution->points)) > 1e-5;
}

/// False after a message.
bool fetch_loops(int type) {
  if (!dna.solution) {
    report_message("!No solution found.");
    return false;
  }
  print_verbose(text_printf("\n\nload \\%s\n", type == kInverseLoops ? "inv" : "dir"));
  // Both are asked before dna_restore_loops, which replaces the link and sets dna.type, so that
  // afterwards the answers would be about the fetched loops.
  const bool others = link_shows_other_loops(), closely = dna_seen_closely();
  relax_stop();  // they are wanted as they were found
  if (!dna_restore_loops(type)) return false;
  if (others)
    output_text("These are the loops of the solution found or read last, not those of the file that was shown.\n");
  dna_zoom_to_loops(closely);
  return true;
}
/// What the link shows or, when another one has come, what was there before.
int present_pair() {
  const int pair = dna.type & kPairMask;
  return pair ? pair : dna.last_pair;
}
void announce_fetch(int type) {
  print_verbose(text_printf("\n\nFetching `%s' knot...\n", type == kInverseLoops ? "inv" : "dir"));
}

void dna_make_holliday_junction() {
  if (!dna.solution) return report_message("!dna_make_holliday_junction(): No solution found.");
  const int type = present_pair();
  if (type != kInverseLoops && type != kDirectLoops) return report_message("!Don't know what to do, panicking...");
  announce_fetch(type);
  if (!fetch_loops(type)) return;
  const LinkSettings of_junction;
  const SilentScope silence;
  dna.type |= kHollidayJunction;
  const double radius = drawn_radius(link.component[0], 0);
  show_own_colours(kOwnOnTubes | kOwnOnCylinders);  // also on layers that aren't on show yet
  par.hincr = 0;                                    // the loops have taken their hues by now
  execute_commandf("mcyl all %f", radius);
  // The first two bridges become components 2 and 3 and are coloured red, the last two become 4
  // and 5 and are green. The order here therefore has to agree with the colour loop and with `mcyl
  // 2 5` below.
  const std::pair<const ExitPoint&, const ExitPoint&> bridges[] = {
      {dna.t, dna.u}, {dna.v, dna.w}, {dna.u, dna.v}, {dna.t, dna.w}};
  {
    // dna_add_component places unit sphere points by utility_sphere, so this is the fitted protein
    // for as long as bridges are added; the user's sphere returns at the end of the block.
    const Kept protein(utility_sphere, dna_protein());
    const ManyChanges together;
    for (const auto& [a, b] : bridges) dna_add_component({a.at, vec_midpoint(a.at, b.at), b.at});
  }
  execute_commandf("mcyl 2 5 %f", radius / 2);
  for (int k = 2; k < link.component_count; ++k) {  // these colours aren't the user's choice
    ComponentRecord& bridge = link.component[k];
    bridge.red = k < 4, bridge.green = k >= 4, bridge.blue = 0;
  }
}

}  // namespace

void dna_make_pre_post(int which) {
  if (!dna.solution) return report_message("!dna_make_pre_post(): No solution found.");
  if (!dna_loop_order()) {
    const int type = present_pair();
    if (type != kInverseLoops && type != kDirectLoops)
      return report_messagef("!Found value of %d. Don't know what to do, panicking...", type);
    announce_fetch(type);
    if (!fetch_loops(type)) return;
  }
  // Asked once, before pieces are added: dna_loop_order needs exactly two components and would
  // find nothing after the first piece.
  const std::optional<int> order = dna_loop_order();
  if (!order) return report_message("!Wrong number of components, try loading `inv' or `dir' knot.");
  if (!dna_protein_holds())
    output_text("The loops have left their exit points. `ldna mass' holds them there while they relax.\n");

  // The pieces start a little below the surface, so that they don't touch the loops.
  const auto inner_end = [](const ExitPoint& p) {
    return ExitPoint{p.at - 1.02 * par.close * p.direction, -p.direction};
  };
  const auto end_at = [&](const ExitPoint& p) { return dna_end_at(p, dna.type, *order); };
  std::vector<std::pair<int, int>> joints;
  // Adds one piece between two exit points and notes which beads to join. With dna.join 2 it is a
  // single straight edge, else an arc of 5 edges, 1.3 times as long as its chord. If no piece came
  // about, the two loop ends are joined directly.
  const auto add_piece = [&](const ExitPoint& from, const ExitPoint& to) {
    const ExitPoint a = inner_end(from), b = inner_end(to);
    std::vector<Vector3> piece{a.at, b.at};
    if (dna.join != 2) piece = dna_bezier_arc(a, b, 5, 1.3 * vec_dist(a.at, b.at));
    const int first = link.bead_count;
    if (!piece.empty()) dna_add_component(std::move(piece));
    if (link.bead_count == first) return joints.push_back({end_at(from), end_at(to)});
    // Either of the two may be the one that goes on.
    ComponentRecord& added = link.component[link.component_count - 1];
    const int last = added.last;
    // The whole record of the loop at `from` is copied to give the piece its settings, so the
    // piece's own bead range has to be put back afterwards.
    added = link.component[component_of_bead(end_at(from))];
    added.first = first, added.last = last;
    joints.push_back({end_at(from), first});
    joints.push_back({end_at(to), link.bead_count - 1});
  };
  {
    const Kept protein(utility_sphere, dna_protein());
    const ManyChanges together;
    // Inverse loops u-w and v-t with the pieces t-u and v-w close into one ring, u-w-v-t. Direct
    // loops u-v and w-t with the pieces t-w and u-v close into two.
    add_piece(dna.t, which == kPreRecombination ? dna.u : dna.w);
    which == kPreRecombination ? add_piece(dna.v, dna.w) : add_piece(dna.u, dna.v);
  }
  dna.type |= which;
  join_pairs_of_ends(joints);
}

void dna_panel_action(int action) {
  static constexpr std::pair<int, void (*)()> kActions[] = {
      {kShowDnaDisplay, [] { set_panel(panel_mask(kConsPanel), kDnaDisplaySubpanel); }},
      {kShowDnaSearch, [] { set_panel(panel_mask(kConsPanel), kDnaSearchSubpanel); }},
      {kSetSpar, [] { read_own_script("dna-spar.vxc"); }},
      {kSetIpar, [] { read_own_script("dna-ipar.vxc"); }},
      {kSetAndSearch, [] { read_own_script("dna-setandsearch.vxc"); }},
      {kSearchLoops, [] { tfunction_schedule("ldna try -1.0", 0.1); }},
      {kMakePre, [] { dna_make_pre_post(kPreRecombination); }},
      {kMakePost, [] { dna_make_pre_post(kPostRecombination); }},
      {kStopSearch, [] { execute_command("tfunc reset"); }},
      {kShowAcn, [] { output_textf("ACN = %f\n", dna_measure_acn().acn); }},
      {kRemakeLoops, dna_remake_loops},
      {kMakeJunction, dna_make_holliday_junction}};
  // The two fetches stand outside the table because they can fail, and then the title is left as
  // it is.
  if (action == kFetchInverse && !fetch_loops(kInverseLoops)) return;
  if (action == kFetchDirect && !fetch_loops(kDirectLoops)) return;
  for (const auto& [known, run] : kActions)
    if (known == action) run();
  ldna_update_title();
}

}  // namespace vortikal
