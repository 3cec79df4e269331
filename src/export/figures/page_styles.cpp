/*
 * Keeps the styles of what surrounds the strands on a PostScript page and writes it: background,
 * clip paths and frame, discs of tangle holders and the name. The option functions change state
 * shared by the whole file; the writers and the functions that enlarge a figure's extent read it
 * later. Extents must be gathered before the drawing is placed on the page, and must allow for the
 * same radii and line widths that the writers put out. Most coordinates go out in units of the
 * link, so the definitions of toPS and psScale have to come earlier in the output.
 */
#include "export/figures/page_styles.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "command/options.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/integrators.h"
#include "export/figures/postscript_options.h"
#include "export/models/surface.h"
#include "knotio/objects/file_names.h"
#include "render/appearance/colour.h"
#include "render/appearance/component_colours.h"
#include "tangle/holders/holders.h"
#include "tangle/holders/placed_tangles.h"

namespace vortikal {

namespace {

// One closed outline or one circle. Points and centre are stored as the view turned them when the
// option was given, so turning the view or moving the link later doesn't change them.
struct PsPathRecord {
  std::vector<Vector3> points;  // empty: a circle
  Vector3 centre;
  double radius = 0;
  Colour colour;
  double line_width = 0.1;  // in units of the link
};
// Indexed by PagePath. An empty list means that there is no such path; a list holds either a
// single circle or the outlines of components.
std::array<std::vector<PsPathRecord>, 3> page_paths;

struct PageColours {
  Colour fill{1, 0, 0}, even_odd_fill{0, 1, 0}, circle{0, 0, 0};
  Colour page_box{-1, 0, 0}, page_box_outline{0, 0, 0};  // not drawn with a negative red
  // The circle behind the link has the radius factor * link radius + addend: with these values a
  // link of radius 10 gets 11.22.
  double circle_factor = 1.02, circle_addend = 1.02;
};
PageColours colours;

/// Lists that are used in turn, by the number of the holder.
struct TangleHolderStyles {
  // The lists below must never become empty, since in_turn divides by their size. Each starts with
  // one entry, and the option replaces a list only when at least one word follows its name.
  bool shown = false;
  std::vector<Colour> colours{{0, 0, 0}};
  std::vector<std::optional<Colour>> fills{std::nullopt};
  std::vector<double> line_widths{0.22}, dashes{0}, scales{1};
};
TangleHolderStyles holders;

/// A colour word, or three numbers; nothing after a message.
std::optional<Colour> read_colour(const CommandWords& line, int argument) {
  // Counts the words from the argument to the end of the line: with argument 3 and five words on
  // the line it is 3, which may be an RGB triple.
  const int words = line.count() - argument + 1;
  if (words == 3 && line.numeric(argument, argument + 2))
    return Colour{line.real(argument), line.real(argument + 1), line.real(argument + 2)};
  if (words != 1) {
    report_message("!badly formed colour, use either a colour name or a RGB triple");
    return {};
  }
  const std::optional<ColourSpec> spec = parse_colour_spec(line.word(argument));
  return spec ? std::optional(spec->colour) : std::nullopt;
}

// Clip paths and frame.

/// In place of another circle, whose colour and line width it keeps.
PsPathRecord circle(const std::vector<PsPathRecord>& old, const Vector3& centre, double radius,
                    const CommandWords& line) {
  // The third word scales the radius and the fourth is added: a radius of 10 with the words 1.1
  // and 2 gives 13. Without a third word the factor is 1.
  PsPathRecord piece;
  // The copy brings colour and line width along, and its empty list of points keeps the new piece
  // a circle. After outlines of components the defaults apply instead.
  if (!old.empty() && old[0].points.empty()) piece = old[0];
  piece.centre = centre;
  piece.radius = radius * (line.count() >= 3 ? line.real(3) : 1) + line.real(4);
  return piece;
}
std::vector<PsPathRecord> component_paths() {
  const ViewFrame seen;
  std::vector<PsPathRecord> paths;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (c.hidden()) continue;
    PsPathRecord& path = paths.emplace_back();
    for (int b = c.first; b <= c.last; ++b) path.points.push_back(seen(link.position[b]));
    path.colour = tube_colour(k);
    // An own radius of 0 means that the component has none, so the general one is taken.
    path.line_width = own_radius(c) != 0 ? own_radius(c) : par.sradius;
  }
  return paths;
}

/// Of the beads, from the line through the origin on which the viewer looks.
double largest_distance_from_middle() {
  const ViewFrame seen;
  double largest = 0;
  for (int b = 0; b < link.bead_count; ++b) {
    const Vector3 p = seen(link.position[b]);
    // Depth doesn't count: a bead seen at (3, 4, 9) lies 5 away. Without beads the result stays 0.
    largest = std::max(largest, std::hypot(p.x, p.y));
  }
  return largest;
}

void write_point(OutputFile& file, const Vector3& p, const char* operation) {
  file.printf("%f %f toPS %s", p.x, p.y, operation);
}
void write_points(OutputFile& file, const std::vector<Vector3>& points) {
  // The first point is recognised by its address, so the loop must go by reference; a copy would
  // never match and the path would lack its moveto. An empty list writes nothing.
  for (const Vector3& p : points) write_point(file, p, &p == points.data() ? "moveto\n" : "lineto\n");
}

// Background.

void write_box(OutputFile& file, double line_width, const Colour& colour, const char* operation) {
  // The corners are the bbox_ names defined in the output, already in points, so neither they nor
  // the line width pass through psScale. The gsave and grestore keep colour, width and a clip in
  // the operation from reaching what follows.
  file.printf("\ngsave %g setlinewidth %f %f %f setrgbcolor\n", line_width, colour.red, colour.green, colour.blue);
  file.printf(
      "newpath\nbbox_llx bbox_lly moveto\nbbox_urx bbox_lly lineto\nbbox_urx bbox_ury lineto\n"
      "bbox_llx bbox_ury lineto\nclosepath\n%s\ngrestore\n\n",
      operation);
}
// The components go into one common path, so that eofill can leave open the regions where they
// overlap an even number of times. Unlike the paths of the page, this one follows the link and the
// view at the time of writing.
void write_link_fill(OutputFile& file) {
  const ViewFrame seen;
  const bool fill = postscript_options.fancy & kFillPart, even_odd = postscript_options.fancy & kEvenOddPart;
  file.write("\nnewpath\n\n");
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    if (c.hidden()) continue;
    for (int b = c.first; b <= c.last; ++b)
      write_point(file, seen(link.position[b]), b == c.first ? "moveto\n" : "lineto\n");
    if (c.closed) file.write("closepath\n\n");
  }
  // What isn't wanted stands behind a %, for those who edit the file.
  const auto mark = [](bool wanted) { return wanted ? ' ' : '%'; };
  // Painting uses up the current path. When both fills are wanted, gsave and grestore therefore
  // save it for eofill, which paints over the first fill; with one fill alone these two lines get
  // the %.
  const Colour &a = colours.fill, &b = colours.even_odd_fill;
  file.printf("%c gsave\n%c %f %f %f setrgbcolor fill\n%c grestore\n", mark(fill && even_odd), mark(fill), a.red,
              a.green, a.blue, mark(fill && even_odd));
  file.printf("%c %f %f %f setrgbcolor eofill\n", mark(even_odd), b.red, b.green, b.blue);
}

