/*
 * Reads the options and the word of the `braid` command, has braid_parse build open upright
 * strands, and closes them to rings if the settings say so. Both ways of closing measure the box
 * first, then let join_strands chain the strands in the order that successors finds, and bend the
 * result last; joining depends on the strands still being upright. The settings outlive a command,
 * so a switch given once holds until another one or a reset.
 */
#include "construct/links/braid.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "command/trust.h"
#include "construct/links/braid_words.h"
#include "construct/shaping/bead_map.h"
#include "construct/shaping/construction.h"
#include "construct/shaping/transform.h"
#include "construct/shaping/warps.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/scene.h"

namespace vortikal {

namespace {

struct BraidSettings {
  char quality = 'l';
  bool closed = false;
  bool operator==(const BraidSettings&) const = default;
};
BraidSettings settings;

const OptionWord<void (*)()> kSwitches[] = {
    {"-luxo", [] { settings.quality = 'l'; }},   {"-cheapo", [] { settings.quality = 'c'; }},
    {"-super", [] { settings.quality = 's'; }},  {"-lattice", [] { settings.quality = 'r'; }},
    {"-closed", [] { settings.closed = true; }}, {"-open", [] { settings.closed = false; }}};

/// For each strand of an upright braid the one that begins above its end.
std::vector<int> successors(const Knot& braid) {
  std::vector<int> by_start(braid.filaments.size());
  std::iota(by_start.begin(), by_start.end(), 0);
  std::vector<int> by_end = by_start, next = by_start;
  std::ranges::stable_sort(by_start, {}, [&](int s) { return braid.filaments[s].points.front().x; });
  std::ranges::stable_sort(by_end, {}, [&](int s) { return braid.filaments[s].points.back().x; });
  // For `a` on two strings, strand 0 ends at place 1, where strand 1 begins, and strand 1 ends at
  // place 0: next is {1, 0}, and both make one ring. Comparing ranks lets the x values of ends and
  // starts differ a little.
  for (std::size_t place = 0; place < next.size(); ++place) next[by_end[place]] = by_start[place];
  return next;
}

/// Makes closed components of the link's strands, while it is still upright. They all run the way of the braid. Edges
/// stay straight when it is bent, so those that fall by more than `longest_fall` are divided.
bool join_strands(double longest_fall) {
  Knot knot = knot_from_scene();
  const std::vector<int> next = successors(knot);
  const std::vector<Filament> strands = std::exchange(knot.filaments, {});
  std::vector<bool> taken(strands.size());
  for (int first = 0; first < std::ssize(strands); ++first) {
    if (taken[first]) continue;
    Filament& ring = knot.filaments.emplace_back(strands[first]);
    ring.points.clear();
    ring.closed = true;
    // next is a permutation, so the way comes back to first. The edge from a strand's end to the
    // next start spans the whole height here and is left undivided, because bending makes it
    // short.
    for (int s = first; !taken[s]; s = next[s]) {
      taken[s] = true;
      ring.points.push_back(strands[s].points[0]);
      for (int i = 0; i < strands[s].numEdges(); ++i) {
        const Vector3 &from = strands[s].edgeStart(i), &to = strands[s].edgeEnd(i);
        // A fall of 4.6 with a longest one of 2 gives int(2.3) + 1 = 3 parts.
        const int parts = int(std::abs(to.y - from.y) / longest_fall) + 1;
        for (int k = 1; k < parts; ++k) ring.points.push_back(vec_lerp(from, to, double(k) / parts));
        ring.points.push_back(to);
      }
    }
  }
  return load_edited_link(knot, par.auto_colour);
}

/// The strands become rings side by side, about the y axis.
void close_braid_on_cylinder() {
  constexpr double kGap = 5;
  const Box box = knot_bbox();
  // With a third of the height as the limit, the parts of an edge stay below a third of the way
  // round.
  if (!join_strands((box.high.y - box.low.y + kGap) / 3)) return;
  rotate_link('z', 90);
  wrap_link_around_y(kGap);
}

void braid_command(const CommandWords& line) {
  int strings = -1, i = 1;
  std::optional<BraidTeX> tex;
  for (; line.word(i).starts_with('-'); ++i) {
    const std::string& word = line.word(i);
    if (par.Debug) output_text(word + "\n");
    // Switches change the settings at once, even when a later option is refused or no word
    // follows.
    if (const auto* choose = find_option(kSwitches, word)) {
      (*choose)();
    } else if (match_abbrev(word, "-strings")) {
      if (par.Debug) std::fprintf(stderr, "before i is %d\nafter i is %d\n", i, i + 1);
      ++i;
      if (line.kind(i) != kInteger) return report_message("!expecting an integer for the number of strings");
      strings = line.integer(i);
      if (strings < 2 || strings > 26) return report_messagef("!bad value of %d for number of strings", strings);
    } else if (match_abbrev(word, "-TeX") || match_abbrev(word, "-tex")) {
      if (line.count() < i + 2) return report_message("!-TeX needs the names of a file and a macro");
      tex = {line.word(i + 1), line.word(i + 2)};
      i += 2;
    } else {
      return report_messagef(
          "!unknown option `%s', choose from: -luxo, -cheapo, -lattice, -TeX texfile, -strings Nstrings", word.c_str());
    }
  }
  if (i > line.count()) {
    return output_text(
        "Example usages:\n  braid dBac\n  braid c^3aB(cd)^3\n  braid -strings 7 (cb^2)^3DcA\n  braid Abba rocks\n");
  }
  // Further words are factors of the same product: `Abba rocks` becomes Abba*rocks.
  std::string word = line.word(i);
  while (++i <= line.count()) word += "*" + line.word(i);
  if (par.Debug) output_text(word + "\n");
  const ManyChanges one_change;
  if (braid_parse(settings.quality, strings, word, tex) && settings.closed) close_braid_on_cylinder();
}

}  // namespace

void reset_braid_settings() {
  settings = {};
}

void close_braid_in_plane() {
  // Strings are 5 apart. The innermost keeps that far from the axis, and no edge sags by more than half of it.
  constexpr double kGap = 1, kHole = 5, kMostSag = 2.5;
  const auto components = std::span(link.component).first(link.component_count);
  if (components.empty() || std::ranges::any_of(components, &ComponentRecord::closed))
    return report_message("!no open braid to close");
  const Box box = knot_bbox();
  const double height = box.high.y - box.low.y + kGap, width = box.high.x - box.low.x;
  // Makes the middle radius height / pi, so that a circle there is twice as long as the height,
  // unless the hole would get too small. Six generators on three strings have a height of 56.2 and
  // a width of 10: inner is 17.9 - 5 = 12.9.
  const double inner = std::max(height / kPi - width / 2, kHole);
  const ManyChanges one_change;
  // An edge over an angle of 2t sags by R (1 - cos t); this is solved for t at the outer radius R
  // and turned into a fall. For R = 22.9, t is 0.47 and the fall 8.4. R is at least 5, so acos
  // gets at least 0.5.
  if (!join_strands(height * std::acos(1 - kMostSag / (inner + width)) / kPi)) return;
  // x becomes the radius and y the angle. Half of the gap lies at either end of the turn, so that
  // a strand's end doesn't fall on the next one's start.
  map_beads([&](const Vector3& p) {
    return vec_from_cylindrical(inner + p.x - box.low.x, 2 * kPi * (p.y - box.low.y + kGap / 2) / height, p.z);
  });
}

void register_braid_command() {
  add_reset_hook(ResetStep::Constructions, reset_braid_settings);
  register_command("braid", braid_command, [](const CommandWords& line) {
    return line.text_from(1).find("-T") == std::string::npos;  // which names a file to write
  });
  lend_with_link(settings);
}

}  // namespace vortikal
