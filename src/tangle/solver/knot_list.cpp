/*
 * Builds the list of two-bridge knots once, at the first call of RationalKnotList, and looks up
 * fractions in it. Maker fills fixed ranges of slots: for three to ten crossings from a table of
 * symbols, for 11 to 13 by enumerating sequences. A knot is kept under one chosen fraction and its
 * mirror image, if different, under another. check_for_rational also accepts a knot's other
 * fractions, while knot_name and knot_load_command look for exactly the one in the list.
 */
#include "tangle/solver/knot_list.h"

#include <algorithm>
#include <set>
#include <string_view>
#include <utility>

#include "core/output.h"
#include "core/strings.h"
#include "tangle/solver/rational.h"
#include "tangle/solver/solver_state.h"
#include "tangle/solver/tangle_zoo.h"

namespace vortikal {

namespace {

/// Conway's notation of the two-bridge knots in the order of the published tables. A number in brackets is the
/// determinant of a knot that isn't one. A star tells that the knot's file holds the mirror image of the symbol's
/// chosen fraction. tools/make-fractions.py writes ConwayFractions.txt from this table.
struct TableRow {
  int crossings, first_slot;
  std::string_view symbols;
};
constexpr TableRow kTable[] = {
    {3, 1, "3"},
    {4, 3, "22"},
    {5, 4, "5 32"},
    {6, 8, "42 312 2112"},
    {7, 16, "7 52 43 313 322* 2212 21112"},
    {8, 32, "62 512 44 413 (21) 332 4112 2312 3113 (27) 3212 2222 31112 22112* (33) (35) (37) (45) (3) (9) (15)"},
    {9, 80,
     "9 72 63 54 513 522* 342* 2412 423* 333 4122 4212 3213 41112 2322 - 21312 3222* 23112 31212 31122 - 22122* - - "
     "311112 "
     "212112 - - - 2111112"},
    {10, 146,
     "82 712 64 613 6112 532* 5212 514 5113 51112 433 4312 4222 42112 4132* 4123 4114 41122* 41113 352* 3412 3313 "
     "33112 3232 32212* 32113 321112 31312 31222 312112 31132* 311122* 311113 2512 2422* 24112* 2332 23122* 22312* "
     "222112 221212 2211112 212212 2121112 21111112"}};
// Slot numbers index the rows of the distance table, so a stored table no longer fits once a knot
// moves to another slot.
constexpr int kFirstOf11 = 277, kFirstOf12 = 459, kFirstOf13 = 800;

// The terms of the continued fraction: 7/3 gives 2, 3 and 7/5 gives 1, 2, 2.
std::vector<int> expansion(int p, int q) {
  std::vector<int> terms;
  for (; q != 0; p = std::exchange(q, p % q)) terms.push_back(p / q);
  return terms;
}
/// Of the two fractions of a knot the one with the smaller expansion.
Fraction chosen_fraction(int p, int q) {
  // 7/3 and 7/5 are one knot, as 3 * 5 = 15 = 1 mod 7. Vectors compare term by term, so 1, 2, 2
  // comes before 2, 3 and 7/5 is chosen.
  const int other = int(Ravelix::BinversemodA(q, p).value());
  return {p, expansion(p, q) < expansion(p, other) ? q : other};
}

class Maker {
 public:
  std::vector<KnotSlot> make() {
    slots_[0] = {1, 1, 0, 1, false};
    for (const TableRow& row : kTable) add_row(row);
    add_enumerated(11, kFirstOf11, true);
    add_enumerated(12, kFirstOf12, false);
    add_enumerated(13, kFirstOf13, false);
    return std::move(slots_);
  }

