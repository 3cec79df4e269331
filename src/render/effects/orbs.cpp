/*
 * Gives each bead a colour that pulses with time, and moves two beads on circles. The table of
 * records is filled with defaults when first needed, changed by `orb` and read by orb_colour,
 * which works out the phase of a bead from the picture time, a common start and its own age. The
 * table grows with the capacity of the link and follows its beads when they are renumbered. The
 * orbit part keeps its own settings, and a bead pair moves only when `orbit update` is given.
 */
#include "render/effects/orbs.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "command/command.h"
#include "command/options.h"
#include "core/belongings.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "core/time.h"
#include "render/appearance/colour.h"

namespace vortikal {

namespace {

/// The life of a glowing bead, in seconds.
struct OrbRecord {
  // With these defaults a cycle takes 9.32 seconds.
  double hi = 3, lo = 5, in = 0.3, out = 1.02;  ///< shining, dark, and the ways up and down
  double age = 0;                               ///< how far it is ahead of the others
  Vector3 hcolour{1, 1, 1}, lcolour;
  double cycle() const { return hi + lo + in + out; }
};
std::vector<OrbRecord> orbs;
double start = 0;

// The table only grows here, so records that were set are kept and new beads get the defaults. The
// common start is taken when the table is empty, which is why `init` empties it first.
void orbs_allocate() {
  if (link.bead_capacity <= int(orbs.size())) return;
  if (orbs.empty()) start = elapsed_seconds();
  orbs.resize(link.bead_capacity);
  if (par.verbose) output_textf("allocated %d orbs at time %f\n", int(orbs.size()), elapsed_seconds());
}

// The table covers the capacity and not just the beads in use, so its former size is restored
// after the renumbering.
void orbs_follow(int old_bead_count, const NewBeadNumber& number) {
  const std::size_t allocated = orbs.size();
  bead_values<orbs>().follow(old_bead_count, number);
  orbs.resize(allocated);
}

/// "(A/B)" is drawn anew for every bead; a number is both ends; another word is a colour.
struct OrbValue {
  double low = 0, high = 0;
  std::optional<Vector3> colour;
};
// Gives nothing for a malformed range or an unknown colour, and set_orbs then refuses the command.
// "(1/3)" gives the ends 1 and 3, and "2" gives 2 for both.
std::optional<OrbValue> orb_value(const CommandWords& line, int at) {
  OrbValue value;
  const std::string& word = line.word(at);
  if (word.starts_with('(')) {
    if (std::sscanf(word.c_str(), "(%lf/%lf)", &value.low, &value.high) != 2) return std::nullopt;
  } else if (line.kind(at) != kWord) {
    value.low = value.high = line.real(at);
  } else {
    const auto spec = parse_colour_spec(word);
    if (!spec) return std::nullopt;
    value.colour = Vector3{spec->colour.red, spec->colour.green, spec->colour.blue};
  }
  // No time may be zero, because orb_colour divides by the ways up and down and needs a cycle
  // longer than nothing.
  value.low = std::max(value.low, 1e-6), value.high = std::max(value.high, 1e-6);
  return value;
}

struct OrbKeyword {
  double OrbRecord::*time;
  Vector3 OrbRecord::*colour;  ///< without either it only lists
};
constexpr OptionWord<OrbKeyword> kKeywords[] = {
    {"age", {&OrbRecord::age, nullptr}},         {"hi", {&OrbRecord::hi, nullptr}},
    {"lo", {&OrbRecord::lo, nullptr}},           {"in", {&OrbRecord::in, nullptr}},
    {"out", {&OrbRecord::out, nullptr}},         {"info", {nullptr, nullptr}},
    {"hcolour", {nullptr, &OrbRecord::hcolour}}, {"lcolour", {nullptr, &OrbRecord::lcolour}}};

void print_orb(int bead) {
  const OrbRecord& o = orbs[bead];
  output_textf("%d: i %.1f h %.1f o %.1f l %.1f c %.1f a %.1f, hc %.1f %.1f %.1f lc %.1f %.1f %.1f\n", bead, o.in, o.hi,
               o.out, o.lo, o.cycle(), o.age, o.hcolour.x, o.hcolour.y, o.hcolour.z, o.lcolour.x, o.lcolour.y,
               o.lcolour.z);
}

/// Beads of a line: from the first to the last, at these distances from the origin.
struct OrbRange {
  int first, last;
  // The comparison with these is strict, so -1 lets a bead at the very origin take part.
  double nearest = -1, farthest = 1e19;
};

/// The keyword stands at a place of the line and its value behind it.
void set_orbs(const CommandWords& line, const OrbRange& range, int at) {
  const OrbKeyword* keyword = find_option(kKeywords, line.word(at));
  if (!keyword) return report_messagef("!unknown keyword `%s'", line.word(at).c_str());
  // Checked before any record is touched. An empty link arrives as 0 to -1 and is refused here
  // too.
  if (range.first < 0 || range.last >= link.bead_count || range.first > range.last)
    return report_messagef("!ridiculous value for one or more parameters (%d and/or %d)", range.first, range.last);
  const bool only_list = !keyword->time && !keyword->colour;
  // Listing needs no value and gets an empty one, so that a missing value can mean an error in the
  // other cases.
  const auto value = only_list ? OrbValue() : line.count() > at ? orb_value(line, at + 1) : std::nullopt;
  // A colour for a time, or a number for a colour, is refused as well.
  if (!value || (!only_list && bool(keyword->colour) != value->colour.has_value()))
    return report_message("!inappropriate usage of this command");
  for (int b = range.first; b <= range.last; ++b) {
    const double distance = vec_length(link.position[b]);
    if (distance > range.nearest && distance < range.farthest) {
      // Drawn inside the loop, so that a range scatters the beads instead of giving them one
      // common value.
      if (keyword->time) orbs[b].*keyword->time = random_real_range(value->low, value->high);
      if (keyword->colour) orbs[b].*keyword->colour = *value->colour;
    }
    // A listing shows every bead of the range, whatever its distance.
    if (only_list || par.verbose >= 2) print_orb(b);
  }
}

Vector3 orb_size{0.07, 0.035, 50};  ///< only kept: orbs are drawn as large as `bradius` says

// The kinds of the words tell the forms apart, so the order of the tests matters: `orb 5 hi 2` has
// its keyword at place 2, `orb 2 7 hi 4` at 3 and `orb radius 0 10 hi 2` at 4. Records are
// allocated first, since set_orbs indexes them directly.
void orb_command(const CommandWords& line) {
  if (!program.graphics) return;
  orbs_allocate();
  const std::string& word = line.word(1);
  const int last = link.bead_count - 1;
  if (match_abbrev(word, "init")) {
    orbs.clear();
    return orbs_allocate();
  }
  if (line.kind(1) == kInteger && line.kind(2) == kWord) return set_orbs(line, {line.integer(1), line.integer(1)}, 2);
  if (match_abbrev(word, "all") && line.kind(2) == kWord) return set_orbs(line, {0, last}, 2);
  if (line.kind(3) == kWord) return set_orbs(line, {line.integer(1), line.integer(2)}, 3);
  if (match_abbrev(word, "radius") && line.kind(4) == kWord)
    return set_orbs(line, {0, last, line.real(2), line.real(3)}, 4);
  // The word itself serves as the keyword here, hence place 1.
  if (match_abbrev(word, "info") && line.count() == 1) return set_orbs(line, {0, last}, 1);
  if (match_abbrev(word, "size")) return void(orb_size = line.vector(2));
  report_message("!inappropriate usage of this command");
}

/// Two beads on circles, like two planets.
struct OrbitSettings {
  double inner_radius = 0, inner_period = 0, outer_radius = 0, outer_period = 0;
  double scale = 0, seconds = 0;  ///< of the radii; of one turn of the second bead
  double start = 0;
} orbit;

// Only stores radii and periods and makes a line of two beads; `orbit update` puts them on their
// circles. The clock starts after the line has been made.
void orbit_set(const CommandWords& line) {
  if (line.count() != 5) return output_text("orbit set RV TV RE TE\n");
  output_textf("%f %f %f %f\n", line.real(2), line.real(3), line.real(4), line.real(5));
  orbit.inner_radius = line.real(2), orbit.inner_period = line.real(3);
  orbit.outer_radius = line.real(4), orbit.outer_period = line.real(5);
  run_command({"line", "numb", "2"});
  run_command({"line"});
  orbit.start = elapsed_seconds();
}
void orbit_scale(const CommandWords& line) {
  if (line.count() != 3) return output_text("orbit scale SR ST\n");
  output_textf("%f %f\n", line.real(2), line.real(3));
  orbit.scale = line.real(2), orbit.seconds = line.real(3);
}
void orbit_update(const CommandWords&) {
  // Both divisors below must differ from zero, and exactly two beads are expected because
  // positions 0 and 1 are overwritten.
  if (link.bead_count != 2 || orbit.seconds == 0 || orbit.inner_period == 0)
    return report_message("!use `orbit set' and `orbit scale' first");
  // The second bead turns once in `seconds`, the first faster by the ratio of the periods. With
  // periods 1 and 2 and 10 seconds, after 5 seconds the second has made half a turn and the first
  // a whole one.
  const double outer = 2 * kPi * (elapsed_seconds() - orbit.start) / orbit.seconds,
               inner = outer * orbit.outer_period / orbit.inner_period;
  undo_checkpoint();
  link.position[0] = orbit.scale * orbit.inner_radius * Vector3{std::cos(inner), std::sin(inner), 0};
  link.position[1] = orbit.scale * orbit.outer_radius * Vector3{std::cos(outer), std::sin(outer), 0};
  knot_moved();
}

const OptionWord<> kOrbitOptions[] = {{"set", orbit_set}, {"scale", orbit_scale}, {"update", orbit_update}};

void orbit_command(const CommandWords& line) {
  if (program.graphics) run_option(kOrbitOptions, line);
}

}  // namespace

// Walks through the phases by taking off the length of each one passed. With the defaults, 4
// seconds into the cycle leave 3.7 after the rise and 0.7 after the shining, so the bead is 0.7 /
// 1.02, about 69 percent, of the way down to the dark colour.
Vector3 orb_colour(int bead) {
  // A bead may be drawn before any `orb` command was given, or after the link has grown.
  if (bead >= int(orbs.size())) orbs_allocate();
  const OrbRecord& o = orbs[bead];
  double p = fmod_floor(picture_seconds() - start + o.age, o.cycle());
  if (p < o.in) return vec_lerp(o.lcolour, o.hcolour, p / o.in);
  p -= o.in;
  if (p < o.hi) return o.hcolour;
  p -= o.hi;
  return p < o.out ? vec_lerp(o.hcolour, o.lcolour, p / o.out) : o.lcolour;
}

void register_orbs() {
  register_command("orb", orb_command);
  register_command("orbit", orbit_command);
  Belonging values = bead_values<orbs>();
  values.forget = nullptr;  // the next link has them too
  // Replaces the usual renumbering by the one that restores the size of the table.
  values.follow = orbs_follow;
  register_belonging(values);
}

}  // namespace vortikal
