#pragma once

#include <string>
#include <vector>

#include "command/trust.h"
#include "core/kept_beads.h"

namespace vortikal {

// Choosing among components with the mouse, which scripts switch on with `select`. The mouse then doesn't edit.

enum SelectState {
  kNotSelecting = 0,
  kFlexPicking = 3,       ///< the beads under the mouse show where they would flex to
  kSelectionActions = 4,  ///< a click on a component runs its command line
};
SelectState select_state();
inline bool selecting() {
  return select_state() != kNotSelecting;
}
void stop_selecting();
/// Until it goes on, or somebody starts it anew.
void pause_selecting(bool pause);
/// -1: none. Only with selection actions.
int component_under_mouse();
/// What the component under the mouse says for itself, and the mouse's place.
struct SelectionLabel {
  std::string text;
  int x = 0, y = 0;
};
const SelectionLabel& selection_label();

/// What a component says and does when the mouse comes to it.
struct SelectionAction {
  KeptComponent component;
  std::string label;
  StoredLine command;
  bool operator==(const SelectionAction&) const = default;
};
/// One for a component. They outlast `select off`.
extern std::vector<SelectionAction> selection_actions;

/// The size of every mark in the view.
extern double select_scale;

void register_select_commands();

}  // namespace vortikal
