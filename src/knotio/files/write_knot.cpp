/*
 * Carries out the save command, from the words on the line to the finished file. save_command
 * settles switches and options, save_knot_file turns the given word into a name and a format or
 * passes it on to snapshots or numbered names, and write_knot_file tests the link, builds the
 * whole content in memory and commits it. Sections, plain text, direction letters and graphs share
 * that last path. What depends on a successful save, such as the remembered name, the timer and
 * the energy mark, changes only after the commit.
 */
#include "knotio/files/write_knot.h"

#include <algorithm>
#include <span>
#include <vector>

#include "bridge/sound/midi.h"
#include "command/command.h"
#include "command/options.h"
#include "construct/growth/graph.h"
#include "construct/shaping/bead_map.h"
#include "construct/shaping/strands.h"
#include "construct/shaping/transform.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "core/time.h"
#include "dynamics/measures/energy.h"
#include "dynamics/relax/masses.h"
#include "knotio/files/cube_record.h"
#include "knotio/files/point_sections.h"
#include "knotio/files/read_sections.h"
#include "knotio/files/save_index.h"
#include "knotio/files/text_formats.h"
#include "knotio/objects/file_names.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/sections.h"
#include "knotio/objects/snapshots.h"
#include "lattice/engine/directions.h"
#include "render/appearance/component_colours.h"
#include "render/specials/coloured_beads.h"
#include "render/view/stereo.h"

