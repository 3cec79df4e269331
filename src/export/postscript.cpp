/*
 * Turns the current view into a PostScript figure, as a list of fragments that are painted one
 * after another. Quad modes run a normal drawing with the draw function `postscript` or
 * `broken-postscript`, whose hook ps_emit_quad puts each quad into the shared collector; stroke
 * modes build curves straight from the beads. write_view then measures the fragments, places them
 * on the page, adds marks, sorts by depth and writes the file. That order matters: the place needs
 * the extent, and the marks need the scale of the place. Views with cylinders or beads go to
 * PL_output instead.
 */
#include "export/postscript.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "app/windows.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/crossing_search.h"
#include "dynamics/measures/info.h"
#include "export/bead_eps.h"
#include "export/figure.h"
#include "export/figure_order.h"
#include "export/page_styles.h"
#include "export/postscript_options.h"
#include "export/postscript_prolog.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/draw/display_functions.h"
#include "render/draw/draw_function.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

// The first runs before each quad of a broken surface. The second may be empty and is tested
// before use; when set, it replaces the ordinary drawing in a view of the four-dimensional layer
// alone.
Slot<void()> break_up_quad, spun_ps_emit_segments;
Slot<bool(std::array<Vector3, 4>&)> spin_plane_corners;

namespace {

/// Marks are this many points large.
constexpr double kMarkRadius = 5;

// Quads of the tubes.

/// The figure that is being drawn.
struct Collector {
  ViewFrame seen;
  std::vector<PsoutFragment> fragments;
  // In degrees. It stays as it is from quad to quad until PostScript_begin_polygon sets a new one
  // at the start of a ring.
  double hue = 0;
  // Of an open tube, whose ends have no quads of their own.
  int open_component = -1;
  // The first ring is filled from corner 0 of the first quads; the last one is refilled for each
  // new ring, so at the end it holds the far edge of the tube.
  std::vector<Vector3> first_ring, last_ring;
};
// Null except while write_view collects. The hooks do nothing then, so a drawing at another time
// leaves no trace.
Collector* collector = nullptr;

// Brightness grows with the part of the normal that points at the viewer. The clamp keeps it above
// 0, so faces turned away become nearly black and pow gets a positive base, and below 1. With
// psshade 0.5, a value of 0.25 becomes 0.5.
double shade_of(const Vector3& normal) {
  const double shade = std::clamp(normal.z * par.value, 1e-6, 0.99999);
  return par.psshade > 0 ? std::pow(shade, par.psshade) : shade;
}

/// Cuts a ring into quads; seen from outside it runs to the left.
void add_cap(const std::vector<Vector3>& ring) {
  const int n = int(ring.size());
  if (n < 3) return;
  // Three points about a third of the ring apart give a stable normal: 0, 4 and 8 for a ring of
  // 12. Its direction follows from the sense in which the ring runs.
  const Vector3 normal = vec_unit(vec_cross(ring[n / 3] - ring[0], ring[2 * n / 3] - ring[0]));
  if (par.psbackface && normal.z < 0) return;
  PsoutFragment f;
  f.component = collector->open_component;
  f.hue = collector->hue;
  f.shade.fill(shade_of(normal));
  // Works inwards from both ends of the list. A ring of 12 gives five quads, from 0, 1, 10, 11 to
  // 4, 5, 6, 7. With an odd number the last quad has two equal corners and is a triangle: 1, 2, 2,
  // 3 for a ring of 5.
  for (int i = 0, j = n - 1; j - i >= 2; ++i, --j) {
    f.corner = {ring[i], ring[i + 1], ring[j - 1], ring[j]};
    f.key = fragment_key(f);
    collector->fragments.push_back(f);
  }
}
void close_open_tube() {
  // The reset at the end makes a second call harmless, so callers needn't know whether a tube is
  // open.
  if (collector->open_component < 0) return;
  // Both rings were gathered in the same sense, but the two ends face opposite ways; without this
  // the first cap would have its normal pointing into the tube.
  std::reverse(collector->first_ring.begin(), collector->first_ring.end());
  add_cap(collector->first_ring);
  add_cap(collector->last_ring);
  collector->open_component = -1;
}
/// The quads of a tube come ring by ring.
void note_tube_ends(const PsoutFragment& f) {
  // Quad number 0 means that a new tube begins. The one before it must be closed first, since its
  // rings are about to be overwritten.
  if (par.par_Npoly == 0) {
    close_open_tube();
    collector->first_ring.clear();
    if ((knot_drawing_mode & kTubeLayer) && !link.component[f.component].closed)
      collector->open_component = f.component;
  }
  if (collector->open_component < 0) return;
  // With 12 segments, quads 0 to 11 fill the first ring. The last ring is emptied at quads 0, 12,
  // 24 and so on, so it ends with the corners of the final twelve.
  if (par.par_Npoly < par.nsegments) collector->first_ring.push_back(f.corner[0]);
  if (par.par_Npoly % par.nsegments == 0) collector->last_ring.clear();
  collector->last_ring.push_back(f.corner[3]);
}

/// For psmode 11: the hue runs once round the colours along each component, ring by ring.
void PostScript_begin_polygon() {
  if (!collector || par.psmode != 11 || par.par_Npoly % par.nsegments != 0 || !valid_component(tube_quad.component))
    return;
  // With 12 segments, 5 steps for each bead and 20 beads there are 100 rings; quad 120 begins ring
  // 10 and gets the hue 10 * 360 / 100 = 36.
  const int rings = par.ncurve * link.component[tube_quad.component].beads();
  collector->hue = par.par_Npoly / par.nsegments * 360.0 / std::max(rings, 1);
}

// Needs the collector to be set. The user's draw function is saved before and restored after, and
// the view's window is current only inside the inner block.
void collect_quads(std::string_view drawing_function) {
  save_restore_draw_function(0);
  set_draw_function(drawing_function);
  {
    const CurrentWindow view(windows[kViewWindow].id);
    if (knot_drawing_mode == kFourDLayer && spun_ps_emit_segments)
      spun_ps_emit_segments();
    else
      draw_scene();
  }
  // A tube is otherwise closed when the next one begins, and the last has no successor.
  close_open_tube();
  save_restore_draw_function(1);
}

// Strokes along the strands.

/// One stretch: round a bead, from the middle of the edge before it to the middle of the edge behind it. At the ends of
/// an open component it begins and ends with the strand.
void add_stretch(std::vector<PsoutFragment>& fragments, int component, const Vector3& start, const Vector3& bead,
                 const Vector3& end, bool open_start, bool open_end) {
  const double b = par.bezcpp;
  PsoutFragment f;
  f.component = component;
  const Vector3 a = open_start ? start : vec_midpoint(start, bead), d = open_end ? end : vec_midpoint(bead, end);
  // The control points lie on the way from each end to the bead: bezcpp 0 leaves them at the ends,
  // 1 puts both on the bead, so a larger value gives a sharper bend.
  const Vector3 c1 = (1 - b) * a + b * bead, c2 = (1 - b) * d + b * bead;
  // Neighbouring stretches overlap slightly.
  f.corner = {open_start ? a : a + par.psfudge * (a - c1), c1, c2, open_end ? d : d + par.psfudge * (d - c2)};
  f.key = fragment_key(f);
  fragments.push_back(f);
}

void psout_draw_beads(const ViewFrame& seen, std::vector<PsoutFragment>& fragments) {
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    const auto at = [&](int bead) { return seen(link.position[bead]); };
    if (c.hidden() || c.beads() < 2) continue;
    // With two beads there is none between the ends, so the loop below would draw nothing; the
    // middle of the edge stands in for one.
    if (!c.closed && c.beads() == 2)
      add_stretch(fragments, k, at(c.first), vec_midpoint(at(c.first), at(c.last)), at(c.last), true, true);
    // The end beads of an open component get no stretch of their own, as those of their neighbours
    // reach to them. With three beads, the one stretch round the middle bead is open at both ends.
    for (int i = c.closed ? c.first : c.first + 1; i <= (c.closed ? c.last : c.last - 1); ++i)
      add_stretch(fragments, k, at(link.prev[i]), at(i), at(link.next[i]), !c.closed && i == c.first + 1,
                  !c.closed && i == c.last - 1);
  }
}

