/*
 * Measures, edits and resamples chains of points, open or closed, and the knots made of them.
 * Edits that leave out edges choose the edge numbers to keep and let one helper rebuild the
 * points, while resampling builds a new chain along the old one. Many of the knot's methods go
 * through its filaments and add up their results, and vertex numbers at that level run on from one
 * filament to the next.
 */
#include "knotio/objects/knot.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "core/geometry.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

namespace {

constexpr std::size_t kLongestName = 20;
unsigned next_serial = 0;

/// Keeps the edges with these numbers, in order. Where some are left out the chain closes up.
bool keep_edges(Filament& filament, const std::vector<int>& kept) {
  // False means that the points are untouched, either because no edge was left out, which gives no
  // message, or because too few would remain.
  const int n = int(kept.size());
  if (n == filament.numEdges()) return false;
  if (n < (filament.closed ? 3 : 1)) return report_failure("!too few edges!");
  std::vector<Vector3> points;
  // Each kept edge gives its start point. With points p0 to p3 in a closed chain, leaving out edge
  // 1 keeps p0, p2 and p3, so that a new edge from p0 to p2 takes the place of two.
  for (const int edge : kept) points.push_back(filament.edgeStart(edge));
  // An open chain has one point more than edges; in a closed one the last edge ends at the first
  // point.
  if (!filament.closed) points.push_back(filament.edgeEnd(kept.back()));
  filament.points = std::move(points);
  return true;
}

bool same_configuration(const Knot& a, const Knot& b) {
  return std::ranges::equal(a.filaments, b.filaments, [](const Filament& f, const Filament& g) {
    return f.closed == g.closed && f.numVertices() == g.numVertices();
  });
}

/// Each edge of a ring between its two neighbours.
void printEdges(const char* title, const std::vector<int>& numbers) {
  output_textf("%s:\n", title);
  const std::size_t n = numbers.size();
  for (std::size_t i = 0; i < n; ++i)
    output_textf("%d <--> %d <---> %d\n", numbers[(i + n - 1) % n], numbers[i], numbers[(i + 1) % n]);
}

}  // namespace

Filament::Filament() : serial(next_serial++) {
  closed = false;
}
// A chain of fewer than three points stays open even if `close_it` is set, because `close` refuses
// it.
Filament::Filament(std::vector<Vector3> chain, bool close_it) : Filament() {
  points = std::move(chain);
  if (close_it) close();
}

double Filament::length() const {
  double sum = 0;
  for (int i = 0; i < numEdges(); ++i) sum += vec_dist(edgeStart(i), edgeEnd(i));
  return sum;
}
Vector3 Filament::centroid() const {
  if (numEdges() == 0) return points.empty() ? kOrigin : points[0];
  Vector3 sum;
  // Every edge weighs the same, whatever its length. In an open chain the end points therefore
  // count half: three points give (p0 + 2 p1 + p2) / 4.
  for (int i = 0; i < numEdges(); ++i) sum += vec_midpoint(edgeStart(i), edgeEnd(i));
  return sum / numEdges();
}
double Filament::distanceTo(const Filament& other) const {
  // 0 also comes out for equal chains, so a caller has to compare the numbers of vertices first,
  // as `Knot::distanceTo` does.
  if (numVertices() != other.numVertices()) return 0;
  double sum = 0;
  for (int i = 0; i < numVertices(); ++i) sum += vec_dist2(points[i], other.points[i]);
  return std::sqrt(sum);
}
double Filament::distanceFromPoint(const Vector3& p) const {
  if (numEdges() == 0) return points.empty() ? 1e19 : vec_dist(p, points[0]);
  double nearest = 1e19;
  for (int i = 0; i < numEdges(); ++i) nearest = std::min(nearest, point_segment_distance(p, edgeStart(i), edgeEnd(i)));
  return nearest;
}
std::string Filament::label() const {
  return name.empty() ? "F" + std::to_string(serial) : name;
}