namespace vortikal {

namespace {

// Values of `sformat` that have a meaning of their own here; text_formats.h knows most others.
enum SaveFormat {
  // The numbers are what users give as format, and the word and ending tables below repeat them,
  // so they have to stay in step.
  kFloats = 0,
  kShorts = 1,
  kSteps = 2,
  kWholeText = 6,
  kWholeNumbers = 4,
  kObsolete = 11,
  kWebPage = 12,
  kDoubles = 14,
  kNewsud = 18,
  kLattice = 21,
};

/// The first word that the user's word begins counts.
constexpr OptionWord<int> kFormatWords[] = {
    {"float", 0}, {"LOCF", 0},      {"short", 1}, {"LOCS", 1},   {"char", 2},    {"LOCC", 2},    {"LOCI", 4},
    {"ascii", 3}, {"raw", 3},       {"txt", 3},   {"int", 6},    {"iraw", 6},    {"oascii", 16}, {"oraw", 16},
    {"ming", 5},  {"double", 14},   {"LOCD", 14}, {"trace", 10}, {"newsud", 18}, {"html", 12},   {"oneline", 17},
    {"vect", 19}, {"basepair", 22}, {"eobj", 20}, {"cube", 21},  {"clk", 21},    {"qhull", 100},
};
// Looked at only when no format word is given. The last entry has no dot.
constexpr OptionWord<int> kEndings[] = {{".txt", 3}, {".vect", 19}, {".news", 18}, {"newsud", 18}};

// A format word wins over the ending of the name, and the ending over sformat. A plain number is
// taken only where the caller allows it, which save_knot_file doesn't when it appends.
std::optional<int> chosen_format(const std::string& name, std::string_view word, bool numbers_allowed) {
  if (word.empty()) {
    const int* format = find_option(kEndings, name, [](auto file, auto ending) { return has_extension(ending, file); });
    return format ? *format : par.sformat;
  }
  if (const Value value = parse_value(word); numbers_allowed && value.kind == kInteger) return value.integer;
  // The order of the table decides between words with the same beginning: "t" means txt and not
  // trace, and "o" means oascii and not oneline.
  if (const int* format = find_option(kFormatWords, word, match_abbrev_nocase)) return *format;
  report_message("!unknown option, nothing saved");
  return {};
}

// The formats that store points in sections. knot_file_content refuses a number that is neither
// here nor kLattice.
constexpr std::pair<int, PointFormat> kPointFormats[] = {{kFloats, PointFormat::Floats},
                                                         {kShorts, PointFormat::Shorts},
                                                         {kSteps, PointFormat::Steps},
                                                         {kWholeNumbers, PointFormat::WholeNumbers},
                                                         {kDoubles, PointFormat::Doubles}};

// The value follows the tag directly, without a length between them.
void write_word(ByteWriter& out, std::string_view tag, float value) {
  out.text(tag);
  out.write_float_be(value);
}
// Only the mark for closed or open is written in any case. The rest appears when it differs from
// the default or its switch is on, so what is missing from the file can't be told from what was
// switched off; tell_of_dropped_sections speaks of some of that.
void write_component_record(ByteWriter& out, const ComponentRecord& c) {
  out.text("compAttr");
  out.write_unsigned_be(c.closed);
  if (own_radius(c) != 0) write_word(out, "Mcyl", float(c.radius));
  if (par.scmode == kOwnColours || par.ccmode == kOwnColours) {
    ByteWriter colour;
    for (double x : {c.red, c.green, c.blue}) colour.write_float_be(float(x));
    write_section(out, "COLR", colour.bytes());
  }
  if (par.itw) write_word(out, "Twst", float(c.twist));
  if (!c.name.empty()) write_section(out, "NAMC", c.name);
}

/// The link in a format of sections; nothing after a message.
std::optional<std::string> knot_file_content(int format) {
  const auto* coordinates = std::ranges::find(kPointFormats, format, &std::pair<int, PointFormat>::first);
  if (coordinates == std::end(kPointFormats) && format != kLattice) {
    report_messagef("!bad value (%d) for save format", format);
    return {};
  }
  // Found out once for the whole link, since cube_write sees only the points of one component and
  // can't judge how the components lie to each other.
  const bool fits_lattice = format != kLattice || steps_keep_places();
  ByteWriter out;
  // Three doubles take 24 bytes and three floats 12. This is only an estimate that spares the
  // buffer from growing; a wrong one costs time, not data.
  out.reserve(std::size_t(link.bead_count) * (format == kDoubles ? 24 : 12) + 1000);
  out.text(kKnotFileMagic);
  out.text("  \f\n");
  // The flag parts the registered sections into those in front of the components and those behind
  // them.
  write_registered_sections(out, false);
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    write_component_record(out, c);
    const std::span<const Vector3> points(&link.position[c.first], std::size_t(c.beads()));
    if (format != kLattice)
      write_points(out, coordinates->second, points, c.closed);
    else if (!cube_write(out, points) || !fits_lattice) {
      report_message("!bad increment seen!  this file format is for cubic lattice knots only");
      return {};
    }
    write_component_sections(out, k);
  }
  write_registered_sections(out, true);
  // Reading stops right behind "endf", so the empty lines aren't part of the data.
  out.text("endf\n\n\n\n");
  return out.release();
}

// Names.

/// "!" and the first "\#" stand for the number of beads.
void expand_bead_count_marks(std::string& name) {
  // With 120 beads "ring!.k" becomes ring120.k. Every "!" is replaced, but only the first "\#".
  const std::string count = std::to_string(link.bead_count);
  name = string_replace_all(name, "!", count);
  if (const std::size_t mark = name.find("\\#"); mark != name.npos) name.replace(mark, 2, count);
}
/// The link's name as a file name. It may come from a stranger's file, so it can't lead into another folder.
std::string name_of_link() {
  std::string name = newlines_to_blanks(link.name);
  std::replace(name.begin(), name.end(), '/', '_');
  if (name.starts_with('&')) name[0] = '_';  // the preferences
  return name + ".k";
}

/// The names "*", "*l", "*s" and "*t"; false after a message.
bool replace_star_name(std::string& name) {
  if (name == "*" || name == "*l") {
    name = last_loaded_name;
    if (name.empty()) return report_failure("!no last file loaded, not saving");
    if (name.ends_with('*')) name.pop_back();  // it was loaded as its mirror image
  } else if (name == "*s") {
    name = recent_saved_name(0);
    if (name.empty()) return report_failure("!no last file saved, not saving");
  } else if (name == "*t") {
    // Rounded before it is divided, so the seconds can't show 60: 119.6 becomes 120 and gives
    // 02m00s.
    const int seconds = round_to_int(elapsed_seconds());
    name = text_printf("%02dm%02ds", seconds / 60, seconds % 60);
  }
  return true;
}

/// While `savimprove` is on: the energy that later links have to beat once a file holds this one.
std::optional<double> next_mark;

/// False while `savimprove` wants a better shape.
bool save_improve_test() {
  // Without savimprove no mark is noted, and set_mark then does nothing.
  if (par.savimprove == 0) return true;
  if (par.savimprove != 2) return report_failure(text_printf("!unknown value of %d for savimprove", par.savimprove));
  const double energy = link_energy();
  // Written as a negation so that an energy that isn't a number is refused too.
  if (!(energy < par.savenergy)) {
    output_textf("knot energy of %f not less than maximum of %f, not saving\n", energy, par.savenergy);
    return false;
  }
  output_textf("knot energy is %f\n", energy);
  // Only noted here, because the save may still fail. set_mark takes it over once the file is
  // there.
  next_mark = energy;
  return true;
}
void set_mark() {
  if (!next_mark) return;
  output_textf("changing `savenergy' from %f to %f\n", par.savenergy, *next_mark);
  midi_note_default();
  par.savenergy = *next_mark;
}

// The formats for which content_in_format moves the link itself onto the lattice. write_knot_file
// asks the same question to know whether it must keep the old positions.
bool wants_lattice(int format) {
  return format == kWholeText || format == kWholeNumbers || format == kLattice;
}
/// Nothing after a message.
std::optional<std::string> content_in_format(int format, bool continues) {
  // With HVA on, the graph is written whatever the format says.
  if (par.HVA) {
    std::string graph = graph_file_content();
    return graph.empty() ? std::nullopt : std::optional(std::move(graph));
  }
  // This changes the positions in the link, so a caller that fails afterwards has to put them
  // back.
  if (wants_lattice(format)) translate_to_lattice();
  if (format == kNewsud) {
    if (old_newsud_method) output_text("using old method\n");
    const std::optional<std::string> letters = build_newsud_string();
    // Components of single beads yield at most the small letters of the jumps between them, so the
    // text is searched for a real step.
    if (!letters || nothing_to_write(letters->find_first_of(kDirectionLetters) != letters->npos)) return {};
    return *letters + "\n";
  }
  return is_text_format(format) ? write_text_formats(format, continues) : knot_file_content(format);
}

/// A Celtic design is worth a file before it has become a link, in the formats that have a section for it.
bool holds_a_design(int format) {
  return !par.HVA && format != kNewsud && !is_text_format(format) && design_is_kept();
}

/// Where a reader of the file finds the beads.
std::vector<Vector3> written_places(int format) {
  // Text formats are imitated number by number. For sections the points are really written to
  // memory and read back, so that errors which add up along a chain of steps show as well. Outside
  // the text formats this must get a format from kPointFormats, as the search isn't checked.
  const OutputCapture silence;  // of what has been told
  std::vector<Vector3> places = bead_places();
  if (is_text_format(format)) {
    for (Vector3& p : places)
      for (int axis = 0; axis < 3; ++axis) p[axis] = printed_coordinate(format, p[axis]);
    return places;
  }
  const auto* coordinates = std::ranges::find(kPointFormats, format, &std::pair<int, PointFormat>::first);
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    // A view into places, so read_points below overwrites the exact points with the stored ones.
    const std::span points = std::span(places).subspan(std::size_t(c.first), std::size_t(c.beads()));
    ByteWriter section;
    write_points(section, coordinates->second, points, c.closed);
    ByteReader in(section.bytes());
    const std::string_view tag = in.take(4);
    in.read_unsigned_be();  // the size
    read_points(in, *point_format(tag), points);
  }
  return places;
}
/// Strands that lie near each other may change sides when their places are rounded.
void tell_rounded_knot(int format) {
  constexpr double kThird = 1.0 / 3;
  // A third has no short decimal form, so it shows whether a conversion loses digits: "%.6f" turns
  // it into 0.333333. The usual format counts as exact.
  const bool rounds = is_text_format(format) ? printed_coordinate(format, kThird) != kThird
                                             : format == kShorts || format == kSteps || format == kWholeNumbers;
  const bool graph = link.cluster_count > 0;  // rounding moves the glued ends of its edges apart
  if (!rounds || graph || par.HVA || link_is_flat()) return;
  const std::vector<Vector3> places = bead_places();
  std::vector<Vector3> written = written_places(format);
  // A little farther, so that strands that come to lie on each other count as well.
  for (std::size_t i = 0; i < places.size(); ++i) written[i] += 0.1 * (written[i] - places[i]);
  if (strands_pass(knot_from_scene().filaments, written))
    report_message("!this format rounds the coordinates so much that the file may hold another knot");
}

