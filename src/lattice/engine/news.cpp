#include "lattice/engine/news.h"

#include <algorithm>

namespace vortikal {

namespace {

/// Where the smallest rotation of a ring of letters begins; every letter is looked at a few times only.
std::size_t smallest_rotation(const std::string& s) {
  const std::size_t n = s.size();
  std::size_t i = 0, j = 1, same = 0;
  const auto at = [&](std::size_t k) { return s[k < n ? k : k - n]; };
  while (i < n && j < n && same < n) {
    const char a = at(i + same), b = at(j + same);
    if (a == b) {
      ++same;
      continue;
    }
    (a > b ? i : j) += same + 1;
    if (i == j) ++j;
    same = 0;
  }
  return std::min(i, j);
}

void keep_smallest(std::string& best, const std::string& ring, bool closed) {
  const std::size_t start = closed ? smallest_rotation(ring) : 0;
  std::string candidate = ring.substr(start) + ring.substr(0, start);
  if (best.empty() || candidate < best) best = std::move(candidate);
}

/// Visits the letters of the polygon for every way to turn the lattice, forwards and backwards.
template <class Visit>
void for_each_orientation(std::string_view news, bool achiral, Visit visit) {
  std::string steps;  // as numbers of directions
  for (const char c : news)
    if (const std::size_t d = kDirectionLetters.find(c); d != std::string_view::npos) steps += char(d);
  if (steps.empty()) return;
  // A way to turn the lattice is where it takes East and North; Up follows, and in a mirror it goes the other way.
  for (int east = 0; east < 6; ++east)
    for (const Direction north : kPerpendicular[east])
      for (int mirror = 0; mirror <= achiral; ++mirror) {
        const Direction cross = cross_direction(east, north), up = mirror ? opposite(cross) : cross;
        const Direction turned[] = {north, Direction(east), opposite(east), opposite(north), up, opposite(up)};
        std::string ring(steps.size(), ' '), backwards = ring;
        const auto letter = [&turned](int step) { return kDirectionLetters[turned[step]]; };
        std::ranges::transform(steps, ring.begin(), letter);
        std::transform(steps.rbegin(), steps.rend(), backwards.begin(), [&](char d) { return letter(opposite(d)); });
        visit(ring);
        visit(backwards);
      }
}

}  // namespace

std::string clk_news_string(const CubicLatticeKnot& engine) {
  if (engine.components.size() != 1) return "unknown";
  std::string news;
  engine.for_each_edge([&](int e) { news += kDirectionLetters[engine.edges[e].direction]; });
  return news;
}

std::string newsstand(std::string_view news, bool achiral, bool closed) {
  std::string best;
  for_each_orientation(news, achiral, [&](const std::string& ring) { keep_smallest(best, ring, closed); });
  return best;
}

std::vector<std::string> all_news_strings(std::string_view news, bool closed) {
  std::vector<std::string> all;
  for_each_orientation(news, false, [&](const std::string& ring) {
    for (std::size_t start = 0; start < (closed ? ring.size() : 1); ++start)
      all.push_back(ring.substr(start) + ring.substr(0, start));
  });
  std::ranges::sort(all);
  return all;
}

std::string clk_canonical_news_string(const CubicLatticeKnot& engine, bool achiral) {
  const bool open = engine.components.size() == 1 && engine.components[0].open;
  return newsstand(clk_news_string(engine), achiral, !open);
}

}  // namespace vortikal
