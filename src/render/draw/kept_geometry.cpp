#include "render/draw/kept_geometry.h"

#include <algorithm>

#include <GL/gl.h>
#include <GL/glext.h>

#include "core/geometry.h"
#include "render/draw/draw_function.h"
#include "render/draw/primitives.h"

namespace vortikal {

TriangleBatch* screen_batch = nullptr;

namespace {
/// Larger pieces are drawn in parts and not kept: some 100,000 beads, 160 megabytes.
constexpr std::size_t kMostVertices = 4'000'000;

/// The vertices that came last, by a hash of their place. Neighbouring quads share theirs.
std::array<std::uint32_t, 4096> recent;
}  // namespace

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

/// Opaque, filled, not cut open, not mirrored, and whole in front of the eye.
bool TriangleBatch::hides_its_inside() const {
  for (GLenum state : {GL_BLEND, GL_CLIP_PLANE0, GL_CULL_FACE})
    if (glIsEnabled(state)) return false;
  GLint mode[2], shader;
  glGetIntegerv(GL_POLYGON_MODE, mode);
  glGetIntegerv(GL_CURRENT_PROGRAM, &shader);  // it may leave holes
  if (mode[0] != GL_FILL || shader) return false;
  Matrix4 model, projection;
  glGetDoublev(GL_MODELVIEW_MATRIX, model.m.data());
  glGetDoublev(GL_PROJECTION_MATRIX, projection.m.data());
  const Vector3 x{model[0], model[1], model[2]}, y{model[4], model[5], model[6]}, z{model[8], model[9], model[10]};
  if (vec_dot(vec_cross(x, y), z) <= 0) return false;
  const Matrix4 all = projection * model;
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
  const bool one_side = closed && hides_its_inside();
  if (one_side) glEnable(GL_CULL_FACE);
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
  glDrawElements(GL_TRIANGLES, GLsizei(triangles_.size()), GL_UNSIGNED_INT, triangles_.data());
  if (coloured_) glPopAttrib();
  glPopClientAttrib();
  if (one_side) glDisable(GL_CULL_FACE);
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
  piece.triangles.draw(closed_ && way == KeptSurface::Whole);
  if (!piece.triangles.whole()) piece = {};
}

void KeptGeometry::trim(int components) {
  if (components < int(pieces_.size())) pieces_.resize(components);
}

}  // namespace vortikal
