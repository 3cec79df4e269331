#include "export/models/surface.h"

#include <algorithm>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "render/appearance/gl_options.h"
#include "render/draw/breakup.h"
#include "render/draw/cross_sections.h"
#include "render/draw/draw_function.h"
#include "render/draw/primitives.h"
#include "render/draw/swept_tube.h"
#include "render/draw/tube_mesh.h"

namespace vortikal {

namespace {

const QuadUse* quad_user;

void draw_quads(void (*draw)(), const QuadUse& use, bool broken) {
  if (!broken) return for_each_quad(draw, use);
  for_each_quad(draw, [&](const TubeQuad&) {
    break_up_stuff();
    use(tube_quad);
  });
}

/// Makes the flat ends of open tubes from the quads that pass by.
class TubeEnds {
 public:
  explicit TubeEnds(const QuadUse& use) : use_(use) {}

  /// Called for every quad of the link, before it is used. Those of a tube come ring by ring.
  void note(const TubeQuad& quad) {
    if (par.par_Npoly == 0) {
      finish();
      const int component = quad.component;
      if ((knot_drawing_mode & kTubeLayer) && valid_component(component) && !link.component[component].closed)
        open_component_ = component;
    }
    if (open_component_ < 0) return;
    if (par.par_Npoly < par.nsegments) first_ring_.push_back(quad.vertex[0]);
    if (par.par_Npoly % par.nsegments == 0) last_ring_.clear();
    last_ring_.push_back(quad.vertex[3]);
  }
  /// Called behind the last quad.
  void finish() {
    if (open_component_ >= 0) {
      std::reverse(first_ring_.begin(), first_ring_.end());
      close(first_ring_);
      close(last_ring_);
    }
    open_component_ = -1;
    first_ring_.clear();
  }

 private:
  /// Cuts a ring into quads. Seen from outside it runs to the left.
  void close(const std::vector<Vector3>& ring) const {
    const int n = int(ring.size());
    if (n < 3) return;
    TubeQuad quad;
    quad.component = open_component_;
    quad.normal.fill(vec_unit(vec_cross(ring[n / 3] - ring[0], ring[2 * n / 3] - ring[0])));
    for (int i = 0, j = n - 1; j - i >= 2; ++i, --j) {
      quad.vertex = {ring[i], ring[i + 1], ring[j - 1], ring[j]};
      use_(quad);
    }
  }

  const QuadUse& use_;
  int open_component_ = -1;
  std::vector<Vector3> first_ring_, last_ring_;
};

}  // namespace

bool nothing_to_export() {
  std::size_t shown = 0;
  for (int k = 0; k < link.component_count; ++k) shown += !link.component[k].hidden();
  return nothing_to_write(shown);
}

void for_each_quad(const std::function<void()>& draw, const QuadUse& use) {
  const CurrentWindow view(windows[kViewWindow].id);
  const WholeDrawing whole;
  const Kept hooks(pfun, no_primitives());
  const Kept user(quad_user, &use);
  pfun.end_quad = [] { (*quad_user)(tube_quad); };
  draw();
  par.dirty = 1;
}

void for_each_surface_quad(const QuadUse& use, bool broken, void (*draw)()) {
  TubeEnds ends(use);
  const QuadUse note_and_use = [&](const TubeQuad& quad) {
    ends.note(quad);
    use(quad);
  };
  draw_quads(draw, note_and_use, broken);
  ends.finish();
}

void for_each_tube_quad(int component, const QuadUse& use, bool broken) {
  const Kept layers(knot_drawing_mode, kTubeLayer);
  const Kept range(draw_component_range, {component, component});
  draw_quads(draw_knot, use, broken);
}

int count_surface_quads() {
  int quads = 0;
  for_each_surface_quad([&](const TubeQuad&) { ++quads; });
  return quads;
}

bool exports_broken_surface(std::string_view word) {
  if (!match_abbrev(word, "broken") && !drawing_function_is_broken()) return false;
  output_text("Drawing as a broken surface.\n");
  return true;
}

void TubeMesh::begin_last_ring_at_seam() {
  if (!component || !component->closed || points.empty()) return;
  std::rotate(points.end() - around, points.end() - around + offset, points.end());
  std::rotate(normals.end() - around, normals.end() - around + offset, normals.end());
  last_ring_start = offset;
}

void TubeMesh::for_each_face(const std::function<void(std::span<const int>)>& use) const {
  const int n = around, last = rings() - 1;
  const auto at = [&](int ring, int k) { return ring * n + (k - (ring == last ? last_ring_start : 0) + n) % n; };
  const auto face = [&](std::initializer_list<int> indices) { use({indices.begin(), indices.size()}); };
  for (std::size_t i = 0; i < end_triangles.size(); i += 3) {
    const int* corner = &end_triangles[i];
    face({corner[2], corner[1], corner[0]});
    face({at(last, corner[0]), at(last, corner[1]), at(last, corner[2])});
  }
  if (!component->closed && end_triangles.empty() && n >= 3) {
    std::vector<int> end(n);
    for (int k = 0; k < n; ++k) end[k] = n - 1 - k;
    use(end);
    for (int k = 0; k < n; ++k) end[k] = at(last, k);
    use(end);
  }
  for (int ring = 0; ring < last; ++ring)
    for (int k = 0; k < n; ++k) face({at(ring, k), at(ring, k + 1), at(ring + 1, k + 1), at(ring + 1, k)});
  if (!component->closed) return;
  for (int k = 0; k < n; ++k) face({at(last, k + offset), at(last, k + 1 + offset), (k + 1) % n, k});
}

TubeMesh make_tube_mesh(int component, TubeKind kind) {
  static std::vector<TubeQuad> quads;  // keeps its room from tube to tube
  quads.clear();
  TubeMesh mesh;
  mesh.component = &link.component[component];
  const QuadUse collect = [&](const TubeQuad& quad) {
    mesh.around = par.nsegments;
    mesh.along = par.ncurve;
    mesh.twist = par.twist;
    quads.push_back(quad);
  };
  if (kind == TubeKind::Smooth && !xsection_lookup(mesh.component->cross_section)) {
    for_each_tube_quad(component, collect);
    mesh.offset = smooth_tube_closing_offset();
  } else if (!mesh.component->hidden()) {
    for_each_quad([&] { mesh.end_triangles = emit_tube_mesh(component); }, collect);
    mesh.twist = mesh.component->twist;
  }
  // The first ring stands on the old side of the first quads, every other on the new side of its own; the quads that
  // close the tube bring no new ring.
  const std::size_t ring = std::size_t(mesh.around), end = quads.size() - (mesh.component->closed ? ring : 0);
  const auto add = [&](const TubeQuad& quad, int corner) {
    mesh.points.push_back(quad.vertex[corner]);
    mesh.normals.push_back(quad.normal[corner]);
  };
  for (std::size_t i = 0; i < ring; ++i) add(quads[i], 0);
  for (std::size_t i = 0; i < end; ++i) add(quads[i], 3);
  return mesh;
}

}  // namespace vortikal
