#pragma once

#include <functional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "core/vector.h"

namespace vortikal {

struct ComponentRecord;

// The surfaces of the link, for whoever writes them to a file.

/// True after a message when no component is shown. It spares the work; what is shown may still give no geometry, so a
/// writer also asks `nothing_to_write` about what it has made.
bool nothing_to_export();

/// While `draw` runs, nothing comes on the screen, and the function finds every quad in `tube_quad`.
void with_quads(const std::function<void()>& use, const std::function<void()>& draw);
/// Draws the link once, but not on the screen: the function gets every quad, and those of the ends of open tubes. With
/// broken, `breakup` has set it apart.
void for_each_surface_quad(const std::function<void()>& use, bool broken = false);
/// How many there are.
int count_surface_quads();
/// The quads of one component's smooth tube, whatever the view shows. An open one stays open.
void for_each_tube_quad(int component, const std::function<void()>& use, bool broken = false);

/// The flat ends of open tubes, which the drawing of the link gives no quads. They come as quads too.
class TubeEnds {
 public:
  /// The function finds each quad of an end in `tube_quad`.
  explicit TubeEnds(std::function<void()> use) : use_(std::move(use)) {}
  /// Called for every quad of the link, before it is used.
  void note_quad();
  /// Called behind the last quad.
  void finish();

 private:
  void close(const std::vector<Vector3>& ring);

  std::function<void()> use_;
  int open_component_ = -1;
  std::vector<Vector3> first_ring_, last_ring_;
};

/// Whether a surface is exported in pieces: by the word "broken", or since the view is drawn so. Then it says so.
bool exports_broken_surface(std::string_view word);

/// The tube of a component: rings of `around` points. The last ring of a closed one is joined to the first, whose point
/// k then stands at point k + offset of the last.
struct TubeMesh {
  const ComponentRecord* component = nullptr;
  int around = 0, along = 0, offset = 0;
  double twist = 0;
  std::vector<Vector3> points, normals;
  std::vector<int> end_triangles;  ///< of an open one; empty: its ends are one face each
  int last_ring_start = 0;         ///< the point of the last ring that stands first in it

  int rings() const { return int(points.size()) / around; }
  /// Turns the list of the last ring so that its first point lies at the first point of the first ring.
  void begin_last_ring_at_seam();
  /// The faces look outwards. Indices count from 0.
  void for_each_face(const std::function<void(std::span<const int>)>& use) const;
};
/// The tube of `mode s`, or that of `mode x`, which a component with a cross-section always gets.
enum class TubeKind { Smooth, Mesh };
/// Without points for a component that isn't shown.
TubeMesh make_tube_mesh(int component, TubeKind kind = TubeKind::Smooth);

}  // namespace vortikal
