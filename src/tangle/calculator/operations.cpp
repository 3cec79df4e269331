/*
 * Changes tangles in place by moving beads, adding new ones and tying them, while keeping the four
 * end pointers on the beads where strands leave. Where strands stand out beyond the ends, lead_out
 * first brings these clear of them, so that later joins are straight and short. Lengths are
 * multiples of tangle_geometry.space, and the depth of a bead tells which strand of a crossing is
 * below. Operations that change the outline set display_scale to 0 where the view has to measure
 * again; those on several tangles take them from the front of the stack.
 */
#include "tangle/calculator/operations.h"

#include <algorithm>
#include <cmath>

#include "core/output.h"

namespace vortikal {

bool tangle_padding = false;

namespace {

/// A new bead in place of an end, which it is joined to.
void extend_end(Tangle& tangle, TangleEnd which, double x, double y) {
  // The old end has one of its two neighbour places free, which this takes. The new bead, tied on
  // one side, is then the end.
  Bead* bead = new_Bead(tangle, {x, y, 0});
  tie_beads(bead, tangle.end[which]);
  tangle.end[which] = bead;
}

/// Leads two ends out of the tangle's box where other strands stand out further than one of them: a straight line from
/// there would run through these.
void lead_out(Tangle& tangle, TangleEnd one, TangleEnd other, const Vector3& way) {
  const double s = tangle_geometry.space;
  const auto reach = [&](const Bead& bead) { return vec_dot(bead.position, way); };
  // Measured before a bead is added, so both ends are led to the same line.
  double outermost = reach(*tangle.end[one]);
  for (const Bead& bead : tangle.beads) outermost = std::max(outermost, reach(bead));
  // The end that reaches less far decides, and a difference below a tenth of the spacing is
  // ignored. If it counts, both ends are extended, even one that is outermost itself.
  if (outermost - std::min(reach(*tangle.end[one]), reach(*tangle.end[other])) < 0.1 * s) return;
  for (TangleEnd which : {one, other}) {
    const Bead& end = *tangle.end[which];
    // Moves along way alone. With the outermost bead at 5, a spacing of 1 and the end at 3, the
    // step is 5 + 1 - 3 = 3, which puts the new end at 6.
    const Vector3 place = end.position + (outermost + s - reach(end)) * way;
    extend_end(tangle, which, place.x, place.y);
  }
}

void pad_sum(Tangle& sum, double west_height, double east_height) {
  const double s = tangle_geometry.space;
  const auto [low, high] = centre_beads_in_tangle(sum);
  const double height = high.y - low.y;
  // The heights are those of the parts before the join. Both were centred, so the sum is as high
  // as the taller one: parts of 3 and 6 get new ends on the side of the 3, at the top and bottom
  // of the sum.
  const bool pads_east = height - east_height > 0.1 * s, pads_west = height - west_height > 0.1 * s;
  if (pads_east) {
    extend_end(sum, kNorthEast, high.x + s, high.y);
    extend_end(sum, kSouthEast, high.x + s, low.y);
  }
  if (pads_west) {
    extend_end(sum, kNorthWest, low.x - s, high.y);
    extend_end(sum, kSouthWest, low.x - s, low.y);
  }
  if (pads_east && pads_west) output_text("padded left and right\n");
}

}  // namespace

void twist_bottom_strands(char sign, Tangle& tangle) {
  // The crossing is placed below the lower of the two ends, so nothing else may hang down there.
  lead_out(tangle, kSouthWest, kSouthEast, -kAxisY);
  const double s = tangle_geometry.space;
  // References to the end pointers themselves: assigning to them below changes the tangle's ends.
  Bead *&west = tangle.end[kSouthWest], *&east = tangle.end[kSouthEast];
  // The crossing takes two columns, at x and x + s, the first about a third of the way from west
  // to east: ends at 0 and 3 give 0.999.
  const double x = 0.667 * west->position.x + 0.333 * east->position.x;
  const double y = std::min(west->position.y, east->position.y);
  // A strand keeps its depth across the whole crossing, u1 to u4 for the western one and u2 to u3
  // for the other, so one passes entirely below.
  const double from_west = sign == '+' ? tangle_geometry.z_low : 0, from_east = sign == '+' ? 0 : tangle_geometry.z_low;
  Bead* const u1 = new_Bead(tangle, {x, y - s, from_west});
  Bead* const u2 = new_Bead(tangle, {x + s, y - s, from_east});
  Bead* const u3 = new_Bead(tangle, {x, y - 2 * s, from_east});
  Bead* const u4 = new_Bead(tangle, {x + s, y - 2 * s, from_west});
  Bead* const u5 = new_Bead(tangle, {x - s, y - 3 * s, 0});
  Bead* const u6 = new_Bead(tangle, {x + 2 * s, y - 3 * s, 0});
  // Tied from the old ends, so this must come before west and east are set to the new ones. The
  // strands change sides: the one from the west ends in the east.
  tie_row({west, u1, u4, u6});
  tie_row({east, u2, u3, u5});
  east = u6;
  west = u5;
  tangle.display_scale = 0;
}

void tangle_unary_operation(char operation, Tangle& tangle) {
  for (Bead& bead : tangle.beads) {
    const auto [x, y, z] = bead.position;
    // A north-east bead at (1, 1) goes to (-1, 1) by '@', the north-west. The last case is the
    // mirror in y = -x, which keeps (-1, 1) and takes (1, 1) to (-1, -1).
    bead.position = operation == '@'   ? Vector3{-y, x, z}
                    : operation == 'x' ? Vector3{-x, y, z}
                    : operation == 'y' ? Vector3{x, -y, z}
                                       : Vector3{-y, -x, z};
  }
  tangle.display_scale = 0;
  auto& [north_west, north_east, south_east, south_west] = tangle.end;
  if (operation == '@') {
    // The ends follow their beads: after a quarter turn the former north-east end is the
    // north-western one, and so on round the array.
    std::rotate(tangle.end.begin(), tangle.end.begin() + 1, tangle.end.end());
  } else if (operation == 'x') {
    std::swap(north_west, north_east);
    std::swap(south_west, south_east);
  } else if (operation == 'y') {
    std::swap(north_west, south_west);
    std::swap(north_east, south_east);
  } else {
    // Measured after the mirroring. It also moves the beads to the middle, so the heights of the
    // ends are read afterwards.
    const double x = centre_beads_in_tangle(tangle).high.x + tangle_geometry.space;
    std::swap(north_east, south_west);
    extend_end(tangle, kNorthEast, x, north_east->position.y);
    extend_end(tangle, kSouthEast, x, south_east->position.y);
  }
}

void reflect_tangle_in_z(Tangle& tangle, char operation) {
  // With z_low = -1, 'z' takes 0 to -1 and -1 to 0, while 'Z' takes -1 to 1. The outline stays the
  // same, so display_scale remains valid.
  const double sum = operation == 'z' ? tangle_geometry.z_low : 0;
  for (Bead& bead : tangle.beads) bead.position.z = sum - bead.position.z;
}

void add_tangles() {
  Tangle& east = tangle_stack.front();
  Tangle& west = stacked_tangle(1);
  // The facing ends are led out before the boxes are measured, so the boxes include the new beads.
  lead_out(west, kNorthEast, kSouthEast, kAxisX);
  lead_out(east, kNorthWest, kSouthWest, -kAxisX);
  const Box west_box = centre_beads_in_tangle(west), east_box = centre_beads_in_tangle(east);
  // Leaves one spacing between the boxes: a west side ending at 2 and an east side beginning at
  // -1.5 need a shift of 2 + 1 + 1.5 = 4.5.
  const double shift = west_box.high.x + tangle_geometry.space - east_box.low.x;
  for (Bead& bead : east.beads) bead.position.x += shift;
  tie_beads(west.end[kNorthEast], east.end[kNorthWest]);
  tie_beads(west.end[kSouthEast], east.end[kSouthWest]);
  west.end[kNorthEast] = east.end[kNorthEast];
  west.end[kSouthEast] = east.end[kSouthEast];
  // Splicing moves the beads without copying, so pointers to them stay valid. It must come before
  // remove_first_tangle, which would otherwise destroy them and take them off the bead count.
  west.beads.splice(west.beads.end(), east.beads);
  // The sum keeps this mark only if both parts have it.
  west.strangers = west.strangers && east.strangers;
  west.display_scale = 0;
  remove_first_tangle();
  if (tangle_padding) pad_sum(west, west_box.high.y - west_box.low.y, east_box.high.y - east_box.low.y);
}

void lead_ends_to_corners(Tangle& tangle) {
  const Vector3 corner = centre_beads_in_tangle(tangle).high + tangle_geometry.space * (kAxisX + kAxisY);
  for (TangleEnd which : {kNorthWest, kNorthEast, kSouthEast, kSouthWest}) {
    const double x = which == kNorthEast || which == kSouthEast ? corner.x : -corner.x;
    // First sideways past all beads at the end's own height, then up or down to the corner, so the
    // extension passes around the tangle.
    extend_end(tangle, which, x, tangle.end[which]->position.y);
    extend_end(tangle, which, x, which == kNorthWest || which == kNorthEast ? corner.y : -corner.y);
  }
}

void put_tangle_in_1star_polyhedron(Tangle& tangle) {
  if (tangle.free_ends != 4) return report_messagef("!Tangle has %d free ends, expecting 4.", tangle.free_ends);
  tangle.free_ends = 0;
  // The arcs pass above what stands out, unless a strand lies as high. Led inwards, they must not meet each other.
  const double s = tangle_geometry.space;
  const auto height = [&](TangleEnd north, TangleEnd south) {
    return tangle.end[north]->position.y - tangle.end[south]->position.y;
  };
  const double least = std::min(height(kNorthWest, kSouthWest), height(kNorthEast, kSouthEast));
  // Negative offsets lead the arcs inwards, each by at most a third of the least height between
  // north and south, so a third remains between them. With a spacing of 1 and a height of 0.9 the
  // limit is 0.3.
  double offset = std::max(tangle_geometry.close_by, -std::min(s, least / 3));
  const double highest = std::ranges::max(tangle.beads, {}, [](const Bead& b) { return b.position.z; }).position.z;
  // A strand about as high as the arcs would meet them, so here the arcs go outside instead, at
  // least one spacing beyond ends that have been led out.
  if (highest > tangle_geometry.z_high - 0.1 * s) {
    offset = std::max(offset, s);
    lead_out(tangle, kNorthWest, kNorthEast, kAxisY);
    lead_out(tangle, kSouthWest, kSouthEast, -kAxisY);
  }
  const auto& [north_west, north_east, south_east, south_west] = tangle.end;
  const auto above = [&](const Bead* end, double by) {
    return new_Bead(tangle, {end->position.x, end->position.y + by, tangle_geometry.z_high});
  };
  Bead* const c1 = above(north_west, offset);
  Bead* const c2 = above(north_east, offset);
  Bead* const c3 = above(south_east, -offset);
  Bead* const c4 = above(south_west, -offset);
  tie_row({north_west, c1, c2, north_east});
  tie_row({south_west, c4, c3, south_east});
}

void put_tangles_in_cube() {
  // The cosine of 45 degrees. Ends at the corners of a tangle thus point to the middles of the
  // face's edges, where the neighbouring faces are.
  constexpr double kTurn = 0.7071067811865475;
  constexpr Vector3 kAxes[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
  std::array<Tangle*, 6> face;
  for (int i = 0; i < 6; ++i) face[i] = &stacked_tangle(i);

  output_text("Centering tangles ... ");
  for (Tangle* tangle : face) centre_beads_in_tangle(*tangle);
  output_text("Done.\nRotating beads ... ");
  double radius = 0, depth = 0;  // of the ends, if they lie below the plane
  double inmost = 0;             // how far the cube's middle must be from a face, so that tangles don't meet there
  for (Tangle* tangle : face) {
    for (const Bead* end : tangle->end) depth = std::max(depth, -end->position.z);
    for (Bead& bead : tangle->beads) {
      const auto [x, y, z] = bead.position;
      bead.position = {kTurn * (x - y), kTurn * (x + y), z};
      radius = std::max(radius, std::hypot(x, y));
      // At distance d from the middle a bead stays within the pyramid over its face if |x| and |y|
      // are at most z + d, so d must be at least |x| - z and |y| - z.
      inmost = std::max({inmost, std::abs(bead.position.x) - z, std::abs(bead.position.y) - z});
    }
  }
  output_text("Done.\nPlacing beads ... ");
  // The fifth of the radius is a margin: radius 5, depth 0 and inmost 4 give 5 + 1 = 6.
  const double distance = std::max(radius + depth, inmost) + 0.2 * radius;
  for (std::size_t i = 0; i < 6; ++i) {
    // The indices step by two, so each face gets three different axes. Tangle 0 is lifted along z
    // unturned, 1 goes to the opposite face, 2 and 3 to +y and -y, 4 and 5 to +x and -x.
    const Vector3 &e1 = kAxes[i], &e2 = kAxes[(i + 2) % 6], &e3 = kAxes[(i + 4) % 6];
    for (Bead& bead : face[i]->beads) {
      const Vector3 p = bead.position + distance * kAxisZ;
      bead.position = {vec_dot(p, e1), vec_dot(p, e2), vec_dot(p, e3)};
    }
    face[i]->display_scale = 0;
  }
  output_text("Done.\n");

  struct Edge {
    std::size_t a;
    TangleEnd end_a;
    std::size_t b;
    TangleEnd end_b;
  };
  // Twelve edges use each of the 24 ends once, which tie_beads needs as an end has one free place.
  // The pairs depend on the turn and the axes above: the north-east end of 0 points to +y, the
  // face of tangle 2, whose south-east end points back.
  constexpr Edge kEdges[] = {
      {0, kNorthWest, 5, kSouthWest}, {0, kNorthEast, 2, kSouthEast}, {0, kSouthEast, 4, kNorthEast},
      {0, kSouthWest, 3, kNorthWest}, {1, kNorthWest, 4, kSouthWest}, {1, kNorthEast, 3, kSouthEast},
      {1, kSouthEast, 5, kNorthEast}, {1, kSouthWest, 2, kNorthWest}, {2, kNorthEast, 4, kSouthEast},
      {2, kSouthWest, 5, kNorthWest}, {3, kNorthEast, 5, kSouthEast}, {3, kSouthWest, 4, kNorthWest}};
  for (const Edge& edge : kEdges) tie_beads(face[edge.a]->end[edge.end_a], face[edge.b]->end[edge.end_b]);
}

}  // namespace vortikal
