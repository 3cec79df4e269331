#include "export/figures/string_order.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "core/geometry.h"
#include "core/parameters.h"
#include "core/program.h"
#include "export/figures/depth_order.h"
#include "export/figures/fragments.h"

namespace vortikal {

namespace {

using Curve = std::array<Vector3, 4>;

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
  double along_a, along_b;
  if (!segments_cross(a[0], a[3], b[0], b[3], nullptr, &along_a, &along_b)) return 0;
  const auto depth = [](const Curve& c, double along) {
    return std::lerp(c[0].z, c[3].z, along / vec_length(flat(c[3] - c[0])));
  };
  return depth(a, along_a) - depth(b, along_b);
}

/// Strands are compared in parts about as long as the string is wide.
struct Part {
  int stroke, strand;  ///< by number
  double from, to;     ///< on the stroke's curve
  Curve curve;
  Vector3 middle;
  double along, length;  ///< on the page; to its middle from the beginning of the strand
};

struct Strand {
  int first, end;  ///< parts
  bool closed;
  double length;
  StringWidths widths;
};

/// Two parts that come so near on the page that one covers some of the other.
struct Overlap {
  int a, b;       ///< a < b
  int upper;      ///< neither at a sharp turn of a strand
  bool crossing;  ///< so that it is known which one is the upper
  int other(int part) const { return part == a ? b : a; }
};

class StringOrder {
 public:
  explicit StringOrder(const std::vector<psoutFragment>& fragments) : fragments_(fragments) {
    for (int i = 0; i < std::ssize(fragments); ++i)
      if (fragments[i].mark.empty()) add_parts(i);
    find_overlaps();
  }

  /// The part that is higher where two cross is the nearer one, and so is its strand around the crossing. Elsewhere the
  /// depths of the parts tell.
  void tell_upper_parts(bool around_crossings) {
    std::vector<std::pair<const Overlap*, int>> known;  // with the number of steps from a crossing
    for (Overlap& overlap : overlaps_) {
      if (!overlap.crossing) overlap.upper = -1;
      if (around_crossings && overlap.crossing) known.push_back({&overlap, 0});
    }
    for (std::size_t i = 0; i < known.size(); ++i) {
      const auto [overlap, steps] = known[i];
      if (steps == 3) break;
      for (const int step : {0, -1, 1})
        for (const int lower_step : {0, -1, 1}) {
          const int upper = neighbour(overlap->upper, step);
          Overlap* const next = overlap_of(upper, neighbour(overlap->other(overlap->upper), lower_step));
          if (!next || next->upper >= 0) continue;
          next->upper = upper;
          known.push_back({next, steps + 1});
        }
    }
    for (Overlap& overlap : overlaps_)
      if (overlap.upper < 0 && !is_turn(overlap))
        overlap.upper = parts_[overlap.a].middle.z > parts_[overlap.b].middle.z ? overlap.a : overlap.b;
  }

  /// Looks for an order of whole strokes or, where these lie over one strand and under another, of their parts. False
  /// when a ring is left, each over the next.
  bool find_order(bool whole_strokes) {
    make_pieces(whole_strokes);
    DepthOrder order;
    for (const psoutFragment& piece : pieces_) order.add(piece.key);
    for (const Overlap& o : overlaps_)
      if (o.upper >= 0) order.add_overlap(piece_of_[o.other(o.upper)], piece_of_[o.upper]);
    add_overlaps_of_marks(order);
    order_ = order.order();
    return order.tangled().empty();
  }

  /// The pieces in the order that was found last, farthest first.
  std::vector<psoutFragment> painted() const {
    std::vector<psoutFragment> painted;
    const std::vector<std::vector<int>> again = cut_off_at_turns();
    for (int i : order_) {
      painted.push_back(pieces_[i]);
      for (int part : again[i]) painted.emplace_back(piece_of_stroke(part, part)).again = true;
    }
    return painted;
  }

 private:
  void add_parts(int stroke) {
    const psoutFragment& f = fragments_[stroke];
    if (strands_.empty() || fragments_[parts_.back().stroke].component != f.component)
      strands_.push_back({int(parts_.size()), 0, f.joins_before, 0, string_widths(f.component)});
    Strand& strand = strands_.back();
    const std::array<Vector3, 5> points = curve_points(f.corner);
    double length = 0;
    for (int i = 0; i < 4; ++i) length += vec_length(flat(points[i + 1] - points[i]));
    const double thin = strand.widths.thin;
    const int n = thin > 0 && length > thin ? int(std::min(std::round(length / thin), 200.0)) : 1;
    for (int i = 0; i < n; ++i) {
      const double from = double(i) / n, middle = (i + 0.5) / n, to = (i + 1.0) / n;
      parts_.push_back({stroke, int(strands_.size()) - 1, from, to, curve_part(f.corner, from, to),
                        bezier_point(f.corner, middle), strand.length + middle * length, length / n});
    }
    strand.length += length;
    strand.end = int(parts_.size());
  }

