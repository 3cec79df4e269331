/*
 * Writes the link's surface, or just its beads and edges, to files in several formats. The
 * commands share one pattern: ask whether there is something to export, open an OutputFile, write
 * to it and commit it, with the success message only after the commit. The draw functions raw and
 * optik take another path: an ordinary drawing runs, and for each quad their hook reads the shared
 * tube_quad and appends it to the file behind fp_output.
 */
#include "export/models/surface_writers.h"

#include <array>
#include <set>
#include <string>

#include "command/command.h"
#include "construct/shaping/bead_map.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "export/models/surface.h"
#include "render/appearance/gl_options.h"
#include "render/draw/draw_function.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

// Both hooks below dereference it for every quad, so the file has to outlast the drawing.
OutputFile* fp_output = nullptr;

namespace {

/// Points of the surface, or a random part of them.
void output_knot_to_vertex_list(const CommandWords& line) {
  if (nothing_to_export()) return;
  const std::string name = (line.word(1).empty() ? "knot" : line.word(1)) + ".vert";
  const double vertex_output_probability = line.count() >= 2 ? line.real(2) : 1;
  OutputFile file(name);
  if (!file) return;
  int vertex_polygons_output = 0, total = 0;
  const auto use = [&](const Vector3& p) {
    ++total;
    // At 1 or more no random number is drawn and every point goes out. At 0.25 about a quarter of
    // them do, while `total` still counts each point offered.
    if (vertex_output_probability < 1 && random_uniform() >= vertex_output_probability) return;
    file.printf("%f %f %f\n", p.x, p.y, p.z);
    ++vertex_polygons_output;
  };
  // With the tube layer alone the points come straight from the meshes. Any other view has to be
  // drawn, and there a corner arrives once for each quad that touches it; the set lets through the
  // first of those whose coordinates are exactly equal.
  if (knot_drawing_mode == kTubeLayer && !scene_goes_by_letters()) {
    for (int k = 0; k < link.component_count; ++k)
      for (const Vector3& p : make_tube_mesh(k).points) use(p);
  } else {
    std::set<std::array<double, 3>> seen;  // neighbours share their corners
    for_each_quad(draw_scene_once, [&](const TubeQuad& quad) {
      for (const Vector3& p : quad.vertex)
        if (seen.insert({p.x, p.y, p.z}).second) use(p);
    });
  }
  if (nothing_to_write(vertex_polygons_output) || !file.commit()) return;
  output_textf("Data written to file `%s'.\n", name.c_str());
  output_textf("%d of %d vertices output (%.2f%%).\n", vertex_polygons_output, total,
               100.0 * vertex_polygons_output / total);
}

// Writes one quad as a face bounded by a line of degree 1. The caller gives each face a number of
// its own, since the model file refers to faces by that number.
void alias_end_polygon(OutputFile& file, const TubeQuad& quad, int number, const std::string& alias_knot_shader_name) {
  file.printf("\n\nface KnotFace%d (active = TRUE, divisions = 4,\n     shader = (%s),\n", number,
              alias_knot_shader_name.c_str());
  file.printf("     casts_shadow = %s,\n ", par.shadows ? "TRUE" : "FALSE");
  file.write(
      "    boundaries = (\n         (degree = 1,\n             knots = (0.0, 1.0, 2.0, 3.0, 4.0),\n"
      "             cvs = ( \n");
  // Five control points go with the five knots: i = 4 gives 4 % 4 = 0, so the boundary returns to
  // the first corner and is closed.
  for (int i = 0; i <= 4; ++i) {
    const Vector3& p = quad.vertex[i % 4];
    file.printf("%s                cv((%f, %f, %f), 1.0)", i ? ",\n" : "", p.x, p.y, p.z);
  }
  file.write(")\n        )\n));\n");
}

/// A definition of every quad as a face of its own, and a model that uses them all.
void output_knot_to_Alias(const CommandWords& line) {
  report_message("!command no longer supported, turn debugging on to use this command");
  if (!par.Debug || nothing_to_export()) return;
  const std::string base = line.count() ? line.word(1) : "knot";
  const std::string alias_knot_shader_name = line.count() >= 2 ? line.word(2) : "KnotShader";
  const std::string definition = base + "D.sdl", model = base + "M.sdl";
  OutputFile file(definition);
  if (!file) return;
  // Opened before anything is drawn, so that a model file that can't be opened ends the command
  // before the definition is committed.
  OutputFile instances(model);
  if (!instances) return;
  tell_own_letters("bBx");
  if (view_shows_tubes()) tell_rounded_corners(shown_tubes());
  const SmartTwists twists(true);
  const bool alias_broken_surface = match_abbrev(line.word(3), "broken") || drawing_function_is_broken();
  if (alias_broken_surface) output_text("Outputing broken surface.\n");
  int faces = 0;
  for_each_surface_quad([&](const TubeQuad& quad) { alias_end_polygon(file, quad, faces++, alias_knot_shader_name); },
                        alias_broken_surface);
  if (nothing_to_write(faces) || !file.commit()) return;
  output_textf("SDL DEFINITION written to file `%s'.\n", definition.c_str());

  // The names must match those in the definition, so this needs the count from the drawing above:
  // 3 faces give KnotFace0 to KnotFace2 in both files.
  for (int i = 0; i < faces; ++i) instances.printf("   instance KnotFace%d();\n", i);
  if (instances.commit()) output_textf("SDL MODEL written to file `%s'.\n", model.c_str());
}

/// All beads and the edges between them.
void lobjout(const CommandWords& line) {
  // Goes up only when the user gives no name, so that unnamed exports of one session get different
  // files.
  static int next_name = 1;
  if (link.component_count == 0) return report_message("nothing to output");
  if (nothing_to_export(Components::All)) return;
  const std::string name = add_extension(".obj", line.count() ? line.word(1) : "knot " + std::to_string(next_name++));
  OutputFile file(name);
  // A newline in the link's name would end the `o` statement early, hence the blanks.
  file.printf("# Created by Vortikal\no %s\n", newlines_to_blanks(link.name.empty() ? name : link.name).c_str());
  for (const Vector3& p : bead_places()) file.printf("v %f %f %f\n", p.x, p.y, p.z);
  // OBJ counts vertices from 1, beads count from 0: the edge from bead 0 to bead 1 becomes `l 1
  // 2`. This relies on the vertices above standing in bead order.
  for_each_edge([&](int b, int next, int) { file.printf("l %d %d\n", b + 1, next + 1); });
  if (file.commit()) output_textf("line OBJ written to `%s'\n", name.c_str());
}

/// Corner and normal, four times, as doubles of this machine.
void raw_polygon_format_end_polygon() {
  // The bytes go out as they lie in memory, so the layout of Vector3 is part of the file format.
  for (int i = 0; i < 4; ++i)
    for (const Vector3& v : {tube_quad.vertex[i], tube_quad.normal[i]})
      fp_output->write({reinterpret_cast<const char*>(&v), sizeof v});
}

/// Two triangles with normals.
void optik_end_polygon() {
  // Runs on through all drawings of the session, so names don't repeat from one drawing to the
  // next. Each quad uses two numbers: the first has 00000 and 00001.
  static int optik_patch_number = 0;
  // The cut runs along the diagonal from corner 0 to corner 2, and both triangles keep the quad's
  // sense of rotation. Each lists its three corners first, then the normals in the same order.
  for (const auto& corners : {std::array{0, 1, 2}, std::array{0, 2, 3}}) {
    fp_output->printf("add object patch%05d triangle ", optik_patch_number);
    for (const auto* vectors : {&tube_quad.vertex, &tube_quad.normal})
      for (int i : corners) {
        const Vector3& v = (*vectors)[i];
        fp_output->printf(" %f %f %f ", v.x, v.y, v.z);
      }
    fp_output->printf("\nsurface patch%05d ksurf\n", optik_patch_number++);
  }
}

}  // namespace

void register_surface_export_commands() {
  register_command("psdl", output_knot_to_Alias);
  register_command("vertex", output_knot_to_vertex_list);
  register_command("lobjout", lobjout);
  register_draw_function({.name = "raw", .hooks = quad_hooks(raw_polygon_format_end_polygon), .writes_file = true});
  register_draw_function({.name = "optik", .hooks = quad_hooks(optik_end_polygon), .writes_file = true});
}

}  // namespace vortikal
