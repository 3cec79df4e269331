#include "render/specials/marker_layers.h"

#include <deque>
#include <memory>
#include <numeric>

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
};
TessState tess;
constexpr const char* kRuleNames[] = {"odd", "non zero", "positive", "negative", "abs >= 2"};

struct TessVertex {
  Vector3 at;
  Colour colour;
};
/// The tessellator keeps pointers into it until the polygon ends.
std::deque<TessVertex> tess_vertices;

void tess_vertex(void* data) {
  const auto& [at, colour] = *static_cast<const TessVertex*>(data);
  glColor3d(colour.red, colour.green, colour.blue);
  glVertex3d(at.x, at.y, at.z);
}
/// Where two lines cross, the colours of their ends mix.
void tess_combine(GLdouble at[3], void* data[4], GLfloat weight[4], void** result) {
  TessVertex mixed{{at[0], at[1], at[2]}, {0, 0, 0}};
  for (int i = 0; i < 4 && data[i]; ++i) {
    const Colour& part = static_cast<const TessVertex*>(data[i])->colour;
    mixed.colour.red += weight[i] * part.red;
    mixed.colour.green += weight[i] * part.green;
    mixed.colour.blue += weight[i] * part.blue;
  }
  *result = &tess_vertices.emplace_back(mixed);
}

GLUtesselator* tessellator() {
  static const std::unique_ptr<GLUtesselator, decltype(&gluDeleteTess)> made = [] {
    std::unique_ptr<GLUtesselator, decltype(&gluDeleteTess)> t(gluNewTess(), gluDeleteTess);
    gluTessCallback(t.get(), GLU_TESS_BEGIN, reinterpret_cast<_GLUfuncptr>(glBegin));
    gluTessCallback(t.get(), GLU_TESS_VERTEX, reinterpret_cast<_GLUfuncptr>(tess_vertex));
    gluTessCallback(t.get(), GLU_TESS_COMBINE, reinterpret_cast<_GLUfuncptr>(tess_combine));
    gluTessCallback(t.get(), GLU_TESS_END, reinterpret_cast<_GLUfuncptr>(glEnd));
    return t;
  }();
  return made.get();
}

/// The closed components as the viewer sees them, filled like one polygon.
void draw_tessellated_layer() {
  if (!program.graphics) return;
  const auto [right, up, towards] = get_view_axes();
  const Vector3 shift = frame_to_world(tess.offset, right, up, towards);
  tess_vertices.clear();
  GLUtesselator* const t = tessellator();
  gluTessProperty(t, GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_ODD + tess.rule);
  gluTessNormal(t, towards.x, towards.y, towards.z);
  glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT);
  glDisable(GL_LIGHTING);
  gluTessBeginPolygon(t, nullptr);
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (!c.closed) continue;
    const Colour colour = tess.component_colours ? component_colour(k) : tess.colour;
    gluTessBeginContour(t);
    for (int b = c.first; b <= c.last; ++b) {
      const Vector3& p = link.position[b];
      TessVertex& vertex = tess_vertices.emplace_back(TessVertex{p - vec_dot(p, towards) * towards + shift, colour});
      double at[] = {vertex.at.x, vertex.at.y, vertex.at.z};
      gluTessVertex(t, at, &vertex);
    }
    gluTessEndContour(t);
  }
  gluTessEndPolygon(t);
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
  register_draw_layer(kTessellatedLayer, draw_tessellated_layer);
  register_draw_layer(kAnchorLayer, draw_anchor_layer);
  register_draw_layer(kEndLayer, draw_end_markers);
  register_draw_layer(kClusterLayer, draw_cluster_markers);
  register_special_item(kSpecialCentre, ItemLight::Lit, draw_centre_marker);
}

}  // namespace vortikal