void show_drawn_parts() {
  const std::pair<int, const char*> parts[] = {{kPageBoxPart, "bbox "},
                                               {kCirclePart, "circle "},
                                               {kFillPart, "fill "},
                                               {kEvenOddPart, "eofill "},
                                               {kKnotPart, "knot "}};
  output_text("drawing: ");
  for (const auto& [bit, name] : parts)
    if (postscript_options.fancy & bit) output_text(name);
  output_text("\n");
}

// Tangle holders.

template <class Entry>
const Entry& in_turn(const std::vector<Entry>& list, std::size_t holder) {
  // With three entries, holder 4 takes entry 1, counted from 0. The list must not be empty.
  return list[holder % list.size()];
}
/// Those that a template has filled, then the open ones, as the view turns them.
std::vector<PlacedTangleHolder> shown_holders() {
  // The position in this list is the number that picks the styles. Extent, fills and outlines each
  // call this function, so a disc gets the same scale in all three as long as the holders don't
  // change in between.
  if (!holders.shown) return {};
  const ViewFrame seen;
  std::vector<PlacedTangleHolder> discs = tangleHolderForDisplay();
  // A holder for which no frame is found is left out, and those after it move up by one in the
  // turn of the styles.
  for (const TangleHolder& holder : tangle_holders)
    if (const auto frame = holder_frame(holder, link.position)) discs.push_back({frame->radius, frame->centre});
  for (PlacedTangleHolder& disc : discs) disc.centre = seen(disc.centre);
  return discs;
}

