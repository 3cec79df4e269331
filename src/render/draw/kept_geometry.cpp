/*
 * Collects the faces of tubes and cylinders in indexed vertex arrays, keeps them by component and
 * draws them again until their fingerprint changes. `KeptGeometry::draw` sets `screen_batch` while
 * geometry is emitted, and stores the filled `FaceBatch` with its fingerprint. Opaque pieces are
 * drawn at once; translucent ones go into the shared list `waiting`, together with the matrix and
 * material of that moment. `draw_translucent_surfaces` later sorts their parts by depth, draws
 * them and then the shapes that waited for them. The list points into the kept pieces, so it must
 * be drawn or emptied before those are changed or removed.
 */
#include "render/draw/kept_geometry.h"

#include <algorithm>
#include <map>
#include <utility>

#include <GL/gl.h>
#include <GL/glext.h>

#include "app/shell/display.h"
#include "core/kept.h"
#include "core/parameters.h"
#include "core/program.h"
#include "render/camera/camera.h"
#include "render/draw/draw_function.h"
#include "render/draw/primitives.h"

namespace vortikal {

FaceBatch* screen_batch = nullptr;

namespace {
/// Larger pieces are drawn in parts and not kept: some 100,000 beads, 160 megabytes.
constexpr std::size_t kMostVertices = 4'000'000;

/// The vertices that came last, by a hash of their place. Neighbouring quads share theirs.
std::array<std::uint32_t, 4096> recent;

void draw_elements(GLenum kind, std::span<const std::uint32_t> corners) {
  if (!corners.empty()) glDrawElements(kind, GLsizei(corners.size()), GL_UNSIGNED_INT, corners.data());
}
}  // namespace

// Culling that is already on counts as a no, which matters to the callers: they switch it on for
// themselves and simply off afterwards. The front face must also agree with the present matrix, or
// culling would remove the outer sides in place of the inner ones.
bool outer_sides_do() {
  for (GLenum state : {GL_CLIP_PLANE0, GL_CULL_FACE})
    if (glIsEnabled(state)) return false;
  GLint mode[2], shader, sense;
  glGetIntegerv(GL_POLYGON_MODE, mode);
  glGetIntegerv(GL_CURRENT_PROGRAM, &shader);  // it may leave holes
  glGetIntegerv(GL_FRONT_FACE, &sense);
  return mode[0] == GL_FILL && !shader && GLenum(sense) == outer_sense(model_matrix());
}

namespace {
/// What GL lights a surface with.
class MaterialNow {
 public:
  // GL can be asked for one side at a time only; the front stands for both and is later set on
  // both.
  MaterialNow() {
    for (int i = 0; i < 4; ++i) glGetMaterialfv(GL_FRONT, kColours[i], colours_[i].data());
    glGetMaterialfv(GL_FRONT, GL_SHININESS, &shininess_);
  }
  void use() const {
    for (int i = 0; i < 4; ++i) glMaterialfv(GL_FRONT_AND_BACK, kColours[i], colours_[i].data());
    glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, shininess_);
  }

 private:
  static constexpr GLenum kColours[] = {GL_AMBIENT, GL_DIFFUSE, GL_SPECULAR, GL_EMISSION};
  std::array<std::array<float, 4>, 4> colours_;
  float shininess_;
};

/// The matrix and the material of something that is drawn later.
struct Setting {
  // These initialisers read GL at the moment when an item is added to `waiting`, so whoever adds
  // one must have its matrix and material current.
  Matrix4 model = model_matrix();
  MaterialNow material = {};

