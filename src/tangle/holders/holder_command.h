#pragma once

namespace vortikal {

void register_tholder_commands();

}  // namespace vortikal
