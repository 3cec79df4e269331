/*
 * Keeps a second link, `workbench_knot`, beside the one of the program and changes it by the
 * one-letter options of the `copy` command. `f` replaces it by the link in the scene, `+` appends
 * that link to it, and `t` sends the result back. The medial axis options trace its first filament
 * into the shared `workbench_filament`, which `T` makes the whole link. After an option has run,
 * all filaments are checked for sanity. The draw layer shows the link and the axis together.
 */
#include "knotio/collections/workbench.h"

#include <algorithm>
#include <string>
#include <utility>

#include "command/command.h"
#include "command/options.h"
#include "construct/shaping/strands.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "knotio/collections/medial_axis.h"
#include "knotio/objects/scene.h"
#include "render/appearance/materials.h"
#include "render/draw/beads.h"
#include "render/draw/draw_knot.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

// Starts empty and lasts from one command to the next, so the options have to cope with a link
// without filaments.
Knot workbench_knot;

/// The curve whose axis is traced.
Filament border() {
  // The result is a copy, so tracing can't change the link through it. With no filaments, index 0
  // would be out of range, and an empty curve stands in.
  return workbench_knot.filaments.empty() ? Filament() : workbench_knot.filaments[0];
}

// Takes over the filaments only; the name of the workbench link stays as it was.
void append_link() {
  const Knot copy = knot_from_scene();
  workbench_knot.filaments.insert(workbench_knot.filaments.end(), copy.filaments.begin(), copy.filaments.end());
}
void load_knot() {
  if (knot_to_scene(workbench_knot)) recolour_after_load();
}
// The key gives the number to sort by. The random order of `M` comes from a key that ignores its
// filament and draws a number.
template <class Key>
void sort_filaments(const char* message, Key key) {
  if (par.verbose >= 2) output_text(message);
  sortFilaments(workbench_knot.filaments, key);
}
double height(const Filament& filament) {
  return filament.centroid().z;
}

// Puts the axis of each filament in that filament's place and names it by its index: "0", "1" and
// so on. All tracing ends in the one `workbench_filament`, so the result has to be copied out
// before the next round starts.
void replace_by_axes() {
  if (workbench_knot.filaments.empty()) return output_text("Nothing to trace\n");
  medial_axis_messages = false;
  for (int i = 0; i < workbench_knot.numFilaments(); ++i) {
    medial_axis_init();
    medial_axis_start(workbench_knot.filaments[i]);
    medial_axis_trace(workbench_knot.filaments[i]);
    workbench_filament.name = std::to_string(i);
    workbench_filament.liftEnds(-0.5);
    workbench_knot.filaments[i] = workbench_filament;
  }
  medial_axis_init();
  // Messages are switched on here whatever they were before, so a new early return inside the loop
  // would leave them off.
  medial_axis_messages = true;
}
void showAsScenery() {
  if (workbench_knot.numFilaments() != 1) return;
  for (const char* command : {"scenery init", "scenery on", "scenery dscale 0.05"}) execute_command(command);
}
// Prints one distance for each vertex of the axis, measured to the first filament. The curve is
// fetched once, as `border` copies it at each call.
void print_distances() {
  const Filament curve = border();
  output_text("\n\n");
  for (const Vector3& p : workbench_filament.points) output_textf("%f\n", curve.distanceFromPoint(p));
}
/// Edges that are neither the same nor neighbours, by the numbers of their first vertices.
void print_edge_pairs() {
  // Vertices are numbered through the whole link: `first_f` and `first_g` count those of the
  // filaments before. A single closed filament with 5 edges gives 0-2, 0-3, 1-3, 1-4 and 2-4, so 5
  // pairs.
  int pairs = 0, first_f = 0;
  for (int f = 0; f < workbench_knot.numFilaments(); first_f += workbench_knot.filaments[f++].numVertices()) {
    const Filament& one = workbench_knot.filaments[f];
    int first_g = first_f;
    // Starting at `f` instead of 0 reports each pair once. Within one filament `j` starts at `i +
    // 2`, which skips the edge itself and its next neighbour.
    for (int g = f; g < workbench_knot.numFilaments(); first_g += workbench_knot.filaments[g++].numVertices())
      for (int i = 0; i < one.numEdges(); ++i)
        for (int j = f == g ? i + 2 : 0; j < workbench_knot.filaments[g].numEdges(); ++j) {
          // The last edge of a closed filament ends where edge 0 starts, so these two are
          // neighbours as well.
          if (f == g && one.closed && i == 0 && j == one.numEdges() - 1) continue;
          output_textf("edges %d and %d\n", first_f + i, first_g + j);
          ++pairs;
        }
  }
  output_textf("kount is %d\n", pairs);
}
void rotate_first() {
  // Converting a double that doesn't fit into an int is undefined, so the value is limited first:
  // 5e12 becomes 1000000000, and 3.7 becomes 3.
  const int shift = int(std::clamp(par.par1, -1e9, 1e9));
  output_textf("par1 is %d\n", shift);
  if (workbench_knot.filaments.empty()) return output_text("nothing to shift\n");
  workbench_knot.filaments[0].rotateEdges(shift);
}

