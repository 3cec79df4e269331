/*
 * Cuts the data of a knot file into tagged sections and hands the wanted ones to a SectionTarget.
 * The loop in read_sections asks the target about a tag, works out the size of the payload and
 * takes it, until `endf` comes or something fails. LinkTarget is the target that fills the link:
 * it passes payloads to the readers registered for their tags and refuses components without
 * beads.
 */
#include "knotio/files/read_sections.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <string>
#include <utility>

#include "command/lending.h"
#include "core/kept.h"
#include "core/output.h"
#include "core/program.h"
#include "knotio/files/cube_record.h"
#include "knotio/objects/sections.h"

namespace vortikal {

namespace {

constexpr std::uint32_t kLongestUnknown = 1'000'000;

bool capital(char c) {
  return c >= 'A' && c <= 'Z';
}
bool letter_or_digit(char c) {
  return capital(c) || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
}

bool component_lacks_beads() {
  return link.component_count > 0 && link.component[link.component_count - 1].beads() == 0;
}
bool check_null_components() {
  if (!component_lacks_beads()) return false;
  report_message("!null component found (no beads)");
  return true;
}

/// Each section goes to the module that has registered it.
class LinkTarget : public SectionTarget {
  bool wants(std::string_view tag) override {
    const KnotSection* section = find_knot_section(tag);
    return section && section->read;
  }
  // Gets a copy of the reader, so what is taken here doesn't move the real one.
  void look_ahead(ByteReader in) override {
    if (!par.Debug) return;
    const std::string tag(in.take(4));
    if (!in.ok() || tag == "endf" || wants(tag)) return;
    std::fprintf(stderr, "\nunknown Section -->%s<--\n", tag.c_str());
    if (!std::ranges::all_of(tag, letter_or_digit)) return;
    output_textf("found `%s' section, skipping\n", tag.c_str());
    if (capital(tag[0]))
      output_textf(capital(tag[1]) ? "Skipping %d bytes.\n" : "Reading data (int) %d\n", in.read_int_be());
  }
  bool take(std::string_view tag, ByteReader& payload) override {
    if (tag == "COMM") end_if_interrupted();
    // Around a line among a component's sections the link is edited, which may end what the line shows.
    const bool behind_line = std::exchange(is_line_, tag == "COMM" && !component_lacks_beads());
    // further_lines_ lives from the second of several lines in a row to the next other section:
    // with COMM COMM COMM NAME it is made at the second, kept at the third and dropped before NAME
    // is read.
    if (!is_line_)
      further_lines_.reset();
    else if (behind_line && !further_lines_)
      further_lines_.emplace();
    // Both tags finish the component before them, which must have beads by now. A link without
    // components passes.
    if ((tag == "endf" || tag == "comp") && check_null_components()) return false;
    return tag == "endf" || find_knot_section(tag)->read(payload);
  }

  bool is_line_ = false;
  std::optional<LinesInRow> further_lines_;
};

}  // namespace

void SectionTarget::complain(std::string_view message) {
  report_message(std::string(message));
}

bool read_sections(ByteReader& in, SectionTarget& target) {
  const auto fail = [&target](std::string_view message) {
    target.complain(message);
    return false;
  };
  while (in.left() && in.read_byte() != '\f') continue;
  // Takes the byte behind the form feed, a newline in files from knot_write_binary. Data without a
  // form feed runs out here and fails without a message.
  in.read_byte();
  if (!in.ok()) return false;
  for (;;) {
    target.look_ahead(in);
    const std::string_view tag = in.take(4);
    if (!in.ok()) return fail("!end of data before end of file");
    if (!std::ranges::all_of(tag, letter_or_digit)) return fail("!found non-alphanumeric character in section name!");
    const bool ends = tag == "endf", wanted = ends || target.wants(tag);
    // The tag's letters tell the size: no capital in front means no payload (`comp`), two capitals
    // a length in the data (`NAME`), a single one in front 4 bytes (`Attr`).
    std::size_t size = !capital(tag[0]) ? 0 : capital(tag[1]) ? in.read_unsigned_be() : 4;
    if (tag == "CUBE") size = cube_size(in);
    if (const KnotSection* section = find_knot_section(tag))
      size += section->uncounted;
    else if (size > kLongestUnknown)
      return fail(text_printf("Unknown section has anomolous length of %d bytes.", int(size)));
    // Taken even when nobody wants it, so that the next tag is found right behind.
    ByteReader payload(in.take(size));
    if (!in.ok()) return fail("!end of data before end of file");
    if (wanted && !target.take(tag, payload)) return false;
    if (ends) return true;
  }
}

bool read_sections(std::string_view file) {
  ByteReader in(file);
  LinkTarget target;
  // The file's command lines may silence each other, but not the user's.
  const Kept silent(par.silent), verbose(par.verbose);
  return read_sections(in, target);
}

}  // namespace vortikal