/// Radii, masses and colours of beads that a loaded file has brought are written only while their switches are on.
void tell_of_dropped_sections() {
  // Each message needs three things: a loaded file brought such data, the switch for saving it is
  // off, and, for radii and masses, the link still has some.
  const auto components = std::span(link.component).first(std::size_t(link.component_count));
  if (load_state.radii && !component_radii &&
      std::ranges::any_of(components, [](const ComponentRecord& c) { return c.radius != 0; }))
    output_text("The radii of the components were not saved: that needs `mcyl on'.\n");
  if (load_state.masses && !mass_switches.save && beads_have_masses())
    output_text("The masses of the beads were not saved: that needs `rmass save 1'.\n");
  if (load_state.bead_colours && !beads_are_coloured())
    output_text("The colours of the beads were not saved: that needs `cbc on'.\n");
}

/// Names that promise something else than a knot.
void tell_right_command(const std::string& name) {
  // Only a hint, given after the file has been written under this name.
  constexpr std::pair<std::string_view, const char*> kWriters[] = {
      {".stl", "stlout"}, {".obj", "objout"}, {".png", "imgout"}, {".jpg", "imgout"}, {".tif", "imgout"},
      {".gif", "imgout"}, {".pdf", "pdfout"}, {".eps", "psout"},  {".ps", "psout"},   {".pov", "povray"}};
  for (const auto& [ending, command] : kWriters)
    if (has_extension(ending, name))
      output_textf("This is a knot file all the same: `%s' writes files of the kind `%s'.\n", command,
                   std::string(ending).c_str());
}

