/*
 * Answers small questions of scripts: `edge` prints lengths or places of beads in a link of one
 * component, and prints nothing for other links or other words; `leap` prints a fixed message.
 */
#include "render/effects/small_commands.h"

#include "command/command.h"
#include "core/link.h"
#include "core/output.h"

namespace vortikal {

namespace {

/// Only for links of one component.
void edge_command(const CommandWords& line) {
  if (link.component_count != 1) return;
  const auto& at = link.position;
  const int bead = line.integer(2);
  // The length to the bead before comes first, then the one to the bead after.
  if (line.word(1) == "incident" && line.count() >= 2 && valid_bead(bead))
    output_textf("%f %f\n", vec_dist(at[bead], at[link.prev[bead]]), vec_dist(at[bead], at[link.next[bead]]));
  if (line.word(1) == "last") {
    const Vector3 &last = at[link.bead_count - 1], &first = at[0];
    output_textf("%f %f %f %f %f %f\n", last.x, last.y, last.z, first.x, first.y, first.z);
  }
}

}  // namespace

void register_small_commands() {
  register_command("edge", edge_command);
  register_command("leap", [](const CommandWords&) { output_text("not supported in this version of Vortikal\n"); });
}

}  // namespace vortikal
