#pragma once

namespace vortikal {

void register_scenery_commands();

}  // namespace vortikal
