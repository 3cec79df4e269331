/*
 * Builds the text of an OBJ model in memory and either saves it, with a file of materials if
 * wanted, or returns it as a string. build_model goes through the components and collects points
 * and faces in separate texts, while a running index ties the faces of each mesh to its points.
 * The command `export` stores its options in `settings`, which build_model reads; for plain text
 * the scale, the axis and the materials there are ignored.
 */
#include "export/models/obj.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <span>

#include "command/command.h"
#include "command/options.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "export/models/surface.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/draw/cross_sections.h"
#include "render/draw/draw_function.h"
#include "render/draw/radius_functions.h"
#include "render/view/stereo.h"

namespace vortikal {

namespace {

// The empty first entry stands for no sizing, so setSize searches from the second.
const char* const kUnits[] = {"", "m", "cm", "mm", "ft", "in"};

struct ObjExportSettings {
  int unit = 0;     // of the size, from kUnits; 0: the model keeps its own
  double size = 0;  // diameter that the model gets
  int up_axis = 2;
  bool materials = false;
};
// Kept between commands: an option given once holds for later exports until another replaces it,
// even if its own command ended with the usage message.
ObjExportSettings settings;

/// `first` is the index of the mesh's first point.
void add_faces(std::string& out, const TubeMesh& mesh, int first) {
  mesh.for_each_face([&](std::span<const int> corners) {
    out += 'f';
    for (int corner : corners) out += ' ' + std::to_string(first + corner);
    out += '\n';
  });
}

void add_point(std::string& out, const Vector3& p, int up_axis, bool plain_text) {
  // The coordinates are rotated, not swapped, so a knot doesn't become its mirror image. With up
  // axis 1, x is 1 and the order is y, z, x, which puts z second; with 2 the order stays x, y, z.
  const int x = 2 - up_axis;  // comes first, so that z stands where the up axis is
  if (!plain_text) out += "v ";
  for (int k = 0; k < 3; ++k) {
    append_fixed(out, p[(x + k) % 3], 6);
    out += k < 2 ? ' ' : '\n';
  }
}

std::string group_name(const ComponentRecord& c, int index) {
  std::string name = c.name.empty() ? "VXcomp" + std::to_string(index) : newlines_to_blanks(c.name);
  std::replace(name.begin(), name.end(), ' ', '_');  // two words would be two groups
  return name;
}
std::string material(int index) {
  const Colour c = par.HVA ? cylinder_colour(index) : tube_colour(index);
  // The name has to match the `usemtl` line that build_model writes for the same index.
  return text_printf("newmtl mat%d\nKd %f %f %f\nKs 0.3 0.3 0.3\nNs 11.0\n\n", index, c.red, c.green, c.blue);
}

/// What the points are multiplied by; 0 after a message.
double model_scale() {
  if (settings.unit == 0) return 1;
  Vector3 middle;
  int beads = 0;
  for_each_shown_bead([&](int bead, int) { middle += link.position[bead], ++beads; });
  middle /= std::max(beads, 1);
  double diameter = 0;
  // Twice the largest distance from the mean of the bead centres, without the thickness of the
  // tube. Two beads 5 apart give 5, so a size of 10 scales by 2. It stays 0 when no bead is shown
  // or all lie in one place, which ends the export.
  for_each_shown_bead([&](int bead, int) { diameter = std::max(diameter, 2 * vec_dist(link.position[bead], middle)); });
  if (diameter > 0) return settings.size / diameter;
  report_messagef("!bad size of %f, aborting export", diameter);
  return 0;
}

/// The tube of `mode x`, but for that of `mode s` where a radius program or a twist shapes it.
TubeKind tube_kind() {
  const auto twisted = [](const ComponentRecord& c) { return c.twist != 0; };
  const auto end = link.component.begin() + link.component_count;
  // With par.itw the components have twists of their own and one twisted component is enough;
  // otherwise the common par.twist decides.
  const bool turns = par.itw ? std::any_of(link.component.begin(), end, twisted) : par.twist != 0;
  return shown_tubes() == TubeKind::Smooth && (variable_radius_mode() || turns) ? TubeKind::Smooth : TubeKind::Mesh;
}

/// The texts of the model and of its materials, when there shall be some.
bool build_model(std::string& out, std::string& materials, const std::string& material_file, bool plain_text) {
  if (link.component_count == 0) {
    output_text("nothing to export\n");
    return false;
  }
  // A model that is read back lies where the link is.
  const int up_axis = plain_text ? 2 : settings.up_axis;
  const double scale = plain_text ? 1 : model_scale();
  if (scale == 0) return false;
  const TubeKind kind = tube_kind();
  std::optional<SmartTwists> twists;  // so that the tube closes without a seam
  if (kind == TubeKind::Smooth) twists.emplace(true);
  std::string points, faces;
  // OBJ counts points from 1, plain text from 0. In plain text the final value is therefore also
  // the number of points, which is written ahead of them.
  int next_index = plain_text ? 0 : 1;
  for (int i = 0; i < link.component_count; ++i) {
    const ComponentRecord& c = link.component[i];
    const std::vector<TubeMesh> meshes = make_model_meshes(i, xsection_lookup(c.cross_section) ? TubeKind::Mesh : kind);
    // A component without a tube leaves no group or material, and the others keep their numbers.
    if (meshes.empty() || meshes[0].points.empty()) continue;
    const TubeMesh& mesh = meshes[0];
    if (par.verbose >= 2)
      output_text(c.name.empty() ? text_printf("component %d (%d)\n", i, mesh.around)
                                 : text_printf("component `%s' (%d)\n", c.name.c_str(), mesh.around));
    // An open tube has one band of quads less than it has rings: 10 rings of 8 give 72 quads, or
    // 80 when closed.
    if (par.verbose >= 2)
      output_textf("quadKount (%d) is a multiple of nseg (%d)\n", (mesh.rings() - !c.closed) * mesh.around,
                   mesh.around);
    faces += text_printf("# component nseg = %d, ncur = %d, twist = %f, nbeads = %d, closed = %d\n", mesh.around,
                         mesh.along, mesh.twist, c.beads(), c.closed);
    if (!plain_text) faces += "g " + group_name(c, i) + "\n";
    if (!plain_text && settings.materials) {
      faces += "usemtl mat" + std::to_string(i) + "\n";
      materials += material(i);
    }
    for (const TubeMesh& part : meshes) {
      for (const Vector3& p : part.points) add_point(points, scale * p, up_axis, plain_text);
      // Needs the index before it moves on. If the first part has 80 points, its faces start from
      // 1 and those of the next part from 81.
      add_faces(faces, part, next_index);
      next_index += int(part.points.size());
    }
  }
  // Tests the length of the text, which is 0 just when no point was added.
  if (nothing_to_write(points.size())) return false;
  out = "# " + (link.name.empty() ? "knot" : newlines_to_blanks(link.name)) + "\n# up direction is " + "xyz"[up_axis] +
        "\n";
  if (!material_file.empty()) out += "mtllib " + material_file + "\n";
  if (plain_text) out += std::to_string(next_index) + "\n";
  out += points + faces;
  return true;
}

/// "10cm", "none"; the unit only names the size.
void setSize(const std::string& value) {
  if (value == "none") {
    settings.unit = 0;
    return output_text("not sizing at export\n");
  }
  // "10cm" is cut after two characters. A value of digits alone has no such place, and the minimum
  // then takes all of it as the number.
  const std::size_t end = std::min(value.find_first_not_of("0123456789."), value.size());
  const std::string number = value.substr(0, end), unit = value.substr(end);
  char* rest;
  const double size = std::strtod(number.c_str(), &rest);
  if (unit.empty()) return report_message("!need to specify length unit: m cm mm ft in");
  const auto* const found = std::find(std::begin(kUnits) + 1, std::end(kUnits), unit);
  if (found == std::end(kUnits)) return report_messagef("!invalid unit `%s', use one of: m cm mm ft in", unit.c_str());
  // strtod stops at the second dot of "1.2.3", so `rest` isn't at the end. A missing number, as in
  // "cm", gives 0 and is refused too.
  if (*rest || !(size > 0)) return report_messagef("!`%s' is no size, write it like 10cm", value.c_str());
  // Set only after all tests, so a refused value leaves the former size in force.
  settings.unit = int(found - std::begin(kUnits));
  settings.size = size;
  output_textf("exporting at size %f %s (%d)\n", size, unit.c_str(), settings.unit);
}

void exportModel(const CommandWords& line) {
  static constexpr OptionWord<int> kUpAxes[] = {{"-xup", 0}, {"-yup", 1}, {"-zup", 2}};
  static constexpr OptionWord<bool> kMaterials[] = {{"-mat", true}, {"-nomat", false}};
  int i = 1;
  for (; line.word(i).starts_with('-'); ++i) {
    const std::string& option = line.word(i);
    if (option == "-size") {
      if (i == line.count()) return report_message("!expecting a size value");
      setSize(line.word(++i));
    }
    if (const int* axis = find_option(kUpAxes, option, match_whole)) settings.up_axis = *axis;
    if (const bool* wanted = find_option(kMaterials, option, match_whole)) settings.materials = *wanted;
  }
  // Exactly one word has to be left after the options, the name of the file.
  if (i != line.count()) return output_text("Usage: export [options] FILENAME\n");
  exportOBJ(line.word(i));
}

bool refuse_file(const std::string& name) {
  return report_failure(text_printf("!can't open file `%s' for write", name.c_str()));
}

}  // namespace

bool exportOBJ(const std::string& name) {
  const SilentScope aloud(false);
  // An empty link goes on to build_model, which has a message of its own for it.
  if (link.component_count > 0 && nothing_to_export()) return false;
  const WithoutGlasses colours;
  tell_own_letters("cbBx");
  tell_rounded_corners(tube_kind());
  const std::string file = add_extension(".obj", name);
  std::string material_path = add_extension(".mtl", name), model, materials;
  // The model names its materials by a file beside it. Readers take a blank for the end of the name.
  const std::size_t start = material_path.rfind('/') + 1;
  // Only the name after the last slash changes, as the directory has to stay as it is: "my dir/my
  // knot" gives "my dir/my_knot.mtl".
  std::replace(material_path.begin() + std::ptrdiff_t(start), material_path.end(), ' ', '_');
  const std::string material_file = settings.materials ? material_path.substr(start) : "";
  if (!build_model(model, materials, material_file, false)) return false;
  OutputFile model_file(file);  // an old model keeps its materials when the new one is refused
  if (!model_file) return refuse_file(file);
  model_file.write(model);
  // Written before the model is committed, so that a failure here ends the export without a new
  // model that names absent materials.
  if (settings.materials && !write_whole_file(material_path, materials)) return refuse_file(material_path);
  if (!model_file.commit()) return false;
  output_textf("OBJ exported to file `%s'\n", file.c_str());
  execute_command("echo -f");
  return true;
}
bool exportOBJ(std::string& out, bool plain_text) {
  std::string materials;
  return build_model(out, materials, "", plain_text);
}

void register_obj_export_commands() {
  register_command("export", exportModel);
  register_command("slout", [](const CommandWords&) {});
}

}  // namespace vortikal
