/*
 * Keeps the shared list of scenery objects and the settings that new ones start from. An object
 * copies its rates, scale, offset and group when it is made, so changing those settings later
 * leaves it as it was. Its flags decide whether an attachment index means a bead, a text or a
 * component, so they have to be set before attach_to() is called. Registration ties this state to
 * resetting, to lending the link and to the relaxation steps.
 */
#include "scenery/objects/scenery.h"

#include <algorithm>

#include "command/lending.h"
#include "command/options.h"
#include "command/reset.h"
#include "construct/shaping/transform.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/time.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/integrators.h"
#include "dynamics/relax/relax.h"
#include "render/camera/camera.h"
#include "scenery/objects/crossing_sphere.h"
#include "scenery/objects/loading.h"
#include "scenery/objects/scenery_drawing.h"

namespace vortikal {

std::vector<SceneryObject> scenery_objects;
ScenerySettings scenery;

namespace {

const OptionWord<unsigned> kAttachWords[] = {{"bcomp", kSceneryFirstBead},     {"ecomp", kSceneryLastBead},
                                             {"cmcomp", kSceneryCentroid},     {"bead", kSceneryBead},
                                             {"arclength", kSceneryArcLength}, {"txt", kSceneryText}};

bool named(const SceneryObject& object, std::string_view name) {
  return object.kind == SceneryObject::Eobj && object.eobj->name == name;
}

// The switch alone isn't enough: an object moves only if it also has the flag, which scenery_new()
// gives to objects made while the switch was on.
void scenery_dynamics_step() {
  if (!scenery.dynamic) return;
  const auto [right, up, towards] = get_view_axes();
  for (SceneryObject& object : scenery_objects)
    if (object.is(kSceneryDynamic))  // the sum is the force on the beads, which push back
      object.location += par.par1 * up - par.par0 * elec_force_at_point(object.location);
}

// The shift is subtracted: with `by` = (1, 0, 0) an object at x = 3 goes to x = 2.
void shift_with_knot(const Vector3& by) {
  for (SceneryObject& object : scenery_objects)
    if (object.is(kSceneryFollows)) object.location -= by;
}

}  // namespace

// The fraction counts only for beads. Without a bead or text flag the index is stored as a
// component.
void SceneryObject::attach_to(int index, double fraction) {
  if (is(kSceneryBead))
    point = KeptPoint(index, fraction);
  else if (is(kSceneryText))
    text = index;
  else
    component = index;
}

// The reference points into the vector, so it is valid only until the next object is added or any
// is deleted.
SceneryObject& scenery_new(SceneryObject::Kind kind, unsigned flags) {
  SceneryObject& object = scenery_objects.emplace_back();
  object.kind = kind;
  object.id = scenery.next_id++;
  object.group = scenery.group;
  object.priority = scenery.priority;
  object.flags = flags | (scenery.dynamic ? unsigned(kSceneryDynamic) : 0);
  object.rolling = scenery.rolling;
  // Both sizes start equal, so a new object doesn't grow until its target is changed.
  object.scale = object.target_scale = scenery.scale;
  object.growth = scenery.growth;
  object.shrink = scenery.shrink;
  // Otherwise the first frame would count all the time since the program's start as passed.
  object.last_drawn = picture_seconds();
  object.offset = scenery.offset;
  return object;
}

unsigned scenery_attach_kind(std::string_view word) {
  if (const unsigned* const flag = find_option(kAttachWords, word)) return *flag;
  report_message("!Unknown option, try one of:  bead  bcomp  ecomp  arclength  txt");
  return 0;
}

void scenery_delete_group(int group) {
  std::erase_if(scenery_objects, [&](const SceneryObject& object) { return object.group == group; });
}

void scenery_delete_by_name(std::string_view name) {
  const auto found =
      std::ranges::find_if(scenery_objects, [&](const SceneryObject& object) { return named(object, name); });
  if (found != scenery_objects.end()) scenery_objects.erase(found);
}

void scenery_delete_all() {
  scenery_objects.clear();
}

// Bead numbers wrap in both directions: among 10 beads, bead 2 shifted by -5 gives -3 and so
// becomes 7. Objects whose bead is gone are left alone, and an empty link returns early because
// the count is the divisor.
void scenery_shift_beads(int n) {
  if (link.bead_count < 1) return;
  for (SceneryObject& object : scenery_objects)
    if (const int bead = object.point.bead(); object.is(kSceneryBead) && bead >= 0)
      object.attach_to(int(fmod_floor(double(bead) + n, link.bead_count)), object.point.fraction());
}

void scenery_detach(std::string_view name) {
  // Must come before the flags are cleared: afterwards nothing looks up the anchor any more, and
  // the object would stay where it was last drawn.
  move_scenery_to_anchors();
  for (SceneryObject& object : scenery_objects)
    if (named(object, name)) object.flags &= ~kSceneryAttachments;
}

void scenery_set_attached_bead(int bead) {
  const auto found =
      std::ranges::find_if(scenery_objects, [](const SceneryObject& object) { return object.is(kSceneryBead); });
  if (found != scenery_objects.end()) found->attach_to(bead, found->point.fraction());
}

bool scenery_rasterize_by_id(int id, std::uint8_t value, CubicLatticeKnot& engine) {
  for (const SceneryObject& object : scenery_objects) {
    if (object.id != id) continue;
    if (object.kind == SceneryObject::Eobj) return eobj_rasterize_into_lattice(*object.eobj, value, engine);
    return report_failure(text_printf("!scenery object #%d is not of the right kind", id));
  }
  return report_failure(text_printf("!no scenery with ID number %d", id));
}

// Settings that aren't named in the new value fall back to their defaults, so object numbers start
// again from 0 and the scenery is hidden.
void scenery_reset() {
  scenery_objects.clear();
  scenery_forget_loaded();
  // Rates, the colour and the test frame are the user's own.
  scenery = {
      .growth = scenery.growth, .shrink = scenery.shrink, .colour = scenery.colour, .test_frame = scenery.test_frame};
  eobj_settings = {.new_method = eobj_settings.new_method};
  point_in_obstacle = nullptr;
  reset_snapshots();
  reset_crossing_sphere();
}

namespace {

struct SceneryState {
  // The initializers copy the globals, so merely constructing a state records the present scenery.
  std::vector<SceneryObject> objects = scenery_objects;
  ScenerySettings settings = scenery;
  decltype(point_in_obstacle) obstacles = point_in_obstacle;

  /// What moves and grows stays the same.
  bool operator==(const SceneryState& other) const {
    const auto thing = [](const SceneryObject& object) { return std::tuple(object.id, object.eobj, object.picture); };
    return settings.shown == other.settings.shown && std::ranges::equal(objects, other.objects, {}, thing, thing);
  }
};

}  // namespace

void register_scenery() {
  add_reset_hook(ResetStep::Collections, scenery_reset);
  off_in_shows(scenery.shown);
  lend_with_link([] { return SceneryState(); },
                 [](const SceneryState& state) {
                   scenery_objects = state.objects;
                   scenery = state.settings;
                   point_in_obstacle = state.obstacles;
                 });
  on_relax_step(RelaxStep::SceneryDynamics, scenery_dynamics_step);
  scenery_shift_with_knot = shift_with_knot;
}

}  // namespace vortikal
