/*
 * Keeps a list of named, coloured boxes in the scene, draws them as solids with labels, and stores
 * them in knot files. The command and the file reader both add through block_add, which also
 * switches the display on. Names needn't be unique, and a search by name takes the first in the
 * list. Around a load, hooks keep a copy of the list and the switch, so that a failed load puts
 * both back.
 */
#include "scenery/objects/blocks.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>
#include <vector>

#include <GL/gl.h>

#include "app/shell/display.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "knotio/objects/sections.h"
#include "knotio/objects/snapshots.h"
#include "render/appearance/materials.h"
#include "render/camera/camera.h"
#include "render/draw/draw_knot.h"
#include "render/draw/primitives.h"
#include "render/draw/shapes.h"
#include "render/effects/shaders.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"

namespace vortikal {

namespace {

std::vector<SceneBlock> blocks;
bool blocks_shown = false;
std::pair<std::vector<SceneBlock>, bool> before_file;  ///< both, in case that it can't be loaded
Colour new_colour{0, 1, 0};

// The drawing.

void block_draw_all() {
  if (!blocks_shown) return;
  const double half_diagonal = std::sqrt(3) / 2;  // of a cube with edges of length 1
  // Pushed before the material is set, so that the black highlight and the colours below end with
  // glPopAttrib.
  glPushAttrib(GL_ENABLE_BIT | GL_LIGHTING_BIT | GL_CURRENT_BIT);
  use_material(kBoxMaterial);
  const float black[] = {0, 0, 0, 1};  // a highlight would whiten the whole of a face
  glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, black);
  glsl_use_for(ShadedObject::Scenery);
  for (const auto& [name, position, size, colour] : blocks) {
    const Colour seen = colour_for_both_eyes(colour);
    glColor4d(seen.red, seen.green, seen.blue, seen.alpha);  // for a view without lighting
    light_with_colour(seen, 1);
    glsl_component_colour(colour);
    // GL applies the last call first: the unit cube is scaled about its own middle and then moved,
    // so the size doesn't stretch the position.
    glPushMatrix();
    glTranslated(position.x, position.y, position.z);
    glScaled(std::fabs(size.x), std::fabs(size.y), std::fabs(size.z));  // a mirrored cube would show its inside
    draw_cube_sized(half_diagonal);
    glPopMatrix();
  }
  glsl_use_for(ShadedObject::Nothing);
  glPopAttrib();
}

void block_draw_labels() {
  if (!blocks_shown) return;
  const auto [right, up, towards] = get_view_axes();
  gl_text_colour(special_colours.cold);
  // The labels sit at two opposite corners: size (2, 2, 2) at the origin gives (1, 1, 1) and (-1,
  // -1, -1). A negative edge swaps that coordinate between the two, which leaves them opposite
  // corners.
  for (const SceneBlock& block : blocks)
    for (const Vector3& corner : {block.position + block.size / 2, block.position - block.size / 2}) {
      // The offset follows the axes of the view, so the line leads up and to the right however the
      // scene is turned.
      const Vector3 end = corner + right + up;
      emit_line(corner, end);
      draw_text_font(0, " " + block.name, end);
    }
}

// The section of knot files: name, position, size, colour.

constexpr std::size_t kVectorBytes = 12;

// The name has no stored length: it is what precedes the last 36 bytes, so a payload of 40 bytes
// has a name of 4 and one of 36 an empty name. While link_is_set_aside holds, the block is passed
// over and the section still counts as read.
bool block_section_read(ByteReader& payload) {
  if (link_is_set_aside) return true;
  if (payload.left() < 3 * kVectorBytes) return report_failure("!a block in the file is too short");
  const auto read_vector = [&] {
    // Declarators are evaluated from left to right, which keeps the reads in the order of the
    // bytes.
    const double x = payload.read_float_be(), y = payload.read_float_be(), z = payload.read_float_be();
    return Vector3{x, y, z};
  };
  SceneBlock block;
  block.name = payload.take(payload.left() - 3 * kVectorBytes);
  block.position = read_vector();
  block.size = read_vector();
  const Vector3 colour = read_vector();
  block.colour = {colour.x, colour.y, colour.z};
  block_add(block);
  return true;
}

// Must keep the order that block_section_read expects. Numbers are narrowed to four-byte floats,
// so 0.1 comes back slightly changed, and alpha has no place here.
void block_section_write(ByteWriter& out, const SceneBlock& block) {
  ByteWriter payload;
  payload.text(block.name);
  for (const Vector3& v :
       {block.position, block.size, Vector3{block.colour.red, block.colour.green, block.colour.blue}})
    for (int axis = 0; axis < 3; ++axis) payload.write_float_be(float(v[axis]));
  write_section(out, "BLOK", payload.bytes());
}

void block_section_write_all(ByteWriter& out) {
  for (const SceneBlock& block : blocks) block_section_write(out, block);
}

// The command.

/// Null after a message. Of several blocks of this name it is the oldest.
SceneBlock* find_block(const std::string& name) {
  // The result points into the vector, so it holds only until a block is added or erased.
  const auto found = std::ranges::find(blocks, name, &SceneBlock::name);
  if (found != blocks.end()) return &*found;
  report_messagef("!can't find block with name `%s'", name.c_str());
  return nullptr;
}

void usage(const char* forms) {
  output_textf("Usage:\n%s", forms);
}

/// Keywords stand at 3 and 7, the numbers behind them.
void block_create(const CommandWords& line) {
  const int n = line.count();
  // Words are counted from the option: "create NAME at X Y Z" has 6, and with a size there are 10.
  // A line of 7 to 9 words may have a place, but fits none of the forms below and gets the usage.
  const bool place = n >= 6 && match_abbrev(line.word(3), "at") && line.numeric(4, 6);
  const bool size = n == 10 && match_abbrev(line.word(7), "size") && line.numeric(8, 10);
  if (!(n == 2 || (n == 6 && place) || (place && size)))
    return usage("block create NAME\nblock create NAME at X Y Z\nblock create NAME at X Y Z size XS YS ZS\n");
  block_add({line.word(2), place ? line.vector(4) : kOrigin, size ? line.vector(8) : Vector3{1, 1, 1}, new_colour});
}

void block_move(const CommandWords& line) {
  const bool to = match_abbrev(line.word(3), "to");
  if (line.count() != 6 || !line.numeric(4, 6) || !(to || match_abbrev(line.word(3), "by")))
    return usage("block move NAME to X Y Z\nblock move NAME by DELTA_X DELTA_Y DELTA_Z\n");
  SceneBlock* const block = find_block(line.word(2));
  if (!block) return;
  Vector3& p = block->position;
  p = to ? line.vector(4) : p + line.vector(4);
  output_textf("block `%s' moved to (%.2f, %.2f, %.2f)\n", block->name.c_str(), p.x, p.y, p.z);
}

void block_resize(const CommandWords& line) {
  const bool to = line.count() == 6 && match_abbrev(line.word(3), "to") && line.numeric(4, 6);
  const bool by = line.count() == 4 && match_abbrev(line.word(3), "by") && line.numeric(4);
  if (!to && !by) return usage("block size NAME to XSIZE YSIZE ZSIZE\nblock size NAME by SCALECHANGE\n");
  SceneBlock* const block = find_block(line.word(2));
  if (!block) return;
  Vector3& s = block->size;
  // One factor serves all three edges: 1 x 2 x 3 by 2 gives 2 x 4 x 6. The position is the middle,
  // so the block grows to all sides.
  s = to ? line.vector(4) : line.real(4) * s;
  output_textf("block `%s' sized to %.2f x %.2f x %.2f\n", block->name.c_str(), s.x, s.y, s.z);
}

void block_delete(const CommandWords& line) {
  if (line.count() != 2) return usage("block delete NAME\n");
  SceneBlock* const block = find_block(line.word(2));
  if (!block) return;
  blocks.erase(blocks.begin() + (block - blocks.data()));
  // The name comes from the command, as the pointer now leads to the following block or past the
  // end.
  output_textf("block `%s' deleted\n", line.word(2).c_str());
}

void block_rename(const CommandWords& line) {
  if (line.count() != 4) return usage("block rename NAME to NEWNAME\n");
  SceneBlock* const block = find_block(line.word(2));
  if (!block) return;
  block->name = line.word(4);
  output_textf("block `%s' renamed to `%s'\n", line.word(2).c_str(), line.word(4).c_str());
}

void choose_colour(const CommandWords& line) {
  if (line.count() > 2) return output_text("usage:\nblock colour|color COLOURNAME\n");
  if (line.count() == 2) {
    const auto spec = parse_colour_spec(line.word(2));
    if (!spec) return report_messagef("!unknown colour `%s'", line.word(2).c_str());
    // Affects blocks created from now on; those in the list keep theirs.
    new_colour = spec->colour;
    return;
  }
  output_textf("current colour is (%.2f, %.2f, %.2f)\n", new_colour.red, new_colour.green, new_colour.blue);
}

void switch_off(const CommandWords& line) {
  if (line.count() > 1) return report_messagef("!unknown option `%s'", line.word(1).c_str());
  blocks_shown = false;
}

void print_frame_forms(const CommandWords& line) {
  if (line.count() <= 5)
    output_text("block frame NAME at X Y Z size W [H]\nblock frame NAME at X Y Z size W [H] border R [Z]\n");
}

void block_list() {
  for (const auto& [name, p, s, c] : blocks)
    output_textf("%s at (%.2f, %.2f, %.2f) size %.2f x %.2f x %.2f colour (%.2f, %.2f, %.2f)\n", name.c_str(), p.x, p.y,
                 p.z, s.x, s.y, s.z, c.red, c.green, c.blue);
}

const OptionWord<> kOptions[] = {{"init", [](const CommandWords&) { block_clear(); }},
                                 {"create", block_create},
                                 {"move", block_move},
                                 {"size", block_resize},
                                 {"delete", block_delete},
                                 {"rename", block_rename},
                                 {"colour", choose_colour},
                                 {"color", choose_colour},
                                 {"on", [](const CommandWords&) { blocks_shown = true; }},
                                 {"off", switch_off},
                                 {"frame", print_frame_forms}};

void block_command(const CommandWords& line) {
  if (!windows_exist_for("block")) return;
  if (line.count() == 0) return block_list();
  if (!run_option(kOptions, line)) return report_messagef("!unknown option `%s'", line.word(1).c_str());
}

}  // namespace

