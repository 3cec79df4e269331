#pragma once

namespace vortikal {

void register_tangle_commands();

}  // namespace vortikal
