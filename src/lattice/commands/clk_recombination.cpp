// Clasps, parallel sites and recombination sites: counted, marked, recorded and used.

#include <algorithm>
#include <limits>
#include <map>
#include <optional>
#include <tuple>
#include <utility>

#include "app/shell/display.h"
#include "app/shell/timers.h"
#include "bridge/sound/midi.h"
#include "command/trust.h"
#include "construct/shaping/bead_map.h"
#include "core/files.h"
#include "core/geometry.h"
#include "core/kept.h"
#include "core/kept_beads.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "lattice/commands/clk_options.h"
#include "lattice/commands/settings.h"
#include "lattice/commands/shown_knot.h"
#include "lattice/engine/recombination.h"
#include "panel/text/txt_objects.h"
#include "render/camera/rotate.h"
#include "scenery/objects/loading.h"
#include "scenery/objects/scenery.h"

namespace vortikal {

namespace {

// The same number tags the marker spheres and, turned into text, their labels. remove_marks
// deletes by this tag, and marks_follow_link checks it before it moves an object, so spheres and
// labels must both be created with it.
constexpr int kMarkerGroup = 235255122;
const std::string kMarkerTexts = std::to_string(kMarkerGroup);
constexpr int kLoud = 127, kPassageNote = 102;

// The pitch rises by two semitones a site: one site sounds as 62, five as 70, and from 34 sites on
// it stays at 127, the highest note that MIDI has. The minimum is taken before the cast to int, so
// a huge count can't wrap. Zero sites make no sound.
void tell_count(std::size_t count) {
  constexpr int kLowestNote = 60, kHighestNote = 127;
  if (count > 0) midi_note(int(std::min<std::size_t>(kLowestNote + 2 * count, kHighestNote)), kLoud);
  if (par.verbose) output_textf("kount is %zu\n", count);
}

/// Stands in the middle between two points of the link, and follows them.
struct Mark {
  KeptPoint a, b;
  // Empty as soon as one of the two points has no place any more. marks_follow_link then leaves
  // the object where it was last.
  std::optional<Vector3> place() const {
    const std::optional<Vector3> p = a.place(), q = b.place();
    return p && q ? std::optional(vec_midpoint(*p, *q)) : std::nullopt;
  }
};
std::map<int, Mark> spheres, texts;  ///< by the numbers of these objects
// Renewed by place_markers and asked at each draw while there are spheres. Once it no longer
// belongs to the present link, the marks are removed, since their points would mean nothing on
// another link.
KeptBead marked_link;

// The maps and the objects are emptied together. Entries left behind could later match new objects
// that have been given the same numbers.
void remove_marks() {
  spheres.clear();
  texts.clear();
  scenery_delete_group(kMarkerGroup);
  txt_delete_group(kMarkerTexts);
}
// Runs before the scene is drawn. Spheres are the test for whether there are marks, because labels
// are made only after spheres have been placed.
void marks_follow_link() {
  if (spheres.empty()) return;
  if (!marked_link.of_present_link()) return remove_marks();
  // Their numbers go to other objects once the scenery or the texts have been emptied.
  for (SceneryObject& object : scenery_objects)
    if (const auto mark = spheres.find(object.id); object.group == kMarkerGroup && mark != spheres.end())
      object.location = mark->second.place().value_or(object.location);
  for (TxtObject& text : txt_objects)
    if (const auto mark = texts.find(text.id); text.group == kMarkerTexts && mark != texts.end())
      text.position = mark->second.place().value_or(text.position);
}

/// The point of the link so far, from 0 to 1, along an edge of the engine.
KeptPoint point_of_edge(int e, double fraction) {
  const LatticeEdge& edge = main_engine->edges[e];
  // Taking off the offset and adding the lattice origin leads from the engine's coordinates to
  // those of the link. An edge is one unit long, so a fraction of 0 is its start and 0.5 its
  // middle.
  const Vector3 place = vec_from_ivec(edge.start - main_engine->offset) +
                        fraction * vec_from_ivec(kUnit[edge.direction]) + lattice_origin();
  int nearest = 0;
  double along = 0, distance = std::numeric_limits<double>::max();
  // The engine's edges and the beads of the link are numbered separately, so the matching piece of
  // the link is found by distance, in a search through the whole link. On a tie the first piece
  // stays: a place exactly on a bead is at distance 0 from both neighbouring pieces, and either
  // one describes the same point.
  for_each_cylinder([&](int bead, int) {
    const Vector3 &from = link.position[bead], &to = link.position[link.next[bead]];
    Vector3 point;
    const double d = point_segment_distance(place, from, to, &point);
    // The three values have to change together. The share is measured along the piece: a nearest
    // point 3 units from the start of a piece 4 units long gives 0.75.
    if (d < distance) distance = d, nearest = bead, along = vec_dist(from, point) / vec_dist(from, to);
  });
  return KeptPoint(nearest, along);
}

/// Spheres between the edges of these sites, in place of the earlier ones. False when there are none.
bool place_markers(const char* sphere, const std::vector<EdgePair>& sites, double fraction) {
  // Comes before the checks, so that marks of an earlier search don't stay in view when there is
  // nothing to mark now.
  remove_marks();
  if (sites.empty() || !program.graphics) return false;
  // The sites are edges of the engine but the marks are tied to beads of the view, so both must
  // show the same knot.
  if (!link_is_engines_knot()) return report_failure("!the view shows another link, see `clk copy'");
  marked_link = KeptBead();
  execute_command("scenery on");
  // Has to be in force while the spheres are loaded, because they are later found by this group.
  const Kept<int> group(scenery.group, kMarkerGroup);
  for (const auto& [e1, e2] : sites) {
    const Mark mark{point_of_edge(e1, fraction), point_of_edge(e2, fraction)};
    // The points were made on the present link just now, so the place is there to be read. Only a
    // sphere that did load gets an entry, under the number of the object last added.
    if (scenery_load_object_at(sphere, *mark.place())) spheres.emplace(scenery_objects.back().id, mark);
  }
  return !spheres.empty();
}

/// What clasps and parallel sites have in common.
struct PassageSites {
  std::vector<EdgePair> (*find)(const CubicLatticeKnot&);
  // False when no passage was made; passage_command then leaves the engine's type mark alone.
  bool (*pass)(CubicLatticeKnot&);
  bool lists_edges;  ///< marking a site prints the number of its first edge
  // Set by the word `whenfound' and run by `mark' when enough sites are there. Clasps and parallel
  // sites keep separate commands.
  StoredLine when_found;
};
PassageSites clasps{find_tight_clasps, bfacf_strand_pass, false, {}};
PassageSites parallels{find_parsites, clk_random_parsite_pass, true, {}};

// `whenfound' is handled before the engine is looked at, so it can be set before there is a knot.
// `strpass' changes the knot and returns without a count; `mark' and the plain command go on to
// the count at the end.
void passage_command(PassageSites& kind, const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "whenfound")) return void(kind.when_found = line.word(2));
  if (nuthin_loaded()) return;
  refill_after_edits();
  if (match_abbrev(word, "strpass")) {
    if (!kind.pass(*main_engine)) return print_verbose("no strand can pass\n");
    // Passing one strand through another can change the knot type, so the engine is marked as
    // holding another type.
    main_engine->other_type = true;
    midi_note(kPassageNote, kLoud);
    print_verbose("a strand has passed\n");
    if (clk_show_engine()) centre_if_wanted();
    return;
  }
  const std::vector<EdgePair> sites = kind.find(*main_engine);
  if (match_abbrev(word, "mark")) {
    if (kind.lists_edges)
      for (const EdgePair& site : sites) output_textf("%d\n", site.first);
    // With a fraction of 0 the sphere stands midway between the starting points of the two edges.
    place_markers("eobj/rsphere", sites, 0);
    // `mark' alone asks for one site, `mark 3' for at least three. The comparison is signed, so
    // with `mark 0' the command runs even when no site was found.
    const int wanted = line.count() > 1 ? line.integer(2) : 1;
    if (std::ssize(sites) >= wanted) kind.when_found.run();
  }
  tell_count(sites.size());
}

