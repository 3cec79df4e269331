/*
 * Turns the tube of a one-component knot into bicubic Bezier patches for POV-Ray. The command
 * either stores the numbers given behind `skip` or takes a control net, and PatchMaker computes
 * sixteen control points for each cell of it. The points stay in the coordinates of the net, while
 * the turn, zoom and shift of the view go into one transform that the objects name, so
 * write_transform has to run before write_patch. The output is committed after the last patch.
 */
#include "export/models/povray.h"

#include <algorithm>
#include <array>
#include <string>

#include "command/command.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "export/models/nurbs.h"
#include "export/models/surface.h"
#include "render/camera/camera.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"

namespace vortikal {

namespace {

struct BezierSettings {
  int hsize = 1, vsize = 1, hskip = 0, vskip = 0;
};
BezierSettings settings;

/// Points row by row. Rows run along the strand, the points of a row around the tube.
using Patch = std::array<std::array<Vector3, 4>, 4>;

class PatchMaker {
 public:
  explicit PatchMaker(const ControlNet& net) : net_(net) {}

  /// The patch between the rings v and v + 1 and their places u and u + 1.
  Patch patch(int u, int v) const {
    Patch patch;
    for (const int du : {0, 1})
      for (const int dv : {0, 1}) {
        // On the far side of the cell the step is -1, so that a handle points back into the patch.
        // For du = 1 and dv = 0 the corner goes to patch[0][3], its handles to patch[0][2] and
        // patch[1][3], and the inner point to patch[1][2].
        const int at_u = u + du, at_v = v + dv, right = du ? -1 : 1, up = dv ? -1 : 1;
        const Vector3& corner = net_.at(at_u, at_v);
        const Vector3 around = handle(at_u, at_v, right, 0), along = handle(at_u, at_v, 0, up);
        patch[3 * dv][3 * du] = corner;
        patch[3 * dv][1 + du] = around;
        patch[1 + dv][3 * du] = along;
        patch[1 + dv][1 + du] = around + along - corner;
      }
    return patch;
  }

 private:
  /// A third of the way to the neighbour at (du, dv), in the mean direction of the two edges that meet at the point, so
  /// that patches meet smoothly. At the end of an open tube there is one edge.
  Vector3 handle(int u, int v, int du, int dv) const {
    const Vector3 &p = net_.at(u, v), edge = net_.at(u + du, v + dv) - p;
    Vector3 direction = vec_unit(edge);
    const int before = v - dv;
    // Around the tube dv is 0, so `before` is v itself and the mean is taken. Along an open tube
    // the first and last rings have no ring behind them and keep the direction of their one edge.
    if (net_.v_closed || (before >= 0 && before < net_.nv)) direction += vec_unit(p - net_.at(u - du, before));
    Vector3 reach = 0.33333333 * vec_length(edge) * vec_unit(direction);
    const Vector3& normal = net_.normals[net_.index(u, v)];
    // Dropping the part along the normal puts the handle into the tangent plane and can shorten
    // it.
    if (par.bezplane) reach -= vec_dot(reach, normal) * normal;
    return p + reach;
  }

  const ControlNet& net_;
};

void write_transform(OutputFile& file) {
  const Vector3 turn = matrix_to_euler(view_turn());
  // The transpose serves as the inverse, which holds as long as window_to_view is a pure rotation.
  const Vector3 shift = mat4_transform_point(mat4_transpose(window_to_view()), {par.trx, par.try_, par.trz});
  const double zoom = par.vscale;
  file.write(
      "// The z axis points to the viewer: a camera at <0, 0, 10> with `right -4/3*x' shows the link as it is, others\n"
      "// show its mirror image.\n");
  file.printf("//#declare VX_transform = transform {scale <%f, %f, %f>}\n\n", zoom, zoom, zoom);
  file.printf(
      "#declare VX_transform = transform {\n   rotate <%f,0,0>\n   rotate <0,%f,0>\n   rotate <0,0,%f>\n"
      "   scale <%f, %f, %f>\n   translate <%f, %f, %f>\n}\n\n",
      turn.x, turn.y, turn.z, zoom, zoom, zoom, shift.x, shift.y, shift.z);
}

void write_patch(OutputFile& file, int number, const Patch& patch) {
  file.printf("#declare knot%d = bicubic_patch {\n   type 1 flatness 0.01 u_steps 3 v_steps 3,", number);
  const char* separator = "";
  for (const auto& row : patch)
    for (const Vector3& p : row) {
      file.printf("%s   <%f, %f, %f>", separator, p.x, p.y, p.z);
      separator = ",\n";
    }
  // The texture ksurf isn't declared by this code, so the scene has to declare it before it reads
  // these patches.
  file.printf("\n   texture {ksurf}\n}\nobject {knot%d transform VX_transform}\n", number);
}

void povray(const CommandWords& line) {
  if (match_abbrev(line.word(1), "skip")) {
    if (line.count() >= 2) settings = {line.integer(2), line.integer(3), line.integer(4), line.integer(5)};
    return output_textf("Bezier patch hsize = %d, vsize = %d, hskip = %d, vskip = %d.\n", settings.hsize,
                        settings.vsize, settings.hskip, settings.vskip);
  }
  if (link.component_count == 0 || link.bead_count <= 2) return report_message("!nothing to output");
  if (par.ncurve < 1) return report_messagef("!bad value (%d) for ncur", par.ncurve);
  if (link.component_count > 1) return report_message("!this commands only works for one component knots");
  if (nothing_to_export()) return;
  const std::string name = add_extension(".pov", line.count() == 1 ? line.word(1) : "knot");
  OutputFile file(name);
  if (!file) return;
  tell_own_letters("cbBx");
  tell_rounded_corners();
  const SmartTwists twists(true);
  const ComponentSettings own(link.component[0]);
  const ControlNet net = init_NURBS_Bezier(0);
  if (nothing_to_write(net.points.size())) return;
  const PatchMaker maker(net);
  write_transform(file);
  // The patch number is u * row + v, which stays unique because row is at least the number of
  // rings. With 6 points per bead, 10 beads and 60 rings, u = 2 and v = 5 give knot125.
  const int row = std::max(par.ncurve * link.bead_count, net.nv);
  const int rings = net.v_closed ? net.nv : net.nv - 1;
  for (int u = 0; u < net.nu; ++u)
    for (int v = 0; v < rings; ++v) write_patch(file, u * row + v, maker.patch(u, v));
  if (file.commit()) output_textf("data written to file `%s'\n", name.c_str());
}

}  // namespace

void register_povray_export() {
  register_command("povray", povray);
}

}  // namespace vortikal
