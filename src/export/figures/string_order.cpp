#include "export/figures/string_order.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numeric>
#include <utility>

#include "core/geometry.h"
#include "core/program.h"
#include "export/figures/depth_order.h"
#include "export/figures/fragments.h"

namespace vortikal {

namespace {

using Curve = std::array<Vector3, 4>;

/// The depth of a short curve at one of its points on the page.
double depth_at(const Curve& c, const Vector3& point) {
  const double length = vec_length(flat(c[3] - c[0]));
  return length > 0 ? std::lerp(c[0].z, c[3].z, vec_length(flat(point - c[0])) / length) : c[0].z;
}

/// By how much the first curve is the nearer one where they cross on the page; 0 when they don't.
double height_at_crossing(const Curve& a, const Curve& b, int halvings) {
  FigureExtent box, other;
  for (const Vector3& p : a) box.add(p);
  for (const Vector3& p : b) other.add(p);
  if (box.left > other.right || box.right < other.left || box.bottom > other.top || box.top < other.bottom) return 0;
  if (halvings > 0) {
    for (const Curve& half : {curve_part(a, 0, 0.5), curve_part(a, 0.5, 1)})
      for (const Curve& other_half : {curve_part(b, 0, 0.5), curve_part(b, 0.5, 1)})
        if (const double height = height_at_crossing(half, other_half, halvings - 1); height != 0) return height;
    return 0;
  }
  Vector3 point;
  return segments_cross(a[0], a[3], b[0], b[3], &point) ? depth_at(a, point) - depth_at(b, point) : 0;
}

/// Strands are compared in parts about as long as the string is wide.
struct Part {
  int stroke, strand;  ///< by number
  double from, to;     ///< on the stroke's curve
  Curve curve;
  Vector3 middle;
  double length;  ///< on the page
};

struct Strand {
  int first, end;  ///< parts
  bool closed;
  StringWidths widths;
};

// In place of the upper part of two:
constexpr int kUnknown = -1, kNeither = -2;

/// Two parts that come so near on the page that one covers some of the other.
struct Overlap {
  int a, b;       ///< a < b
  int nearer;     ///< to the viewer, where they cross or come nearest on the page
  bool crossing;  ///< so that it is known which one is the upper
  bool joined;    ///< neighbours on a strand, neither over the other
  int upper = kUnknown;
  int other(int part) const { return part == a ? b : a; }
};

/// A mark covers the strands behind it, and changes nothing about their order. Some have no place in the picture.
struct Mark {
  const psoutFragment* fragment;
  std::vector<std::pair<int, double>> near;  ///< parts and their overlaps, below 0 for parts that lie above it
};

class StringOrder {
 public:
  explicit StringOrder(const std::vector<psoutFragment>& fragments) : fragments_(fragments) {
    for (int i = 0; i < std::ssize(fragments); ++i)
      if (fragments[i].mark.empty()) add_parts(i);
    for (const psoutFragment& f : fragments)
      if (!f.mark.empty()) marks_.push_back({&f, parts_near(f.corner)});
    find_overlaps();
  }

  /// The part that is higher where two cross is the nearer one, and so is its strand around the crossing. Where a
  /// strand turns, neither leg is. Elsewhere the depths of the parts tell.
  void tell_upper_parts(bool around_crossings) {
    std::vector<const Overlap*> crossings, turns;
    for (Overlap& o : overlaps_) {
      o.upper = o.crossing ? o.nearer : kUnknown;
      if (o.crossing && around_crossings) crossings.push_back(&o);
    }
    spread(std::move(crossings));
    for (Overlap& o : overlaps_)
      if (o.joined && o.upper == kUnknown) o.upper = kNeither, turns.push_back(&o);
    spread(std::move(turns));
    for (Overlap& o : overlaps_)
      if (o.upper == kUnknown)  // the middles never make a ring
        o.upper = around_crossings ? o.nearer : parts_[o.a].middle.z > parts_[o.b].middle.z ? o.a : o.b;
  }