  // Replaces the current matrix and front face, so the caller has to bring both back.
  void use() const {
    glLoadMatrixd(model.m.data());
    glFrontFace(outer_sense(model));
    material.use();
  }
};
struct WaitingSurface {
  // Not owned: it points into a piece of a `KeptGeometry`, whose deque leaves pieces at their
  // address while others are added at its end.
  const FaceBatch* faces;
  bool second;  ///< its component has a surface of another layer, which may lie inside it
  Setting setting = {};
};
struct WaitingShape {
  std::function<void()> draw;
  Setting setting = {};
};
struct {
  std::vector<WaitingSurface> surfaces;
  std::map<int, const KeptGeometry*> first_layer;  ///< by component
  std::vector<WaitingShape> shapes;
} waiting;
// On from the start of a scene until its end or until drawing is stopped. Meanwhile untextured
// surfaces go on waiting.
bool more_will_lie_behind = false;

/// From the back to the front; the second surfaces of components after all first ones.
void draw_waiting_surfaces() {
  struct Placed {
    double depth;
    const WaitingSurface* surface;
    FaceBatch::Part part;
  };
  std::vector<Placed> all;
  for (const WaitingSurface& surface : waiting.surfaces)
    for (const FaceBatch::Part& part : surface.faces->parts())
      all.push_back({surface.faces->depth(surface.setting.model, part), &surface, part});
  // First surfaces come before second ones, and within each group the greater depth comes first:
  // first ones at 4 and 9 and a second one at 12 are drawn in the order 9, 4, 12. Equal depths
  // keep their order.
  std::stable_sort(all.begin(), all.end(), [](const Placed& a, const Placed& b) {
    return a.surface->second != b.surface->second ? b.surface->second : a.depth > b.depth;
  });
  glEnable(GL_CULL_FACE);
  std::vector<FaceBatch::Part> together;
  for (auto placed = all.begin(); placed != all.end();) {
    end_if_interrupted();
    const WaitingSurface& surface = *placed->surface;
    together.clear();
    // Neighbours in the order that belong to one surface are drawn together, so matrix and
    // material are set once for the run.
    for (; placed != all.end() && placed->surface == &surface; ++placed) together.push_back(placed->part);
    surface.setting.use();
    surface.faces->draw_parts(together);
  }
  glDisable(GL_CULL_FACE);
}

/// The near plane cuts nothing in this box.
bool before_the_eye(const Vector3& low, const Vector3& high) {
  // A point is before the near plane when its clip depth is at least -w. That condition is linear,
  // so if it holds at the eight corners, it holds in the whole box.
  Matrix4 projection;
  glGetDoublev(GL_PROJECTION_MATRIX, projection.m.data());
  const Matrix4 all = projection * model_matrix();
  for (int corner = 0; corner < 8; ++corner) {
    double depth = 0, w = 0;
    for (int i = 0; i < 4; ++i) {
      // The bits of `corner` choose the side for each axis: 5, binary 101, takes the high x, the
      // low y and the high z. The fourth coordinate is 1.
      const double at = i == 3 ? 1 : (corner >> i & 1 ? high : low)[i];
      depth += all[4 * i + 2] * at, w += all[4 * i + 3] * at;
    }
    if (depth < -w) return false;
  }
  return true;
}
}  // namespace

bool inner_sides_hidden(const Vector3& low, const Vector3& high) {
  return !glIsEnabled(GL_BLEND) && outer_sides_do() && before_the_eye(low, high);
}

// Asks for ordinary alpha blending and a diffuse alpha below 1 in the material that is current, so
// the material must be set before the call.
bool surfaces_let_through() {
  if (!glIsEnabled(GL_BLEND)) return false;
  GLint source, destination;
  glGetIntegerv(GL_BLEND_SRC, &source);
  glGetIntegerv(GL_BLEND_DST, &destination);
  float diffuse[4];
  glGetMaterialfv(GL_FRONT, GL_DIFFUSE, diffuse);
  return source == GL_SRC_ALPHA && destination == GL_ONE_MINUS_SRC_ALPHA && diffuse[3] < 1 && outer_sides_do();
}

void draw_translucent_surfaces() {
  // The texture is gone when the link has been drawn.
  if (waiting.surfaces.empty() || (more_will_lie_behind && !glIsEnabled(GL_TEXTURE_2D))) return;
  // Each waiting item loads a matrix of its own, and this saves the caller's.
  glPushMatrix();
  draw_waiting_surfaces();
  for (const WaitingShape& shape : waiting.shapes) {
    shape.setting.use();
    shape.draw();
  }
  glPopMatrix();
  // Popping the matrix doesn't bring back the front face, which the items have set as well.
  follow_handedness();
  waiting = {};
}

// A shape that has to wait is copied with the present setting. Whatever `draw` refers to must
// therefore live until the waiting surfaces are drawn.
void draw_after_translucent_tubes(const std::function<void()>& draw) {
  if (!waiting.surfaces.empty() && surfaces_let_through())
    waiting.shapes.push_back({draw});
  else
    draw();
}

