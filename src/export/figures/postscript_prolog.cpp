/*
 * Writes a figure as PostScript: first the procedures that draw one piece, then one line of data
 * per piece that pushes numbers and calls a procedure by component number.
 * output_PostScript_header has to run before write_fragments, since both choose by par.psmode and
 * the header may change it when a texture can't be opened. The order in which a data line pushes
 * its numbers must mirror the order in which the matching procedure takes them off the stack, so
 * the two halves change together. The widths of strokes are worked out twice, in points for the
 * PostScript and in units of the link by string_widths, and both use thick_factor to stay equal.
 */
#include "export/figures/postscript_prolog.h"

#include <algorithm>
#include <cmath>

#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/info.h"
#include "dynamics/measures/shape_measures.h"
#include "export/figures/fragments.h"
#include "export/figures/patch_images.h"
#include "export/figures/postscript_options.h"
#include "export/models/surface.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "render/draw/draw_knot.h"

namespace vortikal {

namespace {

// Procedures that draw one piece.

/// A quad with the corners a, b, d, c round it, filled and outlined.
void write_patch_procedure(OutputFile& file, int psmode) {
  const char* const name = postscript_options.patch_name.c_str();
  file.printf("\n\n/%s {\n", name);
  // The stack gives back the last number first, so the definitions run from yd to xa.
  // add_patch_line pushes c[0], c[1], c[3], c[2], which become a, b, c, d here.
  file.write(R"(    0 setlinewidth
    /yd exch def   /xd exch def
    /yc exch def   /xc exch def
    /yb exch def   /xb exch def
    /ya exch def   /xa exch def
)");
  // The shade was pushed before the eight coordinates, so it is on top of the stack once they are
  // taken off. Mode 13 sets no gray, because the procedure of the component has already set a
  // colour.
  if (psmode == 4) file.write("    setgray\n");
  if (psmode == 2) file.write("    0 setgray\n");
  if (psmode == 1 || psmode == 3) file.write("    1 setgray\n");
  file.write("    newpath\n");
  // The inner quad runs the other way round, so that the fill leaves it out.
  if (par.pshollow != 0)
    file.write(R"(    /xcen xa xb xc xd add add add .25 mul def
    /ycen ya yb yc yd add add add .25 mul def
    /xxa xa hollow mul xcen ohollow mul add def
    /xxb xb hollow mul xcen ohollow mul add def
    /xxc xc hollow mul xcen ohollow mul add def
    /xxd xd hollow mul xcen ohollow mul add def
    /yya ya hollow mul ycen ohollow mul add def
    /yyb yb hollow mul ycen ohollow mul add def
    /yyc yc hollow mul ycen ohollow mul add def
    /yyd yd hollow mul ycen ohollow mul add def
    xxa yya moveto
    xxc yyc lineto
    xxd yyd lineto
    xxb yyb lineto
    closepath
)");
  const char* const outline = R"(    xa ya moveto
    xb yb lineto
    xd yd lineto
    xc yc lineto
    closepath
)";
  // Without lines the patches overlap a little, so that no seams show.
  const bool seamless = par.pslinewidth < 0 && par.pshollow == 0;
  // A fill uses up the path. The seamless form saves the state around it, so that the same path is
  // still there for the stroke.
  file.printf("%s    %s\n", outline, seamless ? "gsave fill grestore .3 setlinewidth stroke" : "fill");
  if (par.pslinewidth >= 0) {
    // The path is gone after the fill, so the outline is built anew. The comparison prints as 1 or
    // 0: white lines on the black patches of mode 2, black lines otherwise.
    file.printf("    %d setgray\n    newpath\n    %f setlinewidth\n", psmode == 2, par.pslinewidth);
    // Modes 3 and 13 round the outline off: each curve runs from the middle of one side to the
    // middle of the next, with the corner between them as both control points.
    file.write(psmode == 3 || psmode == 13 ? R"(    /xf {xa xb  add 2 div} def
    /yf {ya yb  add 2 div} def
    /xg {xb xd  add 2 div} def
    /yg {yb yd  add 2 div} def
    /xh {xc xd  add 2 div} def
    /yh {yc yd  add 2 div} def
    /xe {xa xc  add 2 div} def
    /ye {ya yc  add 2 div} def
    xf yf moveto
    xb yb xb yb xg yg curveto
    xd yd xd yd xh yh curveto
    xc yc xc yc xe ye curveto
    xa ya xa ya xf yf curveto
)"
                                           : outline);
    file.write("    stroke\n");
  }
  file.write("     } def\n\n");
}
// Data lines call the patch name with the component number behind it, so each component needs a
// procedure even where it only passes the call on.
void write_component_patches(OutputFile& file, int psmode) {
  const char* const name = postscript_options.patch_name.c_str();
  file.write(
      "% The following are provided for convenience if you want to\n"
      "% customize the appearance of different components.\n\n");
  for (int i = 0; i < link.component_count; ++i) {
    const Colour c = figure_colour(i);
    // The colour is set while the coordinates wait on the stack; setrgbcolor takes just its own
    // three numbers.
    if (psmode == 13)
      file.printf("/%s%d {%.3f %.3f %.3f setrgbcolor %s} def\n", name, i, c.red, c.green, c.blue, name);
    else
      file.printf("/%s%d {%s} def\n", name, i, name);
  }
  file.write("\n\n");
}

