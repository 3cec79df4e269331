#include "dynamics/relax/relax.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <limits>
#include <thread>
#include <utility>

#include "app/shell/display.h"
#include "app/shell/modes.h"
#include "app/shell/timers.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/conditions.h"
#include "command/harmless.h"
#include "command/reset.h"
#include "core/borrowing.h"
#include "core/kept_beads.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/integrators.h"
#include "knotio/objects/snapshots.h"

namespace vortikal {

RelaxState relax_state;
Slot<void(int)> graph_forces_step_hook;
Slot<void()> idle_run_ended;
Slot<void(int)> set_drag_mode_hook;

namespace {

constexpr int kForever = 2000000000;
constexpr double kLimitMessagePause = 10.6464;  // seconds

HookList<RelaxStep> step_hooks;
bool in_command = false;  // steps are made inside a command, which draws them itself

struct {
  int steps = 0;  ///< one after the other in which most moves were refused
  bool told = false;
} standstill;
bool told_of_folds = false;  // for the present link

struct {
  double frame_period = 0, last = 0;  ///< seconds between the frames of a paced run; time of the last one
} pace;

struct {
  double timeout = 4, init_time = 0;
  std::vector<Vector3> places;  ///< drawing may overwrite link.scratch
  KeptBead link;                ///< of which these are the places
} rmsgo;

void draw_view_now() {
  const CurrentWindow view(windows[kViewWindow].id);
  display_view();
}
void show_step() {
  if (!program.graphics || (par.dstep >= 1 && par.iteration % par.dstep != 0)) return;
  const bool unseen = interaction_mode() == kCeltic;  // behind the drawing board
  if (par.fredisplay || (in_command && !unseen))
    draw_view_now();
  else
    redisplay_view();
  if (par.dstep >= 1) step_hooks.run_step(RelaxStep::Sound);
}

struct CylinderLengths {
  double shortest = HUGE_VAL, mean = 0, longest = 0;
};
CylinderLengths cylinder_lengths() {
  CylinderLengths lengths;
  int count = 0;
  for_each_cylinder([&](int i, int) {
    const double length = vec_dist(link.position[i], link.position[link.next[i]]);
    lengths.shortest = std::min(lengths.shortest, length), lengths.longest = std::max(lengths.longest, length);
    lengths.mean += (length - lengths.mean) / ++count;
  });
  return lengths;
}
/// The length for which springs and repulsion balance on a long strand.
double length_at_rest() {
  constexpr int kFarthest = 10;
  derive_force_constants();
  double push = 0;  // of all pairs with one cylinder between them, for a length of 1
  for (int apart = 2; apart <= kFarthest; ++apart) push += force_constants.charge_k * std::pow(apart, 1 - par.power);
  return std::pow(push / force_constants.spring_k, 1 / (par.power + 3));
}

void tell_of_standstill() {
  if (standstill.steps == 0 || std::exchange(standstill.told, true)) return;
  const CylinderLengths lengths = cylinder_lengths();
  if (negligible(lengths.shortest, lengths.longest))
    return report_message(
        "!most beads can't move: some lie on their neighbours\n"
        "    `refine drop 0' takes these out, `refine equilateral' spreads them along the strand.");
  if (lengths.mean > 2 * length_at_rest())
    return report_message(
        "!most beads can't move: long cylinders lie against each other\n"
        "    More beads (`refine 3') let them bend.");
  report_message(
      "!most beads can't move: strands are as near as `close' allows\n"
      "    A larger link (`fitto avlength 1'), fewer beads (`refine nbeads') or a smaller `close' gives them room.");
}
/// Beads that stand much closer than at rest are pushed apart along the strand, which has no room for them but in
/// folds.
void tell_of_folds() {
  constexpr double kShortRange = 2;  // below this power the whole link decides how long its cylinders get
  if (!par.mechforce || !par.elecforce || par.power < kShortRange || told_of_folds) return;
  const double mean = cylinder_lengths().mean, rest = length_at_rest();
  if (!(mean > 0 && mean < 0.45 * rest && std::isfinite(rest))) return;
  constexpr int kFewestBeads = 30;  // with less, a knot might lose its shape
  if (mean * link.bead_count < kFewestBeads * rest)
    return report_message("the link is very small for its forces: `fitto 7' first keeps it smooth");
  told_of_folds = true;
  report_messagef(
      "the strands will grow %.1f times as long, and fold\n    `refine length %.1f' first gives a smooth link.",
      rest / mean, rest);
}
/// A link that begins too dense may soon have room.
void look_for_standstill() {
  constexpr int kPatience = 50;
  standstill.steps = 2 * relax_state.rejected_moves > link.bead_count ? standstill.steps + 1 : 0;
  if (standstill.steps >= kPatience) tell_of_standstill();
}

/// Another page's mode stays.
void leave_relaxing_mode() {
  if (interaction_mode() == kRelaxing || interaction_mode() == kPacedRelaxing) set_interaction_mode(kViewing);
}
/// The last steps may not have been drawn.
void end_idle_run() {
  leave_relaxing_mode();
  relax_state.running = false;
  if (program.graphics && par.dstep >= 22) draw_view_now();
  redisplay_window(kPanelWindow);
}

bool graph_mode_refuses(const char* message) {
  if (par.HVA) report_message(message);
  return par.HVA;
}

/// Makes steps as long as the function wants more. Windows answer meanwhile, and the user can interrupt.
template <class Wanted>
void run_steps(Wanted wanted) {
  tell_borrower(kLinkRelaxes);
  struct Scope {
    const bool idle_run = std::exchange(relax_state.running, true);  // goes on behind this one, unless both are ended
    Scope() { in_command = true; }
    ~Scope() {
      in_command = false;
      relax_state.running &= idle_run && !user_interrupt_requested();
    }
  } scope;
  if (draw_panel_when_idle()) redisplay_window(kPanelWindow);
  while (relax_state.running && wanted()) {
    if (!run_guarded("go", relax_step, Tells::Failures)) break;
    pump_window_events();
    if (user_interrupt_requested()) break;
  }
  tell_of_standstill();
}

void relax_idle() {
  if (relax_state.step_budget-- < 1 || !relax_state.running) return end_idle_run();
  relax_step();
}
void relax_idle_throttled() {
  // Short naps, so that the window answers while the next frame isn't due.
  const double early = pace.last + pace.frame_period - elapsed_seconds();
  if (relax_state.running && early > 0) {
    std::this_thread::sleep_for(std::chrono::duration<double>(std::min(early, 0.01)));
    if (early > 0.01) return;
  }
  pace.last = elapsed_seconds();
  relax_idle();
}

/// True, mostly after a message, when the link has too many beads to be relaxed with windows.
bool relax_bead_limit_exceeded() {
  static double next_message = 0;
  if (!program.graphics || link.bead_count <= relax_state.bead_limit) return false;
  relax_state.running = false;
  if (elapsed_seconds() < next_message) return true;
  output_textf("\n *** Number of beads (%d) exceeds the limit allowed for relaxation (%d)", link.bead_count,
               relax_state.bead_limit);
  output_textf("\n     To increase the limit, enter the command `go beadlimit %d'\n", link.bead_count + 1);
  relax_state.step_budget = -1;
  end_idle_run();
  next_message = elapsed_seconds() + kLimitMessagePause;
  return true;
}

void relax_run_timed(int steps, double seconds) {
  if (graph_mode_refuses("Not implemented yet.")) return;
  steps = std::max(steps, 1);
  if (par.verbose) output_textf("Relaxing for %d iterations or %.1f seconds, whichever is less\n", steps, seconds);
  const Stopwatch watch;
  run_steps([&, done = 0]() mutable { return done == 0 || watch.seconds() <= seconds ? done++ < steps : false; });
}

/// Steps in the idle time of the view window; 0 stops a run. Without windows the same as `relax_run`.
void relax_start(int steps) {
  if (!program.graphics) return relax_run(steps);
  if (steps >= 1 && graph_mode_refuses("Not implemented yet.")) return;
  relax_state.running = steps >= 1;
  relax_resume_idle(steps);
}
void relax_start_throttled(int steps) {
  if (!program.graphics) return relax_run(steps);
  if (graph_mode_refuses("Not implemented yet.")) return;
  relax_state.step_budget = std::max(steps, 1);
  set_interaction_mode(kPacedRelaxing);
}

// Commands

/// `go` and `ago`, which runs all steps at once.
void go_or_ago(const CommandWords& line, bool at_once) {
  standstill = {};
  const std::string& word = line.word(1);
  int steps;
  if (word.empty()) {
    steps = !at_once && program.graphics ? kForever : 0;
  } else if (match_abbrev_nocase(word, "until")) {
    if (!line.numeric(2)) return report_message("!usage: go until STEPS SECONDS");
    const double seconds = line.real(3);
    undo_checkpoint();
    tell_of_folds();
    return relax_run_timed(line.integer(2), seconds);
  } else if (match_abbrev_nocase(word, "infinity") || match_abbrev_nocase(word, "forever")) {
    steps = kForever;
  } else if (match_abbrev(word, "beadlimit")) {
    if (line.count() > 1) relax_state.bead_limit = line.integer(2);
    if (par.verbose >= 2) output_textf("relaxation bead limit set to %d\n", relax_state.bead_limit);
    return;
  } else if (match_abbrev(word, "setlimit")) {
    if (line.real(2) > 0) pace.frame_period = 1 / line.real(2);
    return;
  } else {
    steps = line.integer(1);
    if (steps < 1 && !at_once && !program.graphics) return;  // without windows nothing goes on that it could stop
  }
  if (relax_bead_limit_exceeded()) return;
  // Stopping is no step of its own: `undo` then goes back to before the run.
  if (steps >= 1 || at_once || !program.graphics || line.count() > 2) {
    undo_checkpoint();
    tell_of_folds();
  }
  if (line.count() <= 2) return at_once ? relax_run(steps) : relax_start(steps);
  if (!match_abbrev(line.word(2), "limit") || !(line.real(3) > 0)) return;
  pace = {1 / line.real(3), -1022};
  if (par.Debug) std::printf("trying to limit fps to %f seconds between frames\n", pace.frame_period);
  relax_start_throttled(steps);
}
void go_handler(const CommandWords& line) {
  go_or_ago(line, false);
}
void ago_handler(const CommandWords& line) {
  go_or_ago(line, true);
}

double distance_from_places(const std::vector<Vector3>& places) {
  double sum = 0;
  for (int i = 0; i < link.bead_count; ++i) sum += vec_dist2(link.position[i], places[i]);
  return std::sqrt(sum);
}

/// Relaxes until the beads have moved by so much since `rmsgo init`.
void rmsgo_handler(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word == "timeout") {
    if (line.count() == 2) rmsgo.timeout = line.real(2);
    return output_textf("rmsgo timeout set to %.2f seconds\n", rmsgo.timeout);
  }
  if (word == "verbose") return;  // it always tells the steps
  if (link.bead_count < 3) return report_message("!too few beads!");
  if (word == "init") {
    rmsgo.init_time = elapsed_seconds();
    rmsgo.places.assign(link.position.begin(), link.position.begin() + link.bead_count);
    rmsgo.link = KeptBead();
    std::copy(rmsgo.places.begin(), rmsgo.places.end(), link.scratch.begin());
    return;
  }
  if (std::ssize(rmsgo.places) != link.bead_count || !rmsgo.link.of_present_link())
    return report_message("!no places to start from, use `rmsgo init' first");
  const double distance = line.real(1);
  undo_checkpoint();
  int steps = 0;
  bool timed_out = false;
  const auto same_beads = [] { return std::ssize(rmsgo.places) == link.bead_count; };
  run_steps([&] {
    timed_out = steps > 0 && elapsed_seconds() - rmsgo.init_time > rmsgo.timeout;
    return !timed_out && same_beads() && distance_from_places(rmsgo.places) < distance && ++steps;
  });
  if (user_interrupt_requested()) return report_message("!rmsgo operation interrupted by user");
  const std::string count = count_noun(steps, "step");
  if (!same_beads()) return report_messagef("!rmsgo stopped after %s: the number of beads has changed", count.c_str());
  if (timed_out) return report_messagef("timed out after %s\n", count.c_str());
  output_textf("%s\n", count.c_str());
}

}  // namespace

