/*
 * Turns a braid word into beads. braid_parse unifies the brackets and writes the missing signs,
 * read_and_build multiplies powers and groups out to a plain row of generators, build checks them
 * and finds how many strings they need, and braid_to_knot lays each strand by chaining ready-made
 * strokes. The strokes are shared state that braid_parse replaces before anything is built; a
 * direct call of braid_to_knot uses what was set last, or the round ones from the start.
 */
#include "construct/links/braid_words.h"

#include <algorithm>
#include <cctype>
#include <string_view>
#include <vector>

#include "construct/shaping/construction.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

namespace {

/// What a strand does while two strands cross: it moves to the left, to the right, or keeps its place. Every curve
/// begins at the strand's last bead.
struct BraidTemplateSet {
  std::vector<Vector3> left, right, straight;
};

// These match the strokes: the right one runs from x = -5 to 0.000056, and all of them from y =
// 4.6 to -4.6. If one is changed without the other, strands miss their places.
const Vector3 kStringSpace{5.000056, 0, 0}, kStep{0, -9.2, 0};

BraidTemplateSet make_strokes(char quality) {
  BraidTemplateSet strokes;
  if (quality == 'c' || quality == 'r') {
    strokes = {{{5.000056, 4.6, 0}, {2.499956, 0, 0.600013}, {0, -4.6, 0}},
               {{-5, 4.6, 0.000013}, {-2.500044, 0, -0.6}, {0.000056, -4.6, 0.000013}},
               {{0, 4.6, 0}, {0, -4.6, 0}}};
    // Divides the last edge of the right stroke; the new point lies midway between its neighbours.
    if (quality == 'r') strokes.right.insert(strokes.right.end() - 1, {-1.25, -2.3, -0.3});
  } else {
    strokes = {{{5.000056, 4.6, 0},
                {5.000056, 3.500025, 0},
                {4.70005, 2.249975, 0.10005},
                {3.899938, 1.000069, 0.199956},
                {2.499956, 0, 0.600013},
                {1.099975, -1.000069, 0.199956},
                {0.300006, -2.249975, 0.10005},
                {0, -3.500025, 0},
                {0, -4.6, 0}},
               {{-5, 4.6, 0.000013},
                {-5, 3.500025, 0.000013},
                {-4.699994, 2.249975, -0.100038},
                {-3.900025, 1.000069, -0.199944},
                {-2.500044, 0, -0.6},
                {-1.100062, -1.000069, -0.199944},
                {-0.29995, -2.249975, -0.100038},
                {0.000056, -3.500025, 0.000013},
                {0.000056, -4.6, 0.000013}},
               {{0, 4.6, 0}, {0, 2.3, 0}, {0, 0, 0}, {0, -2.3, 0}, {0, -4.6, 0}}};
  }
  for (auto* stroke : {&strokes.left, &strokes.right, &strokes.straight}) {
    // Strokes become offsets from the bead where they begin, and the first point, by then zero, is
    // dropped because that bead exists already. start has to be a copy, since the loop changes the
    // front itself.
    const Vector3 start = stroke->front();
    for (Vector3& point : *stroke) point -= start;
    stroke->erase(stroke->begin());
  }
  return strokes;
}

BraidTemplateSet strokes = make_strokes('l');

bool is_letter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}
/// The strings at this place and the next one cross; far away for a letter that crosses none.
int first_string(char generator) {
  // `C` gives 2, like `c`. With -2, neither this place nor the next one, -1, is that of a strand,
  // as places start at 0; an answer of -1 would send strand 0 to the left.
  return is_letter(generator) ? (generator | 0x20) - 'a' : -2;
}

bool too_many_beads() {
  return report_failure(text_printf("!too many beads in braid, limit is %d", kMostBeads));
}

