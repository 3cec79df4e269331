/*
 * Writes the shown tubes, cylinders and beads as the geometries of one XML model.
 * output_knot_as_jvx opens the file and the outer elements, then runs a pass for each kind of
 * layer that is on. Each pass fills a Geometry with points and faces and hands it to
 * write_geometry, which also adds to the face count in JvxFile. That count decides at the end
 * whether the elements are closed and the file is committed.
 */
#include "export/models/jvx.h"

#include <algorithm>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "app/shell/windows.h"
#include "command/command.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/measures/shape_measures.h"
#include "export/models/surface.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"
#include "render/draw/tube_geometry.h"
#include "render/view/stereo.h"

namespace vortikal {

namespace {

// A target that the number of pieces is rounded to, not a limit: a length of 1.3 gives 1.44, so
// one piece of 1.3.
constexpr double jvx_cylinder_max_length = 0.9;  // of a cylinder
// Reached at a length of 900; at 1800 the pieces are 1.8 long.
constexpr int kMostPieces = 1000;                // a longer cylinder gets longer pieces

// Faces hold indices into `points`, counted from 0 in the order in which the points are written.
struct Geometry {
  std::vector<Vector3> points;
  std::vector<std::vector<int>> faces;
  int decimals = 6;
};

// An icosahedron.
const Vector3 kBeadPoints[] = {
    {-0.975677, 0.177816, 0.128204},  {-0.623196, -0.436643, -0.648822}, {-0.550563, -0.758025, 0.349683},
    {-0.437594, 0.598061, -0.671442}, {-0.320072, 0.078054, 0.944172},   {-0.250253, 0.916162, 0.313083},
    {0.250254, -0.916162, -0.313082}, {0.320073, -0.078055, -0.944172},  {0.437594, -0.598061, 0.671442},
    {0.550564, 0.758025, -0.349683},  {0.623196, 0.436643, 0.648822},    {0.975677, -0.177816, -0.128204}};
// Twenty triangles over the twelve points above, which lie at distance 1 from the middle, so that
// scaling by a radius gives the bead's size.
const std::vector<std::vector<int>> kBeadFaces = {
    {9, 10, 11}, {10, 4, 8}, {9, 11, 7}, {11, 8, 6}, {9, 7, 3}, {7, 6, 1}, {9, 3, 5}, {3, 1, 0}, {9, 5, 10}, {5, 0, 4},
    {8, 11, 10}, {2, 8, 4},  {6, 7, 11}, {2, 6, 8},  {1, 3, 7}, {2, 1, 6}, {0, 5, 3}, {2, 0, 1}, {4, 10, 5}, {2, 4, 0}};

std::string xml_text(std::string text) {
  constexpr std::pair<const char*, const char*> kEntities[] = {
      {"&", "&amp;"}, {"<", "&lt;"}, {">", "&gt;"}, {"\"", "&quot;"}, {"'", "&apos;"}};
  // The ampersand has to be first in the table: after the others it would also change their
  // entities, and `<` would end as `&amp;lt;`.
  for (const auto& [letter, entity] : kEntities) text = string_replace_all(text, letter, entity);
  return text;
}

/// The file, and how many faces it has got.
struct JvxFile : OutputFile {
  using OutputFile::OutputFile;
  std::size_t faces = 0;
};

void jvx_header(OutputFile& file, const std::string& title) {
  file.write(
      "<?xml version=\"1.0\" encoding=\"ISO-8859-1\" standalone=\"no\"?>\n"
      "<!DOCTYPE jvx-model SYSTEM \"http://www.javaview.de/rsrc/jvx.dtd\">\n<jvx-model>\n");
  file.printf("  <meta generator=\"Vortikal %.4f (build %d)\"/>\n", program.version, program.build);
  file.printf("  <meta date=\"%s\"/>\n", utc_time_stamp().c_str());
  // The title goes to Latin-1 to agree with the encoding named in the first line. The elements
  // opened here are closed by output_knot_as_jvx.
  file.printf("  <version type=\"dump\">0.10</version>\n  <title>%s</title>\n  <geometries>\n",
              xml_text(latin1_text(title)).c_str());
}

void write_colour(OutputFile& file, const Colour& colour) {
  const auto byte = [](double channel) { return round_to_int(255 * channel); };
  file.printf("          <color type=\"rgb\">%d %d %d</color>\n", byte(colour.red), byte(colour.green),
              byte(colour.blue));
}

void jvx_pointSet_head(OutputFile& file, std::size_t points) {
  file.printf("      <pointSet point=\"hide\" dim=\"3\">\n        <points num=\"%zu\">\n", points);
}
void jvx_pointSet_tail(OutputFile& file) {
  file.write(
      "          <thickness>2.0</thickness>\n          <color type=\"rgb\">255 0 0</color>\n"
      "          <colorTag type=\"rgb\">255 0 255</colorTag>\n        </points>\n      </pointSet>\n");
}

void jvx_faceSet_head(OutputFile& file, std::size_t faces) {
  file.printf("      <faceSet edge=\"show\" face=\"show\">\n        <faces num=\"%zu\">\n", faces);
}
void jvx_faceSet_tail(OutputFile& file, const Colour& colour) {
  write_colour(file, colour);
  file.write(
      "          <colorTag type=\"rgb\">255 0 255</colorTag>\n        </faces>\n        <edges>\n"
      "          <thickness>1.0</thickness>\n");
  // Edges are dark on bright faces and bright on dark ones.
  const double edge = 1 - std::max({colour.red, colour.green, colour.blue});
  // The brightest channel decides: the yellow of beads has a 1 and gets black edges, while a
  // brightest channel of 0.2 gives edges of 0.8.
  write_colour(file, {edge, edge, edge});
  file.write("          <colorTag type=\"rgb\">255 0 0</colorTag>\n        </edges>\n      </faceSet>\n");
}

void write_geometry(JvxFile& file, const char* kind, int number, const Geometry& geometry, const Colour& colour,
                    const Box& box) {
  // Every geometry passes through here, so the sum is what output_knot_as_jvx tests before it
  // finishes the file.
  file.faces += geometry.faces.size();
  file.printf("    <geometry name=\"%s #%d\">\n", kind, number);
  jvx_pointSet_head(file, geometry.points.size());
  const int decimals = geometry.decimals;
  for (const Vector3& p : geometry.points)
    file.printf("<p>%.*f %.*f %.*f</p>\n", decimals, p.x, decimals, p.y, decimals, p.z);
  jvx_pointSet_tail(file);
  jvx_faceSet_head(file, geometry.faces.size());
  for (const std::vector<int>& face : geometry.faces) {
    // The first corner opens the element and the others follow a blank, as in `<f>9 10 11</f>`; a
    // face therefore needs at least one corner.
    for (std::size_t i = 0; i < face.size(); ++i) file.printf(i ? " %d" : "<f>%d", face[i]);
    file.write("</f>\n");
  }
  jvx_faceSet_tail(file, colour);
  file.write("      <bndbox visible=\"hide\">\n");
  for (const Vector3& p : {box.low, box.high}) file.printf("        <p>%f %f %f</p>\n", p.x, p.y, p.z);
  file.write(
      "      </bndbox>\n      <center visible=\"hide\">\n        <p>0.0 0.0 0.0</p>\n      </center>\n"
      "    </geometry>\n");
}

void jvx_output_smooth(JvxFile& file, const Box& box) {
  for (int k = 0; k < link.component_count; ++k) {
    TubeMesh mesh = make_tube_mesh(k, shown_tubes());
    if (mesh.points.empty()) continue;
    // Has to come before the points are copied, as the copy is what gets written.
    mesh.begin_last_ring_at_seam();
    Geometry tube;
    tube.points = {kOrigin};  // so that the faces count from 1
    tube.points.insert(tube.points.end(), mesh.points.begin(), mesh.points.end());
    mesh.for_each_face([&](std::span<const int> corners) {
      // Makes up for the origin put in front: corner 0 of the mesh is point 1 here, and no face
      // uses point 0.
      for (int& corner : tube.faces.emplace_back(corners.begin(), corners.end())) ++corner;
    });
    write_geometry(file, "Component", k, tube, tube_colour(k), box);
  }
}

/// A cylinder with its ends, cut along its length into pieces that aren't much longer than wide.
Geometry cut_cylinder(const std::vector<std::pair<Vector3, Vector3>>& jvx_cylinder_vertex, int pieces) {
  Geometry sides;
  if (par.cradius >= 0.1) sides.decimals = 3;  // thinner ones would lose their shape
  // Each lengthwise line gets a row of pieces + 1 points. With four lines and two pieces, row is 3
  // and total 12; the last line starts at 9, and its first face is 9, 10, 1, 0, as the remainder
  // leads back to the first line.
  const int row = pieces + 1, total = row * int(jvx_cylinder_vertex.size());
  std::vector<int> start, end;
  for (int first = 0; const auto& [from, to] : jvx_cylinder_vertex) {
    for (int s = 0; s <= pieces; ++s) {
      sides.points.push_back(vec_lerp(from, to, double(s) / pieces));
      const int i = first + s;
      if (s < pieces) sides.faces.push_back({i, i + 1, (i + 1 + row) % total, (i + row) % total});
    }
    start.push_back(first);
    // Inserting at the front reverses this end: in the example the start is 0, 3, 6, 9 and the end
    // 11, 8, 5, 2. Both then run against the sides along the shared edges, so that all faces turn
    // the same way.
    end.insert(end.begin(), first + pieces);
    first += row;
  }
  sides.faces.push_back(std::move(start));
  sides.faces.push_back(std::move(end));
  return sides;
}

void jvx_output_cylinders(JvxFile& file) {
  // The side of a quad that the one before it has too.
  std::vector<std::pair<Vector3, Vector3>> jvx_cylinder_vertex;
  const QuadUse end_quad_jvx = [&](const TubeQuad& quad) {
    jvx_cylinder_vertex.emplace_back(quad.vertex[1], quad.vertex[2]);
  };
  for_each_shown_cylinder([&](int bead, int next, int component) {
    const ComponentRecord& c = link.component[component];
    const Vector3 a = link.position[bead], b = link.position[next];
    // Lives until the callback returns, so it covers the drawing as well as cut_cylinder, which
    // both read par.cradius.
    const ComponentSettings settings(c, ComponentSettings::kCylinders);
    jvx_cylinder_vertex.clear();
    const auto draw = [&] {
      if (par.HVA || (knot_drawing_mode & kCylinderLayer)) return draw_cylinder(b, a, par.cradius);
      // At the end of an open component the bead stands in for the neighbour it lacks.
      const int before = !c.closed && bead == c.first ? bead : link.prev[bead];
      const int after = !c.closed && next == c.last ? next : link.next[next];
      draw_tube_segment(link.position[before], a, b, link.position[after], par.cradius);
    };
    // Nothing is put on the screen for this: the quads of the drawing routine go to end_quad_jvx,
    // which keeps one lengthwise side of each.
    for_each_quad(draw, end_quad_jvx);
    if (jvx_cylinder_vertex.empty()) return;  // its beads lie in one place
    const int pieces = std::clamp(round_to_int(vec_dist(a, b) / jvx_cylinder_max_length), 1, kMostPieces);
    write_geometry(file, "Cylinder", bead, cut_cylinder(jvx_cylinder_vertex, pieces), cylinder_colour(component),
                   {vec_min(a, b), vec_max(a, b)});
  });
}

void jvx_output_beads(JvxFile& file, const Box& box) {
  Geometry bead;
  bead.faces = kBeadFaces;
  for_each_shown_bead([&](int b, int) {
    bead.points.clear();
    // Only the points change from bead to bead; the faces were set once before the loop.
    for (const Vector3& corner : kBeadPoints) bead.points.push_back(link.position[b] + par.bradius * corner);
    write_geometry(file, "Bead", b, bead, {1, 1, 0}, box);
  });
}

void output_knot_as_jvx(const CommandWords& line) {
  if (link.component_count == 0) return report_message("!Nothing to output!");
  if (nothing_to_export()) return;
  const std::string name = add_extension(".jvx", line.count() ? line.word(1) : "knot");
  JvxFile file(name);
  if (!file) return;
  const WithoutGlasses colours;
  tell_own_letters(view_shows_tubes() ? "cbBx" : "sx");
  if (view_shows_tubes()) tell_rounded_corners(shown_tubes());
  const SmartTwists twists(true);
  jvx_header(file, name);
  const Box box = knot_bbox();
  // The layers are tested one by one, so a mode that combines them gets several kinds of geometry
  // in the same file.
  if (knot_drawing_mode & (kTubeLayer | kTubeMeshLayer)) jvx_output_smooth(file, box);
  if (knot_drawing_mode & (kCylinderLayer | kMitredLayer)) jvx_output_cylinders(file);
  if (knot_drawing_mode & kBeadLayer) jvx_output_beads(file, box);
  if (nothing_to_write(file.faces)) return;
  file.write("  </geometries>\n</jvx-model>\n");
  if (file.commit()) output_textf("Data written to file `%s'.\n", name.c_str());
}

}  // namespace

void register_jvx_export() {
  register_command("jvxout", output_knot_as_jvx);
}

}  // namespace vortikal
