// The HOMFLY-PT polynomial of a link. Its diagram comes as an argument or on the standard input: the number of
// components; for each one the number of its passages and these in order, a crossing and 1 above or -1 below; then
// every crossing with its sign. The options -stdin, -quiet and -vx ask for what it does anyway.
//
// The variables L and M are those of L P(+) + L^-1 P(-) + M P(0) = 0.

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <map>
#include <numeric>
#include <random>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

extern "C" {
#include <homfly.h>
// Of the garbage collector that the library takes its memory from.
void GC_init();
void GC_set_max_heap_size(unsigned long bytes);
void GC_set_oom_fn(void* (*when_full)(std::size_t bytes));
void GC_set_warn_proc(void (*warn)(char* format, unsigned long number));
void GC_ignore_warn_proc(char* format, unsigned long number);
}

namespace {

struct Passage {
  int crossing, side;
};
struct Diagram {
  std::vector<std::vector<Passage>> components;
  std::map<int, int> signs;
};

/// False when the input isn't a diagram.
bool read_diagram(std::istream& input, Diagram& diagram) {
  int components = 0;
  if (!(input >> components) || components < 1) return false;
  std::map<std::pair<int, int>, int> passages;
  for (int k = 0, count = 0; k < components; ++k) {
    if (!(input >> count) || count < 0) return false;
    diagram.components.emplace_back();
    for (Passage p; std::ssize(diagram.components[k]) < count; diagram.components[k].push_back(p))
      if (!(input >> p.crossing >> p.side) || std::abs(p.side) != 1 || ++passages[{p.crossing, p.side}] > 1)
        return false;
  }
  for (int id, sign; diagram.signs.size() < passages.size() / 2; diagram.signs[id] = sign)
    if (!(input >> id >> sign) || std::abs(sign) != 1 || diagram.signs.count(id) || !passages.count({id, 1}) ||
        !passages.count({id, -1}))
      return false;
  return passages.size() == 2 * diagram.signs.size();
}

/// A diagram with its faces, for Reidemeister's moves. Crossing c has the passages 2 c above and 2 c + 1 below. A dart
/// leaves a passage p: 2 p along the strand, 2 p + 1 against it.
class PlaneDiagram {
 public:
  explicit PlaneDiagram(const Diagram& diagram) : beyond_(4 * diagram.signs.size()) {
    std::map<int, int> numbers;
    for (const auto& [id, sign] : diagram.signs) {
      numbers[id] = int(signs_.size());
      signs_.push_back(sign);
    }
    const auto number = [&](const Passage& p) { return 2 * numbers[p.crossing] + (p.side < 0); };
    for (const auto& component : diagram.components) {
      circles_ += component.empty();
      for (std::size_t i = 0; i < component.size(); ++i)
        connect(number(component[i]), number(component[(i + 1) % component.size()]));
    }
  }

  Diagram diagram() const {
    Diagram diagram;
    diagram.components.resize(circles_);
    std::vector<bool> seen(2 * signs_.size());
    for (int start = 0; start < std::ssize(seen); ++start) {
      if (seen[start] || !signs_[start / 2]) continue;
      diagram.components.emplace_back();
      for (int p = start; !seen[p]; p = beyond_[2 * p]) {
        seen[p] = true;
        diagram.components.back().push_back({p / 2, p % 2 ? -1 : 1});
        diagram.signs[p / 2] = signs_[p / 2];
      }
    }
    return diagram;
  }

  int darts() const { return int(beyond_.size()); }
  /// Before any move.
  int count_faces() const {
    int faces = 0;
    std::vector<bool> seen(beyond_.size());
    for (int start = 0; start < darts(); ++start) {
      faces += !seen[start];
      for (int dart = start; !seen[dart]; dart = turn(dart)) seen[dart] = true;
    }
    return faces;
  }

  /// Takes the dart's face away if it is a loop, or an overlap of two strands.
  bool untangle(int dart) {
    const int crossing = dart / 4, other = beyond_[dart] / 2;
    if (!signs_[crossing]) return false;
    if (turn(dart) != dart && (turn(turn(dart)) != dart || !keeps_its_side(dart))) return false;
    remove(crossing);
    if (other != crossing) remove(other);
    return true;
  }