std::uint32_t FaceBatch::index_of(const Vertex& vertex) {
  const auto bits = [&](int i) { return std::bit_cast<std::uint32_t>(vertex.position[i]); };
  const std::uint32_t hash = (bits(0) * 31 + bits(1)) * 31 + bits(2);
  // The product has 32 bits, and the shift by 20 leaves 12 of them, an index below 4096.
  std::uint32_t& known = recent[(hash * 0x9E3779B1u) >> 20];
  // The table is shared by all batches and never cleared, so an entry may be stale or belong to
  // another batch. The range check and the full comparison, normal and colour included, sort that
  // out; a miss costs no more than a repeated vertex.
  if (known < vertices_.size() && vertices_[known] == vertex) return known;
  for (int i = 0; i < 3; ++i) {
    // The first vertex starts the box anew, which is why `clear` needn't reset it.
    const double at = vertex.position[i];
    low_[i] = vertices_.empty() ? at : std::min(low_[i], at);
    high_[i] = vertices_.empty() ? at : std::max(high_[i], at);
  }
  vertices_.push_back(vertex);
  return known = std::uint32_t(vertices_.size() - 1);
}

// The limit is looked at between faces, so no face is torn apart. What has been collected is drawn
// with both sides, being only a part of a surface.
void FaceBatch::begin() {
  if (vertices_.size() >= kMostVertices) {
    draw(false);
    clear();
    // Has to follow `clear`, which sets it to true.
    whole_ = false;
  }
  face_start_ = quads_.size();
}

void FaceBatch::vertex(const Vector3& v) {
  quads_.push_back(index_of({{float(v.x), float(v.y), float(v.z)}, normal_, colour_}));
}

// Four corners stay where they are as a quad. Three, or more than four, move to a polygon of their
// own, and fewer than three are dropped. A triangle begun at 40 leaves 43 indices, which are cut
// back to 40.
void FaceBatch::end() {
  const std::size_t corners = quads_.size() - face_start_;
  if (corners == 4) return;
  if (corners >= 3) polygons_.emplace_back(quads_.begin() + long(face_start_), quads_.end());
  quads_.resize(face_start_);
}

void FaceBatch::draw(bool closed) const {
  if (vertices_.empty()) return;
  const bool one_side = closed && inner_sides_hidden(low_, high_);
  if (one_side) glEnable(GL_CULL_FACE);
  with_vertices([&] {
    draw_elements(GL_QUADS, quads_);
    for (const auto& polygon : polygons_) draw_elements(GL_POLYGON, polygon);
  });
  if (one_side) glDisable(GL_CULL_FACE);
}

std::vector<FaceBatch::Part> FaceBatch::parts() const {
  // A multiple of 4, so that no quad is split: 100 quads, or 400 corners, give parts of 144, 144
  // and 112. The spans point into this batch and hold until it changes.
  constexpr std::size_t kCorners = 4 * 36;  // some rings of a tube
  std::vector<Part> parts;
  for (std::size_t first = 0; first < quads_.size(); first += kCorners)
    parts.push_back({std::span(quads_).subspan(first, std::min(kCorners, quads_.size() - first)), true});
  for (const auto& polygon : polygons_) parts.push_back({polygon, false});
  return parts;
}

// Averages the eye-space z over the corners of a polygon, but over one corner per quad, which is
// enough for sorting. The view looks along negative z, so a mean of -7 gives the depth 7.
double FaceBatch::depth(const Matrix4& model, const Part& part) const {
  const std::size_t step = part.quads ? 4 : 1;
  double sum = 0;
  for (std::size_t i = 0; i < part.corners.size(); i += step) {
    const Three& at = vertices_[part.corners[i]].position;
    sum += model[2] * at[0] + model[6] * at[1] + model[10] * at[2] + model[14];
  }
  return -sum / double(part.corners.size() / step);
}

void FaceBatch::draw_parts(std::span<const Part> parts) const {
  with_vertices([&] {
    std::vector<std::uint32_t> quads;  // that follow each other go to GL together
    for (const Part& part : parts) {
      if (part.quads) {
        quads.insert(quads.end(), part.corners.begin(), part.corners.end());
      } else {
        // Quads gathered so far must go out before the polygon, to keep the order from back to
        // front. The exchange leaves the list empty for those that follow.
        draw_elements(GL_QUADS, std::exchange(quads, {}));
        draw_elements(GL_POLYGON, part.corners);
      }
    }
    draw_elements(GL_QUADS, quads);
  });
}

