/*
 * Changes the numbering of components and of beads. `swap` works on a copy of the scene: reorder
 * rearranges its filaments, and only on success is the copy loaded back as the link. `shift`,
 * `revbeads` and `tsp` work on the link itself: they build a list of old bead numbers in their new
 * order and give it to reorder_beads. Shifting and reversing keep the curve, while `tsp` may join
 * the beads differently and then says so.
 */
#include "construct/shaping/component_order.h"

#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

#include "command/arguments.h"
#include "command/command.h"
#include "command/options.h"
#include "construct/shaping/bead_map.h"
#include "construct/shaping/construction.h"
#include "construct/shaping/nearest_bead.h"
#include "core/belongings.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/scene.h"

namespace vortikal {

namespace {

// swap

double by_edges(const Filament& f) {
  return f.numEdges();
}
double by_length(const Filament& f) {
  return f.length();
}
double by_height(const Filament& f) {
  return f.centroid().z;
}
double by_angle(const Filament& f) {
  return vec_to_cylindrical(f.centroid()).theta;
}
// Gives another number at each call, so a sort by it has to take the key of a filament just once.
double by_chance(const Filament&) {
  return random_int_range(-2'000'000'000, 2'000'000'000);
}

// A way to sort filaments: the number to compare them by, and the text shown when verbose is at
// least 2.
struct SortOrder {
  double (*key)(const Filament&);
  const char* message;
};
// Words with the same key are synonyms.
constexpr OptionWord<SortOrder> kSortOrders[] = {
    {"randomize", {by_chance, "sorting filaments randomly\n"}},
    {"size", {by_edges, "sort by number of edges\n"}},
    {"nbeads", {by_edges, "sort by number of edges\n"}},
    {"nedges", {by_edges, "sort by number of edges\n"}},
    {"length", {by_length, ""}},
    {"zold", {by_height, "slowly sort by minimum z value of centre of mass\n"}},
    {"znew", {by_height, "sort by minimum z value of centre of mass\n"}},
    {"angle", {by_angle, "sorting filaments by angle\n"}}};

/// "+x" or three numbers; false after a message.
bool sortAlongDirection(std::vector<Filament>& filaments, const CommandWords& line) {
  const std::string& axis = line.word(2);
  Vector3 direction;
  if (line.count() == 2 && axis.size() == 2 && (axis[0] == '+' || axis[0] == '-')) {
    const auto named = read_axis(axis[1]);
    if (!named) return report_failure(text_printf("!unknown direction `%c'", axis[1]));
    // `-z` gives (0, 0, -1), so centroids at heights 3 and 5 get the keys -3 and -5 and their
    // order is opposite to that for `+z`.
    direction[named->index] = axis[0] == '-' ? -1 : 1;
  } else if (line.count() == 4) {
    direction = line.vector(2);
  } else {
    return report_failure("!incorrect usage of command");
  }
  output_textf("dir %f %f %f\n", direction.x, direction.y, direction.z);
  // The direction isn't normalised: a positive factor scales all keys alike and leaves their order
  // as it is.
  sortFilaments(filaments, [&](const Filament& f) { return vec_dot(f.centroid(), direction); });
  return true;
}

bool swapFilaments(std::vector<Filament>& filaments, const CommandWords& line) {
  const int count = int(filaments.size()), i = line.integer(1);
  int j = line.integer(2);
  // Draws until the partner differs from i. This can end only if there are two filaments or more,
  // which swap_command has made sure of. A bad i is caught by the check that follows.
  if (line.count() == 1) do
      j = random_int_range(0, count);
    while (j == i);
  for (int k : {i, j})
    if (!valid_component(k)) return report_failure(text_printf("!no component with index %d", k));
  if (par.verbose >= 2) output_textf("%d and %d\n", i, j);
  std::swap(filaments[i], filaments[j]);
  return true;
}

/// False after a message.
bool reorder(std::vector<Filament>& filaments, const CommandWords& line) {
  const std::string& word = line.word(1);
  // Numbers are tried before words: one or two integers always mean an exchange of two components.
  if (line.count() <= 2 && line.kind(1) == kInteger && (line.count() == 1 || line.kind(2) == kInteger))
    return swapFilaments(filaments, line);
  if (match_abbrev(word, "up") || match_abbrev(word, "down")) {
    // rotate wants the index of the filament that comes first. A remainder in C++ has the sign of
    // the dividend, hence the added n. For `up` with four filaments, -1 % 4 is -1 and gives 3, so
    // 0 1 2 3 becomes 3 0 1 2; `down` gives 1 and 1 2 3 0.
    const long n = long(filaments.size()), k = (word[0] == 'd' ? -1L : 1L) * (line.count() == 2 ? line.integer(2) : 1);
    std::rotate(filaments.begin(), filaments.begin() + ((-k % n) + n) % n, filaments.end());
    return true;
  }
  if (word == "dir") return sortAlongDirection(filaments, line);
  // A short form that fits both words, such as `r`, is left to `randomize` below.
  if (match_abbrev(word, "reverse") && !match_abbrev(word, "randomize")) {
    if (par.verbose >= 2) output_text("reversing order of components\n");
    std::reverse(filaments.begin(), filaments.end());
    return true;
  }
  // Words with z must be written out, since `z` alone would fit both `zold` and `znew`.
  if (const SortOrder* order = find_option(kSortOrders, word, word.starts_with('z') ? match_whole : match_abbrev)) {
    if (par.verbose >= 2) output_text(order->message);
    sortFilaments(filaments, order->key);
    return true;
  }
  return report_failure(text_printf("!unknown option `%s'", word.c_str()));
}

void swap_command(const CommandWords& line) {
  if (line.count() == 0)
    return output_text(
        "Usage:\n"
        "  swap random\n"
        "    randomizes ordering of components\n"
        "  swap up|down\n"
        "    cycles component ordering up or down\n"
        "  swap reverse\n"
        "    reverses component ordering\n"
        "  swap size|nedges|nbeads\n"
        "    orders components according to number of beads/edges\n"
        "  swap length\n"
        "    orders components according to geometric length\n"
        "  swap N [M]\n"
        "    swaps components numbered N and M\n"
        "    if M is omitted a random value is chosen\n"
        "  swap dir +x|-x|+y|-y|+z|-z\n"
        "    swap dir X Y Z \n"
        "    orders components in the specified direction\n"
        "  swap angle\n"
        "    orders components according to the angle (atan2 (y_cofm, x_cofm))\n"
        "\n"
        "abbreviations are allowed\n");
  if (link.component_count < 2) return output_text("nothing to swap\n");
  Knot knot = knot_from_scene();
  // After a failure the copy is dropped and the link stays untouched.
  if (reorder(knot.filaments, line)) load_edited_link(knot);
}

// revbeads

std::vector<int> bead_numbers(const ComponentRecord& c) {
  std::vector<int> beads(std::size_t(c.beads()));
  std::iota(beads.begin(), beads.end(), c.first);
  return beads;
}

void reverse_beads(int component) {
  const ComponentRecord& c = link.component[component];
  std::vector<int> order = bead_numbers(c);
  std::reverse(order.begin(), order.end());
  // Entry i of the list is the old number of the bead that gets the number first + i.
  reorder_beads(c.first, order);
}

void revbeads_command(const CommandWords& line) {
  const bool random = match_abbrev(line.word(1), "random");
  int first = 0, last = link.component_count - 1;
  if (line.count() && !random) {
    first = last = component_argument(line, 1);
    if (!valid_component(first))
      return line.numeric(1) ? report_messagef("!no component with index %d", first) : void();
  }
  // With `random` the chance is one half for each component; otherwise the bound lies above any
  // draw from 0 to 1, so all in the range are reversed.
  for (int k = first; k <= last; ++k)
    if (random_uniform() <= (random ? 0.5 : 1.02)) reverse_beads(k);  // draws a number in any case
}

// shift

/// How far to shift so that the extreme bead of a word like "minx" comes first; false after a message.
bool shift_to_extreme(const std::string& word, int first, int last, long& n) {
  // The letters at 1 and 3 are read below, so a short form like `min`, which the caller lets
  // through, has to be refused here. The caller also admits only the six known words, which is why
  // the axis is used without a check.
  if (word.size() != 4) return report_failure(text_printf("!bad parameter (%s) with wrong length", word.c_str()));
  const Box box = knot_bbox();
  const double sign = word[1] == 'i' ? -1 : 1, size = vec_dist(box.low, box.high);
  const int axis = read_axis(word[3])->index;
  int best = first;
  // A bead takes over only when it is ahead by more than a negligible amount against the size of
  // the link. As the search starts with the first bead as best, a near tie with it gives no shift.
  for (int b = last; b > first; --b) {
    const double ahead = sign * (link.position[b][axis] - link.position[best][axis]);
    if (ahead > 0 && !negligible(ahead, size)) best = b;
  }
  // Zero or negative: if the fourth bead is the extreme one, n is -3, and shift_component starts
  // the new order at offset 3.
  n = first - best;
  return true;
}

void shift_command(const CommandWords& line) {
  if (link.component_count == 0) return;
  const std::string& word = line.word(1);
  if (match_abbrev(word, "random")) {
    for (int k = 0; k < link.component_count; ++k) shift_component(k, random_int_range(0, link.component[k].beads()));
    return;
  }
  // A second argument restricts the shift to one component; without it all are shifted.
  const bool one = line.count() == 2;
  const int component = one ? component_argument(line, 2) : 0;
  if (one && !valid_component(component)) {
    if (par.verbose) report_message("!no component with that number");
    return;
  }
  long n = 0;
  const char* const kExtremes[] = {"minx", "miny", "minz", "maxx", "maxy", "maxz"};
  if (std::any_of(std::begin(kExtremes), std::end(kExtremes), [&](const char* e) { return match_abbrev(word, e); })) {
    const ComponentRecord& c = link.component[component];
    if (!shift_to_extreme(word, one ? c.first : 0, one ? c.last : link.bead_count - 1, n)) return;
  } else {
    n = line.integer(1);
  }
  // A real number is a share of each component's own beads: 0.25 shifts one of 40 beads by 10 and
  // one of 20 by 5. An integer shifts all by the same count.
  for (int k = 0; k < link.component_count; ++k)
    if (!one || k == component)
      shift_component(k, line.kind(1) == kReal ? round_to_int(line.real(1) * link.component[k].beads()) : n);
}

// tsp

/// Renumbers all beads along a tour that always goes on to the nearest one that is left.
void tsp_command(const CommandWords&) {
  if (link.bead_count <= 5) return output_text("need more beads\n");
  const std::vector<Vector3> old = bead_places();
  NearestBead left(old);
  std::vector<int> tour;
  // The bead is removed in the body before the next nearest one is looked for, or it would find
  // itself. A negative number means that none is left and ends the tour.
  for (int bead = 0; bead >= 0; bead = left.nearest(old[bead])) {
    // Stopping here is harmless to the link, as nothing in it changes until the tour is complete.
    end_if_interrupted();
    tour.push_back(bead);
    left.remove(bead);
  }
  // The old successors must be copied before reorder_beads, for the comparison below.
  const std::vector<int> next(link.next.begin(), link.next.begin() + link.bead_count);
  reorder_beads(0, tour);
  bool same_curve = true;
  for_each_cylinder([&](int b, int) {
    const int from = tour[b], to = tour[link.next[b]];
    // Both ends of a new cylinder are translated back to old numbers through the tour. It is an
    // old cylinder if these were neighbours in either direction; a single new connection is enough
    // for the message.
    same_curve &= next[from] == to || next[to] == from;
  });
  if (!same_curve) output_text("the beads are joined in another order now: this may be another knot\n");
}

}  // namespace

void shift_component(int component, long n) {
  const ComponentRecord& c = link.component[component];
  // In an open component a shift would put the ends in the middle, so it is left alone.
  if (!c.closed) return;
  // A positive n moves beads to higher numbers, and any n is reduced to the range of the
  // component. With five beads and n = 1 the start is 4, so 0 1 2 3 4 becomes 4 0 1 2 3 and the
  // old bead 0 is now 1.
  const long length = c.beads(), start = ((-n % length) + length) % length;
  std::vector<int> order = bead_numbers(c);
  std::rotate(order.begin(), order.begin() + start, order.end());
  reorder_beads(c.first, order);
}

void register_order_commands() {
  register_command("swap", swap_command, kHarmless);
  register_command("tsp", tsp_command, kHarmless);
  register_command("shift", shift_command, kHarmless);
  register_command("revbeads,revb", revbeads_command, kHarmless);
}

}  // namespace vortikal
