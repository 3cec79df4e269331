#include "export/figures/figure_order.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <map>
#include <set>
#include <utility>

#include "core/parameters.h"
#include "core/program.h"
#include "export/figures/depth_order.h"
#include "export/figures/fragments.h"
#include "export/figures/sharp_turns.h"
#include "export/figures/short_pieces.h"
#include "export/figures/stroke_crossings.h"

namespace vortikal {

namespace {

constexpr int kMostCuts = 5;  // of a piece

/// The curve, as wide as it is painted.
void add_stroke(DepthOrder& order, const psoutFragment& f) {
  const StringWidths widths = string_widths(f.component);
  const double half = std::max(widths.thick, widths.thin) / 2;
  const std::array<Vector3, 5> points = curve_points(f.corner);
  // What is much shorter than wide is straight. That keeps long strands quick.
  const int step = vec_dist(points[0], points[4]) < half / 4 ? 4 : 1;
  for (int i = 0; i < 4; i += step) order.add_band(points[i], points[i + step], half);
}

void add_piece(DepthOrder& order, const psoutFragment& f, bool strokes) {
  order.add(f.key);
  const auto& c = f.corner;
  if (f.mark.empty() && strokes)
    add_stroke(order, f);
  else if (c[0] != c[2])
    order.add_quad(c[0], c[1], c[2], c[3]);
}

/// Leaves the first half in place and gives back the second.
psoutFragment cut_fragment(psoutFragment& f, bool strokes) {
  psoutFragment second = f;
  auto &a = f.corner, &b = second.corner;
  if (strokes) {
    // The halves overlap a little, so that no gap shows.
    const std::array<Vector3, 4> whole = a;
    a = curve_part(whole, 0, 0.52);
    b = curve_part(whole, 0.48, 1);
  } else {
    // Across the longer side.
    const bool along = vec_dist2(a[1], a[2]) > vec_dist2(a[0], a[1]);
    const int i = along ? 3 : 1, j = 2, k = along ? 1 : 3;
    a[i] = b[0] = vec_midpoint(a[0], a[i]);
    a[j] = b[k] = vec_midpoint(a[k], a[j]);
    f.shade[i] = second.shade[0] = (f.shade[0] + f.shade[i]) / 2;
    f.shade[j] = second.shade[k] = (f.shade[k] + f.shade[j]) / 2;
  }
  f.key = fragment_key(f);
  second.key = fragment_key(second);
  return second;
}

/// Where a stroke runs over another and under it again, no order paints both crossings rightly.
std::set<int> wrongly_painted(const std::vector<StrokeCrossing>& crossings, const std::vector<int>& order) {
  std::vector<int> place(order.size());
  for (int i = 0; i < std::ssize(order); ++i) place[order[i]] = i;
  std::set<int> wrong;
  for (const StrokeCrossing& c : crossings)
    if (place[c.upper] < place[c.lower]) wrong.insert({c.upper, c.lower});
  return wrong;
}

/// Of two pieces near several crossings the nearest one tells.
void tell_crossings(DepthOrder& order, const std::vector<psoutFragment>& fragments,
                    const std::vector<StrokeCrossing>& crossings) {
  const std::vector<std::vector<int>> pieces_of = pieces_of_strokes(fragments);
  struct Known {
    double distance = 1e300;
    bool first_is_nearer = false;
  };
  std::map<std::pair<int, int>, Known> known;
  for (const StrokeCrossing& c : crossings) {
    end_if_interrupted();
    const psoutFragment &upper = fragments[c.upper], &lower = fragments[c.lower];
    const double reach = c.reach * std::max(string_widths(upper.component).thick, string_widths(lower.component).thick);
    const auto over = pieces_near(fragments, pieces_of, c.upper, c.at, reach);
    const auto under = pieces_near(fragments, pieces_of, c.lower, c.at, reach);
    for (const auto& [p, p_distance] : over)
      for (const auto& [q, q_distance] : under) {
        if (over.contains(q) || under.contains(p)) continue;  // a small loop
        Known& pair = known[std::minmax(p, q)];
        if (p_distance + q_distance < pair.distance) pair = {p_distance + q_distance, p < q};
      }
  }
  for (const auto& [pair, what] : known)
    what.first_is_nearer ? order.set_nearer(pair.first, pair.second) : order.set_nearer(pair.second, pair.first);
}

/// Whether the strokes are much longer than wide. Of short ones, as on a lattice, too many are near each crossing: it
/// then tells nothing, and their surfaces do.
bool long_strokes(const std::vector<psoutFragment>& fragments) {
  double lengths = 0, widths = 0;
  for (const psoutFragment& f : fragments) {
    if (f.stroke < 0) continue;
    const StringWidths width = string_widths(f.component);
    lengths += vec_dist(f.corner[0], f.corner[3]);
    widths += std::max(width.thick, width.thin);
  }
  return lengths > 2 * widths;
}

/// Farthest first. Pieces are cut where no order is right; false when some crossing is still wrong.
/// The crossings of the strands are there for an exact search.
bool put_in_order(std::vector<psoutFragment>& fragments, bool strokes, bool by_crossings,
                  const std::vector<StrokeCrossing>* strands = nullptr) {
  std::vector<int> order;
  bool right = true;
  for (int cuts = 0;; ++cuts) {
    DepthOrder pieces;
    for (const psoutFragment& f : fragments) add_piece(pieces, f, strokes);
    std::vector<StrokeCrossing> crossings;
    if (fragments.size() < 400)  // shorter strokes don't cross twice
      crossings = find_crossings(fragments, strands ? StrokeSearch::Exact : StrokeSearch::Rough);
    if (strands) turn_like(crossings, fragments, *strands);
    if (by_crossings) tell_crossings(pieces, fragments, crossings);
    order = pieces.order();
    std::set<int> to_cut = wrongly_painted(crossings, order);
    right = to_cut.empty();
    to_cut.insert(pieces.tangled().begin(), pieces.tangled().end());
    if (by_crossings) to_cut.insert(pieces.late().begin(), pieces.late().end());
    if (to_cut.empty() || cuts == kMostCuts) break;
    for (int i : to_cut)
      if (fragments[i].mark.empty()) fragments.push_back(cut_fragment(fragments[i], strokes));
  }
  std::vector<psoutFragment> sorted;
  sorted.reserve(fragments.size());
  for (int i : order) sorted.push_back(std::move(fragments[i]));
  fragments = std::move(sorted);
  return right;
}

/// With the crossings of the strands the search is exact, which takes longer.
std::vector<psoutFragment> strokes_in_order(const std::vector<psoutFragment>& all,
                                            const std::vector<StrokeCrossing>* strands) {
  // Many are put in order by their surfaces, which is quicker.
  const bool by_crossings = all.size() < 100 && long_strokes(all);
  std::vector<psoutFragment> ordered = all;
  if (put_in_order(ordered, true, by_crossings, strands) || !by_crossings) return ordered;
  std::vector<psoutFragment> by_surface = all;
  return put_in_order(by_surface, true, false, strands) ? by_surface : ordered;
}

/// The pieces, and after each one the parts to paint again.
std::vector<psoutFragment> joined(const std::vector<psoutFragment>& pieces,
                                  const std::vector<std::vector<psoutFragment>>& again) {
  std::vector<psoutFragment> all;
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    all.push_back(pieces[i]);
    all.insert(all.end(), again[i].begin(), again[i].end());
  }
  return all;
}

}  // namespace