void on_relax_step(RelaxStep step, void (*function)()) {
  step_hooks.add(step, function);
}

void count_iteration() {
  if (par.iteration < std::numeric_limits<int>::max()) ++par.iteration;
}

void relax_step() {
  if (!relax_state.running || !program.running) return;
  const SameUndoStep of_run;
  derive_force_constants();
  if (par.HVA) return graph_forces_step_hook(1);
  step_hooks.run_step(RelaxStep::Fly);
  step_hooks.run_step(RelaxStep::Constraint);
  relax_state.rejected_moves = 0;
  knot_moved();
  step_hooks.run_step(RelaxStep::Begin);

  std::fill_n(link.force.begin(), link.bead_count, kOrigin);
  apply_force_terms([] { step_hooks.run_step(RelaxStep::Plugin); });
  step_hooks.run_step(RelaxStep::Rotors);
  move_clusters();
  set_drag_mode_hook(par.drag != 0);
  if (par.drag) apply_mouse_spring();
  step_hooks.run_step(RelaxStep::SceneryDynamics);
  if (force_type == kVelocityDynamics && par.velforce) apply_velforce();

  choose_integrator();
  move_beads();
  look_for_standstill();
  apply_wall();
  apply_scenery_obstacles();
  step_hooks.run_step(RelaxStep::End);
  if (par.stusplit > 0 && par.iteration % par.stusplit == 0) split_stuck_cylinders();
  if (par.fixcofm) step_hooks.run_step(RelaxStep::Centre);

  show_step();
  count_iteration();
  if (par.iteration >= par.ittarget) relax_state.running = false;
  step_hooks.run_step(RelaxStep::Exhibit);
  step_hooks.run_step(RelaxStep::Map);
}

