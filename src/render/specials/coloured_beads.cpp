/*
 * Draws the knot with a colour and a radius for every single bead and cylinder, kept in one vector
 * that is indexed by bead number. The options of `cbc` change that vector over a range of beads,
 * draw_cbc reads it while the mode is on, and the section CBC1 takes it to and from knot files as
 * bytes. The vector must reach the bead count before anything indexes it by bead, so the command,
 * the drawing and the writer each call cbc_ensure_records first. Radii are held as lengths, and
 * max_radius matters only where they pass through a byte.
 */
#include "render/specials/coloured_beads.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <vector>

#include <GL/gl.h>

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/belongings.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "knotio/objects/sections.h"
#include "render/appearance/colour.h"
#include "render/appearance/materials.h"
#include "render/draw/beads.h"
#include "render/draw/draw_knot.h"
#include "render/draw/kept_geometry.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

/// How a bead looks, and the cylinder from it to the next one.
struct CbcRecord {
  Colour bead{1, 1, 1}, cylinder{1, 1, 1};
  double bead_radius = 0.18, cylinder_radius = 0.1;
  std::uint8_t spare = 0;  ///< carried through files
};
std::vector<CbcRecord> records;
// Four bytes for the colour of the bead, four for that of the cylinder, one for each of the two
// radii and one spare. The reader and the writer must keep to this size and order.
constexpr std::size_t kBytesPerRecord = 11;

bool mode_on = false, tell_what_is_read = false;
float max_radius = 0.5;  ///< in files a radius is a byte, and 255 is this one

// Only grows, so a shorter link leaves the tail of the records as it was. New entries are white
// with the radii 0.18 and 0.1.
void cbc_ensure_records(int beads) {
  if (int(records.size()) < beads) records.resize(beads);
}

// With max_radius at 0.5, a radius of 0.18 gives 91.8 and is stored as 92, which reads back as
// about 0.1804. A radius above max_radius becomes 255 and a negative one 0, so the cast cannot
// wrap around.
std::uint8_t radius_byte(double radius) {
  return std::uint8_t(std::clamp(round_to_int(radius * 255 / max_radius), 0, 255));
}
double radius_of_byte(std::uint8_t byte) {
  return max_radius * float(byte) / 255;
}

// The drawing.

/// The glow of the material would tint every colour.
void use_material_without_glow(MaterialIndex index) {
  use_material(index);
  constexpr float kBlack[] = {0, 0, 0, 1};
  if (program.graphics) glMaterialfv(GL_FRONT_AND_BACK, GL_EMISSION, kBlack);
}

// False means that nothing was drawn here, because the mode is off. Without graphics the cylinders
// are still walked through, but the beads are left out and the result is true all the same.
bool draw_cbc() {
  if (!mode_on) return false;
  cbc_ensure_records(link.bead_count);
  ensure_draw_tables();
  if (program.graphics) {
    // Saves the blending, its function and the face culling that is switched on further down; the
    // glPopAttrib at the end brings them back.
    glPushAttrib(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
  }
  use_material_without_glow(kCylinderMaterial);
  for_each_cylinder([](int b, int component) {
    const ComponentRecord& c = link.component[component];
    if (c.hidden()) return;
    // Taken anew for each component, which relies on the walk coming to its first bead before its
    // other ones.
    if (b == c.first) par.par_Npoly = 0, tube_quad.rings = c.beads();
    tube_quad.component = component, tube_quad.bead = b;
    light_with_colour(records[b].cylinder);
    draw_cylinder(link.position[b], link.position[link.next[b]], records[b].cylinder_radius);
  });
  // Nothing was pushed without graphics, so leaving before glPopAttrib keeps the attribute stack
  // balanced.
  if (!program.graphics) return true;
  use_material_without_glow(kBeadMaterial);
  if (outer_sides_do()) glEnable(GL_CULL_FACE);
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (c.hidden()) continue;
    for (int b = c.first; b <= c.last; ++b) {
      light_with_colour(records[b].bead);
      draw_bead(link.position[b], records[b].bead_radius);
    }
  }
  glPopAttrib();
  return true;
}

// The section of knot files.