  /// Moves the dart's strand across the opposite crossing, if its face is a triangle that allows it.
  void slide(int dart) {
    if (!signs_[dart / 4] || !keeps_its_side(dart)) return;
    const std::array<int, 3> sides{dart, turn(dart), turn(turn(dart))};
    if (turn(sides[2]) != dart || sides[0] / 4 == sides[1] / 4 || sides[1] / 4 == sides[2] / 4 ||
        sides[2] / 4 == sides[0] / 4)
      return;
    for (int side : sides) {
      const int first = side % 2 ? beyond_[side] : side / 2, second = beyond_[2 * first];
      const int before = beyond_[2 * first + 1], behind = beyond_[2 * second];
      if (behind == first) continue;
      connect(before, second);
      connect(second, first);
      connect(first, behind);
    }
  }

 private:
  void connect(int from, int to) {
    beyond_[2 * from] = to;
    beyond_[2 * to + 1] = from;
  }
  /// The next dart around the face.
  int turn(int dart) const {
    const int passage = beyond_[dart];
    return 2 * (passage ^ 1) + ((dart + passage + (signs_[passage / 2] < 0)) % 2);
  }
  /// The strand is above at both ends of the dart, or below at both.
  bool keeps_its_side(int dart) const { return dart / 2 % 2 == beyond_[dart] % 2; }
  void remove(int crossing) {
    for (int passage : {2 * crossing, 2 * crossing + 1}) {
      circles_ += beyond_[2 * passage] == passage;
      connect(beyond_[2 * passage + 1], beyond_[2 * passage]);
    }
    signs_[crossing] = 0;
  }