bool build(const std::string& generators, int fewest_strings) {
  int strings = fewest_strings;
  for (char c : generators) {
    if (!is_letter(c) && c != '0') return report_failure("!syntax error in braid word");
    // `B` crosses places 1 and 2 and so needs three strings.
    strings = std::max(strings, is_letter(c) ? first_string(c) + 2 : 1);
  }
  // `a^0` leaves no generators, and strings is still -1 if no number was asked for: the braid is
  // then empty.
  if (!braid_to_knot(std::max(strings, 0), generators)) return false;
  if (par.verbose >= 2)
    output_textf("%d string braid with %d generators (%d beads)\n%s\n", link.component_count, int(generators.size()),
                 link.bead_count, generators.c_str());
  return true;
}

bool braid_error(const char* text) {
  output_textf(" *** Braid error: %s\n", text);
  return false;
}

/// Writes a '*' wherever a product has no sign.
std::string with_products(std::string_view word) {
  std::string text;
  for (std::size_t i = 0; i < word.size(); ++i) {
    text += word[i];
    const char next = i + 1 < word.size() ? word[i + 1] : '\0';
    // `c^3aB(cd)^3` becomes `c^3*a*B*(c*d)^3`. A digit gets no sign, because it may belong to a
    // power, so a '0' behind a letter needs a written '*'.
    if ((is_letter(next) || next == '(') && word[i] != '(' && word[i] != '^' && word[i] != '*') text += '*';
  }
  return text;
}

/// Writes out a word with products, powers and brackets, and builds it as soon as it is complete: what follows a
/// complete word is reported, but doesn't take the braid back.
bool read_and_build(std::string_view word, int fewest_strings) {
  constexpr int kDeepest = 10'000;
  // The state of one open bracket, or of the whole word at the bottom. factor is the latest factor
  // alone, since a '^' applies to nothing before it.
  struct Level {
    std::string product, factor;
  };
  std::vector<Level> levels(1);
  bool wants_factor = true;
  long letters = 0;  // of all levels
  for (std::size_t i = 0; i < word.size(); ++i) {
    const char c = word[i];
    if (wants_factor) {
      if (c == '(') {
        if (std::ssize(levels) > kDeepest) return braid_error("parser stack overflow");
        levels.emplace_back();
      } else if (is_letter(c) || std::isdigit(static_cast<unsigned char>(c))) {
        levels.back().factor = c;
        ++letters;
        wants_factor = false;
      } else {
        return braid_error("parse error");
      }
    } else if (c == '*') {
      levels.back().product += levels.back().factor;
      wants_factor = true;
    } else if (c == '^') {
      long power = 0;
      const std::size_t digits = i + 1;
      // The cap keeps a long row of digits from overflowing.
      for (; i + 1 < word.size() && std::isdigit(static_cast<unsigned char>(word[i + 1])); ++i)
        power = std::min<long>(10 * power + word[i + 1] - '0', kMostBeads);
      if (i + 1 == digits) return braid_error("parse error");
      std::string& factor = levels.back().factor;
      // In `(cd)^3` letters goes from 2 to 6. It is checked before the factor is repeated, so that
      // nested powers can't exhaust the memory.
      letters += (power - 1) * long(factor.size());
      if (letters > kMostBeads) return too_many_beads();
      const std::string once = std::move(factor);
      factor.clear();
      for (long n = 0; n < power && !once.empty(); ++n) factor += once;
    } else if (c == ')' && levels.size() > 1) {
      std::string value = levels.back().product + levels.back().factor;
      levels.pop_back();
      levels.back().factor = std::move(value);
    } else {
      // A ')' without its '(' lands here too.
      if (levels.size() > 1) return braid_error("parse error");
      const bool built = build(levels[0].product + levels[0].factor, fewest_strings);
      braid_error("parse error");
      return built;
    }
  }
  // Catches an empty word as well, and one that ends in '*' or '('.
  if (wants_factor || levels.size() > 1) return braid_error("parse error");
  return build(levels[0].product + levels[0].factor, fewest_strings);
}