Colour read_colour(ByteReader& in) {
  Colour c;
  // The order red, green, blue, alpha is that of write_colour. A byte of 51 gives 0.2, and 0.2 is
  // written as 51 again.
  for (double* channel : {&c.red, &c.green, &c.blue, &c.alpha}) *channel = in.read_byte() / 255.0;
  return c;
}
void write_colour(ByteWriter& out, const Colour& c) {
  for (const double channel : {c.red, c.green, c.blue, c.alpha})
    out.write_byte(std::uint8_t(round_to_int(clamp01(channel) * 255)));
}

void print_record(int bead) {
  const auto print = [bead](char what, const Colour& c) {
    std::printf("%c%d: %f %f %f %f\n", what, bead, c.red, c.green, c.blue, c.alpha);
  };
  print('b', records[bead].bead), print('c', records[bead].cylinder);
}

/// The records come first, the radius that their bytes are measured by last.
bool read_cbc_section(ByteReader& payload) {
  // Four bytes are the radius alone. A shorter payload counts as read and changes nothing.
  if (payload.left() < 4) return true;
  // A payload of 37 bytes, for example, leaves 33 for records, which makes 3 of them.
  const int count = int((payload.left() - 4) / kBytesPerRecord);
  // The bytes of the records are set aside unread, because radius_of_byte needs the max_radius
  // that follows them.
  const std::string_view bytes = payload.take(count * kBytesPerRecord);
  const float radius = payload.read_float_be();
  // Zero, negative, huge and NaN values fail this test, and the former max_radius stays in force.
  if (radius > 0 && radius < 1e6f) max_radius = radius;
  // The count comes from the payload and not from the link, so the vector is grown to it before
  // the loop writes.
  cbc_ensure_records(count);
  ByteReader in(bytes);
  if (tell_what_is_read) std::printf("setValues!!! maxRadius is %f\n", double(max_radius));
  for (int b = 0; b < count; ++b) {
    CbcRecord& record = records[b];
    record.bead = read_colour(in);
    record.cylinder = read_colour(in);
    record.bead_radius = radius_of_byte(in.read_byte());
    record.cylinder_radius = radius_of_byte(in.read_byte());
    record.spare = in.read_byte();
    if (tell_what_is_read) print_record(b);
  }
  // Sets the flag of the load and returns true in one step.
  return load_state.bead_colours = true;
}

// Nothing is written while the mode is off, so colours that were set but are not shown do not
// reach the file.
void write_cbc_section(ByteWriter& out) {
  if (!mode_on || link.bead_count < 3) return;
  cbc_ensure_records(link.bead_count);
  ByteWriter payload;
  for (int b = 0; b < link.bead_count; ++b) {
    const CbcRecord& record = records[b];
    write_colour(payload, record.bead);
    write_colour(payload, record.cylinder);
    payload.write_byte(radius_byte(record.bead_radius));
    payload.write_byte(radius_byte(record.cylinder_radius));
    payload.write_byte(record.spare);
  }
  // Must come after the records, since the reader takes the last four bytes for it.
  payload.write_float_be(max_radius);
  write_section(out, "CBC1", payload.bytes());
}

// The command.

struct BeadRange {
  int first, last;
};
/// No words: all beads; BEAD; FIRST LAST; comp COMPONENT. Nothing after a message.
std::optional<BeadRange> cbc_parse_bead_range(const CommandWords& line) {
  const auto refuse = [](const std::string& message) {
    report_message(message);
    return std::nullopt;
  };
  // Word 1 is the option and word 2 its value, so a range starts at word 3. In a link without
  // beads the range is 0 to -1, and the loop in set_records does not run.
  if (line.count() == 2) return BeadRange{0, link.bead_count - 1};
  if (line.count() > 4) return refuse("!usage: cbc OPTION VALUE [BEAD], [FIRST LAST] or [comp COMPONENT]");
  const bool component = line.count() == 4 && line.word(3) == "comp";
  // After `comp` only word 4 has to be a number.
  for (int n = component ? 4 : 3; n <= line.count(); ++n)
    if (line.kind(n) != kInteger) return refuse("!expecting an integer, got `" + line.word(n) + "'");
  const int i = component ? 0 : line.integer(3), j = line.integer(4);
  if (component) {
    if (valid_component(j)) return BeadRange{link.component[j].first, link.component[j].last};
    return refuse(text_printf("!no component numbered `%d", j));
  }
  if (line.count() == 3) {
    if (valid_bead(i)) return BeadRange{i, i};
    return refuse(text_printf("!bad value of %d for bead index", i));
  }
  // The first bead needs no upper test: if it is greater than the last, as in `5 2`, the range is
  // empty and no record is touched.
  if (i >= 0 && j >= 0 && j < link.bead_count) return BeadRange{i, j};
  return refuse(text_printf("!at least one bad value of %d or %d for bead index", i, j));
}

