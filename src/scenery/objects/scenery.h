#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "construct/four_d/four_d.h"
#include "core/geometry.h"
#include "core/kept_beads.h"
#include "core/vector.h"
#include "scenery/objects/eobj.h"

namespace vortikal {

// Things that stand in the scene beside the link: polygon models, pictures of knots, and component groups. They can
// follow beads, components and texts, face the viewer, grow, spin and be in the beads' way.

enum SceneryFlag : unsigned {
  kSceneryBillboard = 0x1,    ///< faces the viewer
  kSceneryFirstBead = 0x2,    ///< at the first bead of a component
  kSceneryLastBead = 0x4,     ///< at the last one
  kSceneryBead = 0x8,         ///< at a bead, and a fraction of the way to the next
  kSceneryText = 0x10,        ///< at a text object
  kSceneryScreenSize = 0x20,  ///< keeps its size on the screen
  kSceneryAlongEye = 0x40,    ///< along the knot, and as far as it can towards the viewer
  kSceneryAlongUp = 0x80,     ///< along the knot and up in the window
  kSceneryWalk = 0x100,       ///< along the knot and up in the scene
  kSceneryTestFrame = 0x200,
  kScenery4d = 0x400,         ///< its place lies in four dimensions
  kSceneryArcLength = 0x800,  ///< only said by the user; becomes kSceneryBead
  kSceneryCentroid = 0x1000,  ///< at the centroid of a component
  kSceneryFollows = 0x2000,   ///< moves with the link when that is centred
  kSceneryDynamic = 0x8000,   ///< driven by the beads' repulsion
  kSceneryViewport = 0x10000
};
inline constexpr unsigned kSceneryAttachments = 0x181e, kSceneryOrientations = 0x3c1;

struct SceneryObject {
  enum Kind { TexturedQuad = 1, Eobj = 2, Group = 3 };
  Kind kind = Eobj;
  std::shared_ptr<SurfacePicture> picture;  ///< of a textured quad
  EobjPointer eobj;
  int component_group = -1;

  int id = 0, group = 0, priority = 0;
  unsigned flags = 0;
  // What it is attached to.
  KeptPoint point;
  KeptComponent component;
  int text = 0;
  Vector3 location, offset;  ///< the offset is scaled with the object
  Vector4 position_4d;
  double scale = 1, target_scale = 1, growth = 1, shrink = 1;  ///< the rates by seconds
  double rotation_rate = 0, rotation_phase = 0;                ///< degrees by second, degrees
  Vector3 rotation_axis = kAxisZ;
  bool rolling = false;
  double last_drawn = 0;  ///< or when it was made; seconds of the program
  double depth = 0;       ///< in the window

  bool is(unsigned flag) const { return flags & flag; }
  /// A bead, component or text, as the flags say.
  void attach_to(int index, double fraction = 0);
};
extern std::vector<SceneryObject> scenery_objects;

/// What `scenery` sets, mostly for the objects that are made next.
struct ScenerySettings {
  bool shown = false, sorted = true;
  bool movable = false, dynamic = false, rolling = false, avoidance = false;
  int next_id = 0, group = 0, priority = 0;
  unsigned eobj_flags = 0, orientation = 0;
  double scale = 1, display_scale = 1, alpha = 1;
  double growth = 1, shrink = 1;
  Vector3 offset = {};
  Colour colour{1, 1, 1, 1};
  Matrix4 test_frame;
};
extern ScenerySettings scenery;

/// Appends an object that has everything from the settings.
SceneryObject& scenery_new(SceneryObject::Kind kind, unsigned flags);
/// "bcomp", "ecomp", "cmcomp", "bead", "arclength", "txt"; 0 after a message.
unsigned scenery_attach_kind(std::string_view word);

void scenery_delete_group(int group);
/// Sets the sites of the lattice that lie inside a model; false after a message.
bool scenery_rasterize_by_id(int id, std::uint8_t value, CubicLatticeKnot& engine);
/// Deletes the first model of this name.
void scenery_delete_by_name(std::string_view name);
void scenery_delete_all();
/// Objects at beads move on by this many.
void scenery_shift_beads(int n);
/// Models of this name stay where they are.
void scenery_detach(std::string_view name);
/// The first object that stands at a bead goes to another one.
void scenery_set_attached_bead(int bead);

void scenery_reset();

void register_scenery();

}  // namespace vortikal
