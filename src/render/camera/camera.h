#pragma once

#include <array>
#include <optional>

#include "core/geometry.h"
#include "core/hooks.h"
#include "core/vector.h"

namespace vortikal {

enum ProjectionMode { kOrthographic = 1, kPerspective = 2 };
enum CacheState { kCacheValid, kCacheStale };

/// The camera of the view window. A point of the link is scaled by `vscale` times `nonprop_scale`, turned by
/// `rotation_matrix`, moved by `trx`, `try` and `trz`, and then seen from the look-at in `base_matrix`.
struct ViewState {
  Matrix4 base_matrix;
  Matrix4 rotation_matrix;
  Vector3 nonprop_scale{1, 1, 1};
  CacheState cache_state = kCacheStale;
  int projection_mode = kPerspective;  ///< an int, for the control panel
  double window_aspect = 1;            ///< width by height of the view window
  Vector3 picture_scale{1, 1, 1};      ///< of the window's projection, in a picture of another shape
  double pixel_aspect_x = 1, pixel_aspect_y = 1;
  double perspective_near = 1, perspective_far = 28;
  Vector3 ortho_half_extents;
  double flight_scale = 0;                          ///< above 0 while a camera flies through the link: replaces shift,
                                                    ///< rotation and zoom
  double viewport_rotation = 0;                     ///< degrees about the viewing axis, part of the perspective
  double recorded_fov = 60, recorded_distance = 8;  ///< as last set by a command or the camera panel
  // What view_project and view_unproject use.
  Matrix4 cached_modelview, cached_projection;
  std::array<int, 4> cached_viewport{0, 0, 1, 1};
};
extern ViewState view;

/// The directions of the link that point right (u), up (v) and to the viewer (w) in the window.
Frame get_view_axes();
/// From directions of the link to those of the window.
Matrix4 view_turn();
/// From directions of the window to those in which `rotation_matrix` and `trx` count: others when the eye has moved.
Matrix4 window_to_view();

/// A point of the link in the view window: x, y from the bottom left corner in pixels, depth from 0 to 1. Zeros without
/// windows.
Vector3 view_project(const Vector3& world);
Vector3 view_unproject(const Vector3& window);
/// The same in coordinates of the look-at, without the rotation, shift and zoom of the view.
Vector3 view_unproject_base(const Vector3& window);
/// Brings the cached matrices up to date.
void refresh_view_matrices();

/// GL's model-view matrix as it stands.
Matrix4 model_matrix();
/// How many pixels of GL's viewport a unit at its origin takes.
double drawn_pixels_per_unit();
/// GL_CCW, or GL_CW for a matrix that mirrors.
unsigned outer_sense(const Matrix4& model);
/// Tells GL which sides are the outer ones under the present matrix: a mirror turns the sense of every face.
void follow_handedness();

// Projection and look-at. Without windows only the look-at is kept.

/// Field of view in degrees and distances from the eye; what is left out stays as it was last set.
void set_perspective(std::optional<double> fov = {}, std::optional<double> near = {}, std::optional<double> far = {});
/// Opens the range of depths for an eye at this distance from the middle, from the next `set_perspective` on.
void see_link_from(double distance);
/// Half the size of the visible box about the middle of the scene.
void set_orthographic(double half_width, double half_height, double half_depth = 22);
/// Both eyes see through a projection of their own, which the commands leave alone.
extern Slot<bool()> stereo_has_projection;
/// Puts the projection on again as it was last set.
void reload_projection();
/// The look-at of an eye that looks in a direction of length 1.
Matrix4 lookat_matrix(const Vector3& eye, const Vector3& direction, const Vector3& up);
void use_lookat(const Matrix4& matrix);
/// Looks from (0, 0, `v-dist`) at the origin.
void set_lookat();
/// Brings back look-at and projection from a copy of `view`.
void restore_camera(const ViewState& old);
/// While it lives, the link is seen as at the start, wherever the user has put the eye and whatever it sees through. A
/// narrow field of view shows what is near no larger than the rest.
class FrontView {
 public:
  explicit FrontView(std::optional<double> fov = {});
  ~FrontView();
  FrontView(const FrontView&) = delete;
  FrontView& operator=(const FrontView&) = delete;

 private:
  ViewState old_;
  double fov_, aspect_, distance_, roll_;
};
/// Looks from one point at another and stores the eye's height in `v-dist`.
void set_lookat(const Vector3& eye, const Vector3& centre);
/// Only the look-at, for a moving camera.
void look_at(const Vector3& eye, const Vector3& centre, const Vector3& up);

void register_view_commands();

}  // namespace vortikal