// Each word is a colour by itself, so RGB triples can't be given here. A word that is no colour
// yields an entry without one, which leaves that disc unfilled; the capture holds back messages
// about it.
std::vector<std::optional<Colour>> read_colours(const CommandWords& line) {
  const OutputCapture silence;
  std::vector<std::optional<Colour>> list;
  for (int i = 3; i <= line.count(); ++i) {
    const std::optional<ColourSpec> spec = parse_colour_spec(line.word(i));
    list.push_back(spec ? std::optional(spec->colour) : std::nullopt);
  }
  return list;
}
// The numbers start at the third word, after the name of the list. The caller makes sure that
// there is at least one.
std::vector<double> read_numbers(const CommandWords& line) {
  std::vector<double> numbers;
  for (int i = 3; i <= line.count(); ++i) numbers.push_back(line.real(i));
  return numbers;
}

/// A list of the tangle holders' styles: what messages call an entry, and how it is read.
struct HolderList {
  const char* name;
  CommandHandler read;
};
void read_holder_colours(const CommandWords& line) {
  // An outline needs some colour, so a word that can't be read becomes the default Colour rather
  // than an empty entry as for fills.
  holders.colours.clear();
  for (const auto& colour : read_colours(line)) holders.colours.push_back(colour.value_or(Colour{}));
}
constexpr HolderList kColours{"colour", read_holder_colours};
constexpr HolderList kFills{"colour", [](const CommandWords& line) { holders.fills = read_colours(line); }};
constexpr HolderList kWidths{"line width", [](const CommandWords& line) { holders.line_widths = read_numbers(line); }};
constexpr HolderList kScales{"scale", [](const CommandWords& line) { holders.scales = read_numbers(line); }};
constexpr HolderList kDashes{"line dash", [](const CommandWords& line) { holders.dashes = read_numbers(line); }};
constexpr OptionWord<HolderList> kHolderLists[] = {
    {"colour", kColours}, {"color", kColours}, {"fillcolour", kFills}, {"fillcolor", kFills}, {"linewidth", kWidths},
    {"width", kWidths},   {"scale", kScales},  {"linedash", kDashes},  {"dash", kDashes}};

// Options of the paths. Colour and line width are those of the frame, whichever path is named.

using PagePieces = std::vector<PsPathRecord>;
PagePieces& frame_pieces() {
  return page_paths[std::size_t(PagePath::Frame)];
}
void path_as_circle(PagePieces& pieces, const CommandWords& line) {
  // The old pieces are read before the assignment replaces them, which is how colour and width
  // survive. The radius is measured now and doesn't follow the link afterwards.
  pieces = {circle(pieces, kOrigin, largest_distance_from_middle(), line)};
}
void path_from_link(PagePieces& pieces, const CommandWords&) {
  // After the message the earlier pieces stay as they were.
  if (link.component_count == 0 || link.bead_count < 3 || par.HVA) return report_message("!current knot not suitable");
  pieces = component_paths();
}
void path_from_sphere(PagePieces& pieces, const CommandWords& line) {
  // The centre has to be turned into the view here; the origin used for the plain circle stays
  // where it is under any turn.
  pieces = {circle(pieces, ViewFrame()(utility_sphere.centre), utility_sphere.radius, line)};
}
void set_frame_colour(PagePieces&, const CommandWords& line) {
  // Colour and width are stored in the pieces themselves, so there is nowhere to put them before a
  // frame exists.
  if (frame_pieces().empty()) return report_message("!there is no frame yet");
  if (const auto colour = read_colour(line, 3))
    for (PsPathRecord& piece : frame_pieces()) piece.colour = *colour;
}
void set_frame_width(PagePieces&, const CommandWords& line) {
  if (line.count() < 3) return report_message("!needs the width");
  if (frame_pieces().empty()) return report_message("!there is no frame yet");
  for (PsPathRecord& piece : frame_pieces()) piece.line_width = line.real(3);
}
constexpr OptionWord<void (*)(PagePieces&, const CommandWords&)> kPathOptions[] = {
    {"circle", path_as_circle},    {"path", path_from_link},     {"plpath", path_from_link},
    {"sphere", path_from_sphere},  {"colour", set_frame_colour}, {"color", set_frame_colour},
    {"linewidth", set_frame_width}};

}  // namespace

