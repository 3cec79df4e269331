#include "render/specials/marker_layers.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <map>
#include <memory>
#include <numeric>
#include <optional>
#include <span>
#include <vector>

#include <GL/glu.h>

#include "command/command.h"
#include "command/reset.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/relax/forces.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/appearance/materials.h"
#include "render/camera/camera.h"
#include "render/draw/beads.h"
#include "render/draw/draw_knot.h"
#include "render/draw/primitives.h"
#include "render/specials/special_items.h"

namespace vortikal {

namespace {

// The filled picture.

struct TessState {
  int rule = 0;
  Vector3 offset{0, 0, -22};  ///< to the right, up and to the viewer
  Colour colour{0, 0, 0};
  bool component_colours = false;
  bool operator==(const TessState&) const = default;
};
TessState tess;
constexpr const char* kRuleNames[] = {"odd", "non zero", "positive", "negative", "abs >= 2"};

/// The tessellator keeps pointers into it until the polygon ends.
std::deque<Vector3> tess_points;
std::vector<Vector3> tess_corners;  ///< three for each triangle

void tess_vertex(void* point) {
  tess_corners.push_back(*static_cast<const Vector3*>(point));
}
void tess_combine(GLdouble at[3], void* [4], GLfloat[4], void** result) {
  *result = &tess_points.emplace_back(at[0], at[1], at[2]);
}

GLUtesselator* tessellator() {
  static const std::unique_ptr<GLUtesselator, decltype(&gluDeleteTess)> made = [] {
    std::unique_ptr<GLUtesselator, decltype(&gluDeleteTess)> t(gluNewTess(), gluDeleteTess);
    gluTessCallback(t.get(), GLU_TESS_VERTEX, reinterpret_cast<_GLUfuncptr>(tess_vertex));
    gluTessCallback(t.get(), GLU_TESS_COMBINE, reinterpret_cast<_GLUfuncptr>(tess_combine));
    // Who asks for the edges gets single triangles, no strips.
    gluTessCallback(t.get(), GLU_TESS_EDGE_FLAG, reinterpret_cast<_GLUfuncptr>(+[](GLboolean) {}));
    return t;
  }();
  return made.get();
}

/// The outlines of the closed components in the plane of the screen, sorted into rows so that a place is found fast.
class Outlines {
 public:
  Outlines(const Vector3& right, const Vector3& up) : right_(right), up_(up) {
    for_each_edge([&](const Edge& e) { low_ = std::min(low_, e.y0), high_ = std::max(high_, e.y0); });
    rows_.resize(std::clamp(link.bead_count, 1, 2000));
    for_each_edge([&](const Edge& e) {
      const auto [first, last] = std::minmax({row(e.y0), row(e.y1)});
      for (std::size_t i = first; i <= last; ++i) rows_[i].push_back(e);
    });
  }
  /// The last component that goes around this point; -1 when none does.
  int component_around(const Vector3& p) const {
    const double x = vec_dot(p, right_), y = vec_dot(p, up_);
    std::map<int, int> turns;
    for (const Edge& e : rows_[row(y)])
      if ((e.y0 <= y) != (e.y1 <= y) && x < e.x0 + (y - e.y0) / (e.y1 - e.y0) * (e.x1 - e.x0))
        turns[e.component] += e.y0 < e.y1 ? 1 : -1;
    const auto around = std::find_if(turns.rbegin(), turns.rend(), [](const auto& turn) { return turn.second != 0; });
    return around == turns.rend() ? -1 : around->first;
  }

 private:
  struct Edge {
    double x0, y0, x1, y1;
    int component;
  };
  template <class Use>
  void for_each_edge(Use use) const {
    for_each_cylinder([&](int b, int k) {
      const Vector3 &p = link.position[b], &q = link.position[link.next[b]];
      if (link.component[k].closed) use({vec_dot(p, right_), vec_dot(p, up_), vec_dot(q, right_), vec_dot(q, up_), k});
    });
  }
  std::size_t row(double y) const {
    return high_ > low_ ? std::size_t(std::clamp((y - low_) / (high_ - low_), 0.0, 1.0) * double(rows_.size() - 1)) : 0;
  }

  Vector3 right_, up_;
  double low_ = HUGE_VAL, high_ = -HUGE_VAL;
  std::vector<std::vector<Edge>> rows_;
};

/// The closed components as the viewer sees them, filled like one polygon.
void draw_tessellated_layer() {
  if (!program.graphics) return;
  // GLU crashes at infinite coordinates.
  if (!std::ranges::all_of(std::span(link.position).first(std::size_t(link.bead_count)),
                           [](const Vector3& p) { return vec_length2(p) < 1e200; }))
    return;
  const auto [right, up, towards] = get_view_axes();
  tess_points.clear(), tess_corners.clear();
  GLUtesselator* const t = tessellator();
  gluTessProperty(t, GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_ODD + tess.rule);
  gluTessNormal(t, towards.x, towards.y, towards.z);
  gluTessBeginPolygon(t, nullptr);
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (!c.closed) continue;
    gluTessBeginContour(t);
    for (int b = c.first; b <= c.last; ++b) {
      const Vector3& p = link.position[b];
      Vector3& point = tess_points.emplace_back(p - vec_dot(p, towards) * towards);
      double at[] = {point.x, point.y, point.z};
      gluTessVertex(t, at, &point);
    }
    gluTessEndContour(t);
  }
  gluTessEndPolygon(t);

