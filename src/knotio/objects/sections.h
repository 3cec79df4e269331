#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/bytes.h"
#include "core/hooks.h"
#include "core/link.h"

namespace vortikal {

// A knot file is a row of sections. The first two letters of a tag tell what follows it: "comp" nothing, "Attr" one
// 32-bit word, "NAME" a length and so many bytes. While a file is read, the link holds nothing else.

/// One kind of section. The reader gets just the payload and answers false to make the load fail, after a message of
/// its own. The writer writes whole sections, or nothing; without one the section is only read.
struct KnotSection {
  std::string_view tag;
  bool (*read)(ByteReader& payload) = nullptr;
  void (*write)(ByteWriter& out) = nullptr;
  void (*write_component)(ByteWriter& out, int component) = nullptr;  ///< right behind the beads of each component
  std::uint32_t uncounted = 0;  ///< bytes that belong to the section beyond what its length word says
};
/// The tag must stand in the list in sections.cpp, which tells the order of the sections in a file.
void register_knot_section(const KnotSection& section);
void write_section(ByteWriter& out, std::string_view tag, std::string_view payload);
/// Null for a tag that the list hasn't got.
const KnotSection* find_knot_section(std::string_view tag);
void write_registered_sections(ByteWriter& out, bool behind_components);
void write_component_sections(ByteWriter& out, int component);
/// Whether there is a Celtic design for a knot file, which may be all that it holds.
bool design_is_kept();

/// The rest of a payload up to a first zero byte.
std::string_view read_text(ByteReader& payload);
/// The name and the value in a section META; nothing when it is damaged.
std::optional<std::pair<std::string, std::string>> read_meta_entry(ByteReader& payload);
void write_meta_entry(ByteWriter& out, const std::string& name, const std::string& value);

/// What the file that is being read has brought so far, beside beads. It takes effect at the file's end.
struct LoadState {
  bool joins = false;  ///< the link from before, which keeps what belongs to it
  bool twists = false;
  int iteration = 0;
  int numerator = 0, denominator = 0;
  std::vector<std::pair<int, signed char>> clusters;
  bool masses = false, radii = false, bead_colours = false;
  bool zoom = false;  ///< the file tells how near the link is seen
};
extern LoadState load_state;
/// Called before a file is read into the link, for what other modules keep beside it.
extern HookList<int> before_load_hooks;
/// Called when it has become the link, or when it couldn't and all is as it was.
extern HookList<int> after_load_hooks, failed_load_hooks;
/// The component whose sections are being read; null after a message when none has begun.
ComponentRecord* component_being_read();
/// False when one of the beads lies nowhere, or so far out that sums of squares overflow.
bool beads_lie_within_bounds();
/// The same for the beads of a file, with a message.
bool read_coordinates_are_sound();

void register_link_sections();

}  // namespace vortikal
