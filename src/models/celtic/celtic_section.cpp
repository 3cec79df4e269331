/*
 * Stores the Celtic design in the "CELT" section of a knot file and keeps designs together with
 * their links. Reading first sets the present grid aside in before_file and then replaces it. When
 * the load succeeds, the hook hands the old grid to the Design that was on the board and puts a
 * new one there; when it fails, the old grid comes back. Copies of a link carry a pointer to their
 * Design, by which take_up_design finds the grid to show again.
 */
#include "models/celtic/celtic_section.h"

#include <algorithm>
#include <any>
#include <array>
#include <cmath>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/belongings.h"
#include "core/kept.h"
#include "core/output.h"
#include "core/parameters.h"
#include "knotio/objects/sections.h"
#include "knotio/objects/snapshots.h"
#include "models/celtic/celtic_grid.h"
#include "models/celtic/celtic_trace.h"
#include "models/celtic/celtic_view.h"
#include "render/view/link_zoom.h"

namespace vortikal {

namespace {

constexpr std::uint8_t kUnused = 255;
// Reads back as -1 when taken as a signed number, which is how cells mark a missing neighbour.
constexpr std::uint32_t kNoCell = 0xffffffff;
// Four times three floats and a neighbour, 4 * 16 = 64, then four side numbers and the byte of
// breaklines.
constexpr std::size_t kBytesPerCell = 69;  // of a mesh
constexpr std::string_view kOldRectangle("\0\0\0\1", 4);

/// Secondary breaklines in the low four bits, primary ones in the high four.
std::uint8_t cell_byte(const CelticCell& cell) {
  if (!cell.in_use) return kUnused;
  unsigned byte = 0;
  // A secondary breakline at side 0 and a primary one at side 1 give 1 + 32 = 33.
  for (int k = 0; k < 4; ++k) byte |= unsigned(cell.secondary[k]) << k | unsigned(cell.primary[k]) << (4 + k);
  return std::uint8_t(byte);
}
// Only switches breaklines on, so it needs cells that start without any. The setters write to the
// neighbour too, so the neighbours have to be valid by now.
void read_cell_byte(int cell, std::uint8_t byte) {
  if (byte == kUnused) {
    celtic_grid.cells[cell].in_use = false;
    return;
  }
  for (int k = 0; k < 4; ++k) {
    if (byte & 1 << k) celtic_set_secondary(cell, k, true);  // also in a cell that is out of use, which has no byte
    if (byte & 1 << (4 + k)) celtic_set_primary(cell, k, true);
  }
}

// The order has to match celtic_read_mesh_cells and list_mesh. Two cells take 4 + 2 * 69 = 142
// bytes after the kind.
void celtic_write_mesh(ByteWriter& out) {
  out.write_unsigned_be(std::uint32_t(celtic_grid.cells.size()));
  for (const CelticCell& cell : celtic_grid.cells) {
    for (int k = 0; k < 4; ++k) {
      for (const double x : {cell.corner[k].x, cell.corner[k].y, cell.corner[k].z}) out.write_float_be(float(x));
      out.write_unsigned_be(cell.across[k].cell < 0 ? kNoCell : std::uint32_t(cell.across[k].cell));
    }
    for (const CelticNeighbour& other : cell.across) out.write_byte(std::uint8_t(other.side));
    out.write_byte(cell_byte(cell));
  }
}
// Corners and neighbours aren't written, since celtic_make_grid works them out again from the
// sizes. A rectangle of 3 by 2 takes 8 + 6 = 14 bytes after the kind.
void celtic_write_grid(ByteWriter& out) {
  out.write_unsigned_be(std::uint32_t(celtic_grid.rows));
  out.write_unsigned_be(std::uint32_t(celtic_grid.columns));
  if (celtic_grid.kind == kCelticAffine)
    for (const float a : celtic_grid.affine) out.write_float_be(a);
  if (celtic_grid.kind != kCelticRectangle) {
    out.write_unsigned_be(std::uint32_t(celtic_grid.shape));
    out.write_float_be(float(celtic_grid.inner_radius));
  }
  for (const CelticCell& cell : celtic_grid.cells) out.write_byte(cell_byte(cell));
}

/// The grid that the window begins with, as long as nobody has drawn on it or copied its knot. A file with it would
/// take away the design of whoever loads it.
bool untouched() {
  // A cell out of use has the byte 255, so taking one out counts as drawing too.
  return celtic_grid.made_by_window && celtic_grid.kind == kCelticRectangle &&
         std::ranges::all_of(celtic_grid.cells, [](const CelticCell& cell) { return cell_byte(cell) == 0; });
}

bool link_has_design() {
  return celtic_grid.saving != CelticSaving::NoLink && !celtic_grid.cells.empty() && !untouched();
}

void celtic_write_section(ByteWriter& out) {
  if (!link_has_design()) return;
  ByteWriter payload;
  // The kind serves as the tag that celtic_read_section takes back as four characters, so every
  // kind has to be that long.
  payload.text(celtic_grid.kind);
  celtic_grid.kind == kCelticMesh ? celtic_write_mesh(payload) : celtic_write_grid(payload);
  write_section(out, "CELT", payload.bytes());
}

/// A neighbour that doesn't exist or doesn't point back counts as none, and the knot is another one then.
void drop_false_neighbours(std::vector<CelticCell>& cells) {
  std::vector<std::pair<int, int>> wrong;
  std::optional<std::pair<int, int>> told;  // a side, and a number that can't be; else one that doesn't fit
  for (int i = 0; i < int(cells.size()); ++i)
    for (int k = 0; k < 4; ++k) {
      const CelticNeighbour other = cells[i].across[k];
      if (other.cell < 0) continue;
      // The order matters: the ranges of cell and side are checked before they serve as indices.
      const bool right = other.cell < int(cells.size()) && other.cell != i && other.side < 4 &&
                         cells[other.cell].across[other.side] == CelticNeighbour{i, k};
      if (right) continue;
      wrong.emplace_back(i, k);
      // Names the cell if there is no such cell, otherwise the side. A number of 4 or more
      // replaces a smaller one noted before: neighbour 7 in a mesh of 5 cells is told rather than
      // an earlier side 2.
      const int number = other.cell < int(cells.size()) ? other.side : other.cell;
      if (!told || (told->second < 4 && number >= 4)) told = {k, number};
    }
  if (told) report_messagef("!bad value p->iden [%d] = %d", told->first, told->second);
  for (const auto& [i, k] : wrong) cells[i].across[k].cell = -1;
  // Sides that passed are below 4 already, so this only brings those without a neighbour into
  // range.
  for (CelticCell& cell : cells)
    for (CelticNeighbour& other : cell.across) other.side &= 3;
}

/// Prints the cells as the file has them.
void list_mesh(ByteReader in, int count) {
  output_textf("Ncells = %d\n", count);
  for (int i = 0; i < count; ++i) {
    output_textf("cell %d: \n", i);
    for (int k = 0; k < 4; ++k) {
      const double x = in.read_float_be(), y = in.read_float_be(), z = in.read_float_be();
      // The coordinates are read even when they aren't printed, because the reader has to move
      // past them.
      if (par.verbose > 9) output_textf("  %.2f,%.2f,%.2f ", x, y, z);
      output_textf("%d ", in.read_int_be());
    }
    output_text("\n");
    for (int k = 0; k < 4; ++k) output_textf("%d ", in.read_byte());
    output_textf("breaklines %d\n", in.read_byte());
  }
}

void celtic_read_mesh_cells(ByteReader& in) {
  const std::uint32_t count = in.read_unsigned_be();
  // The size has to fit exactly, 138 bytes for two cells, and is checked before any memory is
  // taken for the cells.
  if (count < 1 || count > kMostCelticCells || in.left() != kBytesPerCell * count)
    return report_messagef("!bad value of %d for number of cells\n", int(count));
  if (par.verbose > 6) list_mesh(in, int(count));
  std::vector<CelticCell> cells(count);
  // Held back until the new cells are in celtic_grid, because read_cell_byte works on that grid.
  std::string bytes;
  for (CelticCell& cell : cells) {
    for (int k = 0; k < 4; ++k) {
      for (int axis = 0; axis < 3; ++axis) cell.corner[k][axis] = in.read_float_be();
      cell.across[k].cell = std::max(in.read_int_be(), -1);
    }
    for (CelticNeighbour& other : cell.across) other.side = in.read_byte();
    bytes.push_back(char(in.read_byte()));
  }
  // The squared length also catches coordinates that are finite but too large to calculate with.
  for (const CelticCell& cell : cells)
    for (const Vector3& corner : cell.corner)
      if (!std::isfinite(vec_length2(corner))) return report_message("!bad value for parameter");
  // Has to come before the breaklines are read, as the setters use the neighbour's numbers as
  // indices without a check.
  drop_false_neighbours(cells);
  celtic_set_cells(std::move(cells), kCelticMesh);
  for (std::size_t i = 0; i < bytes.size(); ++i) read_cell_byte(int(i), std::uint8_t(bytes[i]));
}

void celtic_read_grid(ByteReader& in, std::string_view kind) {
  const std::uint32_t rows = in.read_unsigned_be(), columns = in.read_unsigned_be();
  std::array<float, 6> affine{1, 0, 0, 0, 1, 0};
  if (kind == kCelticAffine)
    for (float& a : affine) a = in.read_float_be();
  CelticShape shape = CelticShape::Rectangle;
  double radius = 0;
  if (kind != kCelticRectangle) {
    // Any value other than that of a circle is laid out as squares, but the number is kept and
    // written again.
    shape = CelticShape(in.read_unsigned_be());
    radius = in.read_float_be();
  }
  // With both sizes at most 100000 the casts to int below are sound. One byte per cell has to be
  // left; a grid of 0 rows gets past this and is refused by celtic_make_grid.
  if (rows > kMostCelticCells || columns > kMostCelticCells || std::uint64_t(rows) * columns != in.left() ||
      !std::isfinite(radius))
    return report_message("!bad value for parameter");
  // The file means rings of width 2, whatever the wheel says, and celtic_make_grid takes the step
  // from celtic_grid when it is given none.
  const Kept<double> users_step(celtic_grid.ring_step, 2);
  if (!celtic_make_grid(int(columns), int(rows), shape, radius)) return;
  // Set afterwards because celtic_make_grid chooses a kind itself, which would turn "AGrd" into
  // "Grid".
  celtic_grid.kind = kind;
  celtic_grid.affine = affine;
  for (int i = 0; i < int(celtic_grid.cells.size()); ++i) read_cell_byte(i, in.read_byte());
}

/// The design that the file replaces, until it is the link.
std::optional<CelticGridState> before_file;

void show_design(const CelticGridState& design) {
  // The design brings the number it had when it was put away. Counting on from the present one
  // keeps the generation growing, so that an old grid shown again still counts as new.
  const int generation = celtic_grid.generation;
  celtic_grid = design;
  celtic_grid.generation = generation + 1;
  celtic_discard_paths();
  celtic_show_new_grid();
}

// A design that came with a file goes with its link when `undo` brings the one before back, unless somebody has drawn
// on it since.

struct Design {
  CelticGridState put_away;  ///< while another one is on the board
};
// Goes with a copy of a link: which design was on the board, and whether it was to be saved with
// that link.
struct LinksDesign {
  std::shared_ptr<Design> design;
  bool saved;
};
std::shared_ptr<Design> on_board = std::make_shared<Design>();
std::vector<CelticCell> cells_as_brought;

// To be called when celtic_grid already holds the new design, with the old one in `before`: the
// cells noted here are what later shows whether somebody has drawn.
void put_away(const CelticGridState& before, std::shared_ptr<Design> next) {
  on_board->put_away = before;
  on_board = std::move(next);
  cells_as_brought = celtic_grid.cells;
}
// A design meant for every link outlives this one.
void leave_design() {
  if (celtic_grid.saving == CelticSaving::PresentLink) celtic_grid.saving = CelticSaving::NoLink;
}
std::any copy_design() {
  return LinksDesign{on_board, link_has_design()};
}
void take_up_design(const std::any& copy, int first_bead) {
  const auto& [design, saved] = std::any_cast<const LinksDesign&>(copy);
  if (first_bead > 0) return;
  // Relies on the order of CelticSaving: NoLink rises to PresentLink, and EveryLink stays.
  if (design == on_board && saved) celtic_grid.saving = std::max(celtic_grid.saving, CelticSaving::PresentLink);
  if (design == on_board || celtic_grid.cells != cells_as_brought) return;
  // Copied first, since show_design overwrites the grid that then has to be put away in the Design
  // leaving the board.
  const CelticGridState before = celtic_grid;
  show_design(design->put_away);
  put_away(before, design);
}

/// Whatever is wrong with the design, the rest of the file is read on.
bool celtic_read_section(ByteReader& in) {
  // When links are joined, the design already there wins over the one in the file.
  if (link_is_set_aside || (load_state.joins && link_has_design())) return true;
  // Also the sign for the hooks that this load has brought a section.
  before_file = celtic_grid;
  // Only compared, never stored: celtic_grid.kind is a view, so the constants are passed on rather
  // than this piece of the input.
  const std::string_view tag = in.take(4);
  if (tag == kCelticMesh)
    celtic_read_mesh_cells(in);
  else if (tag == kCelticRectangle || tag == kOldRectangle)
    celtic_read_grid(in, kCelticRectangle);
  else if (tag == kCelticShaped || tag == kCelticAffine)
    celtic_read_grid(in, tag == kCelticShaped ? kCelticShaped : kCelticAffine);
  else
    report_messagef("!Unknown file format in CELT section, skipping %d bytes.\n", int(in.left()));
  return true;
}

}  // namespace

void register_celtic_section() {
  register_knot_section({"CELT", celtic_read_section, celtic_write_section});
  register_belonging({.forget = leave_design, .copy = copy_design, .add = take_up_design});
  // Without this, a file that has no section would make the hooks act on the grid kept from an
  // earlier load.
  before_load_hooks.add(0, [] { before_file.reset(); });
  after_load_hooks.add(0, [] {
    if (!before_file) return;
    if (celtic_grid.cells != before_file->cells) ++belonging_edits;  // the same link may come with another design
    put_away(*before_file, std::make_shared<Design>());
    celtic_show_new_grid();
    if (!load_state.zoom) zoom_out_to_link();  // as when it was copied
  });
  // By now the grid may be the one from the file, even if the failure came from another part of
  // it.
  failed_load_hooks.add(0, [] {
    if (before_file) show_design(*before_file);
  });
}

}  // namespace vortikal
