/*
 * Places torus knots and links on a torus, and finds p and q for a place in the list by crossing
 * number. construct_torus_knot reduces the signs to a mirror image, splits the link into equal
 * components, settles the beads for each and adds them one after another. The pair of waves for
 * the meridian is a setting shared by the whole program: it stays until set_torus_function changes
 * it or a reset brings back sine and cosine, and torus_cosine reads it at each call.
 */
#include "construct/links/torus.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>
#include <tuple>

#include "command/command.h"
#include "command/harmless.h"
#include "command/meta.h"
#include "command/reset.h"
#include "construct/shaping/construction.h"
#include "construct/shaping/strands.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "core/waves.h"

namespace vortikal {

namespace {

double ssaw_chirp_wave(double x) {
  // The arcsine of a sine is a zigzag between -pi / 2 and pi / 2, and the factor brings it to -1
  // to 1. The square in the argument makes the zigzags ever narrower as x grows.
  return 2 / kPi * std::asin(std::sin(x * x));
}
double csaw_chirp_wave(double x) {
  return 2 / kPi * std::asin(std::sin(x * x + kPi / 2));
}

struct TorusFunctionPair {
  double (*cosine)(double);
  double (*sine)(double);
};
const TorusFunctionPair kPairs[] = {
    {std::cos, std::sin}, {csaw_wave, ssaw_wave}, {csquare_wave, ssquare_wave}, {csaw_chirp_wave, ssaw_chirp_wave}};
const TorusFunctionPair* waves = &kPairs[0];

/// How many pairs 2 <= p <= q have (p - 1) q <= most.
long count_pairs(long most) {
  long count = 0;
  // d stands for p - 1, and q runs from d + 1 to most / d. For most = 6, d = 1 gives 5 pairs and d
  // = 2 gives one, (3, 3), which makes 6.
  for (long d = 1; d * (d + 1) <= most; ++d) count += most / d - d;
  return count;
}

/// For each component. Slender and thick tori need more, but never so many times as many.
long usual_beads(long p, long q) {
  // A (2, 3) knot gets 2 + 3 + 9 + 10 = 24 beads.
  return std::labs(p) + std::labs(q) + 3 * std::max(std::labs(p), std::labs(q)) + 10;
}
constexpr long kSurelyEnough = 20;

void torus_command(const CommandWords& line) {
  const int count = line.count();
  if (match_abbrev(line.word(1), "function")) return set_torus_function(line.integer(2));
  if (count > 7) return report_message("!incorrect number of arguments");
  int p, q = line.integer(2);
  if (line.word(1) == "number" && count >= 2) {
    std::tie(p, q) = numbered_torus_knot(q);
  } else {
    p = line.integer(1);
    if (p == 0) p = random_int_range(2, 8);
    if (std::labs(p) > kMostBeads || std::labs(q) > kMostBeads) return report_message("!bad value for parameter");
    // p has been settled by now, so that a random q can be drawn from p to 3p.
    if (q == 0) q = random_int_range(p, 3 * p);
  }
  // Stays empty unless word 4 is given. After that, sizes left out of the line take the current
  // parameters, through the defaults of TorusSize.
  std::optional<TorusSize> size;
  if (count >= 4) {
    size = TorusSize{.R = line.real(4)};
    if (count >= 5) size->d = line.real(5);
    if (count >= 6) size->phi = line.real(6);
    if (count >= 7) size->rot = line.real(7);
  }
  construct_torus_knot(p, q, count >= 3 ? std::optional(line.integer(3)) : std::nullopt, size);
}

}  // namespace

void set_torus_function(int choice) {
  if (choice < 0 || choice >= std::ssize(kPairs)) return report_messagef("!unknown option `%d'", choice);
  waves = &kPairs[choice];
}
double torus_cosine(double x) {
  return waves->cosine(x);
}

void construct_torus_knot(int p, int q, std::optional<int> beads, const std::optional<TorusSize>& given) {
  const TorusSize size = given.value_or(TorusSize{});
  const long P = std::labs(p), Q = std::labs(q);
  if (P == 0 || Q == 0 || (size.R == 0 && size.d == 0)) return report_message("!bad value for parameter");
  const long components = std::gcd(P, Q);
  // Together with a given size, a number below 1 does not mean `as needed`; it is then refused
  // below as too few beads.
  const bool as_needed = !beads || (*beads < 1 && !given);
  // The number is meant for the whole link: 200 beads for (4, 6), which has two components, are
  // 100 each.
  long each = beads.value_or(par.N_torus) / components;
  if (as_needed) each = std::max({each, usual_beads(p, q), beads && *beads < 0 ? long(par.N_torus) : 0});
  if (each < 3) return report_message("!less than 3 beads per component");

  // Only the absolute values enter the curve. Opposite signs of p and q turn z over, which gives
  // the mirror image.
  const double side = (p < 0) == (q < 0) ? 1 : -1;
  // Every component runs once around the same closed curve, turned so that the copies lie evenly on the torus.
  const auto place = [=](int k, double part) -> Vector3 {
    // For (4, 6), part from 0 to 1 moves t by pi, which is 3 turns of the meridian and 2 about the
    // axis, so each component is a (2, 3) knot. The second one is turned by 360 / 6 = 60 degrees.
    const double turn = size.rot * kDegree + 2 * kPi * k / double(Q), t = 2 * kPi * (k + part) / double(components);
    const double meridian = size.phi * kDegree + double(Q) * t, longitude = turn + double(P) * t;
    const double r = size.R + size.d * torus_cosine(meridian);
    return {r * std::cos(longitude), r * std::sin(longitude), side * size.d * waves->sine(meridian)};
  };
  // When the tube has no thickness or reaches the axis, strands can meet, and no number of beads
  // would keep them apart.
  const bool meets_itself = size.d == 0 || std::fabs(size.d) >= std::fabs(size.R);
  if (as_needed && !meets_itself) each = enough_beads(int(components), each, place);
  const ManyChanges together;
  if (!start_construction(each * components, components)) return;

  link.name = components == 1 ? "torus knot" : text_printf("%ld-component torus link", components);
  link.name += text_printf(" (%d, %d)", p, q);
  if (par.verbose) {
    output_textf("Constructing %s", link.name.c_str());
    if (given) output_textf(" (%ld beads, R = %f, d = %f)", each * components, size.R, size.d);
    output_text("\n");
  }

  for (int k = 0; k < components; ++k) {
    // Taken anew for each component, because add_component moves link.bead_count past the beads
    // just placed.
    Vector3* bead = &link.position[link.bead_count];
    for (long i = 0; i < each; ++i) bead[i] = place(k, double(i) / double(each));
    add_component(int(each), true);
  }
  if (meets_itself)
    output_text("the torus runs into itself: this may be another knot\n");
  else if (waves->cosine == csaw_chirp_wave)
    output_text("this meridian doesn't close: this may be another knot\n");
  if (!as_needed && each < kSurelyEnough * usual_beads(p, q)) tell_too_few_beads(int(components), int(each), place);
  meta_clear();
}

std::pair<int, int> numbered_torus_knot(int n) {
  if (n < 1) {
    const int p = random_int_range(2, 8);
    return {p, random_int_range(p + 1, 3 * p)};
  }
  if (n == 1) return {1, 1};
  // count_pairs(low) < n - 1 <= count_pairs(high) holds throughout. It is true at the start
  // because the pairs with p = 2 alone are n in number up to n + 1.
  long low = 1, high = n + 1L;  // the crossing number lies above low, up to high
  while (high - low > 1) {
    const long middle = (low + high) / 2;
    (count_pairs(middle) < n - 1 ? low : high) = middle;
  }
  // Counts through the divisors d of the crossing number, where p = d + 1 and q = high / d. For n
  // = 7 the search ends at high = 6 with 4 pairs below it, so the second divisor, 2, is taken and
  // gives (3, 3).
  long left = n - 1 - count_pairs(low), d = 0;
  while (left > 0)
    if (high % ++d == 0) --left;
  return {int(d + 1), int(high / d)};
}

std::pair<int, int> construct_numbered_torus_knot(int n) {
  const auto [p, q] = numbered_torus_knot(n);
  const Kept panic(par.panic, 0), replaces(par.new_link, 1);
  // 0 beads without a size asks for as many as the knot needs.
  construct_torus_knot(p, q, 0);
  return {p, q};
}

void register_torus_commands() {
  register_command("torus,toru", torus_command, only_numbers);
  add_reset_hook(ResetStep::Constructions, [] { set_torus_function(0); });
}

}  // namespace vortikal
