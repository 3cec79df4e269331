#pragma once

#include <string_view>

namespace vortikal {

/// "" takes back the last edit, and again within a second the one before it; "list" and "init" as the command `undo`.
void undo_command(std::string_view word);
/// Stores the link as a step of the history whether an edit is pending or not.
void store_undo_step();
/// Another one for each link, also for one that is loaded from memory. `undo`, `load -redo` and a load that fails bring
/// it back with the link.
extern int link_id;

void register_undo();

}  // namespace vortikal
