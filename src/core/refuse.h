#pragma once

#include <string_view>

#include "core/output.h"

namespace vortikal {

/// Tells the user what is wrong. For functions that are false after a message: `return refuse("!too few beads");`
inline bool refuse(std::string_view message) {
  report_message(message);
  return false;
}

}  // namespace vortikal
