#include "tangle/calculator/templates.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "construct/links/conway_notation.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/files/read_knot.h"
#include "knotio/objects/snapshots.h"
#include "tangle/calculator/tangle.h"

namespace vortikal {

std::string template_suffix;
std::vector<double> placed_tangle_radii;
double tsolver_circle_scale = 1;
Vector3 tsolver_circle_loc;

namespace {

/// From the file with the holders of a basic polyhedron.
TangleTemplate* install_template_from_file(char command) {
  std::string name;
  const int vertices = lookup_basic_polyhedron(command, &name);
  if (vertices == 0) return nullptr;
  const std::string file = string_replace_all(name, "*", "s") + "tpoly" + template_suffix + ".k";
  const FileUse use = template_suffix.empty() ? FileUse::Own : FileUse::Read;
  const std::optional<std::string> content = read_whole_file(find_file_or_complain(file, use));
  if (!content) return nullptr;
  const LinkSetAside users_link;
  if (!load_knot_text(*content)) return nullptr;
  const int holders = int(tangle_holders.size());
  if (holders != vertices)
    report_messagef("!file `%s' loaded, but has wrong number of tangle holders (has %d, expecting %d)", file.c_str(),
                    holders, vertices);
  const bool good = holders == vertices && install_tangle_template({&command, 1});
  return good ? installed_template(command) : nullptr;
}

}  // namespace

TangleTemplate* find_tangle_template(char command) {
  TangleTemplate* pattern = installed_template(command);
  return pattern ? pattern : install_template_from_file(command);
}

void put_tangles_in_template(const TangleTemplate& pattern) {
  // The tangles keep their sizes, so the template grows until the largest one fits.
  double scale = 0;
  auto tangle = tangle_stack.begin();
  std::vector<HolderFrame> frames;
  for (const TangleHolder& holder : pattern.holders) {
    frames.push_back(*holder_frame(holder, pattern.beads));
    const Vector3 corner = centre_beads_in_tangle(*tangle).highest;
    tangle->template_scale =
        (std::hypot(corner.x, corner.y) + 0.2 * tangle_geometry.space + par.close) / frames.back().radius;
    scale = std::max(scale, tangle->template_scale);
    ++tangle;
  }

  Tangle& top = tangle_stack.front();
  tangle = tangle_stack.begin();
  int number = 0;
  for (const HolderFrame& frame : frames) {
    ++number;
    for (Bead& bead : tangle->beads) {
      const auto [x, y, z] = bead.position;
      bead.position = x * frame.u + y * frame.v + z * frame.w + scale * frame.centre;
      bead.holder = number;
    }
    tangle->display_scale = 0;
    ++tangle;
  }
  std::vector<Bead*> beads;
  beads.reserve(pattern.beads.size());
  for (const Vector3& point : pattern.beads) beads.push_back(new_Bead(top, scale * point));
  for (const TangleTemplate::Strand& strand : pattern.strands) {
    for (int i = strand.first; i < strand.last; ++i) tie_beads(beads[i], beads[i + 1]);
    if (strand.closed) tie_beads(beads[strand.last], beads[strand.first]);
  }

  placed_tangle_radii.clear();
  tangle = tangle_stack.begin();
  for (std::size_t h = 0; h < frames.size(); ++h, ++tangle) {
    const auto& [north_east, north_west, south_west, south_east] = pattern.holders[h].bead;
    tie_beads(tangle->end[kNorthWest], beads[north_west]);
    tie_beads(tangle->end[kNorthEast], beads[north_east]);
    tie_beads(tangle->end[kSouthEast], beads[south_east]);
    tie_beads(tangle->end[kSouthWest], beads[south_west]);
    placed_tangle_radii.push_back(frames[h].radius * tangle->template_scale);
  }
  tsolver_circle_scale = scale * frames[0].radius;
  tsolver_circle_loc = scale * frames[0].centre;
}

}  // namespace vortikal
