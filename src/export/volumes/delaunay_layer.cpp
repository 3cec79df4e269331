/*
 * Draws the Delaunay triangles and the Voronoi edges of the shown beads, looked at along z, and
 * gives the user a command to tune them or to write the triangles to a file. The options of the
 * command change `settings` and two of the special colours, which the draw layer reads whenever it
 * draws. The diagrams themselves are kept between frames and depend on nothing but the places of
 * the beads, so no option has to make them invalid. The export goes its own way: it triangulates
 * anew and leaves the kept diagrams alone.
 */
#include "export/volumes/delaunay_layer.h"

#include <algorithm>
#include <sstream>
#include <string>

#include <GL/gl.h>

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "construct/shaping/bead_map.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "export/volumes/delaunay.h"
#include "render/appearance/colour.h"
#include "render/appearance/gl_options.h"
#include "render/draw/draw_knot.h"
#include "render/draw/kept_geometry.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

// Bits, so that 3 shows both diagrams.
enum Diagram { kDelaunay = 1, kVoronoi = 2 };
struct DiagramSettings {
  int vd_mode = kDelaunay;
  double delaunay_lw = 1, voronoi_lw = 1;
  double vedge_min = 0, vedge_max = 5;  ///< Voronoi edges that are drawn
};
DiagramSettings settings;

std::vector<Vector3> shown_beads() {
  std::vector<Vector3> places;
  for_each_shown_bead([&](int bead, int) { places.push_back(link.position[bead]); });
  return places;
}

// Drawing.

struct Diagrams {
  // Fingerprint of the points from which the rest was reckoned.
  std::uint64_t made_from = 0;
  std::vector<Vector3> points;
  std::vector<Triangle> triangles;
  VoronoiDiagram voronoi;
};
/// Made anew when the beads have moved, not for every frame.
const Diagrams& present_diagrams() {
  static Diagrams diagrams;
  Fingerprint shape;
  std::vector<Vector3> points = shown_beads();
  // Only places go in, in the order of the beads; widths, colours and bounds on edge lengths are
  // applied while drawing.
  for (const Vector3& p : points) shape.add(p);
  if (shape.value() == diagrams.made_from) return diagrams;
  diagrams.made_from = shape.value();
  diagrams.triangles = delaunay_triangles(points);
  diagrams.voronoi = delaunay_to_voronoi(points, diagrams.triangles);
  // Moved last, since both reckonings above still read the points. The triangles hold indices into
  // exactly this list, so the two must be replaced together.
  diagrams.points = std::move(points);
  return diagrams;
}

/// On a light ground the colours from the start are darker, and behind the glasses all. Else one that the user chose is
/// his.
void use_line(PackedColour SpecialColours::*which, double width) {
  const PackedColour colour = special_colours.*which, seen = pack_colour(colour_for_both_eyes(unpack_colour(colour)));
  // A colour counts as untouched when it equals the one in a freshly made `SpecialColours`, so a
  // user who picks that very colour gets the treatment of the start colour.
  anaglyph_greys || colour == SpecialColours().*which ? gl_text_colour(seen) : gl_colour_packed(seen);
  // Widths below 0.1 count as 0.1 before the scale is applied.
  glLineWidth(float(std::max(width, 0.1) * line_width_scale));
}

void draw_voronoi(const VoronoiDiagram& diagram) {
  use_line(&SpecialColours::colV, settings.voronoi_lw);
  glBegin(GL_LINES);
  for (const auto& [a, b] : diagram.edges) {
    // Measured in the plane. An edge without an end counts with its length up to the box where it
    // was cut; if that is more than `vedge_max`, the whole edge is left out.
    const double length = std::hypot(b.x - a.x, b.y - a.y);
    if (length < settings.vedge_min || length > settings.vedge_max) continue;
    glVertex3d(a.x, a.y, 0);
    glVertex3d(b.x, b.y, 0);
  }
  glEnd();
}

void draw_delaunay(const Diagrams& diagrams) {
  use_line(&SpecialColours::colD, settings.delaunay_lw);
  glBegin(GL_TRIANGLES);
  // The corners keep the z of their beads, while Voronoi edges are drawn at z = 0. `glVertex3dv`
  // reads three doubles from x on, so x, y and z must stay neighbours in `Vector3`.
  for (const Triangle& triangle : diagrams.triangles)
    for (int i : triangle) glVertex3dv(&diagrams.points[i].x);
  glEnd();
}

void delaunay_draw() {
  if (!program.graphics) return;
  const Diagrams& diagrams = present_diagrams();
  // Saves the switches, polygon mode, line width and colour that are changed below, so that
  // whatever is drawn next finds them as before. Each way out from here on must pass
  // `glPopAttrib`.
  glPushAttrib(GL_ENABLE_BIT | GL_POLYGON_BIT | GL_LINE_BIT | GL_CURRENT_BIT);
  // Makes outlines of the triangles; a side that two of them share is drawn twice.
  glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
  for (const GLenum feature : {GL_CULL_FACE, GL_LIGHTING, GL_TEXTURE_2D}) glDisable(feature);
  if (settings.vd_mode & kVoronoi) draw_voronoi(diagrams.voronoi);
  if (settings.vd_mode & kDelaunay) draw_delaunay(diagrams);
  glPopAttrib();
}

// The command.

