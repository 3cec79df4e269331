#pragma once

#include <vector>

#include "core/hooks.h"
#include "core/kept.h"
#include "core/time.h"

namespace vortikal {

/// The steps of one frame of the view window. A module adds what it draws with `on_draw`. From Scene to SceneEnd the
/// model view holds: one unit is one unit of the link.
enum class DrawStep {
  Prepare,     ///< simulators; may change the link
  Clear,       ///< clear colour and buffers
  Background,  ///< background picture, unlit
  BeforeScene,
  PushView,  ///< the camera puts its matrix on
  ClipPlaneOn,
  SolidObjects,  ///< blocks and solid scenery, which glass tubes let through and labels are written on
  Scene,         ///< the display function: normally the link
  Silhouette,
  SpecialItems,
  SceneObjects,  ///< viewport objects, selection, other scenery
  AfterScene,
  ClipPlaneOff,
  PopView,
  Readouts,  ///< frame rate, energies
  Texts,     ///< text objects and the plot
  Accumulation,
};
void on_draw(DrawStep step, void (*function)());

/// Runs the steps from one to another, for who draws a frame in parts.
void run_draw_steps(DrawStep first, DrawStep last);

/// True while something is drawn. What is measured for a picture goes into no record of the user's.
bool is_drawing();
/// When an exception ends a drawing half-way, GL's switches and stacks are put back as they were, and what the
/// functions of `on_stopped_drawing` take care of.
class WholeDrawing {
 public:
  WholeDrawing();
  ~WholeDrawing();

 private:
  Kept<bool> drawing_;
  const HeldMoment moment_;
  int exceptions_;
  std::vector<int> state_;
};

/// For what a module keeps from one step of a frame to another. What holds within a step is a `Kept` value.
void on_stopped_drawing(void (*function)());

/// Draws the view window at once: a frame, or what the interaction mode shows in its place.
void display_view();
/// Draws a frame in any mode. Without graphics only the Scene step runs.
void display_scene();
/// Ends a frame and shows it: the pop-up menu, then the swap. For the displays of interaction modes, which call it
/// last.
void show_view_frame();
/// For what moves or fades by itself: another frame follows. While a run or the mouse brings frames, those are enough.
void draw_next_frame_soon();
/// The frame is drawn into the back buffer and shown by a swap at its end; else it is flushed.
extern bool double_buffered;
extern bool texts_drawn;            ///< off for who wants the scene alone, without what is written over it
extern bool hardware_accumulation;  ///< the view window has an accumulation buffer
/// When a module draws the whole frame itself (stereo), it returns true from here. The swap follows.
extern Slot<bool()> whole_frame_hook;
/// Called after the view window has got a new size, and once when it opens.
extern HookList<int, int, int> reshape_hooks;  ///< (step 0, width, height)
/// Called once when the view window and its GL context exist.
void on_graphics_start(void (*function)());
/// Called at the orderly exit, the newest first.
void on_exit(void (*function)());
/// The orderly end of the program.
[[noreturn]] void exit_program(int status);

}  // namespace vortikal
