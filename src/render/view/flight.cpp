/*
 * Moves the camera along a closed course while the link relaxes. The `fly` command chooses the
 * course or starts the flight; from then on `fly_step`, run as a relaxation step, turns the time
 * since the start into a fraction of a round, asks `pose_at` for eye, centre and up direction
 * there, and hands them to the camera or, in stereo, to the eyes. All of it shares `flight`, which
 * also holds the camera from before, so a flight must end through `stop_flight`.
 */
#include "render/view/flight.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "command/arguments.h"
#include "command/command.h"
#include "command/reset.h"
#include "construct/shaping/warps.h"
#include "core/kept_beads.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/relax.h"
#include "render/camera/camera.h"
#include "render/view/stereo.h"

namespace vortikal {

namespace {

enum class Course { Ribbon, Component, Paths };

struct FlightState {
  bool flying = false;
  Course course = Course::Ribbon;
  double period = 10.2, start = 0;  ///< seconds
  KeptComponent component = 0;
  int look_method = 1;                        ///< 1 says when the camera looks along its up direction, 2 doesn't
  std::array<std::vector<Vector3>, 3> paths;  ///< of the eye, of what it looks at, and of the up direction's end
  ViewState camera;                           ///< before the flight
};
FlightState flight;

struct Pose {
  Vector3 eye, centre, up;
};

/// The point at a fraction of a closed path.
Vector3 along(const std::vector<Vector3>& path, double t) {
  const int n = int(path.size());
  // Counts in beads: with 4 points, t = 0.9 gives 3.6, which is 0.6 of the way from point 3 back
  // to point 0.
  const double place = t * n;
  const int i = int(place) % n;
  return vec_lerp(path[i], path[(i + 1) % n], place - std::floor(place));
}

/// Nothing when what the course was made of is gone.
std::optional<Pose> pose_at(double t) {
  if (flight.course == Course::Paths) {
    const auto& [eyes, centres, ups] = flight.paths;
    const Vector3 centre = along(centres, t);
    return Pose{along(eyes, t), centre, along(ups, t) - centre};
  }
  if (flight.course == Course::Component) {
    const int component = flight.component.number();
    if (component < 0) return std::nullopt;
    const Vector3 middle = component_centroid(component);
    const Box box = component_bbox(component);
    const Vector3 outwards = vec_is_zero(middle) ? kAxisX : vec_unit(middle);
    // The eye is 1.5 box diagonals farther out than the middle of the component, and 3 higher; it
    // looks towards the origin. A component centred on the origin has no outward direction and
    // takes the x axis.
    const Vector3 eye = middle + 1.5 * vec_dist(box.low, box.high) * outwards + Vector3{0, 0, 3};
    return Pose{eye, eye - vec_unit(eye), kAxisZ};
  }
  const auto &a = warping_link_edge(0), &b = warping_link_edge(1);
  const int n = int(a.size());
  if (n == 0) return std::nullopt;
  // The factor keeps `place` below n, so i stays a valid index even if t were 1. With 10 beads, t
  // = 0.25 gives i = 2 and f just under 0.5.
  const double place = t * n * 0.9999999;
  const int i = int(place), j = (i + 1) % n, k = (j + 1) % n;
  const double f = place - i;
  const Vector3 eye = vec_lerp(vec_midpoint(a[i], b[i]), vec_midpoint(a[j], b[j]), f);
  return Pose{eye, eye + vec_lerp(a[j] - a[i], a[k] - a[j], f), vec_lerp(b[i] - a[i], b[j] - a[j], f)};
}

void stop_flight() {
  if (!flight.flying) return;
  flight.flying = false;
  view.flight_scale = 0;
  restore_camera(flight.camera);
  // In stereo the user's camera is kept apart from the view's base matrix, so it has to be put
  // back there as well.
  single_eye_matrix() = flight.camera.base_matrix;
  stereo_setup_eyes();
}

void fly_step() {
  if (!flight.flying) return;
  const double t = fmod_floor(elapsed_seconds() - flight.start, flight.period) / flight.period;
  const auto pose = pose_at(t);
  if (!pose) {
    stop_flight();
    return report_message("!there is nothing left to fly along");
  }
  // Above 0 this also tells the stereo code that a flight owns the eyes, so resizing the window
  // leaves them in place.
  view.flight_scale = stereo_on() ? par.aastereo : 1;
  if (stereo_on())
    stereo_set_eye(par.aastereo * pose->eye, pose->centre - pose->eye, pose->up);
  else if (flight.look_method != 1 && flight.look_method != 2)
    report_messagef("unknown flying method `%d'", flight.look_method);
  else if (flight.look_method == 1 || !vec_parallel(pose->eye - pose->centre, pose->up))
    look_at(pose->eye, pose->centre, pose->up);
}

void start_flight() {
  // A flight that is started again while one is on keeps the first saved camera; saving again
  // would store a place on the course.
  if (!flight.flying) {
    flight.camera = view;
    flight.camera.base_matrix = single_eye_matrix();
  }
  flight.flying = true;
  flight.start = elapsed_seconds();
  set_perspective({}, 0.1, 100);  // walls come near
  fly_step();
}

void fly_paths_setup() {
  if (link.component_count != 3) return report_message("!must have 3 components in current link");
  for (int k = 0; k < 3; ++k) {
    const ComponentRecord& c = link.component[k];
    // Copies of the beads, so the course stays when the link changes. The bead `last` belongs to
    // the component, hence + 1.
    flight.paths[k].assign(link.position.begin() + c.first, link.position.begin() + c.last + 1);
  }
  flight.course = Course::Paths;
}

void follow_component(const CommandWords& line) {
  const int component = line.count() < 2 ? 0 : component_argument(line, 2);
  if (component < 0) return line.numeric(2) ? stop_flight() : void();
  if (line.count() >= 2) flight.component = std::clamp(component, 0, std::max(link.component_count - 1, 0));
  output_textf("Flying following component #%d\n", flight.component.number());
  if (line.count() < 2) return;
  flight.course = Course::Component;
  if (program.graphics) start_flight();
}

void fly_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "lmethod") && line.count() == 2) return void(flight.look_method = line.integer(2));
  if (match_abbrev(word, "paths")) return fly_paths_setup();
  if (match_abbrev(word, "follow")) return follow_component(line);
  if (match_abbrev(word, "warp")) return void(flight.course = Course::Ribbon);
  const double period = line.count() < 1 ? 10.2 : line.real(1);
  // Comes before the checks, so a refused `fly` also ends the flight that is on, and a new start
  // saves the user's own camera.
  stop_flight();
  if (!program.graphics) return;
  if (flight.course == Course::Ribbon && warping_link_edge(0).empty())
    return report_message("!Nothing installed as warping link.");
  if (!(period > 0)) return report_message("!the time of a flight must be above 0");
  flight.period = period;
  start_flight();
}

}  // namespace

void register_flight() {
  register_command("fly", fly_command);
  on_relax_step(RelaxStep::Fly, fly_step);
  add_reset_hook(ResetStep::Trackball, [] {
    stop_flight();
    flight.course = Course::Ribbon;
  });
}

}  // namespace vortikal
