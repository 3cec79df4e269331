/*
 * Draws the view once for each eye: in two colours, in the halves of the window or in two buffers.
 * `draw_stereo_frame` is hooked in as the whole frame and gives way when no stereo is on;
 * otherwise the scene's steps run through `draw_for`, which can load a projection and a look-at
 * made from `rig`. That replaces the view's camera, so the user's waits in `single_eye` until
 * `back_to_single_eye`. Colours follow the same pattern: `use_anaglyph_colours` saves and replaces
 * them, and `use_users_colours` must come before it runs again.
 */
#include "render/view/stereo.h"

#include <cctype>
#include <cmath>
#include <optional>
#include <string>
#include <tuple>
#include <utility>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/shell_options.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/lending.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/borrowing.h"
#include "core/kept.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "render/appearance/colour.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/materials.h"
#include "render/camera/camera.h"
#include "render/draw/draw_knot.h"
#include "render/specials/fog.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

constexpr double kUnitsPerCm = 0.40609137, kCmPerPixel = 2.54 / 92, kViewerDistance = 68;  // cm

/// Where the eyes are and what they look through: a screen of 92 pixels per inch, 68 cm in front of the viewer.
struct StereoRig {
  // The eye is the point midway between the two. `direction` and `up` must not be parallel, or
  // there is no direction to the right.
  Vector3 eye, direction, up;
  double separation = 0;                                 ///< of the eyes
  double half_width = 1, half_height = 1, distance = 1;  ///< of the screen
};
StereoRig rig;

enum Eye { kLeft, kRight, kBoth };

struct ColourMask {
  bool red, green, blue;
};
struct StereoSettings {
  double stereo_eye_spacing = 3;  ///< cm
  bool anaglyph = false;
  bool stereo_eye_frustums = true;  ///< each eye sees from its own place
  ColourMask anaglyph_masks[2] = {{true, false, false}, {false, true, true}};
  double greys[2] = {1, 1};           ///< of tubes and cylinders, to make up for the filters
  double anaglyph_saturation = 0.29;  ///< what is left of colours that come from hues
  double anaglyph_znear = 4, anaglyph_zscreen = 10, anaglyph_zfar = 15;
};
StereoSettings settings;

/// What anaglyph mode replaces.
double saved_saturation = 1;
std::optional<SavedMaterials> saved_materials;
/// The camera for one eye, while the view belongs to two.
std::optional<Matrix4> single_eye;

/// What is seen through the window now; a flight tells where the eyes are.
void fit_eyes_to_window() {
  // `stereo_setup_eyes` makes the whole rig anew, so during a flight the place and directions of
  // the eyes are put back and just the sizes are new.
  const StereoRig before = rig;
  stereo_setup_eyes();
  if (view.flight_scale > 0) rig.eye = before.eye, rig.direction = before.direction, rig.up = before.up;
}

/// Puts the projection and the look-at of an eye on; the screen stays where it is.
void stereo_eye_frustum(Eye eye) {
  // Taken the first time only: later the base matrix is already that of an eye, and keeping it
  // would lose the user's camera.
  if (!single_eye) single_eye = view.base_matrix;
  const double side = eye == kLeft ? -0.5 : eye == kRight ? 0.5 : 0;
  const Vector3 right = vec_unit(vec_cross(rig.direction, rig.up));
  constexpr double kNear = 0.2;  // of the way to the screen
  const double shift = -side * rig.separation;
  glMatrixMode(GL_PROJECTION);
  glLoadIdentity();
  glScaled(view.picture_scale.x, view.picture_scale.y, 1);
  // Both eyes look through the same screen, so each sees it off centre. With a half width of 5 and
  // a separation of 1.2 the left eye stands 0.6 to the left and sees from -4.4 to 5.6; the factor
  // 0.2 brings these edges, and the distance, to the near plane.
  glFrustum(kNear * (shift - rig.half_width), kNear * (shift + rig.half_width), -kNear * rig.half_height,
            kNear * rig.half_height, kNear * rig.distance, 1022);
  use_lookat(lookat_matrix(rig.eye + side * rig.separation * right, rig.direction, rig.up));
}