template <class Value>
void set_records(const CommandWords& line, Value CbcRecord::*member, const Value& value) {
  // Indexes the records without a test of its own. It counts on the parser for valid beads and on
  // cbc_command for a vector that is long enough.
  const auto range = cbc_parse_bead_range(line);
  if (!range) return;
  for (int b = range->first; b <= range->last; ++b) records[b].*member = value;
}
template <double CbcRecord::*member>
void cbc_set_radius(const CommandWords& line) {
  if (line.count() < 2) return;
  // Goes through a byte and back, so the radius on the screen is the one that a file gives back.
  // With max_radius at 0.5, a value of 2 becomes 0.5.
  set_records(line, member, radius_of_byte(radius_byte(line.real(2))));
}
template <Colour CbcRecord::*member>
void cbc_set_colour(const CommandWords& line) {
  if (line.count() < 2) return;
  if (line.kind(2) != kWord) return report_messagef("`%s' is not a colour name", line.word(2).c_str());
  const auto spec = parse_colour_spec(line.word(2));
  if (!spec) return;
  Colour colour = spec->colour;
  colour.alpha = spec->alpha / 255.0;  // a hexadecimal colour has its alpha only there
  set_records(line, member, colour);
}

void cbc_print_colour(const CommandWords& line) {
  const auto spec = parse_colour_spec(line.word(2));
  if (!spec) return;
  const Colour& c = spec->colour;
  output_textf("%d %d %d %d   %f %f %f %f\n", spec->red, spec->green, spec->blue, spec->alpha, c.red, c.green, c.blue,
               c.alpha);
}

// Each field has its own instance of the two setter templates, so one parser of ranges serves all
// four.
const OptionWord<> kOptions[] = {
    {"brad", cbc_set_radius<&CbcRecord::bead_radius>},
    {"crad", cbc_set_radius<&CbcRecord::cylinder_radius>},
    {"bcol", cbc_set_colour<&CbcRecord::bead>},
    {"ccol", cbc_set_colour<&CbcRecord::cylinder>},
    {"init", [](const CommandWords&) {}},  // only draws anew, as every command does
    {"on", [](const CommandWords&) { mode_on = true; }},
    {"off", [](const CommandWords&) { mode_on = false; }},
    {"toggle", [](const CommandWords&) { mode_on = !mode_on; }},
    {"colour", cbc_print_colour},
    {"debug",
     [](const CommandWords&) {
       tell_what_is_read = !tell_what_is_read;
       output_textf("debug is %s\n", tell_what_is_read ? "on" : "off");
     }},
};

// The records are grown before any option runs, because the setters index them by bead.
void cbc_command(const CommandWords& line) {
  if (!program.graphics) return;
  cbc_ensure_records(link.bead_count);
  if (!run_option(kOptions, line, match_whole)) output_textf("cbc: unknown option `%s'\n", line.word(1).c_str());
}

}  // namespace

bool beads_are_coloured() {
  return mode_on;
}

void register_coloured_beads() {
  register_command("cbc,CBC", cbc_command);
  // A reset only hides the colours; the records stay and show again after `cbc on`.
  add_reset_hook(ResetStep::DrawSwitches, [] { mode_on = false; });
  register_knot_section({"CBC1", read_cbc_section, write_cbc_section});
  draw_coloured_beads = draw_cbc;
  Belonging values = bead_values<records>();
  values.forget = nullptr;  // the next link has them too
  register_belonging(values);
}

}  // namespace vortikal
