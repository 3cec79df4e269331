#pragma once

#include <string_view>

namespace vortikal {

// Copies of the link in memory, by name, and the undo history that rests on them.

void snapshot_store(std::string_view name);
/// Loads a copy; false with a message when there is none.
bool snapshot_restore(std::string_view name);
bool snapshot_exists(std::string_view name);
void snapshot_delete(std::string_view name);
void snapshot_clear_all();

/// Raised when the user starts something that `undo` takes back as one step: a typed line, a mouse edit.
void raise_undo_pending();

}  // namespace vortikal
