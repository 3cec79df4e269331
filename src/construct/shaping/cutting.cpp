/*
 * Cuts links open by cylinders, the edges from one bead to the next, which go by the number of
 * their first bead. `cut` turns its words into marks, takes the marked cylinders out of a copy of
 * the link, splits the rest into open pieces and loads the copy, so a bad word leaves the link as
 * it was. After `xings` the four free ends at each cut crossing are sought in the new link and
 * kept, and tholder_point_list works out from them where the crossings lie now. `reap` drops whole
 * components instead.
 */
#include "construct/shaping/cutting.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "command/arguments.h"
#include "command/command.h"
#include "command/options.h"
#include "command/reset.h"
#include "command/trust.h"
#include "construct/shaping/component_order.h"
#include "construct/shaping/construction.h"
#include "core/belongings.h"
#include "core/geometry.h"
#include "core/kept.h"
#include "core/kept_beads.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/measures/crossings.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/scene.h"
#include "render/camera/rotate.h"

namespace vortikal {

namespace {

/// Which cylinders a zone chooses, from whether their ends lie in it.
struct CutZoneMode {
  const char* name;
  bool (*chooses)(bool start, bool end);
};
constexpr CutZoneMode kInside{"in | inside", [](bool start, bool end) { return start && end; }};
constexpr CutZoneMode kOutside{"out | outside", [](bool start, bool end) { return !start && !end; }};
// A cylinder with just one end in the zone is taken by `span`, `spin` and `spout`, but neither by
// `in` nor by `out`.
constexpr CutZoneMode kSpanning{"span | spanning", [](bool start, bool end) { return start != end; }};
constexpr CutZoneMode kOneInside{"spin", [](bool start, bool end) { return start || end; }};
constexpr CutZoneMode kOneOutside{"spout", [](bool start, bool end) { return !start || !end; }};
constexpr OptionWord<const CutZoneMode*> kModeWords[] = {
    {"inside", &kInside},     {"in", &kInside},     {"outside", &kOutside}, {"out", &kOutside},
    {"spanning", &kSpanning}, {"span", &kSpanning}, {"spin", &kOneInside},  {"spout", &kOneOutside}};
// Outlasts the command: a mode word holds for the zones to its right and for later cuts, until
// another word or a reset changes it.
const CutZoneMode* zone_mode = &kInside;

/// A crossing that was cut.
struct CutCrossing {
  int sign;
  std::array<KeptBead, 4> ends;  ///< the first and the third are those of the upper strand
  bool operator==(const CutCrossing&) const = default;
};
std::vector<CutCrossing> point_list;

/// In a mirror the ends follow each other the other way round; the upper strand stays the first.
void mirror_cut_crossings(const Frame& turn, int first, int last) {
  // A positive triple product means a plain turn, which leaves both the order of the ends and the
  // sign as they are.
  if (point_list.empty() || vec_dot(vec_cross(turn.u, turn.v), turn.w) > 0) return;
  belongings_change();
  for (CutCrossing& crossing : point_list) {
    // A crossing counts as mirrored only if all four of its ends were among the turned beads.
    const auto turned = [=](const KeptBead& end) { return end.number() >= first && end.number() <= last; };
    if (!std::ranges::all_of(crossing.ends, turned)) continue;
    // The order 0, 1, 2, 3 becomes 0, 3, 2, 1: the way round is reversed, while 0 and 2 remain the
    // ends of the upper strand.
    std::swap(crossing.ends[1], crossing.ends[3]);
    crossing.sign = -crossing.sign;
  }
}

/// For each cylinder, by its first bead, whether it goes. Bytes are counted quicker than bits.
using Marks = std::vector<char>;

/// The selection of one `cut`: its words are read from left to right, and what they choose adds up.
class Cutter {
 public:
  // One unset mark for each bead of the present link. The link must not change between this and
  // the use of the marks, or they would point at other cylinders.
  explicit Cutter(const CommandWords& line) : line_(line), marked_(link.bead_count) {}

