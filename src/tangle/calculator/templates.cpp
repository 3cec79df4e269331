/*
 * Finds the template for a letter, reading it from a file when it isn't installed yet, and joins
 * tangles from the stack with it. The tangles are centred and measured against their holders
 * first, and the largest ratio becomes the common scale. Then the beads move into the holders'
 * frames, the template's own beads join the front tangle, and the ends are tied. The stack must
 * hold at least as many tangles as the pattern has holders, and the newest goes into the first
 * holder.
 */
#include "tangle/calculator/templates.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "construct/links/conway_notation.h"
#include "core/files.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/files/read_knot.h"
#include "knotio/objects/snapshots.h"
#include "tangle/calculator/operations.h"
#include "tangle/calculator/tangle.h"

namespace vortikal {

std::vector<double> placed_tangle_radii;
double tsolver_circle_scale = 1;
Vector3 tsolver_circle_loc;

namespace {

std::string template_suffix;

/// From the file with the holders of a basic polyhedron.
TangleTemplate* install_template_from_file(char command) {
  std::string name;
  const int vertices = lookup_basic_polyhedron(command, &name);
  if (vertices == 0) return nullptr;
  // The name 6* thus gives 6stpoly.k, or 6stpolyX.k with the suffix X.
  const std::string file = string_replace_all(name, "*", "s") + "tpoly" + template_suffix + ".k";
  const FileUse use = template_suffix.empty() ? FileUse::Own : FileUse::Read;
  const std::optional<std::string> content = read_whole_file(find_file_or_complain(file, use));
  if (!content) return nullptr;
  // Must stand before the load, which fills the link and `tangle_holders`. It lives until the
  // return, so the install below still works on the file's holders.
  const LinkSetAside users_link;
  if (!load_knot_text(*content)) return nullptr;
  const int holders = int(tangle_holders.size());
  if (holders != vertices)
    report_messagef("!file `%s' loaded, but has wrong number of tangle holders (has %d, expecting %d)", file.c_str(),
                    holders, vertices);
  // The count is compared first, so a file with the wrong number of holders is never installed
  // under this letter.
  const bool good = holders == vertices && install_tangle_template({&command, 1});
  if (!good) return nullptr;
  TangleTemplate* pattern = installed_template(command);
  pattern->from_file = true;
  return pattern;
}

/// Where a tangle's ends, in their order, stand in a holder.
constexpr std::size_t kHolderEnd[] = {1, 0, 3, 2};

/// The holder's ends about its middle, in the plane of its disc and in the order of a tangle's ends.
std::array<Vector3, 4> ends_around(const TangleHolder& holder, const HolderFrame& frame,
                                   const std::vector<Vector3>& beads) {
  std::array<Vector3, 4> places;
  for (std::size_t i = 0; i < 4; ++i) {
    // End 0 of a tangle, the north-west one, takes the holder's bead 1, and end 1 takes bead 0.
    // The holder's beads therefore run north-east, north-west, south-west, south-east.
    const Vector3 p = beads[holder.bead[kHolderEnd[i]]] - frame.centre;
    places[i] = {vec_dot(p, frame.u), vec_dot(p, frame.v), 0};
  }
  return places;
}

/// Whether straight lines from the tangle's ends to these places run through its strands.
bool strands_bar_the_way(const Tangle& tangle, const std::array<Vector3, 4>& places, double scale) {
  const auto flat = [](const Bead* bead) { return Vector3{bead->position.x, bead->position.y, 0}; };
  for (std::size_t i = 0; i < 4; ++i) {
    const Bead* end = tangle.end[i];
    // The line starts a little way off the end, since the tangle's own last piece touches it there
    // and would count as a hit. With a space of 0.6 it starts 0.12 along, and a piece nearer than
    // 0.06 bars the way.
    const Vector3 from = vec_toward(flat(end), scale * places[i], 0.2 * tangle_geometry.space);
    for (const Bead& bead : tangle.beads)
      for (const Bead* next : bead.neighbour)
        if (&bead < next &&
            segment_distance(from, scale * places[i], flat(&bead), flat(next)) < 0.1 * tangle_geometry.space)
          return true;
  }
  return false;
}

}  // namespace

void choose_template_files(const std::string& suffix) {
  // Templates read under the old suffix would still be found by their letters, and the new files
  // would not be read.
  if (suffix != template_suffix) std::erase_if(tangle_templates, [](const TangleTemplate& t) { return t.from_file; });
  template_suffix = suffix;
}

TangleTemplate* find_tangle_template(char command) {
  TangleTemplate* pattern = installed_template(command);
  return pattern ? pattern : install_template_from_file(command);
}

void put_tangles_in_template(const TangleTemplate& pattern) {
  // The tangles keep their sizes, so the template grows until the largest one fits.
  double scale = 0;
  std::vector<HolderFrame> frames;
  const auto fit = [&](Tangle& tangle, double radius) {
    const Vector3 corner = centre_beads_in_tangle(tangle).high;
    // The size is the distance to the corner of the box plus a margin. A corner at (3, 4), a space
    // of 0.6 and a `par.close` of 0.5 need 5 + 0.12 + 0.5 = 5.62, which in a radius of 2 gives
    // 2.81.
    tangle.template_scale = (std::hypot(corner.x, corner.y) + 0.2 * tangle_geometry.space + par.close) / radius;
    scale = std::max(scale, tangle.template_scale);
  };
  auto tangle = tangle_stack.begin();
  for (const TangleHolder& holder : pattern.holders) {
    // Read before the push below, while `frames.size()` is still the index of this holder.
    const double free_part = pattern.free_parts[frames.size()];
    frames.push_back(*holder_frame(holder, pattern.beads));
    fit(*tangle++, free_part * frames.back().radius);
  }
  tangle = tangle_stack.begin();
  for (std::size_t h = 0; h < frames.size(); ++h, ++tangle) {
    const std::array<Vector3, 4> places = ends_around(pattern.holders[h], frames[h], pattern.beads);
    if (!strands_bar_the_way(*tangle, places, scale)) continue;
    lead_ends_to_corners(*tangle);
    // The tangle has changed its shape, so it is measured again, now against the nearest of the
    // holder's four ends. The scale can grow by this but not shrink.
    fit(*tangle, pattern.free_parts[h] * vec_length(std::ranges::min(places, {}, vec_length)));
  }

  Tangle& top = tangle_stack.front();
  tangle = tangle_stack.begin();
  int number = 0;
  for (const HolderFrame& frame : frames) {
    ++number;
    for (Bead& bead : tangle->beads) {
      const auto [x, y, z] = bead.position;
      // Only the holder's middle moves out with the scale; the tangle is turned into the frame at
      // its own size.
      bead.position = x * frame.u + y * frame.v + z * frame.w + scale * frame.centre;
      bead.holder = number;
    }
    tangle->display_scale = 0;
    ++tangle;
  }
  std::vector<Bead*> beads;
  beads.reserve(pattern.beads.size());
  // Added after the loop above, which would otherwise move these beads as a part of the first
  // tangle and give them its number.
  for (const Vector3& point : pattern.beads) beads.push_back(new_Bead(top, scale * point));
  for (const TangleTemplate::Strand& strand : pattern.strands) {
    // `last` is included: a strand from 4 to 7 gets the ties 4-5, 5-6 and 6-7, and 7-4 when it is
    // closed.
    for (int i = strand.first; i < strand.last; ++i) tie_beads(beads[i], beads[i + 1]);
    if (strand.closed) tie_beads(beads[strand.last], beads[strand.first]);
  }

  placed_tangle_radii.clear();
  tangle = tangle_stack.begin();
  for (std::size_t h = 0; h < frames.size(); ++h, ++tangle) {
    // From here on strands run through several tangles of the stack, so these have to be taken off
    // together.
    for (std::size_t i = 0; i < 4; ++i) tie_beads(tangle->end[i], beads[pattern.holders[h].bead[kHolderEnd[i]]]);
    // Uses the tangle's own scale, not the common one, so a small tangle gets a small circle.
    placed_tangle_radii.push_back(frames[h].radius * tangle->template_scale);
  }
  tsolver_circle_scale = scale * frames[0].radius;
  tsolver_circle_loc = scale * frames[0].centre;
}

}  // namespace vortikal