  std::vector<int> beyond_;  ///< the passage that each dart leads to
  std::vector<int> signs_;   ///< 0 for a crossing that is gone
  int circles_ = 0;          ///< components without a crossing
};

/// The same link with fewer crossings, since the library's time and memory grow exponentially with them. Strands slide
/// about at random as long as that brings new loops and overlaps to light.
Diagram simplified(Diagram diagram) {
  constexpr int kTriesForEachDart = 300;
  std::minstd_rand random;
  while (true) {
    PlaneDiagram plane(diagram);
    bool smaller = false;
    for (int dart = 0; dart < plane.darts(); ++dart) smaller |= plane.untangle(dart);
    for (long tries = long(kTriesForEachDart) * plane.darts(); tries > 0 && !smaller; --tries) {
      const int dart = int(random() % plane.darts());
      smaller = plane.untangle(dart);
      plane.slide(dart);
    }
    if (!smaller) return diagram;
    diagram = plane.diagram();
  }
}

/// Coefficients by the powers of M and L.
using Polynomial = std::map<std::pair<int, int>, long>;

Polynomial operator*(const Polynomial& a, const Polynomial& b) {
  Polynomial product;
  for (const auto& [power, c] : a)
    for (const auto& [other, d] : b) product[{power.first + other.first, power.second + other.second}] += c * d;
  std::erase_if(product, [](const auto& term) { return term.second == 0; });
  return product;
}

/// The components that hang together by crossings. The library can't have others in one diagram.
std::vector<Diagram> pieces_of(const Diagram& diagram) {
  const int n = int(diagram.components.size());
  std::vector<int> piece(n);
  std::iota(piece.begin(), piece.end(), 0);
  std::map<int, int> first_component;
  for (int k = 0; k < n; ++k)
    for (const Passage& passage : diagram.components[k]) {
      const int from = piece[k], to = piece[first_component.try_emplace(passage.crossing, k).first->second];
      for (int& p : piece) p = p == from ? to : p;
    }
  std::map<int, Diagram> pieces;
  for (int k = 0; k < n; ++k) {
    Diagram& part = pieces[piece[k]];
    part.components.push_back(diagram.components[k]);
    for (const Passage& passage : diagram.components[k])
      part.signs[passage.crossing] = diagram.signs.at(passage.crossing);
  }
  std::vector<Diagram> result;
  for (auto& [number, part] : pieces) result.push_back(std::move(part));
  return result;
}

/// By Euler's formula.
bool lies_in_plane(const Diagram& piece) {
  return piece.signs.empty() || PlaneDiagram(piece).count_faces() == std::ssize(piece.signs) + 2;
}

[[noreturn]] void give_up(const char* reason) {
  std::puts(reason);
  std::exit(1);
}

void bound_memory() {
  constexpr unsigned long kMostBytes = 1UL << 30;
  GC_init();
  GC_set_max_heap_size(kMostBytes);
  GC_set_warn_proc(GC_ignore_warn_proc);
  GC_set_oom_fn([](std::size_t) -> void* { give_up("The link is too tangled: it needs more than 1 GB of memory."); });
}

Polynomial polynomial_of_piece(const Diagram& diagram) {
  if (diagram.signs.empty()) return {{{0, 0}, 1}};
  std::map<int, int> numbers;
  for (const auto& [id, sign] : diagram.signs) numbers.emplace(id, int(numbers.size()));
  std::string text = std::to_string(diagram.components.size());
  const auto add = [&](int a, int b) { text += " " + std::to_string(a) + " " + std::to_string(b); };
  for (const auto& component : diagram.components) {
    text += " " + std::to_string(component.size());
    for (const Passage& passage : component) add(numbers[passage.crossing], passage.side);
  }
  for (const auto& [id, sign] : diagram.signs) add(numbers[id], sign);
  const Poly* answer = homfly(text.data());
  Polynomial polynomial;
  for (const Term* term = answer->term; term != answer->term + answer->len; ++term)
    if (term->coef != 0) polynomial[{term->m, term->l}] = term->coef;
  return polynomial;
}

long power(long base, long exponent, long prime) {
  long result = 1;
  for (; exponent > 0; exponent /= 2, base = long(__int128(base) * base % prime))
    if (exponent % 2) result = long(__int128(result) * base % prime);
  return result;
}
/// Every polynomial is 1 where L + L^-1 + M = 0. One whose coefficients didn't fit into a long is not: this looks at
/// one such place, modulo a prime.
bool is_sound(const Polynomial& polynomial) {
  constexpr long kPrime = (1L << 61) - 1, L = 123456789012345677;
  const long M = kPrime - (L + power(L, kPrime - 2, kPrime)) % kPrime;
  const auto to = [](long base, int n) { return power(base, n < 0 ? kPrime - 1 + n : n, kPrime); };
  __int128 sum = 0;
  for (const auto& [powers, c] : polynomial)
    sum = (sum + __int128(to(M, powers.first)) * to(L, powers.second) % kPrime * (c % kPrime)) % kPrime;
  return (sum + kPrime) % kPrime == 1;
}

std::string text_of(const Polynomial& polynomial) {
  std::string text;
  for (const auto& [power, c] : polynomial) {
    text += c < 0 ? (text.empty() ? "- " : " - ") : (text.empty() ? "" : " + ");
    if (std::labs(c) != 1 || power == std::pair(0, 0)) text += std::to_string(std::labs(c));
    for (const auto& [letter, n] : {std::pair("M", power.first), std::pair("L", power.second)})
      if (n != 0) text += letter + (n == 1 ? std::string() : "^" + std::to_string(n));
  }
  return text;
}

}  // namespace

int main(int count, char** words) {
  const std::string last = count > 1 ? words[count - 1] : "-stdin";
  std::istringstream argument(last);
  Diagram diagram;
  if (!read_diagram(last.starts_with('-') ? std::cin : argument, diagram)) {
    std::fputs("homfly: this is not the diagram of a link\n", stderr);
    return 1;
  }
  const std::vector<Diagram> pieces = pieces_of(simplified(diagram));
  // Only now: crossings of strands that lie on each other do no harm when they go as overlaps.
  if (!std::ranges::all_of(pieces, lies_in_plane))
    give_up("The crossings make no plane diagram: strands lie on each other.");
  bound_memory();
  Polynomial polynomial = polynomial_of_piece(pieces[0]);
  const Polynomial apart{{{-1, -1}, -1}, {{-1, 1}, -1}};  // of two separate circles
  for (std::size_t i = 1; i < pieces.size(); ++i) polynomial = polynomial * apart * polynomial_of_piece(pieces[i]);
  if (!is_sound(polynomial)) give_up("The coefficients are too large.");
  std::printf("The polynomial is:\n%s\n", text_of(polynomial).c_str());
}
