/*
 * Shows motion in the view frame by frame, either by running one parameter from a start to a stop
 * value or by blending the view between two stored key frames. The command first tries its option
 * words, and a line that matches none is taken as a parameter animation. Key frames, the tween's
 * frame time and command, and the time limit stay in one shared state between commands, so frames
 * must be stored before a tween can use them. Both kinds of motion turn progress into a fraction
 * from 0 to 1 and stop when the user interrupts.
 */
#include "export/images/animate.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <optional>
#include <string>

#include "app/shell/display.h"
#include "command/command.h"
#include "command/options.h"
#include "command/parameters.h"
#include "command/trust.h"
#include "core/geometry.h"
#include "core/kept.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "render/camera/camera.h"
#include "render/camera/rotate.h"

namespace vortikal {

namespace {

/// What a key frame keeps beside the way the view is turned.
constexpr double ParameterValues::*kKept[] = {
    &ParameterValues::trx,     &ParameterValues::try_,    &ParameterValues::trz,    &ParameterValues::vscale,
    &ParameterValues::cyl_rad, &ParameterValues::cradius, &ParameterValues::sradius};
struct KeyFrame {
  Frame axes;
  // In the order of kKept; storing and blending both go by that index.
  std::array<double, std::size(kKept)> kept;
};

struct AnimationState {
  double longest = 60;    ///< seconds that a parameter animation may take
  double frame_time = 0;  ///< seconds between the frames of a tween; 0: it follows the clock
  StoredLine command;     ///< runs after each frame of a tween
  bool in_command = false;
  bool key_frames_used = false;
  std::array<std::optional<KeyFrame>, 108> key_frames;
};
AnimationState state;

constexpr char kTooLong[] = "!Maximum time for animation exceeded (use `anim Tmax <<max time>>' to increase).";

// A parameter runs from one value to another.

struct ParameterRun {
  const ParameterRecord* parameter;
  std::string name;
  double start, stop;
  bool logarithmic;

  // With a logarithmic run equal steps multiply by equal factors: from 1 to 100, f = 0.5 gives 10,
  // where a linear run gives 50.5. From 1 on it gives stop itself, free of rounding.
  double value(double f) const {
    if (f >= 1) return stop;
    return logarithmic ? start * std::exp(f * std::log(stop / start)) : start + (stop - start) * f;
  }
  void show(int step, double f) const {
    const double now = value(f);
    if (par.verbose >= 3) output_textf("Step #%d (%.2f):  %s = %f\n", step, f, name.c_str(), now);
    // Parameters that aren't real get the nearest whole number: 0 to 10 in 4 steps shows 0, 3, 7,
    // 10.
    param_set(*parameter, parameter->kind == ParameterKind::Real ? now : round_to_int(now));
    display_view();
  }
};

// Needs at least 2 steps, which the caller ensures, since the fraction divides by steps - 1. Five
// steps give 0, 0.25, 0.5, 0.75 and 1. How long they take isn't known beforehand, so the limit is
// checked before each step, and the parameter keeps the last value shown.
void run_steps(const ParameterRun& run, int steps) {
  const double deadline = elapsed_seconds() + state.longest;
  for (int s = 1; s <= steps && !user_interrupt_requested(); ++s) {
    if (elapsed_seconds() > deadline) return report_message(kTooLong);
    run.show(s, double(s - 1) / (steps - 1));
  }
}

// The fraction follows the clock, so slow drawing makes fewer and larger steps, not a longer run.
void run_seconds(const ParameterRun& run, double seconds) {
  const Stopwatch clock;
  int step = 0;
  for (double now = clock.seconds(); now <= seconds && !user_interrupt_requested(); now = clock.seconds())
    run.show(++step, now / seconds);
}

void animate_parameter(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.count() < 4) return report_message("!Too few parameters.");
  const std::string& mode = line.word(5);
  const bool logarithmic = match_abbrev(mode, "log");
  if (line.count() >= 5 && !logarithmic && !match_abbrev(mode, "linear"))
    return report_message("!Unknown option, choose from: log linear");
  const ParameterRun run{find_parameter(line.word(1), true), line.word(1), line.real(2), line.real(3), logarithmic};
  if (!run.parameter) return report_messagef("!unknown parameter `%s'", line.word(1).c_str());

  if (!param_may_be_bound(*run.parameter)) return;
  // The kind of the fourth word decides: an integer counts steps, anything else is read as
  // seconds.
  const bool by_steps = line.kind(4) == kInteger;
  if (by_steps && line.integer(4) <= 1) return report_message("!Number of steps should be greater than 1.");
  if (!by_steps && !(line.real(4) > 0)) return report_message("!Number of seconds should be positive.");
  if (!by_steps && line.real(4) > state.longest) return report_message(kTooLong);
  // The ratio stop / start must be positive for its logarithm. The product also rules out a zero
  // at either end; two negative ends are fine.
  if (logarithmic && !(run.start * run.stop > 0)) return report_message("start and stop should be same sign for log.");

