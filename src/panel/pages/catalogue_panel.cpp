/*
 * Builds a page that loads decorative knots by series and number of crossings, chosen by the user
 * or at random. The button's number carries both choices to load_decorative_knot, which prepares
 * the view, picks the knot and then fits it. The check boxes set flags that are read at the next
 * load.
 */
#include "panel/pages/catalogue_panel.h"

#include <string>

#include "command/command.h"
#include "core/files.h"
#include "core/numbers.h"
#include "knotio/collections/catalogue.h"
#include "panel/toolkit/page_builder.h"
#include "panel/toolkit/panel_window.h"

namespace vortikal {

namespace {

constexpr int kFewest = 3, kMost = 8;  // crossings

/// How the view is prepared for a new knot.
int orthographic = 1, thin_tubes = 1, centred_view = 1, fitted = 1;

/// The numbers of buttons: 100 times the series (0: d, 1: c, 2: either of them) and the crossings, or 2 for any.
void load_decorative_knot(int n) {
  execute_command("delete all");
  if (orthographic) execute_command("ortho");
  if (thin_tubes) execute_command("sradius=.4");
  if (centred_view) execute_command("vscale=.23;untran");
  // 105 is series c with 5 crossings, and 202 leaves both to chance. The 2 is free to mean any
  // number because kFewest is 3.
  const int series = n / 100, wanted = n % 100;
  const int crossings = wanted == 2 ? random_int_range(kFewest, kMost + 1) : wanted;
  const bool c = series == 1 || (series == 2 && random_uniform() < 0.5);
  catalogue_random_pick(crossings, c ? "c" : "d");
  // Comes after the pick, as it has to measure the new knot; the settings above don't depend on
  // it.
  if (fitted) execute_command("fitto 16;centre mass");
}

void build_catalogue_panel() {
  // Without the catalogue's files the page stays empty.
  if (find_file_path("d3/0.k").empty()) return;
  const PageBuilder page{panel_mask(kCatPanel)};
  page.label("Knot catalogues (many stick)", 4, 275);
  page.choice(catalogue_kind, " basic| ms| mseq| mscl", nullptr, 130, 240, 26.67);
  page.label("Decorative knots", 4, 204);
  constexpr double kWidth = 20.57, kStep = 22.57;
  const struct {
    const char *all, *name;
    double y;
  } series[] = {{"d3-d8", "d", 192}, {"c3-c8", "c", 180}, {"all", "", 168}};
  // The row's index is the series in the button's number, so the table must keep the order d, c,
  // either.
  for (int s = 0; s < 3; ++s) {
    const auto& [all, name, y] = series[s];
    page.button(all, load_decorative_knot, 100 * s + 2, 2, y, kWidth);
    for (int k = kFewest; k <= kMost; ++k) {
      const std::string number = std::to_string(k);
      // For k = 5 the rows give "d5" with 5, "c5" with 105 and "c5/d5" with 205, all at x = 2 + 3
      // * 22.57 = 69.71. The first column is left to the button for any crossings.
      page.button((s == 2 ? "c" + number + "/d" : name) + number, load_decorative_knot, 100 * s + k,
                  2 + kStep * (k - kFewest + 1), y, kWidth);
    }
  }
  page.boxes(orthographic, " set ortho", nullptr, 4, 156, 6.5);
  page.boxes(thin_tubes, " set sradius", nullptr, 44, 156, 6.5);
  page.boxes(centred_view, " untran", nullptr, 84, 156, 6.5);
  page.boxes(fitted, " fitto 16", nullptr, 124, 156, 6.5);
}

}  // namespace

void register_catalogue_panel() {
  register_panel_page({.panel = kCatPanel, .build = build_catalogue_panel});
}

}  // namespace vortikal
