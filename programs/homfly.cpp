// The HOMFLY-PT polynomial of a link. Its diagram comes as an argument or on the standard input: the number of
// components; for each one the number of its passages and these in order, a crossing and 1 above or -1 below; then
// every crossing with its sign. The options -stdin, -quiet and -vx ask for what it does anyway.
//
// The variables L and M are those of L P(+) + L^-1 P(-) + M P(0) = 0.

#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <map>
#include <numeric>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

extern "C" {
#include <homfly.h>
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
  const std::vector<Diagram> pieces = pieces_of(diagram);
  Polynomial polynomial = polynomial_of_piece(pieces[0]);
  const Polynomial apart{{{-1, -1}, -1}, {{-1, 1}, -1}};  // of two separate circles
  for (std::size_t i = 1; i < pieces.size(); ++i) polynomial = polynomial * apart * polynomial_of_piece(pieces[i]);
  if (!is_sound(polynomial)) {
    std::puts("The coefficients are too large.");
    return 1;
  }
  std::printf("The polynomial is:\n%s\n", text_of(polynomial).c_str());
}
