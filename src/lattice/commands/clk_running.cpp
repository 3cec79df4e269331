// Batches of moves, and the search for short knots that goes with them.

#include "lattice/commands/clk_running.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "app/shell/timers.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/relax.h"
#include "dynamics/watch/plot.h"
#include "knotio/objects/snapshots.h"
#include "lattice/commands/clk_chances.h"
#include "lattice/commands/clk_options.h"
#include "lattice/commands/clk_reports.h"
#include "lattice/commands/settings.h"
#include "lattice/commands/shown_knot.h"

namespace vortikal {

namespace {

// The bound for the stored step size. A number given to `step' itself isn't held to it.
constexpr int kMostSteps = 1'000'000;
/// Moves between two looks at whether the user wants to stop.
constexpr long kMovesAtOnce = 1 << 16;

/// Calls the function up to n times, until it is false or the user interrupts; the number of calls.
template <class Function>
long repeat(long n, Function function) {
  for (long i = 0; i < n; ++i) {
    // The first look comes after 65535 calls, so a shorter run goes through without one.
    if (i % kMovesAtOnce == kMovesAtOnce - 1) {
      // Events have to be handled here for a request to stop to be noticed. Handling them may also
      // drop the engine, which is why it is tested next and why callers test it again after
      // repeat.
      pump_window_events();
      if (user_interrupt_requested() || !main_engine) return i;
    }
    // The call that returned false is counted too, whereas an interruption returns before the next
    // call is made.
    if (!function()) return i + 1;
  }
  return n;
}

/// Turned arcs would soon carry the knot out of the view. What is frozen and the obstacles have their places.
void bring_back_after_pivots() {
  // The engine is tested here because clk_tstep calls this straight after its moves, when an
  // interruption may have taken the engine away.
  if (main_engine && lattice.method == kPivot && main_engine->recentres && main_engine->frozen_count == 0)
    bring_knot_to_origin(*main_engine);
}

// The moves credited to the engine, and whether the batch ended because the target was reached.
struct Batch {
  long moves = 0;
  bool reached_target = false;
};
/// While the search is on, a batch ends as soon as the knot has the length that is looked for.
Batch make_moves(LatticeStep step, long n) {
  // The reference holds for the whole batch: repeat returns without another call once the engine
  // is gone.
  CubicLatticeKnot& engine = *main_engine;
  if (par.verbose > 1) output_textf("performing %ld move%s\n", n, n == 1 ? "" : "s");
  Batch batch;
  const long done = repeat(n, [&] {
    step(engine);
    // Without a search the result of the step plays no part, and the batch goes on to its full
    // number.
    if (!lattice.search) return true;
    const int length = engine.edges_in_use;
    lattice.shortest = std::min(lattice.shortest, length);
    batch.reached_target = length <= lattice.target;
    // The next target lies two lower, the smallest amount by which these moves shorten a knot. If
    // 24 was wanted and reached, 22 is wanted next.
    if (batch.reached_target) lattice.target = length - 2;
    return !batch.reached_target;
  });
  // A batch that ends at the target is credited with the full n moves, an interrupted one with the
  // moves really made.
  batch.moves = batch.reached_target ? n : done;
  return batch;
}

// Used by the `stop' command, by the end of a search and, through kLatticeRun, when the scene has
// to be given back.
void stop_running() {
  if (program.graphics) set_idle_command("");
  lattice.running = false;
}
void show_shortest() {
  // The run has to end first, or the next idle step would move on from the restored knot.
  stop_running();
  if (snapshot_restore("min")) execute_command("centre;trans to lattice");
}

/// Keeps the link when it is the shortest so far.
bool save_shorter(int smallest, const char* message) {
  // A link with fewer beads than `smallest' isn't accepted, and an equal number is no improvement.
  if (link.bead_count < smallest || link.bead_count >= lattice.best) return false;
  lattice.best = link.bead_count;
  lattice.shortest = std::min(lattice.shortest, main_engine->edges_in_use);
  // The target drops to two below the new best unless it is lower already: a best of 30 turns a
  // target of 40 into 28 and leaves one of 20 alone.
  lattice.target = std::min(lattice.target, lattice.best - 2);
  // This is the snapshot that show_shortest brings back.
  snapshot_store("min");
  // The message is a format and must take three integers in this order: best, shortest, target.
  output_textf(message, lattice.best, lattice.shortest, lattice.target);
  return true;
}
void save_minstick() {
  if (!save_shorter(4,
                    "Found min step candidate with %d steps, saving to |min (minimum possible is %d, target is %d).\n"))
    return;
  // Read before the commands run, since these and the restored snapshot can change the link.
  const int beads = link.bead_count, components = link.component_count;
  // The command for the target needs both a text and a best of no more than new_target beads; it
  // also ends the run. Otherwise the command for an improvement runs. The one for a new minimum
  // follows in both cases, with beads and components added, such as ` 24 1'.
  if (!lattice.found_target.empty() && lattice.best <= lattice.new_target) {
    show_shortest();
    lattice.found_target.run();
  } else {
    lattice.found_improvement.run();
  }
  lattice.new_minimum.run(text_printf(" %d %d", beads, components));
}
// Shares the best value and the snapshot with save_minstick, but asks for at least 6 beads and
// runs none of the user's commands.
void save_minstick_alt() {
  save_shorter(
      6, "Found min stick candidate with %d sticks (alt), saving to |min (minimum possible is %d, target is %d).\n");
}

// Length, entropy, sticks and volume come from the engine; the other measures come from the link
// in view, so the engine's knot must be shown first. With kPlotNothing no case applies and no
// value is added.
void plot_value() {
  switch (lattice.plot) {
    case kPlotLength:
      return plot_add_value(main_engine->edges_in_use);
    case kPlotRog:
      return plot_add_value(first_component_rog());
    case kPlotAcn:
      jitter_if_wanted();
      return plot_add_value(acn_exact());
    case kPlotWrithe:
      jitter_if_wanted();
      return plot_add_value(space_writhe_exact());
    case kPlotEntropy:
      return plot_add_value(bfacf_entropy());
    case kPlotSticks:
      return plot_add_value(bfacf_stos());
    case kPlotVolume:
      return plot_add_value(bfacf_vtos());
  }
}

long moves_wanted(const CommandWords& line) {
  // No number means one move. A number below 1 means the stored step size, which the idle command
  // of a run relies on with its `step 0'. `step 500' makes 500 moves.
  return line.count() == 0 ? 1 : line.integer(1) < 1 ? lattice.step_size : line.integer(1);
}

// Makes one batch, either for the user or as the idle step of a run. The user's command goes
// first, then the moves, then the view, the plot and the search. Commands and events in between
// can end the run or drop the engine, hence the repeated tests.
void clk_step(const CommandWords& line) {
  if (nuthin_loaded()) {
    if (lattice.running) stop_running();  // else the message would come again and again
    return;
  }
  std::optional<SameUndoStep> of_run;
  const bool running = lattice.running;
  // Lives until the function returns, so the whole batch of a run falls under it. A step by hand
  // goes without.
  if (running) of_run.emplace();
  // If the user's command stopped the run, stopped_here is set and no moves are made. When the run
  // is started again, the command is skipped once and the flag cleared; otherwise it could stop at
  // the same knot again and the run would get nowhere.
  if (!running || !std::exchange(lattice.stopped_here, false)) lattice.before_step.run();
  lattice.stopped_here = running && !lattice.running;
  if (lattice.stopped_here) return;
  refill_after_edits();
  // The knot may be a new shortest one before a move is made, so it is saved before the batch
  // changes it.
  if (lattice.search && clk_show_engine()) save_minstick();  // the link may be another one by now
  if (!main_engine) return;                                  // a command of the user's may have dropped it
  if (running && !lattice.running) return;                   // the knot that ended the run stays in view
  prepare_method();
  const Batch batch = make_moves(lattice_step_of(lattice.method), moves_wanted(line));
  if (!main_engine) return;
  main_engine->iterations += batch.moves;
  // Before the knot is shown, so that the view gets it in its new place.
  bring_back_after_pivots();
  // One length for each batch, not for each move.
  record_length(main_engine->edges_in_use);
  if (!clk_show_engine()) return;
  plot_value();
  if (lattice.search) save_minstick();
  // Comes after the save, so that the snapshot brought back can already be the knot of this batch.
  if (batch.reached_target && lattice.stop_at_target) show_shortest();
  centre_if_wanted();
  jitter_if_wanted();
  if (lattice.running && lattice.nap > 0) delay_seconds(lattice.nap);
}

// Makes its moves with perform_move whatever method is set. It runs no pre-step command, plots
// nothing and doesn't add to the iterations.
void clk_astep(const CommandWords& line) {
  if (nuthin_loaded()) return;
  refill_after_edits();
  if (lattice.search && clk_show_engine()) save_minstick_alt();
  make_moves(perform_move, line.count() ? line.integer(1) : 1);
  if (!main_engine) return;
  record_length(main_engine->edges_in_use);
  if (!clk_show_engine()) return;
  if (lattice.search) save_minstick_alt();
  centre_if_wanted();
  jitter_if_wanted();
}

void clk_tstep(const CommandWords& line) {
  if (nuthin_loaded()) return;
  refill_after_edits();
  prepare_method();
  // Chosen before the watch starts, so that the preparation isn't part of the measured time.
  const LatticeStep step = lattice_step_of(lattice.method);
  const Stopwatch watch;
  long made = 0;
  repeat(moves_wanted(line), [&] {
    // Adds up what the step returns, so the total and the rate can be lower than the number of
    // calls.
    made += step(*main_engine);
    return true;
  });
  // Read before the knot is brought back and shown, which would otherwise count as time for moves.
  const double seconds = watch.seconds();
  bring_back_after_pivots();
  output_textf("%ld moves in %s (%.1f moves per second)\n", made, format_duration(seconds).c_str(),
               seconds > 0 ? double(made) / seconds : 0);
  if (clk_show_engine()) centre_if_wanted();
}

/// Whether moves can lead to the length at all.
bool limits_allow(const CubicLatticeKnot& engine, int length) {
  constexpr long kSmallest = 4;
  // Sums over the components. One with 24 edges and limits 10 and 40 can range from 8 to 42; one
  // with 50 edges can start from there and counts 50 as its most. The sums are long so that adding
  // to a very large limit doesn't overflow.
  long least = 0, most = 0;
  for (const LatticeComponent& c : engine.components) {
    // At a limit one more move is still allowed; a component beyond it moves only towards it.
    least += std::min<long>(c.nedges, std::max(kSmallest, c.limits.lower - 2L));
    most += std::max<long>(c.nedges, c.limits.upper + 2L);
  }
  return length >= least && length <= most;
}

void clk_runtolength(const CommandWords& line) {
  constexpr long kMostMoves = 100'000'000;
  if (nuthin_loaded()) return;
  const int length = line.integer(1);
  // The moves change the length by 0 or 2, so an even length stays even; four edges are the
  // smallest closed path on the lattice.
  if (length < 4 || length % 2) return report_messagef("!absurd value of %d for requested length", length);
  if (main_engine->edges_in_use % 2) return report_message("!with this open strand the length stays odd");
  if (!limits_allow(*main_engine, length))
    return report_messagef("!the knot can't get the length %d, see `clk nedges'", length);
  refill_after_edits();
  long moves = 0;
  // Without this test a knot that has the length already would be moved away from it first.
  if (main_engine->edges_in_use != length)
    moves = repeat(kMostMoves, [&] {
      perform_move(*main_engine);
      return main_engine->edges_in_use != length;
    });
  if (!main_engine) return;
  // Reached after an interruption or after the largest number of moves.
  if (main_engine->edges_in_use != length)
    report_messagef("!stopped at length %d after %ld moves", main_engine->edges_in_use, moves);
  if (clk_show_engine()) centre_if_wanted();
  if (par.verbose) output_textf("%ld iterations\n", moves);
}

// True means that the caller has to return; the message has been given by then.
bool without_graphics() {
  if (!program.graphics) report_message("!option only available in graphics mode");
  return !program.graphics;
}
void set_step_size(int size) {
  if (size < 1 || size > kMostSteps) return report_messagef("!absurd value of %d for step size", size);
  lattice.step_size = size;
}
// Makes no moves itself. The idle command calls clk_step again and again, and its 0 selects the
// stored step size. A refused size is reported, and the run starts with the old one.
void clk_run(const CommandWords& line) {
  if (without_graphics()) return;
  if (nuthin_loaded()) {
    lattice.running = false;
    return;
  }
  if (line.count()) set_step_size(line.integer(1));
  relax_stop();
  if (borrow_scene(kLatticeRun)) undo_checkpoint();
  set_idle_command("bfacf step 0", [] { end_borrowing(kLatticeRun); });
  // Set after the scene and the idle command have changed hands, since giving back an earlier run
  // goes through stop_running, which clears this flag.
  lattice.running = true;
  bfacf_blurt_method_info();
}
void clk_stop(const CommandWords&) {
  if (!without_graphics()) stop_running();
}
void clk_setstep(const CommandWords& line) {
  if (line.count()) set_step_size(line.integer(1));
  output_textf("step size set to %d\n", lattice.step_size);
}
// `nap now' waits once; a number sets the pause that clk_step makes after each batch of a run.
// Zero or less means no pause.
void clk_nap(const CommandWords& line) {
  if (line.word(1) == "now")
    delay_seconds(lattice.nap);
  else if (line.count())
    lattice.nap = line.real(1);
}
void clk_prestep(const CommandWords& line) {
  // A command of several words has to arrive as a single word. With another number of words the
  // setting is just printed.
  if (line.count() == 1) lattice.before_step = line.word(1);
  lattice.before_step.empty() ? output_text("pre-step command not set\n")
                              : output_textf("pre-step command set to `%s'\n", lattice.before_step.text().c_str());
}

void clk_search(const CommandWords& line) {
  lattice.search = line.integer(1) != 0;
  // Both values go back to their defaults. A small best left from another knot would keep
  // save_shorter from accepting this one.
  if (lattice.search) lattice.best = lattice.shortest = LatticeSettings().best;  // the knot may be another one by now
  if (par.verbose) output_textf("Searching for minimal step candidate is turned %s.\n", lattice.search ? "on" : "off");
  // `search 1' without a command leaves the one set earlier in place.
  if (!lattice.search || line.count() != 2) return;
  lattice.new_minimum = line.word(2);
  output_textf("will execute command `%s' when new minimum found\n", line.word(2).c_str());
}

// Both commands are replaced, so leaving one out clears it.
void clk_set_found_commands(const std::string& target, const std::string& improvement) {
  lattice.found_target = target;
  lattice.found_improvement = improvement;
  if (!target.empty()) output_textf("found target command set to `%s'\n", target.c_str());
  if (!improvement.empty()) output_textf("found improvement command set to `%s'\n", improvement.c_str());
}
// `min' takes the shortest length met so far, `savem2' two below the best saved link, and other
// words are read as a number. `stop' and `run' leave the target alone and return before it is
// printed.
void clk_target(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "min"))
    lattice.target = lattice.shortest;
  else if (match_abbrev(word, "savem2"))
    lattice.target = lattice.best - 2;
  else if (match_abbrev(word, "stop"))
    return void(set_bool_switch(lattice.stop_at_target, line, 2, "stop when target is reached"));
  else if (match_abbrev(word, "run"))
    return clk_set_found_commands(line.word(2), line.word(3));
  else
    lattice.target = line.integer(1);
  if (par.verbose) output_textf("target set to %d\n", lattice.target);
}
void clk_ntarget(const CommandWords& line) {
  // Compared with the beads of the best link in save_minstick, whereas the target is compared with
  // the edges in the engine.
  lattice.new_target = line.integer(1);
  output_textf("targetNew set to %d\n", lattice.new_target);
}

