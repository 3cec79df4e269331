/*
 * Lays out two pages of the control panel, one to set up and start a search for loops and one for
 * the look of the drawing, and decides how far the view is zoomed on loops. Most sliders work
 * directly on fields of `dna`, `dna_search`, `dna_look` and `par`, with a callback where a change
 * has to be passed on. The zoom functions share `seen`: dna_zoom_to_loops notes the solution it
 * was called for, and dna_seen_closely later asks whether the link still shows that one.
 */
#include "models/dna/dna_panel.h"

#include "command/command.h"
#include "core/numbers.h"
#include "core/parameters.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/snapshots.h"
#include "models/dna/dna_figures.h"
#include "models/dna/dna_files.h"
#include "models/dna/dna_loops.h"
#include "models/dna/dna_search.h"
#include "models/dna/dna_view.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"
#include "render/specials/utility_sphere.h"
#include "render/view/link_zoom.h"

namespace vortikal {

namespace {

constexpr unsigned kCons = panel_mask(kConsPanel);
constexpr int kExp = kExponential | kUnbounded, kLin = kLinear | kUnbounded;
constexpr double kWide = 74, kHalf = 67.5;

constexpr double kSeen = 4;             ///< from the middle of the view almost to its edge, at zoom 1
// Weak, so that it doesn't keep an old solution alive; once that is gone, lock() gives null.
std::weak_ptr<const DnaSolution> seen;  ///< the view has been zoomed to its loops
double grey = 0;                        ///< of the background

void dna_set_background_grey() {
  // Clamped first, so that each channel fits its byte and the top byte stays 0xff. A grey of 0.2
  // becomes 51 or 0x33, and the background 0xff333333.
  grey = clamp01(grey);
  const unsigned g = unsigned(round_to_int(grey * 255));
  par.background = 0xff000000 | g << 16 | g << 8 | g;
}
/// Whoever has changed the background.
void show_background_grey() {
  // One channel stands for all three. `grey` is only changed when it would round to another byte:
  // 0.25 is stored as 64, and reading that back each time would turn it into 0.25098.
  const int g = par.background >> 8 & 0xff;
  if (round_to_int(clamp01(grey) * 255) != g) grey = g / 255.0;
}
void dna_draw_mask_changed(int, int* mask) {
  set_dna_draw_mask(*mask);
}

void ldna_make_display_panel() {
  execute_command("backface f");
  const PageBuilder page{kCons, kDnaDisplaySubpanel};
  DnaLook& look = dna_look;
  page.label("DNA looping display", 4, 275);
  page.slider(kExp, look.cone_height, " height", nullptr, 4, 251, kWide, 0.2, 5);
  page.slider(kExp, look.cone_slices, " slices", nullptr, 4, 239, kWide, 5, 102)->bound_count(3, kMostConePieces);
  page.slider(kExp, look.cone_stacks, " stacks", nullptr, 4, 227, kWide, 1, 30)->bound_count(1, kMostConePieces);
  page.slider(kExp, look.fan_height, " height", nullptr, 82, 251, kWide, 0.2, 5);
  page.label("Show:", 4, 211);
  page.label("Label font:", 34, 211);
  build_utility_sphere_panel(kCons, kDnaDisplaySubpanel, 82, 211);
  page.boxes(look.mask, " arcs| points| vectors| cones| fans| zones| perps| chords| text", dna_draw_mask_changed, 4,
             157, 54);
  page.choice(look.font, " Helvetica| Helvetica (sm)| Times| Other", nullptr, 34, 187, 24);
  page.slider(
      kExp, par.cyl_rad, " cyl-rad", [] { execute_commandf("cyl-rad = %g", par.cyl_rad); }, 4, 145, kWide, 0.02, 2);
  page.slider(kExp, look.label_offset, " offset", nullptr, 4, 133, kWide, 0.2, 2);
  page.slider(kExp, look.vector_scale, " vscale", nullptr, 4, 121, kWide, 0.2, 2);
  page.slider(kLin, grey, " bgvalue", dna_set_background_grey, 4, 109, kWide, 0, 1);
  page.button("--> Search", dna_panel_action, kShowDnaSearch, 4, 4, 35);
}

/// A pair of sliders for the least and the greatest value.
void add_limits(const PageBuilder& page, std::string_view label, Limits& limits, void (*callback)(), double y,
                double min, double max) {
  page.label(label, 4, y);
  page.slider(kLin, limits.low, " min", callback, 17, y, kHalf, min, max);
  page.slider(kLin, limits.high, " max", callback, 88.5, y, kHalf, min, max);
}

void ldna_make_search_panel() {
  // `both` puts a widget on the two pages at once, so the cone and fan sliders and the last button
  // are made here and not again in ldna_make_display_panel.
  const PageBuilder page{kCons, kDnaSearchSubpanel}, both{kCons, kDnaSearchSubpanel | kDnaDisplaySubpanel};
  DnaSearchSettings& search = dna_search;
  const auto action = [&page](std::string_view text, DnaAction what, double x, double y, double width) {
    page.button(text, dna_panel_action, what, x, y, width);
  };
  page.label("DNA looping search", 4, 275);
  both.slider(kLin, search.cone, " cone", nullptr, 4, 263, kWide, 0, 180);
  both.slider(kLin, search.fan, " fangle", nullptr, 82, 263, kWide, 0, 180);
  page.slider(kExp, dna.length[0], " length0", nullptr, 4, 251, kWide, 5, 150);
  page.slider(kExp, dna.length[1], " length1", nullptr, 82, 251, kWide, 5, 150);
  page.slider(kLin, search.closest, " close", dna_set_closest, 4, 239, kWide, 0, 90);
  page.slider(kExp, dna.edges, " Nedges", nullptr, 82, 239, kWide, 9, 30);
  action("ACN", kShowAcn, 4, 227, 35);
  page.boxes(dna.exclude, " exclude intradomainal xings", nullptr, 43, 227);
  add_limits(page, "inv", dna.inverse_acn, nullptr, 215, 0, 3);
  add_limits(page, "dir", dna.direct_acn, nullptr, 203, 0, 3);
  // draw_points compares with dna_search.cosine, not with these degrees, so a change takes effect
  // only once that field follows. The arc below is converted at each draw and needs no callback.
  add_limits(page, "intang", search.inside, dna_set_intangle_window, 191, 0, 180);
  add_limits(page, "arc", search.arc, nullptr, 179, 70, 120);
  page.slider(kExponential, search.seconds, " search", nullptr, 88.5, 167, kHalf, 0.5, 102.2);
  action("set spar", kSetSpar, 4, 155, 35);
  action("set ipar", kSetIpar, 43, 155, 35);
  action("set from file and search", kSetAndSearch, 4, 143, 74);
  action("search", kSearchLoops, 82, 143, 35);
  action("stop", kStopSearch, 121, 143, 35);
  // Five buttons with gaps of 4 fill the same width as two columns: the step is 31.2, and the last
  // one ends at 128.8 + 27.2 = 156, as does 82 + 74.
  constexpr double kFifth = 27.2;
  action("inv", kFetchInverse, 4, 131, kFifth);
  action("dir", kFetchDirect, 35.2, 131, kFifth);
  action("pre", kMakePre, 66.4, 131, kFifth);
  action("HJ", kMakeJunction, 97.6, 131, kFifth);
  action("post", kMakePost, 128.8, 131, kFifth);

  page.label("Browse:", 4, 119);
  page.boxes(par.verbose, " verbose output", nullptr, 84, 119);
  page.slider(kLinear, dna_browser.digits, " format", dna_browse_show_range, 4, 107, kWide, 2, 5);
  page.slider(kExp, dna_browser.count, " num soln", nullptr, 82, 107, kWide, 10, 1000);
  page.slider(kLin, dna_browser.number, " load", dna_browse_current, 4, 95, kWide, 0, 100);
  page.button("load", dna_browse_step, 0, 82, 95);
  page.button("prev", dna_browse_step, -1, 108, 95);
  page.button("next", dna_browse_step, 1, 134, 95);

  // Choices count from 1: dna_try_once takes 2 as planar, and dna.join is 1 for curves and 2 for
  // lines.
  page.choice(search.method, "default|planar", nullptr, 4, 77, 12);
  page.label("method", 29, 77);
  page.choice(dna.join, "bezier|line", nullptr, 66.4, 77, 12);
  page.label("join", 91.4, 77);
  action("remake", kRemakeLoops, 124.8, 80, 31.2);
  action("--> Display", kShowDnaDisplay, 4, 4, 35);
  both.button(
      "--> Constructions", [](int) { set_panel(kCons, 1); }, 0, 108, 4, 48);
}

/// They have sliders in common.
void build() {
  ldna_make_search_panel();
  ldna_make_display_panel();
}

}  // namespace

bool dna_page_is_open() {
  return current_panel() == kCons && current_subpanel() & (kDnaSearchSubpanel | kDnaDisplaySubpanel);
}
// Either way the present solution is noted in `seen`. While a new one is being made there is none,
// and `seen` becomes empty.
void dna_zoom_to_loops(bool closely) {
  if (closely)
    par.vscale = zoom_without_link();  // a copy of the loops may have brought its own
  else
    zoom_out_to_link(kSeen);
  seen = dna.solution;
}
void dna_store_loops(std::string_view name, bool closely) {
  dna_zoom_to_loops(closely);
  snapshot_store(name);
}
bool dna_seen_closely() {
  const bool users_zoom = par.vscale == zoom_without_link();  // else the loops have moved or grown
  // dna.solution is tested before the comparison, since two null pointers would be equal. The last
  // test asks whether the farthest bead lies beyond the view: at a distance of 10, a scale of 0.5
  // gives 5, more than kSeen, and counts as close, but 0.3 gives 3 and doesn't.
  return users_zoom && dna.type && dna.solution && seen.lock() == dna.solution &&
         clearly_less(kSeen, par.vscale * knot_distance_range_from_origin().largest);
}
// With `seen` empty, dna_seen_closely is false until dna_zoom_to_loops notes a solution again.
void dna_forget_zoom() {
  seen.reset();
}

void register_dna_panel() {
  // One entry serves both pages, so `build` makes the widgets of the two together and the hooks
  // are the same for either.
  register_panel_page({.panel = kConsPanel,
                       .subpanels = kDnaSearchSubpanel | kDnaDisplaySubpanel,
                       .build = build,
                       .enter = take_up_dna_mask,
                       .leave = put_dna_mask_aside,
                       .refresh = show_background_grey});
}

}  // namespace vortikal
