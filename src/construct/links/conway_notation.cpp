/*
 * Translates a symbol in Conway's notation into the postfix program of the tangle calculator. One
 * pass reads the polyhedron in front and counts the dots, the next spells out products and tangles
 * that were left out, and a precedence parser then puts the operands before their signs. The
 * letter of the polyhedron goes last. A failure prints a message and comes back as nullopt.
 */
#include "construct/links/conway_notation.h"

#include <algorithm>
#include <cctype>
#include <vector>

#include "core/output.h"

namespace vortikal {

namespace {

// The first entry is the plain case: a symbol without stars or dots, such as "22", gets 1 vertex
// and 1 star. Letters must differ, since a lookup stops at the first match.
constexpr BasicPolyhedron kPolyhedra[] = {{'N', 1, 1},  {'S', 3, 1},  {'a', 6, 1}, {'b', 6, 2},
                                          {'c', 6, 3},  {'f', 8, 1},  {'g', 9, 1}, {'h', 10, 1},
                                          {'j', 10, 2}, {'k', 10, 3}, {'m', 11, 1}};

constexpr int kDeepest = 10'000;  ///< brackets within brackets

std::nullopt_t complain(const char* text) {
  output_textf("conway: %s\n", text);
  return std::nullopt;
}

bool is_digit(char c) {
  return c >= '0' && c <= '9';
}
/// The atoms that may stand beside each other without a sign between them.
bool is_factor(char c) {
  return is_digit(c) || (c >= 'A' && c <= 'L');
}

/// What stands before the tangles, as in "8*", ".2" or nothing at all.
struct Prefix {
  int vertices = 0, stars = 0, dots = 0;
  std::size_t length = 0;
};

// Digits belong to the prefix only with stars behind them. Dots without stars mean 6*, or 6** when
// the symbol begins with a dot, which then doesn't count as a separator: ".2" gives 6 vertices, 2
// stars, 0 dots and length 1.
std::optional<Prefix> read_prefix(std::string_view symbol) {
  Prefix prefix;
  prefix.dots = int(std::count(symbol.begin(), symbol.end(), '.') + 2 * std::count(symbol.begin(), symbol.end(), ':'));
  if (symbol.starts_with('*')) return complain("Invalid polyhedron specification");
  const std::size_t digits = std::min(symbol.find_first_not_of("0123456789"), symbol.size());
  const std::size_t stars = std::min(symbol.find_first_not_of('*', digits), symbol.size()) - digits;
  if (digits > 0 && stars > 0) {
    // The cap keeps a long row of digits from overflowing; no entry of the table has 1000
    // vertices, so such a symbol is still refused.
    for (char c : symbol.substr(0, digits)) prefix.vertices = std::min(10 * prefix.vertices + c - '0', 1000);
    prefix.stars = int(std::min<std::size_t>(stars, 1000));
    prefix.length = digits + stars;
  } else if (prefix.dots == 0) {
    prefix.vertices = prefix.stars = 1;
  } else {
    prefix.vertices = 6;
    prefix.stars = 1;
    if (symbol.starts_with('.')) {
      prefix.stars = 2;
      --prefix.dots;
      prefix.length = 1;
    }
  }
  // Each vertex takes one tangle, and n dots separate n + 1 of them. This also keeps the number of
  // missing tangles from falling below 0.
  if (prefix.dots >= prefix.vertices) return complain("Too many dots for indicated polyhedron type");
  return prefix;
}

/// Writes down what the notation leaves out: products, tangles 1 between dots and at the vertices that are not named.
std::string complete(std::string_view tangles, int missing) {
  std::string text;
  bool separated = true;  // a dot at the very beginning follows a tangle 1, too
  for (std::size_t i = 0; i < tangles.size(); ++i) {
    const char c = tangles[i] == '[' ? '(' : tangles[i] == ']' ? ')' : tangles[i];
    const char next = i + 1 < tangles.size() ? tangles[i + 1] : '\0';
    // A colon is two dots with a tangle 1 between them: "2:3" becomes "2.1.3". A dot or colon at
    // the very end is copied as it is, and the parser refuses it.
    if (next && (c == '.' || c == ':')) {
      if (separated) text += '1';
      text += c == ':' ? ".1." : ".";
      separated = true;
      continue;
    }
    const bool opens = next == '(' || next == '[';
    if (c == '-' && opens && text.ends_with(')')) text += '*';  // "(3,2)-(2,2)"
    // A minus in front belongs to what follows, so no product sign may come between. Elsewhere it
    // belongs to the operand before it: "2-2" becomes "2-*2".
    const bool in_front = c == '-' && (text.empty() || std::string_view(".,(*").find(text.back()) != std::string::npos);
    text += c;
    separated = false;
    if (in_front) continue;
    const bool ends_factor = is_factor(c) || c == ')' || c == '+' || c == '-';
    if (ends_factor && (is_factor(next) || opens)) text += '*';
  }
  if (text.empty()) text = "1";
  for (int i = 0; i < missing; ++i) text += ".1";
  return text;
}

/// Turns the completed notation into calculator operations, the operands before their operator.
class Parser {
 public:
  // While `wants_operand` is false there is at least one finished operand, so `operands_.back()`
  // exists. "2*1,2" comes out as "21*r2r#".
  std::optional<std::string> parse(std::string_view text) {
    bool wants_operand = true;
    for (char c : text) {
      if (std::isspace(static_cast<unsigned char>(c))) continue;
      if (wants_operand) {
        if (c == '(') {
          if (std::ssize(signs_) >= kDeepest) return complain("parser stack overflow");
          signs_.push_back(c);
        } else if (c == '-') {
          signs_.push_back(kMirror);
        } else if (is_factor(c) || c == 'i') {
          operands_.push_back({c});
          wants_operand = false;
        } else {
          return complain("parse error");
        }
      } else if (c == '+' || c == '-') {
        // A sign behind an operand applies to the whole product before it: "2*1+" gives "21*+".
        reduce(binding(c));
        operands_.back() += c;
      } else if (c == '*' || c == ',' || c == '.') {
        reduce(binding(c));
        signs_.push_back(c);
        wants_operand = true;
      } else if (c == ')') {
        reduce(0);
        if (signs_.empty()) return complain("parse error");
        signs_.pop_back();
        operands_.back() += kGroupEnd;
      } else {
        return complain("parse error");
      }
    }
    if (wants_operand) return complain("parse error");
    reduce(0);
    if (!signs_.empty()) return complain("parse error");
    std::erase(operands_.back(), kGroupEnd);
    return operands_.back();
  }

