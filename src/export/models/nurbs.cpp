/*
 * Turns the tube of a knot into a net of control points and writes it as a DXF polygon mesh or as
 * a bicubic SDL patch. The commands check that there is one component, take the net from whole_net
 * and give it to a writer. Closed directions need no copied points in the net, since
 * ControlNet::at goes round and the writers just count past the end.
 */
#include "export/models/nurbs.h"

#include <algorithm>
#include <optional>

#include "command/command.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "export/models/dxf.h"
#include "export/models/surface.h"
#include "render/appearance/gl_options.h"
#include "render/draw/draw_function.h"

namespace vortikal {

namespace {

/// " 0.0, 1.0, ..." in lines of eight. A closed direction has knots for three more points, an open one ends at its
/// first and last points.
void write_knots(OutputFile& file, const char* name, int points, bool closed) {
  file.printf("     %sknots = (", name);
  // Two more than the control points that sdl_write_patch_cvs writes in this direction: a closed
  // one with 8 points has 11 of them and 13 knots.
  const int count = closed ? points + 5 : points + 2;
  for (int k = 0; k < count; ++k) {
    if (k > 0) file.write(",");
    if (k % 8 == 7) file.write("\n               ");
    // An open direction repeats its end knots three times, which makes a cubic reach its end
    // points: 5 points give 2, 2, 2, 3, 4, 4, 4. The inner maximum keeps the upper bound from
    // falling below 2 with fewer than three points, which std::clamp doesn't allow.
    file.printf(" %d.0", closed ? k : std::clamp(k, 2, std::max(2, points - 1)));
  }
  file.write(" ),\n");
}

void sdl_write_patch_head(OutputFile& file, const ControlNet& net, const std::string& patch,
                          const std::string& shader) {
  file.printf("patch %s (\n", patch.c_str());
  file.write(
      "     udegree = 3, vdegree = 3,\n     doublesided = TRUE, opposite = FALSE,\n     subdivide = adaptive,\n"
      "     divisions = (2, 4),\n     curvature = 0.960000,\n");
  if (net.u_closed) file.printf("     uclosed = TRUE, vclosed = %s,\n", net.v_closed ? "TRUE" : "FALSE");
  file.printf("     shader = ( %s ),\n     casts_shadow = TRUE,\n     active = TRUE,\n", shader.c_str());
  write_knots(file, "u", net.nu, net.u_closed);
  write_knots(file, "v", net.nv, net.v_closed);
}

void sdl_write_patch_cvs(OutputFile& file, const ControlNet& net) {
  file.write("     cvs = (\n");
  // A closed cubic direction overlaps itself by three: with 8 points, the rows 8, 9 and 10 are 0,
  // 1 and 2 again.
  const int rows = net.nu + (net.u_closed ? 3 : 0), columns = net.nv + (net.v_closed ? 3 : 0);
  for (int u = 0; u < rows; ++u) {
    if (u % 3 == 0) show_progress(u, rows);
    file.write("          (");
    for (int v = 0; v < columns; ++v) {
      const Vector3& p = net.at(u, v);
      file.printf("%scv(( %f, %f, %f), %f)", v ? ",\n           " : "", p.x, p.y, p.z, par.weight);
    }
    file.write(u + 1 < rows ? " ),\n\n" : " )\n");
  }
}

/// The net of the only component; nothing after a message when it has no tube.
std::optional<ControlNet> whole_net() {
  if (nothing_to_export()) return {};
  tell_own_letters("cbBx");
  tell_rounded_corners(TubeKind::Smooth, CornerCurve::Spline);
  // Has to exist while init_NURBS_Bezier builds the mesh.
  const SmartTwists twists(true);
  ControlNet net = init_NURBS_Bezier(0);
  if (nothing_to_write(net.points.size())) return {};
  return net;
}

/// The tube as a mesh of control points, which the reader smooths.
void write_dxf(const CommandWords& line, int extra_points, int extra_rings) {
  // Comes before the test for one component, so links can be written this way too; the extra
  // points and rings play no part in it.
  if (knot_drawing_mode & (kCylinderLayer | kMitredLayer)) {
    output_text("Writing DXF 3DFACEs.\n");
    return pfdxf(line.count() ? CommandWords{"pfdxf", line.word(1)} : CommandWords{"pfdxf"});
  }
  if (link.component_count != 1) return report_message("!This commands only works for one component knots.");
  const std::string name = (line.word(1).empty() ? "knot" : line.word(1)) + ".dxf";
  std::optional<std::string> head = read_whole_file(program.home + "/Header.dxf");
  if (!head) return;
  const std::optional<ControlNet> net = whole_net();
  if (!net) return;
  OutputFile file(name);
  if (!file) return;
  // The flags of the mesh: closed along the strand 1, smooth 4, a mesh 16, closed around the tube 32.
  if (!net->v_closed) *head = string_replace_all(*head, " 70\n53\n", " 70\n52\n");
  // The head has to end with the group code 71, because nurbs_write_dxf_mesh begins with its
  // value.
  file.write(*head);
  // The first rings at the end of an open tube would join its ends.
  nurbs_write_dxf_mesh(file, *net, std::min(extra_points, net->nu), net->v_closed ? std::min(extra_rings, net->nv) : 0);
  if (file.commit()) output_textf("Data written to file `%s'.\n", name.c_str());
}

void sdxf(const CommandWords& line) {
  // Negative numbers count as none. write_dxf later limits both to one more round of the net, and
  // drops the rings for an open tube.
  const int extra_points = std::max(0, line.integer(2)), extra_rings = std::max(0, line.integer(3));
  if (extra_points || extra_rings) output_textf("ufudge = %d, vfudge = %d.\n", extra_points, extra_rings);
  write_dxf(line, extra_points, extra_rings);
}

void sdl(const CommandWords& line) {
  if (link.component_count != 1) return report_message("This commands only works for one component knots.");
  const std::string name = (line.word(1).empty() ? "knot" : line.word(1)) + ".sdl";
  const std::optional<ControlNet> net = whole_net();
  if (!net) return;
  OutputFile file(name);
  if (!file) return;
  sdl_write_patch(file, *net, line.count() >= 2 ? line.word(2) : "KnotPatch",
                  line.count() >= 3 ? line.word(3) : "KnotShader");
  if (file.commit()) output_textf("Data written to file `%s'.\n", name.c_str());
}

}  // namespace

ControlNet init_NURBS_Bezier(int component) {
  TubeMesh mesh = make_tube_mesh(component);
  mesh.begin_last_ring_at_seam();
  ControlNet net;
  net.nu = mesh.around;
  // An empty mesh is never asked for its rings; the number has to be taken before the points are
  // moved out below.
  net.nv = mesh.points.empty() ? 0 : mesh.rings();
  net.v_closed = link.component[component].closed;
  net.points = std::move(mesh.points);
  net.normals = std::move(mesh.normals);
  output_textf("Number of CVs in U is %d, in V is %d.\n", net.nu, net.nv);
  return net;
}

void nurbs_write_dxf_mesh(OutputFile& file, const ControlNet& net, int extra_points, int extra_rings) {
  const int rings = net.nv + extra_rings, points = net.nu + extra_points;
  // The values of the groups 71 to 74: the size of the mesh as rings by points, then the same for
  // the smoothed surface. The vertices have to follow in that order, ring by ring. With 20 rings
  // of 8 and one extra ring this is 21 by 8, so 168 vertices.
  file.printf("%d\n 72\n%d\n 73\n%d\n 74\n%d\n  0\n", rings, points, rings, points);
  int done = 0;
  for (int v = 0; v < rings; ++v)
    for (int u = 0; u < points; ++u, ++done) {
      if (done % (3 * rings) == 0) show_progress(done, double(rings) * points);
      write_dxf_vertex(file, net.at(u, v), 80);
    }
  file.write("SEQEND\n  8\n0\n  0\nENDSEC\n  0\nEOF\n");
  output_text("-\n");
}

void sdl_write_patch(OutputFile& file, const ControlNet& net, const std::string& patch, const std::string& shader) {
  sdl_write_patch_head(file, net, patch, shader);
  sdl_write_patch_cvs(file, net);
  file.printf("    )\n);  /* End of patch %s */\n\n", patch.c_str());
  output_text("-\n");
}

void register_nurbs_commands() {
  register_command("sdxf", sdxf);
  register_command("sdl", sdl);
  register_command("dxf", [](const CommandWords& line) { write_dxf(line, 0, 0); });
}

}  // namespace vortikal
