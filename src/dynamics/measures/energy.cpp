/*
 * Gives the link a single number by a model the user picks, then prints it, records it and offers
 * it as a condition. Choosing a model looks its word up in a table, runs the entry's optional hook
 * and keeps a pointer to the entry; link_energy then calls through that pointer afresh each time,
 * with no stored result. The models take no arguments and read the global link and parameters, so
 * the link must not change while one runs. The output format and the four mixing coefficients are
 * also file-wide state that outlives a command.
 */
#include "dynamics/measures/energy.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <string>
#include <utility>

#include "command/command.h"
#include "command/conditions.h"
#include "command/harmless.h"
#include "command/options.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/data_recording.h"
#include "dynamics/measures/pair_sums.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/forces.h"

namespace vortikal {

namespace {

constexpr const char* kPlainFormat = "E = %f";
std::string format = kPlainFormat;
std::array<double, 4> coefficients{};  ///< of the mixed models

// Follows link.next instead of adding 1 to the index, so that on a closed component the last
// bead's edge leads back to the first.
Vector3 edge(int i) {
  return link.position[link.next[i]] - link.position[i];
}

// The models.

double md_pair_term(const Cylinder& a, const Cylinder& b) {
  // Lengths and squared distance scale alike, so the term ignores the size of the link: two
  // cylinders of length 1 at distance 2 give 0.25, and so do lengths of 2 at distance 4. Touching
  // cylinders divide by zero and give infinity.
  const double distance = segment_distance(a.start, a.end, b.start, b.end);
  return vec_dist(a.start, a.end) * vec_dist(b.start, b.end) / (distance * distance);
}

/// What a regular polygon of n beads has by the MD model.
double md_baseline(int n) {
  // Indexed by n - 4: the 15 values serve n = 4 to 18. Adding a value means moving the bound 18
  // below as well.
  constexpr double kFirst[] = {2.0,       5.0,       7.0,      9.155849,  11.029436, 12.9518,   14.750776, 16.570953,
                               18.325663, 20.091496, 21.81831, 23.548096, 25.259939, 26.968111, 28.667725};
  if (n < 4) return 0;
  if (n <= 18) return kFirst[n - 4];
  // The line takes over above 200 beads, so the polynomial in the next line only sees 19 to 200.
  // At n = 100 that polynomial gives about 164.3.
  if (n > 200) return 1.6450707307 * n - 0.10798721548;
  return -1.54393 + n * (1.69009 + n * (-0.000556206 + n * (3.00773e-6 - n * 5.88831e-9)));
}
// The baseline takes the bead count of the whole link, so several components are compared with one
// polygon that has all their beads.
double energy_md_norm() {
  return energy_md() - md_baseline(link.bead_count);
}

/// The same sum with the gaps of open components and with components of fewer than four beads.
double energy_md_old() {
  const int n = link.bead_count;
  auto cylinder = [](int i) { return Cylinder{link.position[i], link.position[link.next[i]], i, link.next[i], 0}; };
  auto row = [&](int i) {
    double sum = 0;
    // Starting at i + 1 counts each pair once. Neighbours share a bead, so their distance is 0 and
    // their term would be infinite; hence the test for next and prev.
    for (int j = i + 1; j < n; ++j)
      if (j != link.next[i] && j != link.prev[i]) sum += md_pair_term(cylinder(i), cylinder(j));
    return sum;
  };
  // Rows only read the link and return their own sum, so they can be worked out in parallel, which
  // is asked for above 50 beads.
  return parallel_sum<double>(n, row, n > 50);
}
double energy_md_intercomponent() {
  return PairSums().md_energy(PairSet::BetweenComponents);
}
double energy_shortest() {
  // Grows as cylinders approach: 100 when the closest pair is par.close apart, 50 at twice that
  // distance.
  return 100 * par.close / closest_cylinder_pair().distance;
}
double energy_size() {
  // The diagonal of the bounding box: a box of 3 by 4 by 12 gives 13. It depends on how the link
  // is turned.
  const Box box = knot_bbox();
  return vec_dist(box.low, box.high);
}
double energy_nbeads() {
  return link.bead_count;
}
double energy_ncomps() {
  return link.component_count;
}

// Wants only the returned energy; the two force vectors are there because the call fills them, and
// they are dropped.
double pair_energy(int i, int j) {
  Vector3 on_start, on_end;
  return cylinder_pair_force(link.position[i], link.position[link.next[i]], link.position[j],
                             link.position[link.next[j]], on_start, on_end, true);
}
double energy_symm() {
  // Takes every ordered pair, so (i, j) and (j, i) both count, and neighbours are not left out as
  // they are in the MD sum.
  auto row = [](int i) {
    double sum = 0;
    for (int j = 0; j < link.bead_count; ++j)
      if (i != j) sum += pair_energy(i, j);
    return sum;
  };
  // Diagnostic output has an order.
  return parallel_sum<double>(link.bead_count, row, !par.Debug && link.bead_count > 50);
}
/// The same, and shows how the energy of the cylinders 0 and 5 comes about.
double energy_tsymm() {
  // Debug is raised only around the two sample calls and is 0 afterwards, so that the full sum at
  // the end prints nothing and may run in parallel.
  par.Debug = 0;
  if (link.bead_count >= 6) {
    const int pairs[][2] = {{0, 5}, {5, 0}};
    for (const auto& [i, j] : pairs) {
      std::printf("%s%d %d:", i == 0 ? "\n\n" : "\n", i, j);
      par.Debug = 1022;
      const double value = pair_energy(i, j);
      par.Debug = 0;
      std::printf("value is %f\n", value);
    }
  }
  return energy_symm();
}

/// The farthest that a cylinder of one component lies from the other component.
double farthest_from(int component, int other) {
  const ComponentRecord &c = link.component[component], &d = link.component[other];
  // Each cylinder of the component has its own slot, which lets the parallel loop write without
  // locking. A slot starts huge and falls to the distance of the nearest cylinder in the other
  // component; the largest slot is the answer.
  std::vector<double> nearest(c.beads(), 1e300);
  parallel_for(c.beads(), [&](int k) {
    const int i = c.first + k;
    for (int j = d.first; j <= d.last; ++j)
      nearest[k] = std::min(nearest[k], segment_distance(link.position[i], link.position[link.next[i]],
                                                         link.position[j], link.position[link.next[j]]));
  });
  return *std::max_element(nearest.begin(), nearest.end());
}
double energy_maxmin() {
  // The measure differs by direction, so the larger one counts. If every cylinder of a small ring
  // is within 1 of a long one, but part of the long one is 10 away from the ring, the result is
  // 10. Without exactly two components it is 0.
  return link.component_count == 2 ? std::max(farthest_from(0, 1), farthest_from(1, 0)) : 0;
}

/// How far the angles at all beads are from this one, together.
double angle_sum(double target) {
  double sum = 0;
  for (int i = 0; i < link.bead_count; ++i)
    if (!bead_is_open_end(i)) sum += std::abs(bead_angle(i) - target);
  return sum;
}
double energy_angle() {
  return angle_sum(par.bangle);
}
double energy_turn() {
  // Deviations from 180 degrees add up to the total turning, here counted in right angles. A
  // square gives 4 * 90 / 90 = 4, and so does a flat regular hexagon with 6 * 60 / 90.
  return round_to_int(angle_sum(180) / 90);
}
double energy_length() {
  double sum = 0;
  for (int i = 0; i < link.bead_count; ++i) sum += std::abs(vec_length(edge(i)) - par.spring_length);
  return sum;
}
double energy_thickness() {
  // Length and thickness grow together, so scaling the link leaves this value as it is.
  return knot_total_length() / min_nonadjacent_distance();
}

/// How unequal angles and edges are; 0 for a regular polygon.
double energy_eek() {
  // Without beads the starting values below would enter the formula and give -1000.
  if (link.bead_count == 0) return 0;
  double least_angle = 1e9, most_angle = 0, shortest = 1e9, longest = 0;
  for (int i = 0; i < link.bead_count; ++i) {
    const double length = vec_length(edge(i)), angle = bead_angle(i) * kDegree;
    shortest = std::min(shortest, length), longest = std::max(longest, length);
    least_angle = std::min(least_angle, angle), most_angle = std::max(most_angle, angle);
  }
  // Only ratios matter, so size and the unit of the angles cancel. Equal angles with edges between
  // 1 and 1.1 give about 100.
  return 1000 * (most_angle / least_angle * longest / shortest - 1);
}

/// How far the beads are from the cubic lattice.
double energy_cubic() {
  // Signed distance to the nearest whole number: 2.7 gives -0.3.
  auto off = [](double x) { return x - std::round(x); };
  double sum = 0;
  for (int i = 0; i < link.bead_count; ++i) {
    // An edge shorter than 0.5 would round to length 0 and look like a good fit, so it gets the
    // full penalty 1 instead.
    const double length = vec_length(edge(i)), g = length < 0.5 ? 1 : off(length);
    // The edge term g * g stands inside the loop over the axes and so counts three times per bead:
    // an edge of length 1.2 adds 0.12.
    for (int axis = 0; axis < 3; ++axis) sum += std::pow(off(link.position[i][axis]), 2) + g * g;
  }
  return sum;
}

// The order of the coefficients is e squared, md squared, e, md; 0 0 1 1 gives the plain sum.
double mix(double e, double md) {
  return coefficients[0] * e * e + coefficients[1] * md * md + coefficients[2] * e + coefficients[3] * md;
}
double energy_ang_md() {
  return mix(energy_angle(), energy_md());
}
double energy_length_md() {
  return mix(energy_length(), energy_md());
}

// The command.

void choose_turn(const CommandWords&) {
  // The message comes once per run, but the parameter is set at every choice. energy_turn has its
  // own 180; the changed par.bangle is what the `angle` model reads afterwards.
  static bool said = false;
  par.bangle = 180;
  if (!std::exchange(said, true)) output_text("setting parameter `bangle' to 180.0\n");
}
void read_coefficients(const CommandWords& line, char letter) {
  if (line.count() < 6) report_message("!needs four values");
  // Words 1 and 2 are `model` and the model's name, so the values start at word 3. Both mixed
  // models share this one set; the letter only serves the printed formula.
  coefficients = {line.real(3), line.real(4), line.real(5), line.real(6)};
  output_textf("E = (%f) * E_%c ^2 + (%f) * E_MD ^2 + (%f) * E_%c + (%f) * E_MD\n", coefficients[0], letter,
               coefficients[1], coefficients[2], letter, coefficients[3]);
}

// `chosen` runs before the model takes effect and may read further words of the command; null
// means there is nothing to prepare.
struct EnergyModel {
  double (*energy)();
  void (*chosen)(const CommandWords& line) = nullptr;
};
const OptionWord<EnergyModel> kModels[] = {
    {"MD", {energy_md}},
    {"MDnorm", {energy_md_norm}},
    {"MDold", {energy_md_old}},
    {"MDhu", {energy_md_intercomponent}},
    {"shortest", {energy_shortest}},
    {"size", {energy_size}},
    {"nbeads", {energy_nbeads}},
    {"ncomps", {energy_ncomps}},
    {"symm", {energy_symm}},
    {"se", {energy_symm}},
    {"dsymm", {energy_symm}},
    {"dse", {energy_symm}},
    {"tsymm", {energy_tsymm}},
    {"tse", {energy_tsymm}},
    {"maxmin", {energy_maxmin}},
    {"angle", {energy_angle}},
    {"turn", {energy_turn, choose_turn}},
    {"length", {energy_length}},
    {"thickness",
     {energy_thickness, [](const CommandWords&) { output_text("energy is total length / knot thickness\n"); }}},
    {"athickness",
     {min_nonadjacent_distance, [](const CommandWords&) { output_text("energy is absolute knot thickness\n"); }}},
    {"ithickness",
     {inverse_thickness, [](const CommandWords&) { output_text("energy is 1.0 / absolute knot thickness\n"); }}},
    {"eek", {energy_eek}},
    {"avxingnum", {acn_exact}},
    {"cubic", {energy_cubic}},
    {"angMD", {energy_ang_md, [](const CommandWords& line) { read_coefficients(line, 'a'); }}},
    {"lengthMD", {energy_length_md, [](const CommandWords& line) { read_coefficients(line, 'L'); }}},
};
// Points into the constant table, whose first entry is therefore the default.
const EnergyModel* model = &kModels[0].meaning;
// Also rises when the same model is chosen again, because its coefficients may have changed.
int model_version = 0;

void print_and_record(bool as_tex = false) {
  Measurement measurement("e");
  const double energy = link_energy();
  // Not-a-number is how a model says that it has no value here. Infinity passes and is printed.
  if (std::isnan(energy)) return report_message("!this link has no such energy");
  output_text((as_tex ? text_printf("E_{MD} = %.1f", energy) : energy_text(energy)) + "\n");
  measurement.answer(energy);
}

void choose_model(const CommandWords& line) {
  if (const EnergyModel* named = find_option(kModels, line.word(2))) {
    if (named->chosen) named->chosen(line);  // ends the command at a wrong number
    // Set after the hook, so that a command that ends there leaves the earlier model and its
    // version in force.
    model = named;
    ++model_version;
    return print_and_record();
  }
  report_message(
      "!Unknown energy model (choose from: MD MDnorm MDhu shortest thickness athickness ithickness size symm maxmin "
      "nbeads ncomps angle turn length angMD lengthMD avxingnum eek cubic).");
}

void energy_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "model")) return choose_model(line);
  if (match_abbrev(word, "format")) {
    // Stored as typed; energy_text tests it at every use and falls back to the plain format.
    // Without a second word the command only shows the current one.
    if (line.count() >= 2) format = line.word(2);
    return output_textf("energy format string set to >%s<\n", format.c_str());
  }
  print_and_record(match_abbrev(word, "-TeX"));  // without a word, or for `print'
}