// The clip and eoclip paths gather their pieces in one path and apply one operator at the end,
// with no gsave, so the clipping holds for what is written after it. A frame strokes its pieces
// one at a time, each with its own width and colour, between gsave and grestore.
void write_page_path(OutputFile& file, PagePath which) {
  // In the order of PagePath, whose value is the index. For the two clip paths the name is also
  // the PostScript operator that gets written.
  static const char* const names[] = {"clip", "frame", "eoclip"};
  const char* const name = names[int(which)];
  const bool frame = which == PagePath::Frame;
  const std::vector<PsPathRecord>& pieces = page_paths[std::size_t(which)];
  if (pieces.empty()) return;
  file.printf("\n\n%% %s begin\n\n%s", name, frame ? "gsave\n\n" : "\nnewpath\n\n");
  for (const PsPathRecord& piece : pieces) {
    if (frame)
      file.printf("%f psScale mul setlinewidth %f %f %f setrgbcolor\n\nnewpath\n", piece.line_width, piece.colour.red,
                  piece.colour.green, piece.colour.blue);
    // toPS leaves the centre on the stack in points, and psScale brings the radius to points as
    // well. The two steps after this write nothing for a circle, as it has no points.
    if (piece.points.empty())
      file.printf("%f %f toPS %f psScale mul 0 360 arc\n", piece.centre.x, piece.centre.y, piece.radius);
    write_points(file, piece.points);
    if (!piece.points.empty()) file.write("closepath\n");
    if (frame) file.write("\nstroke\n\n");
  }
  // The positional %1$s uses the one argument twice, as the operator and in the closing comment.
  file.printf(frame ? "grestore\n\n%% %s end\n\n" : "\n%1$s\n\n%% %1$s end\n\n", name);
}

void page_path_option(PagePath which, const CommandWords& line) {
  PagePieces& pieces = page_paths[std::size_t(which)];
  const std::string& word = line.word(2);
  // Clearing the frame also drops its colour and line width, so a circle set afterwards starts
  // from the defaults.
  if (word == "off") return pieces.clear();
  if (const auto* change = find_option(kPathOptions, word)) return (*change)(pieces, line);
  report_messagef("!unknown option `%s', use one of: circle path plpath sphere colour linewidth", word.c_str());
}

void fancy_option(const CommandWords& line) {
  static int notes = 0;
  if (notes++ < 3) output_text("  *** Note: this psoption is experimental, usage may change without notice\n");
  const std::string& word = line.word(2);
  if (word == "draw") {
    // The number is a sum of the bits of the parts and replaces the earlier choice. Without it the
    // command just shows what is drawn.
    if (line.count() >= 3) postscript_options.fancy = round_to_int(line.real(3));
    return show_drawn_parts();
  }
  if (word == "circle" && line.word(3) == "size") {
    // Factor and addend are changed together, so both numbers must be there; with fewer words the
    // present values are printed. The word circle without size goes on to the colours below.
    if (line.count() >= 5)
      std::tie(colours.circle_factor, colours.circle_addend) = std::pair(line.real(4), line.real(5));
    return output_textf("circle radius = %f * link_radius + %f\n", colours.circle_factor, colours.circle_addend);
  }
  static constexpr OptionWord<Colour PageColours::*> kParts[] = {{"fill", &PageColours::fill},
                                                                 {"eofill", &PageColours::even_odd_fill},
                                                                 {"circle", &PageColours::circle},
                                                                 {"bbox", &PageColours::page_box},
                                                                 {"obbox", &PageColours::page_box_outline}};
  // A word that names no part is passed over without a message.
  const auto* part = find_option(kParts, word, match_whole);
  if (!part) return;
  const std::optional<Colour> colour = read_colour(line, 3);
  if (!colour) return;
  // Three numbers are taken as they are, so -1 0 0 for bbox or obbox switches that part of the
  // page box off.
  colours.*(*part) = *colour;
  if (par.verbose)
    output_textf("%s colour set to (%f, %f, %f)\n", word.c_str(), colour->red, colour->green, colour->blue);
}

