/*
 * Writes the smooth tubes of the link as STL triangles, in text or binary form, and draws the box
 * that the model will fill. The export first settles scale and margin, then takes the low corner
 * of model_space as origin, counts the quads for the head and sends them through StlFile. That
 * class shifts, scales and splits the quads and keeps the extent that is reported at the end. The
 * choices live in stl_choices, which the command, its options and the box in the scene share.
 */
#include "export/models/stl.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <string>

#include <GL/gl.h>

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/bytes.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/measures/shape_measures.h"
#include "export/models/surface.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"
#include "render/draw/tube_geometry.h"
#include "render/specials/special_items.h"
#include "render/specials/special_options.h"
#include "render/view/stereo.h"

namespace vortikal {

StlChoices stl_choices;

namespace {

enum Flavour { kAscii = 1, kBinary = 2, kColour = 4 };
constexpr int kClockwise = 1, kCounterClockwise = 2;

// A second name for the same object, so what the commands set here is seen by others through
// stl_choices.
StlChoices& settings = stl_choices;

const char* order_name() {
  return settings.StL_vertex_ordering == kCounterClockwise ? "CCW as seen from outside" : "CW as seen from outside";
}

void set_ordering(const CommandWords& line) {
  static constexpr OptionWord<int> kOrders[] = {{"cw", kClockwise}, {"ccw", kCounterClockwise}};
  const int* order = find_option(kOrders, line.word(2), match_abbrev_nocase);
  if (!order) return report_message("!Unknown option, choose from CW or CCW.");
  settings.StL_vertex_ordering = *order;
  output_textf("Vertex ordering set to %s.\n", order_name());
}

void set_flavour(const CommandWords& line) {
  static constexpr OptionWord<int> kFlavours[] = {
      {"ascii", kAscii}, {"binary", kBinary}, {"colour", kColour}, {"color", kColour}};
  const int* flavour = find_option(kFlavours, line.word(2), match_abbrev_nocase);
  if (!flavour) return report_message("!unknown option, choose from ascii, binary, or colour");
  settings.StL_flavour = *flavour;
  output_textf("StL flavour set to %s.\n", *flavour == kAscii ? "ASCII" : *flavour == kBinary ? "binary" : "colour");
}

/// The box of all beads, with room for the tube and the margin. Its low corner becomes the origin of the model, since
/// all coordinates of an StL file must be positive.
Box model_space() {
  Box box = knot_bbox();
  double room = par.cyl_rad;
  for (int k = 0; k < link.component_count; ++k) {
    // Puts the component's own values into par for this pass of the loop, so the radius and its
    // variation have to be read after it.
    const ComponentSettings own(link.component[k]);
    const double widest = par.vcn == 0 ? 1 : 1 + std::fabs(par.vcA);
    if (!link.component[k].hidden()) room = std::max(room, widest * std::fabs(par.sradius));
  }
  // The margin is in units of the link, before scaling. With sradius 0.5, vcA 0.4, a nonzero vcn
  // and a thinner cyl_rad, the tube needs 1.4 * 0.5 = 0.7, and a margin of 0.5 makes the room 1.2.
  room += settings.StL_margin;
  box.low -= {room, room, room};
  box.high += {room, room, room};
  return box;
}

void show_model_space() {
  const Box box = model_space();
  gl_text_colour(0xffffffff);  // white, or what is readable in its place
  glBegin(GL_LINES);
  for (int axis = 0; axis < 3; ++axis)
    for (int edge = 0; edge < 4; ++edge) {
      // The two bits of `edge` choose the low or high side on the other two axes, which gives the
      // twelve edges. For axis 0 and edge 1 the line runs along x at high y and low z.
      Vector3 a = box.low;
      if (edge & 1) a[(axis + 1) % 3] = box.high[(axis + 1) % 3];
      if (edge & 2) a[(axis + 2) % 3] = box.high[(axis + 2) % 3];
      Vector3 b = a;
      b[axis] = box.high[axis];
      glVertex3d(a.x, a.y, a.z);
      glVertex3d(b.x, b.y, b.z);
    }
  glEnd();
}

// Call write_head first, then StL_end_polygon for the quads, then write_end. The file is held by
// reference and must outlive this object, and the caller does the commit.
class StlFile {
 public:
  StlFile(OutputFile& file, const Vector3& StL_offset) : file_(file), offset_(StL_offset) {}

