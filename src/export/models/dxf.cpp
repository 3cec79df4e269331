/*
 * Writes the quads of the shown surface as DXF entities, either 3DFACEs or closed polylines. Both
 * commands end in write_surface, which counts the quads, lets a DxfEntities write the start of the
 * file, passes it each quad and adds the end. The pieces join at the group code 0: the start and
 * each entity have to stop right after it, so that the next piece can open with a name such as
 * 3DFACE or ENDSEC.
 */
#include "export/models/dxf.h"

#include <optional>
#include <string>

#include "core/files.h"
#include "core/output.h"
#include "core/program.h"
#include "export/models/surface.h"
#include "render/draw/draw_function.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

/// Four corners; the groups 10, 20 and 30 hold the first one, 11, 21 and 31 the second.
void dxf_write_3dface(OutputFile& file, const TubeQuad& quad) {
  file.write("3DFACE\n  8\n0\n");
  for (int i = 0; i < 4; ++i) {
    const Vector3& p = quad.vertex[i];
    file.printf(" 1%d\n%f\n 2%d\n%f\n 3%d\n%f\n", i, p.x, i, p.y, i, p.z);
  }
  file.write("  0\n");
}

void polygon_dxf_end_polygon(OutputFile& file, const TubeQuad& quad) {
  file.write("POLYLINE\n  8\n0\n 66\n1\n 70\n8\n  0\n");
  // The closing bit 1 isn't among the polyline's flags, so five vertices are written, the corners
  // 0, 1, 2, 3 and 0 again, to bring the outline back to its start.
  for (int i = 0; i <= 4; ++i) write_dxf_vertex(file, quad.vertex[i % 4], 32);
  file.write("SEQEND\n  8\n0\n  0\n");
}

bool begin_3dfaces(OutputFile& file, int quads) {
  output_textf("Number of faces is %d.\n", quads);
  file.write("  0\nSECTION\n  2\nENTITIES\n  0\n");
  return true;
}

bool begin_polylines(OutputFile& file, int quads) {
  output_textf("*** NOTE: This outputs DXF polylines. Use `pfdxf' if you want 3DFACEes.\nNumber of polylines is %d.\n",
               quads);
  // The first polyline follows the head directly, so the file PolygonDXF has to end with a group
  // code 0.
  return write_dxf_head(file, "PolygonDXF");
}

/// What the quads of a surface become in a file.
struct DxfEntities {
  bool (*begin)(OutputFile& file, int quads);  ///< false after a message
  void (*write_quad)(OutputFile& file, const TubeQuad& quad);
  const char* end;
};

void write_surface(const std::string& name, const std::string& mode, const DxfEntities& entities) {
  if (nothing_to_export()) return;
  OutputFile file(name);
  if (!file) return;
  tell_own_letters("bBx");
  if (view_shows_tubes()) tell_rounded_corners(shown_tubes());
  const SmartTwists twists(false);
  const bool broken = exports_broken_surface(mode);
  const int quads = count_surface_quads();
  // An empty surface stops here, before begin announces or writes a thing.
  if (nothing_to_write(quads) || !entities.begin(file, quads)) return;
  int written = 0;
  for_each_surface_quad(
      [&](const TubeQuad& quad) {
        // The count goes up after the test, so progress is shown at 1, 103, 205 and so on.
        if (written++ % 102 == 0) show_progress(written, quads);
        entities.write_quad(file, quad);
      },
      broken);
  file.write(entities.end);
  if (file.commit()) output_textf("-\nData written to file `%s'.\n", name.c_str());
}

void pgdxf(const CommandWords& line) {
  write_surface((line.word(1).empty() ? "knot" : line.word(1)) + ".dxf", line.word(2),
                {begin_polylines, polygon_dxf_end_polygon, "ENDSEC\n  0\nEOF\n"});
}

}  // namespace

void pfdxf(const CommandWords& line) {
  write_surface(add_extension(".dxf", line.count() ? line.word(1) : "knot"), line.word(2),
                {begin_3dfaces, dxf_write_3dface, "ENDSEC\n  0\nEOF\n\n"});
}

void write_dxf_vertex(OutputFile& file, const Vector3& p, int flags) {
  file.printf("VERTEX\n  8\n0\n 10\n%f\n 20\n%f\n 30\n%f\n 70\n%d\n  0\n", p.x, p.y, p.z, flags);
}

bool write_dxf_head(OutputFile& file, const char* name) {
  const std::optional<std::string> head = read_whole_file(program.home + "/" + name);
  if (head) file.write(*head);
  return head.has_value();
}

void register_dxf_export() {
  register_command("pfdxf", pfdxf);
  register_command("pgdxf", pgdxf);
}

}  // namespace vortikal
