/*
 * Makes links by chance: random words for the tangle and braid commands, chains and polygons with
 * random steps, and points scattered in a box or ellipsoid. The command `random` picks the kind
 * from a table and hands the whole line on, so a kind finds its own arguments from word 2 onwards.
 * Tangles and braids are left to other commands. The other kinds write bead positions themselves,
 * between start_construction and add_component, and the Gaussian chain then grows bead by bead
 * under a collision test.
 */
#include "construct/links/random_links.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <string>
#include <vector>

#include "app/shell/display.h"
#include "command/command.h"
#include "command/options.h"
#include "construct/shaping/construction.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/relax/collision.h"
#include "render/appearance/gl_options.h"

namespace vortikal {

namespace {

/// 0 to n - 1.
int draw(int n) {
  // Truncation cuts the unit interval into n equal parts: 0.37 with n = 10 gives 3.
  return int(n * random_uniform());
}

/// Polygons with long edges look better as sticks; a user hears it only a few times.
void advise_sticks(int& times_left) {
  // The counter belongs to the caller, so each kind has its own allowance. It goes down only when
  // the note is really shown.
  if (!program.graphics || !(knot_drawing_mode & kTubeLayer) || times_left == 0) return;
  --times_left;
  output_text(
      "Note: You might want to click on `beads & cyls' on the Vortikal Main control panel.\n"
      "      These kinds of knots look funny in this mode.\n");
}

void report_misuse() {
  report_message("!inappropriate use of this function, enter the command `help random'");
}
/// 0 stands for the usual number of beads.
bool enough_beads(int& beads) {
  // The caller's variable is changed, so it can go on to use the number that was settled here.
  if (beads == 0) beads = par.N_torus;
  return beads > 2 || (report_message("!too few beads"), false);
}

void construct_random_tangle(const CommandWords&) {
  // Repeated characters weight the choice: 1 comes up three times in eight, 2 twice, and 0, i and
  // 3 once each.
  const auto factor = [] { return "0i322111"[draw(8)]; };
  std::string expression;
  for (int i = 0; i < 6; ++i) {
    // One round in ten, on average, adds two factors with their operator behind them, as in `32*`;
    // the others add a single factor. The letters that may follow come after the operator, as in
    // `32*rZ`.
    const bool two = random_uniform() < 0.1;
    expression += factor();
    if (two) {
      expression += factor();
      expression += random_uniform() < 0.75 ? '*' : '#';
    }
    if (random_uniform() < 0.1) expression += 'r';
    if (random_uniform() < 0.4) expression += 'Z';
  }
  expression += 'c';
  if (par.verbose) output_textf("constructing `tangle %s'\n", expression.c_str());
  const ManyChanges one_change;
  run_command({"tangle", expression});
  split_long_cylinders(2);
}

void construct_random_braid(const CommandWords& line) {
  // Without arguments there are 2 to 14 strings and 5 to 20 generators.
  const int strings = line.count() > 1 ? line.integer(2) : 2 + draw(13);
  const int generators = line.count() > 2 ? line.integer(3) : 5 + draw(16);
  if (strings < 2 || generators < 1) return;
  if (generators > 260) return report_messagef("!too many generators (%d)", generators);
  // n strings have n - 1 generators, one letter each, so 26 strings reach from a to y and stay
  // within the alphabet.
  if (strings > 26) return report_messagef("!too many strings (%d)", strings);
  std::string command = text_printf("braid -str %d ", strings);
  char last = '\0';
  for (int i = 0; i < generators; ++i) {
    if (i > 0 && i % 50 == 0) command += ' ';  // a word of a line has a limited length
    char letter;
    // Flipping bit 0x20 swaps the case of an ASCII letter, b for B. At first `last` is 0 and gives
    // a blank, which matches no letter. Repeating the last letter is allowed, so a choice always
    // remains: on two strings, a can only be followed by another a.
    do {
      letter = char('a' + draw(strings - 1));
      if (random_uniform() < 0.5) letter = char(std::toupper(letter));
    } while (letter == (last ^ 0x20));  // it would undo the last one
    command += last = letter;
  }
  output_text(command + "\n");
  execute_command(command);
}

/// Adds a bead to the open chain at a random step of which the next strands are not in the way.
bool gaussian_chain_step(int attempts, double mean, double deviation) {
  // Component 0 must be an open chain with at least two beads, because the last step is needed
  // below. The new bead is linked in before its place is tried, with next and prev closed to a
  // ring even though the chain is open.
  ComponentRecord& c = link.component[0];
  const int bead = link.bead_count++, before = bead - 1;
  c.last = bead;
  link.cluster[bead] = 0;
  link.next[before] = link.prev[c.first] = bead;
  link.prev[bead] = before;
  link.next[bead] = c.first;
  for (int i = 0; i <= attempts && !user_interrupt_requested(); ++i) {
    link.position[bead] = link.position[before] + random_gaussian(mean, deviation) * vec_random_unit();
    // From 2 on, rejected places are shown as well; at 1 only the accepted ones are.
    if (par.animal >= 2) display_view();
    if (!move_is_safe(link.position[bead], bead, before, 0)) continue;
    // Nor may it fold back onto the last step, where no further one could begin.
    const double from_last_step =
        point_segment_distance(link.position[bead], link.position[before - 1], link.position[before]);
    // The last bead lies on that segment itself, so this also rejects a new step shorter than
    // par.close.
    if (from_last_step < par.close) continue;
    if (par.animal && program.graphics) display_view();
    return true;
  }
  report_messagef("!can't place bead after %d attempts", attempts);
  // Takes the bead out again, in the links as well as in the counts, so the shorter chain stays
  // valid. An interruption by the user ends up here too.
  c.last = before;
  --link.bead_count;
  link.next[before] = c.first;
  link.prev[c.first] = before;
  return false;
}

void construct_gaussian_chain(const CommandWords& line) {
  const int given = line.count() - 1;
  // The words after the kind are beads, mean step, deviation and attempts: `random gaussian 50 4`
  // gives 50 beads and mean 4, with deviation 1 and 2000 attempts.
  const int beads = given > 0 ? line.integer(2) : par.N_torus, attempts = given > 3 ? line.integer(5) : 2000;
  const double mean = given > 1 ? line.real(3) : 3, deviation = given > 2 ? line.real(4) : 1;
  if (beads <= 2) return report_message("!too few beads");
  // The link is replaced in any case, since the code below and gaussian_chain_step work on bead 0
  // and component 0.
  if (!start_construction(beads, 1, true)) return;
  link.position[0] = kOrigin;
  // The first step is fixed, because gaussian_chain_step compares a new bead with the step before
  // it.
  link.position[1] = mean * kAxisX;
  add_component(2, false);
  // The condition does all the work. The first bead that finds no place ends the growth, and the
  // chain keeps the length it has reached.
  while (link.bead_count < beads && gaussian_chain_step(attempts, mean, deviation)) {
  }
  knot_changed();
}

/// In the box, or in the ellipsoid that it holds.
void construct_uniform_random(const CommandWords& line) {
  const int given = line.count() - 1;
  // `uniform` and `euniform` share this function, and the first letter tells them apart.
  const bool ellipsoid = line.word(1)[0] == 'e';
  int beads = given == 6 ? par.N_torus : line.integer(2);
  Vector3 low, high;
  if (given <= 3) {
    // Up to three numbers describe a cube: `50 8` gives 50 beads from -8 to 8, `50 -3 8` from -3
    // to 8, and without limits it is -10 to 10.
    const double top = given < 2 ? 10 : line.real(given == 2 ? 3 : 4), bottom = given == 3 ? line.real(3) : -top;
    low = {bottom, bottom, bottom};
    high = {top, top, top};
  } else if (given == 6 || given == 7) {
    // Six numbers are the low and high limits of x, y and z; with seven, the number of beads
    // stands before them. So the limits begin at word 2 or 3.
    const int first = given - 4;
    low = {line.real(first), line.real(first + 2), line.real(first + 4)};
    high = {line.real(first + 1), line.real(first + 3), line.real(first + 5)};
  } else {
    return report_misuse();
  }
  if (!enough_beads(beads) || !start_construction(beads, 1)) return;
  if (par.verbose)
    output_textf(
        "uniform random knot with %d beads and coords: x in (%.2f, %.2f), y in (%.2f, %.2f), z in (%.2f, %.2f)\n",
        beads, low.x, high.x, low.y, high.y, low.z, high.z);
  const auto outside = [&](const Vector3& p) {
    double sum = 0;
    // Each axis is scaled to run from -1 to 1: between 0 and 10, 7.5 becomes (15 - 10) / 10 = 0.5.
    // An axis of no extent is left out, which avoids dividing by zero and leaves an ellipse in the
    // other two.
    for (int axis = 0; axis < 3; ++axis)
      if (low[axis] != high[axis])
        sum += std::pow((2 * p[axis] - low[axis] - high[axis]) / (high[axis] - low[axis]), 2);
    return sum > 1;
  };
  for (int i = 0; i < beads; ++i) {
    Vector3& p = link.position[link.bead_count + i];
    // Drawing again until the point lies inside keeps the ellipsoid evenly filled. It takes up pi
    // / 6 of a solid box, so about two draws per bead are enough on average.
    do
      for (int axis = 0; axis < 3; ++axis) p[axis] = low[axis] + (high[axis] - low[axis]) * random_uniform();
    while (ellipsoid && outside(p));
  }
  add_component(beads, true);
  static int notes_left = 1;
  if (par.verbose) advise_sticks(notes_left);
}

void construct_random_chain(const CommandWords& line) {
  const int given = line.count() - 1;
  if (given > 2) return report_misuse();
  int beads = line.integer(2);
  const double length = given == 2 ? line.real(3) : 1;
  if (!enough_beads(beads) || !start_construction(beads, 1)) return;
  if (par.verbose) output_textf("freely jointed chain with %d beads and segment length %.2f\n", beads, length);
  Vector3* bead = &link.position[link.bead_count];
  bead[0] = kOrigin;
  // A free random walk: steps have one length, and nothing keeps strands from coming close to each
  // other or crossing.
  for (int i = 1; i < beads; ++i) bead[i] = bead[i - 1] + length * vec_random_unit();
  add_component(beads, false);
  static int notes_left = 3;
  advise_sticks(notes_left);
}

/// Shows how even the random numbers are: how many of them fall into each tenth from 0 to 1.
void print_histogram(const CommandWords& line) {
  const int samples = line.count() > 1 ? std::max(line.integer(2), 0) : 1000;
  int counts[10] = {};
  for (int i = 0; i < samples; ++i) {
    end_if_interrupted();
    ++counts[draw(10)];
  }
  // The bars share 300 stars: 100 of 1000 samples make 30. Dividing by at least 1 covers the case
  // of no samples.
  for (int i = 0; i < 10; ++i)
    output_textf("%.1f to %.1f: %7d %s\n", 0.1 * i, 0.1 * (i + 1), counts[i],
                 std::string(std::size_t(300.0 * counts[i] / std::max(samples, 1)), '*').c_str());
}

const OptionWord<> kKinds[] = {{"tangle", construct_random_tangle},    {"braid", construct_random_braid},
                               {"gaussian", construct_gaussian_chain}, {"test", print_histogram},
                               {"uniform", construct_uniform_random},  {"euniform", construct_uniform_random},
                               {"chain", construct_random_chain}};

void random_command(const CommandWords& line) {
  if (!run_option(kKinds, line))
    report_messagef("!unknown option `%s', choose from: tangle  braid  gaussian  uniform  chain", line.word(1).c_str());
}

/// A closed polygon of edges of one length in random directions, with an even number of vertices.
void hedgehog_command(const CommandWords& line) {
  if (par.Debug) std::printf("hh: %d %f %d\n", line.integer(1), line.real(2), line.count());
  int vertices = line.count() ? line.integer(1) : par.N_torus;
  const double edge_length = line.count() > 1 ? line.real(2) : 1;
  if (vertices <= 5) return report_messagef("alarming number (%d) of vertices requested", vertices);
  // Edges come in opposite pairs, so an odd number is rounded down: 7 becomes 6.
  vertices -= vertices % 2;
  if (!start_construction(vertices, 1)) return;
  // Every edge has its opposite, so they close up in any order.
  struct Edge {
    Vector3 step;
    double key;
  };
  std::vector<Edge> edges;
  for (int i = 0; i < vertices / 2; ++i) {
    const Vector3 step = edge_length * vec_random_unit();
    for (int sign : {1, -1}) edges.push_back({sign * step, random_uniform()});
  }
  // Sorting by random keys shuffles the edges, which were made with opposite ones side by side.
  std::sort(edges.begin(), edges.end(), [](const Edge& a, const Edge& b) { return a.key > b.key; });
  Vector3* bead = &link.position[link.bead_count];
  bead[0] = kOrigin;
  // edges[0] is not used as a step. All edges add up to zero, so it is exactly the edge that leads
  // from the last vertex back to the first.
  for (int i = 1; i < vertices; ++i) bead[i] = bead[i - 1] + edges[i].step;
  add_component(vertices, true);
}

}  // namespace

void register_random_commands() {
  register_command("random,rand", random_command, kHarmless);
  register_command("hedgehog", hedgehog_command, kHarmless);
}

}  // namespace vortikal