// Needs at least one vertex, as it takes the address of the first. The arrays are read from this
// batch's memory during `draw`, and the client state is put back afterwards.
void FaceBatch::with_vertices(const std::function<void()>& draw) const {
  glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
  glEnableClientState(GL_VERTEX_ARRAY);
  glEnableClientState(GL_NORMAL_ARRAY);
  glVertexPointer(3, GL_FLOAT, sizeof(Vertex), vertices_[0].position.data());
  glNormalPointer(GL_FLOAT, sizeof(Vertex), vertices_[0].normal.data());
  const bool coloured = coloured_ && glIsEnabled(GL_LIGHTING);  // outlines have the current colour
  if (coloured) {
    glPushAttrib(GL_LIGHTING_BIT);
    // Set before colour material is enabled, since enabling it at once copies the current colour
    // into whichever material properties are chosen.
    glColorMaterial(GL_FRONT_AND_BACK, GL_DIFFUSE);
    glEnable(GL_COLOR_MATERIAL);
    glEnableClientState(GL_COLOR_ARRAY);
    glColorPointer(4, GL_UNSIGNED_BYTE, sizeof(Vertex), &vertices_[0].colour);
  }
  draw();
  // Brings back the material too, which the vertex colours have overwritten.
  if (coloured) glPopAttrib();
  glPopClientAttrib();
}

void FaceBatch::clear() {
  vertices_.clear();
  quads_.clear();
  polygons_.clear();
  whole_ = true;
  coloured_ = false;
  colour_ = ~0u;
}

void FaceBatch::reserve(int quads) {
  // Counts two vertices per quad, as neighbours share them, and four indices: 2400 quads reserve
  // 4800 and 9600.
  const std::size_t vertices = std::min(2 * std::size_t(quads), kMostVertices);  // what isn't used costs no memory
  vertices_.reserve(vertices);
  quads_.reserve(2 * vertices);
}

// Where nothing may be kept, the geometry is emitted directly. Otherwise it is made anew only if
// the fingerprint, with the drawing way added, differs from that of the piece.
void KeptGeometry::draw(int component, const Fingerprint& fingerprint, int quads, const std::function<void()>& emit) {
  const KeptSurface way = present_surface();
  if (way == KeptSurface::No) return emit();
  Fingerprint all = fingerprint;
  add_drawing_way(all);
  if (component >= int(pieces_.size())) pieces_.resize(component + 1);
  Piece& piece = pieces_[component];
  if (piece.fingerprint != all.value()) {
    // If `emit` is stopped midway, the piece stays invalid and is made again next time.
    piece.fingerprint = 0;
    FaceBatch faces = std::move(piece.faces);  // its room serves again, but not when this is stopped
    faces.clear();
    faces.reserve(quads);
    // The quads counted during `emit` are stored, so that drawing a kept piece adds the same
    // number to `npoly`.
    const int before = par.npoly;
    {
      const Kept batch(screen_batch, &faces);
      emit();
    }
    piece = {all.value(), std::move(faces), par.npoly - before};
  } else {
    par.npoly += piece.counted;
  }
  // `emplace` leaves an existing entry alone, so the layer that first brought a component remains
  // its first. If the tubes of component 2 wait already, its cylinders are marked as second.
  if (way == KeptSurface::Whole && piece.faces.whole() && surfaces_let_through())
    waiting.surfaces.push_back({&piece.faces, waiting.first_layer.emplace(component, this).first->second != this});
  else
    piece.faces.draw(closed_ && way == KeptSurface::Whole);
  // A piece that grew too large has now been drawn to its end. Resetting it frees the memory and
  // makes the next picture emit it again.
  if (!piece.faces.whole()) piece = {};
}

void KeptGeometry::trim(int components) {
  if (components < int(pieces_.size())) pieces_.resize(components);
}

void finish_translucent_surfaces() {
  // Must come first, or surfaces without a texture would go on waiting.
  more_will_lie_behind = false;
  draw_translucent_surfaces();
}

void register_translucent_surfaces() {
  on_draw(DrawStep::BeforeScene, [] {
    waiting = {};
    more_will_lie_behind = true;
  });
  on_draw(DrawStep::SceneObjects, finish_translucent_surfaces);
  // A stopped picture may leave items behind, whose pointers must not outlast the pieces.
  on_stopped_drawing([] {
    waiting = {};
    more_will_lie_behind = false;
  });
}

}  // namespace vortikal