std::string name_below_figure() {
  // Type smaller than 0.1 points counts as no label.
  if (!postscript_options.name_label || par.psfscale < 0.1) return {};
  // A file that was loaded as its mirror image, or reflected since, is called so.
  const std::string file = string_replace_all(link_file_name.substr(link_file_name.rfind('/') + 1), "_", ".");
  return !link.name.empty() && file == link.name + "*" ? file : link.name;
}
void write_name_label(OutputFile& file, const PagePlace& place) {
  const std::string name = name_below_figure();
  if (name.empty()) return;
  file.printf("\ngsave 0 setgray\n%s %f scalefont setfont\n", find_font(postscript_options.font, name).c_str(),
              par.psfscale);
  // The start is the middle of the box, already in points. Half the string's width is then taken
  // off to the left and one type size downwards: a name 40 wide in size 12 moves by (-20, -12).
  file.printf("%f %f moveto (%s) dup\nstringwidth pop -2 div %f -1 mul rmoveto show\ngrestore\n\n",
              (place.left + place.right) / 2, place.label_top, postscript_string(name).c_str(), par.psfscale);
}

// Half of a stroke's width lies outside its line: a circle of radius 10 and width 0.4 reaches
// 10.2. Clip paths paint nothing and don't enlarge the extent.
void add_frame(FigureExtent& extent) {
  for (const PsPathRecord& piece : page_paths[std::size_t(PagePath::Frame)]) {
    if (piece.points.empty()) extent.add(piece.centre, piece.radius + piece.line_width / 2);
    for (const Vector3& p : piece.points) extent.add(p, piece.line_width / 2);
  }
}
void add_background(FigureExtent& extent) {
  const ViewFrame seen;
  // A fill ends at the lines between the beads, so these need no margin. The page box isn't
  // counted, as it is drawn from the finished bounding box.
  if (postscript_options.fancy & (kFillPart | kEvenOddPart))
    for_each_shown_bead([&](int b, int) { extent.add(seen(link.position[b])); });
  if (postscript_options.fancy & kCirclePart) {
    const Extent whole = knot_bbox_centroid_radius();
    // This must stay the same formula as in do_ps_background, which builds the radius from
    // VX_linkrad in the output; otherwise the circle could be cut off by the box.
    extent.add(seen(whole.centroid), colours.circle_factor * whole.radius + colours.circle_addend);
  }
}
// Later parts cover earlier ones: the page box comes first, then the circle, then the fill of the
// link.
void do_ps_background(OutputFile& file) {
  const int parts = postscript_options.fancy;
  if (par.pszinfo) file.write("\n% Begin mergeinclude\n\n");
  file.write("\n\n% Begin background\n\n");
  if (parts & kPageBoxPart) {
    if (colours.page_box.red >= 0) write_box(file, 0, colours.page_box, "fill");
    // The clip leaves visible just the inner half of the line, 2 of its 4 points, so the outline
    // stays within the box.
    if (colours.page_box_outline.red >= 0) write_box(file, 4, colours.page_box_outline, "clip stroke");
  }
  if (parts & kCirclePart) {
    const Colour& c = colours.circle;
    file.printf("\ngsave\n%f %f %f setrgbcolor\nnewpath\nVX_xcofm VX_ycofm toPS moveto\n", c.red, c.green, c.blue);
    // The arithmetic is left to the interpreter: VX_linkrad times the factor plus the addend, in
    // units of the link, then times psScale. The VX_ names must be defined before this point of
    // the output.
    file.printf("VX_xcofm VX_ycofm toPS VX_linkrad %f mul %f add psScale mul 0 360 arc fill\ngrestore\n\n",
                colours.circle_factor, colours.circle_addend);
  }
  if (parts & (kFillPart | kEvenOddPart)) write_link_fill(file);
  file.write("\n\n% End background\n\n");
  if (par.pszinfo) file.write("\n% End mergeinclude\n\n");
}

