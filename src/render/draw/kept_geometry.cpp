#include "render/draw/kept_geometry.h"

#include <algorithm>

#include <GL/gl.h>
#include <GL/glext.h>

#include "app/display.h"
#include "render/draw/draw_function.h"
#include "render/draw/primitives.h"

namespace vortikal {

TriangleBatch* screen_batch = nullptr;

namespace {
/// Larger pieces are drawn in parts and not kept: some 100,000 beads, 160 megabytes.
constexpr std::size_t kMostVertices = 4'000'000;

/// The vertices that came last, by a hash of their place. Neighbouring quads share theirs.
std::array<std::uint32_t, 4096> recent;

Matrix4 model_matrix() {
  Matrix4 model;
  glGetDoublev(GL_MODELVIEW_MATRIX, model.m.data());
  return model;
}
}  // namespace

bool outer_sides_do() {
  for (GLenum state : {GL_CLIP_PLANE0, GL_CULL_FACE})
    if (glIsEnabled(state)) return false;
  GLint mode[2], shader;
  glGetIntegerv(GL_POLYGON_MODE, mode);
  glGetIntegerv(GL_CURRENT_PROGRAM, &shader);  // it may leave holes
  if (mode[0] != GL_FILL || shader) return false;
  const Matrix4 m = model_matrix();
  return vec_dot(vec_cross({m[0], m[1], m[2]}, {m[4], m[5], m[6]}), {m[8], m[9], m[10]}) > 0;
}

namespace {
/// What GL lights a surface with.
class MaterialNow {
 public:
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

struct WaitingSurface {
  const TriangleBatch* triangles;
  Matrix4 model = model_matrix();
  MaterialNow material = {};
};
std::vector<WaitingSurface> waiting;
bool more_will_lie_behind = false;
}  // namespace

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
  if (waiting.empty() || (more_will_lie_behind && !glIsEnabled(GL_TEXTURE_2D))) return;
  constexpr std::size_t kPart = 3 * 72;  // some rings of a tube
  struct Part {
    double depth;
    const WaitingSurface* surface;
    std::size_t first, count;
  };
  std::vector<Part> parts;
  for (const WaitingSurface& surface : waiting) {
    const std::size_t size = surface.triangles->triangles().size();
    for (std::size_t first = 0; first < size; first += kPart) {
      const std::size_t count = std::min(kPart, size - first);
      parts.push_back({surface.triangles->depth(surface.model, first, count), &surface, first, count});
    }
  }
  std::stable_sort(parts.begin(), parts.end(), [](const Part& a, const Part& b) { return a.depth > b.depth; });
  glEnable(GL_CULL_FACE);
  glPushMatrix();
  std::vector<std::uint32_t> together;
  for (auto part = parts.begin(); part != parts.end();) {
    const WaitingSurface& surface = *part->surface;
    together.clear();
    for (; part != parts.end() && part->surface == &surface; ++part) {
      const auto from = surface.triangles->triangles().begin() + long(part->first);
      together.insert(together.end(), from, from + long(part->count));
    }
    glLoadMatrixd(surface.model.m.data());
    surface.material.use();
    surface.triangles->draw_part(together);
  }
  glPopMatrix();
  glDisable(GL_CULL_FACE);
  waiting.clear();
}

std::uint32_t TriangleBatch::index_of(const Vertex& vertex) {
  const auto bits = [&](int i) { return std::bit_cast<std::uint32_t>(vertex.position[i]); };
  const std::uint32_t hash = (bits(0) * 31 + bits(1)) * 31 + bits(2);
  std::uint32_t& known = recent[(hash * 0x9E3779B1u) >> 20];
  if (known < vertices_.size() && vertices_[known] == vertex) return known;
  for (int i = 0; i < 3; ++i) {
    low_[i] = vertices_.empty() ? vertex.position[i] : std::min(low_[i], vertex.position[i]);
    high_[i] = vertices_.empty() ? vertex.position[i] : std::max(high_[i], vertex.position[i]);
  }
  vertices_.push_back(vertex);
  return known = std::uint32_t(vertices_.size() - 1);
}

void TriangleBatch::begin() {
  corners_ = 0;
  if (vertices_.size() < kMostVertices) return;
  draw(false);
  clear();
  whole_ = false;
}

void TriangleBatch::vertex(const Vector3& v) {
  const std::uint32_t index = index_of({{float(v.x), float(v.y), float(v.z)}, normal_, colour_});
  if (corners_ == 0) first_ = index;
  if (corners_ >= 2) triangles_.insert(triangles_.end(), {first_, last_, index});
  last_ = index;
  ++corners_;
}

bool TriangleBatch::before_the_eye() const {
  Matrix4 projection;
  glGetDoublev(GL_PROJECTION_MATRIX, projection.m.data());
  const Matrix4 all = projection * model_matrix();
  for (int corner = 0; corner < 8; ++corner) {
    double depth = 0, w = 0;
    for (int i = 0; i < 4; ++i) {
      const double at = i == 3 ? 1 : (corner >> i & 1 ? high_ : low_)[i];
      depth += all[4 * i + 2] * at, w += all[4 * i + 3] * at;
    }
    if (depth < -w) return false;
  }
  return true;
}

void TriangleBatch::draw(bool closed) const {
  if (triangles_.empty()) return;
  const bool one_side = closed && !glIsEnabled(GL_BLEND) && outer_sides_do() && before_the_eye();
  if (one_side) glEnable(GL_CULL_FACE);
  draw_part(triangles_);
  if (one_side) glDisable(GL_CULL_FACE);
}

double TriangleBatch::depth(const Matrix4& model, std::size_t first, std::size_t count) const {
  double sum = 0;
  for (std::size_t i = first; i < first + count; i += 3) {
    const Three& at = vertices_[triangles_[i]].position;
    sum += model[2] * at[0] + model[6] * at[1] + model[10] * at[2] + model[14];
  }
  return -3 * sum / double(count);
}

void TriangleBatch::draw_part(const std::vector<std::uint32_t>& triangles) const {
  glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
  glEnableClientState(GL_VERTEX_ARRAY);
  glEnableClientState(GL_NORMAL_ARRAY);
  glVertexPointer(3, GL_FLOAT, sizeof(Vertex), vertices_[0].position.data());
  glNormalPointer(GL_FLOAT, sizeof(Vertex), vertices_[0].normal.data());
  if (coloured_) {
    glPushAttrib(GL_LIGHTING_BIT);
    glColorMaterial(GL_FRONT_AND_BACK, GL_DIFFUSE);
    glEnable(GL_COLOR_MATERIAL);
    glEnableClientState(GL_COLOR_ARRAY);
    glColorPointer(4, GL_UNSIGNED_BYTE, sizeof(Vertex), &vertices_[0].colour);
  }
  glDrawElements(GL_TRIANGLES, GLsizei(triangles.size()), GL_UNSIGNED_INT, triangles.data());
  if (coloured_) glPopAttrib();
  glPopClientAttrib();
}

void TriangleBatch::clear() {
  vertices_.clear();
  triangles_.clear();
  whole_ = true;
  coloured_ = false;
  colour_ = ~0u;
}

void TriangleBatch::reserve(int quads) {
  const std::size_t vertices = std::min(2 * std::size_t(quads), kMostVertices);  // what isn't used costs no memory
  vertices_.reserve(vertices);
  triangles_.reserve(3 * vertices);
}

void KeptGeometry::draw(int component, const Fingerprint& fingerprint, int quads, const std::function<void()>& emit) {
  const KeptSurface way = present_surface();
  if (way == KeptSurface::No) return emit();
  Fingerprint all = fingerprint;
  add_drawing_way(all);
  if (component >= int(pieces_.size())) pieces_.resize(component + 1);
  Piece& piece = pieces_[component];
  if (piece.fingerprint != all.value()) {
    piece.fingerprint = all.value();
    piece.triangles.clear();
    piece.triangles.reserve(quads);
    screen_batch = &piece.triangles;
    emit();
    screen_batch = nullptr;
  }
  if (way == KeptSurface::Whole && piece.triangles.whole() && surfaces_let_through())
    waiting.push_back({&piece.triangles});
  else
    piece.triangles.draw(closed_ && way == KeptSurface::Whole);
  if (!piece.triangles.whole()) piece = {};
}

void KeptGeometry::trim(int components) {
  if (components < int(pieces_.size())) pieces_.resize(components);
}

void finish_translucent_surfaces() {
  more_will_lie_behind = false;
  draw_translucent_surfaces();
}

void register_translucent_surfaces() {
  on_draw(DrawStep::BeforeScene, [] {
    waiting.clear();
    more_will_lie_behind = true;
  });
  on_draw(DrawStep::SceneObjects, finish_translucent_surfaces);
}

}  // namespace vortikal
