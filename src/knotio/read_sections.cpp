/*
 * Walks the sections of a knot file behind its form feed until "endf". Each tag is looked up in
 * the table of sections, its size is worked out, and its reader gets exactly that many bytes;
 * unknown sections are skipped within limits.
 */
#include "knotio/read_sections.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "core/output.h"
#include "knotio/sections.h"

namespace vortikal {

namespace {

constexpr std::uint32_t kLongestUnknown = 1'000'000;
/// Sections of parts that a copy of the program may lack; these may have any length.
constexpr std::string_view kOfOthers[] = {"ATGC", "BLOK", "CBC1", "CELT", "DNAL", "THOL", "TRIA", "WORM"};

bool capital(char c) {
  return c >= 'A' && c <= 'Z';
}
bool letter_or_digit(char c) {
  return capital(c) || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
}

// Looks only at components that this file has begun: with first_component 2 and three components
// it tests the one at index 2.
bool last_component_is_empty() {
  if (link.component_count <= load_state.first_component || link.component[link.component_count - 1].beads() > 0)
    return false;
  report_message("!null component found (no beads)");
  return true;
}

}  // namespace

bool read_sections(std::string_view file) {
  const std::size_t form_feed = file.find('\f');
  if (form_feed == file.npos) return false;
  // The byte behind the form feed is skipped as well. The min keeps substr from throwing when the
  // file ends at the form feed.
  ByteReader in(file.substr(std::min(form_feed + 2, file.size())));
  for (;;) {
    const std::string_view tag = in.take(4);
    if (!in.ok()) return report_message("!end of data before end of file"), false;
    const bool ends = tag == "endf";
    // A component can get its beads from later sections, so it is judged only when the next one
    // begins or the file ends.
    if ((ends || tag == "comp") && last_component_is_empty()) return false;
    if (ends) return true;

    const KnotSection* section = find_knot_section(tag);
    if (!section && !std::all_of(tag.begin(), tag.end(), letter_or_digit))
      return report_message("!found non-alphanumeric character in section name!"), false;
    const bool sized = capital(tag[0]) && capital(tag[1]);
    std::size_t size = sized ? in.u32() : capital(tag[0]) ? 4 : 0;
    if (section) size += section->uncounted;
    if (!section && size > kLongestUnknown &&
        std::find(std::begin(kOfOthers), std::end(kOfOthers), tag) == std::end(kOfOthers)) {
      report_messagef("Unknown section has anomolous length of %d bytes.", int(size));
      return false;
    }
    // Moves past the whole section before its reader runs, so a reader that leaves bytes unread
    // can't shift the next tag.
    ByteReader payload(in.take(size));
    if (!in.ok()) return report_message("!end of data before end of file"), false;
    if (!section && par.Debug) output_textf("found `%s' section, skipping\n", std::string(tag).c_str());
    if (section && !section->read(payload)) return false;
  }
}

}  // namespace vortikal