// The record of the distances between the edges of sites.

constexpr int kMostDistance = 16008;
// Gathers the distances of sites until a row is written. The histogram has one cell for each
// distance from low to high, both included: 0 to 108 makes 109 cells. Its cells add up to
// `within'.
struct {
  GrowingFile file;
  int low = 0, high = 108;
  int below = 0, within = 0, above = 0;
  std::vector<int> histogram = std::vector<int>(109);
  // Numbers the rows that get no name from the user, and starts again with each new file.
  int things = 0;
} record;

// Must follow a change of low or high, because the histogram gets its size here. A range from 10
// to 12 needs three cells.
void forget_counts() {
  record.below = record.within = record.above = 0;
  record.histogram.assign(record.high - record.low + 1, 0);
}
// Both ends belong to the range, and the two early returns keep the index inside the histogram.
// With a range from 10 to 12, a distance of 9 counts as below, 12 goes to cell 2 and 13 counts as
// above.
void recombo_record_values(const EdgePair& site) {
  const int distance = clk_arc_distance(*main_engine, site.first, site.second);
  if (distance < record.low) return void(++record.below);
  if (distance > record.high) return void(++record.above);
  ++record.within;
  ++record.histogram[distance - record.low];
}

bool close_record() {
  if (!record.file) return false;
  output_textf("closing recombo record file `%s'\n", record.file.name().c_str());
  record.file = {};
  return true;
}
// Flushed after each line, so that the rows written so far can be read while a long recording goes
// on.
void write_line(const std::string& text) {
  record.file.write(text);
  record.file.flush();
}
// An open record is closed first, even if the new file then can't be opened; in that case no
// record is open afterwards.
void recombo_record(const std::string& name) {
  close_record();
  GrowingFile file(name);
  if (!file) return;
  output_textf("writing recombo data to file `%s'\n", name.c_str());
  record.file = std::move(file);
  record.things = 0;
  // Sites counted before the file was opened don't enter its first row.
  forget_counts();
  std::string header = text_printf("ID, d < %d,  <= d <= , %d < d, total", record.low, record.high);
  // The columns have to match the order in recombo_record_write: name, below, within, above,
  // total, then one column for each distance. A range from 0 to 2 gives eight columns.
  for (int d = record.low; d <= record.high; ++d) header += text_printf(", d = %d", d);
  write_line(header + "\n");
}
// Without an open file nothing is written and the counts stay as they are.
void recombo_record_write(std::string id) {
  if (!record.file) return;
  if (id.empty()) id = text_printf("thing %d", ++record.things);
  const int total = record.below + record.within + record.above;
  std::string text = id + text_printf(", %d, %d, %d, %d", record.below, record.within, record.above, total);
  for (const int count : record.histogram) text += text_printf(", %d", count);
  write_line(text + "\n");
  output_textf("%d sites < distance %d, %d sites within range, %d sites > distance %d\n", record.below, record.low,
               record.within, record.above, record.high);
  // A row thus holds just the sites counted since the row before it.
  forget_counts();
}
void set_range(const CommandWords& line) {
  if (line.count() == 4 && line.numeric(3, 4)) {
    // The two values may come in either order: `range 50 10' means 10 to 50. The braces matter,
    // since minmax then returns values; with two plain arguments it would return references to
    // temporaries.
    const auto [low, high] = std::minmax({line.integer(3), line.integer(4)});
    // The header has already fixed the columns of an open file, so the range can't change under
    // it. After this message the range in force is still printed, whereas absurd values return at
    // once.
    if (record.file) {
      report_message("!operation not permitted whilst data recording!");
    } else if (low < 0 || high > kMostDistance) {
      return report_messagef("!one or both of the values `%d' or `%d' are absurd", line.integer(3), line.integer(4));
    } else {
      record.low = low, record.high = high;
      forget_counts();
    }
  }
  output_textf("recording recombo sites at distances from %d to %d\n", record.low, record.high);
}