void bfacf_save_stick(const CommandWords& line) {
  const int sticks = main_engine ? bfacf_number_sticks(*main_engine) : 0;
  // The limit itself still qualifies: with a limit of 12, a knot of 12 sticks is taken and one of
  // 13 is passed over.
  if (sticks > line.integer(1)) return;
  execute_command("bfacf news");
  if (sticks)
    output_textf("at %s, found stick candidate with %d sticks (%d steps)\n", format_duration(elapsed_seconds()).c_str(),
                 sticks, main_engine->edges_in_use);
}

void clk_plot(const CommandWords& line) {
  constexpr OptionWord<LatticePlot> kWords[] = {{"length", kPlotLength},   {"swrithe", kPlotWrithe},
                                                {"acn", kPlotAcn},         {"rog", kPlotRog},
                                                {"nothing", kPlotNothing}, {"entropy", kPlotEntropy}};
  if (!program.graphics) return;
  if (line.count()) {
    const LatticePlot* found = find_option(kWords, line.word(1), match_abbrev_nocase);
    if (!found)
      return report_messagef(
          "!unknown option `%s', choose from:  nothing  length  rog  swrithe  acn  entropy\n"
          "     or use the radio button on the control panel",
          line.word(1).c_str());
    lattice.plot = *found;
  }
  // Also reached without a word, when the present choice is put into force again and printed.
  bfacf_set_plot();
}

