#pragma once

#include <string_view>

namespace vortikal {

/// Runs a line that another program has sent. Like a typed one it is a step of `undo` and gets its answer.
void run_sent_line(std::string_view line);

}  // namespace vortikal