// Marks. Each is a whole line of data.

PsoutFragment mark(double depth, std::string line) {
  PsoutFragment f;
  // Grows with depth, so a mark nearer the viewer has the larger key: depth -10 gives -3600, 0
  // gives 400 and 10 gives 4400.
  f.key = 400 * depth + 400;
  f.mark = std::move(line);
  return f;
}
/// A mark that covers something: at the wanted depth, or with 0 just above what it belongs to.
PsoutFragment covering_mark(const Vector3& at, double wanted_depth, double above, double scale, std::string line) {
  // The radius is in points while fragments are in units of the drawing: at a scale of 50 it
  // becomes 0.1. The square round the place gives the mark an area on the picture, which a plain
  // mark lacks.
  const double z = wanted_depth != 0 ? wanted_depth : above, r = kMarkRadius / scale;
  PsoutFragment f = mark(z, std::move(line));
  f.corner = {
      Vector3{at.x - r, at.y - r, z}, {at.x + r, at.y - r, z}, {at.x + r, at.y + r, z}, {at.x - r, at.y + r, z}};
  return f;
}

void psout_z_positions(std::vector<PsoutFragment>& fragments) {
  // These lines are PostScript comments. They paint nothing, but after sorting they show someone
  // reading the file which depth has been reached.
  for (int z = -10; z <= 10; ++z) fragments.push_back(mark(z, text_printf("%% z=%d\n", z)));
}