  /// False after a message.
  bool read() {
    if (par.verbose >= 3) markEdgesMatching([](int) { return true; }, false);  // only tells how many there are
    // read_option moves at_ on by at least one word whatever it meets, which is what ends this
    // loop.
    for (at_ = 1; at_ <= line_.count();)
      if (!read_option()) return false;
    return true;
  }
  const Marks& marked() const { return marked_; }
  /// What `xings` has chosen; nothing without that word.
  const std::optional<std::vector<TangleSite>>& crossings_cut() const { return sites_; }

 private:
  using Zone = std::function<bool(const Vector3&)>;

  /// The test gets the bead at which a cylinder starts.
  template <class Test>
  void markEdgesMatching(Test test, bool mark = true) {
    // Counts the cylinders that pass this test, including those that an earlier word had marked
    // already.
    int count = 0;
    for_each_cylinder([&](int b, int) {
      if (test(b)) marked_[b] = mark, ++count;
    });
    if (par.verbose >= 3) output_textf("total edges marked in %s with %d is %d\n", link.name.c_str(), mark, count);
  }
  template <class Test>
  void mark_if(Test test) {
    markEdgesMatching([&](int b) { return test(link.position[b], link.position[link.next[b]]); });
  }
  // Asks the zone about both ends of a cylinder and lets the mode in force at this moment decide.
  void mark_zone(const Zone& zone) {
    mark_if([&](const Vector3& a, const Vector3& b) { return zone_mode->chooses(zone(a), zone(b)); });
  }

  /// How many numbers stand here.
  int numbers() const {
    // Only looks ahead and consumes nothing. The options use it to see whether their optional
    // numbers are there.
    int n = 0;
    while (line_.numeric(at_ + n)) ++n;
    return n;
  }
  double next() { return line_.real(at_++); }
  Vector3 next_vector() {
    at_ += 3;
    return line_.vector(at_ - 3);
  }
  static bool wrong() { return report_failure("!incorrect use of command"); }
  static void tell(const std::string& text) {
    if (par.verbose >= 2) output_text(text);
  }

  bool read_option();
  bool sphere(bool middles);
  bool cylinder();
  bool crossings();
  bool pieces();
  bool markEdges();
  bool plane(const Vector3& point, const Vector3& normal);
  bool planes_on_axes(const std::string& letters);
  bool pie();
  void first_crossed_plane();

