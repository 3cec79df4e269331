/*
 * Reads the words of `ldna` and passes them on: options change the settings in `dna`, `dna_search`
 * and `dna_look` or start work on loops, while a number or `try` starts a search. Word 1 is the
 * option, so values begin at word 2, and many options without a value just tell the present one.
 * Settings from which others are derived go through the setters of the view, so that cosines and
 * zones stay in step. After an option the title is brought up to date, since the option may have
 * changed the loops or the mask.
 */
#include "models/dna/ldna_command.h"

#include <algorithm>
#include <cmath>

#include "app/shell/display.h"
#include "command/command.h"
#include "command/options.h"
#include "construct/shaping/construction.h"
#include "core/bounds.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/relax/integrators.h"
#include "models/dna/dna_figures.h"
#include "models/dna/dna_files.h"
#include "models/dna/dna_loops.h"
#include "models/dna/dna_search.h"
#include "models/dna/dna_view.h"

namespace vortikal {

namespace {

std::string name_or_loop(const CommandWords& line) {
  return line.count() > 1 ? line.word(2) : "loop";
}
// The two numbers may come in either order: 9 and 4 give 4 to 9.
Limits ordered(const CommandWords& line) {
  return {std::min(line.real(2), line.real(3)), std::max(line.real(2), line.real(3))};
}

void set_edges(const CommandWords& line) {
  if (line.count() > 1) dna.edges = line.integer(2);
  print_verbose(text_printf("Number of edges in shorter loop set to %d.\n", dna.edges));
}
void set_inverse_acn(const CommandWords& line) {
  if (line.count() > 1) dna.inverse_acn = ordered(line);
  print_verbose(text_printf("Requiring %f < acnI < %f\n", dna.inverse_acn.low, dna.inverse_acn.high));
}
void set_direct_acn(const CommandWords& line) {
  if (line.count() > 1) dna.direct_acn = ordered(line);
  print_verbose(text_printf("Requiring %f < acnD < %f\n", dna.direct_acn.low, dna.direct_acn.high));
}
void set_lengths(const CommandWords& line) {
  // A single length is for the first arc and makes the second twice as long: 3 gives 3 and 6.
  if (line.count() > 1) dna.length = {line.real(2), line.count() == 2 ? 2 * line.real(2) : line.real(3)};
  print_verbose(text_printf("Length of arcs %f / %f sphere radii.\n", dna.length[0], dna.length[1]));
}
// The angles are computed back from the cosines, the values that the search uses, so the message
// also fits after `parallel`. The higher cosine belongs to the smaller angle and comes first.
void tell_inside_angle() {
  print_verbose(text_printf("Requiring I to have interior angle from %.2f to %.2f degrees\n",
                            arccos_degrees(dna_search.cosine.high), arccos_degrees(dna_search.cosine.low)));
}
void set_parallel(const CommandWords& line) {
  // Parallel allows cosines from 0 to 1, which are angles up to 90 degrees; `parallel 0` allows
  // all up to 180.
  if (line.count() > 1) dna_search.cosine = {line.integer(2) ? 0.0 : -1.0, 1};
  tell_inside_angle();
}
void set_inside_angle(const CommandWords& line) {
  if (line.count() > 1) {
    dna_search.inside = ordered(line);
    dna_set_intangle_window();
  }
  tell_inside_angle();
}
void set_arc(const CommandWords& line) {
  // One number makes both ends equal, so the arc is fixed at that angle.
  if (line.count() > 1) dna_search.arc = {line.real(2), line.real(line.count() == 2 ? 2 : 3)};
  print_verbose(text_printf("Arc length between t0 and u0 (v0 and w0) set from %.2f to %.2f degrees.\n",
                            dna_search.arc.low, dna_search.arc.high));
}
void set_cone(const CommandWords& line) {
  DnaLook& look = dna_look;
  // This check comes before any change, so a refused count leaves the angle and the height as they
  // were. The 1 in the maximum lets a line without counts pass.
  if (!count_in_bounds("slices and stacks", std::max({line.integer(4), line.integer(5), 1}), 1, kMostConePieces))
    return;
  const double height = line.real(3);
  if (line.count() > 1) dna_search.cone = line.real(2);
  print_verbose(text_printf("Cone angle at t0 and v0 set to %.2f degrees.\n", dna_search.cone));
  if (line.count() < 3) return;
  look.cone_height = height;
  // Fewer than 3 slices make no cone, so such a count, or none, keeps the old one: `cone 40 2 12`
  // sets the angle, the height and 12 slices, and leaves the stacks alone.
  if (line.integer(4) >= 3) look.cone_slices = line.integer(4);
  if (line.integer(5) > 0) look.cone_stacks = line.integer(5);
  print_verbose(text_printf("Cone height = %.2f R, slices = %d, stacks = %d\n", look.cone_height, look.cone_slices,
                            look.cone_stacks));
}
void set_fan(const CommandWords& line) {
  const double height = line.real(3);
  if (line.count() > 1) dna_search.fan = line.real(2);
  print_verbose(text_printf("Fan angle at u0 and w0 set to %.2f degrees.\n", dna_search.fan));
  // With the angle alone the height stays as it is.
  if (line.count() < 3) return;
  dna_look.fan_height = height;
  print_verbose(text_printf("Fan height = %.2f\n", dna_look.fan_height));
}
void set_closest(const CommandWords& line) {
  if (line.count() > 1) {
    dna_search.closest = line.real(2);
    dna_set_closest();
  }
  // The angle is computed back from the cosine and lies between 0 and 180 degrees, so 200 is told
  // as 160.
  print_verbose(text_printf("Closest arc distance t0-v0, u0-v0, t0-w0, u0-w0 is %.2f degrees.\n",
                            arccos_degrees(dna_search.closest_cosine)));
}
void set_save_level(const CommandWords& line) {
  if (line.count() > 1) dna_save_level = line.integer(2);
  print_verbose(text_printf("DNA save level set to %d.\nSaving: ", dna_save_level));
  if (dna_save_level == 1 || dna_save_level == 2) print_verbose("ACN, space writhe, loop lengths, sphere radius, ");
  print_verbose("loop type, points, directions\n");
}

/// The ends of components stay, and the pairs of beads next to them get these reciprocal masses.
void dna_set_end_masses(const CommandWords& line) {
  // The first entry is for the ends: a reciprocal mass of 0 is an infinite mass, which no force
  // moves.
  std::vector<double> masses{0};
  for (int word = 2; word <= line.count(); ++word) masses.push_back(line.real(word));
  // Beads that the loop below doesn't reach get the ordinary value, also where an earlier call had
  // set another.
  std::fill_n(link.rmass.change().begin(), link.bead_count, 1.0);
  for (int k = 0; k < link.component_count; ++k) {
    int i = link.component[k].first, j = link.component[k].last;
    // Both indices walk inwards and stop where they meet, so a short component ignores the masses
    // left over. With `mass 0.2 0.5`, beads 0 and 9 of a component of ten get 0, beads 1 and 8 get
    // 0.2, beads 2 and 7 get 0.5.
    for (std::size_t n = 0; n < masses.size() && i <= j; ++n, ++i, --j) {
      const double mass = masses[n];
      output_textf("Setting masses of beads #%d and #%d to %f\n", i, j, mass);
      link.rmass.change()[i] = link.rmass.change()[j] = mass;
    }
  }
  execute_command("rmass on");
}

void set_splits(const CommandWords& line) {
  if (line.count() > 1) dna.splits = line.integer(2);
  print_verbose(text_printf("ACN sgauss split value is %d\n", dna.splits));
}
void set_draw(const CommandWords& line) {
  if (line.count() < 2) return print_verbose(text_printf("Draw mode set to %d.\n", dna_look.mask));
  // A word that isn't a whole number changes nothing.
  if (line.kind(2) == kInteger) set_dna_draw_mask(line.integer(2));
}
void dna_set_join_type(const CommandWords& line) {
  if (line.count() > 1) {
    static constexpr OptionWord<int> kJoins[] = {{"bezier", 1}, {"line", 2}};
    if (const int* const join = find_option(kJoins, line.word(2)))
      dna.join = *join;
    else
      report_message("!Unrecognized option.");
  }
  output_textf("Join type set to `%s'.\n", dna.join == 1 ? "bezier" : "line");
}

/// Directions that the search may draw, as lines from the exit points.
void dna_figure(const CommandWords& line) {
  // Negative counts become 0, and long integers keep the doubled sum below from overflowing an
  // int.
  const long cones = std::max(line.integer(2), 0), fans = std::max(line.integer(3), 0);
  const double cone_height = line.real(4) > 0 ? line.real(4) : dna_look.cone_height;
  const double fan_height = line.real(5) > 0 ? line.real(5) : dna_look.fan_height;
  if (cones + fans == 0) return report_message("!usage: ldna figure CONES [FANS [CONE-HEIGHT [FAN-HEIGHT]]]");
  const double cosine = std::cos(dna_search.cone / 2 * kDegree);
  // At 180 degrees the cosine of the half angle is 0 and the lines would be endless. This is
  // checked before the construction starts, so the present link survives a refusal.
  if (cones > 0 && !(cosine > 1e-3)) return report_message("!only cones of less than 180 degrees have a height");
  const ManyChanges together;
  // Each direction becomes an open component of two beads.
  if (!start_construction(2 * (cones + fans), cones + fans, true)) return;
  knot_changed();
  const double r = utility_sphere.radius;
  // This is the length of a cone's side: a height of 1 and a width of 60 degrees give 1 / cos 30°,
  // about 1.15 radii. Lines inside the cone have the same length and so reach a little higher than
  // its rim.
  const double slant = cone_height * r / cosine;
  for (long k = 0; k < cones; ++k) {
    // Points alternate, beginning with v, so an odd count gives v one line more than t.
    const Vector3& p = (k % 2 ? dna.t : dna.v).at;
    append_component({r * p + slant * dna_cone_direction(p), r * p}, false);
  }
  const double height = fan_height * r;
  for (long k = 0; k < fans; ++k) {
    const Vector3& p = (k % 2 ? dna.w : dna.u).at;
    // A fan at w is perpendicular to the direction at t, one at u to that at v, the same pairs as
    // in the drawn fans.
    const Vector3& other = (k % 2 ? dna.t : dna.v).direction;
    append_component({r * p + height * dna_fan_direction(other, p), r * p}, false);
  }
}

void set_exclusion(const CommandWords& line) {
  if (line.count() > 1) dna.exclude = line.integer(2);
  print_verbose(
      text_printf("Calculation of ACN set to %s intradomainal crossings.\n", dna.exclude ? "exclude" : "include"));
}
void set_method(const CommandWords& line) {
  if (line.count() > 1) {
    // Names may be shortened and written in either case; an unknown one keeps the old method,
    // which is then told.
    static constexpr OptionWord<int> kMethods[] = {{"default", 1}, {"planar", 2}};
    if (const int* const method = find_option(kMethods, line.word(2), match_abbrev_nocase))
      dna_search.method = *method;
    else
      report_message("!Unrecognized method.\n");
  }
  print_verbose(text_printf("Method set to `%s'.\n", dna_search.method == 2 ? "planar" : "default"));
}

void load_solution(const CommandWords& line) {
  dna_load_solutions(name_or_loop(line));
}

// Handlers get the whole line. Some options have several names, such as `acnA`, `acnI` and
// `minmaxA` for the limits of the inverse loops.
const OptionWord<> kOptions[] = {
    {"Nedges", set_edges},
    {"minmaxA", set_inverse_acn},
    {"acnA", set_inverse_acn},
    {"acnI", set_inverse_acn},
    {"minmaxB", set_direct_acn},
    {"acnB", set_direct_acn},
    {"acnD", set_direct_acn},
    {"length", set_lengths},
    {"parallel", set_parallel},
    {"arc", set_arc},
    {"cone", set_cone},
    {"fangle", set_fan},
    {"intangle", set_inside_angle},
    {"close", set_closest},
    {"write", [](const CommandWords& line) { dna_write_solution(name_or_loop(line)); }},
    {"browse", [](const CommandWords&) {}},
    {"svlevel", set_save_level},
    {"mass", dna_set_end_masses},
    {"acnsplit", set_splits},
    {"pre", [](const CommandWords&) { dna_make_pre_post(kPreRecombination); }},
    {"post", [](const CommandWords&) { dna_make_pre_post(kPostRecombination); }},
    {"read", load_solution},
    {"load", load_solution},
    {"draw", set_draw},
    {"remake", [](const CommandWords&) { dna_remake_loops(); }},
    {"join", dna_set_join_type},
    {"figure", dna_figure},
    {"fopen", [](const CommandWords& line) { dna_csv_open(name_or_loop(line), line.integer(3)); }},
    {"fclose", [](const CommandWords&) { dna_csv_close(); }},
    {"exclude", set_exclusion},
    {"method", set_method}};

void ldna_command(const CommandWords& line) {
  // A waiting mask has to be taken up first; otherwise the options would work with a mask that
  // isn't in effect.
  take_up_dna_mask();
  if (run_option(kOptions, line, match_abbrev_nocase)) return ldna_update_title();
  // The limit is passed on as text because its form matters: `500` means trials, `500.0` seconds.
  if (line.count() == 1 && line.numeric(1)) return dna_run_search(line.word(1), false);
  if (line.count() == 2 && line.word(1) == "try") return dna_run_search(line.word(2), true);
  if (line.count() == 3 && line.word(1) == "try" && line.word(3) == "again")  // the line that a failed search leaves
    return dna_search_again(line.word(2));
  // One or two words that fit nothing are an error; a bare `ldna` or a longer line gets the help
  // instead.
  if (line.count() == 1 || line.count() == 2) return report_message("!Unrecognized option.");
  output_text(
      "ldna TRIALS or ldna SECONDS.0 looks for DNA loops of both types;\n"
      "ldna try LIMIT does so again and again until it finds them.\n");
}

}  // namespace

void register_ldna_commands() {
  register_command("ldna", ldna_command);
  // A table that is still open when the program ends is closed then.
  on_exit(dna_csv_close);
}

}  // namespace vortikal
