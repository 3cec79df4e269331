#include "render/appearance/materials.h"

#include <array>

#include <GL/gl.h>

#include "app/shell/windows.h"
#include "command/command.h"
#include "command/reset.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "render/appearance/colour.h"

namespace vortikal {

namespace {

using Rgb = std::array<float, 3>;
struct Material {
  Rgb specular, diffuse, ambient;
  float shininess;
  Rgb emission{};
  float alpha = 1;
};

constexpr std::array<Material, 14> kStartMaterials{{
    {{0.5, 0.5, 0.5}, {0.2, 0.5, 1}, {0, 0.2, 0.2}, 30},
    {{1, 1, 1}, {0.9, 0.5, 0}, {0.3, 0.3, 0}, 30, {0.4, 0.2, 0}},
    {{0.3, 0.4, 0.2}, {0.9, 0.7, 0.5}, {0.3, 0.1, 0}, 20},
    {{1, 1, 1}, {0.9, 0.7, 0.5}, {0.3, 0.1, 0}, 102.2},
    {{1, 1, 1}, {0.9, 0, 0}, {0.3, 0.3, 0}, 30, {0.4, 0, 0}},
    {{0, 0, 0}, {0.3, 0.1, 0}, {0.06, 0.04, 0}, 30, {}, 0.5},
    {{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, 30},
    {{0.5, 0.5, 0.5}, {0.2, 0.5, 1}, {0, 0.2, 0.2}, 30},
    {{0.5, 0.27, 0}, {0.5, 0.5, 0.5}, {0.3, 0.3, 0.3}, 20, {0.15, 0.08, 0}},
    {{0.5, 0.5, 0.5}, {0.2, 0.5, 1}, {0, 0.2, 0.2}, 30},
    {{1, 1, 1}, {1, 0.5, 0}, {0.2, 0.2, 0.2}, 20},
    {{1, 1, 1}, {0.6, 1, 0.2}, {0.2, 0.2, 0.2}, 22},
    {{0.3, 0.4, 0.2}, {0.9, 0.7, 0.5}, {0.3, 0.1, 0}, 20},
    {{0.3, 0.4, 0.2}, {0.9, 0.7, 0.5}, {0.3, 0.1, 0}, 20},
}};
std::array<Material, 14> materials = kStartMaterials;

bool right_eye = false;

struct MaterialLetter {
  char letter;
  int index;
};
const MaterialLetter kLetters[] = {{'s', 0}, {'L', 0}, {'b', 1}, {'a', 2}, {'m', 3},  {'h', 4}, {'4', 5},
                                   {'c', 7}, {'k', 7}, {'C', 8}, {'R', 9}, {'S', 11}, {'q', 12}};

/// By the first letter of the name; -1 after a message.
int lookup_material(std::string_view name) {
  for (const MaterialLetter& entry : kLetters)
    if (name.starts_with(entry.letter)) return entry.index;
  report_messagef("unknown material `%s', choose from s b c a S C 4 q", std::string(name).c_str());
  return -1;
}

void give_colour(GLenum which, const Rgb& colour, float alpha) {
  const float channels[] = {colour[0], colour[1], colour[2], alpha};
  glMaterialfv(GL_FRONT_AND_BACK, which, channels);
}

Rgb limited(double red, double green, double blue) {
  return {float(clamp01(red)), float(clamp01(green)), float(clamp01(blue))};
}

void material_changed(int index) {
  use_material(index);
  par.dirty = 1;
}

}  // namespace

void use_right_eye_material(bool on) {
  right_eye = on;
}

void use_material(int index) {
  if (!program.graphics) return;
  const Material& m = materials[index == 0 && right_eye && par.scmode == 1 ? 9 : index];
  give_colour(GL_AMBIENT, m.ambient, m.alpha);
  give_colour(GL_DIFFUSE, m.diffuse, m.alpha);
  give_colour(GL_SPECULAR, m.specular, m.alpha);
  give_colour(GL_EMISSION, m.emission, m.alpha);
  glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, m.shininess);
}

void set_material_colour(std::string_view name, double red, double green, double blue) {
  if (!program.graphics) return;
  const int index = lookup_material(name);
  if (index < 0) return;
  materials[index].diffuse = limited(red, green, blue);
  for (int i = 0; i < 3; ++i) materials[index].ambient[i] = 0.2f * materials[index].diffuse[i];
  material_changed(index);
}

void set_material_colour(std::string_view name, char component, double red, double green, double blue) {
  if (!program.graphics) return;
  Rgb Material::*const part = component == 'd'   ? &Material::diffuse
                              : component == 'a' ? &Material::ambient
                              : component == 's' ? &Material::specular
                              : component == 'e' ? &Material::emission
                                                 : nullptr;
  if (!part) return report_messagef("unknown material component `%c', choose from: d e s a\n", component);
  const int index = lookup_material(name);
  if (index < 0) return;
  materials[index].*part = limited(red, green, blue);
  material_changed(index);
}

void set_material_hsv(std::string_view name, double hue, double saturation, double value) {
  const Colour c = hsv_to_rgb_hook(hue, saturation, value);
  set_material_colour(name, c.red, c.green, c.blue);
}

void reset_materials() {
  materials[lookup_material("arrow")] = kStartMaterials[lookup_material("arrow")];
  set_material_colour("cyl", 's', 0.5, 0.5, 0.5);
  set_material_colour("cyl", 'd', 0.2, 0.5, 1);
  set_material_colour("smoo", 's', 0.5, 0.5, 0.5);
  set_material_colour("smoo", 'd', 0.2, 0.5, 1);
  set_material_colour("bead", 'd', 0.9, 0.5, 0);
  set_material_colour("bead", 'e', 0.4, 0.2, 0);
  set_material_colour("bead", 'a', 0.3, 0.3, 0);
}

namespace {

void set_material_alpha(std::string_view name, double alpha) {
  if (!program.graphics) return;
  const CurrentWindow current(windows[kViewWindow].id);
  glEnable(GL_BLEND);
  glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  const int index = lookup_material(name);
  if (index < 0) return;
  if (!(alpha >= 0 && alpha <= 1)) return report_messagef("!bad value (%f) for alpha", alpha);
  materials[index].alpha = float(alpha);
  par.dirty = 1;
}

void material_command(const CommandWords& line) {
  if (line.count() != 2 && line.count() != 3)
    return output_text(
        "Usage: material WHICH COLOUR [MATCOMP]\n"
        "       where WHICH is one of: s b c a S C 4 q\n"
        "       and the optional MATCOMP is one of: d s a e\n"
        "Examples:\n"
        "       material b green\n"
        "       material c rgb:1.0/0.4/0.7\n");
  const auto spec = parse_colour_spec(line.word(2));
  if (!spec) return;
  const Colour& c = spec->colour;
  if (line.count() == 2)
    set_material_colour(line.word(1), c.red, c.green, c.blue);
  else
    set_material_colour(line.word(1), line.word(3)[0], c.red, c.green, c.blue);
}

void matrgb_command(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.count() < 2 || line.count() > 5) return report_message("Incorrect number of arguments.");
  if (line.count() < 5)
    set_material_colour(line.word(1), line.real(2), line.real(3), line.real(4));
  else
    set_material_colour(line.word(1), line.word(5)[0], line.real(2), line.real(3), line.real(4));
}

void mathsv_command(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.count() < 2 || line.count() > 5) return report_message("incorrect number of arguments");
  const double saturation = line.count() > 2 ? line.real(3) : 1, value = line.count() > 3 ? line.real(4) : 1;
  if (line.count() < 5) return set_material_hsv(line.word(1), line.real(2), saturation, value);
  const Colour c = hsv_to_rgb_hook(line.real(2), saturation, value);
  set_material_colour(line.word(1), line.word(5)[0], c.red, c.green, c.blue);
}

