/*
 * Lets the user choose a component or bead with the mouse and runs the command line stored for a
 * component. The `select` command fills `selection_actions` and sets the state through
 * `start_selecting`; mouse handlers then keep `selection` up to date for the code that draws the
 * highlight and label. A click counts only if press and release fall on the same component.
 * Handlers return true for events they use up and false for those left to others.
 */
#include "panel/editing/select_command.h"

#include <algorithm>

#include <GL/freeglut.h>

#include "app/shell/modes.h"
#include "app/shell/windows.h"
#include "command/command.h"
#include "command/harmless.h"
#include "command/options.h"
#include "command/reset.h"
#include "core/link.h"
#include "core/output.h"
#include "panel/editing/edit_mode.h"
#include "panel/editing/select_picking.h"

namespace vortikal {

std::vector<SelectionAction> selection_actions;
double select_scale = 1;

namespace {

struct Selection {
  SelectState state = kNotSelecting;
  bool paused = false;
  int component = -1;      ///< under the mouse
  HoverItem pressed = {};  ///< while a button is held on an item
  int pressed_component = -1;
  SelectionLabel label = {};
};
Selection selection;

const SelectionAction* action_of(int component) {
  const auto found = std::ranges::find_if(
      selection_actions, [=](const SelectionAction& action) { return action.component.number() == component; });
  // The test for a negative number is needed because an action's own `number()` can be negative
  // too, and -1 would match it.
  return component < 0 || found == selection_actions.end() ? nullptr : &*found;
}

void mouseMoveSelect(int x, int y) {
  find_hover_item(x, y);
  if (selection.state != kSelectionActions) return;
  const int component = hover_item.kind == kCylinderItem ? hover_item.component() : -1;
  const SelectionAction* action = action_of(component);
  const std::string text = action ? action->label : "";
  // A label follows the mouse, so it needs a new picture at every move; without one, only a change
  // of component does.
  if (component != selection.component || !text.empty()) redisplay_window(kViewWindow);
  selection.component = component;
  selection.label = {text, x, y};
}

bool select_mouse(const MouseEvent& event) {
  // Wheel events come as buttons above the right one and are passed on.
  if (!selecting() || event.button > GLUT_RIGHT_BUTTON || !mouse_turns_view()) return false;
  if (event.state == GLUT_DOWN) {
    // A second button pressed during a click is swallowed and doesn't replace the item.
    if (selection.pressed.kind) return true;
    mouseMoveSelect(event.x, event.y);
    // A press on the background, or on the wrong kind of item, is left to other handlers, and so
    // is its release, as `pressed` stays empty.
    if (hover_item.kind != (selection.state == kFlexPicking ? kBeadItem : kCylinderItem)) return false;
    selection.pressed = hover_item;
    selection.pressed_component = selection.component;
    return true;
  }
  if (!selection.pressed.kind) return false;
  // While picking beads to flex both components are -1, so no command is run.
  const int chosen = selection.component == selection.pressed_component ? selection.component : -1;
  // Cleared before the command runs, so that a command which starts, stops or pauses selecting has
  // the last word.
  selection = {.state = selection.state};
  if (const SelectionAction* action = action_of(chosen)) {
    const StoredLine command = action->command;  // it may replace the actions
    command.run_at_click();
  }
  return true;
}
bool select_motion(int x, int y) {
  if (!selecting() || !selection.pressed.kind) return false;
  mouseMoveSelect(x, y);
  // Off the pressed component the highlight and label vanish; moving back brings them again, as
  // `pressed_component` is kept.
  if (selection.component == selection.pressed_component) return true;
  selection.component = -1;
  selection.label = {};
  return true;
}

void start_selecting(SelectState state, bool paused = false) {
  selection = {.state = state, .paused = paused};
  // Reads the state just assigned above, so a paused selection gets both kinds back. With actions
  // only cylinders count, which lead to their component.
  set_pickable_kinds(select_state() == kSelectionActions ? "c" : "bc");
  forget_hover_item();
}

void set_selection(const CommandWords& line) {
  // The words are `select action <component> <label> <command>`. The number is checked against the
  // capacity, not against the components that exist now.
  const int component = line.integer(2);
  if (!line.numeric(2) || component < 0 || component >= link.component_capacity)
    return report_message("!Bad value for component number");
  if (line.count() < 3) return;
  // Keeps one action for a component. An old one whose `number()` is negative is compared by the
  // number it was given.
  std::erase_if(selection_actions, [=](const SelectionAction& old) {
    const int now = old.component.number();
    return (now < 0 ? old.component.given() : now) == component;
  });
  selection_actions.push_back({component, line.word(3), StoredLine(line.word(4))});
}
void scale_option(const CommandWords& line) {
  if (line.count() == 1) return output_textf("select scale is %f\n", select_scale);
  if (line.count() > 2) return;
  // Written as a negation so that NaN is refused along with zero and negative values.
  if (!(line.real(2) > 0)) return report_messagef("!bad parameter value (%f)", line.real(2));
  select_scale = line.real(2);
}

/// An abbreviation stands for the first that it fits.
const OptionWord<> kOptions[] = {{"off", [](const CommandWords&) { stop_selecting(); }},
                                 {"init",
                                  [](const CommandWords&) {
                                    selection_actions.clear();
                                    stop_selecting();
                                  }},
                                 {"on", [](const CommandWords&) { start_selecting(kSelectionActions); }},
                                 {"z", [](const CommandWords&) { set_manipulate_callbacks(false); }},
                                 {"bfacf", [](const CommandWords&) { start_selecting(kFlexPicking); }},
                                 {"action", set_selection}};
const OptionWord<> kWholeOptions[] = {{"scale", scale_option},
                                      {"callback", [](const CommandWords& line) { set_click_callback(line.word(2)); }}};

void select_command(const CommandWords& line) {
  // Names in the second table must be written in full; they are tried only when the first table
  // has no match.
  if (run_option(kOptions, line) || run_option(kWholeOptions, line, match_whole)) return;
  report_messagef("!unknown option `%s'", line.word(1).c_str());
}

bool harmless_select(const CommandWords& line) {
  return is_among(line.word(1), "action on off init");
}

void select_reset() {
  // The stored actions stay, only the choosing ends.
  stop_selecting();
  select_scale = 1;
}

}  // namespace

SelectState select_state() {
  return selection.paused ? kNotSelecting : selection.state;
}
void stop_selecting() {
  start_selecting(kNotSelecting);
}
void pause_selecting(bool pause) {
  // Keeps the state but drops a click in progress, the component and the label.
  start_selecting(selection.state, pause);
}
int component_under_mouse() {
  // The link may have changed since the mouse last moved, so the stored number is checked at each
  // call.
  return valid_component(selection.component) ? selection.component : -1;
}
const SelectionLabel& selection_label() {
  return selection.label;
}

void register_select_commands() {
  register_command("select", select_command, harmless_select);
  after_leaving_link.add(0, [] {
    // A single outlived command is enough to drop all the actions and end the selection; if there
    // is none, both stay.
    if (!std::erase_if(selection_actions, [](const SelectionAction& action) { return action.command.outlived(); }))
      return;
    selection_actions.clear();
    stop_selecting();
  });
  on_mouse(InputStep::Selection, select_mouse);
  on_motion(InputStep::Selection, select_motion);
  on_passive_motion([](int x, int y) {
    if (selecting() && mouse_turns_view()) mouseMoveSelect(x, y);
  });
  lend_with_link([] { return selection_actions; },
                 [](const auto& actions) {
                   selection_actions = actions;
                   for (SelectionAction& action : selection_actions) action.command.revive();
                 });
  // The state is handed over without the pause, which remains as it is at that moment.
  lend_with_link([] { return selection.state; }, [](SelectState state) { start_selecting(state, selection.paused); });
  add_reset_hook(ResetStep::Editing, select_reset);
}

}  // namespace vortikal
