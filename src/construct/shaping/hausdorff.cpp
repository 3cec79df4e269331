#include "construct/shaping/hausdorff.h"

#include <algorithm>
#include <cmath>

#include "command/command.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"

namespace vortikal {

namespace {

/// The largest distance of a bead of component a from the nearest bead of b; 0 when a has no beads.
double hausdorff_directed(int a, int b) {
  const ComponentRecord &from = link.component[a], &to = link.component[b];
  double largest = 0;
  for (int i = from.first; i <= from.last; ++i) {
    double nearest = 1e300;
    // A bead that lies nearer than the farthest one so far changes nothing, so most beads take a few steps only.
    for (int j = to.first; j <= to.last && nearest > largest; ++j)
      nearest = std::min(nearest, vec_dist2(link.position[i], link.position[j]));
    largest = std::max(largest, nearest);
  }
  return std::sqrt(largest);
}

double hausdorff_distance(int a, int b) {
  return std::max(hausdorff_directed(a, b), hausdorff_directed(b, a));
}

void hausdorff_command(const CommandWords&) {
  if (link.component_count < 2) return report_message("must be a proper link");
  for (int i = 0; i < link.component_count; ++i)
    for (int j = i + 1; j < link.component_count; ++j) {
      end_if_interrupted();
      output_textf("distance between component %d and %d is %f\n", i, j, hausdorff_distance(i, j));
    }
}

}  // namespace

void register_hausdorff_command() {
  register_command("hausdorff", hausdorff_command, kHarmless);
}

}  // namespace vortikal