// The image procedures look m and n up when they run, so these may be defined after them, but must
// stand before the first line of data.
void write_image_size(OutputFile& file) {
  file.printf("\n\n/m %d def\n/n %d def\n\n\n\n", patch_image_columns(), patch_image_rows());
  for (int i = 0; i < link.component_count; ++i) file.printf("/S%d {S} def\n", i);
  file.write("\n\n");
}
/// Two triangles with an image each, over which a label may be printed.
void write_shaded_procedures(OutputFile& file, bool coloured, const std::string& label) {
  // S takes the corners c and b off the stack, and each triangle then takes an image and its own
  // third corner. The corner pushed last is drawn first: c[0], then c[2], both against the
  // diagonal from c[1] to c[3].
  file.write("/S\n{   /yc exch def /xc exch def\n    /yb exch def /xb exch def\n    triangle\n");
  // The matrix takes (x, y) to (1 - y, 1 - x), which turns the axes of the second triangle into
  // those of the first. The text thus starts at the same corner both times, and each triangle
  // shows its half of it.
  file.write(label.empty() ? "    triangle\n"
                           : "    PrintText\n    triangle\n     [0 -1 -1 0 1 1 ] concat PrintText\n");
  // The result of more is a share of the edge. An edge of 50 points gives .01 / 5 = .002, a tenth
  // of a point; one of 5 points stays at .01, which is .05 points.
  file.write(R"(} def

% Triangles are a hundredth larger, or a tenth of a point, so that no gaps show.
/more { dup mul exch dup mul add sqrt .1 mul dup 1 lt {pop 1} if .01 exch div } def

/triangle
{   /H exch def /y exch def /x exch def
    /right xb x sub yb y sub more def /up xc x sub yc y sub more def
    gsave [ xb x sub yb y sub xc x sub yc y sub x y ] concat
    right neg up neg translate right 3 mul 1 add up 3 mul 1 add scale
    newpath 0 0 moveto 1 0 lineto 0 1 lineto closepath clip
)");
  file.write(coloured ? "    m n 8 [ m 0 0 n 0 0 ] H false 3 colorimage " : "    m n 8 [ m 0 0 n 0 0 ] H image ");
  // With a label the gsave stays open here, so that the text is clipped and slanted like the
  // triangle; PrintText ends with the grestore that belongs to it.
  file.write(label.empty() ? "grestore\n} def\n\n" : "\n} def\n\n");
  if (!label.empty())
    file.printf(
        "%s [.4 0 0 .7 .1 .15] makefont setfont\n\n"
        "/PrintText\n{0 0 moveto (%s) show grestore} def\n\n",
        find_font("/Helvetica", label).c_str(), postscript_string(label).c_str());
  write_image_size(file);
}
// Three corners and an image are enough, since the matrix makes the unit square a parallelogram
// and the fourth corner follows. The image lies deepest on the stack, so quad takes it after S has
// taken the corners.
void write_texture_procedures(OutputFile& file) {
  file.write(R"(/S
{   /yc exch def /xc exch def
    /yb exch def /xb exch def
    /ya exch def /xa exch def
    quad
} def
/quad
{   /H exch def
    gsave [ xb xa sub yb ya sub xc xa sub yc ya sub xa ya ] concat
    newpath 0 0 moveto 1 0 lineto 1 1 lineto 0 1 lineto closepath clip
    m n 8 [ m 0 0 n 0 0 ] H image grestore
} def
)");
  write_image_size(file);
}

// An own radius of 0 means that the component has none and uses the common one.
double tube_radius(int component) {
  const double own = own_radius(link.component[component]);
  return own != 0 ? own : par.sradius;
}
/// The thick stroke is so many times as wide as the thin one; with `psterase` the factor grows with the radius.
struct ThickFactor {
  // The factor at radius r is there + slope * (r - least_radius). With the defaults it is
  // par.pserase for every radius.
  double least_radius = 0, there = par.pserase, slope = 0;
  bool graded = false;
};
// Runs from psterase at the thinnest component to pserase at the thickest. Radii from 1 to 3 with
// psterase 2 and pserase 4 give a slope of 1, so radius 2 gets the factor 3.
ThickFactor thick_factor() {
  if (!component_radii || par.psterase < 0) return {};
  double low = 1e18, high = 0;
  for (int i = 0; i < link.component_count; ++i) {
    low = std::min(low, tube_radius(i));
    high = std::max(high, tube_radius(i));
  }
  // Equal radii would divide by zero below; they get the plain factor.
  if (high <= low) return {};
  return {low, par.psterase, (par.pserase - par.psterase) / (high - low), true};
}

/// Where components have radii of their own, each sets `thin`, and `thick` follows.
void write_graded_thick(OutputFile& file, double scale) {
  // Here thin is in points, radius * scale / 2, so the radius is won back from it. With the slope
  // of 1 from radius 1 and factor 2 there, scale 10 and radius 2: thin is 10, (10 - 5) * .2 + 2 =
  // 3, and thick is 30. This definition must come after the plain one to replace it.
  if (const ThickFactor factor = thick_factor(); factor.graded)
    file.printf("/thick {thin %f sub %f mul %f add thin mul} def\n", factor.least_radius * scale / 2,
                factor.slope * 2 / scale, factor.there);
}

/// Strings along the strands; the thick stroke below each one parts it from what it passes over.
bool write_string_procedures(OutputFile& file, int psmode, double scale) {
  if (!write_prolog_file(file, "ps/stringto.ps")) return false;
  // thick is a procedure and not a number, so that it follows when a component sets its own thin.
  file.printf("/thin %f def\n/thick {thin %f mul} def\n", scale * par.sradius / 2, par.pserase);
  write_graded_thick(file, scale);
  for (int i = 0; i < link.component_count; ++i)
    if (component_radii)
      file.printf("/P%d {\n  /thin %f def\n  thinC%d stringto} def\n", i, scale * tube_radius(i) / 2, i);
    else
      file.printf("/P%d {thinC%d stringto} def\n", i, i);
  const bool white = psmode == 41 || psmode == 45;
  file.printf("\n\n/thickC {%s setrgbcolor} def\n\n\n", white ? "0 0 0" : "1 1 1");
  // Calling thinC with a number draws nothing: it redefines thinC with the colour of that
  // component, which has to happen before stringto.
  for (int i = 0; i < link.component_count; ++i) {
    const Colour colour = psmode == 40 ? Colour{0, 0, 0} : psmode == 41 ? Colour{1, 1, 1} : figure_colour(i);
    file.printf("/thinC%d {/thinC {%f %f %f setrgbcolor} def} def\n", i, colour.red, colour.green, colour.blue);
  }
  file.write("\n\n");
  return true;
}
bool write_corner_procedures(OutputFile& file, int psmode, double scale) {
  if (!write_prolog_file(file, "ps/stringto2.ps")) return false;
  file.printf("/corner %f def\n", par.bezcpp);
  file.printf("/thin %f def\n/thick thin %f mul def\n", scale * par.sradius / 2, par.pserase);
  // The line before fixes thick as a number. Where components set their own thin it has to be
  // worked out at each use.
  if (component_radii) file.printf("/thick {thin %f mul} def\n", par.pserase);
  write_graded_thick(file, scale);
  for (int i = 0; i < link.component_count; ++i)
    if (component_radii)
      file.printf("/P%d {/thin %f def P} def\n", i, scale * tube_radius(i) / 2);
    else
      file.printf("/P%d {P} def\n", i);
  file.write(psmode == 43 ? "\n\n\n\n/cthick 0 def\n/cthin  1 def\n\n" : "\n\n");
  return true;
}

/// A patch procedure of the installation. It is called Patch there.
bool write_idea(OutputFile& file, int idea) {
  if (!write_prolog_file(file, "ps/idea" + std::to_string(idea))) return false;
  output_textf("\nUsing alternate rendering idea #%d.\n", idea);
  // The calls use the name that the user chose, so that name is passed on to the procedure from
  // the installation.
  if (postscript_options.patch_name != "Patch") file.printf("/%s {Patch} def\n", postscript_options.patch_name.c_str());
  return true;
}

/// Shades run across each quad.
bool has_shaded_quads(int psmode) {
  return psmode == 0 || psmode == 5 || psmode == 10 || psmode == 11;
}

bool write_psmode_prolog(OutputFile& file, const std::string& label, double scale) {
  // The mode is changed in par itself, and before it is read below, so that write_fragments later
  // writes lines that fit the patch procedure and not the texture.
  if (par.psmode == 30 && !open_ps_file_texture()) par.psmode = 1;
  const int psmode = par.psmode;
  const PictureKind kind = picture_kind(psmode);
  if (kind == PictureKind::Curves) return write_string_procedures(file, psmode, scale);
  if (kind == PictureKind::Corners) return write_corner_procedures(file, psmode, scale);
  if (psmode == 30) {
    write_texture_procedures(file);
  } else if (has_shaded_quads(psmode)) {
    write_shaded_procedures(file, psmode >= 10, label);
  } else {
    // From 100 on the patch procedure has already come from write_idea.
    if (psmode < 100) write_patch_procedure(file, psmode);
    write_component_patches(file, psmode);
  }
  return true;
}

void write_facts(OutputFile& file, const FigureWords& words) {
  file.printf("%% Filename: %s\n", postscript_comment(words.name).c_str());
  file.printf("%% Generated on %s\n%% Vortikal %.3f (build %d).\n\n", program.host.c_str(), program.version,
              program.build);
  if (!link.name.empty()) file.printf("%% %s\n", postscript_comment(link.name).c_str());
  file.printf("%% psmode = %d\n%% ncurve = %d; nsegments = %d\n", par.psmode, par.ncurve, par.nsegments);
  if (match_abbrev(words.mode, "broken")) file.printf("%% broff = %f\n", par.broff);
  if (par.vcn != 0) file.printf("%% vcyl-n = %d, vcyl-phi = %f, vcyl-A = %f\n", par.vcn, par.vcphi, par.vcA);
  if (knot_drawing_mode & kTubeLayer) file.printf("%% sradius = %f\n\n", par.sradius);
  if (knot_drawing_mode & kCylinderLayer) file.printf("%% cradius = %f\n\n", par.cradius);
  if (knot_drawing_mode & kBeadLayer) file.printf("%% bradius = %f\n\n", par.bradius);
  file.write(tube_statistics("", "%"));
  if (!par.itw || link.component_count > 19)
    file.printf("%% twisting angle is %f\n", par.twist);
  else
    for (int i = 0; i < link.component_count; ++i)
      file.printf("%% Component: %d  twist is  %f\n", i, link.component[i].twist);
  if (par.psmode == 10)
    file.printf("\n%% hstart = %f, hincr = %f, saturation = %f\n", par.hstart, par.hincr, par.saturation);
  if (par.iteration != 0) file.printf("\n%% Iteration count = %d.\n", par.iteration);
}

// Lines of data.

/// Puts the pieces of a data line together.
class DataLine {
 public:
  DataLine(std::string& out, const PagePlace& place) : out_(out), place_(place) {}
  DataLine& point(const Vector3& p) {
    // The default format takes a shorter way with the same layout, a blank after each number. Any
    // other format gets both coordinates in one call.
    if (two_decimals_)
      for (const double x : {place_.x(p), place_.y(p)}) append_fixed(out_, x, 2), out_ += ' ';
    else
      out_ += text_printf(postscript_options.coordinate_format.c_str(), place_.x(p), place_.y(p));
    return *this;
  }
  template <class... Points>
  DataLine& points(const Points&... points) {
    (point(points), ...);
    return *this;
  }
  DataLine& call(const char* procedure, int component) {
    // The number follows the name without a blank: Patch and 2 give Patch2, as
    // write_component_patches defines it.
    out_ += procedure + std::to_string(component);
    return *this;
  }

 private:
  std::string& out_;
  const PagePlace& place_;
  const bool two_decimals_ = postscript_options.coordinate_format == kTwoDecimals;
};

void add_patch_line(std::string& out, const psoutFragment& f, const PagePlace& place) {
  const auto& c = f.corner;
  const double shade = (f.shade[0] + f.shade[1] + f.shade[2] + f.shade[3]) / 4;
  // The procedures from 100 on find the area and the shade below the corners. The area is in
  // square points: sides of .5 and .2 at a right angle, at scale 10, give .1 * 100 = 10.
  if (par.psmode >= 100) {
    const Vector3 across = c[1] - c[2], along = c[3] - c[2];
    out += text_printf("%f ", place.scale * place.scale * std::fabs(across.x * along.y - across.y * along.x));
  }
  if (par.psmode == 4 || par.psmode >= 100) out += text_printf("%.2f ", shade);
  DataLine(out, place).points(c[0], c[1], c[3], c[2]).call(postscript_options.patch_name.c_str(), f.component);
}

// The line and ps_interpolate_patch append to the same string, so the order of these calls is the
// order on the stack. Shades are given for the triangle's own corner first, then for c1 and c3, as
// its axes run.
void add_shaded_line(std::string& out, const psoutFragment& f, const PagePlace& place) {
  const auto& [c0, c1, c2, c3] = f.corner;
  const auto& [s0, s1, s2, s3] = f.shade;
  DataLine line(out, place);
  line.point(c2);
  ps_interpolate_patch(out, f, s2, s1, s3);
  line.point(c0);
  ps_interpolate_patch(out, f, s0, s1, s3);
  line.points(c1, c3).call("S", f.component);
}

/// The corner point between the ends of a curve that has both its control points on the way there.
Vector3 corner_of(const std::array<Vector3, 4>& c) {
  // Solves c[1] = (1 - b) c[0] + b K and c[2] = (1 - b) c[3] + b K, added together, for the corner
  // K. With b = .5 the points (0,0), (1,1), (3,1), (4,0) give K = (2,2). Near b = 0 the division
  // fails, and the midpoint stands in.
  const double b = par.bezcpp;
  if (std::fabs(b) < 1e-6) return vec_midpoint(c[0], c[3]);
  return (c[1] + c[2] - (1 - b) * (c[0] + c[3])) / (2 * b);
}

void add_fragment_line(std::string& out, const psoutFragment& f, const PagePlace& place) {
  const std::array<Vector3, 4> c = painted_curve(f);
  // The dictionary keeps this thick of 0 to the one line; the matching end below drops it, and the
  // next piece has its thick stroke again.
  if (f.again) out += "20 dict begin /thick 0 def ";
  switch (picture_kind(par.psmode)) {
    case PictureKind::Curves:
      DataLine(out, place).points(c[0], c[1], c[2], c[3]).call("P", f.component);
      break;
    case PictureKind::Corners:
      DataLine(out, place).points(c[0], corner_of(c), c[3]).call("P", f.component);
      break;
    default:
      if (par.psmode == 30) {
        const ComponentSettings settings(link.component[f.component]);
        add_texture_image(out, f.npoly);
        // The fourth corner, p[2], is left out because the procedure S gets it from the other
        // three.
        const auto p = covering_parallelogram(c);
        DataLine(out, place).points(p[0], p[1], p[3]).call("S", f.component);
      } else if (has_shaded_quads(par.psmode)) {
        add_shaded_line(out, f, place);
      } else {
        add_patch_line(out, f, place);
      }
  }
  if (f.again) out += " end";
  out += par.pszinfo ? text_printf(" %% Zpos %f\n", f.key) : "\n";
}

}  // namespace