// Without a further word, the sites of the engine's knot are added to the counts; this needs no
// open file. The other words manage the file and the range.
void recombo_stats(const CommandWords& line) {
  const std::string& word = line.word(2);
  const int n = line.count();
  if (n == 2 && match_abbrev(word, "close")) {
    if (!close_record()) report_message("!nothing open that can be closed");
    return;
  }
  if (n == 3 && match_abbrev(word, "open")) return recombo_record(line.word(3));
  if ((n == 2 || n == 3) && match_abbrev(word, "write")) return recombo_record_write(line.word(3));
  if (match_abbrev(word, "range")) return set_range(line);
  if (n > 1) return report_message("!invalid usage");
  if (!nuthin_loaded()) std::ranges::for_each(recombo_scan_sites(*main_engine), recombo_record_values);
}

// Single sites.

void recombo_list(const EdgePair& site) {
  const CubicLatticeKnot& engine = *main_engine;
  const LatticeEdge &e1 = engine.edges[site.first], &e2 = engine.edges[site.second];
  const IntVector3 a = e1.start - engine.offset, b = e2.start - engine.offset;
  // Edges that run in opposite directions are direct, edges that run the same way inverted. One
  // along +x beside one along -x is direct, two along +x are inverted, and +x with +y is neither.
  const char* kind = e1.direction == opposite(e2.direction) ? "direct"
                     : e1.direction == e2.direction         ? "inverted"
                                                            : "erroneous";
  output_textf("edge (%d, %d, %d) --> (%d, %d, %d) in %s repeat\n", a.x, a.y, a.z, b.x, b.y, b.z, kind);
}

