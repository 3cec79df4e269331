#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/vector.h"
#include "platform/gl_objects.h"
#include "platform/picture_encoder.h"
#include "render/appearance/colour.h"
#include "render/appearance/materials.h"

namespace vortikal {

// Polygon models that stand in the scene, and their text format EOBJ: the number of vertices, the vertices, and then
// lines with points, lines and polygons between them.

/// A picture on a surface, shared by all that show it.
struct SurfacePicture {
  Image image;
  WindowTexture texture;
  bool grey = false;  ///< as both eyes see it through an anaglyph's glasses

  explicit SurfacePicture(Image picture) : image(std::move(picture)) {}
  ~SurfacePicture();
  SurfacePicture(const SurfacePicture&) = delete;
  SurfacePicture& operator=(const SurfacePicture&) = delete;
  void bind();
};

enum EobjEntityFlag : unsigned {
  kEntityLit = 0x1,            ///< with the normal of its face
  kEntityVertexNormals = 0x2,  ///< in place of that one
  kEntityCulled = 0x4,         ///< its back isn't drawn
  kEntityOwnAlpha = 0x8        ///< given by the file; the user's alpha leaves it alone
};
struct EobjEntity {
  enum Kind { Points = 0, LineLoop = 2, LineStrip = 3, Polygon = 9 };  ///< as GL numbers them
  Kind kind = Points;
  Colour colour{1, 1, 1, 1};
  unsigned flags = 0;
  double point_size = 1, line_width = 1;
  std::vector<int> vertices;
  std::vector<int> normals;  ///< for each vertex another one, whose place is its normal
  Vector3 face_normal;       ///< of polygons; seen from where it points to, they turn to the left
  std::array<double, 4> face_plane{};
  bool bent = false;  ///< so much that each of its triangles needs its own normal
  std::shared_ptr<SurfacePicture> picture;
};

enum EobjFlag : unsigned {
  kEobjOutlines = 0x1,  ///< polygons are read as line loops
  kEobjSorted = 0x2,    ///< may be transparent, so it is drawn in the order of depth
  kEobjCulled = 0x4,
  kEobjObstacle = 0x8
};
struct EobjObject {
  std::string name;  ///< empty for a copy of the link
  unsigned flags = 0;
  std::vector<Vector3> vertices;
  std::vector<EobjEntity> entities;
  Vector3 box_minimum, box_maximum;

  ~EobjObject();
};
using EobjPointer = std::shared_ptr<EobjObject>;

struct EobjSettings {
  double vertex_scale = 1;
  bool old_fancy_normals = false;  ///< in F lines the normal stands before its vertex
  MaterialIndex material = kBoxMaterial;
  bool new_method = false;  ///< draws in the material of boxes, whatever `material` says
};
extern EobjSettings eobj_settings;

/// Reads EOBJ text. With an alpha of 0 the file's own alphas don't withstand later changes. Null after a message.
EobjPointer eobj_read(std::string_view text, unsigned flags, double alpha);

/// A copy of the link. Surfaces: a polygon for each component. Bands: between the components 0 and 1, 2 and 3 ...
/// Filaments: lines. Null after a message.
enum class EobjCopy { Surfaces = 1, Bands = 2, Filaments = 4 };
EobjPointer eobj_from_components(EobjCopy how, unsigned flags);

/// Of everything whose alpha the file doesn't give.
void eobj_set_alpha(EobjObject& object, double alpha);
/// Of the entities with low to high vertices.
void eobj_set_colour_in_range(EobjObject& object, const Colour& colour, int low, int high);
/// Appends the lines of the vertices, or of the faces, whose indices get the offset.
void eobj_save_part(std::string& out, const EobjObject& object, bool faces, int offset);
/// Only obstacles answer. The point counts in the object's own coordinates.
bool eobj_point_in_box(const EobjObject& object, const Vector3& point);

struct CubicLatticeKnot;
/// Sets the sites inside a convex object, whose origin lies at that of the lattice knot. False after a message.
bool eobj_rasterize_into_lattice(const EobjObject& object, std::uint8_t value, CubicLatticeKnot& engine);

void eobj_draw(const EobjObject& object);

}  // namespace vortikal
