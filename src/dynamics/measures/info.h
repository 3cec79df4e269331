#pragma once

#include <string>
#include <string_view>

#include "command/command.h"
#include "core/hooks.h"

namespace vortikal {

/// The summary that `info` prints, each line behind the prefix; the style "short" is one line of numbers.
std::string tube_statistics(std::string_view style, std::string_view prefix);

/// What `coords` does in graph mode.
extern Slot<void(const CommandWords&)> list_graph;

void register_info_commands();

}  // namespace vortikal
