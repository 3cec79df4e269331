#pragma once

#include <string_view>

#include "core/vector.h"

namespace vortikal {

// What lies under the mouse in the view window, and is seen there. x and y are those of GLUT's events, from the upper
// left corner.

enum HoverKind { kNoItem = 0, kBeadItem = 1, kCylinderItem = 2, kHandleItem = 4 };

struct HoverItem {
  HoverKind kind = kNoItem;
  int index = -1;  ///< the bead, the first bead of the cylinder, the component of the handle

  bool operator==(const HoverItem&) const = default;
  /// Part of the link as it is now. While a command changes it, a frame may come at any moment.
  explicit operator bool() const;
  bool is_strand() const { return kind == kBeadItem || kind == kCylinderItem; }
  int component() const;
  /// The bead or the middle of the cylinder.
  Vector3 place() const;
};
/// The item that the view marks.
extern HoverItem hover_item;

/// Looks for the item under the mouse; a handle comes before a bead, a bead before a cylinder.
void find_hover_item(int x, int y);
void forget_hover_item();
/// Neither `head` nor the clip plane hides it.
bool bead_is_seen(int bead);
/// "b" makes beads pickable, "c" cylinders; without their letter they aren't.
void set_pickable_kinds(std::string_view letters);
/// Components have handles now.
bool handles_are_shown();
/// Beside a component's first cylinder, in the window.
Vector3 component_handle_point(int component, double depth);

/// The direction from a place in the window towards the viewer, of length 1.
Vector3 direction_to_viewer(int x, int y);

}  // namespace vortikal
