/*
 * Appends shifted copies of chosen components to the end of the link. The command turns its words
 * into component numbers, makes room for all copies at once and then copies one component after
 * another, so the beads and components already there keep their numbers.
 */
#include "construct/shaping/duplicate.h"

#include <algorithm>
#include <numeric>
#include <vector>

#include "command/arguments.h"
#include "core/belongings.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

namespace {

/// There must be room.
void duplicate_component(int component) {
  const int first = link.component[component].first, n = link.component[component].beads();
  const Vector3 shift{par.dofx, par.dofy, par.dofz};
  // The new positions go past the last bead while bead_count is still the old one; add_component
  // then takes these n beads in.
  for (int i = 0; i < n; ++i) link.position[link.bead_count + i] = link.position[first + i] + shift;
  add_component(n, link.component[component].closed);
  ComponentRecord& copy = link.component[link.component_count - 1];
  const ComponentRecord place = copy;
  // The whole record is taken over and only the bead range is put back, or the copy would point at
  // the original's beads.
  copy = link.component[component];
  copy.first = place.first, copy.last = place.last;
  if (beads_have_masses()) {
    const auto masses = link.rmass.change().begin();
    std::copy_n(masses + first, n, masses + copy.first);
  }

  // For a copy of beads 0 to 2 in a link of 5 this becomes 0 1 2 3 4 0 1 2.
  std::vector<int> made_from(std::size_t(link.bead_count));
  std::iota(made_from.begin(), made_from.end(), 0);
  std::iota(made_from.end() - n, made_from.end(), first);
  beads_renumbered(link.bead_count - n, made_from);
}

/// A number is taken as it is, and refused when its turn comes.
std::vector<int> components_to_duplicate(const CommandWords& line) {
  if (line.count() == 0 || line.numeric(1)) return {line.integer(1)};
  for (const char* word : {"all", "last"})
    if (match_abbrev(line.word(1), word)) return chosen_components({"duplicate", word}, 1);
  return chosen_components(line, 1);
}

void duplicate_components(const CommandWords& line) {
  if (link.component_count == 0) return report_message("!duplicate: nothing to duplicate");
  const std::vector<int> chosen = components_to_duplicate(line);
  long beads = 0;
  for (int k : chosen) beads += valid_component(k) ? link.component[k].beads() : 0;
  if (!make_room_for_construction(beads, long(chosen.size()), false)) return;
  const ManyChanges one_refresh;
  for (int k : chosen) {
    // Copies made before a bad number stay.
    if (!valid_component(k)) return report_messagef("!duplicate: illegal value (%d) for parameter", k);
    duplicate_component(k);
  }
}

}  // namespace

void register_duplicate() {
  register_command("duplicate,dupl,dup", duplicate_components, kHarmless);
}

}  // namespace vortikal