bool order_fragments(std::vector<psoutFragment>& fragments) {
  if (picture_kind(par.psmode) == PictureKind::Quads) {
    put_in_order(fragments, false, false);
    return true;
  }
  const std::vector<psoutFragment> all = fragments;
  std::vector<psoutFragment> strokes;
  std::ranges::copy_if(all, std::back_inserter(strokes), [](const psoutFragment& f) { return f.stroke >= 0; });
  const std::vector<StrokeCrossing> crossings = find_crossings_of_strands(strokes);
  // Nobody can follow the strands through more crossings or strokes than this, and it would take long.
  const bool few_strokes = strokes.size() < 4000;
  const std::vector<StrokeCrossing> to_check =
      crossings.size() < 1000 ? without_kinks(crossings, strokes) : std::vector<StrokeCrossing>{};
  // The thick strokes of the other kinds are the edges of the strings.
  const bool thick_strokes_part = par.psmode == 40 || par.psmode == 42 || par.psmode == 44;

  // Three ways, each slower than the one before and needed for fewer figures. The first figure that shows all crossings
  // rightly is taken, or else the one with the fewest wrong.
  int least_wrong = std::numeric_limits<int>::max();
  const auto is_right = [&](std::vector<psoutFragment> painted) {
    const int wrong = count_wrong(painted, to_check);
    if (wrong < least_wrong) fragments = std::move(painted), least_wrong = wrong;
    return wrong == 0;
  };
  const auto is_right_with_turns = [&](std::vector<psoutFragment> pieces) {
    if (!thick_strokes_part || !few_strokes) return is_right(std::move(pieces));
    std::vector<std::vector<psoutFragment>> again = parts_cut_off(strokes, pieces);
    if (std::ranges::all_of(again, [](const auto& parts) { return parts.empty(); })) return is_right(std::move(pieces));
    if (is_right(joined(pieces, again))) return true;
    for (std::vector<psoutFragment>& parts : again)
      std::erase_if(parts, [&](const psoutFragment& part) { return runs_below(part, crossings); });
    return is_right(joined(pieces, again));
  };
  return is_right_with_turns(strokes_in_order(all, nullptr)) ||
         is_right_with_turns(strokes_in_order(all, &crossings)) ||
         is_right_with_turns(short_pieces_in_order(all, crossings));
}

}  // namespace vortikal