  /// Looks for an order of whole strokes or, where these lie over one strand and under another, of their parts. False
  /// when a ring is left, each over the next.
  bool find_order(bool whole_strokes) {
    make_pieces(whole_strokes);
    DepthOrder order;
    for (const psoutFragment& piece : pieces_) order.add(piece.key);
    for (const Overlap& o : overlaps_) {
      end_if_interrupted();
      if (o.upper >= 0) order.add_overlap(piece_of_[o.other(o.upper)], piece_of_[o.upper]);
    }
    order_ = order.order();
    return order.tangled().empty();
  }

  /// The pieces in the order that was found last, farthest first.
  std::vector<psoutFragment> painted() const {
    std::vector<int> place(pieces_.size());
    for (int i = 0; i < std::ssize(order_); ++i) place[order_[i]] = i;
    const std::vector<int> cut = cut_off_at_turns(place);
    const int strokes = int(pieces_.size() - marks_.size());
    std::vector<std::vector<psoutFragment>> painted(pieces_.size() + 1);  // at each place, marks first
    for (const int piece : order_) {
      if (piece < strokes) continue;
      // After the parts below it and before those above it, or as nearly so as the order of the strings allows.
      std::map<int, double> by_place;  // where each part has just been painted
      for (const auto& [part, overlap] : marks_[piece - strokes].near)
        by_place[std::max(place[piece_of_[part]], cut[part]) + 1] += overlap;
      int best = by_place.empty() ? place[piece] : 0;
      double sum = 0, most = 0;
      for (const auto& [at, overlap] : by_place)
        if ((sum += overlap) > most) most = sum, best = at;
      painted[best].push_back(pieces_[piece]);
    }
    for (int i = 0; i < strokes; ++i) painted[place[i]].push_back(pieces_[i]);
    for (int i = 0; i < std::ssize(parts_); ++i)
      if (cut[i] >= 0) painted[cut[i]].emplace_back(piece_of_stroke(i, i)).again = true;
    std::vector<psoutFragment> all;
    for (const auto& fragments : painted) all.insert(all.end(), fragments.begin(), fragments.end());
    return all;
  }

 private:
  void add_parts(int stroke) {
    const psoutFragment& f = fragments_[stroke];
    if (strands_.empty() || fragments_[parts_.back().stroke].component != f.component)
      strands_.push_back({int(parts_.size()), 0, f.joins_before, string_widths(f.component)});
    Strand& strand = strands_.back();
    const std::array<Vector3, 5> points = curve_points(f.corner);
    double length = 0;
    for (int i = 0; i < 4; ++i) length += vec_length(flat(points[i + 1] - points[i]));
    const double thin = strand.widths.thin;
    const int n = thin > 0 && length > thin ? int(std::min(std::round(length / thin), 200.0)) : 1;
    for (int i = 0; i < n; ++i) {
      const double from = double(i) / n, middle = (i + 0.5) / n, to = (i + 1.0) / n;
      parts_.push_back({stroke, int(strands_.size()) - 1, from, to, curve_part(f.corner, from, to),
                        bezier_point(f.corner, middle), length / n});
    }
    strand.end = int(parts_.size());
  }

  /// Those that would paint over some of a mark. They lie above it if they do where they come nearest on the page.
  std::vector<std::pair<int, double>> parts_near(const Curve& mark) const {
    end_if_interrupted();
    std::vector<std::pair<int, double>> parts;
    if (mark[0] == mark[2]) return parts;
    const Vector3 middle = vec_midpoint(mark[0], mark[2]);
    for (int i = 0; i < std::ssize(parts_); ++i) {
      const Curve& c = parts_[i].curve;
      const StringWidths& widths = strand_of(i).widths;
      const double reach = middle.x - mark[0].x + std::max(widths.thin, widths.thick) / 2;
      Vector3 near;
      const double overlap = reach - point_segment_distance(flat(middle), flat(c[0]), flat(c[3]), &near);
      if (overlap > 0) parts.push_back({i, depth_at(c, near) < middle.z ? overlap : -overlap});
    }
    return parts;
  }

  const Strand& strand_of(int part) const { return strands_[parts_[part].strand]; }
  /// The next part of the strand, or the one before; -1 beyond its end.
  int neighbour(int part, int step) const {
    const Strand& strand = strand_of(part);
    const int next = part + step;
    if (next >= strand.first && next < strand.end) return next;
    return strand.closed ? (step > 0 ? strand.first : strand.end - 1) : -1;
  }

