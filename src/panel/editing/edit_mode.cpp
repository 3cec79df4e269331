#include "panel/editing/edit_mode.h"

#include <optional>
#include <utility>

#include <GL/freeglut.h>

#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/reset.h"
#include "command/trust.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/relax.h"
#include "knotio/objects/snapshots.h"
#include "panel/editing/edit_settings.h"
#include "panel/editing/edit_tools.h"
#include "panel/editing/select_command.h"
#include "panel/editing/select_picking.h"

namespace vortikal {

namespace {

struct {
  bool editing = false;  ///< the Edit page is shown
  bool pulling = false;  ///< the link relaxes with `drag`
  int action = kNoAction;
  bool restore_action = false;
  bool button_down = false;
  StoredLine click_callback;
} mode;

/// From the press on an item to the release.
struct {
  bool under_way = false;
  const EditTool* tool = nullptr;       ///< null: nothing more happens
  bool stored = false;                  ///< as a step of undo
  std::optional<KeptLink> before = {};  ///< at the press, when it was safe; else the user may be about to mend it
} edit;

int last_bead = -1;  ///< under the mouse while it pulled beads, for `mouse bead`

int usual_action() {
  return mode.pulling ? kPullAction : edit_settings.action;
}

void run_click_callback(int n) {
  if (mode.click_callback.text().size() < 4) return;
  const StoredLine callback = mode.click_callback;  // it may set another one
  callback.run_at_click(" " + std::to_string(n));
}

void press(int x, int y) {
  edit = {true};
  run_click_callback(0);
  if (!hover_item.kind) return;  // the callback has changed the link
  if (hover_item.kind == kHandleItem) {
    link.component[hover_item.index].flags ^= kSelectedFlag;
    return;
  }
  edit.tool = find_edit_tool(mode.action, hover_item.kind);
  if (edit.tool && edit_settings.prohibit_unsafe && is_safe()) edit.before.emplace();
  if (edit.tool && edit.tool->press) edit.tool->press(x, y);
}

void release(int x, int y) {
  const bool on_item = hover_item.kind;  // else the click has been called off
  if (on_item) run_click_callback(0);
  const EditTool* tool = edit.tool;
  if (tool && tool->release) tool->release(x, y);
  drop_dragged_items();
  forget_hover_item();
  set_view_cursor(0);
  edit.under_way = false;
  if (on_item) run_click_callback(1);
  if (mode.restore_action) restore_edit_action();
  // Worms may bend as they like.
  if (!tool || tool->action == kPivotAction || !edit_made_link_unsafe()) return;
  restore_link_before_edit();
  output_text("\n");
  report_message("!Prohibiting operation because it creates an unsafe position.");
}

bool manipulate_mouse(const MouseEvent& event) {
  if (event.button > GLUT_RIGHT_BUTTON) return false;  // the wheel
  mode.button_down = event.state == GLUT_DOWN;
  const bool left = event.button == GLUT_LEFT_BUTTON;
  if (edit.under_way) {  // even if the mouse has got another task meanwhile
    if (left && event.state == GLUT_UP) release(event.x, event.y);
    return true;
  }
  if (event.state == GLUT_UP || !manipulating()) return false;
  find_hover_item(event.x, event.y);
  if (!left) forget_hover_item();
  if (!hover_item.kind) return false;
  press(event.x, event.y);
  return true;
}

bool manipulate_motion(int x, int y) {
  if (!edit.under_way) return false;
  if (edit.tool && edit.tool->motion) edit.tool->motion(x, y);
  return true;
}

void drag_passive_motion(int x, int y) {
  if (!manipulating()) return;
  find_hover_item(x, y);
  if (mode.pulling && hover_item.kind == kBeadItem) last_bead = hover_item.index;
}

void mouse_command(const CommandWords& line) {
  if (line.word(1) == "bead") output_textf("%d\n", last_bead);
}

/// Beads have other numbers now.
void link_changed() {
  edit.tool = nullptr;
  drop_dragged_items();
  forget_hover_item();
}

}  // namespace

void set_manipulate_callbacks(bool on) {
  mode.editing = on;
  if (!on) link_changed();
}
void set_drag_mode(bool on) {
  if (on == mode.pulling) return;
  mode.pulling = on;
  if (on)
    set_pickable_kinds("bc");
  else
    link_changed();
  set_edit_action(usual_action());
}
bool manipulating() {
  return (mode.editing || mode.pulling) && mouse_turns_view() && !selecting();
}

int edit_action() {
  return mode.action;
}
void set_edit_action(int action) {
  if (std::exchange(mode.action, action) != action) redisplay_window(kViewWindow);
}
void restore_edit_action() {
  mode.restore_action = edit.under_way;
  if (!edit.under_way) set_edit_action(usual_action());
}
bool mouse_button_down() {
  return mode.button_down;
}

void edit_checkpoint() {
  if (!std::exchange(edit.stored, true)) undo_checkpoint();
}
bool edit_made_link_unsafe() {
  if (!edit_settings.prohibit_unsafe || !edit.before) return false;
  bool safe = false;  // when nobody waits for the answer, the link goes back too
  run_guarded("edit", [&] { safe = is_safe(); });
  return !safe;
}
void restore_link_before_edit() {
  const KeptLink before = *edit.before;  // the link changes
  before.put_back();
}

void set_click_callback(const std::string& line) {
  mode.click_callback = StoredLine(line);
}

void register_edit_mode() {
  InteractionModeRecord editing;
  editing.view_mouse = true;
  register_interaction_mode(kEditing, editing);
  on_mouse(InputStep::Selection, manipulate_mouse);
  on_motion(InputStep::Selection, manipulate_motion);
  on_passive_motion(drag_passive_motion);
  register_command("mouse", mouse_command);
  knot_changed_hooks.add(KnotChangedStep::Motion, link_changed);
  set_drag_mode_hook = [](int on) { set_drag_mode(on); };
  add_reset_hook(ResetStep::Editing, [] {
    set_drag_mode(false);
    link_changed();
    if (reset_is_users()) mode.click_callback = {};
  });
}

}  // namespace vortikal
