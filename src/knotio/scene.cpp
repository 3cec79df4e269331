/*
 * Moves knots between Knot values and the global link, whose components are consecutive runs of
 * beads in shared arrays. Whole knots go through append, while file readers grow the link piece by
 * piece with begin_component and then extend_last_component.
 */
#include "knotio/scene.h"

#include <algorithm>

#include "core/output.h"
#include "render/appearance/component_colours.h"

namespace vortikal {

namespace {

bool append(const Knot& knot, bool replace) {
  // Must come before the first change, so that a failure leaves the link as it was.
  if (!make_room_for_construction(knot.numVertices(), knot.numFilaments(), replace)) return false;
  if (replace) {
    link.bead_count = link.component_count = 0;
    forget_clusters();
  }
  for (const Filament& filament : knot.filaments) {
    if (filament.points.empty()) continue;
    ComponentRecord& c = link.component[link.component_count];
    c = filament;
    // The assignment above also copied the bead range the filament had elsewhere. With 5 beads in
    // the link, 3 points get first 5 and last 7, and bead_count becomes 8.
    c.first = link.bead_count;
    c.last = c.first + filament.numVertices() - 1;
    std::copy(filament.points.begin(), filament.points.end(), link.position.begin() + c.first);
    link.bead_count = c.last + 1;
    relink_component(link.component_count++);
  }
  if (!knot.name.empty()) link.name = knot.name;
  if (!knot.meta.empty()) scene_meta = knot.meta;
  if (knot.own_colours) par.scmode = 4;
  knot_changed();
  return true;
}

Filament filament_from_component(int i) {
  Filament filament;
  static_cast<ComponentRecord&>(filament) = link.component[i];
  filament.points.assign(link.position.begin() + filament.first, link.position.begin() + filament.last + 1);
  return filament;
}

}  // namespace

Knot knot_from_scene() {
  Knot knot;
  knot.name = link.name;
  knot.meta = scene_meta;
  knot.filaments.reserve(link.component_count);
  for (int i = 0; i < link.component_count; ++i) knot.filaments.push_back(filament_from_component(i));
  return knot;
}
bool knot_to_scene(const Knot& knot) {
  return append(knot, true);
}
// append keeps the old name and META data where the knot has none; a stored copy must bring back
// empty ones too.
bool stored_knot_to_scene(const Knot& knot) {
  if (!knot_to_scene(knot)) return false;
  link.name = knot.name;
  scene_meta = knot.meta;
  return true;
}
bool append_to_scene(const Knot& knot) {
  return append(knot, false);
}
void colour_loaded_components() {
  par.auto_colour ? spread_component_hues() : colour_components_by_hue();
}
bool begin_component() {
  // The storage doubles, so that a long file doesn't copy it again and again.
  const int wanted = link.component_count + 1;
  if (wanted >= link.component_capacity && !allocate_components(std::min(2 * wanted, kMostBeads))) return false;
  start_component();
  return true;
}
// Needs a component to extend. If it holds beads 10 to 12 and n is 2, the loop chains 13 and 14,
// next[12] changes from 10 to 13, and the ring is closed again between 14 and 10. In an empty
// component the first new bead's prev points outside it until that last step.
bool extend_last_component(long n) {
  const long wanted = link.bead_count + n;
  if (wanted > kMostBeads) return report_messagef("!too many beads (%ld)", wanted), false;
  if (wanted > link.bead_capacity && !allocate_beads(int(std::min(2 * wanted, long(kMostBeads))))) return false;
  ComponentRecord& c = link.component[link.component_count - 1];
  for (int b = link.bead_count; b < wanted; ++b) {
    link.prev[b] = b - 1;
    link.next[b] = b + 1;
    link.cluster[b] = 0;
  }
  if (c.beads() > 0 && n > 0) link.next[c.last] = link.bead_count;
  c.last = link.bead_count = int(wanted);
  --c.last;
  if (c.beads() > 0) link.next[c.last] = c.first, link.prev[c.first] = c.last;
  return true;
}
void set_knot_name(std::string_view name) {
  link.name = name;
}

}  // namespace vortikal