/// The buffers that `clrfun` names.
void clear_as_set() {
  run_draw_steps(DrawStep::Clear, DrawStep::Clear);
}

double distance_to_middle(const Matrix4& lookat) {
  // Element 14 is the shift along z in a column-major look-at matrix. An eye at (0, 0, 27.6) that
  // looks at the origin has -27.6 there, so the distance is 27.6.
  return -lookat.m[14];
}

struct RightEyeMaterial {
  ~RightEyeMaterial() { use_right_eye_material(false); }
};

/// Where the whole picture lies: the window, or more when it shows only a tile.
struct PictureArea {
  GLint x, y, width, height;
  void use() const { glViewport(x, y, width, height); }
};
PictureArea present_area() {
  GLint area[4];
  glGetIntegerv(GL_VIEWPORT, area);
  return {area[0], area[1], area[2], area[3]};
}

void draw_for(Eye eye) {
  const RightEyeMaterial meanwhile;
  if (settings.stereo_eye_frustums) {
    stereo_eye_frustum(eye);
    // Places in the view are counted in its pixels, whatever size the picture has.
    const PictureArea area = present_area();
    glViewport(0, 0, windows[kViewWindow].width, windows[kViewWindow].height);
    refresh_view_matrices();
    area.use();
  }
  // Pictures side by side don't overlap, so they need no filter colours.
  if (settings.anaglyph && !shell_options.split_stereo) {
    const ColourMask& mask = settings.anaglyph_masks[eye];
    glColorMask(mask.red, mask.green, mask.blue, true);
    use_right_eye_material(eye == kRight);
  }
  const FogFromElsewhere fog(distance_to_middle(single_eye_matrix()), distance_to_middle(view.base_matrix));
  run_draw_steps(DrawStep::Background, DrawStep::Texts);
}

/// Both eyes in the whole window: one over the other in colours, or each in a buffer of its own.
void draw_view_anaglyph() {
  const bool two_buffers = shell_options.quad_buffer_stereo;
  GLboolean users_mask[4];  // of `cmask`
  glGetBooleanv(GL_COLOR_WRITEMASK, users_mask);
  // `glClear` obeys the colour mask; a channel that is shut would keep the last frame.
  if (settings.anaglyph) glColorMask(true, true, true, true);
  if (two_buffers) {
    clear_as_set();  // of both eyes
    glDrawBuffer(GL_BACK_LEFT);
  } else {
    gl_clear_colour_packed(par.background);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  }
  draw_for(kLeft);
  if (two_buffers) glDrawBuffer(GL_BACK_RIGHT);
  // In a single buffer the left picture has to stay, so just its depths go; otherwise they would
  // hide parts of the right one.
  two_buffers ? clear_as_set() : glClear(GL_DEPTH_BUFFER_BIT);
  draw_for(kRight);
  if (two_buffers) glDrawBuffer(GL_BACK);
  glColorMask(users_mask[0], users_mask[1], users_mask[2], users_mask[3]);
}

/// The left eye in the left half of the picture, the right one in the other.
void draw_view_split_stereo() {
  WindowRecord& window = windows[kViewWindow];
  const PictureArea whole = present_area();
  clear_as_set();
  // Halved until the function ends; `whole` comes from the viewport and keeps the full size. An
  // odd width loses a column: 801 gives two halves of 400.
  const Kept width(window.width, window.width / 2);  // for everybody who draws in pixels
  glEnable(GL_SCISSOR_TEST);                         // or letters would reach into the other half
  for (Eye eye : {kLeft, kRight}) {
    const int half = whole.width / 2;
    const PictureArea area{whole.x + (eye == kLeft ? 0 : half), whole.y, half, whole.height};
    area.use();
    glScissor(area.x, area.y, area.width, area.height);
    draw_for(eye);
  }
  glDisable(GL_SCISSOR_TEST);
  whole.use();
}

