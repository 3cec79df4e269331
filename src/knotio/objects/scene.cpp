/*
 * Carries knots between `Knot` values and the one link that the program works on, with its name,
 * file name and meta data. Reading copies components out as filaments; writing asks for room
 * first, then lays the filaments one after another into the bead arrays and reports the change.
 * Writing back an edited knot also works out which old bead each new one stands for, so that
 * masses and whatever else hangs on bead numbers can follow. The last functions make the link grow
 * in steps, a component and then its beads.
 */
#include "knotio/objects/scene.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <utility>

#include "core/belongings.h"
#include "core/borrowing.h"
#include "core/output.h"
#include "knotio/objects/file_names.h"
#include "render/appearance/component_colours.h"

namespace vortikal {

namespace {

bool room_for(const Knot& knot, bool replace) {
  return make_room_for_construction(knot.numVertices(), knot.numFilaments(), replace);
}

// Appends to the arrays without checking their size, so room_for must have agreed before.
void component_from_filament(const Filament& filament, bool own_colours) {
  ComponentRecord& c = link.component[link.component_count];
  // The assignment takes only the record part of the filament. What the slot held before is kept,
  // because a filament with no colour yet takes the colour of its place.
  const ComponentRecord place = std::exchange(c, filament);
  if (!filament.coloured && !own_colours && c.red + c.green + c.blue == 0)
    c.red = place.red, c.green = place.green, c.blue = place.blue;
  // The numbers copied from the filament are those of its old beads and are replaced here: 3
  // points after 10 beads get first 10 and last 12, and the count becomes 13.
  c.first = link.bead_count;
  c.last = c.first + filament.numVertices() - 1;
  std::copy(filament.points.begin(), filament.points.end(), link.position.begin() + c.first);
  link.bead_count = c.last + 1;
  relink_component(link.component_count++);
}
void append_filaments(const Knot& knot) {
  for (const Filament& filament : knot.filaments)
    if (!filament.points.empty()) component_from_filament(filament, knot.own_colours);
}

void append(const Knot& knot) {
  if (knot.own_colours) show_own_colours(knot.own_colours);
  append_filaments(knot);
  // Empty fields leave those of the link alone, so appending a nameless knot doesn't wipe the
  // name.
  if (!knot.name.empty()) link.name = knot.name;
  if (!knot.file.empty()) link_file_name = knot.file;
  if (!knot.meta.empty()) scene_meta = knot.meta;
  knot_changed();
}

void filament_from_component(Knot& knot, int i) {
  Filament& filament = knot.filaments.emplace_back();
  // Only the record part is assigned, so `first` and `last` still tell the old beads when the
  // filament is written back.
  static_cast<ComponentRecord&>(filament) = link.component[i];
  // Marks even black as a real colour, which the place in the link then won't replace.
  filament.coloured = true;
  filament.points.assign(link.position.begin() + filament.first, link.position.begin() + filament.last + 1);
}

/// How far along its chain each point lies, from 0 to 1.
std::vector<double> places_along(std::span<const Vector3> points, bool closed) {
  // Needs at least one point. A closed chain counts its closing edge too, so a unit square gives
  // 0, 0.25, 0.5 and 0.75, while a chain without length gives only zeros.
  std::vector<double> places{0};
  for (std::size_t i = 1; i < points.size(); ++i) places.push_back(places.back() + vec_dist(points[i - 1], points[i]));
  const double length = places.back() + (closed ? vec_dist(points.back(), points.front()) : 0);
  for (double& place : places) place = length > 0 ? place / length : 0;
  return places;
}
/// For each place the nearest one of the others. Both ascend.
std::vector<int> nearest_of(const std::vector<double>& others, const std::vector<double>& places, bool closed) {
  std::vector<int> nearest;
  // The index only moves forward, which is enough because both lists ascend. A tie goes to the
  // later one.
  int i = 0;
  for (const double place : places) {
    const auto distance = [&](int other) { return std::fabs(others[other] - place); };
    while (i + 1 < std::ssize(others) && distance(i + 1) <= distance(i)) ++i;
    // On a closed chain place 1 is the first point again: with others at 0, 0.25, 0.5 and 0.75,
    // place 0.9 is 0.15 from the last but 0.1 from the first.
    nearest.push_back(closed && 1 - place < distance(i) ? 0 : i);
  }
  return nearest;
}
/// The filament has other points than its component had beads, and now begins at this bead. What was at the old beads
/// is at the nearest new ones.
void hand_over(const Filament& filament, int first, const std::vector<Vector3>& old_places, NewBeadNumber& number) {
  const std::vector<double> before = places_along(std::span(old_places).subspan(filament.first, filament.beads()),
                                                  filament.closed),
                            now = places_along(filament.points, filament.closed);
  // Only the first call fills in -1; later ones keep the heirs found so far.
  number.heirs.resize(number.numbers.size(), -1);
  const std::vector<int> heirs = nearest_of(now, before, filament.closed),
                         origins = nearest_of(before, now, filament.closed);
  for (std::size_t b = 0; b < heirs.size(); ++b)
    if (int& heir = number.heirs[filament.first + b]; heir < 0) heir = first + heirs[b];  // else this is a copy
  for (std::size_t b = 0; b < origins.size(); ++b) number.origins[first + b] = filament.first + origins[b];
}

}  // namespace

Knot knot_from_scene(const std::function<bool(const ComponentRecord&)>& wanted) {
  Knot knot;
  knot.name = link.name;
  knot.file = link_file_name;
  knot.meta = scene_meta;
  knot.own_colours = layers_with_own_colours();
  if (!wanted) knot.filaments.reserve(link.component_count);
  for (int i = 0; i < link.component_count; ++i)
    if (!wanted || wanted(link.component[i])) filament_from_component(knot, i);
  return knot;
}
bool knot_to_scene(const Knot& knot) {
  // A refusal returns before the old link is cleared.
  if (!room_for(knot, true)) return false;
  clear_link();
  append(knot);
  return true;
}
bool append_to_scene(const Knot& knot) {
  if (!room_for(knot, false)) return false;
  undo_checkpoint();
  tell_borrower(kNewLink);
  append(knot);
  return true;
}

std::vector<int> beads_of_points(const Filament& filament) {
  // A list with one number for each point wins. Otherwise equal counts mean an unbroken run from
  // `first`, and -1 stands for a point without an old bead.
  if (filament.beads_of_points.size() == filament.points.size()) return filament.beads_of_points;
  std::vector<int> beads(filament.points.size(), -1);
  if (filament.beads() == filament.numVertices())
    std::iota(beads.begin(), beads.end(), filament.first);
  else if (!filament.closed && filament.beads() > 0 && !beads.empty())
    beads.back() = filament.last, beads.front() = filament.first;
  return beads;
}
bool edited_knot_to_scene(const Knot& knot) {
  if (!room_for(knot, true)) return false;
  undo_checkpoint();
  const bool had_masses = beads_have_masses();
  // With the count at 0 the filaments are written from bead 0 over the old ones, so masses and
  // places must be copied before that.
  const int before = std::exchange(link.bead_count, 0);
  const std::vector masses(link.rmass.begin(), link.rmass.begin() + (had_masses ? before : 0));
  const auto has_other_points = [](const Filament& f) {
    return f.beads_of_points.empty() && f.beads() > 0 && f.numVertices() > 0 && f.numVertices() != f.beads();
  };
  // The old places are needed only to match beads by their distance along the chain, so otherwise
  // nothing is copied.
  const int needed = std::ranges::any_of(knot.filaments, has_other_points) ? before : 0;
  const std::vector places(link.position.begin(), link.position.begin() + needed);
  link.component_count = 0;
  append_filaments(knot);
  std::vector<int> old_numbers;
  old_numbers.reserve(std::size_t(link.bead_count));
  for (const Filament& filament : knot.filaments) {
    const std::vector<int> beads = beads_of_points(filament);
    // Indexed by new bead number. Empty filaments add nothing here and get no component either, so
    // both stay in step.
    old_numbers.insert(old_numbers.end(), beads.begin(), beads.end());
  }
  if (had_masses) {
    // Points without an old bead get mass 1, which counts as having no mass of its own.
    std::ranges::transform(old_numbers, link.rmass.change().begin(),
                           [&](int old) { return old < 0 ? 1 : masses[old]; });
    const auto own = [](double mass) { return mass != 1; };
    if (std::ranges::count_if(masses, own) >
        std::count_if(link.rmass.begin(), link.rmass.begin() + link.bead_count, own))
      report_message("r-masses dropped: the link has no such beads any more");
  }
  NewBeadNumber number = new_bead_number(before, std::move(old_numbers));
  int first = 0;
  for (const Filament& filament : knot.filaments) {
    // Fills in heirs and origins, so it must come before beads_renumbered passes the numbers on.
    if (has_other_points(filament)) hand_over(filament, first, places, number);
    first += filament.numVertices();
  }
  beads_renumbered(number);
  knot_changed();
  return true;
}
void recolour_after_load() {
  par.auto_colour ? spread_component_hues() : colour_components_by_hue();
}
bool begin_component() {
  // The storage doubles, so that a long file doesn't copy it again and again.
  const int wanted = link.component_count + 1;
  // Grows already when the new count reaches the capacity: 7 components in 8 slots ask for 16.
  if (wanted >= link.component_capacity && !allocate_components(std::min(2 * wanted, kMostBeads))) return false;
  start_component();
  return true;
}
bool extend_last_component(long n) {
  // Needs a component to extend, and one whose beads end the array. Places aren't set here.
  const long wanted = link.bead_count + n;
  if (wanted > kMostBeads) return report_failure(text_printf("!too many beads (%ld)", wanted));
  if (wanted > link.bead_capacity && !allocate_beads(int(std::min(2 * wanted, long(kMostBeads))))) return false;
  ComponentRecord& c = link.component[link.component_count - 1];
  for (int b = link.bead_count; b < wanted; ++b) {
    // The first and last of these links may point outside the component; the lines after the loop
    // set them right.
    link.prev[b] = b - 1;
    link.next[b] = b + 1;
    link.cluster[b] = 0;
  }
  // The old last bead pointed back to the first one, so it is joined to the new beads before
  // `last` moves.
  if (c.beads() > 0 && n > 0) link.next[c.last] = link.bead_count;
  c.last = link.bead_count = int(wanted);
  --c.last;
  // Closes the ring anew: beads 0 to 2 extended by 2 get last 4, with 0 after 4 and 4 before 0.
  if (c.beads() > 0) link.next[c.last] = c.first, link.prev[c.first] = c.last;
  return true;
}

}  // namespace vortikal