constexpr OptionWord<> kOptions[] = {
    {"prestep", clk_prestep},
    {"step", clk_step},
    {"tstep", clk_tstep},
    {"astep", clk_astep},
    {"runtolength", clk_runtolength},
    {"run", clk_run},
    {"stop", clk_stop},
    {"setstep", clk_setstep},
    {"nap", clk_nap},
    {"search", clk_search},
    {"target", clk_target},
    {"ntarget", clk_ntarget},
    {"stick", bfacf_save_stick},
    {"plot", clk_plot},
};

}  // namespace

ClkOptions clk_run_options() {
  return kOptions;
}

// The run ends when a new link comes or when the link is relaxed, and stop_running clears it up.
const Borrower kLatticeRun{.give_back = stop_running, .ends_at = kNewLink | kLinkRelaxes};

void bfacf_set_plot() {
  // Remembers what was plotted last; 0 stands for no call yet, so the setting below is made once.
  static int plotted = 0;
  if (plotted == 0) execute_command("plot numvalues 0");
  // The exchange returns the earlier choice. The chart is cleared when the choice has changed, so
  // that values of two measures don't share one curve.
  if (std::exchange(plotted, lattice.plot) != lattice.plot) plot_clear();
  constexpr const char* kNames[] = {
      "nothing",      "length",  "radius of gyration",  "ACN",
      "space writhe", "entropy", "stick to step ratio", "volume to step ratio"};  // in the order of LatticePlot
  // The choices are single bits, and the position of the bit is the index: a value of 8 gives 3,
  // the ACN.
  output_textf("currently plotting %s\n", kNames[bit_index(unsigned(lattice.plot))]);
  execute_command(lattice.plot == kPlotNothing ? "plot off" : "plot on;txt on");
}

}  // namespace vortikal
