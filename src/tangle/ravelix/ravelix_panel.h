#pragma once

namespace vortikal {

/// The pages of the tangle solver: knots and tangles to choose, crossing changes, relaxation of a tangle.
void register_ravelix_panel();

}  // namespace vortikal