void smat_command(const CommandWords& line) {
  const int index = lookup_material(line.count() ? line.word(1) : "s");
  if (index < 0) return;
  const Material& m = materials[index];
  auto print = [](const char* label, const Rgb& c) { output_textf("%s%.2f %.2f %.2f\n", label, c[0], c[1], c[2]); };
  print("SPECULAR  ", m.specular);
  print("DIFFUSE   ", m.diffuse);
  print("AMBIENT   ", m.ambient);
  output_textf("SHININESS %.2f\n", m.shininess);
  print("EMISSION  ", m.emission);
  output_textf("ALPHA     %.2f\n", m.alpha);
}

void start_colours() {
  materials = kStartMaterials;
  par.dirty = 1;
}

}  // namespace

void register_materials() {
  register_command(
      "lmcolour,lmcolor", [](const CommandWords&) { report_message("!Not implemented yet."); }, kHarmless);
  register_command(
      "alpha", [](const CommandWords& line) { set_material_alpha(line.word(1), line.real(2)); }, kHarmless);
  register_command("matrgb", matrgb_command, kHarmless);
  register_command("mathsv", mathsv_command, kHarmless);
  register_command("material", material_command, kHarmless);
  register_command("smat", smat_command, kHarmless);
  on_reset(ResetStep::Materials, start_colours);
}

}  // namespace vortikal
