#include "export/models/surface.h"

#include <algorithm>
#include <array>
#include <utility>

#include "app/shell/windows.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "render/appearance/gl_options.h"
#include "render/draw/breakup.h"
#include "render/draw/cross_sections.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"
#include "render/draw/primitives.h"
#include "render/draw/swept_tube.h"
#include "render/draw/tube_geometry.h"
#include "render/draw/tube_mesh.h"

namespace vortikal {

namespace {

const std::function<void()>* quad_user;

}  // namespace

bool nothing_to_export() {
  std::size_t shown = 0;
  for (int k = 0; k < link.component_count; ++k) shown += !link.component[k].hidden();
  return nothing_to_write(shown);
}

void with_quads(const std::function<void()>& use, const std::function<void()>& draw) {
  const PrimitiveTable hooks = pfun;
  const auto* const outer = std::exchange(quad_user, &use);
  const CurrentWindow view(windows[kViewWindow].id);
  pfun = no_primitives();
  pfun.end_quad = [] { (*quad_user)(); };
  draw();
  pfun = hooks;
  quad_user = outer;
  par.dirty = 1;
}

namespace {

void draw_quads(const std::function<void()>& use, bool broken) {
  const std::function<void()> break_and_use = [&] {
    break_up_stuff();
    use();
  };
  with_quads(broken ? break_and_use : use, draw_knot);
}

}  // namespace

void for_each_surface_quad(const std::function<void()>& use, bool broken) {
  TubeEnds ends(use);
  const std::function<void()> note_and_use = [&] {
    ends.note_quad();
    use();
  };
  draw_quads(note_and_use, broken);
  ends.finish();
}

void for_each_tube_quad(int component, const std::function<void()>& use, bool broken) {
  const DrawLayers layers = std::exchange(knot_drawing_mode, kTubeLayer);
  const DrawComponentRange range = std::exchange(draw_component_range, {component, component});
  draw_quads(use, broken);
  knot_drawing_mode = layers;
  draw_component_range = range;
}

void TubeEnds::note_quad() {
  // The quads of a tube come ring by ring.
  if (par.par_Npoly == 0) {
    finish();
    const int component = tube_quad.component;
    if ((knot_drawing_mode & kTubeLayer) && valid_component(component) && !link.component[component].closed)
      open_component_ = component;
  }
  if (open_component_ < 0) return;
  if (par.par_Npoly < par.nsegments) first_ring_.push_back(tube_quad.vertex[0]);
  if (par.par_Npoly % par.nsegments == 0) last_ring_.clear();
  last_ring_.push_back(tube_quad.vertex[3]);
}
void TubeEnds::finish() {
  if (open_component_ >= 0) {
    const TubeQuad quad = tube_quad;
    tube_quad.component = open_component_;
    std::reverse(first_ring_.begin(), first_ring_.end());
    close(first_ring_);
    close(last_ring_);
    tube_quad = quad;
  }
  open_component_ = -1;
  first_ring_.clear();
}
/// Cuts a ring into quads. Seen from outside it runs to the left.
void TubeEnds::close(const std::vector<Vector3>& ring) {
  const int n = int(ring.size());
  if (n < 3) return;
  tube_quad.normal.fill(vec_unit(vec_cross(ring[n / 3] - ring[0], ring[2 * n / 3] - ring[0])));
  for (int i = 0, j = n - 1; j - i >= 2; ++i, --j) {
    tube_quad.vertex = {ring[i], ring[i + 1], ring[j - 1], ring[j]};
    use_();
  }
}

int count_surface_quads() {
  int quads = 0;
  for_each_surface_quad([&] { ++quads; });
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
  struct Quad {
    std::array<Vector3, 4> corner, normal;
  };
  static std::vector<Quad> quads;
  TubeMesh mesh;
  mesh.component = &link.component[component];
  quads.clear();
  const std::function<void()> collect = [&] {
    mesh.around = par.nsegments;
    mesh.along = par.ncurve;
    mesh.twist = par.twist;
    quads.push_back({tube_quad.vertex, tube_quad.normal});
  };
  if (kind == TubeKind::Smooth && !xsection_lookup(mesh.component->cross_section)) {
    for_each_tube_quad(component, collect);
    mesh.offset = smooth_tube_closing_offset();
  } else if (!mesh.component->hidden()) {
    with_quads(collect, [&] { mesh.end_triangles = emit_tube_mesh(component); });
    mesh.twist = mesh.component->twist;
  }
  // The first ring stands on the old side of the first quads, every other on the new side of its own; the quads that
  // close the tube bring no new ring.
  const std::size_t ring = std::size_t(mesh.around), end = quads.size() - (mesh.component->closed ? ring : 0);
  const auto add = [&](const Quad& quad, int corner) {
    mesh.points.push_back(quad.corner[corner]);
    mesh.normals.push_back(quad.normal[corner]);
  };
  for (std::size_t i = 0; i < ring; ++i) add(quads[i], 0);
  for (std::size_t i = 0; i < end; ++i) add(quads[i], 3);
  return mesh;
}

}  // namespace vortikal
