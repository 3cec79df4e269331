/*
 * Builds knots and chains from sliders, with one group of settings and one create function for
 * each kind of link. The sliders write straight into the settings; their callbacks then call the
 * create function if `auto create` is ticked, while the `create` button calls it in any case.
 * Braids come from another page builder and share this page.
 */
#include "panel/pages/constructions_page.h"

#include <algorithm>
#include <cstdlib>

#include "construct/links/chains.h"
#include "construct/links/lissajous.h"
#include "construct/links/torus.h"
#include "core/files.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/parameters.h"
#include "panel/pages/braids_panel.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

namespace {

constexpr unsigned kCons = panel_mask(kConsPanel);
constexpr int kUnboundedNarrow = kLinear | kUnbounded | kNarrow;

/// `create` at once: the link is built anew whenever a slider of the section moves.
struct {
  // A count of beads set by hand lasts until N or M moves while `auto set` is on.
  int p = 2, q = 5, beads = 80;
  int choose_beads = 1, create_at_once = 0;
} torus;
struct {
  int nx = 3, ny = 5, nz = 7, nk = 0, beads = 80;
  double phi_x = 0.1, phi_y = 0.7, phi_z = 0;
  int choose_beads = 0;  // only its box shows it
  int create_at_once = 0;
} lissajous;
struct {
  int rings = 12, beads = 9, half_twists = 0;
  int create_at_once = 0;
} chain;

// Only N, M and the beads are handed over; the sliders for rtor, dtor, phi and rot write into par
// instead. The silence lasts until the function returns.
void torus_create() {
  const SilentScope silence;
  construct_torus_knot(torus.p, torus.q, torus.beads);
}
void torus_shape_changed() {
  // Keeps at least five beads, whether the number came from the slider or from the formula for N
  // and M.
  torus.beads = std::max(torus.beads, 5);
  if (torus.create_at_once) torus_create();
}
// The number of beads must be settled before torus_shape_changed, which may build the knot with
// it.
void torus_pq_changed() {
  if (torus.choose_beads) {
    const long p = std::labs(torus.p), q = std::labs(torus.q);
    // For N = 2 and M = 5 this is (2 + 5 + 15 + 10) * 1 = 32. For 4 and 6 the common divisor
    // doubles it: (10 + 18 + 10) * 2 = 76. Signs don't count, and the result stays between 30 and
    // 222.
    torus.beads = int(std::clamp((p + q + 3 * std::max(p, q) + 10) * int_gcd(int(p), int(q)), 30L, 222L));
  }
  torus_shape_changed();
}

void lissajous_create() {
  const SilentScope silence;
  const auto& s = lissajous;
  // The last value is true when nk isn't 0, so the constructor is told whether the term with nk
  // and phi_z is in use.
  construct_lissajous({s.nx, s.ny, s.nz, s.phi_x, s.phi_y, s.nk, s.phi_z, s.nk != 0}, s.beads);
}
void lissajous_changed() {
  if (lissajous.create_at_once) lissajous_create();
}

void chain_create() {
  const SilentScope silence;
  construct_chain(chain.rings, chain.beads, chain.half_twists);
}
void chain_changed() {
  if (chain.create_at_once) chain_create();
}

void build_torus_section(const PageBuilder& page) {
  page.label("Torus", 4, 268);
  page.label("knots", 4, 263);
  page.button("create", torus_create, 30, 265, 16.18);
  // These boxes have no callback: ticking one builds and recalculates nothing until a slider
  // moves.
  page.boxes(torus.create_at_once, " auto create", nullptr, 48.18, 266);
  page.boxes(torus.choose_beads, " auto set", nullptr, 4, 254);
  page.slider(kExponential | kUnbounded | kNarrow, torus.beads, " ntor", torus_shape_changed, 82, 253, 74, 30, 222);
  page.slider(kUnboundedNarrow, torus.p, " N", torus_pq_changed, 4, 241, 74, 1, 40);
  page.slider(kUnboundedNarrow, torus.q, " M", torus_pq_changed, 82, 241, 74, 1, 40);
  page.slider(kUnboundedNarrow, par.R_torus, " rtor", torus_shape_changed, 4, 229, 74, 0, 12);
  page.slider(kUnboundedNarrow, par.d_torus, " dtor", torus_shape_changed, 82, 229, 74, 0, 6);
  page.slider(kUnboundedNarrow, par.phi_torus, " phi", torus_shape_changed, 4, 217, 74, 0, 22);
  page.slider(kUnboundedNarrow, par.rot_torus, " rot", torus_shape_changed, 82, 217, 74, 0, 22);
}

void build_lissajous_section(const PageBuilder& page) {
  page.label("Lissajous", 4, 204);
  page.label("knots", 4, 199);
  page.button("create", lissajous_create, 30, 201, 16.18);
  page.boxes(lissajous.create_at_once, " auto create", nullptr, 48.18, 202);
  page.boxes(lissajous.choose_beads, " auto set", nullptr, 4, 190);
  page.slider(kExponential, lissajous.beads, " Num bead", lissajous_changed, 35, 189, 121, 30, 600);
  page.slider(kUnboundedNarrow, lissajous.nx, " nx", lissajous_changed, 4, 177, 74, -15, 15);
  page.slider(kUnboundedNarrow, lissajous.ny, " ny", lissajous_changed, 82, 177, 74, -15, 15);
  page.slider(kUnboundedNarrow, lissajous.nz, " nz", lissajous_changed, 4, 165, 74, -15, 15);
  page.slider(kUnboundedNarrow, lissajous.nk, " nk", lissajous_changed, 82, 165, 74, -15, 15);
  // The phases run over one full turn in radians, and unlike the frequencies above they are
  // bounded by the slider.
  page.slider(kLinear, lissajous.phi_x, " phix", lissajous_changed, 4, 153, 152, 0, 2 * kPi);
  page.slider(kLinear, lissajous.phi_y, " phiy", lissajous_changed, 4, 141, 152, 0, 2 * kPi);
  page.slider(kLinear, lissajous.phi_z, " phiz", lissajous_changed, 4, 129, 152, 0, 2 * kPi);
}

void build_chain_section(const PageBuilder& page) {
  page.label("Chains", 4, 113);
  page.button("create", chain_create, 30, 113, 16.18);
  page.boxes(chain.create_at_once, " auto create", nullptr, 48.18, 114);
  page.slider(kLinear, chain.rings, " N", chain_changed, 4, 101, 152, 6, 102);
  page.slider(kLinear, chain.beads, " K", chain_changed, 4, 89, 74, 6, 22);
  page.slider(kLinear, chain.half_twists, " twist", chain_changed, 82, 89, 74, -10, 10);
}

void build_constructions_panel() {
  const PageBuilder page{kCons};
  build_torus_section(page);
  build_lissajous_section(page);
  build_chain_section(page);
  // The braids begin at height 74, below the last row of the chains at 89.
  build_braids_panel(kCons, 74);
}

void print_entry_text() {
  // Runs whenever the page is entered; if the file can't be read, nothing is printed.
  if (const auto text = read_whole_file(find_file_path("ConsPanelEntry.txt", FileUse::Own))) output_text(*text);
}

}  // namespace

void register_constructions_page() {
  register_panel_page(
      {.panel = kConsPanel, .subpanels = 1, .build = build_constructions_panel, .enter = print_entry_text});
}

}  // namespace vortikal
