/*
 * Keeps a table of section kinds, sorted by place, so that the knot file's writer and reader reach
 * other modules' data through function pointers.
 */
#include "knotio/sections.h"

#include <map>

namespace vortikal {

LoadState load_state;
HookList<int> before_load_hooks;

namespace {
// Kinds with equal places keep the order of registration. Entries don't move when others are
// added, so pointers from find_knot_section stay valid.
std::multimap<int, KnotSection> sections;
}

void register_knot_section(const KnotSection& section, int place) {
  sections.emplace(place, section);
}
void write_section(ByteWriter& out, std::string_view tag, std::string_view payload) {
  out.text(tag);
  out.u32(std::uint32_t(payload.size()));
  out.text(payload);
}
const KnotSection* find_knot_section(std::string_view tag) {
  for (const auto& [place, section] : sections)
    if (section.tag == tag) return &section;
  return nullptr;
}
void write_registered_sections(ByteWriter& out, bool behind_components) {
  for (const auto& [place, section] : sections)
    if (section.write && (place >= 100) == behind_components) section.write(out);
}
void write_component_sections(ByteWriter& out, int component) {
  for (const auto& [place, section] : sections)
    if (section.write_component) section.write_component(out, component);
}

}  // namespace vortikal
