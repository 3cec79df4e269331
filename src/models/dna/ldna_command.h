#pragma once

namespace vortikal {

/// `ldna` searches, shows and saves loops of DNA that a protein holds.
void register_ldna_commands();

}  // namespace vortikal
