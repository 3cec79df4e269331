/*
 * Holds the table of surface materials and sends one of them to GL before something is drawn. The
 * commands look up a material by its letter and write to `material_table`; a new colour reaches GL
 * when `use_material` next runs. `use` hands over all the properties of a `Material`, so nothing
 * of the one before it remains. `right_eye` is a second piece of shared state, which makes
 * `use_material` take another row for the tubes. `SavedMaterials` copies the table and can write
 * it back, and the reset hook restores `kStartMaterials`.
 */
#include "render/appearance/materials.h"

#include <array>

#include <GL/gl.h>

#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "render/appearance/component_colours.h"

namespace vortikal {

namespace {

using Rgb = std::array<float, 3>;
// Alpha belongs to the whole material: `use` sends it with all four colours, though GL's lighting
// takes the alpha of the result from the diffuse one.
struct Material {
  Rgb specular, diffuse, ambient;
  float shininess;
  Rgb emission{};
  float alpha = 1;
};

// The rows stand in the order of `MaterialIndex`. A new index needs its row at the same place,
// since a list that is too short still compiles and the later surfaces would get their neighbour's
// look. The sixth row, `kFourDMaterial`, starts half transparent.
constexpr std::array<Material, kMaterialCount> kStartMaterials{{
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
std::array<Material, kMaterialCount> material_table = kStartMaterials;

bool right_eye = false;

// Capitals count: `s` is the tube and `S` the sphere. No letter leads to `kBlackMaterial`,
// `kDnaMaterial` or `kSpareMaterial`, so the commands can't change these.
const OptionWord<MaterialIndex> kLetters[] = {
    {"s", kTubeMaterial},     {"L", kTubeMaterial},   {"b", kBeadMaterial},     {"a", kArrowMaterial},
    {"m", kBoxMaterial},      {"h", kAnchorMaterial}, {"4", kFourDMaterial},    {"c", kCylinderMaterial},
    {"k", kCylinderMaterial}, {"C", kMarkerMaterial}, {"R", kRightEyeMaterial}, {"S", kSphereMaterial},
    {"q", kBrushMaterial}};
const OptionWord<MaterialPart> kPartLetters[] = {{"d", MaterialPart::Diffuse},
                                                 {"a", MaterialPart::Ambient},
                                                 {"s", MaterialPart::Specular},
                                                 {"e", MaterialPart::Emission}};

/// By the first letter of the name; null after a message.
const MaterialIndex* lookup_material(const std::string& name) {
  // The rest of the name is ignored, so `sphere` means the tube and `Sphere` the sphere.
  const MaterialIndex* index = find_option(kLetters, name.substr(0, 1), match_whole);
  if (!index) report_messagef("unknown material `%s', choose from s b c a S C 4 q", name.c_str());
  return index;
}

void give_colour(GLenum which, const Rgb& colour, float alpha) {
  const float channels[] = {colour[0], colour[1], colour[2], alpha};
  glMaterialfv(GL_FRONT_AND_BACK, which, channels);
}

// A channel of 1.4 becomes 1. The alpha of the colour is dropped; a material has its own.
Rgb limited(const Colour& c) {
  return {float(clamp01(c.red)), float(clamp01(c.green)), float(clamp01(c.blue))};
}

// The ambient colour follows: diffuse 0.2 0.5 1 gives ambient 0.04 0.1 0.2. The start materials
// have ambient values of their own, so setting even the same diffuse colour again can change the
// look of a surface.
void set_diffuse(Material& m, const Colour& colour) {
  m.diffuse = limited(colour);
  for (int i = 0; i < 3; ++i) m.ambient[i] = float(kAmbientPart) * m.diffuse[i];
}

void use(const Material& m) {
  if (!program.graphics) return;
  give_colour(GL_AMBIENT, m.ambient, m.alpha);
  give_colour(GL_DIFFUSE, m.diffuse, m.alpha);
  give_colour(GL_SPECULAR, m.specular, m.alpha);
  give_colour(GL_EMISSION, m.emission, m.alpha);
  glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, m.shininess);
}

}  // namespace

void use_right_eye_material(bool on) {
  right_eye = on;
}

void use_material(MaterialIndex index) {
  const bool other_eye = index == kTubeMaterial && right_eye && par.scmode == kMaterialColour;
  use(material_table[other_eye ? kRightEyeMaterial : index]);
}
// Highlights, emission and alpha stay those of the material. `right_eye` isn't asked here.
void use_material(MaterialIndex index, const Colour& colour) {
  Material coloured = material_table[index];
  set_diffuse(coloured, colour);
  use(coloured);
}

// Specular, emission and shininess remain from the material used last, so that one has to be set
// first. The channels aren't limited, and the alpha is that of the colour. With the ambient part
// 0.2 the colour 1 0.5 0 gets the ambient 0.2 0.1 0.
void light_with_colour(const Colour& c, double ambient_part) {
  if (!program.graphics) return;
  const auto part = [&](double p) { return Rgb{float(p * c.red), float(p * c.green), float(p * c.blue)}; };
  give_colour(GL_DIFFUSE, part(1), float(c.alpha));
  give_colour(GL_AMBIENT, part(ambient_part), float(c.alpha));
}

Colour material_colour(MaterialIndex index) {
  const Rgb& colour = material_table[index].diffuse;
  return {colour[0], colour[1], colour[2]};
}
// Changes the table and not GL. A display list that was recorded earlier keeps the colours it was
// recorded with.
void set_material_diffuse(MaterialIndex index, const Colour& colour) {
  if (!program.graphics) return;
  set_diffuse(material_table[index], colour);
}
void set_material_colour(MaterialIndex index, MaterialPart part, const Colour& colour) {
  if (!program.graphics) return;
  // Must stand in the order of `MaterialPart`, whose value is the index.
  constexpr Rgb Material::*kParts[] = {&Material::diffuse, &Material::ambient, &Material::specular,
                                       &Material::emission};
  material_table[index].*kParts[int(part)] = limited(colour);
}

// The initialiser makes the copy: building one of these records the table as it is at that moment.
struct MaterialTable {
  std::array<Material, kMaterialCount> materials = material_table;
};
// Copies of a `SavedMaterials` share one snapshot. It is const, so `put_back` can run repeatedly
// with the same result. `right_eye` isn't part of it.
SavedMaterials::SavedMaterials() : table_(std::make_shared<const MaterialTable>()) {}
void SavedMaterials::put_back() const {
  material_table = table_->materials;
}

namespace {

/// The first argument names the material. The word at `part_at`, if the line is that long, names one of its colours.
void set_material_rgb(const CommandWords& line, int part_at, const Colour& colour) {
  if (!program.graphics) return;
  const std::string& word = line.word(part_at);
  const MaterialPart* part = find_option(kPartLetters, word.substr(0, 1), match_whole);
  // A part that was left out is fine, an unknown one is not; the length of the line tells them
  // apart.
  if (!part && line.count() >= part_at)
    return report_messagef("unknown material component `%c', choose from: d e s a\n", word[0]);
  // `matrgb b 1 0 0` sets the diffuse colour and the ambient one with it, while `matrgb b 1 0 0 d`
  // sets the diffuse one alone.
  if (const MaterialIndex* index = lookup_material(line.word(1)))
    part ? set_material_colour(*index, *part, colour) : set_material_diffuse(*index, colour);
}

void set_material_alpha(const std::string& name, double alpha) {
  if (!program.graphics) return;
  const CurrentWindow current(windows[kViewWindow].id);
  // Blending is switched on here and not off again, even for an alpha of 1.
  glEnable(GL_BLEND);
  glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  const MaterialIndex* index = lookup_material(name);
  if (!index) return;
  // Written as a negation, so that NaN is refused too.
  if (!(alpha >= 0 && alpha <= 1)) return report_messagef("!bad value (%f) for alpha", alpha);
  material_table[*index].alpha = float(alpha);
  if (name[0] == 's') material_table[kRightEyeMaterial].alpha = float(alpha);  // L and R choose one eye
}

void set_material_from_spec(const CommandWords& line) {
  if (line.count() != 2 && line.count() != 3)
    return output_text(
        "Usage: material WHICH COLOUR [MATCOMP]\n"
        "       where WHICH is one of: s b c a S C 4 q\n"
        "       and the optional MATCOMP is one of: d s a e\n"
        "Examples:\n"
        "       material b green\n"
        "       material c rgb:1.0/0.4/0.7\n");
  // If the colour can't be parsed, no material changes.
  if (const auto spec = parse_colour_spec(line.word(2))) set_material_rgb(line, 3, spec->colour);
}

void matrgb_command(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.count() < 2 || line.count() > 5) return report_message("Incorrect number of arguments.");
  set_material_rgb(line, 5, {line.real(2), line.real(3), line.real(4)});
}

void mathsv_command(const CommandWords& line) {
  if (!program.graphics) return;
  if (line.count() < 2 || line.count() > 5) return report_message("incorrect number of arguments");
  // `mathsv b 120` means full saturation and value. The part is the fifth word, so it can be given
  // only after all three numbers.
  const double saturation = line.count() > 2 ? line.real(3) : 1, value = line.count() > 3 ? line.real(4) : 1;
  set_material_rgb(line, 5, hsv_to_rgb_hook(line.real(2), saturation, value));
}

// Reads just the table, so it also works without windows. With no argument it shows the tube.
void show_material(const CommandWords& line) {
  const MaterialIndex* index = lookup_material(line.count() ? line.word(1) : "s");
  if (!index) return;
  const Material& m = material_table[*index];
  auto print = [](const char* label, const Rgb& c) { output_textf("%s%.2f %.2f %.2f\n", label, c[0], c[1], c[2]); };
  print("SPECULAR  ", m.specular);
  print("DIFFUSE   ", m.diffuse);
  print("AMBIENT   ", m.ambient);
  output_textf("SHININESS %.2f\n", m.shininess);
  print("EMISSION  ", m.emission);
  output_textf("ALPHA     %.2f\n", m.alpha);
}

// Changed alphas go back as well; the blending in GL and `right_eye` stay as they are.
void init_materials() {
  material_table = kStartMaterials;
}

}  // namespace

void register_materials() {
  register_command("lmcolour,lmcolor", [](const CommandWords&) { report_message("!Not implemented yet."); });
  register_command("alpha", [](const CommandWords& line) {
    if (line.count() < 2) return report_message("!usage: alpha WHICH VALUE");
    set_material_alpha(line.word(1), line.real(2));
  });
  register_command("matrgb", matrgb_command);
  register_command("mathsv", mathsv_command);
  register_command("material", set_material_from_spec);
  register_command("smat", show_material);
  add_reset_hook(ResetStep::Materials, init_materials);
}

}  // namespace vortikal