void Filament::reportSanity(int position) const {
  // The check itself is left out too when nobody is to hear of it.
  if (par.verbose < 2) return;
  if (const int code = sanityCode())
    report_messagef("!filament %d fails sanity check with code %d", position, code);
  else
    output_textf("filament %d passes sanity check\n", position);
}

bool Filament::addPoint(const Vector3& point, bool at_end) {
  if (closed) return false;
  points.insert(at_end ? points.end() : points.begin(), point);
  // When the list of beads is in use it must stay as long as the points, so the new point gets an
  // entry of its own.
  if (!beads_of_points.empty()) beads_of_points.insert(at_end ? beads_of_points.end() : beads_of_points.begin(), -1);
  return true;
}
bool Filament::close() {
  // Two edges become three by closing, which makes a triangle the smallest ring.
  if (closed || numEdges() < 2) return false;
  return closed = true;
}
bool Filament::open() {
  if (!closed || numEdges() < 3) return false;
  closed = false;
  return true;
}
bool Filament::closeCoincidentEnds() {
  if (closed || numEdges() < 2) return false;
  const Vector3 apart = vec_abs(points.front() - points.back());
  if (std::max({apart.x, apart.y, apart.z}) > 1e-5) return false;
  // The last point has to go, or the closing edge would have almost no length.
  points.pop_back();
  close();
  return true;
}
bool Filament::removeEndEdge(bool at_end) {
  if (closed || numEdges() < 1) return false;
  // Both points of the last edge go together, so no lone point is left behind.
  if (numEdges() == 1)
    points.clear();
  else
    points.erase(at_end ? points.end() - 1 : points.begin());
  return true;
}
void Filament::reverse() {
  std::reverse(points.begin(), points.end());
  std::reverse(beads_of_points.begin(), beads_of_points.end());
}
void Filament::rotateEdges(int k) {
  if (!closed || points.empty()) return;
  // Brings any k into 0 to n - 1, also a negative one: -1 with 5 points gives 4. The last `shift`
  // points then move to the front.
  const int n = numVertices(), shift = (k % n + n) % n;
  std::rotate(points.begin(), points.end() - shift, points.end());
  if (!beads_of_points.empty())
    std::rotate(beads_of_points.begin(), beads_of_points.end() - shift, beads_of_points.end());
}
void Filament::liftEnds(double dz) {
  if (closed || numEdges() < 2) return;
  points.front().z += dz;
  points.back().z += dz;
}
void Filament::scale(const Vector3& factors) {
  for (Vector3& point : points) point = vec_mul(point, factors);
}

// Places n points at equal distances along the old chain, beginning at its first point. An open
// chain also keeps its last point and so ends up with n + 1 points. New edges that cut a corner
// come out shorter than the step.
bool Filament::resampleTo(int n) {
  if (n < (closed ? 3 : 1) || numEdges() < 1) return report_failure("!too few edges!");
  if (n > kMostBeads) return report_failure("!too many edges!");
  std::vector<Vector3> spaced;
  spaced.reserve(std::size_t(n) + 1);
  const double step = length() / n;
  double start = 0;  // of edge i along the chain
  for (int i = 0; i < numEdges(); ++i) {
    const double edge = vec_dist(edgeStart(i), edgeEnd(i));
    // An open chain with edges of 1 and 3 and n = 2 has a step of 2: the first point lies at 0,
    // the second at 2, which is 1 along the second edge. Multiplying instead of adding up steps
    // keeps rounding errors from piling up.
    for (; int(spaced.size()) < n && spaced.size() * step < start + edge;)
      spaced.push_back(vec_toward(edgeStart(i), edgeEnd(i), spaced.size() * step - start));
    start += edge;
  }
  if (par.verbose >= 2) output_text("hit the end!\n");
  // Rounding may leave the last step just behind the end.
  while (int(spaced.size()) < n) spaced.push_back(edgeEnd(numEdges() - 1));
  if (!closed) spaced.push_back(points.back());
  points = std::move(spaced);
  return true;
}
bool Filament::resample(double edge_length) {
  // Written this way round, the test also catches a value that is no number. Nothing is changed
  // then, yet it counts as success.
  if (!(edge_length > 0)) return true;
  // Adding 0.5 rounds to the nearest count. The bound comes before the conversion because a huge
  // quotient wouldn't fit an int; one more than the limit still makes `resampleTo` refuse.
  return resampleTo(int(std::min(length() / edge_length + 0.5, kMostBeads + 1.)));
}

