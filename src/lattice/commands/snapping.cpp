#include "lattice/commands/snapping.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "command/command.h"
#include "construct/shaping/bead_edits.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "knotio/objects/scene.h"

namespace vortikal {

namespace {

long path_length(const IntVector3& from, const IntVector3& to) {
  return std::labs(long(to.x) - from.x) + std::labs(long(to.y) - from.y) + std::labs(long(to.z) - from.z);
}

/// Every lattice point from one to before another: first along x, then y, then z.
template <class Callback>
void embed_it(IntVector3 p, const IntVector3& to, Callback callback) {
  for (int IntVector3::*axis : {&IntVector3::x, &IntVector3::y, &IntVector3::z})
    while (p.*axis != to.*axis) {
      callback(p);
      p.*axis += p.*axis < to.*axis ? 1 : -1;
    }
}

/// Rounding leaves spikes and tiny loops where the path comes back to a site. No strand fits through them, so they go.
std::vector<Vector3> without_tiny_loops(const std::vector<Vector3>& path) {
  constexpr std::ptrdiff_t kLongestLoop = 6;
  std::vector<Vector3> kept;
  for (const Vector3& p : path) {
    if (kept.size() % 4096 == 0) end_if_interrupted();
    kept.erase(std::find(kept.end() - std::min(kLongestLoop, std::ssize(kept)), kept.end(), p), kept.end());
    kept.push_back(p);
  }
  return kept;
}
/// The same for a ring, which keeps its first point where that stays. One that would vanish stays as it is.
std::vector<Vector3> ring_without_tiny_loops(const std::vector<Vector3>& ring) {
  std::vector<Vector3> kept = without_tiny_loops(ring);
  std::ranges::rotate(kept, kept.begin() + std::ssize(kept) / 2);
  kept = without_tiny_loops(kept);
  std::ranges::rotate(kept, std::ranges::find(kept, ring[0]));
  return kept.size() < 4 ? ring : kept;
}

/// The beads of a chain on the nearest points of the lattice, joined by steps of length 1.
std::vector<Vector3> snapped(const std::vector<Vector3>& chain, bool closed) {
  std::vector<Vector3> points;
  const auto add = [&](const IntVector3& p) { points.push_back(vec_from_ivec(p)); };
  for (std::size_t i = 1; i < chain.size(); ++i) {
    end_if_interrupted();
    embed_it(ivec_from_vec(chain[i - 1]), ivec_from_vec(chain[i]), add);
  }
  if (closed) embed_it(ivec_from_vec(chain.back()), ivec_from_vec(chain.front()), add);
  if (!closed || points.empty()) add(ivec_from_vec(chain.back()));
  return closed ? ring_without_tiny_loops(points) : without_tiny_loops(points);
}

void snap_knot() {
  if (link.component_count == 0) return;
  long beads = 0;
  for (int i = 0; i < link.bead_count; ++i)
    beads += path_length(ivec_from_vec(link.position[i]), ivec_from_vec(link.position[link.next[i]])) + 1;
  if (beads > kMostBeads) return report_messagef("!too many beads (%ld) to make construction", beads);
  Knot knot = knot_from_scene();
  for (Filament& filament : knot.filaments) filament.points = snapped(filament.points, filament.closed);
  if (!edited_knot_to_scene(knot)) return;
  if (knot.numFilaments() > 1) recolour_after_load();
  for (const char* line : {"bfacf init knotmode", "safe", "length"}) execute_command(line);
}

void lattice_command(const CommandWords& line) {
  if (line.word(1) != "path") return;
  if (line.count() != 7 || !line.numeric(2, 7))
    return output_text("Usage:\n  lattice path XSTART YSTART ZSTART XEND YEND ZEND\n");
  const IntVector3 from{line.integer(2), line.integer(3), line.integer(4)};
  const IntVector3 to{line.integer(5), line.integer(6), line.integer(7)};
  if (path_length(from, to) > kMostBeads) return report_message("!too long a path");
  const auto print = [](const IntVector3& p) { output_textf("%d %d %d\n", p.x, p.y, p.z); };
  embed_it(from, to, print);
  print(to);
}

}  // namespace

void register_lattice_commands() {
  register_command("lattice", lattice_command);
  lattice_snap_knot = snap_knot;
}

}  // namespace vortikal
