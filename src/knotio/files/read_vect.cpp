/*
 * Turns the text of a VECT file into components of the link. A reader hands out numbers regardless
 * of where lines end, and the parsing takes them strictly in the order of the text: three totals,
 * a bead count and then a colour count for each component, the coordinates, the colours. The
 * counts are checked before room is made and beads are stored, so a bad head leaves the link as it
 * was.
 */
#include "knotio/files/read_vect.h"

#include <charconv>
#include <cmath>
#include <cstdio>
#include <optional>
#include <string_view>

#include "core/link.h"
#include "core/output.h"
#include "render/appearance/component_colours.h"

namespace vortikal {

namespace {

/// Gives the numbers of a text one after another. What stands behind '#' and lines without a digit don't count.
class NumberReader {
 public:
  explicit NumberReader(std::string_view text) : rest_(text) {}

  // Moves on to a line that holds something and stops at its first character that isn't a blank.
  // After false line_ isn't empty, which real() needs to look at line_[0].
  bool at_end() {
    for (skip_blanks(line_); line_.empty(); skip_blanks(line_))
      if (!read_data_line()) return true;
    return false;
  }
  std::optional<double> real() {
    if (at_end()) return {};
    // from_chars takes a minus sign but no plus sign.
    if (line_[0] == '+') line_.remove_prefix(1);
    double value;
    const auto [end, error] = std::from_chars(line_.data(), line_.data() + line_.size(), value);
    // from_chars also reads words like inf and nan, which are refused here.
    if (error != std::errc() || !std::isfinite(value)) return {};
    line_.remove_prefix(end - line_.data());
    return value;
  }
  /// Nothing for a number that isn't whole or too large.
  std::optional<int> integer() {
    const std::optional<double> value = real();
    // The limit lies below 2147483647, the largest 32-bit int, so the conversion is defined. 3.0
    // passes as 3, while 2.5 gives nothing.
    if (!value || std::trunc(*value) != *value || std::abs(*value) > 2e9) return {};
    return int(*value);
  }
  std::optional<Vector3> point() {
    // The parts of one declaration are evaluated from left to right, unlike the arguments of a
    // call, so x gets the first number.
    const auto x = real(), y = real(), z = real();
    if (!x || !y || !z) return {};
    return Vector3{*x, *y, *z};
  }

 private:
  static void skip_blanks(std::string_view& text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r,"), text.size()));
  }
  bool read_data_line() {
    if (rest_.empty()) return false;
    line_ = rest_.substr(0, rest_.find('\n'));
    // The line end goes as well; min covers a last line that has none.
    rest_.remove_prefix(std::min(line_.size() + 1, rest_.size()));
    line_ = line_.substr(0, line_.find('#'));
    if (line_.find_first_of("0123456789") == line_.npos) line_ = {};
    return true;
  }

  std::string_view rest_, line_;
};

}  // namespace

bool read_vect_file(std::string_view text) {
  if (par.Debug) std::printf("\n\n-----------\n");
  NumberReader reader(text);
  const auto components = reader.integer(), vertices = reader.integer(), colours = reader.integer();
  if (!components || !vertices || !colours)
    return report_failure("!wrong number of items on line #2 of file, expecting three integers");
  if (par.Debug) std::printf("ncomp %d nvert %d ncolours %d\n", *components, *vertices, *colours);
  // Every number takes at least a digit and a blank.
  const auto fits = [&](int count, int numbers) {
    // The 5 characters of "1 2 3" allow 5 / 2 + 1 = 3 numbers. A larger count can't be backed by
    // the text and would only claim memory.
    return count >= 1 && std::size_t(count) * numbers <= text.size() / 2 + 1;
  };
  if (!fits(*components, 2))
    return report_failure(text_printf("!detestable value of %d for number of components", *components));
  if (!fits(*vertices, 3))
    return report_failure(text_printf("!ridiculous value of %d for number of vertices", *vertices));
  if (*colours < 0 || *colours > *vertices)
    return report_failure(text_printf("!appalling value of %d for number of colours", *colours));

  std::vector<int> beads(*components), colour_counts(*components);
  long sum = 0;
  for (int k = 0; k < *components; ++k) {
    const auto number = reader.integer();
    if (!number) return report_failure("!error reading number of beads in component");
    if (*number == 0) return report_failure("!can't have 0 beads in component");
    beads[k] = *number;
    sum += std::abs(*number);
    if (par.Debug) std::printf("nbeads in component %d %d closed %d\n", k, std::abs(*number), *number < 0);
  }
  if (sum > *vertices) return report_failure(text_printf("!ridiculous value of %d for number of vertices", *vertices));
  for (int k = 0; k < *components; ++k) {
    const auto number = reader.integer();
    if (!number) return report_failure("!error reading number of colours in component");
    // The number had to be read all the same, because the coordinates come behind it.
    if (*colours == 0) continue;
    colour_counts[k] = *number;
    if (par.Debug) std::printf("number of colours %d\n", *number);
    // Reading goes on after this message: with 5 beads and 5 colours the loop at the end takes all
    // five colours, and the last one remains.
    if (*number > 1 && *number == std::abs(beads[k]))
      report_message("multiple colours per component not supported");
    else if (*number < 0 || *number > 1)
      return report_failure(text_printf("!hideous value of %d seen for number of colours", *number));
  }

  if (!make_room_for_construction(sum, *components, true)) return false;
  for (int count : beads) {
    ComponentRecord& c = start_component();
    c.closed = count < 0;
    for (int i = std::abs(count); i > 0; --i) {
      const std::optional<Vector3> point = reader.point();
      if (!point) return report_failure("!error reading coordinate line, expecting three numbers");
      if (par.Debug) std::printf("bead %d: %g, %g, %g\n", link.bead_count, point->x, point->y, point->z);
      link.position[link.bead_count] = *point;
      // The end moves along with each stored bead, so a component cut short by a bad line ends at
      // the last bead that was read.
      c.last = link.bead_count++;
    }
    relink_component(link.component_count - 1);
  }
  if (*colours == 0) return true;

  show_own_colours();
  // Declared outside the loop so that it carries over: with the colour counts 1 0 1 the second
  // round uses the colour of the first again. Grey serves until a colour has been read.
  Vector3 colour{0.6, 0.6, 0.6};
  for (int k = 0; k < *components; ++k) {
    for (int i = 0; i < colour_counts[k]; ++i) {
      if (reader.at_end()) return report_failure("!error reading colour line, possible end of file");
      const std::optional<Vector3> read = reader.point();
      // A fourth number has to be there, but its value is dropped.
      if (!read || !reader.real()) return report_failure("!error reading colour line, expecting four numbers");
      colour = *read;
    }
    if (std::max({colour.x, colour.y, colour.z}) > 2)
      report_message("warning: colour value outside of acceptible range of [0, 1]");
    ComponentRecord& c = link.component[k];
    c.red = colour.x, c.green = colour.y, c.blue = colour.z;
  }
  return true;
}

}  // namespace vortikal
