/*
 * Turns the link into a stack of raw byte slices, in two ways. `voxel` marks cubes along the edges
 * in a byte grid held in memory and then writes one file for each z layer, with the size in
 * `mydim`. `ovoxel` holds a single layer at a time, filled with the summed potential of the beads,
 * and writes it before the next is computed. Both name their files by the layer, counted from 1,
 * so the two commands share file names. A grid must come from a successful make_voxel_grid before
 * voxel_scan_knot marks it.
 */
#include "export/volumes/voxels.h"

#include <algorithm>
#include <new>
#include <string>

#include "command/command.h"
#include "construct/shaping/transform.h"
#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parallel.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/forces.h"
#include "export/models/surface.h"

namespace vortikal {

namespace {

// The cube is cut off at the walls of the grid, so a centre near a wall is allowed. Voxels along x
// lie side by side in memory, which is why a whole run in x is filled at once.
void mark_cube(VoxelGrid& grid, const IntVector3& centre, int half_width, std::uint8_t mark) {
  end_if_interrupted();  // a cube may fill the grid
  const auto low = [&](int i) { return std::max(0, i - half_width); };
  const auto high = [&](int i) { return std::min(grid.size - 1, i + half_width); };
  const int length = high(centre.x) - low(centre.x) + 1;
  if (length <= 0) return;
  for (int z = low(centre.z); z <= high(centre.z); ++z)
    for (int y = low(centre.y); y <= high(centre.y); ++y) std::fill_n(&grid.at(low(centre.x), y, z), length, mark);
}

void new_output_voxel_view(const CommandWords& line) {
  const int size = line.integer(1);
  if (size <= 0) return report_message("!the size of the grid must be positive");
  if (size <= 10) return report_message("!the size of the grid must be above 10, since its margins take 5 voxels");
  if (nothing_to_export()) return;
  VoxelGrid grid;
  if (!make_voxel_grid(grid, size, 0)) return report_message("Can't get memory!");
  // The scale spreads 10 units of the link over the grid without its margins: for size 60 a unit
  // is 5 voxels long, and coordinates from -5 to 5 take voxels 5 to 55.
  if (nothing_to_write(voxel_scan_knot(grid, line.integer(2), line.integer(3), 255, (size - 10) / 10.0))) return;
  if (!write_whole_file("mydim", text_printf("%d %d %d\n", size, size, size))) return;
  const std::size_t slice = std::size_t(size) * size;
  for (int k = 1; k <= size; ++k) {
    output_textf("Writing file `%d'.\n", k);
    if (!write_whole_file(std::to_string(k), {reinterpret_cast<const char*>(&grid.at(0, 0, k - 1)), slice})) return;
  }
}

/// Samples the potential of all beads in the cube around the link, and writes it unless it only checks. The result is
/// the scale that makes the largest value 255, or 0.
double sample_potential(int size, double scale, bool only_check) {
  // The cube is centred on the origin, not on the box, so its half side is the largest absolute
  // coordinate. Samples start at -half and the last lies one step short of +half.
  const Box box = knot_bbox();
  const Vector3 reach = vec_max(vec_abs(box.low), vec_abs(box.high));
  const double half = std::max({reach.x, reach.y, reach.z}), step = 2 * half / size;
  output_textf("Start = %g, Increment = %g\n", -half, step);
  std::vector<double> slice(std::size_t(size) * size);
  double largest = 0;
  for (int k = 0; k < size; ++k) {
    output_textf("*%d", k);
    // Each i writes its own row of `slice` and only reads the link, so the rows can run in
    // parallel without a lock.
    parallel_for(size, [&](int i) {
      for (int j = 0; j < size; ++j) {
        const Vector3 p{-half + i * step, -half + j * step, -half + k * step};
        double sum = 0;
        for (int b = 0; b < link.bead_count; ++b) sum += elec_pair_potential(p, link.position[b]);
        slice[std::size_t(i) * size + j] = sum;
      }
    });
    largest = std::max(largest, *std::max_element(slice.begin(), slice.end()));
    if (only_check) continue;
    std::string bytes;
    // Only the low byte is kept: a scaled value of 300 is written as 44. A scale of at most 255 /
    // largest avoids this wrapping. The clamp keeps the conversion to a 64-bit integer in range.
    for (double value : slice) bytes += char(std::int64_t(std::clamp(scale * value, -1e18, 1e18)) & 0xff);
    if (!write_whole_file(std::to_string(k + 1), bytes)) return 0;
  }
  output_textf("*\n\nDone.\n\nMaximum potential is %g", largest);
  if (largest != 0) output_textf(": Use scale of %g", 255 / largest);
  output_text("\n\n");
  return largest == 0 ? 0 : 255 / largest;
}

void output_voxel_view(const CommandWords& line) {
  const int size = line.count() ? line.integer(1) : 40;
  if (size <= 0) return report_message("Zero size.");
  if (size > kMostVoxels) return report_messagef("!at most %d voxels a side", kMostVoxels);
  if (nothing_to_export(Components::All)) return;
  double scale = line.count() >= 2 ? line.real(2) : 1;
  const std::string& mode = line.word(3);
  const bool check = match_abbrev(mode, "check"), find_scale = match_abbrev(mode, "scale");
  if (!mode.empty() && !check && !find_scale) return report_messagef("!unknown option `%s'", mode.c_str());
  derive_force_constants();
  // The sampled cube reaches as far as the farthest coordinate, so a link off the centre would
  // waste much of it on empty space.
  centre_link();
  if (check) output_text("Checking for correct scale.\n");
  if (find_scale) {
    output_text("Using auto scale. \n");
    // This first pass writes no files. The whole potential is then computed again below with the
    // scale it found.
    scale = sample_potential(size, scale, true);
    output_textf("Found scale of %g\n", scale);
  }
  sample_potential(size, scale, check);
}

}  // namespace

bool make_voxel_grid(VoxelGrid& grid, int size, std::uint8_t fill) {
  // 1290 cubed is 2,146,689,000, just below 2 to the 31st; 1291 cubed would be above it. After a
  // failed allocation `size` is already set but the voxels don't match it, so the grid must not be
  // used.
  if (size < 1 || size > kMostVoxels) return false;
  try {
    grid.size = size;
    grid.voxels.assign(std::size_t(size) * size * size, fill);
    return true;
  } catch (const std::bad_alloc&) {
    return false;
  }
}

std::size_t voxel_scan_knot(VoxelGrid& grid, int steps, int half_width, std::uint8_t mark, double scale) {
  if (half_width < 0) return 0;
  steps = std::min(steps, 10'000);  // more than an edge can have voxels
  // A cube this wide covers the grid from any centre inside, and the limit keeps the sums in
  // mark_cube from overflowing.
  half_width = std::min(half_width, grid.size);
  // No voxel equals this start value, since place() gives at least 2, so the first sample is
  // marked.
  IntVector3 last{-1, -1, -1};
  const int n = grid.size;
  bool whole = true;
  std::size_t cubes = 0;
  const auto place = [&](double x) {
    // Coordinate 0 goes to voxel n / 2, and results are held between 2 and n - 3. With n = 60, a
    // scaled x of 31 gives 61, is moved to 57 and clears `whole`. The clamp comes first so that
    // the rounded number fits an int.
    const int i = round_to_int(std::clamp(x, -1e8, 1e8)) + n / 2, inside = std::max(2, std::min(n - 3, i));
    whole &= i == inside;
    return inside;
  };
  for_each_shown_cylinder([&](int bead, int next, int) {
    end_if_interrupted();
    const Vector3 a = scale * link.position[bead], b = scale * link.position[next];
    for (int i = 0; i < steps; ++i) {
      // The fraction runs from 0 to (steps - 1) / steps; the end bead is left to the edge that
      // starts there.
      const Vector3 p = vec_lerp(a, b, double(i) / steps);
      const IntVector3 voxel{place(p.x), place(p.y), place(p.z)};
      // Only the previous voxel is remembered, so one that the link comes back to later is marked
      // and counted again.
      if (voxel == last) continue;
      mark_cube(grid, voxel, half_width, mark);
      last = voxel;
      ++cubes;
    }
  });
  // For n = 60 and a scale of 5 the message gives (30 - 3) / 5 = 5.4, the coordinate of voxel 57.
  if (!whole)
    report_messagef("the link is larger than the cube, which holds coordinates up to %.1f; see `fitto'",
                    (n / 2 - 3) / scale);
  return cubes;
}

void register_voxel_commands() {
  register_command("voxel", new_output_voxel_view);
  register_command("ovoxel", output_voxel_view);
}

}  // namespace vortikal