/// Turns the link so that the first edge of the first site starts at the origin and runs along y, and the other edge
/// lies beside it along x.
void recombo_orient(const std::vector<EdgePair>& sites) {
  if (sites.empty()) return output_text("can't find a suitable site\n");
  // The turn below moves the beads of the view, so the engine's knot has to be in view first.
  if (!clk_show_engine()) return;
  const auto& [e1, e2] = sites[0];
  const CubicLatticeKnot& engine = *main_engine;
  const IntVector3 start = engine.edges[e1].start;
  const bool inverted = engine.edges[e1].direction == engine.edges[e2].direction;
  // The corner of the other edge that lies next to the start of the first. If the first runs from
  // (0,0,0) to (0,1,0) and the other back from (1,1,0) to (1,0,0), it is the end (1,0,0). Had the
  // other run the same way, it would be its start.
  const IntVector3 beside = inverted ? engine.edges[e2].start : engine.end_of(e2);
  // For two edges on opposite sides of a unit square, x and y are perpendicular and of length one,
  // so the cross product completes a right-handed frame and the link is turned without being
  // stretched.
  const Vector3 origin = vec_from_ivec(start - engine.offset), x = vec_from_ivec(beside - start),
                y = vec_from_ivec(engine.end_of(e1) - start), z = vec_cross(x, y);
  map_beads([&](const Vector3& p) { return frame_to_local(p - origin, x, y, z); });
  // Runs after the beads have moved, with the same frame and the whole range of beads, so that
  // what hangs on the beads can turn with them.
  beads_turned_hooks.run({x, y, z}, 0, link.bead_count - 1);
}

void show_sites(const std::vector<EdgePair>& sites, bool stop) {
  if (place_markers("eobj/gsphere", sites, 0.5) && is_command("txt")) {
    // Push and pop enclose the changes to the text settings that the labels need.
    execute_command("txt on;txt push");
    auto mark = spheres.begin();
    for (const auto& [e1, e2] : sites) {
      const int distance = clk_arc_distance(*main_engine, e1, e2);
      const std::string label = distance == kOtherComponent ? "inf" : std::to_string(distance);
      const Vector3 m = *mark->second.place();
      execute_commandf("txt voffset 0 0 1;txt group %s;txt font 4;txt cent;txt %f %f %f %s", kMarkerTexts.c_str(), m.x,
                       m.y, m.z, label.c_str());
      // The label gets the same mark as its sphere, so both move together when the link moves.
      texts.emplace(txt_objects.back().id, mark->second);
      ++mark;
    }
    execute_command("txt pop");
  }
  tell_count(sites.size());
  // Clearing the idle command halts what runs in the background, so the knot that has the site
  // stays in view.
  if (!sites.empty() && stop) set_idle_command("");
}

