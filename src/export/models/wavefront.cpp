/*
 * Writes the smooth tube of each component to a Wavefront OBJ file of its own. The command checks
 * its words and the view, then calls output_knot_to_wavefront_single_component for one component
 * after another and stops at the first failure. That function wraps the open file in a
 * WavefrontFile and passes it to write_pieces for a broken surface or to write_tube for a whole
 * one. Both write all vertices before the first face, because faces refer to vertices by number.
 * The limit, the group number and the count of notices last from one command to the next.
 */
#include "export/models/wavefront.h"

#include <string>
#include <vector>

#include "command/command.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "export/models/surface.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

// Kept for the whole session, not reset by a new command.
struct ObjoutState {
  int number_obj_file_limit = 100;
  // Goes up by one with each file: after a link of two components has used knot00 and knot01, the
  // next export begins with knot02.
  int group = 0;    ///< numbers the groups of all files
  int notices = 2;  ///< still to come
};
ObjoutState state;

/// Vertices, with normals or not, then faces that name them.
class WavefrontFile {
 public:
  // The number of things serves the progress display alone; a wrong value would not change the
  // file. The OutputFile is held by reference and must outlive this object.
  WavefrontFile(OutputFile& file, bool wavefront_output_normals, int total_number_of_things)
      : file_(file), normals_(wavefront_output_normals), faces_(total_number_of_things) {}

  void begin_vertices() {
    file_.write("\ng\n");
    output_text("writing vertices: ");
  }
  void vertex(const Vector3& p) { file_.printf("v %f %f %f\n", p.x, p.y, p.z); }
  // Faces use one number for both vertex and normal, so callers give exactly one normal for each
  // vertex, in the same order, whether or not normals are written.
  void normal(const Vector3& n) {
    if (normals_) file_.printf("vn %f %f %f\n", n.x, n.y, n.z);
  }
  void begin_faces() {
    file_.printf("\ng knot%02d\n", state.group++);
    output_text("\nwriting polygons: ");
  }
  /// Indices count from 0, which stands for the vertex with the number `first` + 1.
  void face(std::span<const int> indices, int first) {
    show_steps(face_++, 204);
    file_.write("f");
    // With first = 40, index 0 becomes ` 41`, or ` 41//41` with normals: vertex and normal have
    // the same number and the texture field between them stays empty.
    for (int i : indices) file_.printf(normals_ ? " %d//%d" : " %d", first + i + 1, first + i + 1);
    file_.write("\n");
  }
  /// The face of four vertices of its own, the first of which has the number i + 1.
  void piece(int i) {
    show_steps(face_++, 204);
    // The numbered arguments let each value appear twice, as vertex and as normal. For i = 4 the
    // line is `f 5//5 6//6  7//7  8//8`, or `f 5 6 7 8` without normals.
    file_.printf(normals_ ? "f %1$d//%1$d %2$d//%2$d  %3$d//%3$d  %4$d//%4$d\n" : "f %d %d %d %d\n", i + 1, i + 2,
                 i + 3, i + 4);
  }
  /// Of the vertices that faces begin with.
  void show_steps(int done, int step) const {
    // With step 204 it reports at 0, 204, 408 and so on, as 1, 205, 409.
    if (done % step == 0) show_progress(done + 1, faces_);
  }

 private:
  OutputFile& file_;
  const bool normals_;
  const int faces_;
  int face_ = 0;
};

/// This and the next give the number of vertices.
std::size_t write_pieces(WavefrontFile& file, int component) {
  // Counted while the quads are drawn, since the faces can be written only once all vertices are
  // out. Quads share no vertices here: 3 quads give 12 vertices and faces that begin at 1, 5 and
  // 9.
  int pieces = 0;
  file.begin_vertices();
  for_each_tube_quad(
      component,
      [&](const TubeQuad& quad) {
        file.show_steps(pieces++, 102);
        for (const Vector3& p : quad.vertex) file.vertex(p);
        for (const Vector3& n : quad.normal) file.normal(n);
      },
      true);
  file.begin_faces();
  for (int i = 0; i < 4 * pieces; i += 4) file.piece(i);
  return 4 * std::size_t(pieces);
}

