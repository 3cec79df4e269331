/*
 * Reads and writes the tagged sections of a saved link: its name, view and other data of the
 * whole, and the parts of its components. A table ties each tag to a reader and, for some, a
 * writer. Readers work on the link as built so far: a component must be begun before its parts,
 * which go to the last one, and beads must be there before their masses. Some values wait in
 * load_state instead of going into the link. A reader that returns false reports failure, while
 * several of them merely pass over an unusable value.
 */
#include <algorithm>
#include <cmath>
#include <ctime>
#include <optional>

#include "command/command.h"
#include "command/meta.h"
#include "command/trust.h"
#include "core/output.h"
#include "dynamics/relax/masses.h"
#include "knotio/files/cube_record.h"
#include "knotio/files/point_sections.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/sections.h"
#include "render/appearance/component_colours.h"
#include "render/camera/camera.h"

namespace vortikal {

namespace {

constexpr double kFarthest = 1e100;  // squares and sums of coordinates stay finite
constexpr std::size_t kLongestName = 20, kLongestLine = 180;

/// Colours from damaged files become numbers from 0 to 1.
double fraction(float x) {
  // NaN fails the comparison and becomes 0, and infinity becomes 1.
  return x > 0 ? std::fmin(x, 1) : 0;
}

// The link as a whole.

bool read_name(ByteReader& in) {
  link.name = read_text(in);
  return true;
}
void write_name(ByteWriter& out) {
  if (!link.name.empty()) write_section(out, "NAME", link.name);
}

bool read_meta(ByteReader& in) {
  const auto entry = read_meta_entry(in);
  if (!entry) return report_failure("!bad length in META section");
  meta_set(entry->first, entry->second);
  return true;
}
void write_meta(ByteWriter& out) {
  for (const auto& [name, value] : scene_meta) write_meta_entry(out, name, value);
}

bool read_clusters(ByteReader& in) {
  const std::int32_t count = in.read_int_be();
  if (count > 1'000'000) return report_failure(text_printf("!absurd value of %d found for number of clusters", count));
  // Each entry takes three bytes, two for the bead and one for its signed cluster. The bytes left
  // decide how many are read, not the count: 6 bytes give two entries, and a remainder of one or
  // two is ignored. The bead numbers aren't checked here, so entries are only collected in
  // load_state.
  while (in.left() >= 3) {
    const int bead = in.read_short_be();
    load_state.clusters.emplace_back(bead, (signed char)in.read_byte());
  }
  return true;
}
void write_clusters(ByteWriter& out) {
  if (link.cluster_count < 1) return;
  // Bead numbers are written in 16 bits, which end at 65535; larger ones would wrap to other
  // beads.
  if (link.bead_count > 64000) return report_messagef("!too many beads (%d) to save clusters", link.bead_count);
  ByteWriter payload;
  payload.write_int_be(link.cluster_count);
  // Beads of cluster 0 are left out, so a bead without an entry is one of cluster 0.
  for (int b = 0; b < link.bead_count; ++b)
    if (link.cluster[b]) payload.write_short_be(std::uint16_t(b)), payload.write_byte(std::uint8_t(link.cluster[b]));
  write_section(out, "IDEN", payload.bytes());
}

// The size tells the width: 4 bytes hold two 16-bit numbers, 8 bytes two of 32 bits. The numerator
// comes first.
bool read_fraction(ByteReader& in) {
  const std::size_t size = in.left();
  if (size != 4 && size != 8) return report_failure(text_printf("!unknown size of %zu for FRAC chunk", size));
  // The cast brings back the sign: -3 is written as 65533 and read as -3 again.
  load_state.numerator = size == 4 ? std::int16_t(in.read_short_be()) : in.read_int_be();
  load_state.denominator = size == 4 ? std::int16_t(in.read_short_be()) : in.read_int_be();
  return true;
}
void write_fraction(ByteWriter& out) {
  // A denominator of 0 stands for no fraction, and no section is written.
  if (link.denominator == 0) return;
  ByteWriter payload;
  // Both numbers must fit the short form, as one width serves for the whole section.
  const bool small = std::abs(link.numerator) <= 32000 && std::abs(link.denominator) <= 32000;
  for (int number : {link.numerator, link.denominator})
    small ? payload.write_short_be(std::uint16_t(number)) : payload.write_int_be(number);
  write_section(out, "FRAC", payload.bytes());
}

bool read_masses(ByteReader& in) {
  // The size must match the beads read so far, so this section has to follow the positions. With
  // 100 beads it is 400 bytes.
  bool good = in.left() == std::size_t(link.bead_count) * 4;
  for (int b = 0; good && b < link.bead_count; ++b) {
    const float mass = in.read_float_be();
    good = std::isfinite(mass);
    if (good) link.rmass.change()[b] = mass;
  }
  if (!good) return report_failure("!invalid data in MASS section");
  return load_state.masses = true;
}
void write_masses(ByteWriter& out) {
  if (!mass_switches.save) return;
  out.text("MASS");
  // The length goes out ahead of the values, so it must be four times the number of floats written
  // below.
  out.write_unsigned_be(std::uint32_t(link.bead_count) * 4);
  for (int b = 0; b < link.bead_count; ++b) out.write_float_be(float(link.rmass[b]));
}

bool read_iteration(ByteReader& in) {
  load_state.iteration = in.read_int_be();
  return true;
}
// The tag is followed directly by its four bytes, with no length between them as in MASS. The same
// holds for Date.
void write_iteration(ByteWriter& out) {
  if (!par.itsave) return;
  out.text("Iter");
  out.write_int_be(par.iteration);
}
// The date is accepted and not used, so loading a link doesn't depend on it.
bool read_date(ByteReader&) {
  return true;
}
void write_date(ByteWriter& out) {
  if (!par.svdate) return;
  out.text("Date");
  out.write_unsigned_be(std::uint32_t(std::time(nullptr)));
}

// The view. Its rotation is the one payload with the least significant byte first.

bool read_view(ByteReader& in) {
  Matrix4 rotation;
  bool good = true;
  // The read stands left of the && so that it happens even after a bad number. NaN fails the
  // comparison too. The matrix is filled apart from the view, which thus stays whole when the
  // section is damaged.
  for (double& x : rotation.m) good = std::fabs(x = in.read_double_le()) < 1e6 && good;
  if (!good || !in.ok()) return report_failure("!Read error.");
  view.rotation_matrix = rotation;
  return true;
}
bool read_zoom(ByteReader& in) {
  const float zoom = in.read_float_be();
  // An unusable zoom leaves the present one in place and isn't an error, but load_state still
  // records that the section was there.
  if (zoom > 0 && std::isfinite(zoom)) par.vscale = zoom;
  return load_state.zoom = true;
}
bool read_shift(ByteReader& in) {
  for (double* shift : {&par.trx, &par.try_, &par.trz}) {
    const float x = in.read_float_be();
    // Each shift is judged by itself; a bad or absent one keeps its present value.
    if (in.ok() && std::isfinite(x)) *shift = x;
  }
  return true;
}
void write_view(ByteWriter& out) {
  ByteWriter rotation, zoom, shift;
  for (double x : view.rotation_matrix.m) rotation.write_double_le(x);
  zoom.write_float_be(float(par.vscale));
  for (double x : {par.trx, par.try_, par.trz}) shift.write_float_be(float(x));
  // The levels build on each other: 1 saves the rotation, 2 adds the zoom and 3 the shift.
  if (par.sview >= 1) write_section(out, "VIEW", rotation.bytes());
  if (par.sview >= 2) write_section(out, "VSCL", zoom.bytes());
  if (par.sview >= 3) write_section(out, "TXYZ", shift.bytes());
}

/// The line may do what a stranger's line may. It finds a link in order, and must leave what is being read.
bool read_command_line(ByteReader& in) {
  if (in.left() > kLongestLine) return report_failure("!Command line too long in COMM section.");
  // A component that has no beads yet steps aside.
  std::optional<ComponentRecord> waiting;
  if (link.component_count > 0 && link.component[link.component_count - 1].beads() == 0)
    waiting = link.component[--link.component_count];
  // The beads read so far aren't yet accounted for in par. Their coordinates are checked first, so
  // that knot_changed doesn't work on NaN or huge numbers.
  if (par.nbeads != link.bead_count || par.ncomps != link.component_count) {
    if (!read_coordinates_are_sound()) return false;
    knot_changed();
  }
  const int components = link.component_count;
  {
    // Both objects last only to the end of this block, so the limits cover the command and nothing
    // after it.
    const SecureScope scope(2, true);
    const OwnLines strangers(false);
    execute_command(read_text(in));
  }
  // Later sections go to the last component, which would be the wrong one if the command had
  // removed some.
  if (link.component_count < components)
    return report_failure("!a command line of the file deleted what was being read");
  if (!waiting) return true;
  if (!begin_component()) return false;
  ComponentRecord& c = link.component[link.component_count - 1];
  // The command may have changed the number of beads, so the range comes from the component just
  // begun and everything else from the one set aside.
  waiting->first = c.first, waiting->last = c.last;
  c = *waiting;
  return true;
}

// Sections of a component.

bool read_component_start(ByteReader&) {
  return begin_component();
}
bool read_closed_flag(ByteReader& in) {
  ComponentRecord* c = component_being_read();
  // Only the lowest bit counts; the others are ignored.
  if (c) c->closed = in.read_unsigned_be() & 1;
  // The pointer turns into the result: null, after the message of component_being_read, means
  // failure.
  return c;
}
bool read_radius(ByteReader& in) {
  ComponentRecord* c = component_being_read();
  const float radius = in.read_float_be();
  if (c && radius >= 0 && std::isfinite(radius)) c->radius = radius;
  load_state.radii = true;
  return c;
}
bool read_twist(ByteReader& in) {
  if (link.component_count == 0)
    return report_failure("!bad value for number of components in  handle_Twst_section ()");
  const float twist = in.read_float_be();
  if (std::isfinite(twist)) link.component[link.component_count - 1].twist = twist;
  return load_state.twists = true;
}
bool read_component_name(ByteReader& in) {
  ComponentRecord* c = component_being_read();
  const std::string_view name = read_text(in);
  // A name that is too long or reserved is dropped without a message, and loading goes on.
  if (c && name.size() <= kLongestName && !is_selector_word(name)) c->name = name;
  return c;
}
bool read_colour(ByteReader& in) {
  ComponentRecord* c = component_being_read();
  if (!c) return false;
  if (in.left() != 12) return report_failure("!COLR section wrong size");
  show_own_colours();
  c->red = fraction(in.read_float_be()), c->green = fraction(in.read_float_be()),
  c->blue = fraction(in.read_float_be());
  return true;
}

/// Appends n beads to the component, whose positions are still to come.
bool append_beads(std::size_t n) {
  return component_being_read() && extend_last_component(long(n));
}
// The span covers the beads just appended: with 50 beads and n = 20 it is 30 to 49. Call it only
// after append_beads has raised bead_count, or it would cover older beads.
std::span<Vector3> last_beads(std::size_t n) {
  return std::span(link.position).subspan(std::size_t(link.bead_count) - n, n);
}
template <PointFormat format>
bool read_beads(ByteReader& in) {
  // The number of points follows from the bytes left and the format, so the beads can be appended
  // before the points are read into them.
  const std::size_t n = count_points(format, in.left());
  if (!append_beads(n)) return false;
  read_points(in, format, last_beads(n));
  return true;
}
bool read_lattice_polygon(ByteReader& in) {
  // The number of corners is known only after decoding, so the polygon is read whole before any
  // bead is appended.
  const std::optional<std::vector<Vector3>> polygon = cube_read(in);
  if (!polygon || !append_beads(polygon->size())) return false;
  std::ranges::copy(*polygon, last_beads(polygon->size()).begin());
  return true;
}

}  // namespace

// The last component is the one being read. Null comes after a message, so callers just return
// false.
ComponentRecord* component_being_read() {
  if (link.component_count > 0) return &link.component[link.component_count - 1];
  report_message("!found a part of a component before its beginning");
  return nullptr;
}

bool beads_lie_within_bounds() {
  // NaN and infinity fail these comparisons as well. Only the first bead_count positions are
  // looked at.
  return std::all_of(link.position.begin(), link.position.begin() + link.bead_count, [](const Vector3& p) {
    return std::fabs(p.x) < kFarthest && std::fabs(p.y) < kFarthest && std::fabs(p.z) < kFarthest;
  });
}
bool read_coordinates_are_sound() {
  return beads_lie_within_bounds() || report_failure("!the file holds coordinates that are no numbers");
}

void register_link_sections() {
  static constexpr KnotSection kSections[] = {
      {"NAME", read_name, write_name},
      {"META", read_meta, write_meta},
      {"IDEN", read_clusters, write_clusters},
      {"VIEW", read_view, write_view},
      {"Iter", read_iteration, write_iteration},
      {"Date", read_date, write_date},
      {"FRAC", read_fraction, write_fraction},
      {"MASS", read_masses, write_masses},
      // The view's writer and the writer of components write these.
      {"VSCL", read_zoom},
      {"TXYZ", read_shift},
      {"comp", read_component_start},
      {"Attr", read_closed_flag},
      {"Mcyl", read_radius},
      {"COLR", read_colour},
      {"Twst", read_twist},
      {"NAMC", read_component_name},
      {"LOCF", read_beads<PointFormat::Floats>},
      {"LOCS", read_beads<PointFormat::Shorts>},
      {"LOCC", read_beads<PointFormat::Steps>},
      {"LOCI", read_beads<PointFormat::WholeNumbers>},
      {"LOCD", read_beads<PointFormat::Doubles>},
      {"CUBE", read_lattice_polygon},
      // Nothing writes these.
      {"COMM", read_command_line},
  };
  for (const KnotSection& section : kSections) register_knot_section(section);
}

}  // namespace vortikal