/// How far the drawing of a strand stands out towards the viewer.
double strand_height(int component) {
  // Quads stand out from the centre line by the thickness of the tube; strokes are flat.
  return picture_kind(par.psmode) == PictureKind::Quads ? 2 * string_widths(component).thin : 0;
}

// Finds where edges cross in the view and adds one mark for each place, with the data that the
// `crossing` procedure takes. Each edge is named by the bead it starts from.
void psout_xing_positions(const ViewFrame& seen, double scale, std::vector<PsoutFragment>& fragments) {
  std::vector<Vector3> points(link.position.begin(), link.position.begin() + link.bead_count);
  for (Vector3& p : points) p = seen(p);
  CrossingSearch search;
  int number = 0;
  for (const CrossingPair& pair : search.find(points)) {
    const int k = component_of_bead(pair.a), m = component_of_bead(pair.b);
    if (link.component[k].hidden() || link.component[m].hidden()) continue;
    const Vector3 &a = points[pair.a], &b = points[pair.b];
    const Vector3 along_a = points[link.next[pair.a]] - a, along_b = points[link.next[pair.b]] - b, from_a = b - a;
    const double area = along_a.x * along_b.y - along_a.y * along_b.x;
    // The edges are parallel in the view, so they have no single crossing point and the divisions
    // below would fail.
    if (area == 0) continue;
    // Solves for the place along each edge. With a = (0,0) running by (2,0) and b = (1,-1) running
    // by (0,2), the area is 4 and t = u = 0.5, which is the point (1,0). The clamp keeps rounding
    // from leaving the edge.
    const double t = clamp01((from_a.x * along_b.y - from_a.y * along_b.x) / area);
    const double u = clamp01((from_a.x * along_a.y - from_a.y * along_a.x) / area);
    const Vector3 at = a + t * along_a, other = b + u * along_b;
    // The two points agree in x and y; the one with the larger z is nearer the viewer.
    const bool a_is_over = at.z > other.z;
    const auto angle = [](const Vector3& v) { return std::atan2(v.y, v.x) / kDegree; };
    const double over = angle(a_is_over ? along_a : along_b), under = angle(a_is_over ? along_b : along_a);
    // Positive when the lower strand is turned to the left of the upper one: upper 0 and lower 90
    // degrees give 1, lower -90 gives -1.
    const int sign = std::sin((under - over) * kDegree) > 0 ? 1 : -1;
    // One percent more than the strand's height puts the mark just in front of the upper strand
    // instead of level with its surface.
    const double above = std::max(at.z, other.z) + 1.01 * strand_height(a_is_over ? k : m);
    fragments.push_back(covering_mark(
        at, par.psxpos, above, scale,
        text_printf("%f %f toPS %f %f %d crossing  %% crossing %d\n", at.x, at.y, over, under, sign, number++)));
  }
}

