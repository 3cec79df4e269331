#pragma once

#include "core/vector.h"

namespace vortikal {

struct HoverItem;

/// The loop that the mouse adds around a strand, by the settings of the Edit page.
struct LoopFrame {
  Vector3 u, v, centre;  ///< the directions of its plane
  double radius = 0;
  int beads = 0;

  Vector3 bead(int i) const;
};
LoopFrame compute_loop_frame(const HoverItem& item);
/// As a new component.
void add_loop(const HoverItem& item);

}  // namespace vortikal
