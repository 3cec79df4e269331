#pragma once

#include <string>

#include "command/trust.h"
#include "core/hooks.h"

namespace vortikal {

/// What the mouse, the keys and the idle time of the view window do in one interaction mode. Empty members do nothing,
/// but for `display`, `reshape` and the keys, which are then those of the view.
struct InteractionModeRecord {
  void (*enter)() = nullptr;
  void (*leave)() = nullptr;
  void (*display)() = nullptr;
  void (*reshape)(int width, int height) = nullptr;
  void (*mouse)(int button, int state, int x, int y) = nullptr;
  void (*motion)(int x, int y) = nullptr;
  void (*passive_motion)(int x, int y) = nullptr;
  void (*keyboard)(unsigned char key, int x, int y) = nullptr;
  void (*keyboard_up)(unsigned char key, int x, int y) = nullptr;
  void (*idle)() = nullptr;
  bool view_mouse = false;  ///< keeps the mouse callbacks of normal viewing
};
enum InteractionMode {
  kViewing = 0,
  kRelaxing = 1,
  kSketching = 2,
  kEditing = 3,
  kTangleCalculator = 4,
  kZooLoading = 8,
  kSpinPlane = 10,
  kZooChoosing = 11,
  kTangleHolders = 12,
  kPacedRelaxing = 13,
  kCeltic = 17,
  kQuadrants = 18,
  kReactionTree = 20
};
/// A module fills its mode; mode 0 is filled by the camera.
void register_interaction_mode(int mode, const InteractionModeRecord& record);
/// Refuses modes that no module has filled. Without graphics only the number is kept.
void set_interaction_mode(int mode);
int interaction_mode();
/// What the present mode shows takes the place of the view.
bool mode_has_own_picture();
/// Without windows nobody sees such a picture, and the link has its own look again.
void leave_unseen_picture();
/// The mouse turns the view, as in normal viewing. Who edits the link with the mouse asks first.
bool mouse_turns_view();
/// While a function is set, it takes the place of the mode's idle work. For movies. `ended` is called when
/// anybody takes the function away or sets another.
void set_idle_function(void (*function)(), void (*ended)() = nullptr);
/// Runs the idle work of the mode; false when it has none.
bool run_idle_work();
/// Goes back to a state without idle work, as the user's Ctrl-C asks.
void stop_idle_work();

/// Gets x and the y measured from the bottom of the view window; null for none.
void set_passive_motion_handler(void (*handler)(int x, int y));
/// May take a mouse press or release, a motion or a key before the mode gets it; true ends it. Asked in order of the
/// step.
enum class InputStep { PanelOverlay, TextButtons, Lua, Selection, View };
struct MouseEvent {
  int button, state, x, y;
};  ///< as GLUT gives them; buttons 3 and 4 are the wheel
struct KeyEvent {
  const char* name;
  unsigned char key;
  bool down;
  int x, y, modifiers;
};  ///< name: of special keys, else null
void on_mouse(InputStep step, bool (*function)(const MouseEvent&));
void on_motion(InputStep step, bool (*function)(int x, int y));
/// Hears of every move of the mouse without a button, in all modes; x and y as GLUT gives them.
void on_passive_motion(void (*function)(int x, int y));
void on_key(InputStep step, bool (*function)(const KeyEvent&));
/// GLUT_ACTIVE_SHIFT and its like, as they were at the event that is being handled. Events are handled outside GLUT's
/// own callbacks, where glutGetModifiers() knows nothing.
int input_modifiers();
/// For keys typed into a window without use for them.
void complain_wrong_window();
/// Gives a key of the view a line, as `bindkey` does, or takes it away with an empty one. The answer is the one before,
/// which whoever only borrows the key puts back.
StoredLine bind_key(const std::string& key, const StoredLine& line);
void register_key_commands();

}  // namespace vortikal
