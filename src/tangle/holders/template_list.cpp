/*
 * Turns the current link and its holders into an operator of the tangle calculator, kept in a list
 * under one letter. install_tangle_template makes its refusals before it touches the list, so a
 * failed call leaves the earlier templates alone. The hints about steep, crossed or obstructed
 * holders don't stop it. The helpers behind them use holder frames untested and rely on the
 * soundness check made first.
 */
#include "tangle/holders/template_list.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>
#include <set>

#include "command/command.h"
#include "construct/links/conway_notation.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

// A list keeps its elements in place when others are added, so pointers from installed_template
// stay valid.
std::list<TangleTemplate> tangle_templates;

namespace {

// A bead named twice within one holder is caught as well, since one set serves all the holders.
bool holders_share_no_end() {
  std::set<int> held;
  for (const TangleHolder& holder : tangle_holders)
    for (const int bead : holder.bead)
      if (!held.insert(bead).second) return report_failure(text_printf("!bead %d belongs to two tangle holders", bead));
  return true;
}

/// A tangle is flat: the farther its ends must reach up and down, the sooner they meet other strands.
void tell_of_steep_holders() {
  // Height is measured along the normal of the disc. With a radius of 4, an end more than 2 off
  // the middle plane brings the message, and the first such holder ends the search.
  for (std::size_t h = 0; h < tangle_holders.size(); ++h) {
    const HolderFrame frame = *holder_frame(tangle_holders[h], link.position);
    const auto height = [&](int bead) { return std::abs(vec_dot(link.position[bead] - frame.centre, frame.w)); };
    if (std::ranges::max(tangle_holders[h].bead | std::views::transform(height)) > 0.5 * frame.radius)
      return output_textf(
          "the ends of tangle holder %zu lie far from one plane: if they are named in their order around it, tangles "
          "fit better after `scale 1 1 0.1'\n",
          h);
  }
}

/// Whether ends near one plane follow each other around their middle: only then no other order spans a larger area.
/// Where one strand is far above the other, nobody can tell.
bool ends_are_in_order(const std::array<int, 4>& ends) {
  const auto side = [&](int i, int j) { return link.position[ends[i]] - link.position[ends[j]]; };
  // The cross product of the diagonals is twice the area that the order spans. The two other ways
  // to pair the ends are tried next. A unit square named in order gives 2 here and 0 for both
  // others; with two neighbours exchanged, this one is 0 and another is 2.
  const Vector3 across = vec_cross(side(0, 2), side(1, 3));
  const double area =
      std::max(vec_length(vec_cross(side(0, 1), side(2, 3))), vec_length(vec_cross(side(0, 3), side(1, 2))));
  // The product with a side measures how far one diagonal lies above the other. It is a length
  // cubed, as is an area to the power 1.5, so the threshold doesn't depend on scale. Beyond it the
  // order is accepted unjudged.
  return !clearly_less(vec_length(across), area) || std::abs(vec_dot(across, side(0, 1))) > 0.05 * std::pow(area, 1.5);
}

void tell_of_crossed_ends() {
  for (std::size_t h = 0; h < tangle_holders.size(); ++h)
    if (!ends_are_in_order(tangle_holders[h].bead))
      return output_textf(
          "the ends of tangle holder %zu are not named in their order around it: a tangle there gets a twist\n", h);
}

/// The part of a holder's radius that no strand comes into. Tells when a tangle would be entangled with strands there.
double free_part(std::size_t h) {
  const Vector3 centre = holder_frame(tangle_holders[h], link.position)->centre;
  const auto distance = [&](int bead) { return vec_dist(link.position[bead], centre); };
  const double nearest_end = std::ranges::min(tangle_holders[h].bead | std::views::transform(distance));
  double nearest = nearest_end;
  for_each_cylinder([&](int i, int) {
    nearest = std::min(nearest, point_segment_distance(centre, link.position[i], link.position[link.next[i]]));
  });
  // The strands that start at the ends come about as near as the ends themselves, hence the
  // margin. With the nearest end at 4, a strand at 3 leaves 0.75 of the radius. One nearer than 2
  // isn't avoided by shrinking: it brings the message and the full radius.
  if (nearest > 0.95 * nearest_end) return 1;
  if (nearest >= 0.5 * nearest_end) return nearest / nearest_end;
  output_textf("strands run through tangle holder %zu: a tangle there is entangled with them\n", h);
  return 1;
}

}  // namespace

TangleTemplate* installed_template(char command) {
  const auto found = std::ranges::find(tangle_templates, command, &TangleTemplate::command);
  return found == tangle_templates.end() ? nullptr : &*found;
}

bool install_tangle_template(std::string_view name) {
  constexpr std::string_view kReserved = "e><#*rxy@_0i?co!~zZ+-.,NDX$|&(`";
  if (tangle_holders.empty()) return report_failure("!need at least one tangle holder");
  if (link.component_count < 2)
    return report_failure(text_printf("!too few components (%d) to install as tangle template", link.component_count));
  if (!tangle_holders_are_sound() || !holders_share_no_end()) return false;
  const char command = name.empty() ? 't' : name[0];
  if (kReserved.find(command) != kReserved.npos) {
    output_textf("`%c' is a reserved tangle command\n", command);
    return false;
  }
  // A result of 0 puts no condition on the number of holders; otherwise the two numbers must
  // agree.
  const int vertices = lookup_basic_polyhedron(command), holders = int(tangle_holders.size());
  if (vertices && vertices != holders) {
    output_textf("command `%c' expects %d tangle holders, current link has %d\n", command, vertices, holders);
    return false;
  }

  tell_of_steep_holders();
  tell_of_crossed_ends();
  std::vector<double> free_parts;
  // Entry h belongs to holder h, an order that the template keeps.
  for (std::size_t h = 0; h < tangle_holders.size(); ++h) free_parts.push_back(free_part(h));
  TangleTemplate* pattern = installed_template(command);
  if (pattern)
    print_verbose("overwriting previous template...\n");
  else
    pattern = &tangle_templates.emplace_back();
  *pattern = {
      command, tangle_holders, free_parts, {link.position.begin(), link.position.begin() + link.bead_count}, {}};
  // The assignment above has emptied the strands and reset from_file, so nothing of an overwritten
  // template remains. The strands' first and last are indices into the copied beads.
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    pattern->strands.push_back({c.first, c.last, c.closed});
  }
  execute_command("name init");
  execute_command("meta -init");
  print_verbose(
      text_printf("current link installed as tangle template with tangle calculator command `%c'\n", command));
  return true;
}

}  // namespace vortikal
