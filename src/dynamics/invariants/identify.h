#pragma once

namespace vortikal {

/// The command `id`, which names the knot or link by its polynomial.
void register_identify_commands();

}  // namespace vortikal
