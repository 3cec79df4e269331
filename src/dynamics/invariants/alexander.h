#pragma once

namespace vortikal {

void register_alexander_commands();

}  // namespace vortikal