  const Strand& strand_of(int part) const { return strands_[parts_[part].strand]; }
  /// The next part of the strand, or the one before; -1 beyond its end.
  int neighbour(int part, int step) const {
    const Strand& strand = strand_of(part);
    const int next = part + step;
    if (next >= strand.first && next < strand.end) return next;
    return strand.closed ? (step > 0 ? strand.first : strand.end - 1) : -1;
  }
  /// Where a strand turns sharply, it comes near itself.
  bool is_turn(const Overlap& overlap) const {
    const Part &a = parts_[overlap.a], &b = parts_[overlap.b];
    if (a.strand != b.strand) return false;
    const Strand& strand = strand_of(overlap.a);
    const double distance = std::fabs(a.along - b.along);
    const double width = std::max(strand.widths.thin, strand.widths.thick / 2);
    return (strand.closed ? std::min(distance, strand.length - distance) : distance) < 3.5 * width;
  }

  void find_overlaps() {
    struct Place {
      double x, y;
      int part;
    };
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
        if (!(segment_distance(flat(f[0]), flat(f[3]), flat(g[0]), flat(g[3])) < reach)) continue;
        const bool joined = neighbour(a, 1) == b || neighbour(b, 1) == a;
        const double height = joined ? 0 : height_at_crossing(f, g, 4);
        overlaps_.push_back({a, b, height > 0 ? a : b, height != 0});
      }
    }
    std::ranges::sort(overlaps_, {}, parts_of);
  }
  static std::pair<int, int> parts_of(const Overlap& overlap) { return {overlap.a, overlap.b}; }
  Overlap* overlap_of(int a, int b) {
    const std::pair<int, int> parts = std::minmax(a, b);
    const auto found = std::ranges::lower_bound(overlaps_, parts, {}, parts_of);
    return found != overlaps_.end() && parts_of(*found) == parts ? &*found : nullptr;
  }

  /// From one part to another of the same stroke.
  psoutFragment piece_of_stroke(int first, int last) const {
    const double from = parts_[first].from, to = parts_[last].to;
    psoutFragment piece = fragments_[parts_[first].stroke];
    piece.corner = curve_part(piece.corner, from, to);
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
    for (const psoutFragment& f : fragments_)
      if (!f.mark.empty()) pieces_.push_back(f);
  }

  void add_overlaps_of_marks(DepthOrder& order) const {
    for (int mark = 0; mark < std::ssize(pieces_); ++mark) {
      const Curve& box = pieces_[mark].corner;
      if (pieces_[mark].mark.empty() || box[0] == box[2]) continue;
      const Vector3 middle = vec_midpoint(box[0], box[2]);
      for (int i = 0; i < std::ssize(parts_); ++i) {
        const Vector3& p = parts_[i].middle;
        if (vec_length(flat(p - middle)) > vec_dist(box[0], middle) + strand_of(i).widths.thick) continue;
        p.z < middle.z ? order.add_overlap(piece_of_[i], mark) : order.add_overlap(mark, piece_of_[i]);
      }
    }
  }

  /// At a sharp turn the thick stroke, which is there to part a strand from others, cuts off some of its own strand.
  /// The parts whose thin strokes are to be painted again behind each piece.
  std::vector<std::vector<int>> cut_off_at_turns() const {
    std::vector<std::vector<int>> again(pieces_.size());
    // The thick strokes of the other kinds are the edges of the strings.
    if (par.psmode != 40 && par.psmode != 42 && par.psmode != 44) return again;
    std::vector<int> place(pieces_.size());
    for (int i = 0; i < std::ssize(order_); ++i) place[order_[i]] = i;
    const auto place_of = [&](int part) { return place[piece_of_[part]]; };
    std::vector<int> covered(parts_.size(), int(pieces_.size()));  // the place of the first piece over it
    for (const Overlap& o : overlaps_)
      if (o.upper >= 0) covered[o.other(o.upper)] = std::min(covered[o.other(o.upper)], place_of(o.upper));
    for (const Overlap& turn : overlaps_) {
      const int later = place_of(turn.a) > place_of(turn.b) ? turn.a : turn.b, earlier = turn.other(later);
      if (turn.upper >= 0 || place_of(earlier) == place_of(later) || covered[earlier] < place_of(later)) continue;
      const StringWidths& widths = strand_of(later).widths;
      const Curve& over = parts_[later].curve;
      const auto is_cut_off = [&](const Vector3& p) {
        return in_segment_strip((widths.thick + widths.thin) / 2, over[0], over[3], p);
      };
      const std::array<Vector3, 5> points = curve_points(parts_[earlier].curve);
      // Neighbours share an end.
      if (std::any_of(points.begin() + 1, points.end() - 1, is_cut_off)) again[piece_of_[later]].push_back(earlier);
    }
    return again;
  }

  const std::vector<psoutFragment>& fragments_;
  std::vector<Part> parts_;
  std::vector<Strand> strands_;
  std::vector<Overlap> overlaps_;      // sorted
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