/// Only the first letter of the word counts.
const OptionWord<void (*)()> kOptions[] = {
    {"+", append_link},
    {",", [] { medial_axis_step(border(), false, false); }},
    {".", [] { medial_axis_init(); }},
    {"/", [] { medial_axis_step(border(), true, false); }},
    {"?", print_distances},
    {"A", replace_by_axes},
    {"B", [] { workbench_filament.removeEndEdge(true); }},
    {"C", [] { medial_axis_trace(border()); }},
    {"F", [] { workbench_filament.removeEndEdge(false); }},
    {"I", showAsScenery},
    {"M", [] { sort_filaments("sorting filaments randomly\n", [](const Filament&) { return random_uniform(); }); }},
    {"N", [] { workbench_knot.name = "Test Name"; }},
    {"R", [] { std::reverse(workbench_knot.filaments.begin(), workbench_knot.filaments.end()); }},
    {"S",
     [] { sort_filaments("sort by number of edges\n", [](const Filament& filament) { return filament.numEdges(); }); }},
    {"T",
     [] {
       workbench_knot.filaments = {workbench_filament};
       load_knot();
     }},
    {"X", [] { medial_axis_start(border()); }},
    {"Z", [] { sort_filaments("sort by minimum z value of centre of mass\n", height); }},
    {"c",
     [] {
       for (Filament& filament : workbench_knot.filaments) filament.close();
     }},
    {"o",
     [] {
       for (Filament& filament : workbench_knot.filaments) filament.open();
     }},
    {"d",
     [] {
       // Erases the third filament, so there must be at least three.
       if (workbench_knot.numFilaments() > 2) workbench_knot.filaments.erase(workbench_knot.filaments.begin() + 2);
     }},
    {"f",
     [] {
       workbench_knot = knot_from_scene();
       // An axis traced so far belongs to the link that has just been replaced.
       medial_axis_init();
     }},
    {"i", [] { output_text(knot_describe(workbench_knot)); }},
    {"j", [] {}},
    {"n", print_edge_pairs},
    {"r",
     [] {
       for (Filament& filament : workbench_knot.filaments) filament.reverse();
     }},
    {"s",
     [] {
       // Swaps the third and the fifth filament, which takes at least five.
       if (workbench_knot.numFilaments() > 4) std::swap(workbench_knot.filaments[2], workbench_knot.filaments[4]);
     }},
    {"t", load_knot},
    {"v",
     [] {
       // Resampling changes the link in place, so the old corners must be copied beforehand to be
       // compared.
       const Knot before = workbench_knot;
       if (workbench_knot.resample(1)) report_needed_beads(keep_needed_corners(before, workbench_knot), "kept");
     }},
    {"z", rotate_first},
};

// Upper and lower case are different options: `reverse` runs `r`, which turns each filament round,
// while `R` reverses their order. Without a word the letter is a blank, which no option has.
void knot_workbench_command(const CommandWords& line) {
  const char letter = line.word(1).empty() ? ' ' : line.word(1)[0];
  const auto* run = find_option(kOptions, {&letter, 1}, match_whole);
  if (!run) return output_textf("unknown option `%c'\n", letter);
  (*run)();
  for (const Filament& filament : workbench_knot.filaments)
    if (const int code = filament.sanityCode())
      output_textf("*** filament %s is insane with error code %d!\n", filament.label().c_str(), code);
}
void iquery_command(const CommandWords&) {
  for (int i = 0; i < workbench_knot.numFilaments(); ++i)
    output_textf("%d: %u\n", i, workbench_knot.filaments[i].serial);
}

struct Look {
  double radius;
  MaterialIndex edges, points;
};
// Beads have the radius of the cylinders, so they fill the joints between edges without standing
// out.
void draw_filament(const Filament& filament, const Look& look) {
  if (filament.hidden()) return;
  use_material(look.edges);
  for (int i = 0; i < filament.numEdges(); ++i) draw_cylinder(filament.edgeStart(i), filament.edgeEnd(i), look.radius);
  use_material(look.points);
  for (const Vector3& p : filament.points) draw_bead(p, look.radius);
}
void workbench_draw() {
  for (const Filament& filament : workbench_knot.filaments)
    draw_filament(filament, {0.05, kCylinderMaterial, kBeadMaterial});
  // The axis is a little thicker than the link and has other materials, so it still shows where
  // both coincide, as after `T`.
  draw_filament(workbench_filament, {0.07, kDnaMaterial, kAnchorMaterial});
}

}  // namespace

void register_workbench_commands() {
  register_command("copy", knot_workbench_command);
  register_command("ijoin,ij", [](const CommandWords&) {});
  register_command("iquery,iq", iquery_command);
  register_draw_layer(kWorkbenchLayer, workbench_draw);
}

}  // namespace vortikal