// Says what is added and shows all blocks, also when they were switched off. A name that exists
// already is accepted; the older block must be renamed or deleted before commands can reach the
// new one.
void block_add(const SceneBlock& block) {
  const auto& [name, p, s, c] = block;
  output_textf("added `%s' at (%.2f, %.2f, %.2f) of size %.2f x %.2f x %.2f\nwith colour (%.2f, %.2f, %.2f)\n",
               name.c_str(), p.x, p.y, p.z, s.x, s.y, s.z, c.red, c.green, c.blue);
  blocks.push_back(block);
  blocks_shown = true;
}

void block_clear() {
  blocks.clear();
  blocks_shown = false;
}

void register_block_commands() {
  register_command("block", block_command);
  register_knot_section({"BLOK", block_section_read, block_section_write_all});
  on_draw(DrawStep::SolidObjects, block_draw_all);
  register_special_item(kSpecialLabels, ItemLight::Flat, block_draw_labels);
  add_reset_hook(ResetStep::Collections, block_clear);
  off_in_shows(blocks_shown);
  // The copy is taken before the list is cleared, else a failure would have nothing to restore. A
  // file that joins the scene leaves the present blocks, and its own are appended.
  before_load_hooks.add(0, [] {
    before_file = {blocks, blocks_shown};
    if (!load_state.joins) block_clear();
  });
  // Also takes away blocks that were read before the failure.
  failed_load_hooks.add(0, [] { std::tie(blocks, blocks_shown) = before_file; });
}

}  // namespace vortikal
