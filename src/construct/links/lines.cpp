/*
 * Builds open curves of beads as components of the link: straight lines, helices and Bezier arcs.
 * Each command settles its bead count and asks `start_construction` before it writes positions;
 * the component is added last. State is kept between commands: range, direction and trim for
 * lines, the last helix, and the control points and angles of the arc. A `line` or `arc` command
 * may therefore change only this state and leave the building to a later one.
 */
#include "construct/links/lines.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

#include "command/command.h"
#include "command/harmless.h"
#include "command/lending.h"
#include "command/reset.h"
#include "construct/shaping/construction.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/relax/integrators.h"

namespace vortikal {

namespace {

// line

struct LineSettings {
  Vector3 direction = kAxisZ;  ///< from one bead to the next
  int least = 15, most = 15;   ///< number of beads, drawn at random
  // Length cut off at each end, used only when keywords name both ends. A negative value lengthens
  // the line.
  double trim = 0;
  bool operator==(const LineSettings&) const = default;
} settings;

void reset_line_settings() {
  settings = {};
}

int draw_bead_count() {
  return random_int_range(settings.least, settings.most + 1);
}
// The order doesn't matter: 20 and 10 give 10 to 20. Negative numbers become 0, and `build_line`
// refuses a draw below 2.
void set_bead_range(long a, long b) {
  const auto limited = [](long n) { return int(std::clamp(n, 0L, kMostBeads + 1L)); };  // a line of more is refused
  settings.least = limited(std::min(a, b));
  settings.most = limited(std::max(a, b));
}

/// An open chain of evenly spaced beads, shortened by `trim` at both ends.
void build_line(Vector3 from, Vector3 to, int beads, double trim = 0) {
  // A single bead would divide by zero in the loop below.
  if (beads < 2) return report_message("!line must have at least two beads");
  if (trim != 0) {
    // At half the distance the ends would meet: a line of length 10 can lose 4 at each end and
    // keep 2, but it can't lose 5.
    if (2 * trim >= vec_dist(from, to)) return report_messagef("!value of %f for trim too large", trim);
    const Vector3 shift = trim * vec_unit(to - from);
    from += shift;
    to -= shift;
  }
  if (!start_construction(beads, 1)) return;
  // The new beads are written behind the first `link.bead_count` ones, before `add_component`
  // takes them over. Five beads lie at 0, 0.25, 0.5, 0.75 and 1 of the way.
  for (int k = 0; k < beads; ++k) link.position[link.bead_count + k] = vec_lerp(from, to, k / (beads - 1.0));
  add_component(beads, false);
}

/// from, to, beads, edges, incr and trim in any order. Other words are skipped.
void line_by_keywords(const CommandWords& line) {
  std::optional<Vector3> from, to;
  bool increment = false;
  for (int at = 1; at <= line.count(); ++at) {
    const std::string& word = line.word(at);
    const int value = at + 1;
    const bool is_from = match_abbrev(word, "from"), is_to = match_abbrev(word, "to"),
               incr = match_abbrev(word, "incr");
    const bool edges = match_abbrev(word, "edges");
    // A number that no keyword has taken is an error, while an unknown word passes.
    bool good = !line.numeric(at);
    if (is_from || is_to || incr) {
      good = line.numeric(value, value + 2);
      if (good) (is_from ? from.emplace() : is_to ? to.emplace() : settings.direction) = line.vector(value);
      increment |= incr;
      at += 3;
    } else if (edges || match_abbrev(word, "beads")) {
      good = line.kind(value) == kInteger;
      const int last = line.kind(value + 1) == kInteger ? value + 1 : value;
      // One number fixes the count, two give a range. An open line has one bead more than edges,
      // so "edges 10 20" means 11 to 21 beads. The range stays changed even if a later word is
      // refused.
      if (good) {
        set_bead_range(line.integer(value) + long(edges), line.integer(last) + long(edges));
        output_textf("beads from %d to %d\n", settings.least, settings.most);
      }
      at = last;
    } else if (match_abbrev(word, "trim")) {
      good = line.numeric(value);
      if (good) settings.trim = line.real(value);
      ++at;
    }
    if (!good) return report_message("!incorrect use of command");
  }
  // Both ends and the number of beads already fix the step between beads.
  if (increment && from && to) return report_message("!can't set from, to and incr at once");
  const int beads = draw_bead_count();
  if (from && to) build_line(*from, *to, beads, settings.trim);
}

void line_command(const CommandWords& line) {
  const int count = line.count();
  const std::string& word = line.word(1);
  if (count == 0 || (count == 3 && line.numeric(1, 3))) {
    // The direction is one step, and n beads need n - 1 of them: 15 beads with the default
    // direction end 14 above the start. The trim isn't applied here.
    const Vector3 start = line.vector(1);
    const int beads = draw_bead_count();
    build_line(start, start + settings.direction * (beads - 1), beads);
  } else if (count == 6 && line.numeric(1, 6)) {
    build_line(line.vector(1), line.vector(4), draw_bead_count());
  } else if (match_abbrev(word, "number")) {
    if (count != 2 || line.kind(2) != kInteger)
      return report_message("!expecting an integer for number of beads:\nline number NBEADS");
    set_bead_range(line.integer(2), line.integer(2));
  } else if (match_abbrev(word, "direction")) {
    if (count != 4 || !line.numeric(2, 4))
      return report_message("!expecting three coordinate values:\nline direction XDIR YDIR ZDIR");
    settings.direction = line.vector(2);
  } else {
    line_by_keywords(line);
  }
}

// helix

struct Helix {
  double inner = 10, outer = 10;  ///< radius at the first and the last bead
  double rise = 1.8, turns = 3;   ///< rise for each turn
  double fx = 1, fy = 1;          ///< frequencies in x and y
};
Helix last_helix{0, 0, 0, 0, 0, 0};

/// "5" or "2/5"; false after a message.
bool read_radius(const std::string& word, Helix& helix) {
  // Without a slash the whole word is read and serves for both radii. The helix is changed only
  // when both parts are numbers.
  const std::size_t slash = word.find('/');
  const Value inner = parse_value(word.substr(0, slash));
  const Value outer = slash == std::string::npos ? inner : parse_value(word.substr(slash + 1));
  if (!(inner.kind & kNumeric) || !(outer.kind & kNumeric))
    return report_failure("!radius can be either a single number or of form INNERRADIUS/OUTERRADIUS");
  helix.inner = inner.real, helix.outer = outer.real;
  return true;
}

void helix_command(const CommandWords& line) {
  if (line.word(1) == "?")
    return output_text(
        "Usage: helix NBEADS [RADIUS [RISE [NTURNS]]]\n"
        "       where RADIUS can be of the form INNERRADIUS/OUTERRADIUS\n"
        "       helix NBEADS ...\n"
        "       to recreate with the previous parameters except with NBEADS\n");
  const int count = line.count() > 6 ? 0 : line.count();
  const int beads = count >= 1 ? line.integer(1) : par.N_torus;
  Helix helix;
  if (line.word(2) == "..." && count) {
    helix = last_helix;
  } else {
    if (count >= 2 && !read_radius(line.word(2), helix)) return;
    if (count >= 3) helix.rise = line.real(3);
    if (count >= 4) helix.turns = line.real(4);
    if (count >= 5) helix.fx = line.real(5);
    if (count >= 6) helix.fy = line.real(6);
  }
  if (beads < 4) return report_messagef("!absurd number (%d) of beads requested", beads);
  if (!start_construction(beads, 1)) return;
  // Remembered only when the construction goes ahead, so a refused call doesn't change what "..."
  // repeats.
  last_helix = helix;
  for (int k = 0; k < beads; ++k) {
    // `part` runs from 0 at the first bead to 1 at the last, and the radius changes evenly with
    // it. Taking off 0.5 centres the helix on height 0: 3 turns with a rise of 1.8 reach from -2.7
    // to 2.7.
    const double part = k / (beads - 1.0), angle = part * helix.turns * 2 * kPi;
    const double radius = helix.inner + (helix.outer - helix.inner) * part;
    link.position[link.bead_count + k] = {radius * std::cos(helix.fx * angle), radius * std::sin(helix.fy * angle),
                                          helix.turns * helix.rise * (part - 0.5)};
  }
  add_component(beads, false);
  link.name = helix.inner == helix.outer
                  ? text_printf("helix %f %f %f", helix.inner, helix.rise, helix.turns)
                  : text_printf("helix %f/%f %f %f", helix.inner, helix.outer, helix.rise, helix.turns);
}

// arc

constexpr int kMostArcBeads = 1022;

/// A curve that leaves the utility sphere at one point and enters it at another.
struct ArcState {
  std::array<Vector3, 4> control;
  int ends = 0;                        ///< placed so far
  double latitude = 0, longitude = 0;  ///< degrees, of the next end
} arc;

// A bad count drops the whole arc, angles included. A good one only frees both ends for the next
// arc and keeps the angles.
void construct_bezier_arc(int beads) {
  if (beads < 3 || beads > kMostArcBeads) {
    report_messagef("!ridiculous value of `%d' for number of beads", beads);
    arc = {};
    return;
  }
  if (!start_construction(beads, 1)) return;
  arc.ends = 0;
  append_component(bezier_points(beads - 1, arc.control), false);
}

/// "in" and "out" tell whether the curve runs into or out of the sphere at this end.
bool place_arc_end(bool in) {
  if (arc.ends == 2) return report_failure("!incorrect usage");
  const Vector3& centre = utility_sphere.centre;
  // Latitude is measured from the equator and the spherical angle from the pole, so latitude 90
  // becomes 0.
  const Vector3 radius =
      vec_from_spherical(utility_sphere.radius, (90 - arc.latitude) * kDegree, arc.longitude * kDegree);
  const bool first = arc.ends++ == 0;
  arc.control[first ? 0 : 3] = centre + radius;
  // The control point next to an end lies on the line through the centre, so the curve meets the
  // sphere at a right angle. It is the centre itself when the curve is inside near this end, as
  // for a first "in" or a second "out"; otherwise it lies outside, at twice the radius.
  arc.control[first ? 1 : 2] = in == first ? centre : centre + 2 * radius;
  return true;
}

void arc_command(const CommandWords& line) {
  if (line.count() == 13) {
    const int beads = line.integer(1);
    arc.control = {line.vector(2), line.vector(5), line.vector(8), line.vector(11)};
    return construct_bezier_arc(beads);
  }
  // Words act in order, so an angle must come before the end that uses it, and a bead count builds
  // the arc and stops the reading. "longitude 0 out longitude 90 in 50" places both ends and then
  // makes 50 beads.
  for (int at = 1; at <= line.count(); ++at) {
    const std::string& word = line.word(at);
    const bool latitude = match_abbrev(word, "latitude");
    if (word == "in" || word == "out") {
      if (!place_arc_end(word == "in")) return;
    } else if (latitude || match_abbrev(word, "longitude")) {
      double& angle = latitude ? arc.latitude : arc.longitude;
      if (line.numeric(at + 1)) angle = line.real(++at);
      output_textf("%s is %f\n", latitude ? "latitude" : "longitude", angle);
    } else if (match_abbrev(word, "init")) {
      arc = {};
    } else if (line.kind(at) == kInteger) {
      return construct_bezier_arc(line.integer(at));
    } else {
      return report_message("!something was incorrectly done");
    }
  }
}

}  // namespace

// n edges have n + 1 points, both ends included. For n = 0 there is one point, at parameter 0,
// without a division by zero.
std::vector<Vector3> bezier_points(int n, const std::array<Vector3, 4>& control) {
  std::vector<Vector3> points;
  for (int i = 0; i <= n; ++i) points.push_back(bezier_point(control, n ? double(i) / n : 0));
  return points;
}

void register_line_commands() {
  register_command("arc", arc_command);
  register_command("line", line_command, only_numbers);
  register_command("helix", helix_command);
  // The arc takes no part in this reset; `arc init` clears it.
  add_reset_hook(ResetStep::Constructions, reset_line_settings);
  lend_with_link(settings);
}

}  // namespace vortikal
