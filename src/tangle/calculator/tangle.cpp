/*
 * Holds the stack of tangles, newest at the front, and builds, copies, reorders and measures them.
 * A tangle owns its beads in a list, so their addresses stay fixed while others are added or whole
 * lists are spliced, and the pointers to neighbours and ends rely on this. Builders make a tangle
 * by new_tangle, place beads by new_Bead and join them by tie_beads, whose order fixes the
 * direction of walking. A running count of beads limits the size of the stack, and it holds as
 * long as beads come and go through the functions here.
 */
#include "tangle/calculator/tangle.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "command/trust.h"
#include "core/link.h"
#include "core/output.h"
#include "tangle/calculator/operations.h"
#include "tangle/solver/rational.h"

namespace vortikal {

std::list<Tangle> tangle_stack;
TangleGeometry tangle_geometry;

namespace {

// Never reused, so blurt_tangle_info can tell a copy from its source.
int next_serial = 1;
// Raised by new_Bead and lowered by remove_first_tangle; removing a tangle in another way would
// leave it too high.
long beads_on_stack = 0;

Tangle& new_tangle() {
  Tangle& tangle = tangle_stack.emplace_front();
  tangle.serial = next_serial++;
  tangle.strangers = secure_level() >= 2;
  return tangle;
}

/// One more crossing at the east side.
void add_type1_tangle(Tangle& tangle) {
  const double s = tangle_geometry.space;
  Bead *&north = tangle.end[kNorthEast], *&south = tangle.end[kSouthEast];
  const double x = std::max(north->position.x, south->position.x);
  // The heights are fixed between 0 and 3 * s, so the tangle must still lie where it was built and
  // not have been centred. Each crossing adds 3 * s to the width: three of them, with the first,
  // span 9 * s.
  Bead* const t1 = new_Bead(tangle, {x + 3 * s, 3 * s, 0});
  Bead* const t2 = new_Bead(tangle, {x + 3 * s, 0, 0});
  Bead* const t3 = new_Bead(tangle, {x + 2 * s, 2 * s, 0});
  Bead* const t4 = new_Bead(tangle, {x + 2 * s, s, tangle_geometry.z_low});
  Bead* const t5 = new_Bead(tangle, {x + s, s, 0});
  Bead* const t6 = new_Bead(tangle, {x + s, 2 * s, tangle_geometry.z_low});
  // The strand from the north goes down through the two beads at z_low, below the other one. Both
  // rows start from the old ends, which are replaced afterwards.
  tie_row({north, t6, t4, t2});
  tie_row({south, t5, t3, t1});
  north = t1;
  south = t2;
}

/// Copies one tangle into another, strand by strand.
class Copier {
 public:
  Copier(Tangle& source, Tangle& target) : source_(source), target_(target) {}

  bool copy() {
    // A mark means not copied yet. The ends are copied before the strands, so a walk stops when it
    // arrives at one.
    for (Bead& bead : source_.beads) bead.mark = true;
    for (int i = 0; i < 4; ++i) {
      if (!source_.end[i]) return report_failure("!Null bead.");
      target_.end[i] = copy_of(source_.end[i]);
    }
    const int reached = copy_strand(kNorthWest);
    // The two strands have four different ends. If the first joins north-west to north-east, the
    // other starts at south-east; else north-east is still unvisited.
    if (reached < 0 || copy_strand(reached == kNorthEast ? kSouthEast : kNorthEast) < 0) return false;
    // What is still marked lies on closed loops that touch no end. Each is copied once around and
    // its last bead chained to the first.
    for (Bead& bead : source_.beads)
      if (bead.mark) {
        Bead* const first = copy_of(&bead);
        chain(copy_beads_behind(&bead, first).last, first);
      }
    return true;
  }

