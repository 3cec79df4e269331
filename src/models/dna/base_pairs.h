#pragma once

namespace vortikal {

/// The link as a model of DNA: every bead carries a frame, which tells how a base pair lies there, and a letter A, T, G
/// or C. Both are saved with the link.
void register_base_pairs();

}  // namespace vortikal
