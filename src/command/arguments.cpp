/*
 * Turns the words of a command line into whole numbers, axes, components and ranges of components.
 * Names and numbers of components go through read_component, which reports what it can't read but
 * lets a number outside the link pass. The callers differ in what they do with such a number:
 * chosen_components refuses it, while ranges keep it until clipped or in_link is asked.
 */
#include "command/arguments.h"

#include <algorithm>
#include <stdexcept>
#include <string>

#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

namespace {

/// Nothing after a message.
std::optional<int> read_component(const CommandWords& line, int argument) {
  const std::string& word = line.word(argument);
  if (line.numeric(argument)) {
    // A number with a fraction, such as 2.5, never equals its integer and is refused, while 2.0
    // passes as 2.
    if (line.real(argument) == line.integer(argument)) return line.integer(argument);
    report_messagef("!no component with index %s", word.c_str());
    return {};
  }
  if (word == "last" || word == "ntlast") return component_index_word(word, 0);
  // Only the first component_count records belong to the link, so the search must end there. Among
  // equally large components the first wins; in an empty link "largest" is looked up as a name.
  const auto first = link.component.begin(), end = first + link.component_count;
  if (word == "largest" && first != end)
    return int(std::ranges::max_element(first, end, {}, &ComponentRecord::beads) - first);
  const int k = find_component_by_name(word);
  if (k < 0) return {};
  return k;
}

}  // namespace

int whole_number(const CommandWords& line, int argument) {
  const int number = line.integer(argument);
  if (line.real(argument) != number) throw std::invalid_argument("`" + line.word(argument) + "' is not a whole number");
  return number;
}

std::optional<Axis> read_axis(char letter, unsigned also) {
  constexpr Vector3 kAxes[] = {kAxisX, kAxisY, kAxisZ};
  if (letter >= 'x' && letter <= 'z') return Axis{letter - 'x', kAxes[letter - 'x']};
  // A capital keeps the index and turns the direction round: `Y` gives index 1 and the negative y
  // axis.
  if (also & kAxisCapitals && letter >= 'X' && letter <= 'Z') return Axis{letter - 'X', -kAxes[letter - 'X']};
  if (also & kAxisDigits && letter >= '0' && letter <= '2') return Axis{letter - '0', kAxes[letter - '0']};
  return {};
}

int component_argument(const CommandWords& line, int argument) {
  return read_component(line, argument).value_or(-1);
}

std::vector<int> chosen_components(const CommandWords& line, int argument) {
  const std::string& word = line.word(argument);
  std::vector<int> chosen;
  if (word == "all" || word == "open") {
    for (int k = 0; k < link.component_count; ++k)
      if (word == "all" || !link.component[k].closed) chosen.push_back(k);
    return chosen;
  }
  const std::optional<int> k = read_component(line, argument);
  // A name that can't be read was reported by read_component, so only an index outside the link
  // still needs a message.
  if (k && valid_component(*k))
    chosen.push_back(*k);
  else if (k)
    report_messagef("!no component with index %d", *k);
  return chosen;
}

ComponentRange ComponentRange::ordered() const {
  return {std::min(first, last), std::max(first, last)};
}
ComponentRange ComponentRange::clipped() const {
  // The result may be empty: in a link of 5 components, 7 to 9 becomes 7 to 4, and a loop from
  // first to last does nothing.
  return {std::max(first, 0), std::min(last, link.component_count - 1)};
}
bool ComponentRange::in_link() const {
  return valid_component(first) && valid_component(last);
}

ComponentRange all_components() {
  // For an empty link this is 0 to -1, the empty range.
  return {0, link.component_count - 1};
}

std::optional<ComponentRange> read_component_range(const CommandWords& line, int first, int last) {
  const auto end_at = [&](int argument) {
    return match_abbrev(line.word(argument), "last") ? link.component_count - 1 : read_component(line, argument);
  };
  // The second argument is read only if the first made sense, so one bad line doesn't give two
  // messages.
  const std::optional<int> from = end_at(first), to = from ? end_at(last) : std::nullopt;
  if (!to) return {};
  return ComponentRange{*from, *to};
}

}  // namespace vortikal
