#include "scenery/objects/scenery.h"

#include <algorithm>
#include <cstdio>

#include "command/options.h"
#include "command/reset.h"
#include "construct/shaping/transform.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/integrators.h"
#include "dynamics/relax/relax.h"
#include "render/camera/camera.h"
#include "scenery/objects/crossing_sphere.h"
#include "scenery/objects/groups.h"
#include "scenery/objects/loading.h"
#include "scenery/objects/scenery_drawing.h"

namespace vortikal {

std::vector<SceneryObject> scenery_objects;
ScenerySettings scenery;

namespace {

struct KeptDefaults {
  int group = 0, priority = 0;
  double vertex_scale = 1, scale = 1;
  MaterialIndex material = kBoxMaterial;
};
KeptDefaults kept;

const OptionWord<unsigned> kAttachWords[] = {{"bcomp", kSceneryFirstBead},     {"ecomp", kSceneryLastBead},
                                             {"cmcomp", kSceneryCentroid},     {"bead", kSceneryBead},
                                             {"arclength", kSceneryArcLength}, {"txt", kSceneryText}};

bool named(const SceneryObject& object, std::string_view name) {
  return object.kind == SceneryObject::Eobj && object.eobj->name == name;
}

void scenery_dynamics_step() {
  if (!scenery.dynamic) return;
  const auto [right, up, towards] = get_view_axes();
  for (SceneryObject& object : scenery_objects)
    if (object.is(kSceneryDynamic)) object.location += par.par0 * elec_force_at_point(object.location) + par.par1 * up;
}

void shift_with_knot(const Vector3& by) {
  for (SceneryObject& object : scenery_objects)
    if (object.is(kSceneryFollows)) object.location -= by;
}

bool scenery_point_inside(const Vector3& point) {
  return std::any_of(scenery_objects.begin(), scenery_objects.end(), [&](const SceneryObject& object) {
    return object.kind == SceneryObject::Eobj && eobj_point_in_box(*object.eobj, point);
  });
}

}  // namespace

SceneryObject& scenery_new(SceneryObject::Kind kind, unsigned flags) {
  SceneryObject& object = scenery_objects.emplace_back();
  object.kind = kind;
  object.id = scenery.next_id++;
  object.group = scenery.group;
  object.priority = scenery.priority;
  object.flags = flags | (scenery.dynamic ? unsigned(kSceneryDynamic) : 0);
  object.rolling = scenery.rolling;
  object.scale = object.target_scale = scenery.scale;
  object.growth = scenery.growth;
  object.shrink = scenery.shrink;
  object.last_drawn = elapsed_seconds();
  object.offset = scenery.offset;
  return object;
}

unsigned scenery_attach_kind(std::string_view word) {
  if (const unsigned* const flag = find_option(kAttachWords, word)) return *flag;
  report_message("!Unknown option, try one of:  bead  bcomp  ecomp  arclength  txt");
  return 0;
}

bool scenery_attach_exists(unsigned kind, int index) {
  return std::any_of(scenery_objects.begin(), scenery_objects.end(), [&](const SceneryObject& object) {
    return (object.flags & kSceneryAttachments) == kind && object.attach_index == index;
  });
}

void scenery_delete_group(int group) {
  std::erase_if(scenery_objects, [&](const SceneryObject& object) { return object.group == group; });
  par.dirty = 1;
}

void scenery_delete_by_name(std::string_view name) {
  const auto found = std::find_if(scenery_objects.begin(), scenery_objects.end(),
                                  [&](const SceneryObject& object) { return named(object, name); });
  if (found == scenery_objects.end()) return;
  scenery_objects.erase(found);
}

void scenery_delete_all() {
  scenery_objects.clear();
}

void scenery_cull(double y) {
  std::erase_if(scenery_objects, [&](const SceneryObject& object) {
    return object.kind == SceneryObject::Group && group_position(object.component_group).y + object.location.y < y;
  });
}

void scenery_shift_beads(int n) {
  if (link.bead_count < 1) return;
  for (SceneryObject& object : scenery_objects) {
    if (!object.is(kSceneryBead)) continue;
    const long shifted = (long(object.attach_index) + n) % link.bead_count;
    object.attach_index = int(shifted < 0 ? shifted + link.bead_count : shifted);
  }
}

void scenery_translate_all(const Vector3& by) {
  for (SceneryObject& object : scenery_objects) object.location += by;
}

void scenery_detach(std::string_view name) {
  for (SceneryObject& object : scenery_objects)
    if (named(object, name)) object.flags &= ~kSceneryAttachments;
}

void scenery_set_target_size(std::string_view prefix, double size) {
  for (SceneryObject& object : scenery_objects) {
    if (object.kind != SceneryObject::Eobj || !match_abbrev(prefix, object.eobj->name)) continue;
    object.target_scale = size;
    object.last_drawn = elapsed_seconds();  // growth begins now, not when the last frame was drawn
  }
}

void scenery_set_attached_bead(int bead) {
  const auto found = std::find_if(scenery_objects.begin(), scenery_objects.end(),
                                  [](const SceneryObject& object) { return object.is(kSceneryBead); });
  if (found != scenery_objects.end()) found->attach_index = bead;
}

void scenery_list() {
  for (const SceneryObject& object : scenery_objects) {
    output_textf("#%d, ", object.id);
    if (object.kind == SceneryObject::TexturedQuad) output_text("textured quad: \n");
    if (object.kind != SceneryObject::Eobj) continue;
    const Vector3& p = object.location;
    output_textf("object: %s  loc %f %f %f  scale %f %f %f %f  flags %d\n", object.eobj->name.c_str(), p.x, p.y, p.z,
                 object.scale, object.target_scale, object.growth, object.shrink, int(object.flags));
  }
  output_text(count_noun(long(scenery_objects.size()), "scenery object") + "\n");
}

void scenery_sort() {
  constexpr double kFirst = 100000;  // solid objects come before all that may be transparent
  for (SceneryObject& object : scenery_objects) {
    object.depth = view_project(object.location).z;
    if (object.kind != SceneryObject::Eobj) continue;
    if (object.eobj->entities.empty()) {
      if (par.Debug) std::fputs("NULL pointer (first_entity) in scenery_sort()!\n", stderr);
      continue;
    }
    if (!(object.eobj->flags & kEobjSorted) && !object.eobj->entities[0].picture) object.depth = kFirst;
  }
  std::stable_sort(scenery_objects.begin(), scenery_objects.end(), [](const SceneryObject& a, const SceneryObject& b) {
    return a.depth != b.depth ? a.depth > b.depth : a.priority > b.priority;
  });
}

bool scenery_rasterize_by_id(int id, std::uint8_t value, CubicLatticeKnot& engine) {
  for (const SceneryObject& object : scenery_objects) {
    if (object.id != id) continue;
    if (object.kind == SceneryObject::Eobj) {
      eobj_rasterize_into_lattice(*object.eobj, value, engine);
      return true;
    }
    report_messagef("!scenery object #%d is not of the right kind", id);
    return false;
  }
  report_messagef("!no scenery with ID number %d", id);
  return false;
}

void scenery_obstacles_present() {
  point_in_obstacle = scenery_point_inside;
}

void scenery_push_defaults() {
  kept = {scenery.group, scenery.priority, eobj_settings.vertex_scale, scenery.scale, eobj_settings.material};
}

void scenery_pop_defaults() {
  scenery.group = kept.group;
  scenery.priority = kept.priority;
  eobj_settings.vertex_scale = kept.vertex_scale;
  scenery.scale = kept.scale;
  eobj_settings.material = kept.material;
}

void scenery_reset() {
  scenery_objects.clear();
  scenery_forget_loaded();
  // Rates, the colour and the test frame are the user's own.
  ScenerySettings fresh;
  fresh.growth = scenery.growth;
  fresh.shrink = scenery.shrink;
  fresh.colour = scenery.colour;
  fresh.test_frame = scenery.test_frame;
  scenery = fresh;
  eobj_settings = {.new_method = eobj_settings.new_method};
  point_in_obstacle = nullptr;
  reset_snapshots();
  reset_crossing_sphere();
}

void register_scenery() {
  add_reset_hook(ResetStep::Others, scenery_reset);
  on_relax_step(RelaxStep::SceneryDynamics, scenery_dynamics_step);
  scenery_shift_with_knot = shift_with_knot;
}

}  // namespace vortikal
