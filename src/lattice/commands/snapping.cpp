#include "lattice/commands/snapping.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "command/command.h"
#include "construct/shaping/bead_edits.h"
#include "construct/shaping/strands.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/relax/relax.h"
#include "knotio/objects/scene.h"
#include "lattice/engine/engine.h"

namespace vortikal {

namespace {

long path_length(const IntVector3& from, const IntVector3& to) {
  return std::labs(long(to.x) - from.x) + std::labs(long(to.y) - from.y) + std::labs(long(to.z) - from.z);
}

/// A site of the lattice on the way of a strand, and the point of the strand that comes there.
struct Step {
  Vector3 site, from;
  std::size_t number;
  bool operator==(const Step& other) const { return site == other.site; }
};
using Path = std::vector<Step>;

/// Rounding leaves spikes and tiny loops where the path comes back to a site. No strand fits through them, so they go.
Path without_tiny_loops(const Path& path) {
  constexpr std::ptrdiff_t kLongestLoop = 6;
  Path kept;
  for (const Step& p : path) {
    if (kept.size() % 4096 == 0) end_if_interrupted();
    kept.erase(std::find(kept.end() - std::min(kLongestLoop, std::ssize(kept)), kept.end(), p), kept.end());
    kept.push_back(p);
  }
  return kept;
}
/// The same for a ring, which keeps its first point where that stays. One that would vanish stays as it is.
Path ring_without_tiny_loops(const Path& ring) {
  Path kept = without_tiny_loops(ring);
  std::ranges::rotate(kept, kept.begin() + std::ssize(kept) / 2);
  kept = without_tiny_loops(kept);
  std::ranges::rotate(kept, std::ranges::find(kept, ring[0]));
  return kept.size() < 4 ? ring : kept;
}

/// The nearest points of the lattice to a chain, joined by steps of length 1. They keep to long cylinders all along.
/// Beads that need no step of their own stand in the path with the site of the next one.
Path steps_along(const Filament& chain) {
  Path path;
  const auto add = [&](const Vector3& site, const Vector3& from) { path.push_back({site, from, path.size()}); };
  for (int i = 0; i < chain.numEdges(); ++i) {
    end_if_interrupted();
    const Vector3 &a = chain.edgeStart(i), &b = chain.edgeEnd(i);
    const int pieces = std::max(int(std::ceil(vec_dist(a, b) - 1e-9)), 1);
    add(vec_from_ivec(ivec_from_vec(a)), a);
    for (int k = 0; k < pieces; ++k) {
      const Vector3 start = vec_lerp(a, b, double(k) / pieces), end = vec_lerp(a, b, (k + 1.0) / pieces);
      const IntVector3 from = ivec_from_vec(start), to = ivec_from_vec(end);
      const double steps = double(path_length(from, to));
      int step = 0;
      embed_it(from, to, [&](const IntVector3& p) {
        if (k > 0 || step > 0) add(vec_from_ivec(p), vec_lerp(start, end, step / steps));
        ++step;
      });
    }
  }
  if (!chain.closed) add(vec_from_ivec(ivec_from_vec(chain.points.back())), chain.points.back());
  return path;
}

/// The way onto the lattice for a link that already has its shape but lies between the sites, as after `centre`.
Vector3 way_onto_lattice() {
  const Vector3 way = vec_from_ivec(ivec_from_vec(link.position[0])) - link.position[0];
  int misfit = -1;
  lattice_paths(link_from(-way), misfit);
  return misfit < 0 ? way : kOrigin;
}

void snap_knot() {
  if (link.component_count == 0) return;
  long beads = 0;
  for (int i = 0; i < link.bead_count; ++i)
    beads += path_length(ivec_from_vec(link.position[i]), ivec_from_vec(link.position[link.next[i]])) + 1;
  if (beads > kMostBeads) return report_messagef("!too many beads (%ld) to make construction", beads);
  Knot knot = knot_from_scene();
  const Vector3 way = way_onto_lattice();
  for (Filament& filament : knot.filaments)
    for (Vector3& point : filament.points) point += way;
  std::vector<Filament> strands = knot.filaments;
  std::vector<Vector3> places;
  std::vector<int> gone;
  for (std::size_t k = 0; k < strands.size(); ++k) {
    const Path path = steps_along(knot.filaments[k]);
    std::vector<Vector3>& points = knot.filaments[k].points;
    points.clear(), strands[k].points.clear();
    std::vector<bool> stays(path.size(), false);
    for (const Step& step : knot.filaments[k].closed ? ring_without_tiny_loops(path) : without_tiny_loops(path)) {
      points.push_back(step.site);
      stays[step.number] = true;
    }
    for (const Step& step : path) {
      if (!stays[step.number]) gone.push_back(int(places.size()));
      strands[k].points.push_back(step.from);
      places.push_back(step.site);
    }
  }
  Strands moved(strands);
  moved.remove_all(gone);
  const bool same_knot = gone.empty() && moved.move_all(places).empty();
  if (!edited_knot_to_scene(knot)) return;
  relax_stop();  // it would take the beads off the lattice again
  execute_command("bfacf init knotmode");
  if (!same_knot)
    return report_message(
        "!strands lay too near for the lattice, this may be another knot: undo, and scale it up first");
  execute_command("safe;length");
}

void lattice_command(const CommandWords& line) {
  if (line.word(1) != "path") return;
  if (line.count() != 7 || !line.numeric(2, 7))
    return output_text("Usage:\n  lattice path XSTART YSTART ZSTART XEND YEND ZEND\n");
  const IntVector3 from{line.integer(2), line.integer(3), line.integer(4)};
  const IntVector3 to{line.integer(5), line.integer(6), line.integer(7)};
  if (path_length(from, to) > kMostBeads) return report_message("!too long a path");
  const auto print = [](const IntVector3& p) {
    end_if_interrupted();
    output_textf("%d %d %d\n", p.x, p.y, p.z);
  };
  embed_it(from, to, print);
  print(to);
}

}  // namespace

void register_lattice_commands() {
  register_command("lattice", lattice_command);
  lattice_snap_knot = snap_knot;
}

}  // namespace vortikal