  // Held by reference, so the words must outlive the Cutter.
  const CommandWords& line_;
  // The next word to be read; 1 is the first one after the command.
  int at_ = 1;
  Marks marked_;
  std::optional<std::vector<TangleSite>> sites_;
};

bool Cutter::sphere(bool middles) {
  // A centre is read only if all three of its numbers follow. In `sphere 2 7` the ball stands at
  // the origin, and 7 is then read as the number of an edge.
  const int n = numbers();
  if (n < 1) return wrong();
  const double radius = next();
  const Vector3 c = n >= 4 ? next_vector() : kOrigin;
  tell(
      text_printf("cutting sphere radius %f at %f,%f,%f using %s\n", radius, c.x, c.y, c.z, middles ? "mids" : "ends"));
  const Zone ball = [=](const Vector3& p) { return clearly_less(vec_dist(p, c), radius); };
  if (!middles) {
    mark_zone(ball);
    return true;
  }
  mark_if([&](const Vector3& a, const Vector3& b) {
    // Both answers are the same here, so `spin` acts like `in`, `spout` like `out`, and `span`
    // chooses nothing.
    const bool in = ball(vec_midpoint(a, b));
    return zone_mode->chooses(in, in);
  });
  return true;
}

bool Cutter::cylinder() {
  const int n = numbers();
  if (n < 1) return wrong();
  const double radius = next(), x = n >= 3 ? next() : 0, y = n >= 3 ? next() : 0;
  tell(text_printf("cutting cylinder radius %f at %f,%f\n", radius, x, y));
  // Height plays no part: the cylinder stands along z and has no ends.
  mark_zone([=](const Vector3& p) { return clearly_less(std::hypot(p.x - x, p.y - y), radius); });
  return true;
}

/// Whether the marked cylinders around a crossing are one stretch of each of its two strands: then four ends are left.
bool marks_two_strands(const Marks& marked, const XingRecord& xing) {
  // With 3, 4 and 5 marked and a start at 4, the way ahead sees 4 and 5 and stops at 6; then the
  // way back sees 4 and 3 and stops at 2.
  Marks seen(marked.size());
  const auto follow = [&](int b, const std::vector<int>& way) {
    for (; marked[b] && !seen[b]; b = way[b]) seen[b] = true;
    // Stopping at a marked bead means the run came upon cylinders seen before, so it has gone all
    // the way round.
    return !marked[b];  // or the whole component goes
  };
  for (const int start : {xing.under_cyl, xing.over_cyl}) {
    // If the second start has been seen already, both strands of the crossing belong to one
    // stretch, and only two ends would be left.
    if (seen[start] || !follow(start, link.next)) return false;
    // The run ahead has set this mark; left in place, it would stop the run back at its first
    // step. The answer of that run is not needed, as an unmarked bead was already found in this
    // component.
    seen[start] = false;
    follow(start, link.prev);
  }
  // A marked cylinder that was not seen belongs to a third stretch.
  return seen == marked;
}

/// Else nobody could tell later which strand was above there.
bool spares_other_crossings(const Marks& marked, const std::vector<XingRecord>& all, const XingRecord& xing) {
  // The crossing itself is told apart by its address, so `xing` must be an element of `all` and
  // not a copy.
  return std::ranges::none_of(
      all, [&](const XingRecord& x) { return &x != &xing && (marked[x.under_cyl] || marked[x.over_cyl]); });
}

bool Cutter::crossings() {
  const int n = numbers();
  if (n < 1) return wrong();
  const double radius = next();
  // A whole number right after the radius chooses one crossing by its place in the list, from 0;
  // -1 stands for all of them. It is therefore never read as an edge to cut.
  const int only = line_.kind(at_) == kInteger ? line_.integer(at_++) : -1;
  const auto found = xing_list_z_projection();
  if (!found) return report_failure("!operation failed for reasons unknown (but time will tell)");
  // From here on a cylinder goes only if both its ends lie within the radius, whatever mode an
  // earlier word has set.
  const Kept mode(zone_mode, &kInside);
  // Where a strand stays or another one goes, too, there is no place for a tangle.
  if (!sites_) sites_.emplace();
  int whole = 0, crowded = 0;
  // The marks of earlier words are set aside, because each crossing has to be judged by the
  // cylinders of its own circle alone. They are joined again below.
  Marks all = std::exchange(marked_, Marks(marked_.size()));
  for (int i = 0; i < std::ssize(*found); ++i) {
    if (only >= 0 && i != only) continue;
    const XingRecord& xing = (*found)[i];
    std::ranges::fill(marked_, false);
    mark_zone([&](const Vector3& p) { return clearly_less(std::hypot(p.x - xing.x, p.y - xing.y), radius); });
    // With radius 1, a cylinder of length 3 cannot have both ends in the circle, so its strand
    // stays and the crossing counts as whole.
    if (!marked_[xing.under_cyl] || !marked_[xing.over_cyl])
      ++whole;
    else if (!marks_two_strands(marked_, xing) || !spares_other_crossings(marked_, *found, xing))
      ++crowded;
    else
      sites_->push_back({{xing.x, xing.y, 0}, xing.angle, xing.sign});
    // Done for crossings without a site, too: what lies in the circle goes in any case.
    std::ranges::transform(all, marked_, all.begin(), std::bit_or());
  }
  marked_ = std::move(all);
  if (whole > 0)
    output_text(count_noun(whole, "crossing") + " not cut through: that takes a larger radius or shorter cylinders\n");
  if (crowded > 0)
    output_text(count_noun(crowded, "crossing") +
                " cut out together with other strands: a tangle holder takes a smaller radius\n");
  return true;
}

bool Cutter::pieces() {
  if (line_.kind(at_) != kInteger) return wrong();
  const int n = line_.integer(at_++);
  if (n <= 1) return report_failure(text_printf("!unreasonable value of %d for number of pieces", n));
  // Rounded down, and counted through the whole link, not by component. A closed knot of 12 beads
  // cut into 3 gives length 4 and loses cylinders 0, 4 and 8, which leaves beads 1 to 4, 5 to 8,
  // and 9 to 11 with 0.
  const int length = link.bead_count / n;
  if (length < 1) return report_failure("!something bad happened");
  tell(text_printf("cutting into %d pieces (%d, %d)\n", n, link.bead_count, length));
  markEdgesMatching([length](int b) { return b % length == 0; });
  return true;
}

/// A run of edges in every component; backwards for a negative count.
bool Cutter::markEdges() {
  if (line_.kind(at_) != kInteger || line_.kind(at_ + 1) != kInteger) return wrong();
  const long start = line_.integer(at_), count = line_.integer(at_ + 1);
  at_ += 2;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord& c = link.component[k];
    const long edges = last_cylinder(c) - c.first + 1;
    // A component with fewer edges than asked for is passed over, as is one without edges.
    if (edges == 0 || std::labs(count) > edges) continue;
    // Brings any start into the range from 0 to edges - 1, negative ones too: with 10 edges, -1
    // means edge 9.
    const long first = (start % edges + edges) % edges;
    for (long i = 0; i < std::labs(count); ++i) {
      const long edge = count > 0 ? first + i : first - i;
      // From edge 9 of 10 a count of 3 takes 9, 0 and 1 in a closed component, but only 9 in an
      // open one. Adding `edges` once is enough, since the count is at most `edges`.
      if (c.closed || (edge >= 0 && edge < edges)) marked_[c.first + (edge + edges) % edges] = true;
    }
  }
  return true;
}

bool Cutter::plane(const Vector3& point, const Vector3& normal) {
  tell(text_printf("cutting at plane %0.2f,%0.2f,%0.2f with normal %0.2f,%0.2f,%0.2f\n", point.x, point.y, point.z,
                   normal.x, normal.y, normal.z));
  // The zone is all of the space behind the plane, so `in` takes everything that lies wholly
  // there; `span` takes just the cylinders that pass through.
  mark_zone([&](const Vector3& p) { return plane_behind(p, point, normal); });
  return true;
}

/// Small letters look along their axis, capitals against it.
bool Cutter::planes_on_axes(const std::string& letters) {
  if (!line_.numeric(at_))
    return report_failure(text_printf("!expecting `%s' to be followed by a number", letters.c_str()));
  const double value = next();
  for (char letter : letters) {
    // Taken without a test, as read_option calls this only once each letter has proved to be an
    // axis. The one number serves for all letters.
    const Axis axis = *read_axis(letter, kAxisCapitals);
    Vector3 point;
    point[axis.index] = value;
    plane(point, axis.direction);
  }
  return true;
}

bool Cutter::pie() {
  if (numbers() < 2) return wrong();
  const double angle = next(), width = next();
  tell(text_printf("cutting pie slice at %.02f with width %.02f (degrees)\n", angle, width));
  const Vector3 direction = vec_from_cylindrical(1, angle * kDegree, 0);
  mark_zone([&](const Vector3& p) {
    // Rounding can lift the product slightly above 1, where acos gives no number, hence the clamp.
    // The width is shared by both sides: 90 with width 40 takes the directions from 70 to 110
    // degrees.
    return clearly_less(std::acos(std::clamp(vec_dot(vec_unit({p.x, p.y, 0}), direction), -1.0, 1.0)),
                        width / 2 * kDegree);
  });
  return true;
}

/// The first plane, from the lowest x on in steps of 1, that some cylinder crosses.
void Cutter::first_crossed_plane() {
  // The search below has its own test and does not ask the mode, but zones later in the line do,
  // and so do later cuts.
  zone_mode = &kSpanning;
  const Box box = knot_bbox();
  output_textf("%f %f %f   %f %f %f\n", box.low.x, box.low.y, box.low.z, box.high.x, box.high.y, box.high.z);
  bool found = false;
  // Starts half a step past the lowest bead. The test x + 1 > x ends the loop where numbers are so
  // large that a double no longer changes when 1 is added.
  for (double x = box.low.x + 0.5; x < box.high.x && x + 1 > x && !found; ++x) {
    end_if_interrupted();
    output_textf("%.1f ", x);
    mark_if([&](const Vector3& a, const Vector3& b) {
      const bool crosses = std::min(a.x, b.x) < x && std::max(a.x, b.x) > x;
      found |= crosses;
      return crosses;
    });
  }
  output_text("\n");
}

bool Cutter::read_option() {
  const std::string& word = line_.word(at_);
  // A bare number is the edge that starts at this bead. One that starts no cylinder marks nothing.
  if (line_.kind(at_) == kInteger) {
    const int edge = line_.integer(at_++);
    tell(text_printf("cutting at edge %d\n", edge));
    markEdgesMatching([edge](int b) { return b == edge; });
    return true;
  }
  ++at_;
  if (const auto* mode = find_option(kModeWords, word, match_whole)) {
    zone_mode = *mode;
    return true;
  }
  if (word == "mode") {
    output_textf("current cut mode is `%s'\n", zone_mode->name);
    return true;
  }
  if (word == "invert") {
    // Turns round only what has been chosen so far, so `sphere 3 invert` and `invert sphere 3`
    // differ. The last bead of an open component gets marked as well, which does no harm: it
    // starts no cylinder, and cutMarkedEdges does not look at it.
    for (char& mark : marked_) mark = !mark;
    return true;
  }
  if (word == "2sap" || word == "2SAP") {
    first_crossed_plane();
    return true;
  }
  if (word == "pieces") return pieces();
  if (word == "zone") return markEdges();
  if (word == "sphere" || word == "msphere") return sphere(word == "msphere");
  if (word == "cylinder" || word == "edge") return cylinder();
  if (word == "xings") return crossings();
  if (word == "pie") return pie();
  const int n = numbers();
  if (word == "longer") {
    if (n < 1) return wrong();
    const double length = next();
    mark_if([length](const Vector3& a, const Vector3& b) { return clearly_less(length, vec_dist(a, b)); });
    return true;
  }
  if (word == "plane") {
    if (n < 3) return wrong();
    const Vector3 first = next_vector();
    // Three numbers are the normal of a plane through the origin; with six, the first three are a
    // point on it and the others the normal.
    return n < 6 ? plane(kOrigin, first) : plane(first, next_vector());
  }
  if (word == "line") {
    if (n < 4) return wrong();
    const double x1 = next(), y1 = next(), x2 = next(), y2 = next();
    // The plane stands upright on the line, and its normal points to the right of the way from the
    // first point to the second: from (0, 0) to (1, 0) it is (0, -1, 0).
    return plane({x1, y1, 0}, vec_cross(vec_unit({x2 - x1, y2 - y1, 0}), kAxisZ));
  }
  if (!word.empty() && std::ranges::all_of(word, [](char c) { return read_axis(c, kAxisCapitals).has_value(); }))
    return planes_on_axes(word);
  return report_failure(text_printf("!unknown option `%s'", word.c_str()));
}

/// The runs of a component's cylinders that are not marked, as open pieces. The first one keeps its name.
std::vector<Filament> unmarked_runs(const ComponentRecord& c, const Marks& marked) {
  std::vector<Filament> runs;
  const auto add_bead = [&runs](int bead) {
    runs.back().points.push_back(link.position[bead]);
    runs.back().beads_of_points.push_back(bead);
  };
  for (int b = c.first; b <= last_cylinder(c); ++b) {
    if (marked[b]) continue;
    // A run opens with its start bead, and then each cylinder adds its far end, so it has at least
    // two points. A bead between two marked cylinders gets into no run.
    if (b == c.first || marked[b - 1]) {
      ComponentRecord& run = runs.emplace_back();
      run = c;
      run.closed = false;
      if (runs.size() > 1) run.name.clear();
      add_bead(b);
    }
    add_bead(link.next[b]);
  }
  // Only in a closed component with both of these cylinders left do the last and the first run
  // belong together.
  if (!c.closed || runs.size() < 2 || marked[c.first] || marked[c.last]) return runs;
  // The last run goes on across the start of the numbering.
  Filament &first = runs.front(), &last = runs.back();
  if (par.verbose >= 2) output_text("splicing filaments " + first.label() + " and " + last.label() + "\n");
  // With beads 0 to 5 and cylinder 2 gone, the runs are 0, 1, 2 and 3, 4, 5, 0. The second is put
  // in front without its last bead, which the first has already: 3, 4, 5, 0, 1, 2.
  first.points.insert(first.points.begin(), last.points.begin(), last.points.end() - 1);
  first.beads_of_points.insert(first.beads_of_points.begin(), last.beads_of_points.begin(),
                               last.beads_of_points.end() - 1);
  runs.pop_back();
  return runs;
}

/// Takes the cylinders whose start beads are marked out of a copy of the link, and the beads that lose both. Answers
/// how many cylinders went.
int cutMarkedEdges(Knot& knot, const Marks& marked) {
  // The knot must be a fresh copy of the whole link: its bead numbers index the marks, and
  // unmarked_runs reads positions from the link itself.
  int total = 0;
  std::vector<Filament> pieces;
  for (Filament& filament : knot.filaments) {
    const auto count =
        std::count(marked.begin() + filament.first, marked.begin() + last_cylinder(filament) + 1, char(true));
    total += int(count);
    // An untouched component is passed on as it is and so stays closed if it was.
    if (count == 0) {
      pieces.push_back(std::move(filament));
      continue;
    }
    for (Filament& run : unmarked_runs(filament, marked)) {
      run.reportSanity(int(pieces.size()));
      pieces.push_back(std::move(run));
    }
  }
  knot.filaments = std::move(pieces);
  return total;
}

void cut_command(const CommandWords& line) {
  Cutter cutter(line);
  if (!cutter.read()) return;
  Knot knot = knot_from_scene();
  if (par.verbose >= 3) output_textf(">>>>>>>>>>>!!! cutting  %s with mark %d\n", knot.name.c_str(), 1);
  const int total = cutMarkedEdges(knot, cutter.marked());
  if (par.verbose >= 3) output_text(knot_describe(knot));
  if (par.verbose >= 2) output_textf("total number cut in %s is %d\n", knot.name.c_str(), total);
  // With nothing cut the link is not loaded again. The crossings come after the load, because
  // their ends exist only in the new link.
  if (total > 0 && !load_edited_link(knot)) return;
  if (cutter.crossings_cut()) tholder_set_point_list(*cutter.crossings_cut());
}

/// Deletes the components for which this holds.
template <class Test>
void reap_components(Test chosen) {
  const Knot rest = knot_from_scene(std::not_fn(chosen));
  // When no component was chosen, the link is left alone and no edit is made.
  if (rest.numFilaments() < link.component_count) load_edited_link(rest);
}

void reap_command(const CommandWords& line) {
  if (link.component_count == 0) return output_text("nothing to reap\n");
  const std::string& word = line.word(1);
  const int count = line.count();
  // The limit is always the last word, so `reap 10` means the same as `reap small 10`. Both
  // comparisons are strict: a component of exactly 10 beads survives `small 10` and `large 10`.
  const bool number = line.kind(count) == kInteger;
  const int limit = number ? line.integer(count) : 0;
  if (count == 1 && word == "all") return delete_all_components();
  if (count == 1 && (word == "open" || word == "closed"))
    reap_components([&](const ComponentRecord& c) { return c.closed == (word == "closed"); });
  else if (count == 2 && number && (word == "large" || word == "long"))
    reap_components([&](const ComponentRecord& c) { return c.beads() > limit; });
  else if (number && (count == 1 || (count == 2 && (word == "small" || word == "short"))))
    reap_components([&](const ComponentRecord& c) { return c.beads() < limit; });
  else
    report_message("!incorrect usage");
}

}  // namespace