bool draw_stereo_frame() {
  if (!stereo_on()) return false;
  run_draw_steps(DrawStep::Prepare, DrawStep::Prepare);
  refresh_view_matrices();  // a new field of view acts now, not between the eyes
  draw_for_all_eyes();
  // The mouse points at what lies between the two pictures.
  if (shell_options.split_stereo) glViewport(0, 0, windows[kViewWindow].width / 2, windows[kViewWindow].height);
  refresh_view_matrices();
  glViewport(0, 0, windows[kViewWindow].width, windows[kViewWindow].height);
  run_draw_steps(DrawStep::Accumulation, DrawStep::Accumulation);
  return true;
}

// Anaglyph mode: colours would look different to the two eyes, so nearly all become grey.

void use_eye_greys() {
  const auto [left, right] = settings.greys;
  set_material_diffuse(kTubeMaterial, {left, left, left});
  for (const MaterialIndex material : {kRightEyeMaterial, kCylinderMaterial})
    set_material_diffuse(material, {right, right, right});
}

void use_anaglyph_colours() {
  // Saving comes first. A second call without `use_users_colours` between would save the greys as
  // the user's colours, so `anaglyph_on` merely renews the greys when the mode is on already.
  saved_saturation = par.saturation, scmode_behind_glasses = par.scmode;
  par.saturation = 0;
  par.scmode = kMaterialColour;
  hsv_saturation_scale = settings.anaglyph_saturation;
  saved_materials.emplace();
  use_eye_greys();
  set_material_diffuse(kBeadMaterial, {1, 1, 1});
  set_material_colour(kBeadMaterial, MaterialPart::Emission, {0.2, 0.2, 0.2});
  for (const MaterialIndex material : {kArrowMaterial, kDnaMaterial}) set_material_diffuse(material, {1, 1, 1});
  use_special_greys(true);
}

void use_users_colours() {
  par.saturation = saved_saturation;
  if (par.scmode == kMaterialColour) par.scmode = scmode_behind_glasses;  // colours chosen since stay
  hsv_saturation_scale = 1;
  saved_materials->put_back();
  use_special_greys(false);
}

void print_glasses() {
  output_textf(
      "\n\n *** Anaglyph stereo mode. Use %sfilter over left eye, %sover right eye.\n"
      "     To exit anaglyph mode, enter the command `anag off'.\n",
      settings.anaglyph_masks[kLeft].red ? "red " : "blue (or cyan) ",
      settings.anaglyph_masks[kRight].blue ? "blue (or cyan) " : "red ");
}

void anaglyph_on(const CommandWords& line) {
  if (line.count() == 3)
    std::tie(settings.greys[kLeft], settings.greys[kRight]) = std::pair(line.real(2), line.real(3));
  settings.anaglyph ? use_eye_greys() : use_anaglyph_colours();
  settings.anaglyph = true;
  fit_eyes_to_window();
  print_glasses();
}

void anaglyph_off(const CommandWords&) {
  if (!settings.anaglyph) return;
  settings.anaglyph = false;
  use_users_colours();
  // Split windows or two buffers may still ask for two eyes, so the camera comes back just when no
  // kind of stereo is left. `settings.anaglyph` has to be false by now, since `stereo_on` reads
  // it.
  if (!stereo_on()) back_to_single_eye();
}

void set_depths(const CommandWords& line) {
  double* const depths[] = {&settings.anaglyph_znear, &settings.anaglyph_zscreen, &settings.anaglyph_zfar};
  for (int i = 0; i < 3; ++i)
    if (line.real(i + 2) > 0) *depths[i] = line.real(i + 2);
  output_textf("Z settings: znear = %.2f, zscreen = %.2f, zfar = %.2f\n", settings.anaglyph_znear,
               settings.anaglyph_zscreen, settings.anaglyph_zfar);
}

void stereo_set_eye_spacing(const CommandWords& line) {
  if (line.count() >= 2) settings.stereo_eye_spacing = line.real(2);
  output_textf("eye spacing = %.2f\n", settings.stereo_eye_spacing);
  if (line.count() >= 2) fit_eyes_to_window();
}

void set_own_perspective(bool own) {
  settings.stereo_eye_frustums = own;
  output_text(own ? "new\n" : "old\n");
  // With `old` both eyes share the user's camera, which is put back at once; with `new` the next
  // stereo frame sets it aside again.
  own ? fit_eyes_to_window() : back_to_single_eye();
}

