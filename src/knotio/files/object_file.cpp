/*
 * Turns the sections of a binary knot file into a Knot and back, without touching the link. For
 * reading, the magic words are looked up first; then read_sections cuts up the data and hands the
 * wanted payloads to a KnotTarget, which fills the knot piece by piece and closes its filaments at
 * `endf`. What the target has to say goes to chunk_message_hook. The reader is left right behind
 * `endf`, so another call can take the next knot of the same data.
 */
#include "knotio/files/object_file.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/files.h"
#include "core/output.h"
#include "knotio/files/cube_record.h"
#include "knotio/files/read_sections.h"
#include "knotio/objects/sections.h"
#include "render/appearance/component_colours.h"

namespace vortikal {

Slot<void(std::string_view)> chunk_message_hook;

namespace {

constexpr std::size_t kMostBeforeMagic = 19;

bool reject(std::string_view message) {
  chunk_message_hook(message);
  return false;
}

/// Skips a few strange bytes and the magic words.
bool skip_magic(ByteReader& in) {
  // Up to 19 strange bytes may come first; the 20th fails. This also covers the newlines that
  // knot_write_binary puts behind `endf`, which stand before the next knot of a movie. If the rest
  // doesn't follow the first matching letter at once, no later place is tried.
  std::size_t skipped = 0;
  while (in.left() && in.read_byte() != std::uint8_t(kKnotFileMagic[0]))
    if (++skipped > kMostBeforeMagic) return false;
  return in.take(kKnotFileMagic.size() - 1) == kKnotFileMagic.substr(1);
}

class KnotTarget : public SectionTarget {
 public:
  explicit KnotTarget(Knot& knot) : knot_(knot) {}

 private:
  // False only skips the section, and the reading goes on. `endf` is never asked about, as
  // read_sections passes it on anyway.
  bool wants(std::string_view tag) override {
    constexpr std::string_view kKept[] = {"NAME", "META", "comp", "Attr", "COLR", "CUBE"};
    if (point_format(tag) || std::ranges::count(kKept, tag)) return true;
    return reject("skipping " + std::string(tag) + " section");
  }
  void complain(std::string_view message) override {
    if (message.starts_with('!')) reject(message.substr(1));
  }
  // False ends the whole reading. `endf` has to be tested before the empty list, or a knot without
  // components would fail at its end.
  bool take(std::string_view tag, ByteReader& payload) override {
    if (tag == "META") return read_meta(payload);
    if (tag == "NAME")
      knot_.name = read_text(payload);
    else if (tag == "comp")
      knot_.filaments.emplace_back();
    else if (tag == "endf")
      close_filaments();
    else if (knot_.filaments.empty())
      return reject("found a part of a component before its beginning");
    else
      return read_part(tag, payload, knot_.filaments.back());
    return true;
  }

  bool read_meta(ByteReader& payload) {
    const auto entry = read_meta_entry(payload);
    if (entry) knot_.meta[entry->first] = entry->second;
    return bool(entry);
  }
  bool read_part(std::string_view tag, ByteReader& payload, Filament& filament) {
    std::vector<Vector3>& points = filament.points;
    if (tag == "Attr") {
      filament.tag = payload.read_int_be();
    } else if (tag == "COLR") {
      if (payload.left() != 12) return reject("COLR section wrong size");
      filament.red = payload.read_float_be(), filament.green = payload.read_float_be(),
      filament.blue = payload.read_float_be();
      knot_.own_colours = kOwnOnShown;
    } else if (tag == "CUBE") {
      const std::optional<std::vector<Vector3>> polygon = cube_read(payload);
      if (!polygon) return false;
      points.insert(points.end(), polygon->begin(), polygon->end());
    } else {
      // wants lets no other tag get here, so this is a point format. Points are appended, so a
      // component may bring them in several sections.
      const PointFormat format = *point_format(tag);
      const std::size_t old = points.size();
      points.resize(old + count_points(format, payload.left()));
      const std::span<Vector3> added = std::span(points).subspan(old);
      read_points(payload, format, added);
      if (!std::ranges::all_of(added, [](const Vector3& p) { return std::isfinite(vec_length2(p)); }))
        return reject("found coordinates that are no numbers");
    }
    return true;
  }
  // Only the lowest bit counts: attributes of 1 or 3 close the filament, 2 doesn't. The tag goes
  // back to 0, as it was just lent for this.
  void close_filaments() {
    for (Filament& filament : knot_.filaments)
      if (std::exchange(filament.tag, 0) & 1) filament.close();
  }

  Knot& knot_;  // a filament's tag holds its attributes until the end
};

}  // namespace

bool knot_read_binary(ByteReader& in, Knot& knot) {
  knot.name.clear();
  if (!skip_magic(in)) return reject("not a Vortikal 1.0 file");
  KnotTarget target(knot);
  return read_sections(in, target);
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
  for (const auto& [key, value] : knot.meta) write_meta_entry(out, key, value);
  for (const Filament& filament : knot.filaments) {
    // `comp` has no payload and `Attr` a fixed one of 4 bytes, so neither has a length in front;
    // the two capitals of `COLR` call for one.
    out.text("compAttr");
    out.write_unsigned_be(filament.closed);
    out.text("COLR");
    out.write_unsigned_be(12);
    for (const double part : {filament.red, filament.green, filament.blue}) out.write_float_be(float(part));
    write_points(out, format, filament.points, filament.closed);
  }
  out.text("endf\n\n\n\n");
  return out.release();
}

}  // namespace vortikal