/// `distance`, or with any word only between components.
void distance_command(const CommandWords& line) {
  if (link.bead_count == 0) return output_text("nothing loaded\n");
  const bool between = line.count() > 0;
  const CylinderPair pair = closest_pair_or_complain({.between_components = between});
  // A negative index means that no pair was found.
  if (pair.a < 0) return;
  output_textf("minimum distance is %f between cylinder %d and cylinder %d%s\n", pair.distance, pair.a, pair.b,
               between ? " (different components)" : "");
}

}  // namespace

double link_energy() {
  return model->energy();
}
int energy_model_version() {
  return model_version;
}
// A format such as "%.2f" is used, while "%d" or "%f %f" would make the formatting read an
// argument that isn't there or has another type.
std::string energy_text(double energy) {
  // The format comes from the user, so it is only used when it fits its one number.
  return text_printf(format_has_one_conversion(format, "aAeEfFgG") ? format.c_str() : kPlainFormat, energy);
}
double energy_md() {
  return PairSums().md_energy(PairSet::All);
}

void register_energy_commands() {
  register_command("energy", energy_command, only_numbers);
  register_command("distance,dist", distance_command, kHarmless);
  register_condition("energy", link_energy);
  register_condition("closest", [] { return closest_pair_or_complain().distance; });
}

}  // namespace vortikal