  void write_head(const std::string& name, int facets) {
    if (settings.StL_flavour == kAscii) return file_.printf("solid %s\n", name.c_str());
    // Readers commonly tell the text form by the word `solid` at the start, so a binary head must
    // not begin with it. The head has exactly 80 bytes, since the facet count is expected right
    // behind it.
    std::string head = "Created by Vortikal " + utc_time_stamp() + "\n";
    head.resize(kHeadSize, '\n');
    head.back() = '\f';
    file_.write(head);
    ByteWriter count;
    count.write_int_le(std::uint32_t(facets));
    file_.write(count.bytes());
  }
  void StL_end_polygon(const TubeQuad& quad) {
    std::array<Vector3, 4> corner;
    for (int i = 0; i < 4; ++i) corner[i] = settings.StL_scale * (quad.vertex[i] - offset_);
    // Both halves go round in the same sense as the quad. Two facets come out for each quad
    // without exception, as the count in the head relies on it.
    output_StL_facet(corner[0], corner[1], corner[2], quad.component);
    output_StL_facet(corner[2], corner[3], corner[0], quad.component);
  }
  void write_end() {
    if (settings.StL_flavour == kAscii) file_.write("endsolid\n");
  }
  int stl_number_of_facets() const { return facets_; }
  const Vector3& StL_min() const { return low_; }
  const Vector3& StL_max() const { return high_; }

 private:
  static constexpr int kHeadSize = 80;

  void output_StL_facet(const Vector3& p0, Vector3 p1, Vector3 p2, int component) {
    // Taken before the swap, so that the normal points to the same side for both orderings.
    const Vector3 normal = vec_unit(vec_cross(p1 - p0, p2 - p0));
    if (settings.StL_vertex_ordering == kClockwise) std::swap(p1, p2);
    if (settings.StL_flavour == kAscii) {
      file_.printf("facet normal %f %f %f\nouter loop\n", normal.x, normal.y, normal.z);
      for (const Vector3& p : {p0, p1, p2}) file_.printf("vertex %f %f %f\n", p.x, p.y, p.z);
      file_.write("endloop\nendfacet\n");
    } else {
      // A binary facet has 50 bytes: twelve floats of four bytes, the normal first, and a word of
      // two bytes, low byte first.
      ByteWriter bytes;
      for (const Vector3& v : {normal, p0, p1, p2})
        for (int axis = 0; axis < 3; ++axis) bytes.write_int_le(std::bit_cast<std::uint32_t>(float(v[axis])));
      const int word = settings.StL_flavour == kColour ? colour_word(component) : 0;
      bytes.write_byte(std::uint8_t(word));
      bytes.write_byte(std::uint8_t(word >> 8));
      file_.write(bytes.bytes());
    }
    for (const Vector3& p : {p0, p1, p2}) low_ = vec_min(low_, p), high_ = vec_max(high_, p);
    ++facets_;
  }
  /// Five bits for each channel, red in the highest ones.
  static int colour_word(int component) {
    const Colour c = tube_colour(component);
    const auto bits = [](double channel) { return round_to_int(31 * clamp01(channel)); };
    // Full red and blue without green give 0x8000 | 31 << 10 | 31, which is 0xfc1f. Clamping keeps
    // a channel from spilling into its neighbour's bits.
    return 0x8000 | bits(c.red) << 10 | bits(c.green) << 5 | bits(c.blue);
  }