std::size_t write_tube(WavefrontFile& file, int component) {
  std::vector<TubeMesh> meshes = make_model_meshes(component);
  int vertices = 0;
  file.begin_vertices();
  for (TubeMesh& mesh : meshes) {
    // This reorders points, so it must come before they are written; afterwards the face indices
    // would name other vertices.
    mesh.begin_last_ring_at_seam();
    for (int i = 0; i < std::ssize(mesh.points); ++i) {
      file.show_steps(vertices++, 102);
      file.vertex(mesh.points[i]);
      file.normal(mesh.normals[i]);
    }
  }
  file.begin_faces();
  // Each mesh counts its points from 0, but the file numbers them all in one row. After a first
  // mesh of 40 points, `first` is 40 and index 0 of the second mesh is vertex 41.
  for (int first = 0; const TubeMesh& mesh : meshes) {
    if (mesh.points.empty()) continue;
    mesh.for_each_face([&](std::span<const int> corners) { file.face(corners, first); });
    first += int(mesh.points.size());
  }
  return vertices;
}

// Returns false when the file can't be opened, nothing was made or the commit fails; the caller
// then leaves out the components that follow.
bool output_knot_to_wavefront_single_component(int component, const std::string& name, bool wavefront_output_normals) {
  OutputFile out(name);
  if (!out) return false;
  const ComponentSettings settings(link.component[component]);
  // An estimate for the progress display: 12 segments, 5 steps for each bead and 40 beads give
  // 2400.
  const int quads = par.nsegments * par.ncurve * link.component[component].beads();
  WavefrontFile file(out, wavefront_output_normals, quads);
  const bool broken = !par.HVA && exports_broken_surface("");  // the edges of a graph stay whole
  const std::size_t vertices = broken ? write_pieces(file, component) : write_tube(file, component);
  if (nothing_to_write(vertices) || !out.commit()) return false;
  output_textf("\ndata written to file `%s'\n", name.c_str());
  return true;
}

void output_knot_to_OBJ(const CommandWords& line) {
  if (state.notices-- > 0) output_text("*** This command is deprecated, use `export FILENAME' instead\n");
  const int components = link.component_count;
  if (line.count() == 2 && line.word(1) == "maxcomps") {
    state.number_obj_file_limit = line.integer(2);
    return output_textf("Maximum number of components allowed set to %d.\n", state.number_obj_file_limit);
  }
  if (components == 0) return report_message("!Nothing to export!");
  if (nothing_to_export()) return;
  // A single component passes whatever the limit is, even 0.
  if (components > 1 && components > state.number_obj_file_limit)
    return output_text(
        "Too many components!  To increase the number use the command:\n    objout maxcomps N\n"
        "where `N' is an integer.\n");
  if (line.count() > 2) return report_message("!Wrong number of arguments for this command.");
  // Two words can only mean `normals` and a file name, so the first is checked and the last is the
  // name.
  const bool wavefront_output_normals = line.count() == 2;
  if (wavefront_output_normals && !match_abbrev(line.word(1), "normals"))
    return report_messagef("!unknown option: `%s'", line.word(1).c_str());
  const std::string base = line.count() == 0 ? "knot" : line.word(line.count());
  // The number is that of the component, so hidden ones leave gaps: with base `link` and component
  // 1 of three hidden, the files are link00.obj and link02.obj. A lone component gets no number.
  const auto file_of = [&](int i) {
    return add_extension(".obj", components == 1 ? base : base + text_printf("%02d", i));
  };

  tell_own_letters("cbBx");
  tell_rounded_corners();
  const SmartTwists twists(true);
  std::string files;
  for (int i = 0; i < components; ++i) {
    if (link.component[i].hidden() && !par.HVA) continue;  // a graph is always shown
    // Files committed before the failure stay.
    if (!output_knot_to_wavefront_single_component(i, file_of(i), wavefront_output_normals)) return;
    files += " `" + file_of(i) + "'";
  }
  if (components > 1) output_textf("Each link component's data written to separate files: %s.\n", files.c_str());
}

}  // namespace

void register_wavefront_export() {
  register_command("objout", output_knot_to_OBJ);
}

}  // namespace vortikal
