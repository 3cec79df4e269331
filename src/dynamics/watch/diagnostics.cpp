/*
 * Carries out commands that examine a link during relaxation: a picture of a run, the largest
 * force, and lists or a histogram of cylinder pairs. They work on the shared `link`. The picture
 * moves it by calling relax_run between rows, and `bswap` exchanges whole per-bead arrays, so both
 * call undo_checkpoint first, once their arguments have passed. Between calls `bswap` relies on
 * `put_away` and `old_scratch` to let the title follow the places it belongs to.
 */
#include "dynamics/watch/diagnostics.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "command/command.h"
#include "command/options.h"
#include "core/belongings.h"
#include "core/files.h"
#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/relax.h"
#include "knotio/objects/file_names.h"

namespace vortikal {

namespace {

// At three bytes a pixel, 300 beads with this many rows already make 90 MB.
constexpr int kMostTraceRows = 100'000;

/// A picture of a run: a column for each bead, a row for every few steps, the coordinates as red, green and blue.
void snaff_command(const CommandWords& line) {
  const int rows = line.count() > 1 ? line.integer(2) : 40, steps = line.count() > 2 ? line.integer(3) : 2;
  const std::string name = add_extension(".ppm", line.word(1));
  if (line.word(1).empty()) return report_message("!usage: snaff FILE [ROWS [STEPS]]");
  if (rows < 1 || rows > kMostTraceRows) return report_messagef("!bad value (%d) for the number of rows", rows);
  if (nothing_to_write(link.bead_count)) return;
  OutputFile file(name);
  if (!file) return;
  undo_checkpoint();
  const int width = link.bead_count;
  output_textf("Writing a PPM trace image file of size %dx%d pixels, %d relaxation steps per row.\n", width, rows,
               steps);
  file.printf("P6\n%d %d\n255\n", width, rows);
  const double k = par.vscale / 0.35;
  // Coordinate 0 becomes 127; -10/k and 10/k reach the ends 0 and 254, and what lies beyond is
  // clamped. With `vscale` at 0.35, k is 1 and a coordinate of 4 gives int(254 * 0.7) = 177.
  auto byte = [k](double x) { return char(int(254 * clamp01(0.05 * k * (10 / k + x)))); };
  for (int row = 0; row < rows; ++row) {
    std::string pixels;
    for (int i = 0; i < width; ++i) {
      // The header has fixed the width, so a row needs that many pixels even if the number of
      // beads changes during the run: missing beads are drawn at the origin, surplus ones left
      // out.
      const Vector3 p = i < link.bead_count ? link.position[i] : kOrigin;
      pixels += {byte(p.x), byte(p.y), byte(p.z)};
    }
    file.write(pixels);
    // The row is written before its steps, so the first shows the link as it was and the steps
    // after the last appear in none.
    relax_run(steps);
    end_if_interrupted();
    if (row % 20 == 19) show_progress(row, rows);
  }
  if (file.commit()) output_textf("\nImage data written to file `%s'.\n", name.c_str());
}

/// Enough of an array to know it again.
std::vector<Vector3> first_places(const std::vector<Vector3>& array) {
  return {array.begin(), array.begin() + std::min<std::ptrdiff_t>(std::ssize(array), 20)};
}
/// The knot that the last `bswap` took from the link.
struct {
  // Compared as well as `places`, which hold at most 20 beads and can't tell longer links apart.
  int beads = 0;
  std::vector<Vector3> places;
  KnotTitle title;
} put_away;
std::vector<Vector3> old_scratch;  ///< when the present link came; what is new there since is a copy of it

void bswap_command(const CommandWords& line) {
  static constexpr OptionWord<std::vector<Vector3>*> kArrays[] = {
      {"l", &link.position}, {"v", &link.velocity}, {"a", &link.force}, {"s", &link.scratch}};
  const auto *a = find_option(kArrays, line.word(1).substr(0, 1)), *b = find_option(kArrays, line.word(2).substr(0, 1));
  if (!a || !b || a == b) return report_message("!Unknown or bad arguments.");
  undo_checkpoint();
  const auto* other = *a == &link.position ? *b : *b == &link.position ? *a : nullptr;
  // A swap that leaves the positions alone, or has no beads to move, doesn't concern the title.
  if (!other || link.bead_count == 0) return (*a)->swap(**b);
  // Copied before `put_away` is overwritten, since this call may bring back the very knot that the
  // previous one put away.
  const auto taken = put_away;
  put_away = {link.bead_count, first_places(link.position), knot_title()};
  (*a)->swap(**b);
  par.locdirty = 1;
  const std::vector<Vector3> places = first_places(link.position);
  // A knot that returns gets its title back. Otherwise the title is cleared, unless the places
  // come from a scratch array changed since the link came: that counts as a copy of this knot,
  // which keeps its title.
  if (taken.beads == link.bead_count && taken.places == places)
    set_knot_title(taken.title);
  else if (other != &link.scratch || places == old_scratch)
    set_knot_title({});
}

/// Prints the largest force on any bead; with set it becomes the parameter `fmax`.
void fmax_report(bool set) {
  if (!par.HVA) measure_forces();
  // Below zero, so that a bead without force still counts; of equal forces the first bead wins.
  // Without beads, -1 and -102 are printed.
  double largest = -1;
  int bead = -102;
  for (int i = 0; i < link.bead_count; ++i)
    if (const double length = vec_length(link.force[i]); length > largest) largest = length, bead = i;
  output_textf("Maximum force of %f on bead %d", largest, bead);
  if (set) {
    par.fmax = largest;
    output_text(" (`fmax' set)");
  }
  output_text(".\n");
}
void fmax_command(const CommandWords& line) {
  fmax_report(match_abbrev(line.word(1), "set"));
}

void cylinder_bins_build(const CommandWords& line) {
  const int count = line.count() > 1 ? std::max(line.integer(2), 2) : 10;
  const double size = line.count() > 2 ? line.real(3) : par.close;
  // Written as a negation so that NaN is refused too.
  if (!(size > 0)) return report_messagef("!Bad value of %f for bin size.", size);
  if (count > 10000) return report_message("!Too many bins.");
  output_textf("Using %d + 1 bins of size %f.\n", count, size);
  std::vector<int> bins(count + 1);
  for_each_cylinder_pair([&](int a, int, int b, int) {
    const double distance =
        segment_distance(link.position[a], link.position[link.next[a]], link.position[b], link.position[link.next[b]]);
    // The extra last bin takes everything from count * size upwards. With 10 bins of size 0.4, a
    // distance of 1.3 falls into bin 3 and one of 9 into bin 10. The limit is applied before the
    // conversion, so a huge quotient can't overflow the int.
    ++bins[int(std::fmin(count, distance / size))];
  });
  std::string text;
  for (int bin : bins) text += std::to_string(bin) + " ";
  output_text(text + "\n");
}

void pairs_command(const CommandWords& line) {
  const std::string& word = line.word(1);
  std::string text;
  auto print = [&](const std::string& more) {
    text += more;
    // Long lists go out in portions; the remainder is printed at the end of the command.
    if (text.size() > 60000) output_text(std::exchange(text, ""));
  };
  if (match_abbrev(word, "list")) {
    for_each_cylinder_pair([&](int a, int k, int b, int m) { print(text_printf("%d (%d)  %d (%d)\n", a, k, b, m)); });
  } else if (match_abbrev(word, "nonadj")) {
    const int watched = line.integer(2);
    if (!valid_bead(watched)) return report_messagef("!no cylinder `%d'", watched);
    print(text_printf("Cylinder %d is non-adjacent to:\n", watched));
    for_each_cylinder_pair([&](int a, int k, int b, int m) {
      // The watched cylinder can stand on either side of a pair, so both are tested and the
      // partner is printed.
      if (a == watched) print(text_printf("%d in comp %d\n", b, m));
      if (b == watched) print(text_printf("%d in comp %d\n", a, k));
    });
  } else if (match_abbrev(word, "dhist")) {
    return cylinder_bins_build(line);
  } else {
    return report_message("!Unknown option (choose from: list nonadj dhist");
  }
  output_text(text);
}

}  // namespace

void register_diagnostic_commands() {
  register_command("snaff", snaff_command);
  register_command("bswap", bswap_command);
  register_belonging({.forget = [] { old_scratch = first_places(link.scratch); }});
  register_command("fmax", fmax_command, kHarmless);
  register_command("pairs", pairs_command, kHarmless);
}

}  // namespace vortikal
