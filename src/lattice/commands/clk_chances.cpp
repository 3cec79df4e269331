// What the moves do: fugacity, method, energy, limits, frozen edges.

#include "lattice/commands/clk_chances.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "lattice/commands/clk_options.h"
#include "lattice/commands/settings.h"
#include "lattice/commands/shown_knot.h"
#include "lattice/engine/edge_map.h"
#include "lattice/engine/lattice_energy.h"
#include "lattice/engine/z_values.h"

namespace vortikal {

// Copies the settings' fugacity and chances into the engine, where each component has its own. A
// negative number means all components; one past the last matches nothing and changes nothing.
void apply_chances(int component) {
  if (!main_engine) return;
  for (int k = 0; k < std::ssize(main_engine->components); ++k) {
    if (component >= 0 && component != k) continue;
    LatticeComponent& c = main_engine->components[k];
    c.z = lattice.z;
    c.probabilities = {lattice.minus2, lattice.zero, lattice.plus2};
  }
}
// Overwrites the chances that `prob` may have put in the settings. With one component named the
// settings change all the same, while the other components keep the copies they have.
void bfacf_init_values(int component) {
  const MoveProbabilities chances = MoveProbabilities::from_fugacity(lattice.z);
  lattice.minus2 = chances.minus2, lattice.zero = chances.zero, lattice.plus2 = chances.plus2;
  apply_chances(component);
}

namespace {

std::string knot_name;  // for zlen

/// True after a message when the engine's knot has fewer components.
bool no_such_component(int k) {
  // Without an engine nothing is refused, so settings can be made before a load. Negative numbers
  // pass too, because -1 stands for all components.
  if (!main_engine || k < std::ssize(main_engine->components)) return false;
  report_messagef("!the knot on the lattice has no component #%d", k);
  return true;
}

// Rebuilds the table that BFACFq needs from the present z and q, so it has to run after each
// change of either. Under other methods it does nothing, not even the check for an engine.
void init_q_probs() {
  if (lattice.method != kBfacfQ) return;
  if (!main_engine) return report_message("!nothing loaded (init_q_probs)");
  init_probabilities_q(*main_engine, par.verbose, lattice.z, lattice_q);
}

// Without a number this still derives the chances anew from z for all components, which undoes an
// earlier `prob`.
void clk_z(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word.empty()) {
    if (par.verbose) output_textf("z = %.12f\n", lattice.z);
    return bfacf_init_values();
  }
  // A leading c makes the rest an offset from the critical fugacity: `c-0.01` asks for 0.01 below
  // it.
  const double wanted =
      word[0] == 'c' ? kCriticalFugacity + parse_value(std::string_view(word).substr(1)).real : line.real(1);
  // Written as a negation so that a NaN, for which every comparison is false, is refused along
  // with negative numbers.
  if (!(wanted >= 0)) return report_messagef("!`%s' is no fugacity", word.c_str());
  const int component = line.count() > 1 ? line.integer(2) : -1;
  if (no_such_component(component)) return;
  // All checks are done by now, so a refused line leaves the settings alone. z must be stored
  // before the two calls, which read it from there.
  lattice.z = wanted;
  init_q_probs();
  bfacf_init_values(component);
}

// Looks up a fugacity by the name that remember_knot_name kept and a wanted length. When none is
// found z stays as it was, and the lengths that would work are listed.
void clk_zlen(const CommandWords& line) {
  if (knot_name.empty()) return report_message("!no last knot loaded");
  const int length = line.integer(1);
  output_textf("trying to find a z-value for %s at length %d... ", knot_name.c_str(), length);
  const std::optional<double> found = findz(length, knot_name);
  if (!found) {
    output_text("couldn't do it!!\n");
    return output_textf("this knot has known z-values for the lengths: %s\n", get_known_lengths(knot_name).c_str());
  }
  lattice.z = *found;
  output_textf("found it!\nsetting z to %.12f\n", lattice.z);
  init_q_probs();
  bfacf_init_values();
}

void clk_q(const CommandWords& line) {
  if (!line.count()) return output_textf("q = %f\n", lattice_q);
  lattice_q = line.real(1);
  init_q_probs();
}

// Sets the three chances directly and leaves z alone, so they last only until bfacf_init_values
// next derives them from z, as every load does.
void clk_prob(const CommandWords& line) {
  const Vector3 chances = line.vector(1);
  const int component = line.count() > 3 ? line.integer(4) : -1;
  if (no_such_component(component)) return;
  lattice.minus2 = chances.x, lattice.zero = chances.y, lattice.plus2 = chances.z;
  apply_chances(component);
}

/// A method is told by its first word.
constexpr OptionWord<int> kMethods[] = {{"BFACF", kBfacf},  {"BFACFq", kBfacfQ},         {"KJC", kKjc},
                                        {"pivot", kPivot},  {"move 0 only", kMove0Only}, {"move0", kMove0Only},
                                        {"BFACFx", kBfacfX}};

void clk_method(const CommandWords& line) {
  if (!line.count()) return bfacf_blurt_method_info();
  // The name shown to users has the x in front, while the table has it behind. Only the full word
  // is translated, in upper or lower case.
  const bool named_as_below = string_to_lower(line.word(1)) == "xbfacf";
  const int* found = find_option(kMethods, named_as_below ? "BFACFx" : line.word(1), match_abbrev_nocase);
  if (!found)
    return report_messagef("!unknown option `%s', choose from: BFACF  BFACFq  xBFACF  KJC  move0",
                           line.word(1).c_str());
  lattice.method = *found;
  bfacf_set_method();
}

void clk_energy(const CommandWords& line) {
  set_int_switch(lattice.energy_filtering, line, 1, "energy filtering");
  // The engine has its own copy of the switch. A later load takes it from the settings again.
  if (main_engine) main_engine->energy_filtering = lattice.energy_filtering;
  if (lattice.energy_filtering) output_text(energy_blurt_values() + "\n");
}
void clk_epar(const CommandWords& line) {
  const std::string& word = line.word(1);
  // Starts from the present values, so that `epar kappa 2` changes one and keeps the other two.
  // After wrong usage, or with no words, the same values are set again and shown.
  LatticeEnergyParameters values = lattice_energy_parameters();
  const bool one = line.count() == 2;
  if (line.count() == 3)
    values = {line.real(1), line.real(2), line.real(3)};
  else if (one && word == "A")
    values.A = line.real(2);
  else if (one && match_abbrev(word, "kappa"))
    values.kappa = line.real(2);
  else if (one && match_abbrev(word, "nu"))
    values.nu = line.real(2);
  else if (line.count())
    report_message("!incorrect usage of command");
  set_lattice_energy_parameters(values);
  output_text(energy_blurt_values() + "\n");
}
/// The fugacity that belongs to an energy, by a cubic that was fitted to it.
void clk_z_from_energy(const CommandWords& line) {
  constexpr double kUsualNu = -0.26;
  const LatticeEnergyParameters values{line.real(1), line.real(2), line.count() >= 3 ? line.real(3) : kUsualNu};
  // For A = 0 and nu = -0.26 this gives x = 0.26; the cubic below is then about 1.598, and z =
  // exp(-1.598), about 0.202.
  const double x = -values.A * std::exp(-values.kappa) - values.nu;
  set_lattice_energy_parameters(values);
  // Going through the command `z` also stores the value and renews the chances of all components.
  // The text carries six decimals.
  execute_commandf("bfacf z %f", std::exp(-(9.184 + x * (-88.442 + x * (342.092 - x * 439.047)))));
}
void energy_report(const CommandWords&) {
  if (main_engine) output_textf("%s, E = %f\n", energy_blurt_values().c_str(), lattice_energy(*main_engine));
}

void clk_nedges(const CommandWords& line) {
  if (line.count() < 2) return;
  const EdgeLimits limits{line.integer(1), line.integer(2)};
  const int component = line.count() > 2 ? line.integer(3) : -1;
  // Refused before anything is stored, so a wrong component number changes neither the engine nor
  // default_edge_limits.
  if (no_such_component(component)) return;
  if (main_engine) clk_set_nedge_limit(*main_engine, limits, component);
  component < 0 ? output_text("limiting all components") : output_textf("limiting component #%d", component);
  output_textf(" to %d <= nedges <= %d\n", limits.lower, limits.upper);
  default_edge_limits = limits;
}
void clk_minedges(const CommandWords& line) {
  const int k = line.integer(1), edges = line.integer(2);
  // The lower limit is stored two above the number given: `minedges 0 10` gives component 0 a
  // limit of 12. Its upper limit stays.
  if (main_engine && k >= 0 && !no_such_component(k)) main_engine->components[k].limits.lower = edges + 2;
}

void set_frozen(const CommandWords& line, bool freeze) {
  const int k = line.integer(1);
  if (main_engine && !no_such_component(k) && freeze_component(*main_engine, k, freeze))
    output_textf("Component #%d %s\n", k, freeze ? "frozen" : "thawed");
}
void clk_efreeze(const CommandWords& line) {
  // The first check also guarantees that main_engine isn't null, which the code below relies on.
  if (nuthin_loaded() || places_mean_nothing()) return;
  Vector3 place = line.vector(1);
  // A single number is a bead, whose position then stands for the place; otherwise the numbers are
  // the coordinates of the site where the edge starts.
  if (line.count() == 1) {
    const int bead = line.integer(1);
    if (!valid_bead(bead)) return report_messagef("!hilarious choice of `%d' for bead number, ignoring", bead);
    place = link.position[bead];
  }
  const int e = clk_get_edge(*main_engine, site_at(place));
  const IntVector3 shown = ivec_from_vec(place);
  if (e < 0) return report_messagef("!no edge found starting at (%d, %d, %d)", shown.x, shown.y, shown.z);
  freezeEdge(*main_engine, e);
}
/// The half of the knot on the negative x side.
void clk_sfreeze(const CommandWords&) {
  // A jitter of 0.1 moves the border from -0.5 to -0.3, so a bead of the plane x = 0 that was
  // shifted to -0.1 still counts as outside. A negative jitter counts as 0.
  const double side = -0.5 + 2 * std::fmax(lattice.jitter, 0);  // jitter and centring leave no bead on a border
  if (nuthin_loaded() || places_mean_nothing()) return;
  const EdgeMap map(*main_engine);
  int missing = 0;
  for_each_cylinder([&](int bead, int) {
    // Both ends have to lie on the side; a cylinder that crosses the border stays free.
    if (link.position[bead].x > side || link.position[link.next[bead]].x > side) return;
    // The way runs along one axis, so the sum of its coordinates is its length but for the sign:
    // (0, -3, 0) means three edges, of which the loop below freezes the last two. The offset leads
    // from the link's sites to the engine's.
    const IntVector3 site = site_at(link.position[bead]), way = site_at(link.position[link.next[bead]]) - site;
    int e = map.starting_at(site + main_engine->offset);
    // Counted here and reported once at the end, instead of one message a bead.
    if (e < 0) return void(++missing);
    const Direction direction = main_engine->edges[e].direction;
    freezeEdge(*main_engine, e);
    for (int more = std::abs(way.x + way.y + way.z) - 1; more > 0; --more) {  // between corners lie several edges
      e = main_engine->next(e);
      // A turn means that the straight piece is over; going on would freeze edges round the corner
      // that belong to another cylinder.
      if (main_engine->edges[e].direction != direction) break;
      freezeEdge(*main_engine, e);
    }
    if (par.verbose) output_textf("clk efreeze %d\n", bead);
  });
  if (missing) report_messagef("!no edge found starting at %d of the beads", missing);
}

// An option is reached only if its word also stands in kOrder of clk_command.cpp, which settles
// abbreviations, so the order here doesn't matter for them. The third entry names the numbers that
// must follow.
constexpr OptionWord<> kOptions[] = {
    {"z", clk_z},
    {"zlen", clk_zlen},
    {"q", clk_q},
    {"prob", clk_prob, "MINUS2 ZERO PLUS2"},
    {"method", clk_method},
    {"energy", clk_energy},
    {"epar", clk_epar},
    {"mfunction", clk_z_from_energy, "A KAPPA"},
    {"ereport", energy_report},
    {"nedges", clk_nedges},
    {"minedges", clk_minedges},
    {"efreeze", clk_efreeze},
    {"sfreeze", clk_sfreeze},
    {"mar11", clk_sfreeze},
    {"freeze", [](const CommandWords& line) { set_frozen(line, true); }},
    {"thaw", [](const CommandWords& line) { set_frozen(line, false); }},
};

}  // namespace

