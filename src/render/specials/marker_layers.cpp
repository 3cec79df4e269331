/*
 * Draws extra layers for the knot: its closed components filled as one flat polygon, and balls or
 * lines that mark anchors, open ends, clusters and the centre. For the filled picture the
 * cylinders are projected onto the right and up axes of the view, and FilledOutlines sweeps them
 * from bottom to top in slabs. Within a slab it goes from left to right, adds up the turns and
 * passes on the pieces that the rule fills, which draw_tessellated_layer puts back into the scene.
 * The command `tess` changes the settings that this drawing reads.
 */
#include "render/specials/marker_layers.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <iterator>
#include <map>
#include <numeric>
#include <span>
#include <utility>
#include <vector>

#include <GL/gl.h>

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
// In the order of the tests in is_filled; a rule is an index into both.
constexpr const char* kRuleNames[] = {"odd", "non zero", "positive", "negative", "abs >= 2"};

bool is_filled(int turns) {
  // A place gone around twice is left empty by the first rule and filled by `non zero`, `positive`
  // and `abs >= 2`. No rule fills a place with 0 turns, and the choice of a component in fill
  // relies on that.
  const bool filled[] = {turns % 2 != 0, turns != 0, turns > 0, turns < 0, std::abs(turns) >= 2};
  return filled[tess.rule];
}

/// The outlines of the closed components in the plane of the screen, and what they go around. It is cut across into
/// slabs in which no two outlines cross, or that are too thin to be seen.
class FilledOutlines {
 public:
  /// The lower corners of a piece from left to right, then the upper ones back, on the axes `right` and `up`.
  using Use = std::function<void(const std::array<Vector3, 4>& corners, int component)>;

  FilledOutlines(const Vector3& right, const Vector3& up, double thinnest) {
    for_each_cylinder([&](int b, int k) {
      if (!link.component[k].closed) return;
      const Vector3 &p = link.position[b], &q = link.position[link.next[b]];
      Edge edge{vec_dot(p, right), vec_dot(p, up), vec_dot(q, right), vec_dot(q, up), k, -1};
      // A level edge bounds nothing on its left or right, and Edge::x would divide by its height
      // of zero.
      if (edge.y0 == edge.y1) return;
      // Every edge is stored upwards. One that ran down is turned round and counts +1 instead of
      // -1, so the turns across a closed outline add up to zero.
      if (edge.y0 > edge.y1) std::swap(edge.x0, edge.x1), std::swap(edge.y0, edge.y1), edge.turn = 1;
      edges_.push_back(edge);
    });
    // for_each_piece takes the edges in this order and never looks back.
    std::ranges::sort(edges_, {}, &Edge::y0);
    double all_ways_up = 0;
    for (const Edge& e : edges_) {
      heights_.push_back(e.y0), heights_.push_back(e.y1);
      all_ways_up += e.y1 - e.y0;
    }
    std::ranges::sort(heights_);
    constexpr double kMostPieces = 1e6;  // of a tangle that is seen from nearby
    // An edge is cut into about its height divided by the thickness of the slabs, so this keeps
    // the pieces near a million. Edges that add up to 5000 units give slabs of at least 0.005.
    thinnest_ = std::max(thinnest, all_ways_up / kMostPieces);
  }

  void for_each_piece(const Use& use) const {
    if (heights_.empty()) return;
    std::vector<Edge> present;
    auto next = edges_.begin();
    double bottom = heights_.front();
    for (const double top : heights_) {
      // Heights that lie close together, equal ones among them, are merged into one slab. The
      // topmost height is let through however thin its slab is, else the upper rim would be
      // missing.
      if (top - bottom < thinnest_ && top < heights_.back()) continue;
      for (; next != edges_.end() && next->y0 < top; ++next) present.push_back(*next);
      fill(present, bottom, top, use);
      // Only after the filling, since an edge that ends at this height still bounds the slab below
      // it.
      std::erase_if(present, [&](const Edge& e) { return e.y1 <= top; });
      bottom = top;
    }
  }

 private:
  struct Edge {
    double x0, y0, x1, y1;  ///< upwards
    int component;
    int turn;  ///< what lies to the right of it is gone around so much more often

    // The clamp lets a slab reach a little beyond the ends of an edge without running along its
    // extension.
    double x(double y) const { return std::lerp(x0, x1, std::clamp((y - y0) / (y1 - y0), 0.0, 1.0)); }
  };

