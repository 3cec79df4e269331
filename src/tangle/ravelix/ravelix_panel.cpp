/*
 * Builds the four pages of the tangle solver: two where fractions are chosen and solved, one that
 * relaxes part of a link and one with examples. The controls are bound to `tangle_solver`, the zoo
 * settings and the relaxation parameters, and callbacks act on a change. Builders keep pointers to
 * the objects that come and go, and tsolver_refresh_buttons hides and labels these. Entering a
 * page ends a relaxation, and the solver's pages also set the mode. A relaxation takes over the
 * user's forces and wall, which run_ended and take_sphere_away give back.
 */
#include "tangle/ravelix/ravelix_panel.h"

#include <array>
#include <cstdio>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "command/command.h"
#include "core/borrowing.h"
#include "core/files.h"
#include "core/output.h"
#include "core/parameters.h"
#include "dynamics/relax/integrators.h"
#include "dynamics/relax/relax.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"
#include "tangle/calculator/calculator_panel.h"
#include "tangle/ravelix/fraction_lists.h"
#include "tangle/ravelix/ravelix.h"
#include "tangle/ravelix/ravelix_zoo.h"
#include "tangle/ravelix/reaction_paths.h"
#include "tangle/ravelix/solution_display.h"

namespace vortikal {

namespace {

constexpr unsigned kPage = panel_mask(kRavelixPanel);
// Each value is 1 shifted by the page's number, which the navigation buttons pass on: page 3 is 1
// << 3 = 8, kXMask.
enum SubPanel : unsigned { kDynaMask = 2, kRMask = 4, kXMask = 8, kExamplesMask = 16 };
constexpr int kRoller = kLinear | kHorizontal | kUnbounded | kNarrow;

constexpr char kZooHint[] = "Use rollers or click for zoo --> ";

// The roller works on `value` itself, so it needs a variable that lasts as long as the panel. A
// change goes back to the first solution and checks for lowest terms again, and the Solve button
// follows.
PanelObject* add_roller(const PageBuilder& page, int& value, std::string_view label, double x, double y) {
  return page.slider(kRoller, value, label, set_tangle_solver2_button, x, y, 74, -6, 6);
}

// Buttons that are there only at times.

std::vector<PanelObject*> second_tangle, neighbour_buttons, memory_buttons;
// `action` is the number that tsolver_browse takes; the refresh also reads from it which free
// parameter the button belongs to.
struct BrowseButton {
  PanelObject* object;
  int action;
};
// The Ravelix-R page adds six and the Ravelix-X page two, and one refresh serves them all.
std::vector<BrowseButton> tsolver_pobj;

void add_browse_buttons(const PageBuilder& page, int count, double x, double y, double step, double width) {
  // The question marks stand until a refresh puts in the name of the free parameter. A `count` of
  // 2 makes just the steps between solutions.
  constexpr const char* kLabels[] = {"up", "down", "incr ?", "decr ?", "incr ?", "decr ?"};
  for (int k = 0; k < count; ++k)
    tsolver_pobj.push_back({page.button(kLabels[k], tsolver_browse, k, x + step * k, y, width), k});
}

/// Brings labels and hidden objects up to date.
void tsolver_refresh_buttons() {
  // A filter chooses the free parameters itself.
  const int parameters = tangle_solver.filter_f2g2 || tangle_solver.mode == 1 ? 0 : tangle_solver.num_free_params;
  for (const auto& [object, action] : tsolver_pobj) {
    // Half the action is the number of free parameters that a button needs: 0 for actions 0 and 1,
    // 1 for 2 and 3, 2 for 4 and 5. With one parameter, action 3 is shown, as 1 > 1 is false, and
    // action 4 is hidden, as 2 > 1.
    object->hidden = !tangle_solver.can_browse || action / 2 > parameters;
    if (action >= 2)
      set_button_label(object, std::string(action % 2 ? "decr " : "incr ") +
                                   (action < 4 ? tangle_solver.name_i : tangle_solver.name_j));
  }
  for (PanelObject* object : second_tangle) object->hidden = !tangle_solver.filter_f2g2;
  // A list without a centre equals no fraction, so the buttons stay hidden until the neighbours of
  // just this A/B are at hand, and a turn of either roller hides them again.
  const bool neighbours_known = distZoo.centre == Fraction{tangle_solver.A, tangle_solver.B};
  for (PanelObject* object : neighbour_buttons) object->hidden = !ravelix_zoo.neighbours_shown || !neighbours_known;
  for (std::size_t k = 0; k < memory_buttons.size(); ++k) {
    memory_buttons[k]->hidden = k >= previous_rpath_new.size();
    // Has to leave before the index below, as a hidden button has no entry in the list.
    if (memory_buttons[k]->hidden) continue;
    const auto& [A, B, Z, V] = previous_rpath_new[k];
    set_button_label(memory_buttons[k], text_printf("%d/%d <> %d/%d", A, B, Z, V));
  }
}

// What both of the solver's pages have.

int tsolver_fzoo_mode = 1;  ///< knot, link, new1, new2

void set_tsolver_fzoo_mode(int, int* mask) {
  // Choice 1 gives list 0 and choice 2 gives list 1; the two others leave the list in use as it
  // is.
  if (*mask <= 2) current_fzoo = *mask == 2;
  // The places reached in the old list mean nothing in another, so both knot zoos start from the
  // top.
  tsolver_rewind_knot_zoos();
}

void add_zoo_settings(const PageBuilder& page, double y) {
  // The range from 3 to 9 is also the one to which ravelix_guipref_set holds a saved size, so the
  // two belong together.
  page.slider(kLinear | kHorizontal, ravelix_zoo.size, " zoo size", nullptr, 4, y, 80, 3, 9);
  page.choice(tsolver_fzoo_mode, " knot| link| new1| new2", set_tsolver_fzoo_mode, 89, y - 13.714, 27.428);
  page.choice(ravelix_zoo_kind, " cat| rat", nullptr, 114, y, 13.714);
  page.label("zoo mode", 134, y, 15);
}

// Whatever a click has made of `solvable`, solve_tangle_equation2 works it out again from the
// fractions, so the toggle falls back to the truth at once.
void solve(int) {
  solve_tangle_equation2();
}

void build_ravelix_r_panel() {
  const PageBuilder page{kPage, kRMask};
  struct Choice {
    const char *title, *p, *q;
    int RavelixState::*numerator, RavelixState::*denominator;
  };
  // The row's number doubles as the kind of zoo that its button loads, so the rows have to keep
  // the order of the pairs in set_pair of the zoo code.
  constexpr Choice kChoices[] = {{"Enter first knot, N(A/B)", " A", " B", &RavelixState::A, &RavelixState::B},
                                 {"Enter second knot, N(Z/V)", " Z", " V", &RavelixState::Z, &RavelixState::V},
                                 {"Choose", " f1", " g1", &RavelixState::f1, &RavelixState::g1},
                                 {"Choose", " f2", " g2", &RavelixState::f2, &RavelixState::g2}};
  page.label("Ravelix-R", 4, 275, 15);
  for (int k = 0; k < 4; ++k) {
    const Choice& choice = kChoices[k];
    const double y = 263 - 34 * k;
    const std::vector<PanelObject*> objects{page.label(choice.title, 4, y), page.label(kZooHint, 4, y - 10),
                                            page.button("Load Zoo", tsolver_load_zoo, k, 108, y - 10, 48),
                                            add_roller(page, tangle_solver.*choice.numerator, choice.p, 4, y - 22),
                                            add_roller(page, tangle_solver.*choice.denominator, choice.q, 82, y - 22)};
    // Kept so that the refresh can hide the whole row while the filter on f2/g2 is off.
    if (k == 3) second_tangle = objects;
  }
  // The two filters go into the solver's flags and can change which solutions there are, so the
  // place among them is given up. Bead masses aren't among the flags, and their box needs no such
  // step.
  const auto changed = [](int, int*) { set_tangle_solver2_button(); };
  page.boxes(tangle_solver.filter_f2g2, " filter f2/g2", changed, 4, 127);
  page.boxes(tangle_solver.set_bead_masses, " set bead masses", nullptr, 39, 127);
  page.boxes(tangle_solver.ignore_duplicates, " filter duplicates", changed, 84, 127);
  page.toggle(tangle_solver.solvable, "Solve", "  ---  ", solve, 4, 103, 35);
  page.button("Random", randomize_tangle_solver2, 43, 103, 35);
  add_browse_buttons(page, 6, 4, 88, 26, 22);
  add_zoo_settings(page, 66);
  page.label("Buttons below will be moved to view window:", 4, 42);
  page.button("zoo up", tsolver_zoo_nav, 0, 4, 32, 35);
  page.button("zoo down", tsolver_zoo_nav, 1, 43, 32, 35);
}

void build_ravelix_x_panel() {
  const PageBuilder page{kPage, kXMask};
  page.label("Ravelix-X", 4, 275, 15);
  page.label("Enter first knot, N(A/B)", 4, 263);
  page.label(kZooHint, 4, 253);
  page.button("Load Zoo", tsolver_load_zoo, kFirstKnotZoo, 108, 253, 48);
  add_roller(page, tangle_solver.A, " A", 4, 241);
  add_roller(page, tangle_solver.B, " B", 82, 241);
  page.label("Find all knots of distance 1 from above knot", 4, 229);
  // Loads the neighbours of A/B into distZoo; a click on one of them sets Z/V and solves at once.
  page.button("Find Now", tsolver_load_zoo, kNeighbourZoo, 4, 217, 48);
  page.button("Path to unknot", tsolver_reaction_path, 56, 217, 100);
  page.label("Previous reaction paths:", 4, 205);
  // Three stand in a row: button 4 is at 4 + 52 * 1 = 56 in the lower one. The number is also the
  // index in `previous_rpath_new`, so a seventh path would have no button.
  for (int k = 0; k < 6; ++k)
    memory_buttons.push_back(page.button("---", load_previous_rpath_new, k, 4 + 52 * (k % 3), k < 3 ? 193 : 181, 48));
  page.label("Optional: Enter second knot, N(Z/V)", 4, 169);
  page.label(kZooHint, 4, 159);
  page.button("Load Zoo", tsolver_load_zoo, kSecondKnotZoo, 108, 159, 48);
  add_roller(page, tangle_solver.Z, " Z", 4, 147);
  add_roller(page, tangle_solver.V, " V", 82, 147);
  page.toggle(tangle_solver.solvable, "Find solutions", "  ---  ", solve, 56, 133, 48);
  page.label("For more solutions:", 4, 121);
  page.label("same knot pair (new U):", 4, 111);
  // Two are enough here, since the refresh counts no free parameters for crossing changes.
  add_browse_buttons(page, 2, 4, 99, 31.2, 27.2);
  page.label("Same A/B, set Z/V to", 97.6, 117);
  page.label("prev/next knot in dist. 1 zoo", 97.6, 111);
  // The arguments are steps through distZoo, whose ends are joined.
  neighbour_buttons = {page.button("prev", tsolver_dist1_prev_next, -1, 97.6, 99, 27.2),
                       page.button("next", tsolver_dist1_prev_next, 1, 128.8, 99, 27.2)};
  add_zoo_settings(page, 63);
  page.choice(tsolver_distance_graph, " 2D| 3D", nullptr, 114, 46, 13.714);
  page.label("dist graph", 134, 46, 15);
  page.button("zoo up", tsolver_zoo_nav, 0, 4, 41, 35);
  page.button("zoo down", tsolver_zoo_nav, 1, 43, 41, 35);
  page.button(
      "toggle nodes", [] { execute_command("mode ~k"); }, 4, 24, 74);
  page.button("--> examples", tangle_panel_radio_callback, 4, 82, 24, 74);
}

// Relaxation of one part of a link, inside or outside the sphere around a tangle.

struct ForcePair {
  double charge, hooke;
};
// Kept apart from `par`, so that the sliders of a part can be set before it runs. The second pair
// also serves `relax all`.
ForcePair inside_forces{1.5, 2}, outside_forces{15, 1};
enum RelaxMode { kRelaxInside = 0, kRelaxOutside = 1, kStopRelaxing = 2, kRelaxAll = 3 };
// The toggles are bound to these entries, and ravelix_dyna_relax_mode leaves at most one of them
// set. The place of kStopRelaxing stays 0.
std::array<int, 4> relaxing{};  ///< by mode

std::optional<ForcePair> forces_before;  ///< while a run of this page goes on

void apply(const ForcePair& forces) {
  par.hooke = forces.hooke;
  par.charge = forces.charge;
}
/// Changed sliders matter to a run of their own part.
void inside_forces_changed() {
  // With its part at rest a slider just keeps its value, which the next start applies.
  if (relaxing[kRelaxInside]) apply(inside_forces);
}
void outside_forces_changed() {
  // Both runs that start with the outside pair have to follow its sliders.
  if (relaxing[kRelaxOutside] || relaxing[kRelaxAll]) apply(outside_forces);
}
void run_ended() {
  // A run that this page didn't start has saved no forces, and its parameters must be left alone.
  if (!forces_before) return;
  // The store is emptied in the same step, so a second call can't write old forces over what the
  // user has set since.
  apply(*std::exchange(forces_before, std::nullopt));
  relaxing = {};
}

/// The user's `walindex` while one part is walled in by its sphere.
std::optional<int> walls_before;
bool walled_by_sphere() {
  // These are the values that ravelix_dyna_relax_mode sets, 101 for the inside and 102 for the
  // outside.
  return par.walindex == 101 || par.walindex == 102;
}
void take_sphere_away() {
  par.wall = 0;
  // If `walindex` has been changed to something else since, that choice stays; the saved one is
  // forgotten either way.
  if (walls_before && walled_by_sphere()) par.walindex = *walls_before;
  walls_before.reset();
}

/// For the user's own link; a tangle of the solver has a borrower already.
constexpr Borrower kRelaxedPart{.give_back = free_relaxed_part, .ends_at = kNewLink, .outlasts_undo = true};

void ravelix_dyna_relax_mode(int mode) {
  const SilentScope silent;
  // Has to be read before `relaxing` is cleared below. The click has already changed the entry, so
  // 1 asks for a start and 0 for a stop.
  const bool wanted = relaxing[mode] && mode != kStopRelaxing;
  // The old run has to be over before the forces are saved further down, or this page's own forces
  // would be taken for the user's.
  execute_command("go 0");
  take_sphere_away();
  relaxing = {};
  if (mode == kStopRelaxing || mode == kRelaxAll) {
    execute_command("rmass off");
  } else {
    const bool inside = mode == kRelaxInside;
    // The part that is to move gets 1 and the other 0; `rmass on` follows once both are set.
    execute_command(inside ? "rmass insphere 1" : "rmass insphere 0");
    execute_command(inside ? "rmass outsphere 0" : "rmass outsphere 1");
    execute_command("rmass on");
    // take_sphere_away has just put the user's value back, so going straight from inside to
    // outside doesn't save 101 as his.
    walls_before = par.walindex;
    par.walindex = inside ? 101 : 102;
    par.wall = 1;
    tell_borrower(kLinkRelaxes);  // a lattice run ends now, and would leave nobody to give back
    if (!scene_borrower()) borrow_scene(kRelaxedPart);
  }
  // A click that stops the run of one part ends here, with that part's masses and wall in place.
  // They are lifted by kStopRelaxing, which each page asks for when it is entered.
  if (!wanted) return;
  relaxing[mode] = true;
  forces_before = {par.charge, par.hooke};
  apply(mode == kRelaxInside ? inside_forces : outside_forces);
  execute_command("go");
  if (!relax_state.running) run_ended();  // it was refused
}

// The auto set box is made before the slider but uses this pointer only at a click, when the page
// is complete.
PanelObject* radius_slider = nullptr;

void build_ravelix_dyna_panel() {
  const PageBuilder page{kPage, kDynaMask};
  constexpr int kWheel = kExponential | kHorizontal | kUnbounded;
  page.label("Ravelix-Dyna", 4, 275, 15);
  struct Part {
    const char* label;
    RelaxMode mode;
    double y;
    ForcePair* forces;
    void (*changed)();
  };
  const Part parts[] = {{"relax inside", kRelaxInside, 263, &inside_forces, inside_forces_changed},
                        {"relax outside", kRelaxOutside, 227, &outside_forces, outside_forces_changed}};
  for (const Part& part : parts) {
    // The toggle is made without an argument for its callback, so the mode is put into its button
    // afterwards.
    page.toggle(relaxing[part.mode], "stop relaxing", part.label, ravelix_dyna_relax_mode, 4, part.y, 48)
        ->button()
        ->argument = part.mode;
    page.label("using parameters:", 56, part.y);
    page.slider(kWheel, part.forces->charge, " charge", part.changed, 4, part.y - 12, 74, 0.01, 2);
    page.slider(kWheel, part.forces->hooke, " hooke", part.changed, 82, part.y - 12, 74, 0.01, 2);
  }
  page.toggle(relaxing[kRelaxAll], "stop relaxing", "relax all", ravelix_dyna_relax_mode, 4, 191, 48)
      ->button()
      ->argument = kRelaxAll;
  page.slider(kWheel, par.dstep, " dstep", nullptr, 4, 167, 74, 1, 10);
  page.label("Sphere radius (Ravelix-X only)", 4, 146);
  page.boxes(
      ravelix_autoset_sphere_radius, " auto set",
      [](int, int* mask) {
        radius_slider->hidden = *mask;
        output_text(*mask ? "\nSphere radius will be chosen by Ravelix automatically\n\n"
                          : "\nSphere radius will be set to slider value\n\n");
      },
      4, 131);
  radius_slider = page.slider(
      kExponential | kHorizontal, ravelix_autoset_sphere_radius_value, " radius",
      [] {
        // The Ravelix-Dyna page leaves the mode as the last solver page set it, so after Ravelix-R
        // the sphere keeps its radius and the slider just its value.
        if (tangle_solver.mode != 1) return report_message("!Feature available only in Ravelix-X");
        utility_sphere.radius = ravelix_autoset_sphere_radius_value;
      },
      35, 131, 121, 1, 14);
  radius_slider->hidden = ravelix_autoset_sphere_radius;
}

// Graphs of reaction paths to look at, as knot files.

int ravelix_example_switch_cpanel = 1;

// A file's name is the prefix, the name and `.k`, as in `rpath011.k`. A group with an empty title
// goes on below the one before it.
struct ExampleGroup {
  const char *title, *prefix;
  int columns;
  std::vector<const char*> names;
};
const ExampleGroup kExamples[] = {
    {"3D reaction paths up to Nth knot",
     "rpath",
     5,
     {"011", "022", "033", "044", "055", "066", "077", "088", "099", "126"}},
    {"Toplogical neighbourhoods of Nth knot",
     "neigh",
     5,
     {"000-07", "000-11", "000-20", "000-30",  "000-70",  "001-10", "001-25",  "001-50", "002-10",  "002-25",
      "002-50", "003-10", "003-25", "003-50",  "004-25",  "004-50", "005-25",  "006-20", "007-20",  "007-99",
      "008-99", "009-89", "010-77", "016-333", "020-200", "020-99", "056-251", "082-43", "096-268", "102-10"}},
    {"Shortest paths",
     "spath",
     4,
     {"1-1_3-1_D2", "1-1_3-2_D2", "1-1_5-3_D2", "1-1_7-1_D3", "1-1_7-6_D3", "13-1_13-12_D12", "2tref_D3",
      "3-1_5-1_D1+2", "5-1_5-4_D4", "5-3_13-8_D2", "5-4_3-1_D3", "9-1_9-8_D8"}},
    {"", "spath", 8, {"A", "B", "C", "D8", "E", "F", "J", "M", "N", "P", "Q"}}};

// The buttons hold indices into this list, so its entries must keep their order.
std::vector<std::string> example_files;

void load_example(int k) {
  if (ravelix_example_switch_cpanel) execute_command("panel set ravelix 3");
  show_path_graph([&] { run_command({"load", example_files[k]}); });
}

void build_ravelix_examples_panel() {
  const PageBuilder page{kPage, kExamplesMask};
  std::puts("Adding Ravelix-X examples panel objects.");
  page.label("Ravelix-X examples", 4, 275, 15);
  // A title takes 15 and a row 14: the first title is at 278 - 15 = 263, its two rows are at 249
  // and 235, and the next title is at 220.
  double y = 278;
  for (const auto& [title, prefix, columns, names] : kExamples) {
    if (*title) page.label(title, 4, y -= 15);
    // The columns share a width of 160 with gaps of 4 between and beside them: five get (160 - 24)
    // / 5 = 27.2 each, eight get (160 - 36) / 8 = 15.5.
    const double width = (160 - 4.0 * (columns + 1)) / columns;
    int column = 0;
    for (const char* name : names) {
      if (column == 0) y -= 14;
      const std::string file = std::string(prefix) + name + ".k";
      page.button(name, load_example, int(example_files.size()), 4 + column * (width + 4), y, width)->enabled =
          !find_file_path(file).empty();
      // Added even when the file is missing and its button disabled, as the next button takes the
      // size of this list for its index.
      example_files.push_back(file);
      column = (column + 1) % columns;
    }
  }
  page.boxes(ravelix_example_switch_cpanel, " switch to Ravelix-X upon load", nullptr, 4, y - 24);
  read_own_script("ravelix_examples.vxc");
}

void build_navigation() {
  const PageBuilder page{kPage, kEverySubpanel};
  // The numbers are bit positions in SubPanel. The examples have no button here and are reached
  // from the Ravelix-X page.
  const struct {
    const char* label;
    int subpanel;
  } kButtons[] = {{"--> Ravelix-X", 3}, {"--> Ravelix-R", 2}, {"--> Ravelix-Dyna", 1}};
  double x = 4;
  for (const auto& [label, subpanel] : kButtons) {
    page.button(label, tangle_panel_radio_callback, subpanel, x, 4, 48);
    x += 52;
  }
}

// With 0 the solver's mode stays as it is, which suits the relaxation page, as it serves both
// kinds of question.
template <int Mode>
void enter() {
  ensure_sum_template();
  ravelix_dyna_relax_mode(kStopRelaxing);
  // A real change of mode alters the solver's flags, so the place among the solutions is given up.
  // Coming back in the same mode keeps it.
  if (Mode && std::exchange(tangle_solver.mode, Mode) != Mode) set_tangle_solver2_button();
}

}  // namespace

void free_relaxed_part() {
  // This function is also what kRelaxedPart names for giving back, so it has to bear a second
  // call: by then `walls_before` is empty and nothing more is done.
  end_borrowing(kRelaxedPart);
  if (walls_before && walled_by_sphere()) ravelix_dyna_relax_mode(kStopRelaxing);
}

void register_ravelix_panel() {
  // Without this hook the page's charge and hooke would stay in `par` after a run that ends by
  // itself.
  idle_run_ended = run_ended;
  register_panel_page({.panel = kRavelixPanel, .build = build_navigation, .refresh = tsolver_refresh_buttons});
  register_panel_page({kRavelixPanel, kDynaMask, build_ravelix_dyna_panel, enter<0>, free_relaxed_part, nullptr,
                       "Vortikal Ravelix Dynamics"});
  register_panel_page({kRavelixPanel, kRMask, build_ravelix_r_panel, enter<2>, nullptr, nullptr, "Vortikal Ravelix-R"});
  register_panel_page({kRavelixPanel, kXMask, build_ravelix_x_panel, enter<1>, nullptr, nullptr, "Vortikal Ravelix-X"});
  // The examples share mode 1 with Ravelix-X, so going from one page to the other keeps the chosen
  // solution.
  register_panel_page({kRavelixPanel, kExamplesMask, build_ravelix_examples_panel, enter<1>, nullptr, nullptr,
                       "Vortikal Ravelix Examples"});
}

}  // namespace vortikal
