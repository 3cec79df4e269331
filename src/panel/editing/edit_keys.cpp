#include "panel/editing/edit_keys.h"

#include <cctype>

#include <GL/freeglut.h>

#include "app/shell/modes.h"
#include "core/link.h"
#include "core/output.h"
#include "dynamics/relax/relax.h"
#include "panel/editing/edit_mode.h"
#include "panel/editing/edit_settings.h"
#include "panel/editing/edit_tools.h"
#include "render/camera/trackball.h"

namespace vortikal {

namespace {

constexpr unsigned char kDelete = 127, kControlA = 1, kControlZ = 26;

template <class Change>
void change_selection(Change change) {
  for (int k = 0; k < link.component_count; ++k) change(link.component[k].flags);
}

/// Keys that act at once, whatever else goes on.
bool selection_key(const KeyEvent& event) {
  switch (event.key) {
    case kControlA:
      change_selection([](unsigned& flags) { flags |= kSelectedFlag; });
      return true;
    case kControlZ:
      change_selection([](unsigned& flags) { flags ^= kSelectedFlag; });
      return true;
    case kDelete:
      delete_selected_components(event.modifiers == GLUT_ACTIVE_SHIFT);
      return true;
    default:
      return false;
  }
}

struct ActionKey {
  unsigned char key;
  int action;
  int depth = 0;  ///< of the spring's end
};
const ActionKey kActionKeys[] = {{'a', kLengthAction}, {'c', kDeleteAction}, {'d', kDeleteAction}, {'f', kFlexAction},
                                 {'m', kMoveAction},   {'p', kPivotAction},  {'s', kSplitAction},  {'u', kLoopAction}};
const ActionKey kPullKeys[] = {{'e', kPullAction}, {'q', kPullAwayAction, -1}, {'w', kPullTowardsAction, 1}};

struct TurnKey {
  unsigned char key;
  int mode, axis;
};
const TurnKey kTurnKeys[] = {{'x', 1, 0}, {'y', 1, 1}, {'z', 1, 2}, {'i', 2, 0}, {'j', 2, 1}, {'k', 2, 2}};

template <class Key, std::size_t N>
const Key* find_key(const Key (&keys)[N], unsigned char key) {
  for (const Key& known : keys)
    if (known.key == key) return &known;
  return nullptr;
}

bool pulls_beads() {
  return relax_state.running && edit_action() >= kPullAwayAction;
}

/// While a relaxing bead is being pulled, these keys move the spring's end towards the viewer and away.
bool pull_key(const KeyEvent& event) {
  if (!pulls_beads()) return false;
  const ActionKey* key = find_key(kPullKeys, event.key);
  if (!key) {
    output_textf("%d\n", event.key);
    return false;
  }
  set_pull_depth(key->depth, event.x, event.y);
  set_edit_action(key->action);
  return true;
}

/// Ends what any key has chosen. With Shift or Ctrl pressed meanwhile, a key comes up as another letter than it went
/// down.
void key_comes_up() {
  trackball_constrain_axis(0, 0);
  if (pulls_beads()) set_edit_action(kPullAction);
  restore_edit_action();
}

/// True when the key was of use. A key that is pressed while an edit is under way changes nothing.
bool select_keyboard(const KeyEvent& event) {
  if (event.name) return false;
  set_pull_depth(0, event.x, event.y);
  if (!event.down) {
    key_comes_up();
    return true;
  }
  if (selection_key(event) || pull_key(event)) return true;
  const TurnKey* turn = find_key(kTurnKeys, event.key);
  const ActionKey* action = find_key(kActionKeys, event.key);
  if (!turn && !action) {
    // A key that is held repeats itself as a capital once Shift is down.
    const ActionKey* held = find_key(kActionKeys, (unsigned char)std::tolower(event.key));
    return held && held->action == edit_action();
  }
  if (mouse_button_down()) return true;
  if (turn) trackball_constrain_axis(turn->mode, turn->axis);
  if (action) set_edit_action(action->action);
  return true;
}

}  // namespace

void register_edit_keys() {
  on_key(InputStep::Selection, select_keyboard);
}

}  // namespace vortikal
