#pragma once

namespace vortikal {

/// The command `refine`: more beads, fewer, or the same number at even distances.
void register_refine();

}  // namespace vortikal