// The tests come before the file is opened, so a refused save doesn't touch an existing one. From
// there on a failure must also put back positions that the lattice formats have moved.
bool write_knot_file(std::string name, int format, bool append) {
  if (link.component_count == 0 && !holds_a_design(format)) return report_failure("!nothing to save");
  if (par.HVA && !fill_in_iteration(name)) return false;
  if (!replace_star_name(name)) return false;
  // Each question mark gets a random character of its own.
  for (char& c : name)
    if (c == '?') c = "1234567890poiuytrewqasdfghjklmnbvcxz"[random_int_range(0, 36)];
  // Both limits belong to the range. Outside of it the save is refused, and without verbose this
  // happens silently.
  if (link.bead_count < par.savlow || link.bead_count > par.savhigh) {
    if (par.verbose)
      output_textf("number of beads (%d) outside of range [%d, %d], not saving\n", link.bead_count, par.savlow,
                   par.savhigh);
    return false;
  }
  if (format == kObsolete) return report_failure("sformat 11 is obsolete, use something like `save |tmp'");
  if (!beads_lie_within_bounds())
    return report_failure("!nothing saved: the link has coordinates that no file brings back");
  if (format == kWebPage) name = add_extension(".html", name);

  const Kept noclobber(par.noclobber, append ? 0 : par.noclobber);  // what is added replaces nothing
  // Opened before the content is built, because the content depends on whether the file continues
  // an older one.
  OutputFile file(name, append);
  if (!file) return false;
  const WithoutGlasses colours;
  // Stays empty for formats that leave the link in place; copying it back then does nothing.
  const std::vector<Vector3> places = wants_lattice(format) ? bead_places() : std::vector<Vector3>();
  const std::optional<std::string> content = content_in_format(format, file.continues());
  if (content) file.write(*content);
  // Without content nothing is committed, and a commit that fails counts as a failed save.
  if (!content || !file.commit()) {
    std::ranges::copy(places, link.position.begin());  // the link moves only for a file
    return false;
  }
  // The file is complete from here on, so the steps below may record the save.
  save_timer.restart();
  remember_saved_name(name);
  // The link has its new place on the lattice by now, so only the rounding is compared and not the
  // move.
  tell_rounded_knot(format);
  set_mark();
  if (par.HVA) {
    output_textf("Graph saved to file `%s'.\n", name.c_str());
  } else if (par.verbose) {
    const char* kind = is_text_format(format) ? " as plain text" : format == kNewsud ? " as NEWSUD" : "";
    output_textf("%s saved to `%s'%s\n", knot_or_link_word().c_str(), name.c_str(), kind);
    if (!is_text_format(format) && format != kNewsud) tell_of_dropped_sections();
    tell_right_command(name);
  }
  if (par.verbose >= 2) {
    for (int n = 0; n < 10; ++n)
      if (const std::string saved = recent_saved_name(n); !saved.empty()) output_textf("%d|%s ", n, saved.c_str());
    output_text("\n");
  }
  return true;
}

