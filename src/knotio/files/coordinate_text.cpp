/*
 * Appends the beads of a text to the link line by line, through views that are shortened from the
 * front as they are read. A text that starts with VECT goes to its own reader; otherwise a lone
 * whole number on the first line may give the count of beads. Lines with coordinates extend the
 * last component, and the others end it and may say whether the next one is open. Remarks on extra
 * numbers or a repeated first point leave the link as it is.
 */
#include "knotio/files/coordinate_text.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <string>

#include "command/parameters.h"
#include "command/trust.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/files/read_vect.h"
#include "knotio/objects/scene.h"

namespace vortikal {

namespace {

/// What other programs put between numbers counts as blanks.
constexpr std::string_view kBlanks = " \t\r\v\f(),<>[]{}";

// The last line may lack its newline. A carriage return stays at the end of the line, where it
// counts as a blank.
std::string_view next_line(std::string_view& rest) {
  const std::size_t end = std::min(rest.find('\n'), rest.size());
  const std::string_view line = rest.substr(0, end);
  rest.remove_prefix(std::min(end + 1, rest.size()));
  return line;
}

// Takes blanks, one plus sign and the number off the front, since `from_chars` accepts neither
// blanks nor a plus. Without a number, `rest` stays at the word that failed.
template <class Number>
bool take_number(std::string_view& rest, Number& number) {
  rest.remove_prefix(std::min(rest.find_first_not_of(kBlanks), rest.size()));
  if (rest.starts_with('+')) rest.remove_prefix(1);
  const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), number);
  rest.remove_prefix(std::size_t(end - rest.data()));
  return error == std::errc();
}
// `line` is a copy, so the caller can read the same line again. What follows the third number is
// ignored.
bool take_point(std::string_view line, Vector3& p) {
  return take_number(line, p.x) && take_number(line, p.y) && take_number(line, p.z);
}
/// Numbers of the beads in a first column would pass for coordinates.
void tell_of_more_numbers(std::string_view line, int line_number) {
  int count = 0;
  for (double number; count < 4 && take_number(line, number);) ++count;
  if (par.verbose && count == 4)
    output_textf("Line #%d holds more than three numbers: the first three are taken for x, y and z.\n", line_number);
}

/// Many programs end a closed curve with its first point again. Two beads at one place have no thickness.
void tell_of_repeated_point() {
  if (!par.verbose) return;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    const Vector3& first = link.position[c.first];
    const double gap = vec_dist(link.position[c.last], first);
    // Only closed components of at least four beads count, and the gap is measured against the
    // length of the first edge.
    if (c.closed && c.last > c.first + 2 && negligible(gap, vec_dist(link.position[c.first + 1], first)))
      return output_textf("The last bead lies on the first one: `refine drop %.0g' takes it out.\n", 2 * gap);
  }
}

/// A digit comes before any letter and any comment.
bool holds_coordinates(std::string_view line) {
  // Signs, points and blanks decide nothing: "-.5 1 2" holds coordinates, "Component 1" and an
  // empty line don't.
  for (char c : line) {
    if (c >= '0' && c <= '9') return true;
    if ((c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '%') return false;
  }
  return false;
}

/// A first line that is one whole number without a sign, and nothing else.
std::optional<long> take_bead_count(std::string_view& text) {
  long count = 0;
  std::string_view rest = text;
  std::string_view line = next_line(rest);
  // `take_number` would skip a plus, so signs are ruled out first. "1.5" fails as well, because
  // ".5" is left over.
  if (line.find_first_of("+-") != line.npos || !take_number(line, count) ||
      line.find_first_not_of(kBlanks) != line.npos)
    return {};
  // Only a count is taken off the text; any other first line is still there for the main loop.
  text = rest;
  return count;
}

/// Tells whether the next component is open.
void read_control_line(std::string_view line, bool& open) {
  if (line.starts_with("Comp")) {
    std::string shown(line);
    std::replace_if(
        shown.begin(), shown.end(), [](char c) { return kBlanks.find(c) != kBlanks.npos; }, ' ');
    // With brackets blanked and the ends trimmed, "Component 2 (open)" ends with "open". Any other
    // line with "Comp" in front makes the next component closed.
    shown = string_trim(shown);
    output_text(shown + "\n");
    open = string_to_lower(shown).ends_with("open");
  } else if (line.starts_with("% open")) {
    open = true;
  } else if (line.starts_with("% closed")) {
    open = false;
  } else if (line.starts_with("% cyl-rad")) {
    double radius;
    line.remove_prefix(9);
    const SecureScope scope(2, true);  // it ends with the file's link
    if (take_number(line, radius)) param_set("cyl-rad", radius);
  }
}

}  // namespace

bool read_ascii_coordinates(std::string_view text) {
  if (text.starts_with("\xef\xbb\xbf")) text.remove_prefix(3);  // a byte order mark
  // `text` may become a view of this string, which must therefore live until the end of the
  // function.
  std::string lines;
  if (text.find('\n') >= text.size() - 1)  // each line ends with a carriage return only
    text = lines = string_replace_all(text, "\r", "\n");
  if (text.starts_with("VECT")) {
    next_line(text);
    if (!read_vect_file(text)) return false;
    tell_of_repeated_point();
    return true;
  }
  long beads = 0;
  const std::optional<long> given = take_bead_count(text);
  const long expected = given.value_or(0);
  // Zero stands for "no count" from here on, so a count given as 0 or 1 has to be refused now.
  if (given && expected <= 1)
    return report_failure(text_printf("!bad value (%ld) for number of vertices in file", expected));
  bool starts = true, open = false;
  // With a count, reading stops at that many beads and whatever follows is left unread.
  for (int number = 1; !text.empty() && (expected == 0 || beads < expected); ++number) {
    const std::string_view line = next_line(text);
    if (!holds_coordinates(line)) {
      read_control_line(line, open);
      // The component itself waits for the next point, so several such lines in a row make no
      // empty components. `open` keeps its value until another line changes it.
      starts = true;
      continue;
    }
    Vector3 point;
    if (!take_point(line, point))
      return report_failure(
          text_printf("!file has deeply inappropriate data on line #%d, expecting three numbers", number));
    if (beads == 0) tell_of_more_numbers(line, number);
    if (starts) {
      if (!begin_component()) return false;
      link.component[link.component_count - 1].closed = !open;
      starts = false;
    }
    if (link.bead_count == kMostBeads)
      return report_failure(text_printf("!too many beads (%d) in file", link.bead_count + 1));
    if (!extend_last_component(1)) return false;
    link.position[link.bead_count - 1] = point;
    ++beads;
  }
  // Too few beads bring only a warning, and those that were read are kept.
  if (expected && beads != expected) report_messagef("!warning: read %ld beads, expected %ld", beads, expected);
  if (beads == 0 && !expected) report_message("!read 0 beads: no line begins with three numbers");
  if (beads > 0) tell_of_repeated_point();
  return beads > 0;
}

}  // namespace vortikal
