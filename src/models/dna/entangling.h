#pragma once

namespace vortikal {

/// `entangling` drives trials of the outside constructor `carc` and counts them.
void register_entangling_commands();

}  // namespace vortikal
