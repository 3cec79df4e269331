/*
 * Writes the present view as a PostScript page. psout picks the way: beads and cylinders go to
 * PL_output, the rest to write_view, which collects fragments, finds their extent, places them on
 * the page, adds marks, sorts, and lets write_figure put out the text. The flag `older` is passed
 * down through these steps and leaves out the clip paths, background, discs, label and frame. The
 * steps depend on each other, since the scale is known only after the extent is complete.
 */
#include "export/figures/postscript.h"

#include <algorithm>
#include <vector>

#include "construct/four_d/spin_plane.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/strings.h"
#include "export/figures/bead_eps.h"
#include "export/figures/figure.h"
#include "export/figures/figure_order.h"
#include "export/figures/figure_pieces.h"
#include "export/figures/page_styles.h"
#include "export/figures/postscript_options.h"
#include "export/figures/postscript_prolog.h"
#include "export/models/surface.h"
#include "render/appearance/gl_options.h"
#include "render/draw/draw_function.h"
#include "render/view/stereo.h"

namespace vortikal {

namespace {

bool number_label_on = false;

/// Most marks show only after the reader of the file has given them a look.
bool write_mark_procedures(OutputFile& file, bool older) {
  const char* const advice = older ? "% Change the following definition if you want to draw the       "
                                   : "% Change the following definition if you want to draw the ";
  // Only the present way with psxing 2 brings in a ready procedure for crossings. In the other
  // cases the procedure just pops its five operands, so the calls in the data stay valid and draw
  // nothing until somebody edits the definition.
  if (par.psxing == 2 && !older) {
    if (!write_prolog_file(file, "ps/mark-conway-L.pro")) return false;
  } else if (par.psxing) {
    file.printf("%scrossings.\n\n/crossing {pop pop pop pop pop} def\n\n", advice);
  }
  if (par.psclusters)
    file.printf("%sclusters.\n\n      /ClusterMark {pop pop} def\n/ClusterRadius %f def\n\n", advice,
                par.cluster_radius);
  return true;
}

void tell_knot_number() {
  if (!number_label_on) return;
  output_text("\n");
  if (par.nmsp != 0) output_textf("                %d\n", par.nmsp);
  output_textf("Writing knot %3d\n", par.nmnum);
  if (par.nmsb != 0) output_textf("                %d\n\n", par.nmsb);
  report_message("!option has been removed");
}

bool write_figure(OutputFile& file, const FigureWords& words, const PagePlace& place,
                  const std::vector<psoutFragment>& fragments, bool older) {
  // The older way draws the knot whatever `fancy` says.
  const int fancy = older ? kKnotPart : postscript_options.fancy;
  if (!output_PostScript_header(file, words, place)) return false;
  write_page_definitions(file, place);
  if (!older) file.write("% new method\n");
  if (!write_mark_procedures(file, older)) return false;
  tell_knot_number();
  file.write("% End definitions\n\n");
  if (par.pszinfo) file.write("\n% End mergeinclude\n\n");
  // This gsave is closed by the grestore behind showpage, the next one by the grestore before the
  // name label.
  file.write("\n\ngsave 1 setlinejoin\n\n% Begin data\n\n");
  file.write("gsave\n");  // the clip paths hold for the drawing only
  if (!older) {
    write_page_path(file, PagePath::Clip);
    write_page_path(file, PagePath::EvenOddClip);
    // With the knot alone chosen there is no background to paint. It comes before the fragments,
    // since later paint covers earlier paint.
    if (fancy != kKnotPart) do_ps_background(file);
    write_tangle_holder_fills(file);
  }
  if (fancy & kKnotPart) write_fragments(file, fragments, place);
  if (!older) write_tangle_holder_outlines(file);
  file.write("grestore\n");
  // The label and the frame follow the grestore, so the clip paths don't cut them and they lie
  // over the drawing.
  if (!older) {
    write_name_label(file, place);
    write_page_path(file, PagePath::Frame);
  }
  file.write("% End data\n");
  // With badEPSF set, showpage is only a comment in the file.
  file.write(par.badEPSF ? "\n% showpage\n\n" : "\nshowpage\n\n");
  file.write("\ngrestore\n\n");
  return true;
}

/// The older way to write a figure knows the letter page only, and nothing beside the drawing.
bool write_view(const FigureWords& words, bool older) {
  const bool quads = picture_kind(par.psmode) == PictureKind::Quads;
  std::optional<SmartTwists> twists;
  // Made for quads alone, but held by the optional until the function returns.
  if (quads) twists.emplace(false);
  const bool broken = quads && exports_broken_surface(words.mode);
  const char* const done = older ? "Done.  " : "done  ";
  output_text(older ? "Finding scale factors -- " : "finding scale factors -- ");
  std::vector<psoutFragment> fragments = quads ? draw_quads(broken) : psout_draw_beads();
  output_text(done);

  // When `fancy` leaves out the knot, an empty drawing is no reason to stop: the page may consist
  // of the other parts.
  const bool link_wanted = older || (postscript_options.fancy & kKnotPart);
  if (link_wanted && quads && fragments.empty())
    output_text(older ? "no patches to output\n" : "No patches to output.\n");
  if (link_wanted && nothing_to_write(fragments.size())) return false;
  // The extent must be complete before place_on_page, so whatever else is to fit on the page is
  // added first.
  FigureExtent extent = extent_of(fragments);
  if (!older) {
    add_frame(extent);
    add_background(extent);
    add_tangle_holders(extent);
  }
  // A line reaches half its width beyond the edge of a patch: width 1 gives 0.5, and width 0 still
  // gives 0.15.
  const double line_reach = quads ? std::max(par.pslinewidth, 0.3) / 2 : 0;
  const std::optional<PagePlace> place =
      place_on_page(extent, line_reach, older ? FigureWriter::Older : FigureWriter::Present);
  if (!place) return false;
  output_text(older ? "Writing raw data -- " : "writing raw data -- ");
  // Marks need the scale of the page, and they must be in the list before it is sorted, so that
  // they get their place among the strands.
  add_marks(fragments, place->scale);
  output_text(done);
  output_text(!par.pssort ? "\n*** NOT sorting *** -- " : older ? "Sorting -- " : "sorting -- ");
  // A false result doesn't stop the figure; it only brings the message at the end. Without sorting
  // nothing is tested and the figure counts as readable.
  const bool readable = !par.pssort || order_fragments(fragments);
  output_text(older ? "Done.\nWriting PostScript " : "done.\nwriting PostScript ");
  OutputFile file(words.name);
  // The commit comes last, so it is reached only when the whole figure has been written.
  if (!file || !write_figure(file, words, *place, fragments, older) || !file.commit()) return false;
  output_text("Done.\n");
  if (!quiet_figures) output_textf("PostScript written to file `%s'.\n", words.name.c_str());
  if (!readable)
    report_message(
        "!strands pass so close to each other that a crossing may look wrong; turn the view or make `sradius' smaller");
  return true;
}

// One of these conditions is enough to choose the older way for the whole figure.
bool needs_older_way(const std::string& mode_word) {
  return match_abbrev(mode_word, "broken") || drawing_function_is_broken() || knot_drawing_mode == kFourDLayer ||
         shown_spin_plane_corners() || par.psclusters || par.psold;
}

}  // namespace

bool psout(const std::string& name, const std::string& mode_word, const std::string& label) {
  if (link.bead_count == 0) {
    output_text("nothing to output\n");
    return false;
  }
  tell_changed_view();
  const Kept psmode(par.psmode);  // what this figure needs differently holds for it alone
  const WithoutGlasses colours;
  const FigureWords words{figure_file_name(name), mode_word, label};
  // Left before psmode is looked at, so an unknown psmode doesn't matter here.
  if (knot_drawing_mode & (kCylinderLayer | kBeadLayer)) {
    tell_own_letters("sx");
    return PL_output(words.name, mode_word);
  }
  if (picture_kind(par.psmode) == PictureKind::None) return report_failure("!Unknown psmode.");
  // A surface has no strands to draw strings along.
  if (knot_drawing_mode == kFourDLayer && picture_kind(par.psmode) != PictureKind::Quads) par.psmode = 1;
  const bool older = needs_older_way(mode_word);
  // Asked after psmode may have been set to 1, so that it fits the mode that is drawn.
  const bool strings = picture_kind(par.psmode) != PictureKind::Quads;
  if (!strings)
    tell_own_letters("bBx");  // beads and channels have no patches
  else if (par.psmode == 44 || par.psmode == 45)
    tell_own_letters("");  // strings in the colours of the view
  if (strings || view_shows_tubes())
    tell_rounded_corners(shown_tubes(), strings ? CornerCurve::String : CornerCurve::Tube);
  if (older) output_text("reverting to old method for PostScript output\n");
  return write_view(words, older);
}
void psout_command(const CommandWords& line) {
  if (page_hides_link()) return;
  psout(line.word(1), line.word(2), line.word(3));
}

// The meaning of b and c depends on n: 8, 2, 19 with n = 3 sets nmnum 8, nmsp 2 and nmsb 19, while
// 4, 1 with n = 2 sets nmnum 4, nmsb 1 and clears nmsp. Any other n switches the label off and
// keeps the numbers; unless it is 0 there is also a message.
void set_knot_number_label(int a, int b, int c, int n) {
  number_label_on = n == 2 || n == 3;
  if (n == 2) par.nmnum = a, par.nmsb = b, par.nmsp = 0;
  if (n == 3) par.nmnum = a, par.nmsp = b, par.nmsb = c;
  if (n != 0 && !number_label_on) report_messagef("illegal number (%d) of parameters", n);
}

}  // namespace vortikal
