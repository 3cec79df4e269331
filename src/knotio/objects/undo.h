#pragma once

#include <string_view>

#include "core/hooks.h"

namespace vortikal {

/// "" takes back the last edit, and again within a second the one before it; "list" and "init" as the command `undo`.
void undo_command(std::string_view word);
/// Stores the link as a step of the history whether an edit is pending or not.
void store_undo_step();
/// Before that: the last look at the link as the line before has left it.
extern HookList<int> before_undo_step;
extern int undone_link;  ///< `link_number` when the last `undo` or `load -redo` had put a link back

void register_undo();

}  // namespace vortikal