ClkOptions clk_chance_options() {
  return kOptions;
}

// The order of the steps matters: the extension goes first because it may hide the star, and dots
// are replaced last because the extension is told by its dot. `4.1*.txt` becomes `4_1`, and
// `trefoil.txt` becomes `3_1`.
void remember_knot_name(std::string_view name) {
  if (has_extension(".txt", name)) name.remove_suffix(4);
  if (name.ends_with('*')) name.remove_suffix(1);  // the mirror image
  knot_name = name == "trefoil" ? "3_1" : string_replace_all(name, ".", "_");
}

void prepare_method() {
  if (!main_engine) return;
  if (lattice.method == kBfacfX) init_plattice(*main_engine);
  // A new engine has no table yet. One that exists is left alone, so whoever changes z or q has to
  // call init_q_probs.
  if (main_engine->q_probabilities.empty()) init_q_probs();
}

void bfacf_set_method() {
  // Rebuilds the table even if there is one, which prepare_method wouldn't do. The caller has
  // stored the new method in the settings before.
  init_q_probs();
  prepare_method();
  if (lattice.method == kPivot)
    report_message(
        "!pivot algorithm is not fully implemented in this version of Vortikal\n"
        "     consider updating to a newer version when one becomes available");
  bfacf_blurt_method_info();
}

void bfacf_blurt_method_info() {
  // The result is used unchecked, so each method that can be set needs an entry in kMethods. With
  // two entries the first gives the name: `move 0 only`, not `move0`. data() serves as a C string
  // because the words are literals.
  const char* name = std::ranges::find(kMethods, lattice.method, &OptionWord<int>::meaning)->word.data();
  output_textf("simulation method set to %s\n", name);
  if (lattice.method == kBfacfX) report_message("!method is still buggy!");
  if (lattice.running) output_textf("\n%s running with step size %d\n", name, lattice.step_size);
}

}  // namespace vortikal