void psout_cluster_positions(const ViewFrame& seen, double scale, std::vector<PsoutFragment>& fragments) {
  for (int i = 0; i < link.bead_count; ++i) {
    // Beads with a number of 0 or less get no mark.
    if (link.cluster[i] <= 0) continue;
    const Vector3 at = seen(link.position[i]);
    const double above = at.z + 1.01 * strand_height(component_of_bead(i));
    fragments.push_back(covering_mark(at, par.psc_pos, above, scale, text_printf("%f %f ClusterMark\n", at.x, at.y)));
  }
}

/// Definitions for those who want to draw the plane of a spin.
void psout_spin_plane_position(const ViewFrame& seen, std::vector<PsoutFragment>& fragments) {
  std::array<Vector3, 4> corners;
  if (!spin_plane_corners(corners)) return;
  for (int i = 0; i < 4; ++i) {
    const Vector3 p = seen(corners[i]);
    // Depth -1000 gives the key -399600, far below that of the z=-10 line, so sorting keeps these
    // definitions apart from the drawing.
    fragments.push_back(mark(-1000, text_printf("/SpinPlane%dx %f def\n/SpinPlane%dy %f def\n", i, p.x, i, p.y)));
  }
}

// The file.

/// What the older way to write a figure does differently: it knows the letter page only, and nothing beside the
/// drawing.
enum class Way { Present, Older };

// The data lines call `crossing` and `ClusterMark`, so these definitions must be in the file
// before them. False means that the prolog could not be written.
bool write_mark_procedures(OutputFile& file) {
  if (par.psxing == 2) {
    if (!write_prolog_file(file, "ps/mark-conway-L.pro")) return false;
  } else if (par.psxing) {
    file.write(
        "% Change the following definition if you want to draw the crossings in another way.\n"
        "% Operands: x, y, angle of the upper strand, angle of the lower strand, sign.\n\n");
    // A procedure must take all five operands off the stack. The first drops sign and angles and
    // uses x and y for a white disc of radius 3; the second drops everything and so draws nothing.
    file.write(par.psxing == 1 ? "/crossing {pop pop pop gsave newpath 3 0 360 arc 1 setgray fill grestore} def\n\n"
                               : "/crossing {pop pop pop pop pop} def\n\n");
  }
  if (par.psclusters) {
    file.printf(
        "%% Change the following definition if you want to draw the clusters in another way.\n\n"
        "/ClusterRadius %f def\n",
        par.cluster_radius);
    // Calls toPS itself, whereas a data line for `crossing` does so before the angles. Its radius
    // is in units of the drawing and grows with the picture.
    file.write(
        "/ClusterMark {gsave toPS newpath ClusterRadius psScale mul 0 360 arc 0.5 setgray fill grestore} def\n\n");
  }
  return true;
}

void write_name_label(OutputFile& file, const PagePlace& place) {
  if (!postscript_options.name_label || link.name.empty()) return;
  file.printf("\ngsave 0 setgray\n%s findfont %f scalefont setfont\n", postscript_options.font.c_str(), par.psfscale);
  // Centres the text: the start is the middle of the page area, and half the string's width is
  // taken off before `show`, so a name 60 points wide begins 30 points further left. The name
  // stands inside a PostScript string, hence postscript_string.
  file.printf("%f %f moveto (%s) dup\nstringwidth pop -2 div %f -1 mul rmoveto show\ngrestore\n\n",
              (place.left + place.right) / 2, place.label_top, postscript_string(link.name).c_str(), par.psfscale);
}

// Messages for the user alone; nothing of this goes into the file.
void tell_knot_number() {
  if (!knot_number_label_on()) return;
  output_text("\n");
  if (par.nmsp != 0) output_textf("                %d\n", par.nmsp);
  output_textf("Writing knot %3d\n", par.nmnum);
  if (par.nmsb != 0) output_textf("                %d\n\n", par.nmsb);
  report_message("!option has been removed");
}