  /// What is known of these overlaps holds for those around them, too, for up to three parts.
  void spread(std::vector<const Overlap*> known) {
    std::size_t i = 0;
    for (int parts = 1; parts <= 3; ++parts)
      for (const std::size_t end = known.size(); i < end; ++i) {
        end_if_interrupted();
        const Overlap& overlap = *known[i];
        const int part = overlap.upper == kNeither ? overlap.a : overlap.upper;
        for (const int step : {0, -1, 1})
          for (const int other_step : {0, -1, 1}) {
            const int next_part = neighbour(part, step);
            Overlap* const next = overlap_of(next_part, neighbour(overlap.other(part), other_step));
            if (!next || next->upper != kUnknown) continue;
            next->upper = overlap.upper == kNeither ? kNeither : next_part;
            known.push_back(next);
          }
      }
  }

  void find_overlaps() {
    struct Place {
      double x, y;
      int part;
    };
    overlaps_before_.resize(parts_.size() + 1);
    std::vector<Place> places;  // from left to right
    double longest = 0;
    for (int i = 0; i < std::ssize(parts_); ++i) {
      places.push_back({parts_[i].middle.x, parts_[i].middle.y, i});
      longest = std::max(longest, parts_[i].length + strand_of(i).widths.thick + strand_of(i).widths.thin);
    }
    std::ranges::sort(places, {}, &Place::x);
    for (auto p = places.begin(); p != places.end(); ++p) {
      end_if_interrupted();
      for (auto q = p + 1; q != places.end() && q->x < p->x + longest; ++q) {
        if (std::fabs(q->y - p->y) > longest) continue;
        const auto [a, b] = std::pair<int, int>(std::minmax(p->part, q->part));
        const Curve &f = parts_[a].curve, &g = parts_[b].curve;
        const StringWidths &m = strand_of(a).widths, &n = strand_of(b).widths;
        const double reach = std::max(m.thick + n.thin, n.thick + m.thin) / 2;
        Vector3 near_f, near_g;
        if (!(segment_distance(flat(f[0]), flat(f[3]), flat(g[0]), flat(g[3]), &near_f, &near_g) < reach)) continue;
        const bool joined = neighbour(a, 1) == b || neighbour(b, 1) == a;
        const double crossing = joined ? 0 : height_at_crossing(f, g, 4);
        const double height = joined || crossing != 0 ? crossing : depth_at(f, near_f) - depth_at(g, near_g);
        overlaps_.push_back({a, b, height > 0 ? a : b, crossing != 0, joined});
      }
    }
    std::ranges::sort(overlaps_, {}, parts_of);
    for (const Overlap& overlap : overlaps_) ++overlaps_before_[overlap.a + 1];
    std::partial_sum(overlaps_before_.begin(), overlaps_before_.end(), overlaps_before_.begin());
  }
  static std::pair<int, int> parts_of(const Overlap& overlap) { return {overlap.a, overlap.b}; }
  Overlap* overlap_of(int a, int b) {
    if (a > b) std::swap(a, b);
    if (a < 0) return nullptr;
    const auto first = overlaps_.begin() + overlaps_before_[a], end = overlaps_.begin() + overlaps_before_[a + 1];
    const auto found = std::ranges::lower_bound(first, end, b, {}, &Overlap::b);
    return found != end && found->b == b ? &*found : nullptr;
  }

  /// From one part to another of the same stroke.
  psoutFragment piece_of_stroke(int first, int last) const {
    const double from = parts_[first].from, to = parts_[last].to;
    const double more = 0.15 * (parts_[first].to - from);  // beyond a cut, so that no seam shows
    psoutFragment piece = fragments_[parts_[first].stroke];
    piece.corner = curve_part(piece.corner, from > 0 ? from - more : 0, to < 1 ? to + more : 1);
    piece.joins_before &= from == 0;
    piece.joins_behind &= to == 1;
    piece.key = fragment_key(piece);
    return piece;
  }