void tangle_holder_option(const CommandWords& line) {
  const std::string& word = line.word(2);
  if (word == "init") {
    // This also switches the holders off, as shown starts out false.
    holders = {};
    return;
  }
  if (word == "none" || word == "no" || word == "off") {
    holders.shown = false;
  } else if (word == "yes" || word == "on") {
    holders.shown = true;
  } else if (!word.empty()) {
    // Setting a list doesn't switch the holders on; that takes a separate on or yes. Without any
    // word the function goes straight to the status line.
    const HolderList* list = find_option(kHolderLists, word, match_whole);
    if (!list || line.count() < 3)
      return report_messagef(
          "!unknown option `%s', choose from:\n     init|on|off\n     colour COLOUR1 COLOUR2 ...\n"
          "     linewidth|width LINEWIDTH1 LINEWIDTH2 ...\n     linedash|dash LINEDASH1 LINEDASH2 ...\n"
          "     scale SCALE1 SCALE2 ...\n     fillcolour COLOUR1 COLOUR2 ...",
          word.c_str());
    list->read(line);
    // The option and the name of the list are the first two words, so the rest are entries.
    const int count = line.count() - 2;
    output_textf("using %d %s%s\n", count, list->name, count >= 2 ? "s" : "");
  }
  output_textf("tholder output is ... %s\n", holders.shown ? "on" : "off");
}

// The outline adds half its width: radius 2 with scale 1.5 and width 0.22 reaches 3.11. The
// absolute value keeps a negative scale from shrinking the extent.
void add_tangle_holders(FigureExtent& extent) {
  const std::vector<PlacedTangleHolder> discs = shown_holders();
  for (std::size_t h = 0; h < discs.size(); ++h)
    extent.add(discs[h].centre,
               std::fabs(discs[h].radius * in_turn(holders.scales, h)) + in_turn(holders.line_widths, h) / 2);
}
void write_tangle_holder_fills(OutputFile& file) {
  const std::vector<PlacedTangleHolder> discs = shown_holders();
  const bool wanted =
      std::any_of(holders.fills.begin(), holders.fills.end(), [](const auto& fill) { return bool(fill); });
  if (discs.empty() || !wanted) return;
  // tholderFill takes radius, x, y and the colour, the last on top of the stack. The origin moves
  // to the centre, and 3 2 roll brings the radius above the two zeros, as arc expects it.
  file.write(
      "\n\n% Tangle holders\n\n/tholderFill {\n  gsave\n  setrgbcolor\n  0 setlinewidth\n  toPS translate\n"
      "  psScale mul 0 0 3 2 roll 0 360 arc closepath fill\n  grestore\n} def\n\n");
  // The number h counts unfilled discs too, so that fills and scales stay in step with those of
  // the outlines.
  for (std::size_t h = 0; h < discs.size(); ++h)
    if (const std::optional<Colour>& fill = in_turn(holders.fills, h))
      file.printf("%f  %f %f  %f %f %f tholderFill\n", discs[h].radius * in_turn(holders.scales, h), discs[h].centre.x,
                  discs[h].centre.y, fill->red, fill->green, fill->blue);
  file.write("\n\n");
}
void write_tangle_holder_outlines(OutputFile& file) {
  const std::vector<PlacedTangleHolder> discs = shown_holders();
  if (discs.empty()) return;
  // The dash is on top of the stack. Above 0 it sets dashes and gaps of that one length, while 0
  // leaves the line solid; gsave keeps the pattern from the next holder. Dash, width and radius
  // are in units of the link.
  file.write(
      "\n\n% Tangle holders\n\n/tholder {\n  gsave\n  dup /tholderDash exch def\n"
      "  0 gt {[tholderDash psScale mul] 0 setdash} if\n  psScale mul setlinewidth\n  setrgbcolor\n"
      "  toPS translate\n  psScale mul 0 0 3 2 roll 0 360 arc closepath stroke\n  grestore\n} def\n\n");
  for (std::size_t h = 0; h < discs.size(); ++h) {
    const Colour& colour = in_turn(holders.colours, h);
    file.printf("%f  %f %f  %f %f %f  %f %f tholder\n", discs[h].radius * in_turn(holders.scales, h), discs[h].centre.x,
                discs[h].centre.y, colour.red, colour.green, colour.blue, in_turn(holders.line_widths, h),
                in_turn(holders.dashes, h));
  }
  file.write("\n\n");
}

// The choice of drawn parts and the label's settings lie in postscript_options and are not reset
// here.
void reset_page_styles() {
  page_paths = {};
  colours = {};
  holders = {};
}

}  // namespace vortikal