void tholder_set_point_list(std::vector<TangleSite> points) {
  std::ranges::stable_sort(points, {}, [](const TangleSite& point) { return point.place.x; });
  // The ends are sought in a copy pressed flat, since the sites were found in the projection and
  // have height 0; the height of a strand must not affect which ends belong to a crossing.
  Knot flat = knot_from_scene();
  for (Filament& filament : flat.filaments)
    for (Vector3& p : filament.points) p.z = 0;
  point_list.clear();
  // One site is asked for at a time, so that the ends found can be stored with the sign of that
  // site.
  for (const TangleSite& point : points)
    for (const std::vector<int>& ends : flat.findTangleEnds({point}))
      point_list.push_back({point.type, {ends[0], ends[1], ends[2], ends[3]}});
}

std::vector<TangleSite> tholder_point_list() {
  std::vector<TangleSite> sites;
  for (const auto& [sign, ends] : point_list) {
    TangleSite site{kOrigin, 0, sign};
    for (const KeptBead& end : ends)
      if (end.of_present_link() && bead_is_open_end(end.number())) site.ends.push_back(end.number());
    if (site.ends.size() < 4) continue;
    // The place is the mean of the four ends, so it follows them when they are moved.
    for (const int end : site.ends) site.place += link.position[end] / 4;
    const Vector3 upper = link.position[site.ends[2]] - link.position[site.ends[0]];
    // The upper strand runs from end 0 to end 2, and the angle of a site is an eighth of a turn
    // ahead of it: a strand along x gives pi / 4.
    site.angle = std::atan2(upper.y, upper.x) + kPi / 4;
    sites.push_back(std::move(site));
  }
  return sites;
}