void set_saturation(const CommandWords& line) {
  if (line.count() >= 2) settings.anaglyph_saturation = line.real(2);
  if (settings.anaglyph) hsv_saturation_scale = settings.anaglyph_saturation;
  output_textf("Anaglyph saturation value set to %f.\n", settings.anaglyph_saturation);
}

/// "r.gb": what the left eye sees, then what the right one does.
void set_masks(const std::string& word) {
  // Both masks begin empty, so a channel without its letter is shut: `R.b` gives the left eye red
  // alone and the right one blue alone. Case doesn't matter, and other characters are passed over.
  settings.anaglyph_masks[kLeft] = settings.anaglyph_masks[kRight] = {};
  int eye = kLeft;
  for (const char c : word) {
    if (c == '.') eye = kRight;
    ColourMask& mask = settings.anaglyph_masks[eye];
    const int letter = std::tolower(static_cast<unsigned char>(c));
    mask.red |= letter == 'r', mask.green |= letter == 'g', mask.blue |= letter == 'b';
  }
}

const OptionWord<> kOptions[] = {
    {"init", anaglyph_on},
    {"on", anaglyph_on},
    {"z", set_depths},
    {"eye", stereo_set_eye_spacing},
    {"left", [](const CommandWords&) { stereo_eye_frustum(kLeft); }},
    {"right", [](const CommandWords&) { stereo_eye_frustum(kRight); }},
    {"new", [](const CommandWords&) { set_own_perspective(true); }},
    {"old", [](const CommandWords&) { set_own_perspective(false); }},
    {"stayon", [](const CommandWords&) { report_message("!Option `stayon' is now obsolete."); }},
    {"off", anaglyph_off},
    {"sat", set_saturation}};

void set_anaglyph_option(const CommandWords& line) {
  if (!program.graphics) return;
  const CurrentWindow current(windows[kViewWindow].id);
  if (run_option(kOptions, line)) return;
  if (line.word(1).find('.') != std::string::npos) return set_masks(line.word(1));
  report_message("!unrecognized option");
}

void stereo_eye_command(const CommandWords& line) {
  if (line.count() == 9 && vec_parallel(line.vector(4), line.vector(7)))
    return report_message("!up vector can't be parallel to viewing direction");
  if (line.count() == 9) stereo_set_eye(line.vector(1), line.vector(4), line.vector(7));
  const auto print = [](const char* name, const Vector3& v) {
    output_textf("%s %.3f %.3f %.3f\n", name, v.x, v.y, v.z);
  };
  print("Eye:", rig.eye), print("Dir:", rig.direction), print("Up: ", rig.up);
}

/// The program's own resets leave the glasses on.
void end_anaglyph_mode() {
  if (!program.graphics || in_own_work()) return;
  const CurrentWindow current(windows[kViewWindow].id);
  anaglyph_off({});
}

void reset_stereo() {
  if (!program.graphics) return;
  stereo_setup_eyes();
  if (single_eye) single_eye = view.base_matrix;
  if (!settings.anaglyph) return;
  // Lets a later `anag off` bring the start values instead of the materials from before the reset:
  // the present ones are saved, the user's colours put on and then replaced again. They have to be
  // on before `use_anaglyph_colours` saves.
  saved_materials.emplace();  // the start values
  use_users_colours();
  use_anaglyph_colours();
}

}  // namespace

// Puts the viewer in front of the middle of the screen and measures the window in real lengths:
// 920 pixels are 25.4 cm, or about 10.3 units, and half of that is `half_width`. With split
// windows each eye has half the pixels. A place set by `aa` or a flight is lost, so a caller that
// needs it must keep it.
void stereo_setup_eyes() {
  const WindowRecord& window = windows[kViewWindow];
  const int width = shell_options.split_stereo ? window.width / 2 : window.width;
  rig = {.eye = {0, 0, kUnitsPerCm * kViewerDistance},
         .direction = {0, 0, -1},
         .up = kAxisY,
         .separation = settings.stereo_eye_spacing * kUnitsPerCm,
         .half_width = width * kCmPerPixel * kUnitsPerCm / 2,
         .half_height = window.height * kCmPerPixel * kUnitsPerCm / 2,
         .distance = kUnitsPerCm * kViewerDistance};
}

