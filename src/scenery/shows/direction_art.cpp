/*
 * Draws the link as text and sets the angle from which strand directions are counted. The drawing
 * command gathers the seen beads in order of depth, puts a character for each into a grid and
 * prints the grid row by row. The other command changes the shared angle offset, which takes
 * effect in the next drawing, and lists the bead numbers.
 */
#include "scenery/shows/direction_art.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "command/command.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"

namespace vortikal {

namespace {

double ascii_angle_offset = 0;  ///< degrees

/// The direction of the strand as seen along z, in steps of 45 degrees.
int bead_direction_code(int b) {
  const Vector3 d = link.position[link.next[b]] - link.position[link.prev[b]];
  // Rounding gives 0 to 8, where 0 and 8 are the same direction: 350 degrees become 7.78 and so 8.
  // The drawing takes the code % 4, which also makes opposite directions equal.
  return round_to_int(fmod_floor(std::atan2(d.y, d.x) / kDegree - ascii_angle_offset, 360) / 45);
}

/// Seen beads with two neighbours of their own, the farthest from the viewer first.
std::vector<int> beads_by_depth() {
  std::vector<int> beads;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (c.beads() < 4 || c.hidden()) continue;
    const int ends = c.closed ? 0 : 1;
    for (int b = c.first + ends; b <= c.last - ends; ++b) beads.push_back(b);
  }
  std::ranges::stable_sort(beads, [](int a, int b) { return link.position[a].z < link.position[b].z; });
  return beads;
}

void draw_ascii_beads(long width, long height) {
  constexpr double kHalf = 10.22;  ///< of the square that fills the drawing
  const std::vector<int> beads = beads_by_depth();
  if (beads.empty()) return;
  if (width < 10 || height < 10 || width * height >= 3334) return report_message("!bad values");
  std::vector<std::string> rows(height, std::string(width, ' '));
  // Nearer beads come later and overwrite the characters of those behind them.
  for (const int b : beads) {
    const double column = std::trunc((link.position[b].x + kHalf) * double(width) / (2 * kHalf));
    // Rows count downwards, so y is subtracted: with 22 rows, y = 0 falls into row 11.
    const double row = std::trunc((kHalf - link.position[b].y) * double(height) / (2 * kHalf));
    if (column >= 0 && column < double(width) && row >= 0 && row < double(height))
      rows[std::size_t(row)][std::size_t(column)] = "-/|\\"[bead_direction_code(b) % 4];
  }
  for (const std::string& row : rows) output_text(row + "\n");
}

void ascii_command(const CommandWords& line) {
  const long width = line.count() >= 1 ? line.integer(1) : 50;
  // The default of 50 columns gives 22 rows.
  draw_ascii_beads(width, line.count() >= 2 ? line.integer(2) : 11 * width / 25);
}

void ooo_command(const CommandWords& line) {
  ascii_angle_offset = line.integer(1);
  output_textf("--- %.0f ---\n", ascii_angle_offset);
  std::string beads;
  for (int b = 0; b < link.bead_count; ++b) beads += std::to_string(b) + " ";
  output_text(beads);
}

}  // namespace

void register_ascii_commands() {
  register_command("ascii", ascii_command);
  register_command("ooo", ooo_command);
}

}  // namespace vortikal