 private:
  Bead* copy_of(Bead* bead) {
    bead->mark = false;
    Bead* twin = new_Bead(target_, bead->position);
    twin->holder = bead->holder;
    return twin;
  }
  // Fills fixed places, 1 for the way on and 0 for the way back, so a copied strand has one
  // direction throughout, whatever the order in the source was.
  static void chain(Bead* before, Bead* after) {
    before->neighbour[1] = after;
    after->neighbour[0] = before;
  }
  struct Reached {
    const Bead* bead;  ///< one that was copied before, or null
    Bead* last;        ///< copy
  };
  Reached copy_beads_behind(const Bead* previous, Bead* last) {
    // Without a previous bead the walk leaves an end along its one strand and a loop in either
    // direction.
    Bead* bead = next_bead_in_knot(previous, nullptr);
    while (bead && bead->mark) {
      Bead* const twin = copy_of(bead);
      chain(last, twin);
      last = twin;
      previous = std::exchange(bead, next_bead_in_knot(bead, previous));
    }
    return {bead, last};
  }
  /// Gives the end that the strand leads to, or -1 after a message.
  int copy_strand(int from) {
    const auto [reached, last] = copy_beads_behind(source_.end[from], target_.end[from]);
    for (int i = 0; i < 4; ++i)
      if (reached && reached == source_.end[i]) {
        chain(last, target_.end[i]);
        return i;
      }
    report_message("!Null bead.");
    return -1;
  }

