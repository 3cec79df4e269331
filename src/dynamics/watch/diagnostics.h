#pragma once

namespace vortikal {

void register_diagnostic_commands();

}  // namespace vortikal
