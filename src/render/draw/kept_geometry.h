#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <functional>
#include <span>
#include <vector>

#include "core/fingerprint.h"
#include "core/geometry.h"

namespace vortikal {

/// Quads and polygons with their normals, which the screen's primitives collect in place of drawing each by itself.
/// They are drawn in the material that is current.
class FaceBatch {
 public:
  /// Some quads that lie near each other, or one polygon: the indices of their corners.
  struct Part {
    std::span<const std::uint32_t> corners;
    bool quads;
  };

  void begin();
  /// Of the vertices that follow, packed; it takes the place of the material's own.
  void colour(std::uint32_t packed) { colour_ = packed, coloured_ = true; }
  void normal(const Vector3& v) { normal_ = {float(v.x), float(v.y), float(v.z)}; }
  void vertex(const Vector3& v);
  void end();
  /// Of a closed surface the far side is left out when it can't be seen.
  void draw(bool closed) const;
  std::vector<Part> parts() const;
  void draw_parts(std::span<const Part> parts) const;
  /// How far behind the eye's plane the middle of a part lies.
  double depth(const Matrix4& model, const Part& part) const;
  void clear();
  void reserve(int quads);
  /// False when there were too many faces to keep; the first of them have been drawn already.
  bool whole() const { return whole_; }

 private:
  using Three = std::array<float, 3>;
  struct Vertex {
    Three position, normal;
    std::uint32_t colour;
    bool operator==(const Vertex&) const = default;
  };
  std::uint32_t index_of(const Vertex& vertex);
  void with_vertices(const std::function<void()>& draw) const;

  std::vector<Vertex> vertices_;
  std::vector<std::uint32_t> quads_;  ///< four corners each
  std::vector<std::vector<std::uint32_t>> polygons_;
  Vector3 low_, high_;  ///< the box around all vertices
  Three normal_{};
  std::uint32_t colour_ = ~0u;
  bool coloured_ = false;
  std::size_t face_start_ = 0;  ///< the face that is being collected stands behind the quads
  bool whole_ = true;
};
/// Collects while it is set.
extern FaceBatch* screen_batch;

/// Surfaces are filled and not cut open: the inner sides of closed ones may be left out.
bool outer_sides_do();
/// Nobody sees the inner sides of closed surfaces in this box.
bool inner_sides_hidden(const Vector3& low, const Vector3& high);
/// While surfaces let through what lies behind them they must be drawn from the back to the front, and only their outer
/// sides: otherwise the order in which they were made shows as stripes.
bool surfaces_let_through();
/// Draws the kept ones, which wait for this. In a frame of the view they go on waiting, for the special items.
void draw_translucent_surfaces();
/// Draws in the present matrix and material: at once, or, when that lets through, after the kept surfaces that wait.
/// What was drawn before them would hide the tubes inside it.
void draw_after_translucent_tubes(const std::function<void()>& draw);
void finish_translucent_surfaces();
void register_translucent_surfaces();

/// The geometry of one layer, component by component. It stays until something that it was made from changes, so that a
/// turn of the view costs no geometry.
class KeptGeometry {
 public:
  /// Surfaces are closed when nobody outside can see their inner side.
  explicit KeptGeometry(bool closed) : closed_(closed) {}
  /// Emits the geometry of a component, of about so many quads, through the hooks of `pfun`, or draws what was kept
  /// while the fingerprint and the way of `draw` stay.
  void draw(int component, const Fingerprint& fingerprint, int quads, const std::function<void()>& emit);
  /// Forgets the components from this one on.
  void trim(int components);

 private:
  struct Piece {
    std::uint64_t fingerprint = 0;
    FaceBatch faces;
    int counted = 0;  ///< quads in `npoly`
  };
  std::deque<Piece> pieces_;  // they stay at their place while others are added
  bool closed_;
};

}  // namespace vortikal