  OutputFile& file_;
  Vector3 offset_;
  static constexpr double kFar = std::numeric_limits<double>::infinity();
  // Starts inside out, so that the first vertex sets both corners. The extent is that of the
  // scaled and shifted coordinates as written.
  Vector3 low_{kFar, kFar, kFar}, high_{-kFar, -kFar, -kFar};
  int facets_ = 0;
};

void output_knot_to_STL(const CommandWords& line) {
  if (nothing_to_export()) return;
  // An exact comparison: smooth tubes combined with another layer are refused as well.
  if (knot_drawing_mode != kTubeLayer) return report_message("!only works for smooth tubes drawing mode");
  for (int k = 0; k < link.component_count; ++k)
    if (!link.component[k].closed && !link.component[k].hidden())
      return report_message("!open ended components not supported yet");
  const double scale = line.count() >= 2 ? line.real(2) : settings.StL_scale;  // the slider takes any number
  // Written this way round so that a value that is not a number fails too. The check comes before
  // the settings change, so a refused scale leaves both scale and margin as they were.
  if (!(scale > 0)) return report_message("!Scale must be positive.");
  if (line.count() >= 3) settings.StL_margin = line.real(3);
  settings.StL_scale = scale;
  const std::string name = add_extension(".stl", line.count() ? line.word(1) : "knot");
  OutputFile file(name);
  if (!file) return;

  // Has to come after the margin is stored, because model_space reads it.
  const Vector3 StL_offset = model_space().low;
  output_textf("Vertex_StL = %f * [Vertex_VX - (%f, %f, %f)], using margin of %f VX units.\n", settings.StL_scale,
               StL_offset.x, StL_offset.y, StL_offset.z, settings.StL_margin);
  const WithoutGlasses colours;
  tell_own_letters("cbBx");
  tell_rounded_corners();
  const SmartTwists twists(true);
  StlFile model(file, StL_offset);
  // The binary head needs the count before the first facet, so the tubes are drawn twice. Both
  // passes must see the same settings and take the same arguments, or the count won't match the
  // facets.
  model.write_head(name, 2 * count_surface_quads(draw_whole_tubes));
  for_each_surface_quad([&](const TubeQuad& quad) { model.StL_end_polygon(quad); }, false, draw_whole_tubes);
  model.write_end();
  if (nothing_to_write(model.stl_number_of_facets()) || !file.commit()) return;

  const Vector3 &low = model.StL_min(), &high = model.StL_max();
  output_textf("Model extent: %f < x < %f, %f < y < %f, %f < z < %f.\n", low.x, high.x, low.y, high.y, low.z, high.z);
  output_textf("Vertices ordered %s. %s StL data (%d facets) written to file `%s'.\n", order_name(),
               settings.StL_flavour == kAscii    ? "ASCII"
               : settings.StL_flavour == kBinary ? "Binary"
                                                 : "Colour",
               model.stl_number_of_facets(), name.c_str());
  // This only warns, as the file is already written. If a tube just reaches the room reserved for
  // its radius, the lowest coordinate is margin times scale, for example 0.5 * 2 = 1.
  if (std::min({low.x, low.y, low.z}) <= 0)
    output_text("Non-positive vertex coordinates, you should increase the value of the margin.\n");
}

void stlout(const CommandWords& line) {
  static constexpr OptionWord<> kOptions[] = {
      {"ordering", set_ordering}, {"flavour", set_flavour}, {"flavor", set_flavour}};
  // With two words the second may also be a scale, as in `stlout trefoil 2`; if no option takes
  // the line, it goes on to the export.
  if (line.count() == 2 && run_option(kOptions, line)) return;
  output_knot_to_STL(line);
}

void stl_reset_options() {
  settings = {};
}

}  // namespace

void register_stl_export() {
  register_command("stlout", stlout);
  register_special_item(kSpecialStlBounds, ItemLight::Flat, show_model_space);
  add_reset_hook(ResetStep::Exporters, stl_reset_options);
}

}  // namespace vortikal
