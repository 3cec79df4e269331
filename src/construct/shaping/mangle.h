#pragma once

namespace vortikal {

/// `mangle` turns arcs of the link by chance, `alternate` lifts its strands over and under each other.
void register_mangle_commands();

}  // namespace vortikal