PictureKind picture_kind(int psmode) {
  constexpr int kQuads[] = {0, 1, 2, 3, 4, 5, 10, 11, 13, 30}, kCurves[] = {40, 41, 44, 45};
  if (psmode >= 100 || std::ranges::count(kQuads, psmode)) return PictureKind::Quads;
  if (std::ranges::count(kCurves, psmode)) return PictureKind::Curves;
  return psmode == 42 || psmode == 43 ? PictureKind::Corners : PictureKind::None;
}

std::array<Vector3, 4> covering_parallelogram(const std::array<Vector3, 4>& c) {
  const Vector3 middle = (c[0] + c[1] + c[2] + c[3]) / 4;
  // These are half sides: each corner is middle ± u ± v, give or take out. The unit square has u =
  // (.5, 0), v = (0, .5) and out = 0.
  Vector3 u = (c[1] - c[0] + c[2] - c[3]) / 4, v = (c[3] - c[0] + c[2] - c[1]) / 4;
  // How far the corners stand out from the parallelogram that fits best; at the edge of a tube there is no limit.
  const Vector3 out = (c[0] - c[1] + c[2] - c[3]) / 4;
  const auto area = [](const Vector3& a, const Vector3& b) { return std::fabs(a.x * b.y - a.y * b.x); };
  // The quotient of areas is the share of a half side by which the corners stand out. A share of
  // .05 gives 1.07, and the limit of .2 keeps the factor to 1.22 at most. The tiny least area
  // avoids dividing by zero for a quad seen edge on.
  const auto reach = [&](double part) { return 1.02 + std::min(part / std::max(area(u, v), 1e-12), 0.2); };
  const double along_u = reach(area(out, v)), along_v = reach(area(out, u));
  // Both factors must be known before u or v changes, because reach reads them by reference.
  u = along_u * u;
  v = along_v * v;
  return {middle - u - v, middle + u - v, middle + u + v, middle - u + v};
}

