/*
 * Computes how near the beads or edges of a link are to each other, turns the distances into
 * colours and serves the `map` command. Nothing is cached: `map_compute` only notes the bead count
 * and asks for a repaint, and each cell is computed from the present positions when it is drawn or
 * written. `has_map` compares the noted count with the link and must hold before cells are read.
 * Changes of the knot and relaxation steps come in through `map_update`, which does nothing while
 * the window is closed.
 */
#include "dynamics/watch/proximity_map.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parallel.h"
#include "dynamics/relax/relax.h"
#include "dynamics/watch/map_window.h"
#include "render/appearance/colour_cycle.h"

namespace vortikal {

// Settings, view and selection in one object, which the panel and the window change directly.
ProximityMap proximity_map;

namespace {

ProximityMap& map = proximity_map;
constexpr int kFewestBeads = 4;

struct Mode {
  int mode;
  const char *word, *other_word, *file_word;
};
constexpr Mode kModes[] = {{kMapEdges, "edges", "cylinders", "edge"},
                           {kMapBeads, "beads", "vertices", "bead"},
                           {kMapLattice, "lattice", "lattice", "lattice"},
                           {kMapAngle, "angle", "angle", ""}};
const Mode& present_mode() {
  // The search stops before the last entry, so a mode that isn't found gives that entry and never
  // the end of the table.
  return *std::find_if(std::begin(kModes), std::end(kModes) - 1, [](const Mode& m) { return m.mode == map.mode; });
}

void map_reset() {
  // Only the selection is dropped; view, mode and colours stay.
  map.selected = false;
  map.cx = map.cy = 0;
}

/// Takes the link as it is now; the cells are computed when the window is drawn.
void map_compute() {
  // The bead count last refused. Updates can come at every relaxation step, and this way the
  // message appears once for a count and not each time.
  static int refused = -1;
  const int n = link.bead_count;
  // `map.n` keeps its old value, which can't equal a count below four and still pass `has_map`, so
  // the repaint shows an empty window.
  if (n < kFewestBeads) return map_redisplay();
  if (n > map.bead_limit) {
    if (std::exchange(refused, n) == n) return;
    report_message("!map: too many beads!");
    return output_textf("only allowing %d but you have %d, use `map nbeads NEWMAX' to increase limit\n", map.bead_limit,
                        n);
  }
  // A selected pair could lie beyond the new count, so it goes before the count changes.
  if (map.n != n) map_reset();
  map.n = n;
  map_redisplay();
}

/// False after a message when there is no map of the present link.
bool ready_for_output() {
  // Takes the present link first, so output also works with the window closed.
  map_compute();
  return has_map() || report_failure("!nothing to output!");
}

void map_write_csv(const std::string& given) {
  if (!ready_for_output()) return;
  const std::string name = add_extension(".csv", given.empty() ? "proxmap" : given);
  OutputFile file(name);
  if (!file) return;
  for (int i = 0; i < map.n; ++i) {
    std::string row;
    for (int j = 0; j < map.n; ++j) row += text_printf(j ? ", %f" : "%f", map_distance(i, j));
    file.write(row + "\n");
  }
  if (file.commit()) output_textf("%s proximity map written to file `%s'\n", present_mode().file_word, name.c_str());
}

void map_write_ppm(const std::string& given) {
  if (!ready_for_output()) return;
  const std::string name = add_extension(".ppm", given.empty() ? "proxmap" : given);
  OutputFile file(name);
  if (!file) return;
  const std::size_t n = map.n;
  std::string pixels(3 * n * n, '\0');
  parallel_for(int(n), [&](int row) {
    char* pixel = pixels.data() + 3 * n * row;
    // An image begins with its top row, which gets the last bead, so bead 0 is at the bottom as in
    // the window. With 100 beads, row 0 is i = 99. Each row writes only its own part of `pixels`,
    // which lets the rows run at once.
    for (int i = int(n) - 1 - row, j = 0; j < int(n); ++j) {
      const Colour colour = map_colour(map_distance(i, j));
      for (double channel : {colour.red, colour.green, colour.blue}) *pixel++ = char(round_to_int(255 * channel));
    }
  });
  file.printf("P6\n%d %d\n255\n", map.n, map.n);
  file.write(pixels);
  if (file.commit())
    output_textf("Proximity map image of size %d by %d written to file `%s'\n", map.n, map.n, name.c_str());
}

/// Along the cylinder before the bead, or, where there is none, behind it.
Vector3 tangent(int i) {
  const int before = link.prev[i];
  // The bead before the first of a component is found by going round to its last. In an open
  // component no cylinder joins those two, so the one behind the bead is used.
  if (before >= i && bead_is_open_end(i)) return vec_unit(link.position[link.next[i]] - link.position[i]);
  return vec_unit(link.position[i] - link.position[before]);
}

// Options of the command

void open_option(const CommandWords& line) {
  const int width = line.count() > 1 ? line.integer(2) : 432;
  // Without a height the window is square.
  map_open_window(width, line.count() > 2 ? line.integer(3) : width);
  map_compute();
}
void close_option(const CommandWords&) {
  if (!map_window_is_open()) return report_message("!not opened");
  map_close_window();
  map_reset();
}
void cldist_option(const CommandWords& line) {
  if (line.word(1) == "distance")
    report_messagef("!keyword `%s' is deprecated, but I'll allow it this time.  Use `cldist' instead",
                    line.word(1).c_str());
  // `map_colour` divides by this distance, so zero and negative values are refused.
  if (line.count() > 1 && line.real(2) > 0) {
    map.cldist = line.real(2);
    map_compute();
  } else if (line.count() > 1) {
    report_messagef("!unfortunate value of %f for clamping distance, ignoring...", line.real(2));
  }
  output_textf("clipping distance is %.2f\n", map.cldist);
}
void heatmap_option(const CommandWords& line) {
  if (line.count() > 1) {
    const int scheme = line.integer(2);
    if (scheme < kHeatmapHsv || scheme > kHeatmapBandHsv)
      return report_messagef("!shocking value of %d for heatmap", scheme);
    map.scheme = HeatMapScheme(scheme);
    map_compute();
  }
  output_textf("current heatmap is %d\n", map.scheme);
}
void mode_option(const CommandWords& line) {
  if (line.count() > 1) {
    const std::string& word = line.word(2);
    const auto found = std::find_if(std::begin(kModes), std::end(kModes), [&](const Mode& m) {
      // Numbers count as well as words, since the panel and the key `m` send them.
      return word == m.word || word == m.other_word || word == std::to_string(m.mode);
    });
    if (found != std::end(kModes))
      map.mode = found->mode;
    else
      report_messagef("!unknown option %s, use one of: edges/cylinders beads/vertices lattice", word.c_str());
  }
  output_textf("map mode is `%s'\n", map_item_word());
  map_compute();
  // This happens without a value too: merely asking for the mode drops the selected pair.
  map_reset();
}
void number_option(double& value, const CommandWords& line, const char* name) {
  // Without a value the number is only shown.
  if (line.count() > 1) {
    value = line.real(2);
    map_redisplay();
  }
  output_textf("map %s is %f\n", name, value);
}

const OptionWord<> kOptions[] = {
    {"open", open_option},
    {"close", close_option},
    {"demo", [](const CommandWords&) { read_own_script("proximity_map_demo.vxc"); }},
    {"distance", cldist_option},
    {"nbeads",
     [](const CommandWords& line) {
       if (line.count() > 1) map.bead_limit = line.integer(2);
       output_textf("Bead limit set to %d\n", map.bead_limit);
       map_update();
     }},
    {"angle", [](const CommandWords& line) { number_option(map.angle, line, "angle"); }},
    {"scale",
     [](const CommandWords& line) {
       if (line.count() > 1 && !(line.real(2) > 0)) return report_message("!the scale of the map must be above 0");
       number_option(map.scale, line, "scale");
     }},
    {"imgout", [](const CommandWords& line) { map_write_ppm(line.word(2)); }},
    {"ontop",
     [](const CommandWords& line) {
       if (line.count() > 1) map.on_top = line.integer(2) != 0;
       output_textf("proximity map on top of other windows: %s\n", map.on_top ? "yes" : "no");
     }},
    {"offset",
     [](const CommandWords& line) {
       std::tie(map.xoff, map.yoff) = std::pair(line.real(2), line.real(3));
       map_compute();
     }},
    {"shift", [](const CommandWords&) { map_compute(); }},
    {"untran",
     [](const CommandWords&) {
       map.angle = map.xoff = map.yoff = 0;
       map.scale = 1;
       map_compute();
     }},
    {"cmode", heatmap_option},
    {"csvout", [](const CommandWords& line) { map_write_csv(line.word(2)); }},
    {"mode", mode_option},
    {"panel", [](const CommandWords&) { execute_command("panel set map"); }},
};
// These may be shortened, and `cldist` is found here as the beginning of `cldistance`.
const OptionWord<> kAbbreviatedOptions[] = {{"cldistance", cldist_option}, {"heatmap", heatmap_option}};

void map_command(const CommandWords& line) {
  // Whole words come first, so an abbreviation can't hide an option of the first table.
  if (!run_option(kOptions, line, match_whole) && !run_option(kAbbreviatedOptions, line))
    report_messagef("!unknown option `%s'", line.word(1).c_str());
}

}  // namespace

const char* map_item_word() {
  return present_mode().word;
}

int map_edge_end(int bead) {
  const int next = link.next[bead];
  // The next bead of a component's last is its first again. In an open component no edge joins
  // them, so the edge shrinks to the bead itself.
  return next <= bead && bead_is_open_end(bead) ? bead : next;
}
double map_distance(int i, int j) {
  const Vector3 &p = link.position[i], &q = link.position[j], d = p - q;
  if (i == j) return 0;
  switch (map.mode) {
    case kMapEdges: {
      const int p_end = map_edge_end(i), q_end = map_edge_end(j);
      // Edges that share a bead touch, so their distance is 0 without computing it.
      return p_end == j || q_end == i ? 0 : segment_distance(p, link.position[p_end], q, link.position[q_end]);
    }
    case kMapLattice:
      // Counts steps along the axes, each difference rounded by itself: (1.2, -0.9, 2.1) gives 1 +
      // 1 + 2 = 4.
      return std::round(std::fabs(d.x)) + std::round(std::fabs(d.y)) + std::round(std::fabs(d.z));
    case kMapAngle:
      // Parallel strands count as 0 whichever way they run, and perpendicular ones get their full
      // distance. At 60 degrees the factor is 1 - 0.5, so half.
      return (1 - std::fabs(vec_dot(tangent(i), tangent(j)))) * vec_length(d);
    default:
      return vec_length(d);
  }
}

Colour map_colour(double distance) {
  // As t goes from 0 to 1 the hue runs through `hrange` and the colour darkens to black. With
  // `hstart` 0 and `hrange` 240, t = 0.5 gives hue 120 at half brightness.
  auto hue = [](double t, auto convert) { return convert(map.hstart + t * map.hrange, 1.0, 1 - t); };
  // Distances from `cldist` on all look alike. `fmin` also gives 1 for a quotient that isn't a
  // number.
  const double clamped = std::fmin(distance / map.cldist, 1);
  switch (map.scheme) {
    case kHeatmapGrey:
      return {1 - clamped, 1 - clamped, 1 - clamped};
    case kHeatmapHsvAlt:
      return hue(clamped, cyclic_hsv_to_rgb);
    case kHeatmapSteps: {
      // Bands of width `M` from red to blue: with `M` 2 and `steps` 5, a distance of 7 gives
      // trunc(3.5) / 5 = 0.6, so red 0.4 and blue 0.6. Beyond the last band the default colour is
      // used.
      const double step = std::trunc(distance / map.M) / map.steps;
      return step <= 1 ? Colour{1 - step, 0, step} : Colour{};
    }
    case kHeatmapBandHsv:
      // Brightest at distance `D` and black from `W` away on either side: with `D` 10 and `W` 2, a
      // distance of 11 gives t = 0.5.
      return hue(std::fmin(std::fabs(distance - map.D) / map.W, 1), hsv_to_rgb);
    default:
      return hue(clamped, hsv_to_rgb);
  }
}

void map_update() {
  if (map_window_is_open()) map_compute();
}

bool has_map() {
  // Keeps cells within the link's beads after beads were added or removed. Another link with the
  // same count passes, and its own positions are then read.
  return map.n >= kFewestBeads && map.n == link.bead_count;
}

void map_gradient_step(bool to_larger) {
  // The loop moves `map.cx` and `map.cy`, so the middle of the search is kept here.
  const int cx = map.cx, cy = map.cy;
  double best = 0;
  for (int cell = 0; cell < 9; ++cell) {
    // The nine cells around and including the present one, going round at the borders: cell 5 is 5
    // / 3 - 1 = 0 across and 5 % 3 - 1 = 1 up. The remainder needs n above 0, so callers ask
    // `has_map` first.
    const int x = (cx + cell / 3 - 1 + map.n) % map.n, y = (cy + cell % 3 - 1 + map.n) % map.n;
    const double distance = map_distance(x, y);
    // Cell 0 sets the first `best`. Later ones must be strictly better, so among equals the
    // earliest wins, and on level ground the selection still moves.
    if (cell > 0 && !(to_larger ? distance > best : distance < best)) continue;
    best = distance;
    map.cx = x;
    map.cy = y;
  }
}

void register_map_commands() {
  register_command("map", map_command);
  add_reset_hook(ResetStep::Collections, map_reset);
  knot_changed_hooks.add(KnotChangedStep::Map, map_update);
  on_relax_step(RelaxStep::Map, map_update);
}

}  // namespace vortikal