  /// Parts of a stroke that is cut stay together while all lie over other strands, or all below.
  void make_pieces(bool whole_strokes) {
    std::vector<bool> over(parts_.size()), below(parts_.size());
    for (const Overlap& o : overlaps_)
      if (o.upper >= 0) over[o.upper] = below[o.other(o.upper)] = true;
    pieces_.clear();
    piece_of_.clear();
    bool any_over = false, any_below = false;
    for (int first = 0, i = 0; i < std::ssize(parts_); ++i) {
      any_over |= over[i], any_below |= below[i];
      piece_of_.push_back(int(pieces_.size()));
      const int next = i + 1;
      const bool same_stroke = next < std::ssize(parts_) && parts_[next].stroke == parts_[i].stroke;
      if (same_stroke && (whole_strokes || !((any_over || over[next]) && (any_below || below[next])))) continue;
      pieces_.push_back(piece_of_stroke(first, i));
      any_over = any_below = false;
      first = next;
    }
    for (const Mark& mark : marks_) pieces_.push_back(*mark.fragment);
  }

  /// Where a strand turns, the thick stroke of one leg, which is there to part a strand from others, cuts off some of
  /// the other leg. Of each part the place behind which its thin stroke is to be painted again, or -1.
  std::vector<int> cut_off_at_turns(const std::vector<int>& place) const {
    const auto place_of = [&](int part) { return place[piece_of_[part]]; };
    std::vector<int> covered(parts_.size(), int(pieces_.size()));  // the place of the first piece over it
    for (const Overlap& o : overlaps_)
      if (o.upper >= 0) covered[o.other(o.upper)] = std::min(covered[o.other(o.upper)], place_of(o.upper));
    std::vector<int> cut(parts_.size(), -1);  // the place of the last piece that cuts it off
    for (const Overlap& turn : overlaps_) {
      const int later = place_of(turn.a) > place_of(turn.b) ? turn.a : turn.b, earlier = turn.other(later);
      if (turn.upper >= 0 || place_of(earlier) == place_of(later) || covered[earlier] < place_of(later)) continue;
      if (place_of(later) > cut[earlier] && cuts_off(later, earlier)) cut[earlier] = place_of(later);
    }
    return cut;
  }
  /// Whether the thick stroke of one part covers some of the other's thin one.
  bool cuts_off(int later, int earlier) const {
    const Curve &first = parts_[std::min(later, earlier)].curve, &last = parts_[std::max(later, earlier)].curve;
    const auto direction = [](const Vector3& from, const Vector3& to) { return vec_unit(flat(to - from)); };
    const Vector3 ahead = direction(first[0], last[3]);
    if (vec_dot(direction(first[0], first[1]), ahead) > 0.9 && vec_dot(direction(last[2], last[3]), ahead) > 0.9)
      return false;  // there is no turn between them
    const StringWidths& widths = strand_of(later).widths;
    const std::array<Vector3, 5> over = curve_points(parts_[later].curve), below = curve_points(parts_[earlier].curve);
    const auto is_under = [&](const Vector3& p, double width) {
      for (int i = 0; i < 4; ++i)
        if (in_segment_strip(width / 2, over[i], over[i + 1], p)) return true;
      return false;
    };
    const Vector3 along = direction(below[0], below[4]);
    const Vector3 side = 0.45 * strand_of(earlier).widths.thin * Vector3{-along.y, along.x, 0};
    for (const Vector3& middle : below)
      for (const Vector3& p : {middle - side, middle, middle + side})
        if (is_under(p, widths.thick) && !is_under(p, widths.thin)) return true;
    return false;
  }

  const std::vector<psoutFragment>& fragments_;
  std::vector<Part> parts_;
  std::vector<Strand> strands_;
  std::vector<Mark> marks_;
  std::vector<Overlap> overlaps_;      // sorted
  std::vector<int> overlaps_before_;   // those of each part
  std::vector<psoutFragment> pieces_;  // strokes or parts of them, and marks
  std::vector<int> piece_of_;          // of each part
  std::vector<int> order_;             // of the pieces
};

}  // namespace

bool order_strings(std::vector<psoutFragment>& fragments) {
  StringOrder order(fragments);
  // What is told around one crossing may contradict the next one.
  order.tell_upper_parts(true);
  bool right = order.find_order(true) || order.find_order(false);
  if (!right) {
    order.tell_upper_parts(false);
    right = order.find_order(false);
  }
  fragments = order.painted();
  return right;
}

}  // namespace vortikal
