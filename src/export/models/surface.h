#pragma once

#include <functional>
#include <span>
#include <string_view>
#include <vector>

#include "core/vector.h"
#include "render/draw/display_functions.h"
#include "render/draw/draw_knot.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

struct ComponentRecord;

// The surfaces of the link, for whoever writes them to a file.

/// Those that a file holds.
enum class Components { Shown, All };
/// True after a message when the view shows something else than the link, or no component. It spares the work; what is
/// shown may still give no geometry, so a writer also asks `nothing_to_write` about what it has made.
bool nothing_to_export(Components components = Components::Shown);
/// The part of it that concerns figures: they show surfaces in four dimensions too.
bool page_hides_link();
/// Tells when the view shows copies of the link, or its mirror image. Files hold the link itself.
void tell_changed_view();

/// The tube of `mode s`, or that of `mode x`, which a component with a cross-section always gets while that is on show.
enum class TubeKind { Smooth, Mesh };
/// What runs round the corners. A spline has the rings of the tube as its control points.
enum class CornerCurve { Tube, String, Spline };
/// Tells the user when that takes strands through each other.
void tell_rounded_corners(TubeKind kind = TubeKind::Smooth, CornerCurve shape = CornerCurve::Tube);
/// For whoever writes what is on show.
bool view_shows_tubes();
TubeKind shown_tubes();
/// Tells the user when components are drawn by letters of their own that the file can't follow, one of these, or when
/// `cbc` or `surface` colours them bead by bead.
void tell_own_letters(const char* letters);

using QuadUse = std::function<void(const TubeQuad&)>;

/// The way by which every exporter gets its quads: while `draw` runs, nothing comes on the screen, and they go to
/// `use`.
void for_each_quad(const std::function<void()>& draw, const QuadUse& use);
/// Those of a drawing of the link, and those of the flat ends of its tubes and cylinders, which a drawing doesn't give.
/// With broken, `breakup` has set them apart.
void for_each_surface_quad(const QuadUse& use, bool broken = false, void (*draw)() = draw_scene_once);
/// How many there are.
int count_surface_quads(void (*draw)() = draw_scene_once);
/// The quads of one component's smooth tube, whatever the view shows. An open one stays open.
void for_each_tube_quad(int component, const QuadUse& use, bool broken = false);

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
/// Without points for a component that isn't shown, and in graph mode.
TubeMesh make_tube_mesh(int component, TubeKind kind = TubeKind::Smooth);
/// What a model of the component consists of: its tube, or a cylinder for each edge of a graph.
std::vector<TubeMesh> make_model_meshes(int component, TubeKind kind = TubeKind::Smooth);

}  // namespace vortikal