void braid_write_tex(std::string_view word, const BraidTeX& tex) {
  OutputFile file(add_extension(".tex", tex.file), true);
  if (!file) return;
  std::string text = "\\def\\" + tex.macro + "{$ ";
  for (std::size_t i = 0; i < word.size(); ++i) {
    const char c = word[i];
    const bool inverse = c >= 'A' && c <= 'Z';
    if (c == '(' || c == ')') {
      text += c;
    } else if (c == '*') {
      text += " \\relax ";
    } else if (is_letter(c)) {
      text += "\\sigma_{" + std::to_string(first_string(c) + 1) + "}";
      // An inverse with a power leaves its sign to the '^' branch: `A` gives ^{-1}, `A^3` gives
      // ^{-3}.
      if (inverse && (i + 1 == word.size() || word[i + 1] != '^')) text += "^{-1} ";
    } else if (c == '^') {
      text += i > 0 && word[i - 1] >= 'A' && word[i - 1] <= 'Z' ? "^{-" : "^{";
      while (i + 1 < word.size() && std::isdigit(static_cast<unsigned char>(word[i + 1]))) text += word[++i];
      text += "}";
    }
  }
  file.write(text + " $}\n");
  if (file.commit()) output_textf("TeX written to file `%s'.\n", file.path().c_str());
}

}  // namespace

bool braid_parse(char quality, int fewest_strings, std::string word, const std::optional<BraidTeX>& tex) {
  strokes = make_strokes(quality);
  std::erase(word, ' ');
  for (char& c : word) c = c == '[' ? '(' : c == ']' ? ')' : c == '@' ? '^' : c;
  const std::string complete = with_products(word);
  if (par.Debug) {
    output_textf("quality = %c, nstr = %d ", quality, fewest_strings);
    if (tex) output_textf("TeXfile = %s, TeXmacro = %s", tex->file.c_str(), tex->macro.c_str());
    output_textf("\nBraid word: %s\nPreprocessed: %s\n", word.c_str(), complete.c_str());
  }
  const bool built = read_and_build(complete, fewest_strings);
  if (tex) braid_write_tex(word, *tex);
  return built;
}

// Needs at least as many strings as the generators cross, which build makes sure of; with fewer, a
// crossing lacks a strand and the bead count is wrong.
bool braid_to_knot(int strings, const std::string& generators) {
  const long straight = long(strokes.straight.size());
  long beads = strings;
  // Has to agree with what the loop below writes. Round crossings have 8 beads and straight
  // strokes 4, so `aB` on three strings takes 3 + 2 * (12 + 16 - 8) = 43.
  for (char c : generators) {
    beads += strings * straight;
    if (is_letter(c)) beads += long(strokes.left.size() + strokes.right.size()) - 2 * straight;
  }
  if (beads > kMostBeads) return too_many_beads();
  if (!start_construction(beads, strings, true)) return false;

  const ManyChanges one_change;
  // Centres the braid: with three strings and two generators the first strand starts near (-5,
  // 9.2, 0), and all end at y = -9.2.
  const Vector3 origin = -0.5 * (kStringSpace * (strings - 1) + kStep * double(generators.size()));
  if (par.Debug)
    for (const auto& [name, v] : {std::pair("hspace", kStringSpace), {"vspace", kStep}, {"origin", origin}})
      std::printf("%s is %.3f %.3f %.3f\n", name, v.x, v.y, v.z);
  for (int s = 0; s < strings; ++s) {
    // Beads are written straight into the link behind those already counted, so a strand relies on
    // add_component having counted the one before.
    Vector3* bead = &link.position[link.bead_count];
    const Vector3* first = bead;
    *bead = origin + double(s) * kStringSpace;
    int place = s;
    for (char c : generators) {
      const int crossing = first_string(c);
      const bool to_right = place == crossing, to_left = place == crossing + 1;
      // For a small letter the strand going left passes at z = 0.6 and the one going right at
      // -0.6; a capital mirrors this.
      const double height = c >= 'A' && c <= 'Z' ? -1 : 1;
      const Vector3 start = *bead;
      for (const Vector3& point : to_right ? strokes.right : to_left ? strokes.left : strokes.straight)
        *++bead = {start.x + point.x, start.y + point.y, height * (start.z + point.z)};
      place += to_right - to_left;
    }
    add_component(int(bead - first) + 1, false);
  }
  // Without strands the loop has added nothing, so the change is announced here.
  if (strings == 0) knot_changed();
  return true;
}

}  // namespace vortikal