 private:
  void add(Fraction f, int crossings, int number, bool mirrored) {
    slots_[at_++] = {f.first, f.second, crossings, number, mirrored};
  }
  /// The knot, and its mirror image when that is another one.
  void add_both(Fraction f, int crossings, int number, bool mirrored = false) {
    add(f, crossings, number, mirrored);
    // 5/3 has the mirror 5/2, whose chosen fraction is 5/3 again, so one slot is enough; 3/1 and
    // 3/2 take two.
    const Fraction mirror = chosen_fraction(f.first, f.first - f.second);
    if (mirror != f) add(mirror, crossings, number, !mirrored);
  }
  void add_row(const TableRow& row) {
    at_ = row.first_slot;
    int number = 0;
    for (const std::string& symbol : string_split(row.symbols, " ")) {
      // Counted before the skip: a '-' uses up a number of the table but no slot.
      ++number;
      if (symbol == "-") continue;
      if (symbol[0] == '(') {
        const int determinant = std::stoi(symbol.substr(1));
        for (int hand = 0; hand < 2; ++hand) add({determinant, -3}, row.crossings, number, hand);
        continue;
      }
      std::vector<int> parts;
      for (char c : symbol.substr(0, symbol.find('*'))) parts.push_back(c - '0');
      const Fraction f = fraction_of_sequence(parts);
      add_both(chosen_fraction(f.first, f.second), row.crossings, number, symbol.ends_with('*'));
    }
  }
  void add_enumerated(int crossings, int first_slot, bool mirrors_last) {
    at_ = first_slot;
    std::set<Fraction> seen;
    std::vector<Fraction> mirrors;
    for (std::vector<int>& parts : get_cross_seqs(crossings)) {
      // An outer term of 1 can be added to its neighbour without changing the crossings, so such a
      // sequence repeats a shorter one.
      if (parts.front() < 2 || parts.back() < 2) continue;
      std::reverse(parts.begin(), parts.end());
      const auto [p, q] = fraction_of_sequence(parts);
      // An even p belongs to a link of two components.
      if (p % 2 == 0) continue;
      const Fraction f = chosen_fraction(p, q), mirror = chosen_fraction(p, p - q);
      if (!seen.insert(f).second) continue;
      // With the mirror noted too, a later sequence that gives either hand is skipped.
      seen.insert(mirror);
      if (!mirrors_last) {
        add_both(f, crossings, 0);
        continue;
      }
      // For 11 crossings the mirror images follow after all the knots instead of each behind its
      // own.
      add(f, crossings, 0, false);
      if (mirror != f) mirrors.push_back(mirror);
    }
    for (const Fraction& mirror : mirrors) add(mirror, crossings, 0, true);
  }

  std::vector<KnotSlot> slots_ = std::vector<KnotSlot>(kKnotSlots);
  int at_ = 0;
};

const KnotSlot* slot_with_fraction(int p, int q) {
  const auto& list = RationalKnotList();
  const auto found = std::ranges::find_if(list, [&](const KnotSlot& s) { return s.valid() && s.p == p && s.q == q; });
  return found == list.end() ? nullptr : &*found;
}

}  // namespace

const std::vector<KnotSlot>& RationalKnotList() {
  static const std::vector<KnotSlot> list = Maker().make();
  return list;
}

int check_for_rational(int p, int q) {
  long P = p, Q = q;
  if (P == 0) return -1;
  if (P < 0) P = -P, Q = -Q;
  const auto& list = RationalKnotList();
  for (std::size_t k = 0; k < list.size(); ++k) {
    const KnotSlot& slot = list[k];
    if (!slot.valid()) continue;
    // Comparing products also finds fractions that aren't reduced: 6/2 matches 3/1.
    if (Q * slot.p == P * slot.q) return int(k);
    // The same knot if the two q differ by a multiple of p or their product is 1 mod p: 5/2 finds
    // 5/3, as 2 * 3 - 1 = 5. The sign of a remainder doesn't matter, since only 0 counts.
    if (slot.p == P && ((Q - slot.q) % P == 0 || (Q % P * slot.q - 1) % P == 0)) return int(k);
  }
  return -1;
}

std::optional<std::string> knot_name(int p, int q, bool bracketed) {
  const KnotSlot* slot = slot_with_fraction(p, q);
  if (!slot) return {};
  if (slot->number == 0) return text_printf("S(%d,%d)", p, q);
  // The star appears when just one of the two flags is set; two mirrorings cancel.
  const char* star = slot->mirrored != knot_is_mirrored(p, q) ? "*" : "";
  return text_printf(bracketed ? "%d/%d (%d.%d%s)" : "%d/%d  %d.%d%s", p, q, slot->crossings, slot->number, star);
}

std::string knot_load_command(int p, int q, bool files) {
  const KnotSlot* slot = slot_with_fraction(p, q);
  // Enumerated knots have number 0 and so no name made of crossings and number; they are given as
  // a fraction.
  if (!files || !slot || slot->number == 0) return text_printf("tangle (%d/%d)", p, q);
  return text_printf("load %d.%d%s", slot->crossings, slot->number,
                     slot->mirrored != knot_is_mirrored(p, q) ? ";refl z" : "");
}

}  // namespace vortikal
