#include "dynamics/measures/piercing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <string>

#include "command/command.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/geometry.h"
#include "core/kept_beads.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/data_recording.h"

namespace vortikal {

namespace {

/// How often the segment pierces the sphere about the origin; an end on the sphere or a touch doesn't.
int pierce_cylinder(const Vector3& a, const Vector3& b, double radius) {
  const double near = std::min(vec_length(a), vec_length(b)), far = std::max(vec_length(a), vec_length(b));
  if (!clearly_less(radius, far)) return 0;
  if (clearly_less(near, radius)) return 1;
  return clearly_less(radius, near) && clearly_less(point_segment_distance(kOrigin, a, b), radius) ? 2 : 0;
}

/// Writes where a segment pierces the sphere, in the order along it.
void pierce_locate(OutputFile& file, const Vector3& a, const Vector3& b, double radius) {
  const Vector3 along = b - a;
  const double length2 = vec_length2(along), middle = -vec_dot(a, along) / length2;
  const double half = std::sqrt(radius * radius - vec_length2(a + middle * along)) / std::sqrt(length2);
  for (double t : {middle - half, middle + half}) {
    if (t < 0 || t > 1) continue;
    const Vector3 p = a + t * along;
    file.printf("%f %f %f\n", p.x, p.y, p.z);
  }
}

/// `stats pierce [RADIUS [FILE]]`
void stats_pierce(const CommandWords& line) {
  const double radius = line.count() >= 2 ? line.real(2) : 1;
  Measurement measurement("P");
  std::optional<OutputFile> file;
  if (line.count() == 3) {
    if (nothing_to_write(link.bead_count)) return;
    file.emplace(line.word(3));
    if (!*file) return;
  }
  int count = 0;
  for_each_cylinder([&](int i, int) {
    const Vector3 &a = link.position[i], &b = link.position[link.next[i]];
    const int here = pierce_cylinder(a, b, radius);
    if (here > 0 && file) pierce_locate(*file, a, b, radius);
    count += here;
  });
  output_textf("knot pierces a sphere of radius %f %d time%s\n", radius, count, count == 1 ? "" : "s");
  measurement.answer(count);
  if (file && file->commit()) output_textf("intersection locations written to `%s'\n", line.word(3).c_str());
}

/// A bead of the link whose octants are told in the view.
std::optional<KeptBead> counted;
/// The numbers of another link don't stay there.
void end_old_counts() {
  if (!counted || counted->of_present_link()) return;
  counted.reset();
  run_with_own_rights([] { execute_command("txt delete group 777"); });
}

/// `stats octant [RADIUS]`: how the beads outside the radius lie about the origin, also as texts in the view.
void stats_octants(const CommandWords& line) {
  if (link.bead_count < 2) return;
  const double radius = line.count() >= 2 ? line.real(2) : 0;
  std::array<int, 8> counts{};
  int total = 0;
  for (int i = 0; i < link.bead_count; ++i) {
    const Vector3& p = link.position[i];
    if (clearly_less(vec_length(p), radius)) continue;
    const auto below = [&](double x) { return x < 0 && !negligible(x, vec_length(p)); };
    ++counts[4 * below(p.x) + 2 * below(p.y) + below(p.z)];
    ++total;
  }
  if (total == 0) return output_textf("no points outside radius %f\n", radius);
  output_text("\n");
  for (const char* text : {"txt push", "txt font 4", "txt cent", "txt group 777", "txt delete group 777"})
    execute_command(text);
  for (int k = 0; k < 8; ++k) {
    double at[3];
    for (int axis = 0; axis < 3; ++axis)
      at[axis] =
          (k & (4 >> axis) ? -0.32 : 0.32) + random_real_range(-0.03, 0.03);  // so that labels don't cover others
    execute_commandf("txt %f %f %f %d", at[0], at[1], at[2], counts[k]);
    output_textf("%d: %d (%.2f%%)%s", k, counts[k], 100.0 * counts[k] / total, k % 4 == 3 ? "\n" : "  ");
  }
  execute_command("txt pop");
  counted = KeptBead();
  output_textf("outside radius %f\n", radius);
}

void stats_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  if (match_abbrev(word, "pierce")) return stats_pierce(line);
  if (match_abbrev(word, "octant")) return stats_octants(line);
  report_messagef("!unknown option `%s'", word.c_str());
}

}  // namespace

void register_stats_commands() {
  register_command("stats", stats_command);
  knot_changed_hooks.add(KnotChangedStep::Motion, end_old_counts);
}

}  // namespace vortikal
