#include "knotio/news_command.h"

#include <algorithm>

#include "command/command.h"
#include "core/link.h"
#include "core/output.h"
#include "knotio/text_formats.h"

namespace vortikal {

namespace {

constexpr std::string_view kLetters = "NSEWUD";  // opposite directions side by side

char opposite(char letter) {
  return kLetters[kLetters.find(letter) ^ 1];
}

/// Where a turn of the cube sends N, E and U, as indices into the letters. Every second of the 48 ways to place three
/// perpendicular directions is a turn, the others are mirror images.
template <class Function>
void for_each_turn(Function function) {
  for (int north = 0; north < 6; ++north)
    for (int east = 0; east < 6; ++east) {
      if (north / 2 == east / 2) continue;
      const int axis = 3 - north / 2 - east / 2;
      // The third direction follows from the first two, like up from north and east.
      const bool even = (east / 2 - north / 2 + 3) % 3 == 1;
      const bool flips = (north & 1) ^ (east & 1) ^ (even ? 0 : 1);
      const int up = 2 * axis + flips;
      const std::string to{kLetters[north],    kLetters[north ^ 1], kLetters[east],
                           kLetters[east ^ 1], kLetters[up],        kLetters[up ^ 1]};
      function(to);
    }
}

/// The start that makes a ring of letters the smallest text, in linear time.
std::string smallest_rotation(const std::string& ring) {
  const std::size_t n = ring.size();
  std::size_t i = 0, j = 1, k = 0;
  while (i < n && j < n && k < n) {
    const char a = ring[(i + k) % n], b = ring[(j + k) % n];
    if (a == b) {
      ++k;
      continue;
    }
    (a > b ? i : j) += k + 1;
    if (i == j) ++j;
    k = 0;
  }
  const std::size_t start = std::min(i, j);
  return ring.substr(start) + ring.substr(0, start);
}

void news_command(const CommandWords& line) {
  const std::string& word = line.count() == 1 ? line.word(1) : std::string();
  const bool canonical = word == "canon" || word == "canonical" || word == "stan" || word == "standard";
  if (!word.empty() && !canonical) return;  // "new" and "old" name two ways to the same letters
  if (link.component_count == 0) return output_text("nothing loaded\n");
  if (canonical && link.component_count > 1) return output_text("only implemented for prime knots\n");
  const std::optional<std::string> news = build_newsud_string();
  if (news) output_text((canonical ? smallest_news(*news, link.component[0].closed) : *news) + "\n");
}

}  // namespace

std::string smallest_news(std::string_view news, bool closed) {
  std::string smallest;
  for_each_turn([&](const std::string& to) {
    std::string turned;
    for (char letter : news)
      if (const std::size_t index = kLetters.find(letter); index != kLetters.npos) turned += to[index];
    std::string back(turned.rbegin(), turned.rend());
    std::transform(back.begin(), back.end(), back.begin(), opposite);
    for (const std::string& text : {turned, back}) {
      const std::string candidate = closed ? smallest_rotation(text) : text;
      if (smallest.empty() || candidate < smallest) smallest = candidate;
    }
  });
  return smallest;
}

void register_news_command() {
  register_command("getnews,getnewsud", news_command);
}

}  // namespace vortikal
