/*
 * Carries out the commands and panel actions that turn, show and animate surfaces in four
 * dimensions. `spin` and `suspend` both change the angles in view4d through set_4d_rotation, then
 * build their surface again and update the panel. Two activities borrow the scene and run while
 * the program is idle: the movie, which repeats `spin tincr`, and the twist check, which moves the
 * beads of the link for a while and puts them back. Each is ended before the other starts.
 */
#include "construct/four_d/four_d_commands.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "app/shell/modes.h"
#include "app/shell/timers.h"
#include "command/command.h"
#include "command/reset.h"
#include "construct/four_d/four_d.h"
#include "construct/four_d/four_d_drawing.h"
#include "construct/four_d/spin_plane.h"
#include "construct/four_d/spun_drawing.h"
#include "construct/four_d/spun_files.h"
#include "construct/four_d/spun_movie.h"
#include "construct/four_d/spun_surface.h"
#include "construct/shaping/bead_map.h"
#include "core/borrowing.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "knotio/objects/snapshots.h"
#include "panel/toolkit/panel_window.h"
#include "render/appearance/gl_options.h"

namespace vortikal {

namespace {

double time_factor = 1;
std::optional<double> last_time;  ///< of `spin tincr`; the first one starts the clock

/// The angles of `spin` and `suspend`: "90 ` r" sets the first, keeps the second and draws the third by lot.
void set_4d_angles(const CommandWords& line) {
  bool random = false;
  auto angles = view4d.angles;
  for (int k = 0; k < 3 && k < line.count(); ++k) {
    const std::string& word = line.word(k + 1);
    // A word that is absent leaves its angle alone too.
    if (word.starts_with('`')) continue;
    const bool by_lot = word.starts_with('r');
    angles[k] = by_lot ? 2 * kPi * random_uniform() : line.real(k + 1) * kDegree;
    random |= by_lot;
  }
  view4d.angles = angles;
  if (!random) return;
  // The angles are brought back to one turn only after this function, so the message does it for
  // itself: 450 is told as 90.0.
  const auto degrees = [](int k) { return fmod_floor(view4d.angles[k], 2 * kPi) / kDegree; };
  output_textf("4d rotation angles: theta0 = %.1f, theta1 = %.1f, theta2 = %.1f\n", degrees(0), degrees(1), degrees(2));
}

/// False when nothing is to be built again.
bool set_4d_rotation(const CommandWords& line) {
  const std::string& word = line.word(1);
  const auto add = [&](double factor) {
    // The three numbers are degrees, or degrees in a second when the factor is a time.
    const Vector3 by = factor * kDegree * line.vector(2);
    for (int k = 0; k < 3; ++k) view4d.angles[k] += by[k];
  };
  if (match_abbrev(word, "tincr")) {
    // With a single number `spin tincr` only sets the speed: the angles stay, and the caller
    // builds nothing.
    if (line.count() == 2) {
      time_factor = line.real(2);
      return false;
    }
    const double now = elapsed_seconds();
    // The first call finds no earlier time and adds nothing. Later, 90 degrees in a second over
    // 0.05 seconds add 4.5 degrees at a time factor of 1.
    add(time_factor * (now - last_time.value_or(now)));
    last_time = now;
  } else if (match_abbrev(word, "incr")) {
    add(1);
  } else {
    set_4d_angles(line);
  }
  wrap_4d_angles();
  return true;
}

void stop_movie() {
  view4d.movie = false;
  set_idle_command("");
}
constexpr Borrower kMovie{.give_back = stop_movie, .ends_at = kNewLink};

void spin_command(const CommandWords& line) {
  // The movie doesn't bring its surface back over another look that the user has chosen.
  if (line.word(1) == "tincr" && scene_borrower() == &kMovie && knot_drawing_mode != kFourDLayer)
    return end_borrowing();
  // A surface that was read from a file can turn without a link.
  if (link.component_count == 0 && !spun_surface.from_file) return;
  if (!set_4d_rotation(line)) return;
  build_spin_segments();
  update_control_panel();
}
void suspend_command(const CommandWords& line) {
  if (link.component_count == 0) return;
  if (link.component_count != 1)
    report_message("A suspended link may self intersect in 4d,\n       but proceeding anyway.");
  if (!set_4d_rotation(line)) return;
  build_segments_4d();
  update_control_panel();
}

void saxes_command(const CommandWords& line) {
  // Without exactly three numbers the planes are only printed.
  if (line.count() == 3 && !set_4d_rotation_plane(line.integer(1), line.integer(2), line.integer(3)))
    return report_message("Improper values.");
  print_4d_rotation_planes();
}

void curve_4d_command(const CommandWords& line) {
  if (line.count() == 0) {
    depth_hues.on = false;
    return output_text("curve colour mode set to default.\n");
  }
  const double from = line.real(1), to = line.real(2);
  if (from == to) return report_message("!range must be non-zero.");
  depth_hues = {true, from, to, line.real(3), line.real(4)};
  output_textf("%f maps to hue of %f\n%f maps to hue of %f\n", from, depth_hues.from_hue, to, depth_hues.to_hue);
}

/// Shows how a twist spin turns its part of the knot, in three dimensions. The link is then as it was.
struct {
  TwistBall ball;
  SpinPlane plane;
  // Beads from first up to, but not including, last are turned.
  int first = 0, last = 0;
  // Seconds for the full turn, and the time at which it began.
  double period = 2, start = 0;
  std::vector<Vector3> beads, shown;  ///< of the whole link: before the check, and as last shown
  bool hides_surface = false;         ///< which would cover the knot
} check;
// Also serves as a mark: end_twist_check brings the surface back only if these layers are still
// the ones shown.
constexpr DrawLayers kCheckLayers = kCylinderLayer | kBeadLayer;

// Giving back only stops the idle function; the beads are restored by end_twist_check, which is
// handed over together with it.
constexpr Borrower kTwistCheck{.give_back = [] { set_idle_function(nullptr); }, .ends_at = kNewLink | kLinkEdited};

void end_twist_check() {
  const SameUndoStep no_edit;
  end_borrowing(kTwistCheck);
  // Whoever has changed the link meanwhile keeps it.
  if (check.shown == bead_places()) std::copy(check.beads.begin(), check.beads.end(), link.position.begin());
  check.beads.clear();
  if (check.hides_surface && knot_drawing_mode == kCheckLayers) knot_drawing_mode = kFourDLayer;
  knot_moved();
}

void twist_check_idle() {
  const SameUndoStep no_edit;
  // With a period of 2 seconds, half a second gives a quarter turn.
  const double angle = (elapsed_seconds() - check.start) * 2 * kPi / check.period;
  // Ends after one full turn, or as soon as the beads are no longer where the last frame put them.
  if (angle > 2 * kPi || check.shown != bead_places()) {
    set_idle_function(nullptr);
    output_text("\n *** Done twisting!\n\n");
  } else {
    // Each frame starts from the beads saved before the check, so rounding doesn't add up from
    // frame to frame.
    for (int i = check.first; i < check.last; ++i)
      link.position[i] = check.plane.to_world(check.ball.twist_rotate(check.plane.to_local(check.beads[i]), angle));
    check.shown = bead_places();
  }
  knot_moved();
  redisplay_view();
}

void twist_spin_check(const CommandWords& line) {
  if (!program.graphics) return;
  if (link.component_count == 0) return output_text("Nothing to twist spin check!\n");
  const double seconds = line.real(1) > 0 ? line.real(1) : 2;
  // An earlier check must return its beads before `check` is overwritten and the present places
  // are saved as the ones to restore.
  end_borrowing();
  const std::optional<TwistBall> ball = twist_spin_setup();
  if (!ball) return;
  check = {*ball,         spin_plane(),  par.tsba,
           par.tsbb,      seconds,       elapsed_seconds(),
           bead_places(), bead_places(), knot_drawing_mode == kFourDLayer};
  // Comes after `check` is filled, because hides_surface records the drawing mode from before this
  // change.
  if (check.hides_surface) knot_drawing_mode = kCheckLayers;
  borrow_scene(kTwistCheck);
  set_idle_function(twist_check_idle, end_twist_check);
  output_text("\n\n *** Twisting ... (wait until done)\n\n");
}

}  // namespace

void apply_4d_angle_sliders() {
  // The opposite way to wrap_4d_angles: here the sliders are the source and the angles follow.
  for (int k = 0; k < 3; ++k) view4d.angles[k] = fmod_floor(view4d.angle_sliders[k] * kDegree, 2 * kPi);
  refresh_4d_view();
}
void toggle_4d_spin() {
  // The movie flag isn't flipped here: it must already hold the wanted state, and this starts or
  // stops the movie to match.
  if (!view4d.movie) return set_idle_command("");
  const auto& [a, b, c] = view4d.increments;
  if (a == 0 && b == 0 && c == 0) output_text("\n\n *** Adjust the three `inc' sliders to non-zero values.\n\n");
  if (scene_borrower() != &kMovie) end_borrowing();
  // Adds no angle but sets last_time to now; otherwise the first step of the movie would cover all
  // the time since the last `spin tincr`.
  execute_command("spin tincr 0 0 0");
  // The command can itself end the movie, and stop_movie then clears the flag.
  if (!view4d.movie) return;
  borrow_scene(kMovie);
  // The increments are written into the text here, so a running movie doesn't follow later changes
  // to them.
  set_idle_command(text_printf("spin tincr %f %f %f", a, b, c), [] { end_borrowing(kMovie); });
}

void register_4d_commands() {
  register_command("spactivate", set_band_activity);
  register_command("spslice", spun_slice);
  register_command("smovie", [](const CommandWords&) {});
  register_command("suspend", suspend_command);
  register_command("spin", spin_command);
  register_command("saxes,4dplane", saxes_command);
  register_command("tscheck", twist_spin_check);
  register_command("4dcurve", curve_4d_command);
  register_command("4dto3d", set_4d_projection);
  register_command("4doptions,4dop", set_4d_options);
  register_spin_plane();
  register_spun_files();
  register_spun_movie();
  register_4d_drawing();
  add_reset_hook(ResetStep::FourD, [] {
    // The same planes that View4dState starts with: x and w, y and z, z and w.
    for (const auto& [k, i, j] : {std::array{0, 0, 3}, {1, 1, 2}, {2, 2, 3}}) {
      set_4d_rotation_plane(k, i, j);
      print_4d_rotation_planes();
    }
    set_4d_projection({"4dto3d", "perspective"});
    depth_hues = {};
    latitude_band = {};
    // Segments that were switched off come back with 1, while higher values are kept.
    for (SpinSegment4d& segment : spun_surface.segments) activate(segment, std::max<int>(segment.active, 1));
  });
}

}  // namespace vortikal
