#pragma once

#include <memory>
#include <string_view>

#include "core/borrowing.h"
#include "core/kept.h"
#include "core/link.h"
#include "knotio/objects/sections.h"

namespace vortikal {

struct Knot;

// Copies of the link in memory, by name. A copy costs 24 bytes a bead.

/// Storing an empty link removes the name.
void snapshot_store(std::string_view name);
void snapshot_store(std::string_view name, const Knot& knot);
/// Loads a copy, or with merge adds it to the link; false with a message when there is none.
bool snapshot_restore(std::string_view name, bool merge = false);
bool snapshot_exists(std::string_view name);
/// None when there is no such copy.
std::shared_ptr<const Knot> snapshot_knot(std::string_view name);
void snapshot_delete(std::string_view name);
/// Forgets every copy, the undo history and all internal files.
void snapshot_clear_all();

/// The link as it is, with all it has, for a command that may fail after it has begun to change it.
class KeptLink {
 public:
  KeptLink();
  /// In place of an `undo_checkpoint`.
  void store_as_undo_step() const;
  /// Appends it to the present link, with what belongs to it. Copies get names of their own. False after a message.
  bool add_to_link(bool as_copies) const;
  /// As if nothing had happened since: the steps of `undo` that were stored meanwhile go too.
  void put_back() const;

 private:
  struct State;
  std::shared_ptr<const State> state_;
};
/// For the few who change what isn't the link's as soon as it is replaced. Hooks needn't ask.
extern bool link_is_set_aside;
/// While it lives the link is free for other work. The user, whoever has borrowed the scene and all who follow the link
/// notice nothing.
class LinkSetAside {
 public:
  LinkSetAside() = default;
  ~LinkSetAside();
  LinkSetAside(const LinkSetAside&) = delete;
  LinkSetAside& operator=(const LinkSetAside&) = delete;

 private:
  OwnWork unnoticed_;
  KeptLink link_;
  Kept<bool> aside_{link_is_set_aside, true};
  Kept<Slot<void()>> checkpoint_{undo_checkpoint, {}};
  Kept<HookList<KnotChangedStep>> changed_{knot_changed_hooks, {}};
  Kept<HookList<int>> before_load_{before_load_hooks, {}}, after_load_{after_load_hooks, {}},
      failed_load_{failed_load_hooks, {}};
};

/// While it lives, what changes the link belongs to the last step: a run that goes on, a page that is left. A line that
/// the user typed meanwhile has no part in it.
class SameUndoStep {
 public:
  SameUndoStep();
  ~SameUndoStep();
  SameUndoStep(const SameUndoStep&) = delete;
  SameUndoStep& operator=(const SameUndoStep&) = delete;

 private:
  bool pending_;
};

}  // namespace vortikal
