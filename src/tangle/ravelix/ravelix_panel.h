#pragma once

namespace vortikal {

/// The pages of the tangle solver: knots and tangles to choose, crossing changes, relaxation of a tangle.
void register_ravelix_panel();
/// Ends what the relaxation of one part has frozen and walled in.
void free_relaxed_part();

}  // namespace vortikal
