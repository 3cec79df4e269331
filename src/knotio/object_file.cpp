/*
 * Turns knots into a run of tagged chunks behind a line of magic words, and back. Reading passes
 * that line, then takes one four-letter tag after another and hands each chunk to its reader until
 * `endf`; the chunks of a filament go to the one that the latest `comp` began. All readers advance
 * the same `ByteReader`, so each must take exactly its own chunk. A false or empty result means
 * that reading stopped, and the knot passed in may then be partly filled.
 */
#include "knotio/object_file.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <utility>

#include "core/files.h"
#include "core/output.h"
#include "knotio/cube_record.h"
#include "knotio/read_sections.h"
#include "knotio/sections.h"

namespace vortikal {

Slot<void(std::string_view)> chunk_message_hook;

namespace {

// The twentieth strange byte is one too many.
constexpr std::size_t kMostBeforeMagic = 19;
constexpr std::uint32_t kLongestUnknown = 1'000'000;

// Returns false so that a caller can report and give up in one statement. `skip` also uses it for
// a mere notice and reads on.
bool complain(std::string_view message) {
  chunk_message_hook(message);
  return false;
}
std::string up_to_zero(std::string_view bytes) {
  return std::string(bytes.substr(0, bytes.find('\0')));
}
bool capital(char c) {
  return c >= 'A' && c <= 'Z';
}

/// Skips a few strange bytes, the magic words and the rest of their line, which ends with a form feed and a newline.
bool skip_header(ByteReader& in) {
  std::size_t skipped = 0;
  // The loop eats the first magic letter too, so only the rest of the words is compared after it.
  while (in.left() && in.u8() != std::uint8_t(kKnotFileMagic[0]))
    if (++skipped > kMostBeforeMagic) return complain("not a Vortikal 1.0 file");
  if (in.take(kKnotFileMagic.size() - 1) != kKnotFileMagic.substr(1)) return complain("not a Vortikal 1.0 file");
  while (in.left() && in.u8() != '\f') continue;
  in.u8();
  return in.ok();
}

class Reader {
 public:
  Reader(ByteReader& in, Knot& knot) : in_(in), knot_(knot) {}

  /// All chunks up to the end of the knot.
  bool read() {
    for (;;) {
      const std::string_view tag = in_.take(4);
      if (!in_.ok()) return complain("end of data before end of file");
      if (tag == "endf") return finish();
      if (!(read_chunk(tag) && in_.ok())) return false;
    }
  }

 private:
  bool read_chunk(std::string_view tag) {
    if (tag == "NAME") return knot_.name = up_to_zero(in_.take(in_.u32())), true;
    if (tag == "META") return read_meta();
    if (tag == "comp") return knot_.filaments.emplace_back(), true;
    const bool of_filament = tag == "Attr" || tag == "COLR" || tag == "CUBE" || tag.starts_with("LOC");
    if (of_filament && knot_.filaments.empty()) return complain("found a part of a component before its beginning");
    // The attributes wait in the tag because the points may follow later, and `close` refuses a
    // chain with fewer than two edges.
    if (tag == "Attr") return knot_.filaments.back().tag = int(in_.u32()), true;
    if (tag == "COLR") return read_colour();
    if (tag == "CUBE") return read_lattice_polygon();
    if (const std::optional<PointFormat> format = point_format(tag)) return read_filament_points(*format);
    return skip(tag);
  }

  bool read_meta() {
    const std::uint32_t size = in_.u32(), key_size = in_.u32();
    // The size covers the key's length field, the key and the value: with a key of 2 bytes and a
    // value of 3 it is 9, and 9 - 4 - 2 gives the 3 back. Testing for 4 first keeps the unsigned
    // subtraction from wrapping around.
    if (size < 4 || size - 4 < key_size) return false;
    const std::string key = up_to_zero(in_.take(key_size)), value = up_to_zero(in_.take(size - 4 - key_size));
    const auto known =
        std::find_if(knot_.meta.begin(), knot_.meta.end(), [&](const auto& entry) { return entry.first == key; });
    // A repeated key replaces the earlier value and keeps its place in the list.
    if (known == knot_.meta.end())
      knot_.meta.emplace_back(key, value);
    else
      known->second = value;
    return true;
  }
  bool read_colour() {
    if (in_.u32() != 12) return complain("COLR section wrong size");
    Filament& filament = knot_.filaments.back();
    filament.red = in_.f32(), filament.green = in_.f32(), filament.blue = in_.f32();
    return knot_.own_colours = true;
  }