void exportDelaunayAsOBJ(const CommandWords& line) {
  // Word 1 is the option itself, so the name is word 2; without one the file is `del.obj`.
  const std::string name = add_extension(".obj", line.count() >= 2 ? line.word(2) : "del");
  const std::vector<Vector3> points = bead_places();
  const std::vector<Triangle> triangles = delaunay_triangles(points);
  if (triangles.empty()) return report_message("!operation failed for reasons unknown (but time will tell)");
  output_textf("mult is %f\n", 1.0);  // no mirror image, since all triangles turn against the clock
  OutputFile file(name);
  // Every point is written, even one that no triangle uses, so that the indices of the triangles
  // still fit. OBJ counts vertices from 1: the triangle 0, 1, 2 becomes `f 1 2 3`.
  for (const Vector3& p : points) file.printf("v %f %f %f\n", p.x, p.y, p.z);
  for (const Triangle& t : triangles) file.printf("f %d %d %d\n", t[0] + 1, t[1] + 1, t[2] + 1);
  if (!file.commit()) return;
  output_textf("number of triangles is %d\nexported to `%s'\n", int(triangles.size()), name.c_str());
}

void set_line_width(const CommandWords& line) {
  if (line.count() >= 2) {
    if (!line.numeric(2)) return report_messagef("!bad value `%s', expecting a number", line.word(2).c_str());
    // Put this way round, the test also refuses a value that is no number.
    if (!(line.real(2) > 0))
      return report_messagef("!line width must be positive, not something like %f", line.real(2));
    // `lw 2` sets both widths, `lw 2 v` only the Voronoi one; a third word that doesn't begin with
    // v means Delaunay.
    const bool one = line.count() >= 3, voronoi = line.word(3).starts_with('v');
    if (!one || voronoi) settings.voronoi_lw = line.real(2);
    if (!one || !voronoi) settings.delaunay_lw = line.real(2);
  }
  output_textf("delaunay lw = %.1f, voronoi lw = %.1f\n", settings.delaunay_lw, settings.voronoi_lw);
}

void set_mode(const CommandWords& line) {
  // The first three entries must stay in the order of the modes 1, 2, 3, because the message below
  // takes its name from entry `vd_mode - 1`: mode 3 prints `dv`.
  static constexpr OptionWord<int> vd_mode_name[] = {{"d", 1}, {"v", 2}, {"dv", 3}, {"vd", 3},
                                                     {"1", 1}, {"2", 2}, {"3", 3}};
  if (line.count() == 2) {
    const std::string& word = line.word(2);
    const int* mode = find_option(vd_mode_name, word, match_whole);
    if (!mode && line.kind(2) == kInteger) return report_messagef("!bad value `%d'", line.integer(2));
    if (!mode) return report_messagef("!unrecognized option `%s'", word.c_str());
    settings.vd_mode = *mode;
  }
  output_textf("delaunay / voronoi mode set to `%s'\n", std::string(vd_mode_name[settings.vd_mode - 1].word).c_str());
}

void set_colour(const CommandWords& line) {
  if (line.count() == 1) return output_text("usage:\n");
  const std::optional<ColourSpec> spec = parse_colour_spec(line.word(2));
  if (!spec) return;
  const char which = line.word(3).empty() ? '\0' : line.word(3)[0];
  if (which && which != 'd' && which != 'v') return report_messagef("!unknown option `%s'", line.word(3).c_str());
  const PackedColour opaque = spec->packed | 0xff000000;
  // Each test excludes the other letter, so that without a letter both colours are set.
  if (which != 'v') special_colours.colD = opaque;
  if (which != 'd') special_colours.colV = opaque;
}

void set_edge_lengths(const CommandWords& line) {
  // One number is the upper bound and leaves the lower as it is; two are the lower and the upper.
  if (line.count() == 2) settings.vedge_max = line.real(2);
  if (line.count() >= 3) settings.vedge_min = line.real(2), settings.vedge_max = line.real(3);
  output_textf("%f < voronoi edge length < %f\n", settings.vedge_min, settings.vedge_max);
}

/// Shows the diagram of five points.
void voronoi_test(const CommandWords&) {
  // The triangles are given by hand, so this tries `delaunay_to_voronoi` alone. Of their seven
  // sides two are shared and five lie on the hull: three vertices and seven edges are printed,
  // five of which end at the box.
  const VoronoiDiagram diagram = delaunay_to_voronoi({{0, 0, 0}, {1, 0, 0}, {0.5, 0.8, 0}, {1.5, 0.8, 0}, {1, 1.5, 0}},
                                                     {{0, 1, 2}, {1, 2, 3}, {2, 3, 4}});
  std::ostringstream out;
  const auto print = [&](const Vector3& p) { out << "(" << p.x << ", " << p.y << ")"; };
  out << "Voronoi vertices (" << diagram.vertices.size() << "):\n";
  for (const Vector3& p : diagram.vertices) out << "  ", print(p), out << "\n";
  out << "\nVoronoi edges (" << diagram.edges.size() << "):\n";
  for (const auto& [a, b] : diagram.edges) out << "  ", print(a), out << "  ->  ", print(b), out << "\n";
  output_text(out.str());
}

void delaunay_command(const CommandWords& line) {
  static constexpr OptionWord<> kOptions[] = {
      {"objout", exportDelaunayAsOBJ}, {"lw", set_line_width},    {"mode", set_mode},         {"colour", set_colour},
      {"color", set_colour},           {"voronoi", voronoi_test}, {"vedge", set_edge_lengths}};
  if (line.count() && !run_option(kOptions, line, match_whole))
    report_messagef("!unknown option `%s'", line.word(1).c_str());
}

}  // namespace

void register_delaunay_commands() {
  // The colours aren't part of `settings`, so this step leaves them alone.
  add_reset_hook(ResetStep::Others, [] { settings = {}; });
  register_command("delaunay,dela,voronoi,voro", delaunay_command);
  register_draw_layer(kDelaunayLayer, delaunay_draw);
}

}  // namespace vortikal