Vector3 usual_half_extents() {
  // A fresh `ParameterValues` holds the start values, so the plain result doesn't follow the
  // present distance or field of view. A field of 60 degrees at distance 10 would reach 10 tan 30
  // = 5.77 upwards.
  const ParameterValues start;
  const double up = start.v_dist * std::tan(start.fov / 2 * kDegree);
  if (!stereo_on() || !settings.stereo_eye_frustums) return {up * view.window_aspect, up, 0};
  // A distance of 1 marks a rig that has not been set up; afterwards it is about 27.6.
  if (rig.distance <= 1) stereo_setup_eyes();
  return {rig.half_width, rig.half_height, 0};
}
Matrix4& single_eye_matrix() {
  return single_eye ? *single_eye : view.base_matrix;
}
void back_to_single_eye() {
  if (!single_eye) return;
  // The exchange empties `single_eye` before the look-at is set, so from here on the base matrix
  // counts as the user's again.
  use_lookat(*std::exchange(single_eye, std::nullopt));
  reload_projection();
}

void draw_for_all_eyes() {
  if (!stereo_on()) return run_draw_steps(DrawStep::Clear, DrawStep::Texts);
  if (rig.distance <= 1) stereo_setup_eyes();
  shell_options.split_stereo ? draw_view_split_stereo() : draw_view_anaglyph();
  // Leaves the view with a camera midway between the eyes, which the matrices for the mouse are
  // then made from.
  if (settings.stereo_eye_frustums) stereo_eye_frustum(kBoth);
}

// `whole_frame_` is set up with the present hook before the body replaces it. The new one draws a
// single picture whatever stereo is on, and since it loads no eye's camera, the user's has to be
// back.
PlainFrames::PlainFrames() : whole_frame_(whole_frame_hook) {
  whole_frame_hook = [] {
    run_draw_steps(DrawStep::Prepare, DrawStep::Texts);
    return true;
  };
  back_to_single_eye();
}

bool stereo_on() {
  return settings.anaglyph || shell_options.split_stereo || shell_options.quad_buffer_stereo;
}

bool anaglyph_mode() {
  return settings.anaglyph;
}
WithoutGlasses::WithoutGlasses() : worn_(anaglyph_greys), worn_scmode_(par.scmode) {
  if (worn_) use_users_colours();
  users_scmode_ = par.scmode;
}
WithoutGlasses::~WithoutGlasses() {
  if (!worn_) return;
  // Compared before the greys return, since they overwrite `par.scmode`. A mode chosen meanwhile
  // is kept by `use_anaglyph_colours` for the time without glasses; otherwise the mode worn before
  // comes back.
  const bool same_colours = par.scmode == users_scmode_;
  use_anaglyph_colours();
  if (same_colours) par.scmode = worn_scmode_;
}
double& users_saturation() {
  return anaglyph_greys ? saved_saturation : par.saturation;
}

// A zero vector leaves that direction as it is; others are brought to length 1, so their size
// carries no meaning.
void stereo_set_eye(const Vector3& eye, const Vector3& direction, const Vector3& up) {
  rig.eye = eye;
  if (direction != kOrigin) rig.direction = vec_unit(direction);
  if (up != kOrigin) rig.up = vec_unit(up);
}

void register_stereo_commands() {
  register_command("anaglyph,anag", set_anaglyph_option);
  register_command("aa", stereo_eye_command);
  add_reset_hook(ResetStep::Borrowers, end_anaglyph_mode);
  add_reset_hook(ResetStep::Textures, reset_stereo);
  on_graphics_start(stereo_setup_eyes);
  reshape_hooks.add(1, [](int, int) { fit_eyes_to_window(); });
  whole_frame_hook = draw_stereo_frame;
  without_glasses = [](const std::function<void()>& work) {
    const WithoutGlasses colours;
    work();
  };
  stereo_has_projection = [] { return settings.anaglyph || shell_options.quad_buffer_stereo; };
}

}  // namespace vortikal
