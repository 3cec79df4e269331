/*
 * Keeps the tangle holders of the current link and works out the disc that the four free ends of a
 * holder span. Holders store bead numbers, not positions, so the hooks registered at the end
 * renumber, mirror or drop them as the link changes, and holder_frame computes the disc afresh
 * from the positions. Code that needs the discs of the whole list first calls
 * tangle_holders_are_sound and then takes the frames without a further test. The same list is read
 * from and written to a section of knot files.
 */
#include "tangle/holders/holders.h"

#include <algorithm>
#include <any>
#include <cstdlib>

#include "command/command.h"
#include "construct/shaping/construction.h"
#include "core/belongings.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/relax/relax.h"
#include "dynamics/relax/safety.h"
#include "knotio/objects/sections.h"
#include "render/camera/rotate.h"

namespace vortikal {

std::vector<TangleHolder> tangle_holders;

namespace {

// The ceiling for the limit below, which starts at 102 and is raised by reading a file or by
// tholder_alloc.
constexpr int kMostHolders = 4444;
int maximumNumberTangleHolders = 102;

// In knot files the beads of a left-handed holder are negative.

bool read_holders(ByteReader& in) {
  // A holder takes four numbers of four bytes. With 40 bytes left, two holders are read and the
  // last 8 bytes are ignored.
  const std::size_t count = in.left() / 16;
  if (count == 0) return report_failure("!non-positive number of tangle holders");
  const std::size_t needed = tangle_holders.size() + count;
  // The holders already in the list count too, because reading appends. A section that would pass
  // the ceiling is left out as a whole, yet the result is true.
  if (needed > std::size_t(kMostHolders)) {
    output_textf("\n *** too many (%zu) tangle holders\n\n", needed);
    return true;
  }
  maximumNumberTangleHolders = std::max(maximumNumberTangleHolders, int(needed));
  for (std::size_t i = 0; i < count; ++i) {
    TangleHolder holder;
    for (int& bead : holder.bead) {
      const long number = in.read_int_be();
      // Bead 0 can't carry a sign, so one negative number among the four is enough to make the
      // holder left-handed.
      if (number < 0) holder.left_handed = true;
      // The limit is applied while the number is still a long, so that the conversion to int can't
      // overflow.
      bead = int(std::min(std::labs(number), long(kMostBeads)));
    }
    tangle_holders.push_back(holder);
  }
  return true;
}

// With no holders the section is omitted altogether, since read_holders reports an empty one as a
// failure.
void write_holders(ByteWriter& out) {
  if (tangle_holders.empty()) return;
  ByteWriter payload;
  for (const TangleHolder& holder : tangle_holders)
    for (int bead : holder.bead) payload.write_int_be(holder.left_handed ? -bead : bead);
  write_section(out, "THOL", payload.bytes());
}

/// Those whose free ends are gone go too.
void follow_link() {
  // One lost end drops the whole holder. Whether the ends still span a disc isn't tested here, so
  // a holder that stays in the list may have no frame.
  const auto lost = [](const TangleHolder& holder) { return !std::ranges::all_of(holder.bead, bead_is_open_end); };
  if (const std::size_t dropped = std::erase_if(tangle_holders, lost))
    report_messagef("!%s dropped: the link has no such free ends", count_noun(long(dropped), "tangle holder").c_str());
}

// The beads must have their new numbers before follow_link runs, because it looks them up in the
// link as it is now.
void follow_beads(int, const NewBeadNumber& number) {
  for (TangleHolder& holder : tangle_holders)
    for (int& bead : holder.bead) bead = number(bead);
  follow_link();
}

/// In a mirror a right-handed holder becomes a left-handed one, so that the same tangles give the mirror image.
void holders_turn(const Frame& turn, int first, int last) {
  // The triple product is positive for a rotation and negative for a mirror: the axes x, y, -z
  // give -1.
  if (tangle_holders.empty() || vec_dot(vec_cross(turn.u, turn.v), turn.w) > 0) return;
  belongings_change();  // a flat link may look the same in the mirror
  // A holder changes hand when its four beads lie in the turned range; one that is partly outside
  // keeps its hand.
  const auto turned = [=](int bead) { return bead >= first && bead <= last; };
  for (TangleHolder& holder : tangle_holders)
    if (std::ranges::all_of(holder.bead, turned)) holder.left_handed = !holder.left_handed;
}

/// Of holders that are sound.
std::vector<HolderFrame> present_frames() {
  // Frame i belongs to tangle_holders[i]. The frames are dereferenced untested, so
  // tangle_holders_are_sound must have returned true before.
  std::vector<HolderFrame> frames;
  for (const TangleHolder& holder : tangle_holders) frames.push_back(*holder_frame(holder, link.position));
  return frames;
}

// An empty any stands for no holders. It must not be passed to add_holders, whose cast throws when
// there is no vector inside.
std::any copy_holders() {
  return tangle_holders.empty() ? std::any() : tangle_holders;
}
// Bead numbers in the copy count from the start of the added beads: with first_bead 100, bead 7
// becomes 107.
void add_holders(const std::any& copy, int first_bead) {
  for (TangleHolder holder : std::any_cast<const std::vector<TangleHolder>&>(copy)) {
    for (int& bead : holder.bead) bead += first_bead;
    tangle_holders.push_back(holder);
  }
}

}  // namespace

int most_tangle_holders() {
  return maximumNumberTangleHolders;
}
// This raises a number and reserves no memory. Asking for 50 when the limit is 102 changes nothing
// and prints 102.
void tholder_alloc(int most) {
  if (most > kMostHolders) return report_messagef("!absurd number (%d) of tangle holders requested", most);
  if (most <= maximumNumberTangleHolders)
    return output_textf("maximum number of tangle holders is %d\n", maximumNumberTangleHolders);
  maximumNumberTangleHolders = most;
}

std::optional<HolderFrame> holder_frame(const TangleHolder& holder, const std::vector<Vector3>& beads) {
  // Just the largest number is tested here, so callers must not pass negative ones;
  // tangle_holder_is_sound rules them out beforehand.
  if (std::ranges::max(holder.bead) >= std::ssize(beads)) return {};
  HolderFrame frame;
  for (const int bead : holder.bead) frame.centre += beads[bead] / 4;
  std::array<Vector3, 4> end;
  for (int i = 0; i < 4; ++i) end[i] = beads[holder.bead[i]] - frame.centre;
  // The disc lies along both strands that cross here, however far one is above the other.
  const Vector3 normal = vec_cross(vec_unit(end[0] - end[2]), vec_unit(end[1] - end[3])), axis = vec_unit(normal);
  // The first two ends are projected into the disc, and north halves the angle between them. For
  // ends at (1,1), (-1,1), (-1,-1), (1,-1) the axis is z, north is y, east is x and the radius is
  // the square root of 2.
  const Vector3 east = end[0] - vec_dot(end[0], axis) * axis, west = end[1] - vec_dot(end[1], axis) * axis,
                north = vec_unit(east) + vec_unit(west);
  // The normal vanishes when the diagonals are parallel, as when two neighbouring corners of a
  // square are named in exchanged order. North vanishes when the first two ends lie opposite each
  // other. Either way there is no direction to build a frame on.
  if (negligible(vec_length(normal), 1) || negligible(vec_length(north), 1)) return {};
  frame.radius = (vec_length(east) + vec_length(west)) / 2;
  // Only w depends on the hand; u comes from the axis below. So u, v, w form a right-handed system
  // for a right-handed holder and a mirrored one otherwise.
  frame.w = holder.left_handed ? -axis : axis;
  frame.v = vec_unit(north);
  frame.u = vec_cross(frame.v, axis);
  return frame;
}

// The order of the tests matters: a number must be valid before the component is looked up by it,
// and the four must be valid before holder_frame uses them as indices.
bool tangle_holder_is_sound(const TangleHolder& holder) {
  for (std::size_t i = 0; i < 4; ++i) {
    const int bead = holder.bead[i];
    if (!valid_bead(bead)) {
      output_textf("bad bead number (bead [%zu] = %d)\n", i, bead);
      return false;
    }
    if (!bead_is_open_end(bead)) {
      const int k = component_of_bead(bead);
      output_textf("comp = %d, first = %d, last = %d, thp->bead [%zu] = %d\n", k, link.component[k].first,
                   link.component[k].last, i, bead);
      return report_failure("!all beads must be at the end point of an open component");
    }
  }
  return holder_frame(holder, link.position) ||
         report_failure("!a tangle holder has no size: name its ends in their order around it");
}

bool tangle_holders_are_sound() {
  return std::ranges::all_of(tangle_holders, tangle_holder_is_sound);
}

void tholder_clear() {
  tangle_holders.clear();
}

void checkTangleHolders() {
  // Two holders overlap when their centres are closer than the larger radius plus this gap. With
  // radii 3 and 2, a distance of 4 is too small and 4.1 is enough.
  constexpr double kGap = 1.02;
  if (!tangle_holders_are_sound()) return;
  const std::vector<HolderFrame> frames = present_frames();
  for (std::size_t i = 0; i < frames.size(); ++i)
    for (std::size_t j = i + 1; j < frames.size(); ++j)
      if (vec_dist(frames[i].centre, frames[j].centre) - kGap < std::max(frames[i].radius, frames[j].radius))
        return report_messagef("!tangle holders %zu and %zu overlap", i, j);
  output_text("tangle holders check out\n");
}

void embed_tangle_holders(double radius) {
  if (!tangle_holders_are_sound()) return;
  undo_checkpoint();
  constexpr double kDiagonal = 0.7071067811865476;
  // The frames are taken before the first bead moves, so a bead shared by two holders can't spoil
  // the second frame. Such a bead ends up where the later holder puts it.
  const std::vector<HolderFrame> frames = present_frames();
  for (std::size_t h = 0; h < frames.size(); ++h) {
    const HolderFrame& frame = frames[h];
    // The radius reaches to the corners of the square. A radius of 2 gives half a side of 1.414,
    // and the corners follow in the order of the beads.
    const double half = kDiagonal * (radius > 0 ? radius : frame.radius);
    const Vector3 east = half * frame.u, north = half * frame.v;
    const Vector3 corners[] = {east + north, north - east, -east - north, east - north};
    for (std::size_t i = 0; i < 4; ++i) link.position[tangle_holders[h].bead[i]] = frame.centre + corners[i];
  }
  knot_moved();
}

int tangle_holder_containing_bead(int bead) {
  for (std::size_t i = 0; i < tangle_holders.size(); ++i)
    if (std::ranges::find(tangle_holders[i].bead, bead) != tangle_holders[i].bead.end()) return int(i);
  return -1;
}

bool invalid_tangle_holder_index(int holder) {
  if (holder >= 0 && holder < std::ssize(tangle_holders)) return false;
  report_messagef("!no tangle holder with index of %d", holder);
  return true;
}

void swap_tangle_holders(int i, int j) {
  if (invalid_tangle_holder_index(i) || invalid_tangle_holder_index(j) || i == j) return;
  output_textf("swapping %d and %d\n", i, j);
  belongings_change();
  std::swap(tangle_holders[i], tangle_holders[j]);
}

// The remainder of a negative number is negative in C++, hence the added 4: -1 becomes 3, which
// turns a, b, c, d into d, a, b, c.
void shift_tangle_holder(TangleHolder& holder, int steps) {
  const int turns = (steps % 4 + 4) % 4;
  std::rotate(holder.bead.begin(), holder.bead.begin() + turns, holder.bead.end());
}
// East and west change places, which is a half turn about the north axis: u and w reverse, v
// stays.
void flip_tangle_holder(TangleHolder& holder) {
  std::swap(holder.bead[0], holder.bead[1]);
  std::swap(holder.bead[2], holder.bead[3]);
}
// The reversed order turns the normal over and the changed hand turns w back. So u and w stay,
// while north becomes south.
void reverse_tangle_holder(TangleHolder& holder) {
  std::ranges::reverse(holder.bead);
  holder.left_handed = !holder.left_handed;
}

void cubic_tangle_holder(int beads_per_edge, double distance, double radius) {
  constexpr int kEdges = 12;
  struct Face {
    Vector3 a, b;
    std::array<int, 4> ends;  ///< k the first, -k the last bead of component k mod 12
  };
  // The centre of a face lies along a x b, and its ends at a, b, -a, -b. Each number from 1 to 12
  // occurs once with either sign, so every edge gets both its ends. 12 stands for component 0, as
  // 0 has no sign.
  const Face faces[] = {{kAxisX, -kAxisZ, {-3, -12, 1, 2}}, {kAxisZ, kAxisY, {-5, -1, 4, 8}},
                        {kAxisX, kAxisY, {-6, -2, 5, 9}},   {-kAxisZ, kAxisY, {-7, 3, 6, -10}},
                        {kAxisX, kAxisZ, {10, -9, -8, 11}}, {kAxisX, -kAxisY, {7, -11, -4, 12}}};
  const int n = beads_per_edge;
  if (n < 2) return report_message("!number of beads per component must be at least 2");
  if (!(radius > 0 && distance > radius))
    return report_message("!the distance must be larger than the radius, and both above 0");
  const long beads = long(kEdges) * n;
  if (beads > kMostBeads) return report_messagef("!too many beads (%ld) per component", beads);
  if (!start_construction(beads, kEdges, true)) return;
  relax_stop();  // it would draw the edges together, which nothing joins yet

  std::vector<TangleHolder> holders;
  // Positions are written behind the present beads, n for each edge. The components are added at
  // the end in the same order, so the numbers in the holders fit them.
  const int first = link.bead_count;
  for (const Face& face : faces) {
    TangleHolder& holder = holders.emplace_back();
    const Vector3 centre = distance * vec_cross(face.a, face.b);
    const Vector3 places[] = {face.a, face.b, -face.a, -face.b};
    for (std::size_t i = 0; i < 4; ++i) {
      const int edge = std::abs(face.ends[i]) % kEdges;
      // With first 0 and n 5, the entry -3 gives bead 19, the last of edge 3, and 12 gives bead 0.
      holder.bead[i] = first + edge * n + (face.ends[i] > 0 ? 0 : n - 1);
      link.position[holder.bead[i]] = centre + radius * places[i];
    }
  }
  for (int edge = 0; edge < kEdges; ++edge) {
    Vector3* const bead = &link.position[first + edge * n];
    for (int j = 1; j < n - 1; ++j) bead[j] = vec_lerp(bead[0], bead[n - 1], double(j) / (n - 1));
  }
  // These two holders start from their second end, so -6, -2, 5, 9 becomes -2, 5, 9, -6. Names
  // change, positions don't.
  for (int i : {2, 5}) std::rotate(holders[i].bead.begin(), holders[i].bead.begin() + 1, holders[i].bead.end());
  tangle_holders = std::move(holders);
  // follow_link drops a holder when one of its beads is no free end, so it must not run while some
  // of the edges are still to be added.
  const ManyChanges one_refresh;
  for (int edge = 0; edge < kEdges; ++edge) add_component(n, false);
}

void tholder_current() {
  if (link.component_count != 2) return report_message("must have two components");
  for (int k = 0; k < 2; ++k)
    if (link.component[k].closed) return report_messagef("component #%d must be open", k);
  const int length0 = link.component[0].beads() - 1, length1 = link.component[1].beads() - 1;
  if (std::min(length0, length1) < 5) return report_message("!both components need at least 6 beads");
  // The cuts go from the highest bead down, and component 4 is deleted before component 1, so the
  // numbers still to come are lower than those already dealt with. With six beads in each
  // component the cuts are at 9, 7, 3 and 1.
  for (int bead : {length0 + length1 - 1, length0 + 2, length0 - 2}) execute_commandf("cut %d", bead);
  for (const char* line : {"cut 1", "delete 4", "delete 1", "tholder 1 4 7 2"}) execute_command(line);
}

void register_tangle_holders() {
  register_belonging({tholder_clear, follow_beads, copy_holders, add_holders});
  bead_is_held = [](int bead) { return tangle_holder_containing_bead(bead) >= 0; };
  knot_changed_hooks.add(KnotChangedStep::Motion, follow_link);
  beads_turned_hooks.add(0, holders_turn);
  register_knot_section({"THOL", read_holders, write_holders});
}

}  // namespace vortikal
