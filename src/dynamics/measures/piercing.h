#pragma once

namespace vortikal {

void register_stats_commands();

}  // namespace vortikal
