/*
 * Finds out whether strands would pass through each other when beads are removed or moved. Such a
 * step sweeps one or two triangles and is allowed only if no other edge meets them; a tree of
 * boxes around the edges finds the candidates. Whole sets of beads are worked off in rounds, and
 * what can't go is left in the list for the caller. The functions further down use this to keep
 * corners of edited knots, to choose bead numbers for curves, and to warn after a change. A limit
 * on tree visits bounds the work.
 */
#include "construct/shaping/strands.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "construct/shaping/bead_map.h"
#include "core/geometry.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/scene.h"

namespace vortikal {

namespace {

/// A corner that is no higher than this part of its width goes without a test. That keeps large links quick.
constexpr double kFlat = 1e-4;
constexpr long kMostVisits = 30'000'000;  // half a second or so

/// Points nearer than this lie at one place.
double rounding_of(const std::vector<Filament>& chains) {
  Vector3 low{1e300, 1e300, 1e300}, high = -low;
  for (const Filament& chain : chains)
    for (const Vector3& p : chain.points) low = vec_min(low, p), high = vec_max(high, p);
  return 1e-9 * vec_dist(low, high) + 1e-14 * (vec_length(low) + vec_length(high));
}

/// Whether a segment comes as near as this to a triangle, which may be flat.
bool meets_triangle(const Vector3& s, const Vector3& e, const std::array<Vector3, 3>& corner, double margin) {
  const Vector3 normal = vec_unit(vec_cross(corner[1] - corner[0], corner[2] - corner[0]));
  // These are signed heights of the segment's ends over the plane. If both lie beyond the margin
  // on one side, the segment can't reach the triangle.
  const double hs = vec_dot(s - corner[0], normal), he = vec_dot(e - corner[0], normal);
  if (std::min(hs, he) > margin || std::max(hs, he) < -margin) return false;
  const auto inside = [&](const Vector3& p) {
    for (int i = 0; i < 3; ++i)
      if (vec_dot(vec_cross(corner[(i + 1) % 3] - corner[i], p - corner[i]), normal) < 0) return false;
    return true;
  };
  // A flat triangle has no proper unit normal, so the tests for inside are skipped and only the
  // distances to its edges decide.
  if (vec_length2(normal) > 0.5) {
    // Heights of 3 and -1 put the crossing at 3 / 4 of the way. The signs differ, so the divisor
    // isn't 0.
    if ((hs > 0) != (he > 0) && inside(vec_lerp(s, e, hs / (hs - he)))) return true;
    if ((std::fabs(hs) <= margin && inside(s)) || (std::fabs(he) <= margin && inside(e))) return true;
  }
  for (int i = 0; i < 3; ++i)
    if (segment_distance(s, e, corner[i], corner[(i + 1) % 3]) <= margin) return true;
  return false;
}

}  // namespace

// Points are numbered on through all chains, and edge i runs from point i to next_[i]. Two closed
// chains of 3 and 4 points get 0 to 2 and 3 to 6, with next_[2] = 0 and prev_[3] = 6. An open
// chain has -1 beyond its ends.
Strands::Strands(const std::vector<Filament>& chains) : margin_(rounding_of(chains)) {
  for (const Filament& chain : chains) {
    const int first = int(place_.size()), last = first + chain.numVertices() - 1;
    for (int i = first; i <= last; ++i) {
      prev_.push_back(i > first ? i - 1 : chain.closed ? last : -1);
      next_.push_back(i < last ? i + 1 : chain.closed ? first : -1);
    }
    place_.insert(place_.end(), chain.points.begin(), chain.points.end());
  }
}

// The tree lies in an array with the root at 1 and the children of node n at 2 n and 2 n + 1. Five
// points get 8 leaves, at 8 to 15. Inner nodes are joined from the last to the first, so that
// children are ready before their parent.
void Strands::make_tree() {
  leaves_ = int(std::bit_ceil(place_.size() + 1));
  tree_.resize(std::size_t(2) * leaves_);
  for (int i = 0; i < int(place_.size()); ++i) tree_[leaves_ + i] = box_of_edge(i);
  for (int node = leaves_ - 1; node > 0; --node) join(node);
}

Strands::Box Strands::box_of_edge(int point) const {
  const int next = next_[point];
  return next < 0 ? Box{} : Box{vec_min(place_[point], place_[next]), vec_max(place_[point], place_[next])};
}
void Strands::join(int node) {
  const Box &a = tree_[2 * node], &b = tree_[2 * node + 1];
  tree_[node] = {vec_min(a.low, b.low), vec_max(a.high, b.high)};
}
// Has to follow each change of a point's place or successor once the tree is made. An edge is kept
// at its first point, so moving a point also calls for an update of the one before it.
void Strands::update(int point) {
  int node = leaves_ + point;
  tree_[node] = box_of_edge(point);
  while (node /= 2) join(node);
}

// The side a b is an old edge of the strand; with both_sides b c is one too. The numbers in own
// are edges that share corners with the triangle and would always meet it. A spent limit also
// gives true, so the callers have to ask gave_up afterwards.
bool Strands::is_free(const Triangle& triangle, const std::array<int, 4>& own, bool both_sides) const {
  const Vector3 margin{margin_, margin_, margin_}, &a = triangle[0], &b = triangle[1], &c = triangle[2];
  const Vector3 low = vec_min(vec_min(a, b), c) - margin, high = vec_max(vec_max(a, b), c) + margin;
  int node = 1;
  while (visits_ < kMostVisits) {
    ++visits_;
    const Box& box = tree_[node];
    const bool apart = box.low.x > high.x || box.high.x < low.x || box.low.y > high.y || box.high.y < low.y ||
                       box.low.z > high.z || box.high.z < low.z;
    if (!apart && node < leaves_) {
      // An overlapping inner node leads to its left child. All other nodes are left to the right
      // below, so the walk needs no stack.
      node *= 2;
      continue;
    }
    // Where coordinates overflow, nothing is apart, not even what isn't there.
    const int edge = node - leaves_;
    if (!apart && edge < int(place_.size()) && next_[edge] >= 0 && std::ranges::find(own, edge) == own.end()) {
      const Vector3 &s = place_[edge], &e = place_[next_[edge]];
      // What touches the strand already doesn't hold it.
      if (meets_triangle(s, e, triangle, margin_) && segment_distance(s, e, a, b) > margin_ &&
          !(both_sides && segment_distance(s, e, b, c) <= margin_) &&
          !(may_touch_ && point_segment_distance(c, s, e) <= margin_))
        return false;
    }
    while (node & 1) node /= 2;  // the next node to the right
    // With 8 leaves node 11 climbs over 5 to 2, and the step to the right gives 3. From the right
    // edge of the tree the climb ends at 0, and everything has been seen.
    if (node == 0) return true;
    ++node;
  }
  return true;
}
bool Strands::gave_up() const {
  if (visits_ < kMostVisits) return false;
  report_message("!too many strands to keep all apart: this may be another link");
  return true;
}

bool Strands::remove(int point) {
  const int before = prev_[point], after = next_[point];
  if (before >= 0 && after >= 0) {
    // A closed chain of three points would collapse to a line, so it keeps them. An end of an open
    // chain skips this block and goes without a test, since the strand only becomes shorter.
    if (prev_[before] == after || before == after) return false;
    if (!is_free({place_[before], place_[point], place_[after]}, {prev_[before], before, point, after}, true))
      return false;
  }
  if (before >= 0) next_[before] = after, update(before);
  if (after >= 0) prev_[after] = before;
  // The links are cut before the update, so that the leaf of the removed point no longer holds an
  // edge.
  next_[point] = prev_[point] = -1;
  update(point);
  return true;
}

// On a straight way the bead's two edges sweep the triangles from either neighbour to the old and
// new place. Both must be free before anything is changed, so a refused move leaves no trace.
bool Strands::move(int point, const Vector3& to) {
  const int before = prev_[point], after = next_[point];
  const Vector3 from = place_[point];
  if (before >= 0 && !is_free({place_[before], from, to}, {prev_[before], before, point, -1}, false)) return false;
  if (after >= 0 && !is_free({place_[after], from, to}, {before, point, after, -1}, false)) return false;
  place_[point] = to;
  if (before >= 0) update(before);
  update(point);
  return true;
}

double Strands::height(int point) const {
  const int before = prev_[point], after = next_[point];
  return before < 0 || after < 0 ? 0 : point_segment_distance(place_[point], place_[before], place_[after]);
}

// This changes links without updating boxes, so it must run before the tree is made. Triangles and
// the ends of open chains are left alone.
void Strands::remove_flat(std::vector<int>& points) {
  for (std::size_t before = 0; before != points.size();) {
    before = points.size();
    int changed = -1;  // no two neighbours go in one round, so that many small steps don't make a large one
    std::erase_if(points, [&](int i) {
      const int from = prev_[i], to = next_[i];
      if (i == changed || from < 0 || to < 0 || prev_[from] == to || from == to) return false;
      if (height(i) > kFlat * vec_dist(place_[from], place_[to])) return false;
      next_[from] = changed = to;
      prev_[to] = from;
      next_[i] = prev_[i] = -1;
      return true;
    });
  }
}

void Strands::remove_all(std::vector<int>& points) {
  remove_flat(points);
  if (points.empty()) return;
  make_tree();
  // The flattest corners go first, so that those that stay give the strands their shape.
  double most = 0;
  for (const int i : points) most = std::max(most, height(i));
  // The limit reaches the greatest starting height in the sixth round and 64 times that in the
  // ninth. Heights can grow when neighbours go, hence the reserve. From then on a round without a
  // removal ends the search, and the points still listed are held by a strand.
  for (double limit = most / 1024; !points.empty(); limit *= 4) {
    const std::size_t before = points.size();
    std::erase_if(points, [&](int i) {
      end_if_interrupted();
      return height(i) <= limit && visits_ < kMostVisits && remove(i);
    });
    if (limit >= 64 * most && points.size() == before) return;
    if (visits_ >= kMostVisits) break;
  }
  // After giving up the rest proves nothing, so it isn't passed on as needed corners.
  if (gave_up()) points.clear();
}

// Entry i of places is the goal of point i, in the numbering of the constructor. Returned are the
// points that didn't arrive.
std::vector<int> Strands::move_all(const std::vector<Vector3>& places, bool may_touch) {
  may_touch_ = may_touch;
  make_tree();
  constexpr int kMostRounds = 8;  // without an arrival
  std::vector<int> left;
  for (int i = 0; i < int(places.size()); ++i)
    if (places[i] != place_[i]) left.push_back(i);
  // A bead that is held now may get through once others have moved, so each arrival starts the
  // count of rounds anew.
  for (int round = 0; !left.empty() && round < kMostRounds && visits_ < kMostVisits; ++round) {
    const std::size_t before = left.size();
    std::erase_if(left, [&](int i) {
      end_if_interrupted();
      if (visits_ >= kMostVisits) return false;
      if (move(i, places[i])) return true;
      // A held bead goes part of the way if it can: with 10 to go it tries 5 and then 1. It stays
      // in the list and starts from there in the next round.
      for (const double part : {0.5, 0.1})
        if (move(i, vec_lerp(place_[i], places[i], part))) break;
      return false;
    });
    if (left.size() < before) round = 0;
  }
  if (gave_up()) left.clear();
  return left;
}

namespace {

struct Corner {
  Vector3 place;
  int point;  ///< of the edited chain; -1 for a corner of the old one
};

/// The edited chain with the corners of the old one at their places between its points.
std::vector<Corner> with_old_corners(const Filament& old, const Filament& edited, double margin) {
  std::vector<Corner> chain, start;
  int edge = 0, corner = 0;  // the next corner to be put in
  for (int i = 0; i < edited.numVertices(); ++i) {
    const Vector3& p = edited.points[i];
    while (edge + 1 < old.numEdges() && point_segment_distance(p, old.edgeStart(edge), old.edgeEnd(edge)) > margin)
      ++edge;
    // Corners before the first edited point go to the end of a closed chain. If that point lies
    // between corners 1 and 2 of four, the order is the point, 2, 3, 0, 1, with further points
    // between. An open chain drops them.
    for (; corner <= edge; ++corner) (i == 0 ? start : chain).push_back({old.points[corner], -1});
    chain.push_back({p, i});
  }
  if (!edited.closed) return chain;
  for (; corner < old.numVertices(); ++corner) chain.push_back({old.points[corner], -1});
  chain.insert(chain.end(), start.begin(), start.end());
  return chain;
}

}  // namespace

void report_needed_beads(int count, const char* what) {
  if (count == 0) return;
  output_textf("%s %s, without which strands would pass through each other\n", count_noun(count, "bead").c_str(), what);
}

// Merges old corners and edited points to one chain and then tries to remove the corners again.
// Those that can't go are needed and are added to the edited knot; their number is returned. Both
// knots must have the same filaments in the same order.
int keep_needed_corners(const Knot& before, Knot& edited) {
  const double margin = rounding_of(before.filaments);
  std::vector<std::vector<Corner>> merged;
  std::vector<Filament> chains;
  std::vector<int> corners;
  int points = 0;
  for (int k = 0; k < edited.numFilaments(); ++k) {
    merged.push_back(with_old_corners(before.filaments[k], edited.filaments[k], margin));
    Filament& chain = chains.emplace_back();
    chain.closed = edited.filaments[k].closed;
    for (const Corner& corner : merged.back()) {
      if (corner.point < 0) corners.push_back(points);
      chain.points.push_back(corner.place);
      ++points;
    }
  }
  Strands(chains).remove_all(corners);
  if (corners.empty()) return 0;
  std::vector<bool> stays(std::size_t(points), false);
  for (const int corner : corners) stays[std::size_t(corner)] = true;
  points = 0;
  for (int k = 0; k < edited.numFilaments(); ++k) {
    Filament& filament = edited.filaments[k];
    // The bead numbers are taken before the points they belong to are cleared.
    const std::vector<int> beads = beads_of_points(filament);
    filament.points.clear();
    filament.beads_of_points.clear();
    for (const Corner& corner : merged[std::size_t(k)]) {
      // Counting starts again from 0 and runs through the same merged chains, so points matches
      // the numbers that Strands used.
      const bool wanted = corner.point >= 0 || stays[std::size_t(points)];
      ++points;
      if (!wanted) continue;
      filament.points.push_back(corner.place);
      // A corner put back has -1 in place of a bead number.
      filament.beads_of_points.push_back(corner.point < 0 ? -1 : beads[std::size_t(corner.point)]);
    }
  }
  return int(corners.size());
}

namespace {

bool too_few_beads(int curves, int beads_each, const CurvePlace& place) {
  // At most 16 points per bead and a million in all: 2 curves of 100 beads get 16, while 100
  // curves of 2000 get 5. Both numbers must be positive, as their product is the divisor.
  const int finer = int(std::min(1'000'000 / (long(curves) * beads_each), 16L));
  if (finer < 2) return false;  // it would take too long
  std::vector<Filament> fine;
  std::vector<int> surplus;
  for (int k = 0; k < curves; ++k) {
    const int n = finer * beads_each;
    std::vector<Vector3> points;
    for (int i = 0; i < n; ++i) {
      // Every finer-th point is a bead of the coarse curve. The rest are removed to see whether
      // the coarse edges can be reached without passing a strand.
      if (i % finer) surplus.push_back(k * n + i);
      points.push_back(place(k, double(i) / n));
    }
    fine.emplace_back(std::move(points), true);
  }
  Strands(fine).remove_all(surplus);
  return !surplus.empty();
}

}  // namespace

// From 50 beads it tries 50, 100, 200, 400 and 800, as far as the bead limit allows. If none will
// do, the number asked for comes back unchanged.
long enough_beads(int curves, long beads_each, const CurvePlace& place) {
  const OutputCapture silence;  // of doubts about curves with too many waves
  for (long n = beads_each; n <= 16 * beads_each && n * curves <= kMostBeads; n *= 2)
    if (!too_few_beads(curves, int(n), place)) return n;
  return beads_each;
}
void tell_too_few_beads(int curves, int beads_each, const CurvePlace& place) {
  if (too_few_beads(curves, beads_each, place))
    report_messagef("!%d beads are too few for these curves: strands pass through each other", curves * beads_each);
}

// A quick test that errs on the careful side. Each box holds an edge at its old and new places,
// and so its whole straight way. If no two boxes overlap, no strands can meet; false only means
// that a closer look is needed.
bool edges_stay_apart(const std::vector<Filament>& chains, const std::vector<Vector3>& places) {
  struct Sweep {
    Vector3 low, high;
    int from, to;
  };
  std::vector<Sweep> sweeps;
  Vector3 low = places.empty() ? kOrigin : places[0], high = low;
  int first = 0;
  for (const Filament& chain : chains) {
    for (int i = 0; i < chain.numEdges(); ++i) {
      const Vector3 &a = chain.edgeStart(i), &b = chain.edgeEnd(i);
      const int from = first + i, to = first + (i + 1) % chain.numVertices();
      sweeps.push_back({vec_min(vec_min(a, b), vec_min(places[from], places[to])),
                        vec_max(vec_max(a, b), vec_max(places[from], places[to])), from, to});
      low = vec_min(low, sweeps.back().low), high = vec_max(high, sweeps.back().high);
    }
    first += chain.numVertices();
  }
  const Vector3 size = high - low;
  // Sorting along the longest side leaves few boxes with overlapping ranges, and the inner loop
  // can stop at the first that starts beyond the present one.
  const int x = size.x >= std::max(size.y, size.z) ? 0 : size.y >= size.z ? 1 : 2, y = (x + 1) % 3, z = (x + 2) % 3;
  std::ranges::sort(sweeps, {}, [x](const Sweep& s) { return s.low[x]; });
  for (auto a = sweeps.begin(); a != sweeps.end(); ++a)
    for (auto b = a + 1; b != sweeps.end() && b->low[x] <= a->high[x]; ++b)
      if (b->low[y] <= a->high[y] && a->low[y] <= b->high[y] && b->low[z] <= a->high[z] && a->low[z] <= b->high[z] &&
          a->to != b->from && b->to != a->from)
        return false;
  return true;
}
bool strands_pass(const std::vector<Filament>& chains, const std::vector<Vector3>& places) {
  const OutputCapture silence;  // of doubts about links that are too large
  // The costly movement runs only when the boxes overlap. If it gives up, its list is empty and
  // the answer is false.
  return !edges_stay_apart(chains, places) && !Strands(chains).move_all(places, true).empty();
}
bool link_is_flat() {
  const Box box = knot_bbox();
  const Vector3 size = box.high - box.low;
  // Exactly 0 is asked for, so this holds only for a plane at right angles to a coordinate axis.
  return std::min({size.x, size.y, size.z}) == 0;
}
void report_passed_strands() {
  report_message("!strands have passed through each other: this may be another knot");
}
void tell_passed_strands(const std::function<void()>& change) {
  const bool flat = link_is_flat();
  // The old places must be taken before the change runs. The change has to keep the number and
  // order of beads, because move_all pairs old and new places by index. A flat link isn't tested.
  Strands strands(flat ? std::vector<Filament>{} : knot_from_scene().filaments);
  change();
  if (!flat && !strands.move_all(bead_places()).empty()) report_passed_strands();
}

}  // namespace vortikal