bool Filament::removeEdge(int i) {
  if (i < 0 || i >= numEdges()) return false;
  std::vector<int> kept(std::size_t(numEdges()), 0);
  std::iota(kept.begin(), kept.end(), 0);
  // The neighbours close the gap, since the edge before now runs to the next kept start. At either
  // end of an open chain the chain just gets shorter.
  kept.erase(kept.begin() + i);
  return keep_edges(*this, kept);
}
bool Filament::dropShortEdges(double length) {
  std::vector<int> kept;
  for (int i = 0; i < numEdges(); ++i)
    if (clearly_less(length, vec_dist(edgeStart(i), edgeEnd(i)))) kept.push_back(i);
  return keep_edges(*this, kept);
}
bool Filament::mergeEdges(double degrees) {
  output_textf("merging edges with angle less than %f\n", degrees);
  const int before = numEdges();
  // The slack lets edges merge that are exactly at the limit, such as straight ones at 0 degrees,
  // although rounding may put their product just below the cosine.
  const double least = std::cos(std::clamp(degrees, 0., 180.) * kDegree) - 1e-12;
  std::vector<int> first;
  Vector3 direction;
  for (int i = 0; i < numEdges(); ++i) {
    const Vector3 d = vec_unit(edgeEnd(i) - edgeStart(i));
    // Compared with the first edge of the run, not with the one before, so that a gentle curve
    // isn't flattened as a whole. With a limit of 10 degrees and turns of 4, the edges at 0, 4 and
    // 8 merge and the one at 12 begins a new run.
    if (i > 0 && vec_dot(direction, d) >= least) continue;
    first.push_back(i);
    direction = d;
  }
  // Saved because `keep_edges` ends an open chain where the first edge of the last run ended, not
  // where the run did.
  const Vector3 end = points.empty() ? kOrigin : points.back();
  // An open chain must keep two edges here, one more than `keep_edges` itself asks for.
  if (int(first.size()) < (closed ? 3 : 2)) return report_failure("!too much merging went on!");
  if (!keep_edges(*this, first)) {
    output_text("nothing merged\n");
    return false;
  }
  if (!closed) points.back() = end;
  output_textf("merged from %d to %d edges\n", before, numEdges());
  return true;
}
// Puts a new point into each edge whose two neighbours have an intersection according to
// `line2_intersect`; the edge then becomes two that meet there. The new chain is built apart, so
// every intersection is found from the old points, and edges split earlier have no influence on
// later ones.
bool Filament::splitAtCorners() {
  if (!closed) return false;
  const int n = numEdges();
  const bool tell = par.verbose >= 3;
  std::vector<int> numbers(std::size_t(n), 0);  // of the edges, for the messages; new ones count on from n
  std::iota(numbers.begin(), numbers.end(), 0);
  if (tell) printEdges("before", numbers);
  numbers.clear();
  std::vector<Vector3> split;
  for (int i = 0, fresh = n; i < n; ++i) {
    const int before = (i + n - 1) % n, next = (i + 1) % n;
    split.push_back(points[i]);
    Vector3 corner;
    if (!line2_intersect(corner, edgeStart(next), edgeEnd(next), edgeStart(before), edgeEnd(before))) {
      if (tell) output_textf("Edge %d not split\n", i);
      numbers.push_back(i);
      continue;
    }
    // The intersection is one in the plane, so the height comes from the middle of the edge.
    corner.z = vec_midpoint(edgeStart(i), edgeEnd(i)).z;
    split.push_back(corner);
    if (tell) output_textf("Edge %d split into %d and %d\n", i, fresh, fresh + 1);
    // With 4 edges, the first one split becomes 4 and 5 and the next one 6 and 7; edges left whole
    // keep their old number.
    for (int half = 0; half < 2; ++half) numbers.push_back(fresh++);
  }
  if (tell) printEdges("after", numbers);
  const bool changed = split.size() > points.size();
  points = std::move(split);
  return changed;
}