/// Recombines at one site by chance; the number of sites that there were.
std::size_t recombo_random() {
  const std::vector<EdgePair> sites = recombo_scan_sites(*main_engine);
  // Has to return here, as there would be no index to draw from an empty list.
  if (sites.empty()) return 0;
  const auto& [e1, e2] = sites[random_int_range(0, int(sites.size()))];
  const Recombined result = perform_recombination(*main_engine, e1, e2);
  // Once set, the mark must stay: a later recombination that isn't carried out doesn't clear it.
  main_engine->other_type |= result.done;
  if (!result.failure.empty()) abandon_engine(result.failure);
  // This is the number from before the recombination, not that of the new knot.
  return sites.size();
}

void set_distance(const CommandWords& line) {
  RecombinationRules& rules = recombination_rules;
  if (line.count() > 1) std::tie(rules.least, rules.most) = std::pair(line.integer(2), line.integer(3));
  output_textf("%d <= arc length distance", rules.least);
  // An upper bound of 0 is shown as no bound: 10 and 20 print `10 <= arc length distance <= 20',
  // while 10 and 0 print just the first half.
  if (rules.most) output_textf(" <= %d", rules.most);
  output_text("\n");
}

// The settings and the statistics come first, so the rules can be set without a knot. Unknown
// words are turned away before the engine is used. No word at all carries out a recombination; the
// words left over look for sites and leave the engine's knot as it is.
void clk_recombo(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "limit"))
    return void(set_bool_switch(recombination_rules.limiting, line, 2, "recombo limiting"));
  if (match_abbrev(word, "direct")) return void(set_bool_switch(recombination_rules.direct, line, 2, "recombo direct"));
  if (match_abbrev(word, "distance")) return set_distance(line);
  if (match_abbrev(word, "stats")) return recombo_stats(line);
  const bool shows = match_abbrev(word, "showsites"), orients = match_abbrev(word, "orient"),
             lists = match_abbrev(word, "list");
  if (!word.empty() && !shows && !orients && !lists) return report_message("!unknown option");
  if (nuthin_loaded()) return;
  if (word.empty()) {
    refill_after_edits();
    const std::size_t sites = recombo_random();
    if (par.verbose) output_textf("number of sites is: %zu\n", sites);
    // If there was no site and the view already shows this knot, a redraw would change nothing. If
    // the view shows another link, the engine's knot is brought in even without a recombination.
    const bool nothing_to_show = sites == 0 && link_is_engines_knot();
    // The engine is tested again because recombo_random gives it up after a failure.
    if (main_engine && !nothing_to_show && clk_show_engine()) centre_if_wanted();
    return;
  }
  const std::vector<EdgePair> sites = recombo_scan_sites(*main_engine);
  if (shows) return show_sites(sites, line.count() > 1);
  if (orients) return recombo_orient(sites);
  if (sites.empty()) print_verbose("can't find a suitable site\n");
  std::ranges::for_each(sites, recombo_list);
}

constexpr OptionWord<> kOptions[] = {
    {"tclasp", [](const CommandWords& line) { passage_command(clasps, line); }},
    {"parsites", [](const CommandWords& line) { passage_command(parallels, line); }},
    {"recombo", clk_recombo},
};

}  // namespace

ClkOptions clk_recombination_options() {
  return kOptions;
}

// Without this call the spheres and labels would stay where they were placed while the link moves
// on.
void register_lattice_marks() {
  on_draw(DrawStep::BeforeScene, marks_follow_link);
}

}  // namespace vortikal
