#pragma once

namespace vortikal {

void register_homfly_command();
/// The command `id`, which names the knot or link by its polynomial.
void register_identify_commands();

}  // namespace vortikal
