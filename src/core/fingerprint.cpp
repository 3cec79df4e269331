/*
 * Hashes the link's bead positions in order, then each component's end and closed flag packed
 * together: last 7, closed, gives 15.
 */
#include "core/fingerprint.h"

#include "core/link.h"

namespace vortikal {

std::uint64_t link_fingerprint() {
  Fingerprint shape;
  for (int b = 0; b < link.bead_count; ++b) shape.add(link.position[b]);
  for (int k = 0; k < link.component_count; ++k) shape.add(link.component[k].last * 2 + link.component[k].closed);
  return shape.value();
}

}  // namespace vortikal
