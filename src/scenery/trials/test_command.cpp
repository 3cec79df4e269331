/*
 * Runs the `test` command as a lookup in a table of small trials. test_command derives the force
 * constants, finds the handler for the first word through match_trial and passes the line on
 * shifted by one, so in a handler word(0) is the trial's own word and arguments begin at 1. Short
 * handlers stand here, longer ones come from the neighbouring headers. The handlers here that
 * touch windows or the mouse ask trial_has_graphics first. register_test_commands also notes the
 * current folder, so it has to run before anything changes that folder.
 */
#include "scenery/trials/test_command.h"

#include <cmath>
#include <cstdio>
#include <filesystem>
#include <string>

#include <GL/freeglut.h>

#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "bridge/peers/small_commands.h"
#include "command/command.h"
#include "command/harmless.h"
#include "command/language.h"
#include "command/options.h"
#include "command/parameters.h"
#include "construct/growth/graph.h"
#include "construct/shaping/bead_edits.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/measures/knot_codes.h"
#include "dynamics/relax/forces.h"
#include "export/volumes/mrc.h"
#include "knotio/objects/internal_files.h"
#include "knotio/objects/lzw.h"
#include "panel/editing/edit_mode.h"
#include "panel/editing/select_picking.h"
#include "render/appearance/colour.h"
#include "render/camera/rotate.h"
#include "render/images/image_readers.h"
#include "render/specials/marker_layers.h"
#include "scenery/shows/lottery.h"
#include "scenery/trials/demonstrations.h"
#include "scenery/trials/diagram_runner.h"
#include "scenery/trials/file_trials.h"
#include "scenery/trials/force_trials.h"
#include "scenery/trials/geometry_trials.h"
#include "scenery/trials/scene_builders.h"
#include "scenery/trials/self_tests.h"
#include "scenery/trials/stored_knots.h"
#include "scenery/trials/trial_runs.h"
#include "tangle/solver/rational.h"
#include "tangle/solver/tangle_zoo.h"

