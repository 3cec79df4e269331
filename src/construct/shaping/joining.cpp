/*
 * Joins open components at their ends, or closes one by joining its own two ends. Joiner does this
 * on a copy of the link, where it swaps, reverses and appends filaments, and load_edited_link
 * brings the result back once, after the last join. `join all` has Joiner look for ends closer
 * than `jthresh`, while beads named by the user are first turned into component ends and are
 * joined at any distance. Filament and component numbers agree only until the first join, so
 * lookups by bead number must come before it.
 */
#include "construct/shaping/joining.h"

#include <algorithm>
#include <functional>
#include <string>

#include "command/command.h"
#include "construct/shaping/construction.h"
#include "construct/shaping/pots.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "knotio/objects/scene.h"

namespace vortikal {

namespace {

/// An end of an open filament. In the order of bead numbers.
struct End {
  // Ends compare by filament, then first before last; join relies on this to put the earlier end
  // in front.
  int filament = -1;
  bool last = false;
  auto operator<=>(const End&) const = default;
  explicit operator bool() const { return filament >= 0; }
};

/// Joins filaments of a copy of the link.
class Joiner {
 public:
  Joiner() : knot_(knot_from_scene()) {
    // Joiner keeps its own marks in the tags, so they start at 0. The bead lists are later
    // reordered together with the points.
    for (Filament& f : knot_.filaments) f.tag = 0, f.beads_of_points = beads_of_points(f);
  }
  const Knot& knot() const { return knot_; }
  const Vector3& point(const End& end) const {
    const Filament& f = knot_.filaments[end.filament];
    return end.last ? f.points.back() : f.points.front();
  }

  End first_end() { return scan(false); }
  End last_end() { return scan(true); }
  /// The joinable end nearest to a point.
  End closest_end(const Vector3& to, const End& except) {
    End best;
    double distance = 1e300;
    for_each_end(false, [&](const End& end) {
      const double d = vec_dist2(point(end), to);
      // The distance is tested first because joinable walks over all ends itself. On a tie the
      // earlier end stays, and an empty `except` excludes nothing.
      if (end != except && d < distance && joinable(end)) best = end, distance = d;
      return false;
    });
    return best;
  }

  /// The first end that passes a test, however far from the others it lies.
  End find_end(const std::function<bool(const End&)>& wanted) const { return for_each_end(false, wanted); }

  // The ends must differ and belong to open filaments. The parts are arranged so that one filament
  // ends at the joint and the next one begins there; then the second is appended to the first and
  // erased. Out of three filaments, joining the first end of 0 to the last end of 2 swaps 1 and 2,
  // reverses both parts and leaves two: 0 with 2 behind it, then the old 1.
  void join(End a, End b) {
    if (b < a) std::swap(a, b);
    std::vector<Filament>& all = knot_.filaments;
    trace(a, b);
    if (a.filament == b.filament) {
      all[a.filament].closed = true;
      return;
    }
    const int second = a.filament + 1;
    if (b.filament != second) {
      std::swap(all[second], all[b.filament]);
      if (par.Debug) output_textf("case 3, swapping %d and %d\n", second, b.filament);
      trace(a, {second, b.last});
    }
    if (!a.last) reverse(all[a.filament]);
    if (b.last) reverse(all[second]);
    if (par.Debug && (!a.last || b.last)) {
      output_text(a.last   ? text_printf("case 2 reverse b %d\n", second)
                  : b.last ? "case 2 reverse both\n"
                           : text_printf("case 2 reverse a %d\n", a.filament));
      trace({a.filament, true}, {second, false});
    }
    if (par.Debug) output_text("case 2 base\n");
    Filament &to = all[a.filament], &from = all[second];
    to.points.insert(to.points.end(), from.points.begin(), from.points.end());
    to.beads_of_points.insert(to.beads_of_points.end(), from.beads_of_points.begin(), from.beads_of_points.end());
    // The two ends at the joint are gone, so the first mark comes from one part and the last mark
    // from the other.
    to.tag = (to.tag & kFirstIsAlone) | (from.tag & kLastIsAlone);
    to.flags &= from.flags | ~unsigned(kHiddenFlag);  // what was seen stays so
    all.erase(all.begin() + second);
  }

