/*
 * Changes which cells are in use and where breaklines stand: by a line, a ring, chance, a border,
 * or a picture typed row by row. Edits of the present grid end in one function that retraces the
 * design if that is wanted. The border and the picture don't: the border's command shows the new
 * grid itself, and a picture is traced when `draw` is typed. The picture's progress is kept
 * between commands and is tied to the grid by its generation number.
 */
#include "models/celtic/celtic_generators.h"

#include <algorithm>
#include <cmath>

#include "command/command.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/strings.h"
#include "models/celtic/celtic_grid.h"
#include "models/celtic/celtic_settings.h"
#include "models/celtic/celtic_trace.h"

namespace vortikal {

namespace {

// Holds for columns and rows alike, so a picture has at most 102 * 102 = 10404 cells.
constexpr int kMostPictureLines = 102;

/// The picture that is being typed.
struct Picture {
  // A size of 0 means that no picture was begun; next is the index of the cell that the next
  // character decides.
  int size = 0, next = 0;  ///< cells
  // Differs from the grid's own number once another grid has been made, and rows are then refused.
  int generation = 0;      ///< of the grid
  bool debug = false;
} picture;

/// Decides every side between two cells in use, once from each of them.
void scatter(double chance, bool primary) {
  std::vector<CelticCell>& cells = celtic_grid.cells;
  for (int i = 0; i < int(cells.size()); ++i)
    for (int side = 0; side < 4; ++side) {
      const int other = cells[i].across[side].cell;
      if (!cells[i].in_use || other < 0 || !cells[other].in_use) continue;
      const bool breaks = random_uniform() < chance;
      (primary ? celtic_set_primary : celtic_set_secondary)(i, side, breaks);
      // A new break removes one of the other kind from the same side. Without a break only this
      // kind is cleared.
      if (breaks) (primary ? celtic_set_secondary : celtic_set_primary)(i, side, false);
    }
}

void start_picture(int columns, int rows) {
  columns = std::clamp(columns, 1, kMostPictureLines), rows = std::clamp(rows, 1, kMostPictureLines);
  const std::string line = text_printf("celtic grid %d %d", columns, rows);
  execute_command(line);
  output_text(line + "\n");
  // The generation is read after the command above, which makes the grid. Debugging outlasts a new
  // picture.
  picture = {.size = columns * rows, .next = 0, .generation = celtic_grid.generation, .debug = picture.debug};
}

void add_picture_row(const std::string& row) {
  if (picture.size == 0 || picture.generation != celtic_grid.generation) return report_message("!no cells");
  // Cells are filled in order, whatever the length of the row: after `x.x` on a board 5 wide the
  // next row goes on at cell 3. Characters beyond the last cell are dropped.
  for (const char c : row) {
    if (picture.next == picture.size) break;
    celtic_grid.cells[picture.next].in_use = c != '.';
    if (picture.debug) output_textf("%d ", picture.next);
    ++picture.next;
  }
  if (picture.debug) output_text("\n");
  celtic_grid.saving = CelticSaving::EveryLink;
}

}  // namespace

void celtic_grid_edited() {
  celtic_grid.saving = CelticSaving::EveryLink;  // a reset may have ended that
  if (celtic_settings.auto_complete) celtic_trace_all();
}

void celtic_half_plane(bool beyond, bool in_use, const Vector3& point, const Vector3& direction) {
  // With a null direction every product below would be 0, and no side could be told from the
  // other.
  if (vec_is_zero(direction)) return report_message("!direction can not be a null vector");
  if (par.verbose)
    output_textf("line at (%.1f, %.1f) angle %.1f\n", point.x, point.y, std::atan2(direction.y, direction.x) / kDegree);
  // Centres on a line at an angle are on it in spite of rounding.
  const double on_line = 1e-9 * vec_length(direction);
  // The product grows with the length of the direction, and so does the tolerance. Centres on the
  // line count as not beyond it.
  for (CelticCell& cell : celtic_grid.cells)
    if ((vec_dot(cell.centre - point, direction) > on_line) == beyond) cell.in_use = in_use;
  celtic_grid_edited();
}

void celtic_annulus(bool outside, bool in_use, double least, double most, const Vector3& centre) {
  for (CelticCell& cell : celtic_grid.cells) {
    const double r = vec_dist(cell.centre, centre);
    // Both limits are strict: with radii 2 and 5, a centre at distance 2 or 5 belongs to the
    // outside.
    if ((least < r && r < most) != outside) cell.in_use = in_use;
  }
  celtic_grid_edited();
}

void celtic_random_breaklines(const std::string& word, const double* chance) {
  if (match_abbrev(word, "active")) {
    for (CelticCell& cell : celtic_grid.cells) cell.in_use = random_uniform() < (chance ? *chance : 0.8);
  } else if (match_abbrev(word, "secondary") || match_abbrev(word, "primary")) {
    scatter(chance ? *chance : 0.2, word[0] == 'p');
  }
  celtic_grid_edited();
}

void celtic_clear_breaklines(int what) {
  for (CelticCell& cell : celtic_grid.cells) {
    if (what & kClearPrimary) cell.primary = {};
    if (what & kClearSecondary) cell.secondary = {};
    if (what & kClearUnused) cell.in_use = true;
  }
  celtic_grid_edited();
}

void celtic_border(int columns, int rows, int width, double radius) {
  if (!celtic_make_grid(columns, rows, CelticShape::Rectangle, radius)) return;
  // A negative width would lead to indices before the first cell. A width of 0 leaves no cell in
  // use, and one of half the board or more leaves them all.
  width = std::max(width, 0);
  // Cells lie row by row. On 12 by 12 with width 2, the inner 8 by 8 go out of use and 80 remain.
  for (int i = width; i < rows - width; ++i)
    for (int j = width; j < columns - width; ++j) celtic_grid.cells[i * columns + j].in_use = false;
}

void celtic_cell_picture(const std::string& word, int a, int b, int count) {
  if (word == "d") {
    picture.debug = true;
    return;
  }
  if (picture.debug) output_textf("%s %d %d %d\n", word.c_str(), a, b, count);
  if (word == "new") {
    const int columns = count > 2 ? a : 5;
    return start_picture(columns, count > 3 ? b : columns);
  }
  if (word == "update") {
    if (picture.size == 0 || celtic_grid.cells.empty()) return report_message("!no cells");
    // Typing starts again at the first cell of the present grid. After a picture of 25 cells, a
    // grid of 16 takes only 16.
    picture.size = std::min(picture.size, int(celtic_grid.cells.size()));
    picture.next = 0, picture.generation = celtic_grid.generation;
    return;
  }
  // A row is told by its first character, and it must be the only argument.
  if (count == 2 && !word.empty() && std::string_view(".xO").find(word[0]) != std::string_view::npos)
    return add_picture_row(word);
  if (word == "draw") {
    celtic_trace_all();
    return;
  }
  report_messagef("unknown option `%s'", word.c_str());
}

}  // namespace vortikal