  if (par.verbose >= 3) {
    output_textf("Animating %s %s from %.3g to %.3g in ", run.name.c_str(),
                 logarithmic ? "logarithmically" : "linearly", run.start, run.stop);
    by_steps ? output_textf("%d steps.\n", line.integer(4)) : output_textf("%.3f seconds.\n", line.real(4));
  }
  by_steps ? run_steps(run, line.integer(4)) : run_seconds(run, line.real(4));
}

// The view moves from one key frame to another.

bool is_key_frame_number(int n) {
  if (n >= 0 && n < std::ssize(state.key_frames)) return true;
  return report_failure("!value outside permitted range");
}

// Storing under a number already in use replaces that key frame. The flag lets a tween tell that
// nothing was stored at all from one missing number.
void store_key_frame(const CommandWords& line) {
  const int n = line.integer(2);
  if (!is_key_frame_number(n)) return;
  if (!state.key_frames_used) output_textf("space for up to %d key frames allocated\n", int(state.key_frames.size()));
  state.key_frames_used = true;
  const Matrix4& m = view.rotation_matrix;
  // The first two rows of the rotation; their cross product gives the third axis.
  const Vector3 u{m[0], m[4], m[8]}, v{m[1], m[5], m[9]};
  KeyFrame& frame = state.key_frames[n].emplace(KeyFrame{{u, v, vec_cross(u, v)}, {}});
  std::ranges::transform(kKept, frame.kept.begin(), [](auto parameter) { return par.*parameter; });
}

/// Gives the rotation angle between the two in radians.
double show_between(const KeyFrame& a, const KeyFrame& b, double f) {
  Frame axes;
  const double angle = frame_blend(axes, a.axes, b.axes, f);
  set_view_axes(axes.u, axes.v);
  // At f = 1 std::lerp gives exactly the values of b, so a finished tween ends on what was stored.
  for (std::size_t i = 0; i < std::size(kKept); ++i) par.*kKept[i] = std::lerp(a.kept[i], b.kept[i], f);
  par.dirty = 1;
  display_view();
  if (!state.command.empty() && !state.in_command) {  // what it moves itself doesn't run it again
    const Kept meanwhile(state.in_command, true);
    state.command.run();
  }
  return angle;
}

void tween(const CommandWords& line) {
  if (!state.key_frames_used) return report_message("!no key frames set");
  // Both numbers are checked before either key frame is read, so a bad second one leaves the view
  // unmoved.
  for (int argument : {2, 3}) {
    const int n = line.integer(argument);
    if (!is_key_frame_number(n)) return;
    if (!state.key_frames[n]) return report_messagef("!key frame #%d not set", n);
  }
  // Copies: the command of a frame may store others.
  const KeyFrame from = *state.key_frames[line.integer(2)], to = *state.key_frames[line.integer(3)];
  // Keeps t / duration from being 0 / 0. Such a tween shows the start and then, by the clock,
  // jumps to the end.
  const double duration = line.real(4) == 0 ? 1e-6 : line.real(4);
  const double step = state.frame_time;
  const Stopwatch clock;
  double t = 0, angle = 0;
  // By number, so that rounding doesn't lose the last frame.
  for (int frame = 1; t <= duration * (1 + 1e-9) && !user_interrupt_requested(); ++frame) {
    angle = show_between(from, to, std::fmin(1, t / duration));
    // A fixed frame time ignores the clock: duration 2 with 0.5 gives fractions 0, 0.25, 0.5, 0.75
    // and 1, however long drawing takes. The tolerance in the loop matters for 0.3 with 0.1, where
    // 3 * 0.1 comes out slightly above 0.3.
    if (step > 0)
      t = frame * step;
    else if (t < duration)  // the view arrives, however long a frame takes
      t = std::fmin(clock.seconds(), duration);
    else
      break;
  }
  if (par.verbose >= 2) output_textf("angle of rotation is %f degrees\n", angle / kDegree);
}

void set_frame_time(const CommandWords& line) {
  const double step = line.real(2);
  if (!(step > 0)) return report_message("!bad value for tincr");
  state.frame_time = step;
  if (par.verbose) output_textf("tincr set to %.3f seconds\n", step);
}

// Without a second word it just tells which command is set.
void set_frame_command(const CommandWords& line) {
  if (line.count() >= 2) state.command = line.word(2);
  if (state.command.empty()) return output_text("no animation command set\n");
  output_textf("will execute `%s' each animation frame\n", state.command.text().c_str());
}

// Limits parameter animations alone; a tween doesn't look at it.
void set_longest(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.count() >= 2 && !(line.real(2) > 0)) return report_message("!bad value for Tmax");
  if (line.count() >= 2) state.longest = line.real(2);
  output_textf("Current Tmax is %.1f seconds.\n", state.longest);
}

void animate(const CommandWords& line) {
  static constexpr OptionWord<> kOptions[] = {{"keyframe", store_key_frame, "N"},
                                              {"tween", tween, "I J"},
                                              {"tincr", set_frame_time},
                                              {"command", set_frame_command},
                                              {"Tmax", set_longest}};
  if (!run_option(kOptions, line)) animate_parameter(line);
}

}  // namespace

void register_animate_command() {
  register_command("animate,anim", animate);
}

}  // namespace vortikal
