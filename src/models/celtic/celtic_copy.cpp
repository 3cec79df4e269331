/*
 * Traces the design and writes it into the link as closed components. Each point of a path gives
 * two beads: its own place, and the middle of the way to the next point, moved off the surface to
 * one side or the other by the sign of the crossing. All refusals come before the construction
 * starts, so a design that isn't allowed leaves the link untouched. The follow-up actions and the
 * zoom come last, when the new link is complete.
 */
#include "models/celtic/celtic_copy.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "command/command.h"
#include "command/meta.h"
#include "command/parameters.h"
#include "construct/shaping/construction.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "models/celtic/celtic_grid.h"
#include "models/celtic/celtic_settings.h"
#include "models/celtic/celtic_trace.h"
#include "render/view/link_zoom.h"

namespace vortikal {

namespace {

/// How far strands lie above and below the grid where they cross. Around a small body they mustn't reach its far side.
double lift() {
  // A flat grid gets the full 0.3. On a curved one with a shortest cell side of 0.5 it is 0.15.
  constexpr double kLift = 0.3;
  const std::vector<CelticCell>& cells = celtic_grid.cells;
  // Needs at least one cell; the caller has already made sure that there are paths.
  const Vector3& up = cells[0].normal;
  double shortest = 1, between_sheets = 1;
  bool flat = true, two_sheets = true;  // such as the top and the bottom of a box without its sides
  for (const CelticCell& cell : cells) {
    for (int k = 0; k < 4; ++k) shortest = std::min(shortest, vec_dist(cell.corner[k], cell.corner[celtic_turn(k, 1)]));
    const double along = vec_dot(cell.normal, up);
    flat &= along > 0.999;
    two_sheets &= std::fabs(along) > 0.999;
    if (along < 0) between_sheets = std::min(between_sheets, std::fabs(vec_dot(cell.centre - cells[0].centre, up)));
  }
  if (flat) return kLift;
  // Facing sheets 0.4 apart get at most 0.12, so strands that rise towards each other from both
  // still keep 0.16 between them.
  return kLift * (two_sheets ? std::min(shortest, between_sheets) : shortest);
}

/// Where two corners of a cell meet, as around the centre of a ring of radius 0.
bool lies_on(const CelticPathPoint& point, const CelticPathPoint& next) {
  const Vector3 place = celtic_position(point);
  // The distance is judged against the size of the cell, so the test works at any scale of the
  // grid.
  return negligible(vec_dist(place, celtic_position(next)),
                    vec_dist(place, celtic_grid.cells[std::size_t(point.place.cell)].centre));
}

void after_copying() {
  // The setting is a sum of 1, 2 and 4: 5 runs `ago 15` and then sets the radius, without scaling.
  if (celtic_settings.after_copy & 4) {
    const Kept unseen(par.Drawing, 0);
    execute_command("ago 15");
  }
  if (celtic_settings.after_copy & 1) {
    param_set("sradius", 0.3);
    execute_command("panel update main");
  }
  if (celtic_settings.after_copy & 2) execute_command("scale 2");
}

}  // namespace

void celtic_copy_to_arena() {
  if (!celtic_trace_all()) return;
  const CelticTrace& trace = celtic_trace();
  if (trace.paths.empty()) return report_message("!nothing to copy: the design has no strands");
  if (celtic_settings.no_nugatories && trace.nugatory > 0) return;
  if (trace.smallest < celtic_settings.smallest) return;
  long points = 0;
  for (const CelticPath& path : trace.paths) points += long(path.points.size());
  int over = 0;
  {
    const ManyChanges together;
    // Room for two beads per point is an upper limit, as points that coincide with the next are
    // skipped.
    if (!start_construction(2 * points, long(trace.paths.size()), true)) return;
    meta_clear();
    celtic_grid.made_by_window = false;
    celtic_grid.saving = CelticSaving::EveryLink;
    const double height = lift();
    for (const CelticPath& path : trace.paths) {
      Vector3* const first = &link.position[link.bead_count];
      Vector3* bead = first;
      for (std::size_t i = 0; i < path.points.size(); ++i) {
        const CelticPathPoint& point = path.points[i];
        // Two beads at one place would make an edge of length 0.
        if (lies_on(point, path.after(i))) continue;
        const Vector3 normal = vec_unit(vec_midpoint(celtic_normal(point), celtic_normal(path.after(i))));
        *bead++ = celtic_position(point);
        *bead++ = path.middle(i) + height * point.sign * normal;
        // A crossing is passed twice, once above, so the passes with sign 1 count the crossings: 3
        // of 6 for a trefoil.
        over += point.sign == 1;
      }
      add_component(int(bead - first), true);
    }
  }
  if (par.verbose)
    output_textf("Celtic knot copied to Vortikal arena, %d beads, %d component%s, %d crossings.\n", link.bead_count,
                 link.component_count, link.component_count > 1 ? "s" : "", over);
  if (over != trace.crossings) report_message("!WARNING: crossing miscount!!");
  after_copying();
  zoom_out_to_link();  // large designs, and balls around the camera, are larger than the view
}

}  // namespace vortikal
