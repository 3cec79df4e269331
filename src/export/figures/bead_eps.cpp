/*
 * Turns the shown beads and cylinders into an EPS figure of discs and straight pieces. PL_output
 * collects the pieces in view coordinates, measures how far they reach, finds their place on the
 * page, sorts them from far to near if par.pssort is set, and then writes them. All these steps
 * share the list in Figure, and its order is the order of painting. Beads have to be collected
 * before cylinders, because the sorting looks up the pieces of the beads while it goes through
 * those of the cylinders.
 */
#include "export/figures/bead_eps.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "command/command.h"
#include "command/lending.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "export/figures/depth_order.h"
#include "export/figures/figure.h"
#include "export/figures/page_styles.h"
#include "export/figures/postscript_options.h"
#include "export/models/surface.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/draw/beads.h"

namespace vortikal {

namespace {

/// In the directions of the view. A disc has its centre in `a`.
struct Piece {
  const char* procedure;  // bd a bead, cc the far end of a cylinder, uc its other pieces
  int component;
  Vector3 a, b;
  int first_bead, next_bead;  // what it joins; a bead is the first

  bool is_bead() const { return procedure[0] == 'b'; }
};

double stick_radius(int component) {
  return cylinder_radius(link.component[component]);
}

struct Figure {
  ViewFrame seen;
  // Each layer mode switches off the other kind; any other drawing mode leaves both on.
  bool beads = knot_drawing_mode != kCylinderLayer, cylinders = knot_drawing_mode != kBeadLayer;
  std::vector<Piece> pieces;
};

/// Cuts a cylinder into equal pieces below the limit, by halving. Pieces much shorter than wide would help nobody,
/// nor would thousands that lie over each other because the cylinder is seen end on.
void xxx_draw_cylinder(std::vector<Piece>& pieces, Piece piece, double length) {
  const Vector3 a = piece.a, b = piece.b;
  const double limit = std::max(par.pssdl, par.cradius / 4);
  // The cap follows the length seen in the picture, so a cylinder seen end on gets the lowest cap
  // of 32 pieces, however deep it is.
  const double most = std::clamp(4 * std::hypot(b.x - a.x, b.y - a.y) / limit, 32.0, 4096.0);
  // The count stays a power of two. For length 1 and limit 0.2 it goes 1, 2, 4, 8, since 1/4 is
  // still too long and 1/8 is not. A piece exactly as long as the limit is halved once more.
  int count = 1;
  while (length / count >= limit && count < most) count *= 2;
  for (int i = 0; i < count; ++i) {
    piece.a = vec_lerp(a, b, double(i) / count), piece.b = vec_lerp(a, b, double(i + 1) / count);
    pieces.push_back(piece);
    // Only the piece at `a`, the far end, keeps the procedure that was passed in.
    piece.procedure = "uc";
  }
}

/// How far a cylinder comes out in front of the beads in it.
double bead_cover(int component) {
  return std::max(stick_radius(component) - par.bradius, 0.0);
}

/// The far end begins at the surface of its bead, in front of it; the near end lies behind the other bead. A cylinder
/// that is thicker than the beads runs through both.
void add_cylinder(Figure& figure, int component, int i, int j) {
  const double length = vec_dist(link.position[i], link.position[j]);
  // Two beads at one point give no direction, and the division by the length below would fail.
  if (length == 0) return;
  Vector3 far = figure.seen(link.position[i]), near = figure.seen(link.position[j]);
  // z grows towards the viewer, so the smaller z is the far end. The bead numbers i and j aren't
  // swapped along; sort_pieces treats both alike.
  if (far.z > near.z) std::swap(far, near);
  far.z -= 2.5e-8;  // between beads at one depth rounding would lift some pieces over them
  // The part cut away lies at the far bead. With length 1 and bead radius 0.25 the visible part is
  // 0.8, so the cylinder begins 0.2 from the centre of the far bead. Beads closer together than
  // 0.8 of the radius leave a single piece of no length at the near bead.
  const double visible =
      figure.beads && bead_cover(component) == 0 ? std::max(length - 0.8 * par.bradius, 0.0) : length;
  xxx_draw_cylinder(figure.pieces, {"cc", component, vec_lerp(near, far, visible / length), near, i, j}, visible);
}

// The beads go into the list first. sort_pieces needs this, and in an unsorted figure it paints
// the cylinders over the beads.
void xxx_output_beads_and_cylinders(Figure& figure) {
  std::vector<ComponentRecord> parts;
  for (int k = 0; k < link.component_count; ++k) parts.push_back(shown_part(link.component[k]));
  if (figure.beads) {
    output_text("Writing raw beads ... ");
    for_each_shown_bead([&](int b, int k) {
      if (par.HVA || b <= parts[k].last) figure.pieces.push_back({"bd", k, figure.seen(link.position[b]), {}, b, b});
    });
  }
  if (!figure.cylinders) return;
  output_text("Done!\nWriting raw cylinders ... ");
  for_each_shown_cylinder([&](int i, int next, int k) {
    if (par.HVA || i <= last_cylinder(parts[k])) add_cylinder(figure, k, i, next);
  });
}

double piece_key(const Piece& piece) {
  return 400 * (piece.is_bead() ? piece.a.z : (piece.a.z + piece.b.z) / 2) + 400;
}

void sort_pieces(std::vector<Piece>& pieces) {
  DepthOrder order;
  // For each bead the number of its piece, or -1 when it isn't drawn, as in a figure of cylinders
  // alone.
  std::vector<int> bead_piece(link.bead_count, -1);
  for (int i = 0; const Piece& piece : pieces) {
    const int number = i++;
    order.add(piece_key(piece));
    if (piece.is_bead()) {
      bead_piece[piece.first_bead] = number;
      // A disc is compared as a square. Normally the square lies inside the disc: for radius 1
      // half its side is 0.707 and its corners lie on the circle. Under thicker cylinders it
      // encloses the disc instead.
      const double r = par.bradius * (bead_cover(piece.component) > 0 ? 1 : std::sqrt(0.5));
      const Vector3 &c = piece.a, x{r, 0, 0}, y{0, r, 0};
      order.add_quad(c - x - y, c + x - y, c + x + y, c - x + y);
    } else {
      const Vector3 cover{0, 0, bead_cover(piece.component)};
      // The band runs along the axis, lifted by as much as the cylinder comes out in front of its
      // beads.
      order.add_band(piece.a + cover, piece.b + cover, stick_radius(piece.component));
      if (cover.z == 0) continue;
      for (int bead : {piece.first_bead, piece.next_bead})  // they lie inside, however it slopes
        if (bead_piece[bead] >= 0) order.set_nearer(number, bead_piece[bead]);
    }
  }
  // The order refers to positions in the old list, so the pieces are copied to a new one before
  // the old one is replaced.
  std::vector<Piece> sorted;
  for (int i : order.order()) sorted.push_back(pieces[i]);
  pieces = std::move(sorted);
}

/// The procedures bd, cc and uc of every component.
bool write_procedures(OutputFile& file, double scale) {
  if (par.ccmode != kOwnColours) {
    if (!write_prolog_file(file, "ps/balls-n-sticks.ps")) return false;
    file.write(
        "% The following are provided for convenience if you want to\n"
        "% customize the appearance of different beads.\n\n");
    for (int i = 0; i < link.component_count; ++i) {
      // With radii of their own, the procedures of each component set cylR again at every call,
      // because components alternate in the data and share that one name.
      const std::string radius = component_radii ? text_printf("/cylR %f def ", scale * stick_radius(i)) : "";
      file.printf("/bd%d {bd} def\n/cc%d {%scc} def\n/uc%d {%suc} def\n", i, i, radius.c_str(), i, radius.c_str());
    }
    file.write("\n % End bd definitions\n\n");
    return true;
  }
  const std::optional<std::string> pattern = read_whole_file(find_file_or_complain("ps/beads-n-cyls.ps", FileUse::Own));
  if (!pattern) return false;
  for (int i = 0; i < link.component_count; ++i) {
    const Colour c = cylinder_colour(i);
    // The pattern is a text with placeholders, filled in once for each component. Every round
    // starts from the untouched pattern, so nothing of the previous component remains.
    std::string text = string_replace_all(*pattern, "BLACK", "0 0 0 setrgbcolor\n");
    if (component_radii) text = string_replace_all(text, "cylR", text_printf("%f", scale * stick_radius(i)));
    text = string_replace_all(text, "WHITE", text_printf("%f %f %f setrgbcolor\n", c.red, c.green, c.blue));
    file.printf("\n%s\n", string_replace_all(text, "COMP", std::to_string(i)).c_str());
  }
  return true;
}

void write_pieces(OutputFile& file, const std::vector<Piece>& pieces, const PagePlace& place) {
  for (const Piece& piece : pieces) {
    file.printf("%.2f %.2f ", place.x(piece.a), place.y(piece.a));
    // A bead takes two numbers from the PostScript stack and a cylinder piece four, which the
    // procedures have to match.
    if (!piece.is_bead()) file.printf("%.2f %.2f ", place.x(piece.b), place.y(piece.b));
    file.printf("%s%d", piece.procedure, piece.component);
    if (par.pszinfo) file.printf(" %% Zpos %f", piece_key(piece));
    // The line must end here, since a Zpos comment would swallow whatever followed it.
    file.write("\n");
  }
}

bool write_figure(OutputFile& file, const Figure& figure, const PagePlace& place) {
  write_eps_header(file, file.path(), place);
  if (par.pszinfo) file.write("\n% Begin mergeinclude\n\n");
  const PostscriptOptions& options = postscript_options;
  file.printf("\n\n%% Begin definitions\n\n%% Page size: %s  %.0f x %.0f (in PostScript points)\n\n",
              postscript_comment(options.page_name).c_str(), options.page_width, options.page_height);
  file.printf("\n%% Scaled by %f\n/beadR %f def\n/cylR %f def\n\n", place.scale, place.scale * par.bradius,
              place.scale * par.cradius);
  write_page_definitions(file, place);
  if (!write_procedures(file, place.scale)) return false;
  file.write("% End definitions\n\n");
  if (par.pszinfo) file.write("\n% End mergeinclude\n\n");
  // Two states are saved. The inner one is restored after the pieces, which removes the clipping
  // before the label and the frame are drawn; the outer one is restored at the very end.
  file.write("\n\ngsave 1 setlinejoin\n\n% Begin data\n\ngsave\n");
  write_page_path(file, PagePath::Clip);
  write_pieces(file, figure.pieces, place);
  file.write("grestore\n");
  write_name_label(file, place);
  write_page_path(file, PagePath::Frame);
  file.write("% End data\n");
  file.write(par.badEPSF ? "grestore % showpage\n" : "grestore showpage\n");
  return true;
}

}  // namespace

bool PL_output(const std::string& file_name, const std::string& second_word) {
  const double limit = second_word.empty() ? par.pssdl : parse_value(second_word).real;
  // Written as a negation so that a value that is not a number is refused too.
  if (!(limit > 0)) {
    if (second_word.empty()) correct_parameter(&ParameterValues::pssdl, 0.2);  // so that the next figure works
    return report_failure("!bad value for subdivision limit");
  }
  // xxx_draw_cylinder reads the limit from par.pssdl, so it has to be in place before the pieces
  // are collected.
  const Kept pssdl(par.pssdl, limit);
  Figure figure;
  xxx_output_beads_and_cylinders(figure);
  if (nothing_to_write(figure.pieces.size())) return false;

  FigureExtent extent;
  for (const Piece& piece : figure.pieces) {
    const double radius = piece.is_bead() ? par.bradius : stick_radius(piece.component);
    extent.add(piece.a, radius);
    if (!piece.is_bead()) extent.add(piece.b, radius);
  }
  add_frame(extent);
  // The reach is 0 because the radii are already in the extent. The place is found before the
  // output file is opened, so a figure without extent opens none.
  const std::optional<PagePlace> place = place_on_page(extent, 0, FigureWriter::Beads);
  if (!place) return false;

  output_text(par.pssort ? "Done!\nSorting ... " : "Done!\n\n*** NOT sorting *** -- ");
  if (par.pssort) sort_pieces(figure.pieces);
  OutputFile file(file_name);
  if (!file || !write_figure(file, figure, *place) || !file.commit()) return false;
  // Beads aren't counted as fragments, only the pieces of cylinders.
  output_textf("Done!\nNumber of fragments = %d.\n", int(std::ranges::count(figure.pieces, false, &Piece::is_bead)));
  if (!quiet_figures) output_textf("PostScript written to `%s'.\n", file_name.c_str());
  return true;
}

}  // namespace vortikal
