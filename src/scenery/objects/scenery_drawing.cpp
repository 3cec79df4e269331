/*
 * Draws the scenery in two passes, first the solid models and then whatever may be transparent, so
 * that the latter blends over what is already there. Drawing also advances the objects: each goes
 * to its anchor, grows by the time since it was last drawn, and only then is placed, turned and
 * scaled. Sorting happens in the solid pass and serves both, so that pass has to run first.
 * Snapshots draw the link alone into the back buffer, read the pixels back and put them on a new
 * textured quad.
 */
#include "scenery/objects/scenery_drawing.h"

#include <algorithm>
#include <cstdio>
#include <functional>
#include <utility>
#include <vector>

#include <GL/gl.h>
#include <GL/glu.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/parameters.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/time.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/snapshots.h"
#include "panel/text/txt_drawing.h"
#include "render/appearance/gl_options.h"
#include "render/camera/camera.h"
#include "render/draw/component_letters.h"
#include "render/draw/draw_knot.h"
#include "render/specials/special_items.h"
#include "render/view/draw_params.h"
#include "render/view/stereo.h"
#include "scenery/objects/crossing_sphere.h"
#include "scenery/objects/groups.h"
#include "scenery/objects/scenery.h"

namespace vortikal {

namespace {

constexpr double kSnapshotRadius = 0.9;

struct SnapshotSettings {
  int size = 128, default_size = 128;  ///< pixels
  double radius = kSnapshotRadius;     ///< of the tubes
  bool luxo = false;
  int made = 0;  ///< without an argument
};
SnapshotSettings snapshots;

/// Farthest first, so that transparent objects don't hide others.
void scenery_sort() {
  constexpr double kFirst = 100000;  // solid objects come before all that may be transparent
  for (SceneryObject& object : scenery_objects) {
    object.depth = view_project(object.location).z;
    if (object.kind != SceneryObject::Eobj) continue;
    if (object.eobj->entities.empty()) {
      if (par.Debug) std::fputs("NULL pointer (first_entity) in scenery_sort()!\n", stderr);
      continue;
    }
    // Models that don't ask for sorting and whose first entity has no picture all share this
    // depth, so only their priority orders them.
    if (!(object.eobj->flags & kEobjSorted) && !object.eobj->entities[0].picture) object.depth = kFirst;
  }
  // At equal depth the higher priority is drawn first. Full ties keep their order in the list, so
  // such objects don't swap from frame to frame.
  std::ranges::stable_sort(scenery_objects, std::greater(),
                           [](const SceneryObject& object) { return std::pair(object.depth, object.priority); });
}

/// Moves an object to its bead, component or text. `bead` is the one that it turns with. False when that isn't there.
bool find_anchor(SceneryObject& object, int& bead) {
  const int k = object.component.number();
  // Without an attachment the default case leaves the location as it is and still reports success,
  // so free objects are drawn too.
  switch (object.flags & kSceneryAttachments) {
    case kSceneryCentroid:
      if (k < 0) return false;
      object.location = component_centroid(k);
      return true;
    case kSceneryBead:
      bead = object.point.bead();
      // This check has to precede place(), whose result is dereferenced without another test.
      if (bead < 0) return false;
      object.location = *object.point.place();
      return true;
    case kSceneryText:
      object.location = txt_world_position_by_id(object.text);
      return true;
    case kSceneryFirstBead:
    case kSceneryLastBead:
      if (k < 0) return false;
      bead = object.is(kSceneryFirstBead) ? link.component[k].first : link.component[k].last;
      object.location = link.position[bead];
      return true;
    default:
      return true;
  }
}

void turn(const SceneryObject& object, int bead) {
  // The transpose of a rotation is its inverse, so this cancels the turn of the view and the
  // object faces the viewer. It takes precedence over the other orientations.
  if (object.is(kSceneryBillboard)) return glMultMatrixd(mat4_transpose(view_turn()).m.data());
  if (object.is(kSceneryTestFrame) && !object.is(kSceneryAlongEye | kSceneryWalk | kSceneryAlongUp))
    return glMultMatrixd(scenery.test_frame.m.data());
  // The remaining orientations need a bead's tangent; without a valid bead the object is drawn
  // unturned.
  if (!valid_bead(bead)) return;
  if (object.is(kSceneryAlongEye)) {
    gl_mult_tangent_frame_eye(bead);
    // Lifts the object along the third axis of the frame just applied: for a tube radius of 0.5 by
    // 0.7.
    glTranslated(0, 0, 1.2 * drawn_radius(link.component[component_of_bead(bead)], bead) + 0.1);  // on the tube
  } else if (object.is(kSceneryWalk)) {
    gl_mult_tangent_frame_z(bead);
  } else if (object.is(kSceneryAlongUp)) {
    gl_mult_tangent_frame_up(bead);
  }
}

/// How fast an object comes nearer to its target size; never away from it.
double growth_rate(const SceneryObject& object) {
  if (object.scale == object.target_scale) return 0;
  // A negative rate counts as 0, so the size stands still and doesn't run away from its target.
  return std::max(0.0, object.scale < object.target_scale ? object.growth : object.shrink);
}
void grow(SceneryObject& object, double seconds) {
  const double change = growth_rate(object) * seconds;
  // Stops at the target even after a long pause: from 1 towards 2 at a rate of 3, half a second
  // would give 2.5 and is cut to 2.
  if (object.scale < object.target_scale)
    object.scale = std::min(object.target_scale, object.scale + change);
  else
    object.scale = std::max(object.target_scale, object.scale - change);
}

void scenery_draw_textured_quad(SurfacePicture& picture) {
  static const double kCorners[4][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  glPushAttrib(GL_ENABLE_BIT | GL_POLYGON_BIT);
  glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);  // also while surfaces are nets
  glEnable(GL_TEXTURE_2D);
  glEnable(GL_ALPHA_TEST);  // what is clear hides nothing
  glAlphaFunc(GL_GREATER, 0.1f);
  picture.bind();
  glColor3d(1, 1, 1);
  glBegin(GL_QUADS);
  for (const auto& [x, y] : kCorners) {
    glTexCoord2d(x, y);
    // Maps texture coordinates from 0 to 1 onto -1 to 1, so the quad is centred on its origin and
    // 2 wide before scaling.
    glVertex3d(2 * x - 1, 2 * y - 1, 0);
  }
  glEnd();
  glPopAttrib();
}

void draw_content(const SceneryObject& object) {
  switch (object.kind) {
    case SceneryObject::TexturedQuad:
      scenery_draw_textured_quad(*object.picture);
      break;
    case SceneryObject::Eobj:
      eobj_draw(*object.eobj);
      break;
    case SceneryObject::Group:
      group_draw(object.component_group);
      break;
  }
}

void draw_object(SceneryObject& object, double now) {
  // Objects without a bead of their own, such as those at texts, are turned by the frame of bead 0
  // if they have an orientation along the knot.
  int bead = 0;
  // An object whose anchor is gone isn't drawn, and its clock isn't advanced either.
  if (!find_anchor(object, bead)) return;
  // Comes after the anchor on purpose: a place in four dimensions overrides it.
  if (object.is(kScenery4d)) object.location = project_4d_point(object.position_4d);
  const double passed = now - object.last_drawn;
  object.last_drawn = now;
  if (object.rolling) object.location.y -= group_roll_distance(object.component_group, passed);
  grow(object, passed);

  glPushMatrix();
  // OpenGL applies these to the vertices in reverse: the content spins about its own axis, is
  // moved by the offset, then scaled, turned and put in its place. The offset therefore grows with
  // the object, and the spin axis belongs to the model and not to the scene.
  glTranslated(object.location.x, object.location.y, object.location.z);
  turn(object, bead);
  // Dividing by the view's scale cancels the zoom: at a scale of 2 the object is drawn at half
  // size.
  const double scale = scenery.display_scale * object.scale * (object.is(kSceneryScreenSize) ? 1 / par.vscale : 1);
  glScaled(scale, scale, scale);
  glTranslated(object.offset.x, object.offset.y, object.offset.z);
  const Vector3& axis = object.rotation_axis;
  // The angle comes from the absolute time, so uneven frames don't add up to an error. At 90
  // degrees by second, phase 30 and time 5 it is 480, reduced to 120.
  glRotated(fmod_floor(object.rotation_rate * now + object.rotation_phase, 360), axis.x, axis.y, axis.z);
  draw_content(object);
  glPopMatrix();
}

bool moves(const SceneryObject& object) {
  return growth_rate(object) > 0 || object.rotation_rate != 0 ||
         (object.kind == SceneryObject::Group && group_moves(object.component_group));
}

/// The link alone, seen from the front, in the lower left corner of the back buffer. Its beads reach 9 from the origin.
Image take_picture(int size) {
  const WholeDrawing whole;
  const WithoutGlasses colours;
  double reach = 10;
  // Leaves room for the tube around the outermost beads: a radius of 2 needs 11.1, while thin
  // tubes keep the 10.
  for (int k = 0; k < link.component_count; ++k)
    reach = std::max(reach, 9.1 + drawn_radius(link.component[k], link.component[k].first));
  glMatrixMode(GL_PROJECTION);
  glPushMatrix();
  glLoadIdentity();
  // The depth range is centred on the origin as well: with a reach of 10 it runs from -5 to 15
  // from the eye. A parallel projection allows a negative near plane.
  glOrtho(-reach, reach, -reach, reach, 5 - reach, 5 + reach);  // the eye stands at 5
  // These groups cover what is changed below: viewport, draw and read buffers, clear colour,
  // colour mask and fog.
  glPushAttrib(GL_VIEWPORT_BIT | GL_COLOR_BUFFER_BIT | GL_ENABLE_BIT | GL_PIXEL_MODE_BIT);
  glDrawBuffer(GL_BACK);  // also after `sbuffer'
  glViewport(0, 0, size, size);
  glColorMask(true, true, true, true);
  glDisable(GL_FOG);  // it covers the picture where that stands
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  glMatrixMode(GL_MODELVIEW);
  glPushMatrix();
  glLoadIdentity();
  gluLookAt(0, 0, 5, 0, 0, 0, 0, 1, 0);
  draw_knot();
  glPopMatrix();
  glMatrixMode(GL_PROJECTION);
  glPopMatrix();
  glMatrixMode(GL_MODELVIEW);

  Image picture(size, size, 4);
  glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  glReadBuffer(GL_BACK);
  glReadPixels(0, 0, size, size, GL_RGBA, GL_UNSIGNED_BYTE, picture.samples.data());
  std::vector<float> depths(picture.samples.size() / 4);
  glReadPixels(0, 0, size, size, GL_DEPTH_COMPONENT, GL_FLOAT, depths.data());
  glPopClientAttrib();
  glPopAttrib();
  // Has to follow glPopAttrib(), so that it clears with the restored colour and mask.
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);  // the next frame may clear nothing
  for (std::size_t i = 0; i < depths.size(); ++i) {
    std::uint8_t* const p = &picture.samples[4 * i];
    // Only a pixel that is both at the far plane and nearly black becomes transparent: (5, 5, 5)
    // at depth 1 does, but at depth 0.4 it belongs to the link and stays opaque.
    p[3] = depths[i] == 1 && p[0] + p[1] + p[2] < 20 ? 0 : 255;  // a dark strand is no background
  }
  return picture;
}

Image picture_of_link() {
  const KeptLook look;
  const LinkSetAside users_link;
  knot_drawing_mode = kTubeLayer;
  param_set("cyl-rad", snapshots.radius);
  // take_picture() builds its projection on the beads lying within 9 of the origin, so this must
  // come first.
  execute_command("fitto 9");
  if (snapshots.luxo) execute_command("luxo");
  const WindowRecord& view_window = windows[kViewWindow];  // may be smaller now than when the size was set
  // The square has to fit into the window: a size of 128 in a window of 300 by 100 gives a picture
  // of 100.
  return take_picture(std::min({snapshots.size, view_window.width, view_window.height}));
}

// Quads and groups never count as solid, and neither does a model with even one textured or
// transparent entity. One without entities does.
bool is_solid(const SceneryObject& object) {
  const auto lets_through = [](const EobjEntity& entity) { return entity.picture || entity.colour.alpha < 1; };
  return object.kind == SceneryObject::Eobj && std::ranges::none_of(object.eobj->entities, lets_through);
}

void draw_objects(bool solid) {
  if (!scenery.shown || scenery_objects.empty()) return;
  // Also restores the alpha function and the current colour, which scenery_draw_textured_quad()
  // changes but doesn't save itself.
  glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT | GL_CURRENT_BIT);
  glDisable(GL_LIGHTING);
  glEnable(GL_BLEND);
  glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  glEnable(GL_NORMALIZE);  // objects are scaled
  const double now = picture_seconds();
  for (SceneryObject& object : scenery_objects)
    if (is_solid(object) == solid) draw_object(object, now);
  glPopAttrib();
}