  Tangle &source_, &target_;
};

}  // namespace

Tangle& stacked_tangle(int i) {
  // Number 0 is the newest. There must be more than i tangles, since nothing checks it here.
  return *std::next(tangle_stack.begin(), i);
}

Bead* new_Bead(Tangle& tangle, const Vector3& position) {
  Bead& bead = tangle.beads.emplace_back();
  bead.position = position;
  ++beads_on_stack;
  return &bead;
}

void tie_beads(Bead* a, Bead* b) {
  const auto free_place = [](Bead* bead) -> Bead** {
    for (Bead*& neighbour : bead->neighbour)
      if (!neighbour) return &neighbour;
    return nullptr;
  };
  Bead **place_a = free_place(a), **place_b = free_place(b);
  // If either bead has both places taken, neither is changed, so neighbours stay mutual.
  if (!place_a || !place_b) return;
  *place_a = b;
  *place_b = a;
}
void tie_row(std::initializer_list<Bead*> beads) {
  for (auto bead = beads.begin(); bead + 1 < beads.end(); ++bead) tie_beads(bead[0], bead[1]);
}

Bead* tangle_start_of_strand(Bead* bead) {
  if (!bead->neighbour[0] || !bead->neighbour[1]) return bead;
  const Bead* previous = bead;
  // Walks back from place 0 to the bead with nothing behind it. On a closed loop it comes round to
  // the given bead and returns that.
  for (Bead* at = bead->neighbour[0]; at != bead;) {
    Bead* next = next_bead_in_knot(at, previous);
    if (!next) return at;
    previous = std::exchange(at, next);
  }
  return bead;
}

int remove_first_tangle() {
  if (tangle_stack.empty()) return 0;
  beads_on_stack -= std::ssize(tangle_stack.front().beads);
  tangle_stack.pop_front();
  return int(tangle_stack.size());
}

bool room_for_tangle_beads(long more) {
  // Reserves nothing: callers ask before they create beads, so a refusal leaves the stack as it
  // was.
  if (beads_on_stack + more <= kMostBeads) return true;
  return report_failure(text_printf("!too many beads (%ld) in tangle", beads_on_stack + more));
}

Tangle& new_type_0_1_Infinity_tangle(ElementaryTangle kind) {
  using enum ElementaryTangle;
  const double s = tangle_geometry.space;
  Tangle& tangle = new_tangle();
  const Vector3 corners[] = {{0, 3 * s, 0}, {3 * s, 3 * s, 0}, {3 * s, 0, 0}, {0, 0, 0}};
  for (int i = 0; i < 4; ++i) tangle.end[i] = new_Bead(tangle, corners[i]);
  // With a spacing of 1 the ends are corners of a square of side 3 and the inner beads stand at 1
  // and 2. FlatZero puts these at heights 3 and 0, so its strands are straight edges.
  const double high = kind == FlatZero ? 3 * s : 2 * s, low = kind == FlatZero ? 0 : s;
  Bead* const north_east = new_Bead(tangle, {2 * s, high, 0});
  Bead* const south_east = new_Bead(tangle, {2 * s, low, 0});
  Bead* const south_west = new_Bead(tangle, {s, low, 0});
  Bead* const north_west = new_Bead(tangle, {s, high, 0});

  // The order of the joins decides in which direction strands are walked.
  tie_beads(tangle.end[kNorthWest], north_west);
  tie_beads(tangle.end[kSouthEast], south_east);
  tie_beads(south_west, tangle.end[kSouthWest]);
  tie_beads(tangle.end[kNorthEast], north_east);
  switch (kind) {
    case Zero:
    case FlatZero:
      tie_beads(north_east, north_west);
      tie_beads(south_east, south_west);
      break;
    case Infinity:
      tie_beads(north_east, south_east);
      tie_beads(south_west, north_west);
      break;
    case Crossing:
      // Lowers the strand from north-west to south-east and then joins as the flat crossing does,
      // where both strands stay at depth 0.
      north_west->position.z = south_east->position.z = tangle_geometry.z_low;
      [[fallthrough]];
    case FlatCrossing:
      tie_beads(south_east, north_west);
      tie_beads(north_east, south_west);
      break;
  }
  return tangle;
}

void tangle_push_integer(int n) {
  if (n == 0) {
    new_type_0_1_Infinity_tangle(ElementaryTangle::Zero);
  } else {
    Tangle& tangle = new_type_0_1_Infinity_tangle(ElementaryTangle::Crossing);
    // The first crossing is there already, so -3 adds two. The sign plays no part until the
    // mirroring.
    for (long i = 1; i < std::labs(n); ++i) add_type1_tangle(tangle);
  }
  // The same number has opposite crossings in the two senses. Zero is mirrored too in Biology,
  // without effect as its beads lie at depth 0.
  const bool mirrored = tangle_sense == TangleSense::Biology ? n >= 0 : n < 0;
  if (mirrored) reflect_tangle_in_z(tangle_stack.front(), 'Z');
}

bool dup_tangle() {
  if (tangle_stack.empty()) return report_failure("!No tangle to duplicate.");
  Tangle& source = tangle_stack.front();
  if (source.free_ends != 4)
    return report_failure(text_printf("!Tangle has %d free ends, expecting 4.", source.free_ends));
  if (!room_for_tangle_beads(std::ssize(source.beads))) return false;
  Tangle& copy = new_tangle();
  if (Copier(source, copy).copy()) return true;
  // Takes the unfinished copy, which is at the front, off the stack again.
  remove_first_tangle();
  return false;
}

void exchange_top_two_tangles() {
  // Needs at least two tangles. The second is moved to the front, and references to both stay
  // valid.
  tangle_stack.splice(tangle_stack.begin(), tangle_stack, std::next(tangle_stack.begin()));
}

void roll_tangle_stack(char direction) {
  // '<' fetches the oldest tangle to the front, any other direction sends the newest to the back.
  // The stack must not be empty.
  if (direction == '<')
    tangle_stack.splice(tangle_stack.begin(), tangle_stack, std::prev(tangle_stack.end()));
  else
    tangle_stack.splice(tangle_stack.end(), tangle_stack, tangle_stack.begin());
}

Box centre_beads_in_tangle(Tangle& tangle) {
  // Starts from a real bead, so the tangle must have one.
  Box box{tangle.beads.front().position, tangle.beads.front().position};
  for (const Bead& bead : tangle.beads) {
    box.high = vec_max(box.high, bead.position);
    box.low = vec_min(box.low, bead.position);
  }
  const Vector3 middle = vec_midpoint(box.high, box.low);
  // The depth is left alone, since it carries the levels of the strands. Beads from x = 0 to 9 end
  // up between -4.5 and 4.5.
  for (Bead& bead : tangle.beads) bead.position -= {middle.x, middle.y, 0};
  return {box.low - middle, box.high - middle};
}

void blurt_tangle_info() {
  for (const Tangle& tangle : tangle_stack) output_textf("%d (%d beads) --> ", tangle.serial, int(tangle.beads.size()));
  output_text("NULL\n");
  // An empty list has no front or back to print.
  if (tangle_stack.empty()) return;
  output_textf("first_tangle = %d, last_tangle = %d\n", tangle_stack.front().serial, tangle_stack.back().serial);
}

}  // namespace vortikal