bool cut_at_bead(int bead) {
  if (!valid_bead(bead)) return report_failure(text_printf("!bad bead number (%d)", bead));
  const int k = component_of_bead(bead);
  ComponentRecord& c = link.component[k];
  // Nothing follows the last bead of an open component, so there is no cylinder to take away.
  if (!c.closed && bead == c.last) return report_failure("!component already open at that point");
  undo_checkpoint();
  if (c.closed) {
    // The bead becomes the last one, so the gap between last and first falls right behind it. In a
    // component of beads 10 to 19, cutting at 13 shifts by 6. No bead is lost.
    shift_component(k, c.last - bead);
    c.closed = false;
    knot_changed();
    return true;
  }
  // An open component takes the same way as `cut`, with a single mark.
  Marks marked(std::size_t(link.bead_count));
  marked[bead] = true;
  Knot knot = knot_from_scene();
  cutMarkedEdges(knot, marked);
  return load_edited_link(knot);
}

void register_cutting_commands() {
  register_command("cut", cut_command, kHarmless);
  register_command("reap", reap_command, kHarmless);
  register_belonging(link_value<point_list>());
  // Keeps the stored ends and signs true when beads are mirrored.
  beads_turned_hooks.add(0, mirror_cut_crossings);
  lend_with_link(zone_mode);
  add_reset_hook(ResetStep::Constructions, [] { zone_mode = &kInside; });
}

}  // namespace vortikal
