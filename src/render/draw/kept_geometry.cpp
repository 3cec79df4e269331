#include "render/draw/kept_geometry.h"

#include <algorithm>

#include <GL/gl.h>

#include "core/program.h"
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
  vertices_.push_back(vertex);
  return known = std::uint32_t(vertices_.size() - 1);
}

void TriangleBatch::begin() {
  corners_ = 0;
  if (vertices_.size() < kMostVertices) return;
  draw();
  clear();
  whole_ = false;
}

void TriangleBatch::vertex(const Vector3& v) {
  const std::uint32_t index = index_of({{float(v.x), float(v.y), float(v.z)}, normal_});
  if (corners_ == 0) first_ = index;
  if (corners_ >= 2) triangles_.insert(triangles_.end(), {first_, last_, index});
  last_ = index;
  ++corners_;
}

void TriangleBatch::draw() const {
  if (triangles_.empty()) return;
  glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
  glEnableClientState(GL_VERTEX_ARRAY);
  glEnableClientState(GL_NORMAL_ARRAY);
  glVertexPointer(3, GL_FLOAT, sizeof(Vertex), vertices_[0].position.data());
  glNormalPointer(GL_FLOAT, sizeof(Vertex), vertices_[0].normal.data());
  glDrawElements(GL_TRIANGLES, GLsizei(triangles_.size()), GL_UNSIGNED_INT, triangles_.data());
  glPopClientAttrib();
}

void TriangleBatch::clear() {
  vertices_.clear();
  triangles_.clear();
  whole_ = true;
}

void TriangleBatch::reserve(int quads) {
  const std::size_t vertices = std::min(2 * std::size_t(quads), kMostVertices);  // what isn't used costs no memory
  vertices_.reserve(vertices);
  triangles_.reserve(3 * vertices);
}

void KeptGeometry::draw(int component, const Fingerprint& fingerprint, int quads, const std::function<void()>& emit) {
  if (!program.graphics || !(pfun == default_primitives())) return emit();
  if (component >= int(pieces_.size())) pieces_.resize(component + 1);
  Piece& piece = pieces_[component];
  if (piece.fingerprint != fingerprint.value()) {
    piece.fingerprint = fingerprint.value();
    piece.triangles.clear();
    piece.triangles.reserve(quads);
    screen_batch = &piece.triangles;
    emit();
    screen_batch = nullptr;
  }
  piece.triangles.draw();
  if (!piece.triangles.whole()) piece = {};
}

void KeptGeometry::trim(int components) {
  if (components < int(pieces_.size())) pieces_.resize(components);
}

}  // namespace vortikal