void draw_solid_scenery() {
  if (scenery.shown && scenery.sorted) scenery_sort();
  draw_objects(true);
}
void draw_other_scenery() {
  if (!scenery.shown) return;
  draw_objects(false);
  // Asks for another frame only while something grows, spins or moves, so that a scene at rest
  // isn't redrawn all the time.
  if (std::ranges::any_of(scenery_objects, moves)) draw_next_frame_soon();
  draw_crossing_sphere();
}

}  // namespace

void draw_scenery() {
  draw_solid_scenery();
  draw_other_scenery();
}

void move_scenery_to_anchors() {
  for (SceneryObject& object : scenery_objects) {
    int bead = 0;
    // The result may be ignored, because an object whose anchor is gone keeps its last location.
    find_anchor(object, bead);
  }
}

void scenery_snapshot(const CommandWords& line) {
  unsigned attachment = kSceneryFirstBead;
  // The index is the last argument: `snapshot 2` means component 2, and `snapshot bead 40` means
  // bead 40.
  int index = line.integer(line.count() == 3 ? 3 : 2);
  if (line.count() == 1) {
    // Successive calls go round the components, with three of them 0, 1, 2, 0. The lower bound of
    // 1 prevents a division by zero for an empty link.
    index = snapshots.made++ % std::max(1, link.component_count);
  } else if (line.count() == 3) {
    attachment = scenery_attach_kind(line.word(2));
    if (!attachment) return;
  }
  Image picture = picture_of_link();

  const unsigned size_flag = attachment == kSceneryText ? unsigned(kSceneryScreenSize) : 0;
  SceneryObject& object = scenery_new(SceneryObject::TexturedQuad, attachment | kSceneryBillboard | size_flag);
  object.attach_to(index);
  object.picture = std::make_shared<SurfacePicture>(std::move(picture));
}