int Knot::numVertices() const {
  int sum = 0;
  for (const Filament& filament : filaments) sum += filament.numVertices();
  return sum;
}
int Knot::numEdges() const {
  int sum = 0;
  for (const Filament& filament : filaments) sum += filament.numEdges();
  return sum;
}
double Knot::length() const {
  double sum = 0;
  for (const Filament& filament : filaments) sum += filament.length();
  return sum;
}
std::vector<double> Knot::edgeLengths() const {
  std::vector<double> lengths;
  for (const Filament& filament : filaments)
    for (int i = 0; i < filament.numEdges(); ++i)
      lengths.push_back(vec_dist(filament.edgeStart(i), filament.edgeEnd(i)));
  return lengths;
}
double Knot::distanceTo(const Knot& other) const {
  // Without this test the loop could run past the filaments of the other knot.
  if (!same_configuration(*this, other)) {
    report_message("!other knot must have the same filament configuration");
    return 0;
  }
  double sum = 0;
  for (int i = 0; i < numFilaments(); ++i) sum += filaments[i].distanceTo(other.filaments[i]);
  return sum;
}
std::string Knot::describeFilaments() const {
  std::string text;
  // A closed filament of 12 edges and an open one of 5 give "12c:5o".
  for (int i = 0; i < std::min(numFilaments(), 9); ++i)
    text += text_printf("%s%d%c", i ? ":" : "", filaments[i].numEdges(), filaments[i].closed ? 'c' : 'o');
  return numFilaments() < 9 ? text : text + "...";
}

// Gives the vertex numbers of up to four free ends nearest to the site, in the order of their
// directions around it. There are fewer when the knot has fewer free ends, and the caller has to
// check that.
std::vector<int> Knot::nearestOpenEnds(const TangleSite& site) const {
  struct End {
    int vertex;
    Vector3 place;  // from the site
    bool comes_in;  // the filament ends here
  };
  std::vector<End> ends;
  int first = 0;
  for (const Filament& filament : filaments) {
    const int n = filament.numVertices();
    if (!filament.closed && n > 0) ends.push_back({first, filament.points.front() - site.place, false});
    // A filament of a single point has only one end, which must not be counted twice.
    if (!filament.closed && n > 1) ends.push_back({first + n - 1, filament.points.back() - site.place, true});
    // Closed filaments count too, because the vertex numbers run through the whole knot.
    first += n;
  }
  std::ranges::stable_sort(ends, {}, [](const End& end) { return vec_length2(end.place); });
  if (ends.size() > 4) ends.resize(4);
  // The places are turned by the site's angle first, so that the order starts from the direction
  // of the site and not from a fixed axis.
  std::ranges::stable_sort(ends, {}, [&site](const End& end) {
    const Vector3 p = vec2_rotate(end.place, kPi / 2 - site.angle);
    return std::atan2(p.y, p.x);
  });
  // Where the strands cross at an acute angle, an end of the lower one may have come first. Their directions and the
  // sign of the crossing tell which one is above.
  if (ends.size() == 4 && site.type != 0 && ends[0].comes_in != ends[2].comes_in &&
      ends[1].comes_in != ends[3].comes_in && (ends[0].comes_in == ends[1].comes_in) != (site.type > 0))
    std::ranges::rotate(ends, ends.begin() + 1);
  std::vector<int> vertices;
  for (const End& end : ends) vertices.push_back(end.vertex);
  return vertices;
}
std::vector<std::vector<int>> Knot::findTangleEnds(const std::vector<TangleSite>& sites) const {
  std::vector<std::vector<int>> found;
  for (const TangleSite& site : sites)
    if (std::vector<int> ends = nearestOpenEnds(site); ends.size() == 4) found.push_back(std::move(ends));
  return found;
}