 private:
  // Marks in the filaments' tags. An end that is too far from all others stays so, since ends never move.
  static constexpr int kFirstIsAlone = 1, kLastIsAlone = 2;

  static void reverse(Filament& f) {
    std::reverse(f.points.begin(), f.points.end());
    std::reverse(f.beads_of_points.begin(), f.beads_of_points.end());
    f.tag = (f.tag & kFirstIsAlone ? kLastIsAlone : 0) | (f.tag & kLastIsAlone ? kFirstIsAlone : 0);
  }

  /// With `Debug`: the component and the bead that each end is by now.
  void trace(const End& a, const End& b) const {
    if (!par.Debug) return;
    const auto bead = [this](const End& end) {
      int before = 0;
      // A last end counts its own filament too and steps back by one: with 4 and 5 beads, the last
      // end of filament 1 is bead 4 + 5 - 1 = 8.
      for (int k = 0; k < end.filament + end.last; ++k) before += knot_.filaments[k].numVertices();
      return before - end.last;
    };
    output_textf("%d:%d %d:%d\n", a.filament, bead(a), b.filament, bead(b));
  }

  /// Until the function returns true. A single bead is one end.
  template <class Function>
  End for_each_end(bool backwards, Function function) const {
    const int count = knot_.numFilaments();
    for (int i = 0; i < count; ++i) {
      const int k = backwards ? count - 1 - i : i;
      if (knot_.filaments[k].closed) continue;
      for (const bool last : {backwards, !backwards})
        if (!(last && knot_.filaments[k].numVertices() < 2) && function(End{k, last})) return {k, last};
    }
    return {};
  }
  End scan(bool backwards) {
    return for_each_end(backwards, [this](const End& end) { return joinable(end); });
  }

  /// Some other end lies nearer than `jthresh`.
  bool joinable(const End& end) {
    // Only a failure is remembered, which spares later scans the search; a success can lapse once
    // the end nearby is joined. The other end of the same filament counts as well, so a nearly
    // closed filament can close on itself.
    int& tag = knot_.filaments[end.filament].tag;
    const int mark = end.last ? kLastIsAlone : kFirstIsAlone;
    if (tag & mark) return false;
    const bool found = bool(for_each_end(
        false, [&](const End& other) { return other != end && vec_dist(point(other), point(end)) < par.jthresh; }));
    if (!found) tag |= mark;
    return found;
  }

