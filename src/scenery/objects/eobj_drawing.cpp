/*
 * Draws polygon models with OpenGL, keeps the textures of their pictures up to date, and fills
 * lattice sites inside a model. `eobj_draw` passes the entities in their stored order to an
 * `EntityPen`, which remembers the state it last gave to GL and sends only differences. Both
 * drawing and filling rely on the face normals, planes and box that were computed when the model
 * was made.
 */
#include <algorithm>
#include <utility>

#include <GL/gl.h>

#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "lattice/engine/engine.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/materials.h"
#include "render/effects/shaders.h"
#include "render/images/image_readers.h"
#include "scenery/objects/eobj.h"

namespace vortikal {

namespace {

void gl_switch(GLenum capability, bool on) {
  on ? glEnable(capability) : glDisable(capability);
}

/// Draws entities one after another and changes only what differs from the one before.
class EntityPen {
 public:
  // Brings GL to the state that the fields describe, because `eobj_draw_entity` compares with the
  // fields alone and would otherwise skip a change that is needed. Texturing is taken to be off
  // already.
  EntityPen(MaterialIndex material, bool culled) : material_(material), culled_(culled) {
    glDisable(GL_COLOR_MATERIAL);
    glEnable(GL_LIGHTING);
    choose_program();
    set_shiny(true);
    set_sizes();
    glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, 1);  // where the back is shown it has its light
    gl_switch(GL_CULL_FACE, culled_);
  }

  void eobj_draw_entity(const EobjObject& object, const EobjEntity& entity) {
    const bool lit = entity.flags & kEntityLit, textured = bool(entity.picture);
    if (lit != lit_ || textured != textured_) {
      gl_switch(GL_LIGHTING, lit_ = lit);
      gl_switch(GL_TEXTURE_2D, textured_ = textured);
      choose_program();
      set_colour();
    }
    if (const bool culled = entity.flags & kEntityCulled; culled != culled_) gl_switch(GL_CULL_FACE, culled_ = culled);
    if (entity.point_size != point_size_ || entity.line_width != line_width_) {
      point_size_ = entity.point_size;
      line_width_ = entity.line_width;
      set_sizes();
    }
    if (entity.colour != colour_) {
      colour_ = entity.colour;
      set_colour();
    }
    if (entity.picture) entity.picture->bind();
    if (const bool smooth = !entity.normals.empty(); smooth != shiny_) set_shiny(smooth);
    emit(object, entity);
  }

 private:
  /// Pictures are shown as they are, and so is what has no light.
  void choose_program() const { glsl_use_for(textured_ ? ShadedObject::Nothing : ShadedObject::Scenery); }

  /// A highlight would whiten the whole of a flat face.
  void set_shiny(bool shiny) {
    const float black[] = {0, 0, 0, 1};
    shiny_ = shiny;
    shiny ? use_material(material_) : glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, black);
    set_colour();
  }

  /// Not by GL_COLOR_MATERIAL: drivers skip a colour that is the current one, also after the material has changed.
  void set_colour() const {
    const Colour seen = colour_for_both_eyes(colour_);
    // The current colour serves entities without light, `light_with_colour` those with it: with
    // GL_COLOR_MATERIAL off, lighting ignores `glColor4d`.
    glColor4d(seen.red, seen.green, seen.blue, seen.alpha);
    light_with_colour(seen, 1);
    glsl_component_colour(colour_);
  }

  /// The screen shows at least a pixel, and so does each tile of a picture that is larger.
  void set_sizes() const {
    // The limit comes before the last factor: a size of 0.5 with a `vscale` of 1 and a
    // `line_width_scale` of 2 gives 1 * 2 = 2.
    glPointSize(float(std::max(1.0, point_size_ * par.vscale) * line_width_scale));
    glLineWidth(float(std::max(1.0, line_width_ * par.vscale) * line_width_scale));
  }

