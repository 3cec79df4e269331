/*
 * Writes geometry as text files for other programs. The link goes out as a vertex list, then one
 * strip for each component, then the strips that join components, all by vertex number from 0; the
 * icosphere goes into two files that belong together. An output file is committed only at the end,
 * after the checks have passed.
 */
#include "scenery/trials/file_trials.h"

#include <cstdio>

#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "render/specials/icosphere.h"

namespace vortikal {

namespace {

/// A line through `count` vertices in steps.
void write_strip(OutputFile& file, const char* letter, int from, int step, int count) {
  file.write(letter);
  for (int i = 0; i < count; ++i) file.printf(" %d", from + i * step);
  file.write("\n");
}

/// The strips that join slices; false after a message.
bool write_slices(OutputFile& file, int k) {
  // A k of 0 or less gives no slices and is refused by the test below, as is a k that doesn't
  // divide the count: 7 components with k = 3 give 2 slices, and 2 * 3 isn't 7.
  const int slices = k > 0 ? link.component_count / k : 0;
  output_textf("number of slices is %d\n", slices);
  if (slices * k != link.component_count) return report_failure("!does not computer, panicking1");
  const int beads = link.component[0].beads(), slice = k * beads;
  for (int i = 0; i < link.component_count; ++i)
    if (link.component[i].beads() != beads) return report_failure("!the components need the same number of beads");
  // Equal bead counts turn vertex numbers into plain steps. With 6 components of 10 beads and k =
  // 3, a slice has 30 vertices: bead 4 of slice 1 gives the strip 34 44 54, and the loop after
  // this one joins 4 to 34.
  for (int s = 0; s < slices; ++s)
    for (int b = 0; b < beads; ++b) write_strip(file, "s ", s * slice + b, beads, k);
  for (int j = 0; j < slice; ++j) write_strip(file, "s ", j, slice, slices);
  return true;
}

}  // namespace

void write_cell_slices(const std::string& name, int k) {
  if (nothing_to_write(link.bead_count)) return;
  OutputFile file(add_extension(".eobj", name));
  if (!file) return;
  output_textf("components per slice is %d\n", k);
  file.printf("# cell\n%d\n", link.bead_count);
  for (int i = 0; i < link.bead_count; ++i)
    file.printf("%f %f %f\n", link.position[i].x, link.position[i].y, link.position[i].z);
  for (int i = 0; i < link.component_count; ++i)
    write_strip(file, "s", link.component[i].first, 1, link.component[i].beads());
  if (write_slices(file, k)) file.commit();
}

void icos_dump(int level) {
  if (level < 0 || level > 9) return report_message("!the level must be 0 to 9");
  OutputFile corners("vert.tmp");
  if (!corners) return;
  OutputFile faces("face.tmp");
  if (!faces) return;
  int v = 0;
  icosphere_subdivide(level, [&](const Vector3& a, const Vector3& b, const Vector3& c) {
    end_if_interrupted();
    for (const Vector3& p : {a, b, c}) corners.printf("%f %f %f\n", p.x, p.y, p.z);
    // Triangles don't share corners: each has three vertices of its own, and each number is
    // written twice, as in `F 0 0 1 1 2 2`, then `F 3 3 4 4 5 5`.
    faces.printf("F %d %d %d %d %d %d\n", v, v, v + 1, v + 1, v + 2, v + 2);
    v += 3;
  });
  // The faces refer to the corners by number, so they are committed only if the corners were.
  if (corners.commit()) faces.commit();
}

void gradient_image_test() {
  std::printf("sizes: %d %d\n", int(sizeof(int)), int(sizeof(void*)));
  std::fflush(stdout);
  report_message("!option not supported");
}

}  // namespace vortikal
