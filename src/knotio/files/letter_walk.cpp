/*
 * Turns the letters a, c, g and t of a text file into a chain of beads, each letter being a step
 * in one of four directions. The step lengths are weights kept between loads: counts on the
 * command line set them before the walk, otherwise the walk uses those already there and its own
 * counts set them for the next load. The points are gathered and checked before the scene is
 * touched.
 */
#include "knotio/files/letter_walk.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <numeric>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "construct/shaping/transform.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "knotio/objects/scene.h"

namespace vortikal {

namespace {

// A letter's place here is its index in kSteps, weights and the counts, so all four must keep the
// same order.
constexpr std::string_view kLetters = "acgt";
constexpr long kNoLimit = 1'000'000'000;
const double kThird = 1 / std::sqrt(3.);
/// To the corners of a tetrahedron, so that equal numbers of all letters lead back.
const std::array<Vector3, 4> kSteps{Vector3{1, 1, 1} * kThird, Vector3{1, -1, -1} * kThird, Vector3{-1, 1, -1} * kThird,
                                    Vector3{-1, -1, 1} * kThird};

/// The length of a letter's step. Rare letters step farther, so that a whole sequence ends near its start.
std::array<double, 4> weights{1, 1, 1, 1};

/// Letters that don't occur keep their weight.
void set_sequence_weights(const std::array<long, 4>& counts) {
  const long total = std::accumulate(counts.begin(), counts.end(), 0L);
  output_text("Weights: ");
  for (int i = 0; i < 4; ++i) {
    // Counts of 10, 20, 30 and 40 give the weights 10, 5, 3.33 and 2.5. Each letter then travels
    // 100 in all, and the four directions cancel.
    if (counts[i] > 0) weights[i] = double(total) / double(counts[i]);
    output_textf("%ld %f  ", counts[i], weights[i]);
  }
  output_text("\n");
}

/// Once in a run: the steps have the length 1 and the sum 0.
void show_steps() {
  static bool shown = false;
  if (std::exchange(shown, true)) return;
  for (int i = 0; i < 4; ++i) std::printf("fa %d: %f\n", i, vec_length(kSteps[i]));
  const Vector3 sum = std::accumulate(kSteps.begin(), kSteps.end(), kOrigin);
  std::printf("fa: %f %f %f \n", sum.x, sum.y, sum.z);
}

struct Walk {
  std::vector<Vector3> points;
  std::array<long, 4> counts{};
  long letters = 0;
  bool ended = false;  ///< the file has no more letters
};
/// Keeps a point after every `step` letters, or just the first one.
Walk walk_along(std::string_view text, long step, long most, long expected) {
  Walk walk;
  Vector3 place;
  // About a hundred progress reports for the whole walk. Below 102 expected letters this is 0, and
  // the test in the loop then skips both the report and a division by zero.
  const long report = expected / 102;
  for (const char c : text) {
    // Setting the bit 32 turns capitals into small letters, A (65) into a (97). Line breaks and
    // other characters find no match and don't count.
    const std::size_t letter = kLetters.find(char(c | 32));
    if (letter == kLetters.npos) continue;
    // Tested only when a further letter turns up, so a text with exactly `most` letters still
    // counts as ended.
    if (walk.letters == most) return walk;
    if (walk.letters % 4096 == 0) end_if_interrupted();
    place += weights[letter] * kSteps[letter];
    ++walk.counts[letter];
    // The count doesn't include this letter yet, so the first one gives a point: with a step of 3
    // the points follow letters 1, 4 and 7. A step of 0 must not reach the remainder.
    if (step ? walk.letters % step == 0 : walk.letters == 0) walk.points.push_back(place);
    // Stops one bead past the limit, by which the caller tells too many from just enough.
    if (std::ssize(walk.points) > kMostBeads) return walk;
    ++walk.letters;
    if (report > 0 && walk.letters % report == 0) show_progress(double(walk.letters), double(expected));
  }
  walk.ended = true;
  return walk;
}

}  // namespace

bool sequence_walk_load(const CommandWords& line) {
  const std::optional<std::string> text = read_whole_file(find_file_or_complain(line.word(2)));
  if (!text) return false;
  const long step = line.integer(3), most = line.integer(4) > 0 ? line.integer(4) : kNoLimit;
  if (step < 0) return report_failure("!the number of letters between beads can't be negative");

  const bool counts_given = line.count() == 8;
  long expected = kNoLimit;
  if (counts_given) {
    std::array<long, 4> counts;
    for (int i = 0; i < 4; ++i) counts[i] = line.integer(5 + i);
    if (*std::min_element(counts.begin(), counts.end()) < 1)
      return report_failure("!the numbers of letters must be above 0");
    output_text("Setting weights.\n");
    set_sequence_weights(counts);
    expected = std::accumulate(counts.begin(), counts.end(), 0L);
  } else {
    output_text("Using weights previously set.\n");
  }
  show_steps();
  Vector3 centre;
  for (int i = 0; i < 4; ++i) centre += weights[i] / 4 * kSteps[i];
  output_textf("centre check: %f %f %f \n", centre.x, centre.y, centre.z);
  output_textf("Reading data, sampling every %ld letters to a maximum of %ld letters.\n", step, most);

  // The smaller value only scales the progress display, and `expected` stays as given for the
  // comparison below. Without counts the size of the text stands in for the number of letters.
  const Walk walk = walk_along(*text, step, most, std::min(expected, long(text->size())));
  if (std::ssize(walk.points) > kMostBeads) return report_failure("!Too many beads.");
  if (walk.ended) output_text("End of data reached.\n");
  if (counts_given && most == kNoLimit && walk.letters != expected)
    report_messagef("!Warning: number read (%ld) does not equal number expected (%ld).", walk.letters, expected);
  if (walk.points.empty()) return report_failure("!the file holds no letter");
  // Too late for the walk just made, which used the old weights; loading the same file again uses
  // these.
  if (!counts_given) {
    output_text("Setting weights for next load.\n");
    set_sequence_weights(walk.counts);
  }
  Knot knot;
  knot.filaments.emplace_back(walk.points);
  if (!knot_to_scene(knot)) return false;
  recolour_after_load();
  // The first point lies one step away from the origin, and this brings it there.
  translate_link(-link.position[0]);
  return true;
}

}  // namespace vortikal
