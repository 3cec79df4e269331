#pragma once

#include "core/hooks.h"

namespace vortikal {

/// The relaxation as a run: single steps, many at once, or one in every idle moment of the view window.
struct RelaxState {
  bool running = false;    ///< a step does nothing while it is off; clearing it ends every run
  int step_budget = 0;     ///< steps that an idle run may still make
  int rejected_moves = 0;  ///< moves that the collision test refused in the last step
  int bead_limit = 3000;   ///< with windows, larger links are not relaxed
};
extern RelaxState relax_state;

void relax_step();
void count_iteration();  ///< `iteration` stays at the largest number
/// At least one step, all at once. The user can interrupt it.
void relax_run(int steps);
/// Ends an idle run for good, also one that the page Edit has interrupted.
void relax_stop();
/// For a button that has just switched `running`: starts or stops the idle run.
void relax_resume_idle(int steps);
/// The root of the sum of the squared distances of all beads from their places in `link.scratch`.
double rms_displacement();

/// Where other modules join a step, in its order. Who joins decides itself whether it has something to do.
enum class RelaxStep {
  Fly,              ///< flying camera
  Constraint,       ///< pins beads before the forces act
  Begin,            ///< the relax hook of Lua, with 0
  Plugin,           ///< among the force terms, while `extforce` is on
  Rotors,           ///< after the force terms; adds to link.force
  SceneryDynamics,  ///< after the mouse spring
  End,              ///< the beads have moved: the relax hook of Lua, with 1
  Centre,           ///< while `fixcofm` is on
  Sound,            ///< after a step that was shown
  Exhibit,
  Map,  ///< the proximity map follows the beads
};
void on_relax_step(RelaxStep step, void (*function)());
extern Slot<void(int steps)> graph_forces_step_hook;  ///< takes over the whole step in graph mode
extern Slot<void()> idle_run_ended;                   ///< whoever has ended it
extern Slot<void(int on)> set_drag_mode_hook;  ///< in every step, with the parameter `drag`; 0 at the end of a run

void register_relax_commands();

}  // namespace vortikal