// Writes the parts in the order PostScript needs: definitions before the data that uses them,
// clips before what they cut, and the frame last so that nothing covers it. False leaves the file
// uncommitted.
bool write_figure(OutputFile& file, const FigureWords& words, const PagePlace& place,
                  const std::vector<PsoutFragment>& fragments, Way way) {
  const int fancy = way == Way::Present ? postscript_options.fancy : kKnotPart;
  if (!output_PostScript_header(file, words, place)) return false;
  write_page_definitions(file, place);
  if (!write_mark_procedures(file)) return false;
  tell_knot_number();
  file.write("% End definitions\n\n");
  if (par.pszinfo) file.write("\n% End mergeinclude\n\n");
  file.write("\n\ngsave 1 setlinejoin\n\n% Begin data\n\n");
  if (way == Way::Present) {
    write_page_path(file, PagePath::Clip);
    write_page_path(file, PagePath::EvenOddClip);
    if (fancy != kKnotPart) write_background(file);
    write_tangle_holder_fills(file);
  }
  if (fancy & kKnotPart) write_fragments(file, fragments, place);
  if (way == Way::Present) {
    write_name_label(file, place);
    write_tangle_holder_outlines(file);
    write_page_path(file, PagePath::Frame);
  }
  file.write("% End data\n");
  // With badEPSF the operator is there only as a comment, so the figure itself ejects no page.
  file.write(par.badEPSF ? "\n% showpage\n\n" : "\nshowpage\n\n");
  file.write("\ngrestore\n\n");
  return true;
}

double line_reach() {
  // Half of an outline's width lies outside the quad, and a negative width counts as none. Strokes
  // need nothing here because extent_of already allows for their width.
  return picture_kind(par.psmode) == PictureKind::Quads ? std::max(par.pslinewidth, 0.0) / 2 : 0;
}

// Runs before the marks are added, so these don't enlarge the picture. Half of psmargin goes on
// each side.
FigureExtent extent_of(const std::vector<PsoutFragment>& fragments) {
  FigureExtent extent;
  const bool quads = picture_kind(par.psmode) == PictureKind::Quads;
  for (const PsoutFragment& f : fragments) {
    const auto& c = f.corner;
    if (quads) {
      for (const Vector3& p : c) extent.add(p, par.psmargin / 2);
      // The fourth corner of the parallelogram can lie outside the quad: corners (0,0), (1,0) and
      // (0,1) give (1,1), wherever the real one is.
      if (par.psmode == 30) extent.add(c[1] + c[3] - c[0], par.psmargin / 2);  // textures fill parallelograms
      continue;
    }
    // As much room as the tube would take, so that all pictures of a link have it in the same place.
    const StringWidths widths = string_widths(f.component);
    const double half = std::max({2 * widths.thin, widths.thick / 2});
    for (const Vector3& p : curve_points(c)) extent.add(p, half + par.psmargin / 2);
  }
  return extent;
}