void relax_run(int steps) {
  if (graph_mode_refuses("not implemented yet")) return;
  run_steps([left = std::max(steps, 1)]() mutable { return left-- > 0; });
}
void relax_stop() {
  relax_state.step_budget = 0;
  leave_relaxing_mode();
}
void relax_resume_idle(int steps) {
  if (relax_state.running && relax_bead_limit_exceeded()) return;
  if (!relax_state.running) return relax_stop();
  relax_state.step_budget = steps;
  undo_checkpoint();
  tell_of_folds();
  set_interaction_mode(kRelaxing);
}

double rms_displacement() {
  return distance_from_places(link.scratch);
}

void register_relax_commands() {
  register_command("go", go_handler);
  register_command("ago", ago_handler, only_numbers);
  register_command("rmsgo", rmsgo_handler);
  register_condition("relaxing", [] { return double(relax_state.running); });
  knot_changed_hooks.add(KnotChangedStep::Rejections, [] {
    relax_state.rejected_moves = 0;
    standstill = {};
    told_of_folds = false;
  });
  add_reset_hook(ResetStep::Borrowers, relax_stop);
  // Leaving the mode ends the run, whoever leaves it.
  InteractionModeRecord mode;
  mode.view_mouse = true;
  mode.enter = [] {
    tell_borrower(kLinkRelaxes);
    relax_state.running = true;
  };
  mode.leave = [] {
    relax_state.running = false;
    set_drag_mode_hook(0);
    idle_run_ended();
  };
  mode.idle = relax_idle;
  register_interaction_mode(kRelaxing, mode);
  mode.idle = relax_idle_throttled;
  register_interaction_mode(kPacedRelaxing, mode);
}

}  // namespace vortikal