 private:
  /// Keeps a following ',' from joining the group as one more member.
  static constexpr char kGroupEnd = 'n';
  static constexpr char kMirror = 'z';  ///< a minus in front, as in "-20"

  // A minus in front binds less than a product, so "-20", completed to "-2*0", mirrors the whole
  // product and gives "20*z".
  static int binding(char sign) {
    return sign == '*' ? 4 : sign == '+' || sign == '-' || sign == kMirror ? 3 : sign == ',' ? 2 : sign == '.' ? 1 : 0;
  }
  /// Applies the waiting signs that bind at least as much, back to the last open bracket.
  void reduce(int strength) {
    // Equal strength is enough, which groups from the left: "2*2*2" gives "22*2*".
    while (!signs_.empty() && signs_.back() != '(' && binding(signs_.back()) >= strength) {
      if (signs_.back() == kMirror) {
        operands_.back() += kMirror;
        signs_.pop_back();
        continue;
      }
      const std::string second = std::move(operands_.back());
      operands_.pop_back();
      std::string& first = operands_.back();
      if (signs_.back() == ',') {
        // The first member gets an 'r' of its own, while a list that ends in "r#" just takes one
        // more: "3,2,2" gives "3r2r#2r#". Because of the group mark "(3,2),2" gives "3r2r#r2r#"
        // instead.
        if (first.size() < 3 || !first.ends_with("r#")) first += 'r';
        first += second + "r#";
      } else {
        first += second;
        if (signs_.back() == '*') first += '*';
      }
      signs_.pop_back();
    }
  }

  std::vector<std::string> operands_;
  std::vector<char> signs_;
};

}  // namespace

std::string BasicPolyhedron::name() const {
  return std::to_string(vertices) + std::string(std::size_t(stars), '*');
}

std::span<const BasicPolyhedron> basic_polyhedra() {
  return kPolyhedra;
}

int lookup_basic_polyhedron(char letter, std::string* name) {
  for (const BasicPolyhedron& polyhedron : kPolyhedra) {
    if (polyhedron.letter != letter) continue;
    if (name) *name = polyhedron.name();
    return polyhedron.vertices;
  }
  return 0;
}

// An empty symbol counts as the tangle 1 and gives "1N".
std::optional<std::string> conway_to_tcalc(std::string_view symbol) {
  const std::optional<Prefix> prefix = read_prefix(symbol);
  if (!prefix) return {};
  const auto polyhedron = std::find_if(std::begin(kPolyhedra), std::end(kPolyhedra), [&](const BasicPolyhedron& p) {
    return p.vertices == prefix->vertices && p.stars == prefix->stars;
  });
  if (polyhedron == std::end(kPolyhedra)) return complain("Unknown polyhedron.");
  std::optional<std::string> result =
      Parser().parse(complete(symbol.substr(prefix->length), prefix->vertices - prefix->dots - 1));
  if (result) *result += polyhedron->letter;
  return result;
}

}  // namespace vortikal
