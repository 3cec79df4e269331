#pragma once

namespace vortikal {

/// Two pages of the control panel for loops of DNA: `panel set CONS 1` for the search, 2 for what is shown.
void register_dna_panel();

}  // namespace vortikal