void set_snapshot_size(const CommandWords& line) {
  if (line.count() >= 2) {
    const int n = line.integer(2), most = std::min(windows[kViewWindow].width, windows[kViewWindow].height);
    if (n > most)
      return report_messagef("!snapshot viewport size must not be greater than minimum window dimensions (%d)", most);
    if (n < 4 || n > 4096) return report_messagef("!absurd value of %d for snapshot viewport size", n);
    // Both are set, so a chosen size outlasts a reset, unlike the radius.
    snapshots.size = snapshots.default_size = n;
  }
  output_textf("Scenery snapshot is %d pixels, will reset to %d pixels upon a Vortikal reset.\n", snapshots.size,
               snapshots.default_size);
}

void set_snapshot_radius(const CommandWords& line) {
  if (line.count() >= 2) snapshots.radius = line.real(2);
  output_textf("scenery snapshot cyl-rad is %f\n", snapshots.radius);
}

void set_snapshot_light(const CommandWords& line) {
  if (line.count() >= 2) snapshots.luxo = line.integer(2) != 0;
  output_textf("Scenery snapshot luxo mode is %s", snapshots.luxo ? "on.\n" : "off.\n");
}

// The light mode and the count of snapshots made are left alone.
void reset_snapshots() {
  snapshots.size = snapshots.default_size;
  snapshots.radius = kSnapshotRadius;
}

void register_scenery_drawing() {
  on_draw(DrawStep::SolidObjects, draw_solid_scenery);
  on_draw(DrawStep::SceneObjects, draw_other_scenery);
}

}  // namespace vortikal