  static void emit(const EobjObject& object, const EobjEntity& entity) {
    static const double kCorners[4][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    const auto corner = [&](std::size_t k) {
      if (k < entity.normals.size()) glNormal3dv(&object.vertices[entity.normals[k]].x);
      if (entity.picture && k < 4) glTexCoord2dv(kCorners[k]);
      glVertex3dv(&object.vertices[entity.vertices[k]].x);
    };
    // A bent polygon with five corners becomes the triangles 0 1 2, 0 2 3 and 0 3 4, each with its
    // own normal. Vertex normals, if there are any, replace it in `corner`.
    if (entity.bent && entity.flags & kEntityLit) {
      const auto place = [&](std::size_t k) { return object.vertices[entity.vertices[k]]; };
      glBegin(GL_TRIANGLES);
      for (std::size_t k = 2; k < entity.vertices.size(); ++k) {
        const Vector3 normal = triangle_normal(place(0), place(k - 1), place(k));
        glNormal3dv(&normal.x);
        corner(0), corner(k - 1), corner(k);
      }
      glEnd();
      return;
    }
    if (entity.flags & kEntityLit) glNormal3dv(&entity.face_normal.x);
    glBegin(GLenum(entity.kind));
    for (std::size_t k = 0; k < entity.vertices.size(); ++k) corner(k);
    glEnd();
  }

  const MaterialIndex material_;
  bool lit_ = true, culled_, textured_ = false, shiny_ = true;
  double point_size_ = 1, line_width_ = 1;
  Colour colour_{1, 1, 1, 1};
};

}  // namespace

SurfacePicture::~SurfacePicture() {
  // Without a running program and its graphics no GL call may be made, so the texture is then left
  // alone.
  if (program.graphics && program.running) texture.release();
}

void SurfacePicture::bind() {
  const bool now_grey = anaglyph_greys && !anaglyph_textures;
  if (std::exchange(grey, now_grey) != now_grey) texture.invalidate();
  texture.bind([this] {
    if (!grey) return make_texture(image);
    Image shades = image;
    // Each pixel has four bytes. The brightest of the first three replaces them all, so 200, 50,
    // 10 becomes 200, 200, 200, and the fourth stays. This works on a copy, as the coloured image
    // is needed again when the mode changes back.
    for (std::size_t i = 0; i + 3 < shades.samples.size(); i += 4) {
      std::uint8_t* const p = &shades.samples[i];
      std::fill_n(p, 3, std::max({p[0], p[1], p[2]}));
    }
    make_texture(shades);
  });
}

void eobj_draw(const EobjObject& object) {
  // The pen's switches, material, light model and sizes are restored by `glPopAttrib`. The shader
  // program isn't part of these attributes and is therefore reset separately.
  glPushAttrib(GL_ENABLE_BIT | GL_LIGHTING_BIT | GL_LINE_BIT | GL_POINT_BIT);
  EntityPen pen(eobj_settings.new_method ? kBoxMaterial : eobj_settings.material, object.flags & kEobjCulled);
  for (const EobjEntity& entity : object.entities) pen.eobj_draw_entity(object, entity);
  glsl_use_for(ShadedObject::Nothing);
  glPopAttrib();
}

bool eobj_rasterize_into_lattice(const EobjObject& object, std::uint8_t value, CubicLatticeKnot& engine) {
  output_textf("rasterizing scenery object `%s' into cubic lattice with value %d\n", object.name.c_str(), value);
  // The box is clamped, so that far objects don't overflow the sums.
  const auto site = [](double x, int origin) { return round_to_int(std::clamp(x, -1e8, 1e8)) + origin; };
  const IntVector3& o = engine.offset;
  const Vector3 &a = object.box_minimum, &b = object.box_maximum;
  // Two sites are added on each side after rounding: a minimum of -3.4 with an origin of 50 gives
  // -3 + 50 - 2 = 45. This margin must fit into the lattice too, or nothing is written.
  const IntVector3 low{site(a.x, o.x) - 2, site(a.y, o.y) - 2, site(a.z, o.z) - 2};
  const IntVector3 high{site(b.x, o.x) + 2, site(b.y, o.y) + 2, site(b.z, o.z) + 2};
  if (!engine.size.contains(low) || !engine.size.contains(high))
    return report_failure("!bounding box of object doesn't lie within lattice");
  output_textf("lattice bbox: (%d, %d, %d) --> (%d, %d, %d)\n", low.x, low.y, low.z, high.x, high.y, high.z);

  // One polygon with the point on the `plane_side` side of its plane is enough to leave a site
  // out, which describes the inside of convex objects only.
  const auto inside = [&](const Vector3& p) {
    return std::ranges::none_of(object.entities, [&](const EobjEntity& entity) {
      return entity.kind == EobjEntity::Polygon && plane_side(p, entity.face_plane);
    });
  };
  for (int z = low.z; z <= high.z; ++z)
    for (int y = low.y; y <= high.y; ++y)
      for (int x = low.x; x <= high.x; ++x)
        if (inside({double(x - o.x), double(y - o.y), double(z - o.z)})) engine.at({x, y, z}) = value;
  return true;
}

}  // namespace vortikal
