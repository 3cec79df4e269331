#pragma once

namespace vortikal {

/// Two pages of the control panel for loops of DNA: `panel set CONS 1` for the search, 2 for what is shown.
/// While a page of the loops is shown, the view zooms out until all of them are in it.
void dna_zoom_to_loops();

void register_dna_panel();

}  // namespace vortikal