  Knot knot_;
};

// Valid only before the first join, since the filament number is used as a component number of the
// link itself.
int bead_of(const End& end) {
  const ComponentRecord& c = link.component[end.filament];
  return end.last ? c.last : c.first;
}

/// Joins ends until none is left that can be joined.
void join_all(const std::string& word) {
  Joiner joiner;
  bool changed = false;
  // Each round uses up two ends, so the loop runs out by itself. After an interrupt the joins made
  // so far are still loaded.
  while (!user_interrupt_requested()) {
    // One end is the first or the last one, the other is the nearest to it.
    const End a = word == "lcall" || word == "clall" ? joiner.last_end() : joiner.first_end();
    // Some end lies within `jthresh` of a and is joinable because of a, so the nearest one found
    // is within `jthresh` too.
    const End b = a ? joiner.closest_end(joiner.point(a), a) : End();
    if (!b) break;
    joiner.join(a, b);
    changed = true;
  }
  if (changed) load_edited_link(joiner.knot(), par.auto_colour);
}

/// The bead that a word names: first, last or closest end, f0, l1, m2 or a number. False without one, after a message
/// or when no end is joinable.
bool find_bead(Joiner& joiner, const CommandWords& line, int argument, int& bead) {
  const std::string& word = line.word(argument);
  // The bead keeps the caller's value; join_command settles `closest` afterwards, when the other
  // bead is known.
  if (word.empty() || word == "closest") return true;
  if (word != "first" && word != "last") {
    bead = line.numeric(argument) ? line.integer(argument) : -1;
    return parse_bead_reference(bead, word) &&
           (bead >= 0 || line.numeric(argument) || report_failure(text_printf("!no bead `%s'", word.c_str())));
  }
  const End end = word == "first" ? joiner.first_end() : joiner.last_end();
  if (end) bead = bead_of(end);
  return bool(end);
}
bool find_closest(Joiner& joiner, int to, int& bead) {
  if (!valid_bead(to)) return report_failure(text_printf("!bad bead number %d", to));
  const int k = component_of_bead(to);
  const ComponentRecord& c = link.component[k];
  // The bead's own end is left out, or it would find itself at distance 0. A bead inside a
  // component has no end to leave out.
  const End except = to == c.first ? End{k, false} : to == c.last ? End{k, true} : End();
  const End end = joiner.closest_end(link.position[to], except);
  if (end) bead = bead_of(end);
  return bool(end);
}

void join_command(const CommandWords& line) {
  const std::string &first = line.word(1), &second = line.word(2);
  if (par.verbose >= 5) {
    const std::string text = text_printf(">%s<  >%s<   %d  %d\n", first.c_str(), second.c_str(),
                                         parse_value(first).integer, parse_value(second).integer);
    output_text(text);
    if (console_window) std::fputs(text.c_str(), stdout);
  }
  for (const char* word : {"all", "fcall", "lcall", "clall", "cfall"})
    if (first == word) return join_all(first);
  if (first == "grid") return knot_join_by_pots(knot_from_scene());
  if (first == "test") return knot_join_in_order(knot_from_scene());
  Joiner joiner;
  int a = 0, b = 0;
  if (!find_bead(joiner, line, 1, a) || !find_bead(joiner, line, 2, b)) return;
  // With `closest` twice, a becomes the end nearest to bead 0, the starting value of b, and b then
  // the end nearest to a.
  if (first == "closest" && !find_closest(joiner, b, a)) return;
  if (second == "closest" && !find_closest(joiner, a, b)) return;
  join_beads(a, b);
}

}  // namespace

void join_pairs_of_ends(const std::vector<std::pair<int, int>>& pairs) {
  // Joining renumbers the beads, but none moves.
  std::vector<std::pair<Vector3, Vector3>> places;
  // Each pair is stored both ways round, so either end finds its partner by its exact position:
  // the pair 3 and 7 gives 3 to 7 and 7 to 3.
  for (const auto& [a, b] : pairs) {
    places.emplace_back(link.position[a], link.position[b]);
    places.emplace_back(link.position[b], link.position[a]);
  }
  Joiner joiner;
  const auto pair_of = [&](const End& end) {
    return std::ranges::find(places, joiner.point(end), &std::pair<Vector3, Vector3>::first);
  };
  while (const End a = joiner.find_end([&](const End& end) { return pair_of(end) != places.end(); })) {
    const End b = joiner.find_end([&](const End& end) { return end != a && joiner.point(end) == pair_of(a)->second; });
    // Without this stop the same a would be found again and again.
    if (!b) break;
    joiner.join(a, b);
  }
  load_edited_link(joiner.knot(), par.auto_colour);
}

bool join_beads(int a, int b) {
  const int low = std::min(a, b), high = std::max(a, b);
  if (low == high || !valid_bead(low) || !valid_bead(high))
    return report_failure(text_printf("!one or more bad values for bead numbers (%d and %d)", low, high));
  End ends[2];
  for (int i = 0; i < 2; ++i) {
    const int bead = i ? high : low, k = component_of_bead(bead);
    const ComponentRecord& c = link.component[k];
    if (bead != c.first && bead != c.last) return report_failure("!inappropriate selection of beads");
    if (c.closed) return report_failure("!can only join open components");
    ends[i] = {k, bead == c.last};
  }
  // Made from the link as it was checked above, so the component numbers in ends are also the
  // filament numbers here.
  Joiner joiner;
  joiner.join(ends[0], ends[1]);
  return load_edited_link(joiner.knot(), par.auto_colour);
}

void register_joining_command() {
  register_command("join", join_command, kHarmless);
}

}  // namespace vortikal