  const Vector3 shift = frame_to_world(tess.offset, right, up, towards);
  const auto use_colour = [](const Colour& colour) {
    const Colour seen = colour_for_both_eyes(colour);
    glColor3d(seen.red, seen.green, seen.blue);
  };
  std::optional<Outlines> outlines;
  if (tess.component_colours) outlines.emplace(right, up);
  glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT);
  glDisable(GL_LIGHTING);
  glPushMatrix();
  glTranslated(shift.x, shift.y, shift.z);
  use_colour(tess.colour);
  glBegin(GL_TRIANGLES);
  for (std::size_t i = 0; i + 2 < tess_corners.size(); i += 3) {
    const Vector3* const corner = &tess_corners[i];
    if (outlines)
      if (const int k = outlines->component_around((corner[0] + corner[1] + corner[2]) / 3); k >= 0)
        use_colour(component_colour(k));
    for (int j = 0; j < 3; ++j) glVertex3d(corner[j].x, corner[j].y, corner[j].z);
  }
  glEnd();
  glPopMatrix();
  glPopAttrib();
}

void reset_tess_params() {
  tess = {};
}

void tess_offset(const CommandWords& line) {
  if (line.count() == 1)
    output_textf("tess offset is %f %f %f\n", tess.offset.x, tess.offset.y, tess.offset.z);
  else if (line.count() == 2)
    tess.offset = {0, 0, line.real(2)};
  else if (line.count() == 4)
    tess.offset = line.vector(2);
}

void tess_colour(const CommandWords& line) {
  tess.component_colours = line.word(2) == "last";
  if (tess.component_colours) return;
  if (const auto spec = parse_colour_spec(line.word(2))) tess.colour = spec->colour;
}

void tess_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (line.count() == 1 && line.kind(1) == kInteger) return set_tessellation_mode(line.integer(1));
  if (word == "offset") return tess_offset(line);
  if (word == "rule") return set_tessellation_mode(line.integer(2));
  if (word == "reset") return reset_tess_params();
  if (word.starts_with("colour")) return tess_colour(line);
  report_messagef("unknown option `%s'", word.c_str());
}

// Markers.

void draw_anchor_layer() {
  if (!par.anchor || !program.graphics) return;
  anchors_alloc();
  use_material(kAnchorMaterial);
  for (int b = 0; b < link.bead_count; ++b) draw_bead(anchor_positions[b], par.bradius);
  glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT);
  glDisable(GL_LIGHTING);
  gl_colour_packed(pack_colour(hsv_to_rgb_hook(0, 0.6, 1)));
  for (int b = 0; b < link.bead_count; ++b) emit_line(link.position[b], anchor_positions[b]);
  glPopAttrib();
}

void draw_end_markers() {
  use_material(kMarkerMaterial);
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (c.closed || c.beads() < 1) continue;
    draw_bead(link.position[c.first], par.cluster_radius);
    if (c.last != c.first) draw_bead(link.position[c.last], par.cluster_radius);
  }
}

void draw_cluster_markers() {
  if (link.cluster_count == 0) return;
  use_material(kMarkerMaterial);
  for (int b = 0; b < link.bead_count; ++b)
    if (link.cluster[b] > 0) draw_bead(link.position[b], par.cluster_radius);
}

void draw_centre_marker() {
  if (link.bead_count < 2) return;
  use_material(kMarkerMaterial);
  const auto beads = link.position.begin();
  draw_bead(std::accumulate(beads, beads + link.bead_count, kOrigin) / link.bead_count, par.cluster_radius);
}

}  // namespace

void set_tessellation_mode(int rule) {
  if (rule < 0 || rule >= int(std::size(kRuleNames))) return report_message("bad value (should be from 0 to 4)");
  tess.rule = rule;
  output_textf("tessellation mode set to `%s'\n", kRuleNames[rule]);
}

void register_marker_layers() {
  register_command("tess", tess_command);
  add_reset_hook(ResetStep::DrawSwitches, reset_tess_params);
  keep_over_shows(tess);
  register_draw_layer(kTessellatedLayer, draw_tessellated_layer);
  register_draw_layer(kAnchorLayer, draw_anchor_layer);
  register_draw_layer(kEndLayer, draw_end_markers);
  register_draw_layer(kClusterLayer, draw_cluster_markers);
  register_special_item(kSpecialCentre, ItemLight::Lit, draw_centre_marker);
}

}  // namespace vortikal