  bool read_lattice_polygon() {
    // With a reader of its own for the payload, the outer one stands at the next tag however much
    // of the payload is used.
    ByteReader payload(in_.take(in_.u32()));
    const std::optional<std::vector<Vector3>> polygon = read_cube_payload(payload);
    if (!polygon) return false;
    std::vector<Vector3>& points = knot_.filaments.back().points;
    points.insert(points.end(), polygon->begin(), polygon->end());
    return true;
  }
  bool read_filament_points(PointFormat format) {
    ByteReader payload(in_.take(in_.u32()));
    if (!in_.ok()) return complain("end of data before end of file");
    std::vector<Vector3>& points = knot_.filaments.back().points;
    const std::size_t old = points.size();
    // New points go behind those already there, so several chunks can make up one filament.
    points.resize(old + count_points(format, payload.left()));
    const std::span<Vector3> added = std::span(points).subspan(old);
    read_points(payload, format, added);
    // The squared length is finite only if all three coordinates are. It also turns away huge ones
    // such as 1e200, whose square overflows.
    if (std::ranges::all_of(added, [](const Vector3& p) { return std::isfinite(vec_length2(p)); })) return true;
    return complain("found coordinates that are no numbers");
  }

  /// The letters of a tag tell how much follows it.
  bool skip(std::string_view tag) {
    if (!std::all_of(tag.begin(), tag.end(), [](unsigned char c) { return c < 128 && std::isalnum(c); }))
      return complain("found non-alphanumeric character in section name!");
    complain("skipping " + std::string(tag) + " section");
    // A small first letter, as in `comp`, means that nothing follows; a capital and then a small
    // one, as in `Attr`, means four bytes; two capitals, as in `COLR`, mean a size and that many
    // bytes.
    if (!capital(tag[0])) return true;
    std::uint32_t size = in_.u32();
    if (!capital(tag[1])) return true;
    if (const KnotSection* section = find_knot_section(tag)) size += section->uncounted;
    in_.take(size);
    return size <= kLongestUnknown;
  }

  bool finish() {
    // Bit 0 of the attributes says closed. The tag goes back to 0 either way.
    for (Filament& filament : knot_.filaments)
      if (std::exchange(filament.tag, 0) & 1) filament.close();
    return true;
  }

  ByteReader& in_;
  Knot& knot_;  // a filament's tag holds its attributes until the end
};

}  // namespace

bool knot_read_binary(ByteReader& in, Knot& knot) {
  // Only the name is cleared. Filaments are added to those that the knot already has.
  knot.name.clear();
  return skip_header(in) && Reader(in, knot).read();
}

std::optional<Knot> read_knot_object(const std::string& path) {
  const std::optional<std::string> content = read_whole_file(path);
  if (!content) return {};
  ByteReader in(*content);
  Knot knot;
  if (!knot_read_binary(in, knot)) return {};
  return knot;
}

std::string knot_write_binary(const Knot& knot, PointFormat format) {
  ByteWriter out;
  out.reserve(100 + std::size_t(knot.numVertices()) * (format == PointFormat::Doubles ? 24 : 12));
  out.text(kKnotFileMagic);
  out.text("  \f\n");
  if (!knot.name.empty()) write_section(out, "NAME", knot.name);
  MetaList meta = knot.meta;
  // Sorting a copy by key makes the output independent of the order in which the entries were set,
  // and leaves the knot as it is.
  std::stable_sort(meta.begin(), meta.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
  for (const auto& [key, value] : meta) {
    ByteWriter entry;
    entry.u32(std::uint32_t(key.size()));
    entry.text(key + value);
    write_section(out, "META", entry.bytes());
  }
  for (const Filament& filament : knot.filaments) {
    // Two tags in one text: `comp` has no data, and the number after it belongs to `Attr`.
    out.text("compAttr");
    out.u32(filament.closed);
    out.text("COLR");
    out.u32(12);
    for (const double part : {filament.red, filament.green, filament.blue}) out.f32(float(part));
    write_points(out, format, filament.points, filament.closed);
  }
  out.text("endf\n\n\n\n");
  return out.release();
}

}  // namespace vortikal
