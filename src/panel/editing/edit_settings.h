#pragma once

namespace vortikal {

/// What the mouse does to the item under it.
enum EditAction {
  kNoAction = 0,
  kMoveAction = 1,     ///< a bead or a cylinder
  kDeleteAction = 2,   ///< deletes a bead, cuts at a cylinder
  kSplitAction = 4,    ///< puts a bead into a cylinder
  kLoopAction = 8,     ///< adds a loop around the strand
  kLengthAction = 16,  ///< of a cylinder
  kFlexAction = 32,
  kPivotAction = 64,        ///< turns an angle of a worm
  kPullAwayAction = 16384,  ///< pulls a bead while the link relaxes; the spring's end moves away from the viewer
  kPullTowardsAction = 32768,
  kPullAction = 65536
};

/// What is shown about the item under the mouse.
enum SelectOverlayFlags {
  kShowHelp = 1,
  kShowLength = 2,
  kShowPosition = 4,
  kShowHandles = 8,  ///< by which whole components are selected
  kShowEdgeAngle = 16,
  kShowTurningAngle = 32
};

/// Directions in which nothing is moved. The bits may be combined.
enum MovementConstraint {
  kFreeMovement = 1,
  kFixedX = 2,
  kFixedY = 4,
  kFixedZ = 8,
  kFixedRadius = 16,  ///< the distance from the origin
  kFixedXY = 32,
  kFixedYZ = 64,
  kFixedZX = 128
};

/// What the Edit page shows. Each int is bound to a group of boxes there, so the choices are bits.
struct EditSettings {
  int moves = 2;  ///< 1 whole components, 2 single beads and their neighbours
  int constraint = kFreeMovement;
  int action = kMoveAction;  ///< while no key asks for another
  int show = kShowHelp | kShowLength | kShowPosition | kShowHandles;
  int prohibit_unsafe = 1;
  int join_open_ends = 1;
  int change_style = 1;  ///< the page shows beads and cylinders at once

  // New loops.
  int loop_beads = 8;
  double loop_edge = 1;
  int offset_mode = 2;  ///< 1 in units of the link, 2 in radii
  double offset = 0;
};
extern EditSettings edit_settings;

void register_edit_commands();

}  // namespace vortikal
