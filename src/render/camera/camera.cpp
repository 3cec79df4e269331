/*
 * Computes the matrices of the camera, loads them into GL and maps points between link, scene and
 * window. `view` and `par` hold the state: the look-at in `view.base_matrix`, the settings of the
 * projection, and the shift, turn and scale that `link_matrix` combines. Changes of look-at or
 * projection mark the cached matrices stale, and `refresh_view_matrices` rebuilds them when a
 * point is mapped or `push_view` runs. For drawing, `push_view` loads look-at times link, and
 * `pop_view` takes it off again. A new look-at must go through `use_lookat`, or the cache goes on
 * with the old one.
 */
#include "render/camera/camera.h"

#include <algorithm>
#include <cmath>

#include <GL/glu.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/arguments.h"
#include "command/command.h"
#include "command/lending.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "core/strings.h"
#include "render/camera/rotate.h"

namespace vortikal {

ViewState view;
// While it answers true, the stereo view owns the projection: the camera commands refuse, and a
// new `v-dist` waits in `update_projection`.
Slot<bool()> stereo_has_projection;

namespace {

/// What the projection was made with: parameters may be assigned without anybody being told.
struct {
  double fov = 0, aspect = 0;
} perspective_source;
// `set_lookat` writes it together with `par.v_dist`, so that a distance set there isn't taken for
// a new assignment.
double distance_source = 0;  ///< the same for the look-at
// In degrees. `perspective rotate` changes `viewport_rotation` at once, but the picture turns with
// the next `set_perspective`. An orthographic projection has no roll.
double roll = 0;             ///< `viewport_rotation` as it is seen

/// The same for the cached matrices.
struct CacheSource {
  // Look-at and projection aren't among these values; the functions that change them set
  // `cache_state` instead.
  double trx = 0, try_ = 0, trz = 0, vscale = 0;
  Vector3 nonprop_scale;
  Matrix4 rotation;
  bool operator==(const CacheSource&) const = default;
} cache_source;

CacheSource present_source() {
  return {par.trx, par.try_, par.trz, par.vscale, view.nonprop_scale, view.rotation_matrix};
}

// The caller must have chosen GL_PROJECTION. What stands first in the product acts last, so
// `picture_scale` stretches the finished projection.
void start_projection() {
  glLoadIdentity();
  glScaled(view.picture_scale.x, view.picture_scale.y, 1);
}
void load_orthographic(const Vector3& half) {
  const CurrentWindow current(windows[kViewWindow].id);
  const double x = half.x * view.pixel_aspect_x, y = half.y * view.pixel_aspect_y;
  glMatrixMode(GL_PROJECTION);
  start_projection();
  roll = 0;
  // Element 14 is the z shift of the look-at. For an eye at 0 0 8 that looks at the origin it is
  // -8, so the distance is 8, and a half depth of 10 puts the planes at -2 and 18.
  const double distance = -view.base_matrix[14];  // the box lies about the origin, wherever the eye stands
  glOrtho(-x, x, -y, y, distance - half.z, distance + half.z);
  // `push_view` pushes and loads without choosing a matrix mode, so the modelview has to be the
  // current one again.
  glMatrixMode(GL_MODELVIEW);
  view.cache_state = kCacheStale;
}

/// Lets the camera follow an assignment to `fov`, `aspect` or `v-dist`.
void update_projection() {
  if (par.v_dist != distance_source && view.flight_scale == 0 && !stereo_has_projection()) {
    // Recorded before `set_lookat` can refuse it: a distance of 0 is reported once and not at
    // every refresh.
    distance_source = view.recorded_distance = par.v_dist;
    see_link_from(par.v_dist);
    set_lookat();
    if (view.projection_mode == kPerspective) set_perspective();
  }
  // If the branch above has already called `set_perspective`, the values agree here and it isn't
  // done twice.
  const bool same = par.fov == perspective_source.fov && par.aspect == perspective_source.aspect;
  if (view.projection_mode != kPerspective || same) return;
  set_perspective();
  view.recorded_fov = par.fov;
}

// The z of `window` is a depth, 0 on the near plane and 1 on the far one. Matrices that can't be
// inverted, as with a scale of 0, give the same default vector as a program without windows.
Vector3 unproject(const Vector3& window, const Matrix4& modelview) {
  Vector3 world;
  if (!program.graphics ||
      !gluUnProject(window.x, window.y, window.z, modelview.m.data(), view.cached_projection.m.data(),
                    view.cached_viewport.data(), &world.x, &world.y, &world.z))
    return {};
  return world;
}

/// From the link to the coordinates of the look-at.
Matrix4 link_matrix() {
  const bool flies = view.flight_scale > 0;
  Matrix4 shift, scale;
  for (int i = 0; i < 3; ++i) scale[5 * i] = flies ? view.flight_scale : par.vscale * view.nonprop_scale[i];
  if (flies) return scale;
  shift[12] = par.trx, shift[13] = par.try_, shift[14] = par.trz;
  // The factor on the right acts first: scale, turn, shift. With `vscale` 2, a `nonprop_scale` of
  // 1, no turn and `trx` 1, the point 3 0 0 goes to 6 0 0 and then to 7 0 0.
  return shift * view.rotation_matrix * scale;
}

}  // namespace

// Turns directions on the screen into directions in the scene. Without its shift the look-at is a
// pure rotation, so the transpose is its inverse. The roll multiplies from the left because the
// projection applies it after the look-at.
Matrix4 window_to_view() {
  Matrix4 lookat = view.base_matrix;
  lookat[12] = lookat[13] = lookat[14] = 0;
  if (roll != 0 && !stereo_has_projection()) lookat = rotation_about(kAxisZ, roll) * lookat;
  return mat4_transpose(lookat);
}
// The second transpose undoes the one in `window_to_view`. In flight `link_matrix` contains no
// rotation, so none is added here either.
Matrix4 view_turn() {
  const Matrix4 lookat = mat4_transpose(window_to_view());
  return view.flight_scale > 0 ? lookat : lookat * view.rotation_matrix;
}
// The rows of the turn: the directions in the link's coordinates that are seen as right, up and
// towards the viewer.
Frame get_view_axes() {
  const Matrix4 m = view_turn();
  return {{m[0], m[4], m[8]}, {m[1], m[5], m[9]}, {m[2], m[6], m[10]}};
}

// Asks GL and not the cache, so it includes what drawing code has multiplied on. A context must be
// current.
Matrix4 model_matrix() {
  Matrix4 model;
  glGetDoublev(GL_MODELVIEW_MATRIX, model.m.data());
  return model;
}
// Projects 0 0 0 and 0 1 0 with the matrices that GL has now and subtracts the heights: 300 and
// 350 give 50. The result depends on how the y axis lies to the screen, and in perspective it
// holds near the origin.
double drawn_pixels_per_unit() {
  const Matrix4 model = model_matrix();
  Matrix4 projection;
  std::array<GLint, 4> port;
  glGetDoublev(GL_PROJECTION_MATRIX, projection.m.data());
  glGetIntegerv(GL_VIEWPORT, port.data());
  std::array<Vector3, 2> p;
  for (int y = 0; y < 2; ++y)
    gluProject(0, y, 0, model.m.data(), projection.m.data(), port.data(), &p[y].x, &p[y].y, &p[y].z);
  return p[1].y - p[0].y;
}
// The sign of the determinant of the upper 3 by 3 part. A mirroring scale such as -1 1 1 has the
// determinant -1 and reverses the winding of triangles, so front faces are then clockwise.
unsigned outer_sense(const Matrix4& m) {
  return vec_dot(vec_cross({m[0], m[1], m[2]}, {m[4], m[5], m[6]}), {m[8], m[9], m[10]}) < 0 ? GL_CW : GL_CCW;
}
void follow_handedness() {
  glFrontFace(outer_sense(model_matrix()));
}

void refresh_view_matrices() {
  if (!program.graphics) return;
  // Comes first because it may load a new projection and mark the cache stale.
  update_projection();
  const CacheSource source = present_source();
  if (view.cache_state == kCacheValid && source == cache_source) return;
  const CurrentWindow current(windows[kViewWindow].id);
  view.cached_modelview = view.base_matrix * link_matrix();
  glGetDoublev(GL_PROJECTION_MATRIX, view.cached_projection.m.data());
  glGetIntegerv(GL_VIEWPORT, view.cached_viewport.data());
  view.cached_viewport[0] = view.cached_viewport[1] = 0;  // an eye's half of the window counts from its own corner
  cache_source = source;
  view.cache_state = kCacheValid;
}

// x and y are pixels counted from the lower left corner of the view; z is the depth that
// `view_unproject` needs for the way back.
Vector3 view_project(const Vector3& world) {
  refresh_view_matrices();
  Vector3 window;
  if (!program.graphics ||
      !gluProject(world.x, world.y, world.z, view.cached_modelview.m.data(), view.cached_projection.m.data(),
                  view.cached_viewport.data(), &window.x, &window.y, &window.z))
    return {};
  return window;
}

Vector3 view_unproject(const Vector3& window) {
  refresh_view_matrices();
  return unproject(window, view.cached_modelview);
}

// Stops at the coordinates of the scene: shift, turn and scale of the link aren't undone, since
// the look-at alone goes in.
Vector3 view_unproject_base(const Vector3& window) {
  refresh_view_matrices();
  return unproject(window, view.base_matrix);
}

// An argument that is left out keeps the stored value; a given `fov` is also written to `par.fov`.
void set_perspective(std::optional<double> fov, std::optional<double> near, std::optional<double> far) {
  if (!program.graphics) return;
  par.fov = fov.value_or(par.fov);
  // An angle above 179 is taken as tenths of a degree: 450 becomes 45.
  if (par.fov > 179) {
    report_message("`perspective' command now takes angle               in degrees, dividing angle by 10");
    correct_parameter(&ParameterValues::fov, par.fov / 10);
  }
  view.cache_state = kCacheStale;
  view.projection_mode = kPerspective;
  // Recorded before the values are tested, so that `update_projection` doesn't try a refused angle
  // again at every refresh.
  perspective_source = {par.fov, par.aspect};
  const double from = near.value_or(view.perspective_near), to = far.value_or(view.perspective_far);
  // A window of 800 by 400 gives 2 when the other factors are 1.
  const double aspect = view.window_aspect * par.aspect * view.pixel_aspect_x / view.pixel_aspect_y;
  // Also refuses NaN. GL then keeps its former projection and `view` its former planes.
  if (!(from > 0 && to > from && par.fov > 0 && aspect > 0)) return;
  const CurrentWindow current(windows[kViewWindow].id);
  glMatrixMode(GL_PROJECTION);
  start_projection();
  gluPerspective(par.fov * view.pixel_aspect_y, aspect, from, to);
  roll = view.viewport_rotation;
  glRotated(roll, 0, 0, 1);  // before the aspect ratio acts, or the turn would shear
  glMatrixMode(GL_MODELVIEW);
  view.perspective_near = from, view.perspective_far = to;
  if (par.verbose >= 3)
    output_textf("using `perspective (%d, %f, %f, %f)'\n", int(par.fov * 10 + 0.5), aspect, from, to);
}

// The planes lie 20 before and behind the origin, but the near one at least 1 from the eye,
// because a perspective needs it above 0. A distance of 30 gives 10 and 50, a distance of 8 gives
// 1 and 28.
void see_link_from(double distance) {
  constexpr double kRoom = 20, kNearest = 1;
  view.perspective_near = std::max(std::abs(distance) - kRoom, kNearest);
  view.perspective_far = std::abs(distance) + kRoom;
}

void set_orthographic(double half_width, double half_height, double half_depth) {
  if (!program.graphics) return;
  if (!(half_width > 0 && half_height > 0 && half_depth > 0))
    return report_message("!the view must have a size above 0");
  view.projection_mode = kOrthographic;
  // Kept so that `reload_projection` can load the same box again.
  view.ortho_half_extents = {half_width, half_height, half_depth};
  if (par.verbose > 1)
    output_textf("setting to orthographic projection\nclipping planes x = (%f, %f), y = (%f, %f), z = (%f, %f)\n",
                 -half_width, half_width, -half_height, half_height, -half_depth, half_depth);
  load_orthographic(view.ortho_half_extents);
}

void reload_projection() {
  if (view.projection_mode == kPerspective)
    set_perspective();
  else if (program.graphics)
    load_orthographic(view.ortho_half_extents);
}

// `direction` must have length 1 and mustn't be parallel to `up`. `up` needn't be perpendicular to
// it, because `top` is computed from the other two. The shift brings the eye to the origin: an eye
// at 0 0 8 that looks along 0 0 -1 gives 0 0 -8.
Matrix4 lookat_matrix(const Vector3& eye, const Vector3& direction, const Vector3& up) {
  const Vector3 right = vec_unit(vec_cross(direction, up)), top = vec_cross(right, direction);
  Matrix4 m = mat4_from_axes(right, top);
  const Vector3 shift = -mat4_transform_point(m, eye);
  m[12] = shift.x, m[13] = shift.y, m[14] = shift.z;
  return m;
}
// The matrix is stored even without windows. GL gets the look-at alone; the link's part is added
// in `push_view`.
void use_lookat(const Matrix4& m) {
  view.base_matrix = m;
  view.cache_state = kCacheStale;
  if (!program.graphics) return;
  const CurrentWindow current(windows[kViewWindow].id);
  glMatrixMode(GL_MODELVIEW);
  glLoadMatrixd(m.m.data());
}

void restore_camera(const ViewState& old) {
  view.projection_mode = old.projection_mode;
  view.perspective_near = old.perspective_near, view.perspective_far = old.perspective_far;
  // The half height stays and the half width follows the window: 8 saved at an aspect of 2 becomes
  // 4 at an aspect of 1.
  view.ortho_half_extents = old.ortho_half_extents;
  // The window may have another shape by now.
  view.ortho_half_extents.x *= view.window_aspect / old.window_aspect;
  // Before the projection, because `load_orthographic` reads the distance of the eye from the
  // look-at.
  use_lookat(old.base_matrix);
  reload_projection();
}

FrontView::FrontView(std::optional<double> fov) {
  // Takes up assignments that still wait. Otherwise the destructor would mark a new `v-dist` as
  // done though no camera had used it.
  update_projection();
  old_ = view, fov_ = par.fov, aspect_ = par.aspect, distance_ = par.v_dist, roll_ = roll;
  const ParameterValues start;
  par.fov = fov.value_or(start.fov), par.aspect = start.aspect;
  view.viewport_rotation = 0;
  // Set before `set_lookat`, so that `move_eye` doesn't load an orthographic box for this passing
  // view.
  view.projection_mode = kPerspective;
  see_link_from(start.v_dist);
  set_lookat({0, 0, start.v_dist}, kOrigin);
  set_perspective();
}
FrontView::~FrontView() {
  // With `distance_source` equal to `v_dist`, `update_projection` doesn't take the old distance
  // for a new assignment, which would replace the look-at restored below.
  par.fov = fov_, par.aspect = aspect_, par.v_dist = distance_source = distance_;
  view.viewport_rotation = roll_;  // a turn that waits for the next projection goes on waiting
  restore_camera(old_);
  view.viewport_rotation = old_.viewport_rotation;
}

namespace {

/// The box of an orthographic projection follows.
void move_eye(const Matrix4& lookat) {
  use_lookat(lookat);
  if (view.projection_mode == kOrthographic && !stereo_has_projection()) reload_projection();
}

}  // namespace

// Leaves `par.v_dist` alone, so `update_projection` doesn't replace this camera until `v-dist`
// gets another value.
void look_at(const Vector3& eye, const Vector3& centre, const Vector3& up) {
  if (!program.graphics) return;
  if (vec_parallel(eye - centre, up)) return report_message("!up vector can't be parallel to viewing direction");
  move_eye(lookat_matrix(eye, vec_unit(centre - eye), up));
}

void set_lookat() {
  set_lookat({0, 0, par.v_dist}, kOrigin);
}
void set_lookat(const Vector3& eye, const Vector3& centre) {
  if (eye == centre) return report_message("!View point and eye point can't coincide.");
  if (vec_parallel(eye - centre, kAxisY)) return report_message("!up vector can't be parallel to viewing direction");
  par.v_dist = distance_source = eye.z;
  move_eye(lookat_matrix(eye, vec_unit(centre - eye), kAxisY));
}

namespace {

/// False after a message.
bool projection_is_free() {
  if (stereo_has_projection()) report_message("!the stereo view has a perspective of its own");
  return !stereo_has_projection();
}

void place_eye(const Vector3& eye, const Vector3& centre, const Vector3& up) {
  if (!program.graphics || !projection_is_free()) return;
  const double near = view.perspective_near, far = view.perspective_far;
  see_link_from(vec_length(eye));
  // The planes are only moved apart: with 1 and 28 before, an eye at distance 30 gives 1 and 50.
  view.perspective_near = std::min(view.perspective_near, near);
  view.perspective_far = std::max(view.perspective_far, far);
  if (view.projection_mode == kPerspective) set_perspective();
  look_at(eye, centre, up);
}

void apply_lookat(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.count() != 9)
    return output_text(
        "Usage:\n  lookat EYE_x EYE_y EYE_z CEN_X CEN_Y CEN_Z UP_X UP_Y UP_Z\n"
        "  EYE is the position of the camera,\n  CEN is the point the camera is centred on,\n"
        "  UP is the direction of the up vector (can't be parallel\n  to the vector EYE - CEN)\n");
  place_eye(line.vector(1), line.vector(4), line.vector(7));
}

/// The camera that `eye` puts together from its keywords.
struct EyeSettings {
  Vector3 eye{0, 0, 8}, centre, up{0, 1, 0}, direction{0, 0, 1};
  double distance = 8;
  bool by_distance = false;  ///< the eye stands in `direction` from the origin
};

/// Reads "x" to "Z" or three numbers; the number of words it took, 0 after a message.
int read_up_vector(const CommandWords& line, int at, Vector3& up) {
  // Bit 32 makes ASCII capitals small, `X` (88) to `x` (120). Digits, signs and the dot don't
  // become letters, so they are read as numbers.
  const char letter = line.word(at).empty() ? '\0' : line.word(at)[0], small = char(letter | 32);
  if (small < 'a' || small > 'z') {
    up = line.vector(at);
    // Three even if the line is shorter; `read_eye_settings` compares with the count afterwards.
    return 3;
  }
  const auto axis = read_axis(letter, kAxisCapitals);
  if (!axis) {
    report_messagef("!unknown option `%c', should be one of: x y z X Y Z (use upper case for negative axis)", letter);
    return 0;
  }
  up = axis->direction;
  return 1;
}

/// Where the numbers behind a keyword go; null: to the distance.
const OptionWord<Vector3 EyeSettings::*> kEyeKeywords[] = {{"at", &EyeSettings::eye},
                                                           {"position", &EyeSettings::eye},
                                                           {"centre", &EyeSettings::centre},
                                                           {"center", &EyeSettings::centre},
                                                           {"lookat", &EyeSettings::centre},
                                                           {"from", &EyeSettings::direction},
                                                           {"distance", nullptr},
                                                           {"up", &EyeSettings::up}};

/// False after a message.
bool read_eye_settings(const CommandWords& line, EyeSettings& settings) {
  bool ends_with_place = false;
  // In `eye at 0 0 5 up z`, `at` goes from 1 to 5 and then to 7, past the count of 6.
  for (int at = 1; at <= line.count();) {
    const std::string& word = line.word(at);
    const auto* keyword = find_option(kEyeKeywords, word);
    // A null pointer means an unknown word; a word that was found but holds nullptr is `distance`.
    if (!keyword) {
      report_messagef("!unknown keyword `%s'", word.c_str());
      return false;
    }
    const auto place = *keyword;
    int values = place ? 3 : 1;
    // An `up` at the end of the line skips this and then fails the test below, as three values are
    // expected.
    if (place == &EyeSettings::up && at < line.count()) {
      values = read_up_vector(line, at + 1, settings.up);
      if (values == 0) return false;
    }
    if (at + values > line.count()) {
      report_message("!too few arguments");
      return false;
    }
    if (!place)
      settings.distance = line.real(at + 1);
    else if (place != &EyeSettings::up)
      settings.*place = line.vector(at + 1);
    settings.by_distance |= !place || place == &EyeSettings::direction;
    ends_with_place = place == &EyeSettings::eye;
    at += values + 1;
  }
  // Coordinates of the eye win over direction and distance only if they come last. `distance 5 at
  // 1 2 3` leaves the eye at 1 2 3, while `at 1 2 3 distance 5` puts it at 0 0 5, along the
  // default direction.
  if (settings.by_distance && !ends_with_place) settings.eye = settings.distance * vec_unit(settings.direction);
  return true;
}

void eye_command(const CommandWords& line) {
  EyeSettings s;
  if (line.count() == 0)
    output_text(
        "Usage:\n  eye at XE YE ZE lookat XL YL ZL up XU YU ZU\n"
        "  eye at XE YE ZE lookat XL YL ZL up x|y|z|X|Y|Z  (uppercase for negative axis)\n"
        "  replace XE YE ZY XL YL ZL XU YU ZU with numbers,\n  whereas x y z X Y Z are literals\n"
        "  more options are available\n");
  // Without arguments nothing is read, so the defaults are printed and go on to `place_eye`.
  if (!read_eye_settings(line, s)) return;
  if (line.count() == 0 || par.Debug)
    output_textf("current setting:\n  eye at %.1f %.1f %.1f lookat %.1f %.1f %.1f up %.1f %.1f %.1f\n", s.eye.x,
                 s.eye.y, s.eye.z, s.centre.x, s.centre.y, s.centre.z, s.up.x, s.up.y, s.up.z);
  place_eye(s.eye, s.centre, s.up);
}

// Declared here because the two commands call each other for `on` and `off`.
void orthographic_command(const CommandWords& line);

/// "on" and "off" would else be read as the numbers 1 and 0.
bool is_switch(const CommandWords& line) {
  return line.word(1) == "on" || line.word(1) == "off";
}

void perspective_command(const CommandWords& line) {
  if (!program.graphics) return;
  // Just the command word is passed on, so `perspective off` gives the default orthographic box.
  if (is_switch(line)) return (line.word(1) == "on" ? perspective_command : orthographic_command)({line.word(0)});
  if (match_abbrev(line.word(1), "rotate")) {
    view.viewport_rotation = line.real(2);
    return output_textf("viewport rotation set to %.2f degrees\n", view.viewport_rotation);
  }
  // A missing word or `-` keeps the present value: `perspective - 2 50` changes the planes and not
  // the angle.
  auto value = [&](int n) {
    return n > line.count() || line.word(n) == "-" ? std::nullopt : std::optional(line.real(n));
  };
  const std::optional<double> fov = value(1), near = value(2), far = value(3);
  // These tests stand here because `set_perspective` refuses such values without a message.
  if (fov && !(*fov > 0)) return report_message("!the field of view must be above 0");
  const double from = near.value_or(view.perspective_near), to = far.value_or(view.perspective_far);
  if (!(from > 0 && to > from)) return report_message("!the nearest distance must be above 0 and below the farthest");
  if (!projection_is_free()) return;
  set_perspective(fov, near, far);
  view.recorded_fov = par.fov;
}

void orthographic_command(const CommandWords& line) {
  if (is_switch(line)) return (line.word(1) == "on" ? orthographic_command : perspective_command)({line.word(0)});
  if (!program.graphics || !projection_is_free()) return;
  // A single number is the half height: at an aspect of 2, `orthographic 3` gives half extents of
  // 6 and 3. Two numbers are used as they are, whatever the shape of the window.
  const double aspect = view.window_aspect;
  switch (line.count()) {
    case 0:
      return set_orthographic(4 * aspect, 4);
    case 1:
      return set_orthographic(line.real(1) * aspect, line.real(1));
    case 2:
      return set_orthographic(line.real(1), line.real(2));
    default:
      return set_orthographic(line.real(1), line.real(2), line.real(3));
  }
}

void print_mapped(const Vector3& p) {
  output_textf("%f %f %f\n", p.x, p.y, p.z);
}

void vpproject_command(const CommandWords& line) {
  if (line.count()) return print_mapped(view_project(line.vector(1)));
  output_text(
      "Usage:\n  vpproject X Y Z\n  where X, Y, Z are the world coordinates of a point\n"
      "  returns the viewport coordinates VX, VY, VZ\n  use vpunproject to go from viewport to world coordinates\n\n");
}
void vpunproject_command(const CommandWords& line) {
  if (line.count()) return print_mapped(view_unproject(line.vector(1)));
  output_text(
      "Usage:\n  vpunproject VX VY VZ\n  where VX, VY, VZ are the viewport coordinates of a point\n"
      "  returns the world coordinates X, Y, Z\n  use vpproject to go from world to viewport coordinates\n\n");
}

void reset_camera() {
  view.viewport_rotation = 0;
  view.pixel_aspect_x = view.pixel_aspect_y = 1;
  view.recorded_fov = par.fov, view.recorded_distance = par.v_dist;
  // The planes come before `set_perspective`, which uses them. That in turn sets the mode to
  // perspective, so `move_eye` has no orthographic box to load afterwards.
  see_link_from(par.v_dist);
  set_perspective();
  set_lookat();
}

void start_camera() {
  // Must be known before `reset_camera`, since `set_perspective` refuses an aspect of 0. A height
  // of 0 counts as 1 to avoid the division by zero.
  view.window_aspect = double(windows[kViewWindow].width) / std::max(windows[kViewWindow].height, 1);
  reset_camera();
}

/// After the window has got a new size.
void apply_projection() {
  // A perspective keeps its angle; an orthographic view goes back to the half height 4.
  if (view.projection_mode == kPerspective)
    set_perspective();
  else
    set_orthographic(4 * view.window_aspect, 4);
}

/// Also called when an interaction mode gives the window back: an orthographic view starts anew only in a new size.
void window_reshaped(int width, int height) {
  // Zero at the start, so the first real size counts as a new one.
  static int old_width = 0, old_height = 0;
  const bool same_size = width == old_width && height == old_height;
  old_width = width, old_height = height;
  view.window_aspect = double(width) / std::max(height, 1);
  same_size ? reload_projection() : apply_projection();
}

void push_view() {
  refresh_view_matrices();  // OpenGL doesn't tell them when the first to ask does so between glBegin and glEnd
  glPushMatrix();
  // Not on top of what is there: a Lua function that a frame calls may ask for a picture, a frame within the frame.
  glLoadMatrixd((view.base_matrix * link_matrix()).m.data());
  // A mirroring scale would otherwise swap front and back faces.
  follow_handedness();
}
void pop_view() {
  glPopMatrix();
  // The matrix underneath may have the other handedness, so GL is asked again after the pop.
  follow_handedness();
}

}  // namespace

void register_view_commands() {
  register_command("lookat,look", apply_lookat);
  register_command("eye", eye_command);
  register_command("perspective,persp", perspective_command);
  register_command("orthographic,ortho", orthographic_command);
  register_command("vpproject,vpp", vpproject_command);
  register_command("vpunproject,vpunp", vpunproject_command);
  add_reset_hook(ResetStep::Camera, reset_camera);
  on_graphics_start(start_camera);
  reshape_hooks.add(0, window_reshaped);
  // The two steps belong together: a push without its pop would leave the matrix stack one deeper
  // after the frame.
  on_draw(DrawStep::PushView, push_view);
  on_draw(DrawStep::PopView, pop_view);
}

}  // namespace vortikal