namespace vortikal {

namespace {

using Line = CommandWords;  // word(0) is the word of the trial

// Filled once by register_test_commands and printed by show_start; empty when the current folder
// could not be read.
std::string start_folder;

// For words that are accepted without doing anything: they stay in the table, so they don't end in
// the `Unknown test' message.
void nothing(const Line&) {}

void select_items(const Line& line) {
  if (!trial_has_graphics()) return;
  const bool on = line.integer(1) != 0;
  // The mouse counts y from the top of the window and the picking from the bottom: with a height
  // of 600, a y of 10 becomes 590. The height is read at each motion, so a resized window needs no
  // new handler.
  auto find = [](int x, int y) { find_hover_item(x, windows[kViewWindow].height - y); };
  // The plus turns the lambda into a plain function pointer. Without it the two arms of the choice
  // would have no common type, and it works because the lambda captures nothing.
  set_passive_motion_handler(on ? +find : nullptr);
  output_text(on ? "select on\n" : "select off\n");
}
// Switches the drag mode, the hover handler and the parameter `drag` together. Turning it on also
// limits what can be picked by the kinds "bc"; turning it off removes the motion handler as well,
// so that no hovering goes on after the drag.
void drag_items(const Line& line) {
  if (!trial_has_graphics()) return;
  const bool on = line.integer(1) != 0;
  if (on) set_pickable_kinds("bc");
  set_drag_mode(on);
  if (!on) {
    set_passive_motion_handler(nullptr);
    execute_command("select off");
  }
  param_set("drag", on);
  output_text(on ? "drag on\n" : "drag off\n");
}

// Goes from RGB to HSV and back again. The second printed line can be compared with the three
// numbers typed, which shows what the two conversions lose between them.
void convert_colour(const Line& line) {
  const Hsv hsv = rgb_to_hsv(line.real(1), line.real(2), line.real(3));
  output_textf("%f %f %f\n", hsv.hue, hsv.saturation, hsv.value);
  const Colour rgb = hsv_to_rgb(hsv.hue, hsv.saturation, hsv.value);
  output_textf("%f %f %f\n", rgb.red, rgb.green, rgb.blue);
}
void print_four_vectors(const Line&) {
  for (int round = 0; round < 2; ++round)
    output_textf("%s: %f %f %f %f\n%s: %f %f %f %f\n", "va", 1.0, 2.0, 3.0, 4.0, "vb", 9.0, 88.0, 22.0, 11.0);
}

void unpack_lzw(const Line&) {
  const std::string path = find_file_or_complain("tDistvalues3.lzwe");
  // No message is needed here, since find_file_or_complain has given its own before it returns an
  // empty path.
  if (path.empty()) return;
  const auto bytes = lzwe_read(path);
  if (!bytes) return report_message("!major failure!");
  write_whole_file("c-test.dat", *bytes);
}

/// Turns the view like a joystick with a dead zone.
void rotate_by_stick(const Line& line) {
  // Words 1 and 2 are the position of the stick, with 0.5 as its centre, word 3 is the gain and
  // word 4 the radius of the dead zone. For `1 0.5 10 2`, x is 5 and y is 0, so 3 is left beyond
  // the dead zone and the view turns by 3 about j and by 0 about i. Scaling by left / distance
  // keeps the direction and lets the turn grow from zero at the edge of the zone.
  if (!trial_has_graphics()) return;
  const double x = (line.real(1) - 0.5) * line.real(3), y = (line.real(2) - 0.5) * line.real(3);
  const double distance = std::hypot(x, y), left = distance - line.real(4);
  // The test for a zero distance matters when the dead zone is negative: left is then positive at
  // the very centre, and the divisions below would be by zero.
  if (left <= 0 || distance == 0) return;
  rotate_view("j", x * left / distance);
  rotate_view("i", y * left / distance);
}

// Numbers outside 1 to 9 choose par0, so 12 gives the same as 0. The result is dereferenced
// without a test, so par0 to par9 must all be registered.
const ParameterRecord& chosen_parameter(int n) {
  return *find_parameter("par" + std::to_string(n >= 1 && n <= 9 ? n : 0));
}
// Sets the parameter to itself times word 2 plus word 3, divided by word 4 when there is one. If
// par1 is 3, `1 2 4 5` gives (3 * 2 + 4) / 5 = 2. A divisor of zero leaves the parameter
// unchanged.
void adjust_parameter(const Line& line) {
  const ParameterRecord& parameter = chosen_parameter(line.integer(1));
  const double value = param_get(parameter) * line.real(2) + line.real(3);
  if (line.count() < 4) return param_set(parameter, value);
  if (line.real(4) == 0) return report_message("!can't divide by 0");
  param_set(parameter, value / line.real(4));
}
void step_parameter(const Line& line) {
  // `parmod` stands above `paradjust` in the table, so a short `par` arrives here first; four
  // letters or more, as in `parm`, are needed to mean the modulus.
  if (line.word(0).size() < 4) return adjust_parameter(line);  // "par" is short for both
  const ParameterRecord& parameter = chosen_parameter(line.integer(1));
  // The parameter is rounded before the step. From 9, a step of 4 with modulus 10 gives 13 and
  // then 3. Adding the modulus before taking the remainder brings sums down to -modulus back into
  // range, so -3 becomes 7. Modulus 0 means a plain addition.
  const long sum = long(round_to_int(param_get(parameter))) + line.integer(2), modulus = line.integer(3);
  param_set(parameter, double(modulus == 0 ? sum : (sum + modulus) % modulus));
}
// The name must be that of a registered parameter, because the result of the search is
// dereferenced without a test.
void multiply_parameter(const char* name, double factor) {
  param_set(name, param_get(*find_parameter(name)) * factor);
}

void show_ackermann(const Line& line) {
  const int m = line.integer(1), n = line.integer(2);
  if (const auto value = ackermann(m, n)) return output_textf("Ackermann (%d, %d) is %d\n", m, n, *value);
  report_messagef("!Ackermann (%d, %d) is out of range", m, n);
}
/// Builds the tangle p/q in lowest terms and prints its crossing number.
void nxings_test(const Line& line) {
  const int p = line.integer(1), q = line.integer(2);
  // 6/4 becomes 3/2. For 0/0 the divisor is set to 1, since the greatest common divisor would be 0
  // and both divisions would fail.
  const long divisor = p || q ? int_gcd(p, q) : 1, numerator = p / divisor, denominator = q / divisor;
  execute_commandf("tangle (%ld/%ld)", numerator, denominator);
  output_textf("%ld/%ld:  nxings is %d\n", numerator, denominator, rational_nxings(numerator, denominator));
}
void show_tangle_zoo(const Line& line) {
  // An empty list is how tzoo_generate signals failure; the text of the message is in
  // kTangleZooError.
  const std::vector<Fraction> fractions = tzoo_generate(line.integer(1), line.integer(2));
  if (fractions.empty()) return report_messagef("!%s", kTangleZooError);
  for (const auto& [p, q] : fractions) output_textf("%d %d\n", p, q);
}
void show_system(const Line&) {
  const SystemVersion version = dump_process_info();
  output_textf("%d.%d\n", version.major, version.minor);
}
// Prints the word, its digest in hex, then the two words from md5_words in hex and again as signed
// integers, so that ffffffff also shows as -1.
void show_md5(const Line& line) {
  const auto [a, b] = md5_words(line.word(1));
  output_textf("%s %s x%0x x%0x %d %d\n", line.word(1).c_str(), md5_hex_string(line.word(1)).c_str(), a, b, int(a),
               int(b));
}
void show_crossings(const Line&) {
  // The link is checked first, and a link that fails the check is not computed at all.
  if (xing_check_link()) xing_print_cylinders(xing_compute());
}

// The first letter of word 1 chooses: o opens, p appends word 3, c closes and e runs the file
// named by word 2. Another letter, or no word, does nothing.
void internal_file(const Line& line) {
  const std::string& name = line.word(2);
  switch (line.word(1).empty() ? 0 : line.word(1)[0]) {
    case 'o':
      open_internal_file(name);
      break;
    case 'p':
      // An id of 0 means that there is no such file, and then the line is dropped silently.
      if (const int id = internal_file_lookup(name)) internal_file_append(id, line.word(3));
      break;
    case 'c':
      if (const int id = internal_file_lookup(name)) internal_file_close(id);
      break;
    case 'e':
      run_internal_file(name);
  }
}
// Writes four commands into the internal file `sample`, closes it and runs it. The `if2` trial
// runs the same file by its name, so it depends on this one having been there before.
void sample_internal_file(const Line&) {
  const int id = open_internal_file("sample");
  for (const char* command : {"knot", "cut span x 0", "cut span y 0", "sradius = 0.3"})
    internal_file_append(id, command);
  internal_file_close(id);
  run_internal_file("sample");
}

/// On standard output, like the other tables of developers.
void show_cyclic_windows(const Line&) {
  // Shows the sign of the remainder for negative numbers: -5 % 2 is -1 and -4 % 2 is 0. The table
  // after it has a row for each i and a column for each j, both from 0 to 13.
  for (int i = -5; i < 5; ++i) std::printf("%d:%d ", i, i % 2);
  std::printf("\n");
  for (int i = 0; i < 14; ++i) {
    std::printf("%d: ", i);
    for (int j = 0; j < 14; ++j) std::printf("%d ", in_cyclic_window(i, j, 14, 4));
    std::printf("\n");
  }
  std::fflush(stdout);
}

void snap_to_lattice(const Line&) {
  report_message("!obsolete test, use `embed clk' command instead\n");
  // The message doesn't end the trial; the knot is still snapped.
  lattice_snap_knot();
}
void show_start(const Line&) {
  output_text("started from command line: yes\nstart directory: " + start_folder + "\n");
}
void unlight_command_window(const Line&) {
  if (!trial_has_graphics()) return;
  // glDisable works on the current context, so the command window has to be made current before
  // lighting is turned off.
  const CurrentWindow current(windows[kCommandWindow].id);
  glDisable(GL_LIGHTING);
  redisplay_window(kCommandWindow);
}

void read_pam(const Line& line) {
  const auto image = load_pam(line.word(1));
  if (!image) return report_message("!test failed");
  output_textf("good load of PAM of size %dx%d\n", image->width, image->height);
}
void read_mrc(const Line& line) {
  int nx, ny, nz;
  // Without a name volume.mrc is read. The three sizes have no value until mrc_read sets them, so
  // they are printed after a success and not otherwise.
  if (!mrc_read(line.count() < 1 ? "volume.mrc" : line.word(1), nx, ny, nz)) return report_message("!test failed");
  output_textf("good load of MRC of size %dx%dx%d\n", nx, ny, nz);
}
void show_sizes(const Line&) {
  output_textf("pointer size is %d bits\nsizeof ComponentRecord is %d bytes\n", int(8 * sizeof(void*)),
               int(sizeof(ComponentRecord)));
}

/// Searched from the top, so the order decides what an abbreviation means.
const OptionWord<> kTrials[] = {
    {"select", select_items},
    {"drag", drag_items},
    {"reg", nothing},
    {"mdspan", [](const Line&) { mdspan_test(); }},
    {"triad", nothing},
    {"rgb", convert_colour},
    {"grid", [](const Line&) { join_pieces_test(); }},
    {"cofm", print_four_vectors},
    {"int", nothing},
    {"tween", tween_test},
    {"bknot", [](const Line&) { bknot_test(); }},
    {"save", [](const Line&) { save_knot_test(); }},
    {"lzw", unpack_lzw},
    {"png", [](const Line&) { gradient_image_test(); }},
    {"contour",
     [](const Line&) {
       run_command({"copy", "from"});
     }},
    {"explode", explode_test},
    {"cell", [](const Line& line) { write_cell_slices(line.word(1), line.integer(2)); }},
    {"rotate", rotate_by_stick},
    {"data", data_test},
    {"elec", [](const Line&) { time_repulsion(); }},
    {"falloff", [](const Line&) { compare_repulsions(); }},
    {"pelec", [](const Line&) { measure_exponent(pair_repulsion_force, true); }},
    {"parmod", step_parameter},
    {"paradjust", adjust_parameter},
    {"tess", [](const Line& line) { set_tessellation_mode(line.integer(1)); }},
    {"glut", [](const Line&) { output_text("this version of Vortikal uses GLUT\n"); }},
    {"explode3", [](const Line&) { string_test_bed(); }},
    {"ackermann", show_ackermann},
    {"fs", [](const Line&) { list_directory_test(); }},
    {"sbd", nothing},
    {"eee", [](const Line& line) { output_text(find_dot_near_end(line.word(1)) ? "YES\n" : "NO\n"); }},
    {"pmech", [](const Line&) { measure_exponent(pair_spring_force, false); }},
    {"amech", [](const Line&) { measure_exponent(pair_rest_spring_force, false); }},
    {"format", [](const Line&) { format_test(); }},
    {"time", [](const Line&) { time_test(); }},
    {"bezier", [](const Line& line) { bezier_test_scene(line.real(1), line.real(2), line.real(3)); }},
    {"fan", [](const Line& line) { fan_segment(line.real(1)); }},
    {"cone", [](const Line& line) { cone_segment(line.real(1)); }},
    {"ravelix", show_tangle_zoo},
    {"temp", [](const Line&) { angle_table(); }},
    {"nxings", nxings_test},
    {"depth", [](const Line&) { depth_ramp(); }},
    {"diagram", [](const Line& line) { diagram_test_start(line.word(1)); }},
    {"env", show_system},
    {"sphere", [](const Line&) { sphere_chain_test(); }},
    {"md5", show_md5},
    {"xing", show_crossings},
    {"lfl", nothing},
    {"file", internal_file},
    {"scale", [](const Line& line) { multiply_parameter("vscale", line.real(1)); }},
    {"link", [](const Line& line) { reach_lattice_length(line.integer(1)); }},
    {"tanmag", [](const Line& line) { multiply_parameter("tanmag", line.real(1)); }},
    {"yikes", [](const Line&) { trap_small_components(); }},
    {"9.48", [](const Line&) { record_separation(); }},
    {"par3", [](const Line& line) { multiply_parameter("par3", line.real(1)); }},
    {"openal", [](const Line&) { output_text("not used\n"); }},
    {"intfex", sample_internal_file},
    {"if2", [](const Line&) { run_internal_file("sample"); }},
    {"local", show_cyclic_windows},
    {"lnknum", [](const Line&) { print_component_gauss_linking(); }},
    {"midpoint", print_midpoint},
    {"icos", [](const Line& line) { icos_dump(line.integer(1)); }},
    {"clkembed", snap_to_lattice},
    {"unproject", [](const Line&) { unproject_beads(); }},
    {"project", [](const Line&) { project_beads(); }},
    {"tetra", [](const Line&) { tetra_test(); }},
    {"freeglut", [](const Line&) { output_text("oldglut\n"); }},
    {"pitch", [](const Line& line) { pitch_test(line.real(1)); }},
    {"rays", [](const Line& line) { test_rotated_triads(line.real(1), line.real(2), line.real(3)); }},
    {"raw", [](const Line& line) { raw_coordinate(line.integer(1), line.real(2)); }},
    {"view", view_interpolate_test},
    {"cursor", [](const Line&) { output_text("0 0\n"); }},
    {"mac", show_start},
    {"incr", [](const Line&) { centroid_steps(); }},
    {"bug", unlight_command_window},
    {"pam", read_pam},
    {"mrc", read_mrc},
    {"gpos", [](const Line&) { segment_angle_table(); }},
    {"rrr", [](const Line&) { scatter_beads(); }},
    {"649", [](const Line&) { lottery_draw(); }},
    {"psize", show_sizes},
    {"osc", nothing},
    {"dir", [](const Line& line) { print_directory(line.count() == 0 ? "." : line.word(1)); }},
    {"waste", waste_test},
    {"load", [](const Line& line) { graph_load(find_file_or_complain(line.word(1))); }},
    {"tp", [](const Line& line) { print_date(line.text_from(1)); }},
    {"trillium", [](const Line&) { trillium_sum(); }},
};

/// Some trials answer only to their whole word.
bool match_trial(std::string_view typed, std::string_view word) {
  // Words listed here are passed over when they are merely abbreviated. `expl` therefore skips
  // `explode` and reaches `explode3`, and `t` skips `triad` and `tween` and reaches `tess`. A new
  // trial that should not be started by a few letters belongs in this list as well as in the
  // table.
  constexpr std::string_view kWholeWords =
      "drag reg mdspan triad rgb grid cofm int tween bknot save lzw png contour explode ackermann ravelix md5 xing lfl "
      "file link yikes par3 openal intfex tp trillium";
  return typed == word || (match_abbrev(typed, word) && !is_among(word, kWholeWords));
}

void test_command(const CommandWords& line) {
  // Done before the lookup, so the trials that measure forces work with constants that follow the
  // present parameters.
  derive_force_constants();
  if (const CommandHandler* trial = find_option(kTrials, line.word(1), match_trial)) return (*trial)(line.behind(1));
  report_messagef("!Unknown test `%s'", line.word(1).c_str());
}

// Lowers each word before capitalizing it, so `FOO bar` becomes `FooBar`. The loop starts at 1
// because word(0) is the command itself.
void camel_command(const CommandWords& line) {
  if (line.count() == 0) return;
  std::string joined;
  for (int i = 1; i <= line.count(); ++i) joined += string_capitalize(string_to_lower(line.word(i)));
  output_text(joined + "\n");
}

}  // namespace

bool trial_has_graphics() {
  if (!program.graphics) report_message("!this test needs graphics");
  return program.graphics;
}

void register_test_commands() {
  // With an error code a folder that can't be read gives an empty path in place of an exception,
  // and the commands are still registered.
  std::error_code unreadable;
  start_folder = std::filesystem::current_path(unreadable).string();
  register_command("test", test_command);
  register_command("camel,camelCase", camel_command);
}

}  // namespace vortikal
