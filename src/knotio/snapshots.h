#pragma once

#include <string_view>

namespace vortikal {

struct Knot;

// Copies of the link in memory, by name. A copy costs 24 bytes a bead.

/// Storing an empty link removes the name.
void snapshot_store(std::string_view name);
void snapshot_store(std::string_view name, const Knot& knot);
/// Loads a copy, or with merge adds it to the link; false with a message when there is none.
bool snapshot_restore(std::string_view name, bool merge = false);
bool snapshot_exists(std::string_view name);
void snapshot_delete(std::string_view name);
/// Forgets every copy, the undo history and all internal files.
void snapshot_clear_all();

/// Raised when the user starts something that `undo` takes back as one step: a typed line, a mouse edit. The next
/// `undo_checkpoint` then stores the link.
void raise_undo_pending();
/// What follows isn't the user's edit.
void drop_undo_pending();

}  // namespace vortikal