// The command.

constexpr std::size_t kLongestCoordinateFormat = 11;
constexpr char kUsage[] =
    "Usage:\n"
    "  save KNOT_FILE\n"
    "  save KNOT_FILE FORMAT\n"
    "    where FORMAT is one of: txt vect locs locd  (general knots)\n"
    "                            news newsud clk     (lattice knots)\n"
    "    all FORMAT options are case-insenstive\n"
    "    for txt vect news and newsud, you can also save in that\n"
    "    format by specifying it as the file name extension:\n"
    "  save KNOT_FILE.FORMAT\n";

// Words that only change a switch or ask for help are dealt with before the energy test, as that
// may refuse the line. "-c FORMAT" may be followed by a whole save line, which is handled by
// calling this again with the words behind it.
void save_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (word == "..newsud") {
    old_newsud_method = !old_newsud_method;
    return output_textf("changed NEWSUD save to %s method\n", old_newsud_method ? "old" : "new");
  }
  if (internal_switch(line)) return;
  if (word.empty()) return output_text(kUsage);
  if (word == "-c") {
    // A bad format stops the line only if a save follows, which would otherwise use the wrong
    // format. Alone, the command goes on to tell the format that remains in use.
    if (line.count() >= 2 && !set_coordinate_format(line.word(2).substr(0, kLongestCoordinateFormat)) &&
        line.count() > 2)
      return;
    output_textf("coordinate output format set to `%s'\n", coordinate_format().c_str());
    return line.count() > 2 ? save_command(line.behind(2)) : void();
  }
  // Has to stand before the test, which may note a mark: one left by a save that failed must not
  // count for a later command.
  const Kept no_mark(next_mark);
  if (!save_improve_test()) return;
  if (word == "-a" && line.count() >= 2) return void(save_knot_file(line.word(2), line.word(3), true));
  // "*l", "*s" and "*t" stand for names and are resolved in write_knot_file, as is a single "*".
  // Others, such as "*f" or "*++", belong to the numbered names.
  if (word.size() >= 2 && word[0] == '*' && std::string_view("lst").find(word[1]) == std::string_view::npos)
    return save_index_command(line);
  save_knot_file(word, line.word(2));
}

}  // namespace

// The order of the tests matters, as each takes its own kind of word: preferences, the link's
// name, a doubled dash, snapshots, lettered names. Only what is left is a file name in which bead
// counts are filled in. Snapshots and lettered names return before a format is chosen, so a format
// word has no effect on them.
bool save_knot_file(const std::string& given_name, std::string_view format_word, bool append) {
  std::string name = given_name;
  if (name.starts_with('&') && !expand_prefs_path(name)) return false;
  // A view into name, so it may be used only in the branch where name hasn't been changed.
  std::string_view snapshot = name;
  if (name == ".name") {
    if (link.name.empty()) return report_failure("!knot is not named");
    name = name_of_link();
  } else if (name.starts_with("--")) {
    // "--a" saves to a file called "-a", which save_command would otherwise take for the option.
    name.erase(0, 1);
  } else if (take_snapshot_name(snapshot)) {
    snapshot_store(snapshot);
    return true;
  }
  // A second slash makes it a path.
  if (name.starts_with('/') && name.size() <= 9 && name.find('/', 1) == name.npos) {
    lettered_save(name);
    return true;
  }
  expand_bead_count_marks(name);
  // Comes after the name is final, since its ending may decide the format.
  const std::optional<int> format = chosen_format(name, format_word, !append);
  if (!format) return false;
  if (par.verbose >= 2 && *format != par.sformat)
    output_textf("using save format %d instead of default specified by `sformat' (%d)\n", *format, par.sformat);
  return write_knot_file(name, *format, append);
}

void register_save() {
  register_command("save", save_command);
}

}  // namespace vortikal