Colour figure_colour(int component) {
  return (knot_drawing_mode & kMitredLayer) && !view_shows_tubes() ? cylinder_colour(component)
                                                                   : tube_colour(component);
}
StringWidths string_widths(int component) {
  const double radius = tube_radius(component);
  const ThickFactor factor = thick_factor();
  // The same widths as in the PostScript, but before scaling. Radius .2 with a plain factor of 3
  // gives thin .1 and thick .3.
  return {radius / 2 * (factor.there + factor.slope * (radius - factor.least_radius)), radius / 2};
}

double strand_room(int component) {
  const StringWidths widths = string_widths(component);
  // Twice thin is the tube's radius. Radius .2 needs .2 with a factor of 3, but .25 with a factor
  // of 5, where half the thick stroke is wider.
  return std::max(2 * widths.thin, widths.thick / 2) + par.psmargin / 2;
}

bool output_PostScript_header(OutputFile& file, const FigureWords& words, const PagePlace& place) {
  write_eps_header(file, words.name, place);
  write_facts(file, words);
  if (par.pszinfo) file.write("\n% Begin mergeinclude\n\n");
  const PostscriptOptions& options = postscript_options;
  file.printf("%% Begin definitions\n\n%% Page size: %s  %.0f x %.0f (in PostScript points)\n\n",
              postscript_comment(options.page_name).c_str(), options.page_width, options.page_height);
  // When this fails, the file already holds the lines written above.
  if (par.psmode >= 100 && !write_idea(file, par.psmode - 100)) return false;
  if (par.pshollow != 0) file.printf("\n\n/hollow %f def /ohollow 1 hollow sub def\n", par.pshollow);
  const Extent extent = knot_bbox_centroid_radius();
  const Vector3 centre = ViewFrame()(extent.centroid);
  // Centre and radius are in units of the link and are not scaled to the page.
  file.printf("\n/VX_xcofm %f def /VX_ycofm %f def /VX_linkrad %f def\n\n", centre.x, centre.y, extent.radius);
  return write_psmode_prolog(file, words.label, place.scale);
}

// Keeps the order of the pieces, which matters because later paint covers earlier paint.
void write_fragments(OutputFile& file, const std::vector<psoutFragment>& fragments, const PagePlace& place) {
  std::string lines;
  for (const psoutFragment& fragment : fragments) {
    if (fragment.mark.empty())
      add_fragment_line(lines, fragment, place);
    else
      lines += fragment.mark;
    // Lines are gathered up to about a megabyte to save writes; what is left over goes out after
    // the loop.
    if (lines.size() < 1 << 20) continue;
    file.write(lines);
    lines.clear();
  }
  file.write(lines);
}

}  // namespace vortikal
