/*
 * Shows grids of knots or tangles and turns a click on one into numbers of the solver's question.
 * tsolver_load_zoo clears the scene, picks the list for the wanted kind and hands the grid its
 * callbacks for the picture, the click and the prompt. These read `tsolver_which_zoo` later on, so
 * it has to agree with what is shown. Cells count from 1, while the lists count from 0. A click on
 * a neighbour also solves at once; the other kinds just set their pair.
 */
#include "tangle/ravelix/ravelix_zoo.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string>

#include "app/shell/modes.h"
#include "app/shell/preferences.h"
#include "command/command.h"
#include "command/parameters.h"
#include "construct/shaping/fitting.h"
#include "construct/shaping/transform.h"
#include "core/borrowing.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "knotio/collections/zoo_grid.h"
#include "knotio/files/read_knot.h"
#include "panel/toolkit/panel_window.h"
#include "render/view/link_zoom.h"
#include "tangle/calculator/calculator.h"
#include "tangle/ravelix/fraction_lists.h"
#include "tangle/ravelix/ravelix.h"
#include "tangle/ravelix/reaction_paths.h"

namespace vortikal {

RavelixZooSettings ravelix_zoo;

namespace {

constexpr double kCatalogueTube = 0.9, kBuiltTube = 0.4;
constexpr double kBuiltSize = 10;  ///< from the middle of a cell almost to its edge

int tsolver_which_zoo = kFirstKnotZoo;
std::array<int, 2> tsolver_load_zoo_index{};  ///< of the lists of knots

// The kinds for knots would fall through to distZoo, so shows_knot_list has to sort them out
// first.
RatZoo& current_list() {
  return tsolver_which_zoo == kFirstTangleZoo ? f1g1Zoo : tsolver_which_zoo == kSecondTangleZoo ? f2g2Zoo : distZoo;
}
// Relies on the two kinds for knots having the lowest numbers, which also makes them fit
// `tsolver_load_zoo_index`.
bool shows_knot_list() {
  return tsolver_which_zoo <= kSecondKnotZoo;
}

/// Makes p/q the link: the tangle itself, or its closure.
void build_fraction(int p, int q, char end) {
  param_set("cyl-rad", kBuiltTube);
  if (construct_rational_tangle(p, q) && execute_tc_command(end)) fit_link_to_size(kBuiltSize);
}

void set_pair(int kind, int p, int q) {
  RavelixState& r = tangle_solver;
  // Indexed by the kind of zoo. A neighbour goes into Z/V like a second knot, since A/B is the
  // knot it is a neighbour of.
  int* const pairs[][2] = {{&r.A, &r.B}, {&r.Z, &r.V}, {&r.f1, &r.g1}, {&r.f2, &r.g2}, {&r.Z, &r.V}};
  *pairs[kind][0] = p;
  *pairs[kind][1] = q;
  set_tangle_solver2_button();
  update_control_panel();
}

// Cells of the lists of knots, whose pictures come from the catalogue or are built.

const ConwayFraction* listed_knot(int n) {
  const std::vector<ConwayFraction>& list = read_fractions();
  // The list repeats without end: with 50 entries, cell 51 shows entry 0 again.
  return list.empty() ? nullptr : &list[std::size_t(n - 1) % list.size()];
}
std::string knot_caption(int n, const ConwayFraction& knot) {
  return text_printf("%zu: %s   %d/%d", std::size_t(n - 1) % read_fractions().size(), knot.label().c_str(), knot.p,
                     knot.q);
}
std::optional<std::string> show_listed_knot(int n) {
  const ConwayFraction* knot = listed_knot(n);
  if (!knot) return {};
  // A missing file or a failed load isn't an error: the knot is then built from its fraction.
  if (ravelix_zoo_kind == 1 && !find_file_path(knot->name).empty() && load_knot_file(knot->name)) {
    param_set("cyl-rad", kCatalogueTube);
    // The catalogue has one of the two mirror images, so an entry whose label has a star is
    // reflected in z. One that is built from p/q needs no such step.
    if (knot->mirrored()) scale_link({1, 1, -1});
  } else {
    build_fraction(knot->p, knot->q, 'N');
  }
  return knot_caption(n, *knot);
}
void choose_listed_knot(int n) {
  const ConwayFraction* knot = listed_knot(n);
  if (!knot) return;
  output_text(knot_caption(n, *knot) + "\n");
  set_pair(tsolver_which_zoo, knot->p, knot->q);
}

// Cells of the other lists.

std::optional<Fraction> listed_fraction(int n) {
  const RatZoo& zoo = current_list();
  // A paged list holds just the page that starts at its offset: with offset 25, cell 27 is entry
  // 1. A whole list is indexed directly, and cell 27 is entry 26.
  const int i = n - 1 - (zoo.paged ? zoo.offset : 0);
  if (i < 0 || i >= std::ssize(zoo.fractions)) return {};
  return zoo.fractions[i];
}
std::optional<std::string> show_fraction(int n) {
  const std::optional<Fraction> f = listed_fraction(n);
  if (!f) return {};
  // Neighbours are knots and are closed; the tangles for f1/g1 and f2/g2 stay open.
  build_fraction(f->first, f->second, tsolver_which_zoo == kNeighbourZoo ? 'N' : '.');
  return text_printf("%d: %s %d/%d", n, get_abcr_name(f->first, f->second).c_str(), f->first, f->second);
}
void choose_fraction(int n) {
  const std::optional<Fraction> f = listed_fraction(n);
  if (!f) return report_message("!index out of bounds.");
  set_pair(tsolver_which_zoo, f->first, f->second);
  if (tsolver_which_zoo != kNeighbourZoo) return;
  // Has to be set before the solve, as show_answer may store it with the question in the history.
  distZoo.current = n - 1;
  ravelix_zoo.neighbours_shown = true;
  solve_tangle_equation2();
}

std::string prompt() {
  constexpr const char* kPairs[] = {"A and B", "Z and V", "f1 and g1", "f2 and g2", "Z and V"};
  return text_printf("Click on a knot to set %s values.\n", kPairs[tsolver_which_zoo]);
}

void ravelix_guipref_set(const CommandWords& line) {
  const std::string& key = line.word(2);
  if (match_abbrev_nocase(key, "zoo")) {
    // A size outside the slider's range is pulled into it, and a kind other than 2 counts as 1.
    ravelix_zoo.size = std::clamp(line.integer(3), 3, 9);
    ravelix_zoo_kind = line.integer(4) == 2 ? 2 : 1;
  } else if (match_abbrev_nocase(key, "tube")) {
    ravelix_zoo.scale = line.real(3), ravelix_zoo.tube = line.real(4);
  } else if (match_abbrev_nocase(key, "3drpath")) {
    tsolver_distance_graph = line.integer(3) == 2 ? 2 : 1;
  }
}
void ravelix_guipref_save(std::string& lines) {
  // A fresh object holds the defaults, and just the lines that differ from them are written, in
  // the form that ravelix_guipref_set reads.
  const RavelixZooSettings start;
  const RavelixZooSettings& zoo = ravelix_zoo;
  if (zoo.size != start.size || ravelix_zoo_kind != 1)
    lines += text_printf("guipref Ravelix zoo %d %d\n", zoo.size, ravelix_zoo_kind);
  if (zoo.scale != start.scale || zoo.tube != start.tube)
    lines += text_printf("guipref Ravelix tube %f %f\n", zoo.scale, zoo.tube);
  if (tsolver_distance_graph != 1) lines += text_printf("guipref Ravelix 3drpath %d\n", tsolver_distance_graph);
}

}  // namespace

void tsolver_load_zoo(int kind) {
  end_borrowing();
  hide_link_settings();  // such as the texts of a graph; the user's own stay with his link
  for (const char* line : {"go 0", "sphere off", "colour off", "select off", "scenery off", "mode s"})
    execute_command(line);
  if (interaction_mode() != kViewing) set_interaction_mode(kViewing);
  ravelix_zoo.scale = zoom_without_link();
  // Taken before the grid starts, as the pictures set their own `cyl-rad`.
  ravelix_zoo.tube = par.cyl_rad;
  ravelix_zoo.neighbours_shown = false;
  execute_command("string");
  tsolver_which_zoo = kind;
  const int size = ravelix_zoo.size, cells = size * size;
  if (shows_knot_list()) {
    const int count = int(read_fractions().size());
    if (count == 0) return;
    const ZooSource source{count, true, show_listed_knot, choose_listed_knot, prompt};
    return zoo_grid_start(source, {tsolver_load_zoo_index[kind] + 1, size, size, 2});
  }
  RatZoo& zoo = current_list();
  zoo.paged = kind != kNeighbourZoo;
  if (zoo.paged ? !tsolver_load_zoo_fg(zoo, cells) : !tsolver_load_zoo_dist1()) return;
  const ZooSource source{int(zoo.fractions.size()), true, show_fraction, choose_fraction, prompt};
  zoo_grid_start(source, {zoo.offset + 1, size, size, 2});
  if (kind != kNeighbourZoo) return;
  // The last neighbour on show counts as the current one: with 40 neighbours and 25 cells that is
  // index 24, so `next` goes on with 25, the first one not yet seen.
  distZoo.current = std::min(zoo.offset + cells, int(zoo.fractions.size())) - 1;
  ravelix_zoo.neighbours_shown = true;
  update_control_panel();
}

void tsolver_rewind_knot_zoos() {
  tsolver_load_zoo_index = {};
}

void tsolver_zoo_nav(int direction) {
  const int step = (direction ? 1 : -1) * ravelix_zoo.size * ravelix_zoo.size;
  if (shows_knot_list()) {
    int& first = tsolver_load_zoo_index[tsolver_which_zoo];
    // The last page of knots stays full: with 60 knots and 25 cells, a step from 25 stops at 60 -
    // 25 = 35. A list shorter than a page stays at 0.
    first = std::max(0, std::min(first + step, int(read_fractions().size()) - std::abs(step)));
  } else {
    RatZoo& zoo = current_list();
    // A paged list goes on without end, but the neighbours don't: with 40 of them, a step from 25
    // to 50 is ignored.
    if (zoo.paged || zoo.offset + step < std::ssize(zoo.fractions)) zoo.offset = std::max(0, zoo.offset + step);
  }
  tsolver_load_zoo(tsolver_which_zoo);
}

void tsolver_dist1_prev_next(int step) {
  const int count = int(distZoo.fractions.size());
  if (count == 0) return report_message("!Absurd size for distance 1 zoo!");
  tsolver_which_zoo = kNeighbourZoo;
  // Adding `count` lets a step back from index 0 reach the end: with 10 neighbours, (10 - 1 + 0) %
  // 10 = 9, which is cell 10.
  choose_fraction((count + step + distZoo.current) % count + 1);
}

void register_ravelix_zoo() {
  register_interface_preference({"Ravelix", ravelix_guipref_set, ravelix_guipref_save});
}

}  // namespace vortikal
