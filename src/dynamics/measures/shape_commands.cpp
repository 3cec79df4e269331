/*
 * Console commands that print angles, lengths, thickness and principal axes of the loaded link.
 * The measuring itself is mostly done by the functions of shape_measures.h and principal_axes.h;
 * the code here picks components, formats the text and passes the main number to a Measurement. A
 * command that gives up early returns without calling `answer`. Not all of them only read:
 * thickness can set the cylinder radius, sunny moves beads, and angle keeps two switches from one
 * call to the next until a reset.
 */
#include <algorithm>
#include <cmath>
#include <string>

#include "command/arguments.h"
#include "command/command.h"
#include "command/harmless.h"
#include "command/reset.h"
#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/data_recording.h"
#include "dynamics/measures/principal_axes.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/file_names.h"

namespace vortikal {

namespace {

// angle

struct {
  bool turning = false;  ///< 0 for a straight run in place of 180
  bool short_form = false;
} angles;

void report_angles(int component) {
  const ComponentRecord& c = link.component[component];
  // The end beads of an open component have a neighbour on one side only and so no angle. With
  // beads 0 and 1 the range becomes 1 to 0, which is reported as no angles.
  const int first = c.closed ? c.first : c.first + 1, last = c.closed ? c.last : c.last - 1;
  if (last < first) return output_textf("#%d: no angles\n", component);
  double sum = 0, least = 1e9, most = 0;
  int least_bead = first, most_bead = first;
  for (int i = first; i <= last; ++i) {
    const double angle = angles.turning ? 180 - bead_angle(i) : bead_angle(i);
    sum += angle;
    // Differences within rounding don't count, so among practically equal angles the first bead is
    // named.
    if (clearly_less(angle, least)) least = angle, least_bead = i;
    if (clearly_less(most, angle)) most = angle, most_bead = i;
  }
  // Without a spread the ratio is 1, which also avoids 0 / 0 when all turning angles are 0.
  const double mean = sum / (last - first + 1), ratio = most > least ? most / least : 1;
  if (angles.short_form)
    return output_textf("%d %f %d %f %d %f %f\n", component, least, least_bead, most, most_bead, ratio, mean);
  output_textf("#%d: min %f (%d<--%d-->%d) max %f (%d<--%d-->%d)  max/min %f  aver %f\n", component, least,
               link.prev[least_bead], least_bead, link.next[least_bead], most, link.prev[most_bead], most_bead,
               link.next[most_bead], ratio, mean);
}

// Words flip the switches, so giving the same one twice restores the old state. Once any word is
// given, even an unknown one, no angles are reported. Otherwise a number chooses one component and
// no argument means all; a number that fits no component prints nothing.
void angle_command(const CommandWords& line) {
  bool options = false;
  for (int i = 1; i <= line.count(); ++i) {
    const std::string& word = line.word(i);
    if (line.kind(i) != kWord) continue;
    options = true;
    if (match_abbrev(word, "turning")) {
      angles.turning = !angles.turning;
      output_textf("computing %s angle\n", angles.turning ? "turning" : "internal");
    } else if (match_abbrev(word, "short")) {
      angles.short_form = !angles.short_form;
      output_textf("using %s form\n", angles.short_form ? "short" : "long");
    } else {
      report_messagef("!unknown option `%s'", word.c_str());
    }
  }
  if (options) return;
  for (int k = 0; k < link.component_count; ++k)
    if (line.count() == 0 || line.integer(1) == k) report_angles(k);
}

// length, thickness and their like

void length_command(const CommandWords& line) {
  // This is the circumference of the cylinder, 1.256637 for a radius of 0.2. It is printed before
  // anything is checked, so it appears without a link too.
  output_textf("Length in short direction = %f\n", 2 * kPi * par.cyl_rad);
  Measurement measurement("l");
  if (link.component_count == 0) return report_message("!nothing loaded");
  const auto chosen = chosen_components(line.count() ? line : CommandWords{"length", "all"}, 1);
  if (chosen.empty()) return;
  double last = 0;
  // Each chosen component prints its own line, but only the total of the last one becomes the
  // answer.
  for (int k : chosen) last = component_edge_stats(k, true).total;
  measurement.answer(last);
}

// The first word selects the form: `alt` looks only at pairs with the last component if there are
// several, `setcyl` stores a radius and prints nothing, and `full` prints the bare numbers with
// both nearest points. Only the plain form and `alt` answer the measurement.
void thickness_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  const bool alternative = word == "alt";
  PairFilter filter{.skip_beyond_ends = true};
  if (alternative && link.component_count > 1) filter.only_with_component = link.component_count - 1;
  Measurement measurement(word == "setcyl" || word == "full" ? "" : "t");
  const CylinderPair pair = closest_pair_or_complain(filter);
  // A negative index means that no pair was found.
  if (pair.a < 0) return;
  if (word == "setcyl") {
    // With half the distance as radius the two closest cylinders just touch: 0.8 gives 0.4.
    par.cyl_rad = pair.distance / 2;
    return;
  }
  if (word == "full")
    return output_textf("%f %d %d %f %f %f %f %f %f\n", pair.distance, pair.a, pair.b, pair.near_a.x, pair.near_a.y,
                        pair.near_a.z, pair.near_b.x, pair.near_b.y, pair.near_b.z);
  output_textf("%sthickness = %f (from %d to %d)\n", alternative ? "alt " : "", pair.distance, pair.a, pair.b);
  measurement.answer(pair.distance);
}

// The ratio is the length in units of the thickness, so it doesn't change when the knot is scaled:
// length 12 and thickness 0.5 give 24.
void othickness_command(const CommandWords&) {
  if (link.component_count != 1) return report_message("!Only implemented for one component knots.");
  if (!link.component[0].closed) return report_message("!Not implemented for open knots.");
  const CylinderPair pair = closest_pair_or_complain({.skip_beyond_ends = true});
  if (pair.a < 0) return;
  const double length = knot_total_length();
  output_textf("Thickness = %f from %d to %d, length = %f, ratio = %f\n", pair.distance, pair.a, pair.b, length,
               length / pair.distance);
}

// Adds up the shortest distances between the two cylinders of each pair in the set.
void ted_command(const CommandWords&) {
  Measurement measurement("=");
  const double sum = sum_over_pairs<double>(PairSet::All, [](const Cylinder& a, const Cylinder& b) {
    return segment_distance(a.start, a.end, b.start, b.end);
  });
  output_textf("%f\n", sum);
  measurement.answer(sum);
}

/// How equal the edges of a knot are, measured against its thickness.
void eqmeasure_compute(const CommandWords&) {
  Measurement measurement("q");
  if (link.component_count != 1 || !link.component[0].closed) return report_message("!must be a proper knot");
  const double mean = component_edge_stats(0).mean;
  const CylinderPair pair = closest_pair_or_complain();
  if (pair.a < 0) return;
  // From here on lengths are in units of the mean edge, so the size of the knot has no influence.
  const double thickness = pair.distance / mean;
  // The second bound is the smaller one when the thickness is below 4 / beads. With 100 beads a
  // thickness of 0.5 allows 0.005 (not 0.0625), while 0.02 allows 0.0001 (not 0.0002).
  const double allowed = std::min(thickness / link.bead_count, thickness * thickness * 0.25);
  double deviation = 0;
  for (int i = 0; i < link.bead_count; ++i)
    deviation = std::max(deviation, std::abs(vec_dist(link.position[i], link.position[link.next[i]]) / mean - 1));
  // A logarithm above 0 means that even the worst edge deviates by less than allowed; the word OK
  // asks for a margin of a tenth more.
  const double ratio = allowed / deviation;
  output_textf("%g %g  ratio is %f log(ratio) is %.2f %s%s\n", deviation, allowed, ratio, std::log10(ratio),
               ratio > 1.1 ? "OK " : "bad ", link_file_name.empty() ? "/dev/null" : link_file_name.c_str());
  measurement.answer(std::log10(ratio));
}

// rog, cofm and sunny

void rog_command(const CommandWords& line) {
  Measurement measurement("g");
  if (link.component_count == 0) return report_message("!nothing loaded");
  double sum = 0;
  for (int k = 0; k < link.component_count; ++k) {
    // Each radius is taken about the component's own centroid, so their sum says nothing about how
    // far apart the components lie.
    const double radius = component_rog(k);
    output_textf("%f ", radius);
    sum += radius;
  }
  if (line.count() >= 1) {
    // Any argument triggers this, whatever it says. The number behind it is the root mean square
    // distance of all beads from the origin once that command has run.
    execute_command("centre mass");
    double squares = 0;
    for (int i = 0; i < link.bead_count; ++i) squares += vec_length2(link.position[i]);
    output_textf("  zidoz: %f", std::sqrt(squares / link.bead_count));
  }
  measurement.answer(sum);  // for the link as it lies now
  output_text("\n");
}

/// `cofm LETTERS`: c the centroid, w, u and v the axes of the largest, the middle and the smallest principal moment.
void cofm_command(const CommandWords& line) {
  const Vector3 centroid = knot_bbox_centroid_radius().centroid;
  const PrincipalAxes axes = principal_axes_of_range(0, link.bead_count - 1, centroid);
  // At most four letters count; with no argument or more than one, only the centroid is printed.
  const std::string letters = line.count() == 1 ? line.word(1).substr(0, 4) : "c";
  std::string text;
  for (std::size_t i = 0; i < letters.size(); ++i) {
    if (i > 0) text += ' ';
    const char letter = letters[i];
    // An unknown letter yields no numbers, but the space before it has been added already.
    if (std::string_view("cuvw").find(letter) == std::string_view::npos) continue;
    const Vector3 v = letter == 'c'   ? centroid
                      : letter == 'u' ? axes.middle
                      : letter == 'w' ? axes.largest
                                      : vec_cross(axes.largest, axes.middle);
    text += text_printf("%f %f %f", v.x, v.y, v.z);
  }
  output_text(text + "\n");
}

void sunny_command(const CommandWords& line) {
  const double step = line.count() > 0 ? line.real(1) : 0.2;
  // The state has to be saved before the beads move, and `knot_changed` called once they have.
  undo_checkpoint();
  // Only z changes. The count runs on through all components, so with a step of 0.2 bead 5 lands
  // at height 1 whichever component it belongs to.
  for (int i = 0; i < link.bead_count; ++i) link.position[i].z = i * step;
  knot_changed();
}

}  // namespace

// `angle` and `thickness` get `only_numbers` where the others get `kHarmless`: their words can
// flip the angle switches or set the cylinder radius. The reset hook turns both switches off
// again.
void register_geometry_commands() {
  register_command("angle", angle_command, only_numbers);
  register_command("rog", rog_command, kHarmless);
  register_command("sunny", sunny_command, kHarmless);
  register_command("length,leng", length_command, kHarmless);
  register_command("thickness,thick", thickness_command, only_numbers);
  register_command("ted", ted_command, kHarmless);
  register_command("othickness", othickness_command, kHarmless);
  register_command("eqmeasure", eqmeasure_compute, kHarmless);
  register_command("cofm", cofm_command, kHarmless);
  add_reset_hook(ResetStep::Collections, [] { angles = {}; });
}

}  // namespace vortikal
