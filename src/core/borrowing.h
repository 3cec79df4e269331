#pragma once

#include "core/hooks.h"

namespace vortikal {

// Zoo grids, pages, solver displays, graphs of paths, lattice runs and movies borrow the link, the look or the forces.
// There is one borrower at a time, and it gives back exactly once: when it ends by itself, before the next one borrows,
// before `reset all`, or at one of the events that it names.

enum SceneEvent : unsigned {
  kNewLink = 1,      ///< the link is about to be replaced, or to get a construction or a file added
  kLinkEdited = 2,   ///< it is changed in any way
  kPageLeft = 4,     ///< the control panel shows another tab
  kLinkRelaxes = 8,  ///< its dynamics begin to run
};

/// Known by its address, so each is a constant of its module.
struct Borrower {
  void (*give_back)();
  unsigned ends_at = 0;             ///< bits of SceneEvent
  unsigned own_panels = 0;          ///< tabs, in the form of panel_mask; to come to one ends nothing
  void (*after_reset)() = nullptr;  ///< a page that stays open borrows anew
  bool outlasts_undo = false;       ///< taking back an edit of the link that it shows is no new link
  bool hides_link = false;          ///< `undo` ends it, and leaves alone what nobody sees
};

/// Ends the present borrower. Only then may the new one note how things are. False when it has the scene already.
bool borrow_scene(const Borrower& borrower);
/// Null for none.
const Borrower* scene_borrower();
/// Ends whoever has the scene, or only this one.
void end_borrowing();
void end_borrowing(const Borrower& borrower);
void tell_borrower(SceneEvent event);
/// At `kNewLink`, unless the present link is only set aside.
extern Slot<void()> new_link_hook;
/// The link may be on show again, or another one: whenever the scene has been lent, before the borrower notes how
/// things are, or given back; when own work is over; after every event, timer and line, every `undo` and `load`. Does
/// nothing while no event ends a borrower.
void settle_scene();
extern Slot<void()> settle_scene_hook;

/// While it lives, no event ends this borrower; without one, no event ends any.
class OwnWork {
 public:
  explicit OwnWork(const Borrower* borrower = nullptr);
  ~OwnWork();
  OwnWork(const OwnWork&) = delete;
  OwnWork& operator=(const OwnWork&) = delete;
};
/// Whether the lines that run now are the program's own and not the user's.
bool in_own_work();

}  // namespace vortikal
