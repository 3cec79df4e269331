// An example of the plug-in that moves beads: with `extforce = 1' every step of a relaxation presses the link a little
// towards the plane z = 0. `plugin tpaste' hands it the beads to keep, `plugin tcopy' takes them back.

#include <algorithm>
#include <vector>

#include "bridge/peers/plugin_interface.h"

namespace {

std::vector<double> kept;

}  // namespace

extern "C" void update(PluginBeadBlock* block) {
  for (int i = 0; i < block->beads; ++i) block->positions[3 * i + 2] *= 0.999;
}

extern "C" void paste(PluginBeadBlock* block) {
  kept.assign(block->positions, block->positions + 3L * block->beads);
}

extern "C" void copy(PluginBeadBlock* block) {
  std::copy_n(kept.begin(), std::min(kept.size(), std::size_t(3) * block->beads), block->positions);
}