bool write_view(const FigureWords& words, Way way) {
  Collector figure;
  const bool broken = match_abbrev(words.mode, "broken") || drawing_function_is_broken();
  if (par.scmode == 2) colour_components_by_hue();
  if (picture_kind(par.psmode) == PictureKind::Quads) {
    fix_twist_if_smart(false);
    if (broken) output_text("Drawing as a broken surface.\n");
    output_text("finding scale factors -- ");
    // The destructor clears the pointer on every way out of this block, so no later drawing writes
    // into a figure that is gone.
    struct Collecting {
      explicit Collecting(Collector& figure) { collector = &figure; }
      ~Collecting() { collector = nullptr; }
    } const collecting(figure);
    collect_quads(broken ? "broken-postscript" : "postscript");
  } else {
    output_text("finding scale factors -- ");
    psout_draw_beads(figure.seen, figure.fragments);
  }
  output_text("done  ");

  FigureExtent extent = extent_of(figure.fragments);
  if (way == Way::Present) add_background(extent);
  // Without a place there is nothing to write, and no file has been opened yet.
  const std::optional<PagePlace> place = place_on_page(extent, line_reach(), way == Way::Older);
  if (!place) return false;
  output_text("writing raw data -- ");
  psout_z_positions(figure.fragments);
  psout_spin_plane_position(figure.seen, figure.fragments);
  if (par.psxing) psout_xing_positions(figure.seen, place->scale, figure.fragments);
  if (par.psclusters) psout_cluster_positions(figure.seen, place->scale, figure.fragments);
  output_text("done  ");

  // In PostScript later paint covers earlier paint, so this order decides what hides what.
  // Unsorted, the marks come after all strands because they were appended last.
  if (par.pssort) {
    output_text("sorting -- ");
    order_fragments(figure.fragments);
  } else {
    output_text("\n*** NOT sorting *** -- ");
  }
  output_text("done.\nwriting PostScript ");
  OutputFile file(words.name);
  // The commit comes last, so a figure that fails half way is not reported as written.
  if (!file || !write_figure(file, words, *place, figure.fragments, way) || !file.commit()) return false;
  output_text("Done.\n");
  if (!QuietFigures::count) output_textf("PostScript written to file `%s'.\n", words.name.c_str());
  return true;
}

bool needs_older_way(const std::string& mode_word) {
  std::array<Vector3, 4> corners;
  // One of these is enough. The spin plane is asked only whether it exists; its corners go unused
  // here.
  return match_abbrev(mode_word, "broken") || drawing_function_is_broken() || knot_drawing_mode == kFourDLayer ||
         spin_plane_corners(corners) || par.psclusters || par.psold;
}

}  // namespace

void ps_emit_quad() {
  if (!collector) return;
  PsoutFragment f;
  Vector3 sum;
  for (int i = 0; i < 4; ++i) {
    const Vector3 normal = collector->seen(tube_quad.normal[i]);
    f.corner[i] = collector->seen(tube_quad.vertex[i]);
    f.shade[i] = shade_of(normal);
    sum += normal;
  }
  // An invalid number becomes 0, because note_tube_ends and later steps use it as an index.
  f.component = valid_component(tube_quad.component) ? tube_quad.component : 0;
  f.hue = collector->hue;
  f.npoly = par.par_Npoly;
  f.key = fragment_key(f);
  // Must see every quad, also those that the next line drops; otherwise the rings for the caps
  // would have gaps.
  note_tube_ends(f);
  // The sum stands for the mean direction: normals with z of 0.3, 0.3, -0.1 and -0.1 add up to
  // 0.4, so a quad that is partly turned away is kept.
  if (!par.psbackface || sum.z >= 0) collector->fragments.push_back(f);
}

bool psout(const std::string& name, const std::string& mode_word, const std::string& label) {
  if (link.bead_count == 0) {
    output_text("nothing to output\n");
    return false;
  }
  const FigureWords words{figure_file_name(name), mode_word, label};
  // Comes before the check of psmode, which therefore doesn't matter for these views.
  if (knot_drawing_mode & (kCylinderLayer | kBeadLayer)) return PL_output(words.name, mode_word);
  if (picture_kind(par.psmode) == PictureKind::None) {
    report_message("!Unknown psmode.");
    return false;
  }
  const bool older = needs_older_way(mode_word);
  if (older) output_text("reverting to old method for PostScript output\n");
  return write_view(words, older ? Way::Older : Way::Present);
}
void psout_command(const CommandWords& line) {
  psout(line.word(1), line.word(2), line.word(3));
}

void register_figure_modes() {
  PrimitiveTable hooks = quad_hooks(ps_emit_quad);
  hooks.begin_quad = PostScript_begin_polygon;
  register_draw_function({.name = "postscript", .hooks = hooks, .writes_file = true});
  // The table is used again for the second function; the hook breaks up the quad first, before
  // ps_emit_quad reads its corners from tube_quad.
  hooks.begin_quad = [] {
    break_up_quad();
    PostScript_begin_polygon();
  };
  register_draw_function({.name = "broken-postscript", .hooks = hooks, .writes_file = true, .broken = true});
}

}  // namespace vortikal
