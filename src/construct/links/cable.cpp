#include "construct/links/cable.h"

#include <algorithm>
#include <array>
#include <vector>

#include "command/command.h"
#include "command/trust.h"
#include "construct/shaping/construction.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

constexpr int kMostComponents = 40;

/// Four points a quarter turn apart on the ring at each bead.
struct TubeSamples {
  int quads = 0;
  std::vector<std::array<Vector3, 4>> rings;
};
TubeSamples samples;

/// Quads come ring by ring, `ncurve` rings for each bead.
void companion_quad_hook() {
  const int ring = samples.quads / par.nsegments, corner = samples.quads % par.nsegments, quarter = par.nsegments / 4;
  ++samples.quads;
  if (ring % par.ncurve != 0 || corner % quarter != 0) return;
  if (corner == 0) samples.rings.emplace_back();
  samples.rings.back()[std::size_t(corner / quarter)] = tube_quad.vertex[0];
}

/// Selects the present way to draw again at the end of the block.
struct KeptDrawFunction {
  KeptDrawFunction() { save_restore_draw_function(0); }
  ~KeptDrawFunction() { save_restore_draw_function(1); }
};

using Curve = std::vector<Vector3>;

Curve side(int corner) {
  Curve curve;
  for (const auto& ring : samples.rings) curve.push_back(ring[std::size_t(corner)]);
  return curve;
}

/// Both sides of the tube, joined to a band by a clasp at its start: the end of the band reaches between the two sides.
Curve clasped_band() {
  constexpr int kClaspRings = 6;
  Curve band = side(2);
  const Curve back = side(0);
  for (int i = 0; i < kClaspRings; ++i) band.push_back(samples.rings[std::size_t(i)][1]);
  for (int i = kClaspRings; i-- > 0;) band.push_back(samples.rings[std::size_t(i)][3]);
  band.insert(band.end(), back.rbegin(), back.rend());
  const std::size_t n = band.size(), half = n / 2;
  double factor = 0.375;  // eases the two turning points
  for (std::size_t i = 0; i < 3; ++i, factor -= 0.125)
    for (auto [a, b] : {std::pair(i, n - 1 - i), std::pair(half + i, half - 1 - i)}) {
      const Vector3 step = factor * (band[b] - band[a]);
      band[a] += step;
      band[b] -= step;
    }
  return band;
}

/// Samples the tube of one component; false after a message.
bool sample_tube(int component) {
  samples = {};
  draw_component_range = {component, component};
  draw_whole_tubes();
  const ComponentRecord& c = link.component[component];
  const int corners = c.closed ? c.beads() : c.beads() - 2;
  if (corners > 0 && std::ssize(samples.rings) >= corners) return true;
  return report_failure("!Construction failed because of overly acute cylinder join (see manual).");
}

enum class Kind { Cable, Companion, Double };

template <Kind kind>
void build_cable(const CommandWords& line) {
  if (link.component_count == 0) return output_text("nothing loaded\n");
  if (link.component_count > kMostComponents) return report_message("!too many components");
  const double radius = line.real(1);
  run_with_own_rights([] { run_command({"head", "off"}); });
  std::vector<Curve> curves;
  std::size_t rings = 0;
  {
    const KeptDrawFunction way;
    const Kept layers(knot_drawing_mode, kTubeLayer);
    const Kept range(draw_component_range);
    const Kept resolution(component_resolution, false), radii(component_radii);
    const Kept sradius(par.sradius), twist(par.twist);
    const Kept ncurve(par.ncurve, std::max(par.ncurve, 3)), atw(par.atw, 1), itw(par.itw), twalign(par.twalign);
    const Kept nsegments(par.nsegments, std::max((par.nsegments + 3) / 4 * 4, 4));
    if (line.count() > 0) par.sradius = radius, component_radii = false;
    // Where the second half of a cable begins: on the other side of the tube; a clasp lies between the sides.
    par.twalign = kind == Kind::Cable ? par.nsegments / 2 : kind == Kind::Companion ? par.nsegments / 4 : 0;
    compute_twists();
    set_draw_function("companion");
    for (int k = 0; k < link.component_count; ++k) {
      if (!sample_tube(k)) return;
      rings += samples.rings.size();
      if (kind == Kind::Companion) {
        if (samples.rings.size() < 6) return report_message("!too few beads");
        curves.push_back(clasped_band());
        continue;
      }
      Curve first = side(2), second = side(0);
      if (kind == Kind::Cable) first.insert(first.end(), second.begin(), second.end());
      curves.push_back(std::move(first));
      if (kind == Kind::Double) curves.push_back(std::move(second));
    }
    samples = {};
  }
  long beads = 0;
  for (const Curve& curve : curves) beads += long(curve.size());
  if (beads > kMostBeads) return report_message("!not enough space to construct knot");
  if (par.verbose >= 2) output_textf("number of beads is %d before\n", link.bead_count);
  if (!start_construction(beads, long(curves.size()), true)) return;
  const ManyChanges one_change;
  for (const Curve& curve : curves) append_component(curve, true);
  if (par.verbose >= 2)  // every ring has given one point to each side
    output_textf("number of beads is %d after\ncindex = %zu, cflip = 0, v's = %zu, a's = %zu.\n", link.bead_count,
                 rings, rings, rings);
}

}  // namespace

void register_cable_commands() {
  register_draw_function({.name = "companion", .hooks = quad_hooks(companion_quad_hook), .writes_file = true});
  register_command("cable", build_cable<Kind::Cable>, kHarmless);
  register_command("companion", build_cable<Kind::Companion>, kHarmless);
  register_command("double", build_cable<Kind::Double>, kHarmless);
}

}  // namespace vortikal
