#pragma once

#include <string_view>

namespace vortikal {

/// Two pages of the control panel for loops of DNA: `panel set CONS 1` for the search, 2 for what is shown.
bool dna_page_is_open();
/// The view zooms out until all loops are in it, unless the user has looked closely at those before.
void dna_zoom_to_loops(bool closely = false);
/// A copy of the link that is whole in view when it's loaded.
void dna_store_loops(std::string_view name, bool closely = false);
/// The user has zoomed in on the loops that the link shows.
bool dna_seen_closely();
/// Loops have come from a file, which nobody has zoomed in on yet.
void dna_forget_zoom();

void register_dna_panel();

}  // namespace vortikal