  void fill(const std::vector<Edge>& edges, double bottom, double top, const Use& use) const {
    end_if_interrupted();
    const double middle = (bottom + top) / 2;
    std::vector<Edge> order;
    // The lower end counts and the upper one does not, so where one edge goes on from another just
    // one of them is met.
    std::ranges::copy_if(edges, std::back_inserter(order),
                         [&](const Edge& e) { return e.y0 <= middle && middle < e.y1; });
    std::ranges::sort(order, {}, [&](const Edge& e) { return e.x(middle); });
    // The edges are sorted at the middle height; if two neighbours stand the other way round at
    // the bottom or the top, they cross within the slab.
    const auto cross = [&](const Edge& a, const Edge& b) { return a.x(bottom) > b.x(bottom) || a.x(top) > b.x(top); };
    const bool crossed = std::ranges::adjacent_find(order, cross) != order.end();
    // Each half sorts anew at its own middle, so it gets all the edges and not just those met
    // here. A slab 8 times as thick as the thinnest is halved at most three times in a row.
    if (crossed && top - bottom > thinnest_) {
      fill(edges, bottom, middle, use);
      fill(edges, middle, top, use);
      return;
    }
    const double low = bottom - thinnest_ / 16,
                 high = top + thinnest_ / 16;  // so that no light comes between two slabs
    int turns = 0;
    // Turns for each component by itself, with those at zero removed. What is left goes around the
    // place, and the highest number among them gives the piece its component. Where a piece is
    // filled the sum is not zero, so the map is not empty there.
    std::map<int, int> own_turns;
    for (std::size_t i = 0; i + 1 < order.size(); ++i) {
      const Edge &left = order[i], &right = order[i + 1];
      // In a slab too thin to split, edges may still cross. Taking their middle for both heights
      // gives upright pieces instead of twisted ones.
      const auto corner = [&](const Edge& e, double y) { return Vector3{e.x(crossed ? middle : y), y, 0}; };
      turns += left.turn;
      if ((own_turns[left.component] += left.turn) == 0) own_turns.erase(left.component);
      if (is_filled(turns))
        use({corner(left, low), corner(right, low), corner(right, high), corner(left, high)},
            own_turns.rbegin()->first);
    }
  }

  std::vector<Edge> edges_;      ///< by their lower ends
  std::vector<double> heights_;  ///< of all ends
  double thinnest_ = 0;
};

/// The closed components as the viewer sees them, filled like one polygon.
void draw_tessellated_layer() {
  if (!program.graphics) return;
  const auto beads = std::span(link.position).first(std::size_t(link.bead_count));
  // NaN fails this comparison too. One such bead and nothing is drawn, since the sorting needs
  // numbers that can be ordered.
  if (!std::ranges::all_of(beads, [](const Vector3& p) { return vec_length2(p) < 1e200; })) return;
  const auto [right, up, towards] = get_view_axes();
  // The offset is measured along the axes of the view, so the picture keeps its place on the
  // screen when the scene turns. At the start it lies 22 units behind.
  const Vector3 shift = frame_to_world(tess.offset, right, up, towards);
  const auto use_colour = [](const Colour& colour) {
    const Colour seen = colour_for_both_eyes(colour);
    glColor3d(seen.red, seen.green, seen.blue);
  };
  glPushAttrib(GL_ENABLE_BIT | GL_CURRENT_BIT);
  glDisable(GL_LIGHTING);
  use_colour(tess.colour);
  glBegin(GL_QUADS);
  // A tenth of a pixel in units of the scene: 0.002 at 50 pixels to the unit.
  FilledOutlines(right, up, 0.1 / pixels_per_unit()).for_each_piece([&](const auto& corners, int component) {
    if (tess.component_colours) use_colour(component_colour(component));
    for (const Vector3& corner : corners) {
      const Vector3 at = shift + corner.x * right + corner.y * up;
      glVertex3d(at.x, at.y, at.z);
    }
  });
  glEnd();
  glPopAttrib();
}

void reset_tess_params() {
  tess = {};
}

// One number sets the depth alone and puts the shift to the right and up back to 0, while three
// set the whole offset. Other counts change nothing.
void tess_offset(const CommandWords& line) {
  if (line.count() == 1)
    output_textf("tess offset is %f %f %f\n", tess.offset.x, tess.offset.y, tess.offset.z);
  else if (line.count() == 2)
    tess.offset = {0, 0, line.real(2)};
  else if (line.count() == 4)
    tess.offset = line.vector(2);
}

void tess_colour(const CommandWords& line) {
  // With `last` a piece has the colour of the highest numbered component around it. Any other word
  // ends that, even one that is no colour, and then the former single colour shows.
  tess.component_colours = line.word(2) == "last";
  if (tess.component_colours) return;
  if (const auto spec = parse_colour_spec(line.word(2))) tess.colour = spec->colour;
}

void tess_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  // `tess 2` does the same as `tess rule 2`.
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
  // Comes before the loops, which read an anchor position for every bead.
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
    // An open component of one bead gets a single ball.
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
  // The mean over the beads of all components, hidden ones included. Only the first bead_count
  // positions are added up.
  draw_bead(std::accumulate(beads, beads + link.bead_count, kOrigin) / link.bead_count, par.cluster_radius);
}

}  // namespace

void set_tessellation_mode(int rule) {
  // A bad value leaves the rule as it was; is_filled uses it as an index without a test.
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
