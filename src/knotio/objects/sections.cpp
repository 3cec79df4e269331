/*
 * Keeps one entry per known tag in a table that follows the order of a file. Modules fill it
 * through register_knot_section, readers look tags up with find_knot_section, and the writers walk
 * it from front to back, so files come out in that order however the modules registered. The state
 * and hooks of loading live here too.
 */
#include "knotio/objects/sections.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <span>

namespace vortikal {

LoadState load_state;
HookList<int> before_load_hooks, after_load_hooks, failed_load_hooks;

namespace {

/// All sections in the order of a file. What stands between "comp" and "CELT" is repeated for each component.
constexpr std::string_view kOrder[] = {"NAME", "META", "DNAL", "IDEN", "VIEW", "VSCL", "TXYZ", "CBC1",
                                       "Iter", "Date", "FRAC", "WORM", "BLOK", "comp", "Attr", "Mcyl",
                                       "COLR", "Twst", "NAMC", "LOCF", "LOCS", "LOCC", "LOCI", "LOCD",
                                       "CUBE", "TRIA", "ATGC", "CELT", "MASS", "THOL", "COMM"};
// Runs parallel to kOrder. An entry that nobody registered keeps null functions, so the writers
// test each pointer before the call.
std::array<KnotSection, std::size(kOrder)> sections;

// An unknown tag gives the size of the list. find_knot_section turns that into null, while at() in
// register_knot_section throws std::out_of_range.
std::size_t place_of(std::string_view tag) {
  return std::size_t(std::ranges::find(kOrder, tag) - std::begin(kOrder));
}

}  // namespace

void register_knot_section(const KnotSection& section) {
  sections.at(place_of(section.tag)) = section;
}
void write_section(ByteWriter& out, std::string_view tag, std::string_view payload) {
  out.text(tag);
  out.write_unsigned_be(std::uint32_t(payload.size()));
  out.text(payload);
}
const KnotSection* find_knot_section(std::string_view tag) {
  const std::size_t place = place_of(tag);
  return place < sections.size() ? &sections[place] : nullptr;
}
void write_registered_sections(ByteWriter& out, bool behind_components) {
  const std::span<const KnotSection> all = sections;
  // "comp" has place 13, so places 0 to 12 go in front of the components and "comp" itself belongs
  // to the rest.
  const std::size_t components = place_of("comp");
  for (const KnotSection& section : behind_components ? all.subspan(components) : all.first(components))
    if (section.write) section.write(out);
}
void write_component_sections(ByteWriter& out, int component) {
  for (const KnotSection& section : sections)
    if (section.write_component) section.write_component(out, component);
}
bool design_is_kept() {
  const KnotSection* const section = find_knot_section("CELT");
  ByteWriter design;
  if (section && section->write) section->write(design);
  return !design.bytes().empty();
}

std::string_view read_text(ByteReader& payload) {
  const std::string_view bytes = payload.take(payload.left());
  return bytes.substr(0, bytes.find('\0'));
}
std::optional<std::pair<std::string, std::string>> read_meta_entry(ByteReader& payload) {
  ByteReader name(payload.take(payload.read_unsigned_be()));
  if (!payload.ok()) return {};
  return std::pair<std::string, std::string>(read_text(name), read_text(payload));
}
void write_meta_entry(ByteWriter& out, const std::string& name, const std::string& value) {
  ByteWriter payload;
  // For "ab" and "xyz" this makes the length 2 and then "abxyz", 9 bytes; the value needs no
  // length since it fills the rest.
  payload.write_unsigned_be(std::uint32_t(name.size()));
  payload.text(name + value);
  write_section(out, "META", payload.bytes());
}

}  // namespace vortikal