void Knot::appendCopiesOf(const Knot& other) {
  static const std::string kSuffix = " (copy)";
  // Without this copy, adding a filament to the list being read could move it away under the loop.
  const std::vector<Filament> copies = other.filaments;  // the other knot may be this one
  for (const Filament& filament : copies) {
    filaments.push_back(filament);
    std::string& name = filaments.back().name;
    // The suffix has 7 characters, so 13 of the old name stay and the whole is at most 20 long. A
    // filament without a name stays without one.
    if (!name.empty()) name = name.substr(0, kLongestName - kSuffix.size()) + kSuffix;
  }
}

void Knot::leaveColoursToPlaces() {
  // Reading a `COLR` chunk sets this flag, and colours from a file then stay.
  if (own_colours) return;
  for (Filament& filament : filaments) {
    filament.coloured = false;
    filament.red = filament.green = filament.blue = 0;
  }
}

bool Knot::resample(double edge_length) {
  // All work is done on a copy, so that a filament that can't be resampled leaves the whole knot
  // as it was.
  Knot changed = *this;
  for (int i = 0; i < numFilaments(); ++i) {
    if (!changed.filaments[i].resample(edge_length)) return false;
    changed.filaments[i].reportSanity(i);
  }
  *this = std::move(changed);
  return true;
}
bool Knot::resampleTo(int vertices) {
  Knot changed = *this;
  const double all = length();
  int edges = std::max(vertices, 0);
  // An open filament has one vertex more than edges, so each takes one off the number of edges to
  // share out.
  for (const Filament& filament : filaments) edges -= !filament.closed;
  // Rounding the sum so far, not each share, makes the counts add up.
  double sum = 0;
  int given = 0;
  for (int i = 0; i < numFilaments(); ++i) {
    Filament& filament = changed.filaments[i];
    sum += filament.length();
    // Three equal closed filaments and 100 vertices give running counts of 33, 67 and 100, and so
    // shares of 33, 34 and 33. A knot without length gets 0, which `resampleTo` refuses.
    const int upto = int(std::lround(all > 0 ? edges * (sum / all) : 0));
    if (!filament.resampleTo(upto - given)) return false;
    filament.reportSanity(i);
    given = upto;
  }
  *this = std::move(changed);
  return true;
}

bool knot_interpolate(Knot& result, const Knot& a, const Knot& b, double p) {
  // The result must come with the right filaments and vertices already, since only its points are
  // overwritten.
  if (!same_configuration(result, a) || !same_configuration(result, b)) {
    output_text("mismatched configurations: " + a.describeFilaments() + " " + b.describeFilaments() + " " +
                result.describeFilaments() + "\n");
    return false;
  }
  if (par.Debug && (p < 0 || p > 1)) output_textf("p = %.3f\n", p);
  for (int k = 0; k < result.numFilaments(); ++k)
    for (int i = 0; i < result.filaments[k].numVertices(); ++i)
      result.filaments[k].points[i] = vec_lerp(a.filaments[k].points[i], b.filaments[k].points[i], p);
  return true;
}

std::string knot_describe(const Knot& knot) {
  std::string text = knot.name + ": number of filaments is " + std::to_string(knot.numFilaments()) + "\n";
  // Filaments of 5 and 4 vertices are listed as 0 to 4 and 5 to 8, the same numbers that
  // `nearestOpenEnds` gives.
  int first = 0;
  for (int i = 0; i < knot.numFilaments(); ++i) {
    const Filament& filament = knot.filaments[i];
    text += filament.label() + "(" + std::to_string(i) + "): " + count_noun(filament.numEdges(), "edge") +
            (filament.closed ? ", closed" : ", open") + ", vertices from " + std::to_string(first) + " to " +
            std::to_string(first + filament.numVertices() - 1) + "\n";
    first += filament.numVertices();
  }
  return text;
}

}  // namespace vortikal
