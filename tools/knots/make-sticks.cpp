// Makes the shapes of few straight sticks: ms from the smooth ones, mseq with sticks of equal length.
//   g++ -std=c++20 -O2 -fopenmp ../../tools/knots/make-sticks.cpp -o /tmp/make-sticks && /tmp/make-sticks
// in home/knots. The shapes are short, not the shortest.

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <random>
#include <string>
#include <vector>

namespace fs = std::filesystem;

// The zeros matter: `equalise` adds up its shift from a default `Vector`.
struct Vector {
  double x = 0, y = 0, z = 0;
};
Vector operator+(Vector a, Vector b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z};
}
Vector operator-(Vector a, Vector b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z};
}
Vector operator*(double s, Vector a) {
  return {s * a.x, s * a.y, s * a.z};
}
double dot(Vector a, Vector b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}
Vector cross(Vector a, Vector b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
double length(Vector a) {
  return std::sqrt(dot(a, a));
}

using Component = std::vector<Vector>;
using Link = std::vector<Component>;

/// Smallest distance of two segments.
double distance(Vector a, Vector b, Vector p, Vector q) {
  // The nearest points are a + s * u and p + t * v. Both segments need a length, since uu and vv
  // are divisors.
  const Vector u = b - a, v = q - p, w = a - p;
  const double uu = dot(u, u), uv = dot(u, v), vv = dot(v, v), uw = dot(u, w), vw = dot(v, w);
  // This is the squared length of the cross product of u and v, near 0 for parallel segments,
  // where s may start anywhere and 0 is taken.
  const double turn = uu * vv - uv * uv;
  double s = turn > 1e-12 ? std::clamp((uv * vw - vv * uw) / turn, 0., 1.) : 0;
  const double t = std::clamp((uv * s + vw) / vv, 0., 1.);
  // Clamping t can move the nearest point on the first segment, so s is worked out again. From
  // (0,0,0)-(1,0,0) to (2,1,0)-(2,3,0), s = 2 is cut to 1, t = -0.5 to 0, and the distance is the
  // root of 2.
  s = std::clamp((uv * t - uw) / uu, 0., 1.);
  return length(w + s * u - t * v);
}
/// Whether the segment passes through the triangle or comes near its border.
bool hits(Vector p, Vector q, Vector a, Vector b, Vector c, double margin) {
  // A flat triangle sweeps no area, so nothing can be in its way. This also keeps sides of length
  // 0 out of `distance`.
  if (length(cross(b - a, c - a)) < 1e-12) return false;
  const auto volume = [](Vector o, Vector x, Vector y, Vector z) { return dot(x - o, cross(y - o, z - o)); };
  const auto side = [](double v) { return v > 0; };
  // The sign of the volume tells the side of a plane. The segment passes through if its ends lie
  // on different sides of the triangle and it runs round all three edges in the same sense.
  if (side(volume(p, a, b, c)) != side(volume(q, a, b, c))) {
    const bool turn = side(volume(p, q, a, b));
    if (turn == side(volume(p, q, b, c)) && turn == side(volume(p, q, c, a))) return true;
  }
  // A margin of 0 switches this part off, as no distance is below 0.
  return distance(p, q, a, b) < margin || distance(p, q, b, c) < margin || distance(p, q, c, a) < margin;
}

// Holds closed polygons and changes them by steps that `free` has checked first, which is what
// keeps the knot the same. The generator belongs to the object, so a seed gives the same shape
// again whatever other threads do.
class Sticks {
 public:
  Sticks(Link link, unsigned seed) : link_(std::move(link)), chance_(seed) {}
  const Link& link() const { return link_; }
  int count() const {
    int n = 0;
    for (const Component& c : link_) n += int(c.size());
    return n;
  }

  /// Takes beads out wherever no strand is in the way, between random moves that make room.
  void shorten(int rounds) {
    for (int round = 0; round < rounds; ++round) {
      // After a removal the next bead slides into place i, so i advances only when the bead stays.
      // Three beads are the least a closed component keeps.
      for (std::size_t k = 0; k < link_.size(); ++k)
        for (std::size_t i = 0; i < link_[k].size() && link_[k].size() > 3;) remove(k, i) ? void() : void(++i);
      for (std::size_t k = 0; k < link_.size(); ++k)
        for (std::size_t i = 0; i < link_[k].size(); ++i) {
          // Mostly towards its neighbours' middle, where it can go one day.
          const Vector p = at(k, i), middle = 0.5 * (at(k, i - 1) + at(k, i + 1));
          // Goes up to halfway to the middle and up to about 2 in a random direction. A refused
          // move is simply left out.
          move(k, i, p + uniform(0, 0.5) * (middle - p) + uniform(0, 2) * direction());
        }
    }
  }

  /// Makes all sticks equally long; false when strands are in the way.
  bool equalise() {
    for (int round = 0; round < 20000; ++round) {
      double sum = 0, worst = 0;
      for (std::size_t k = 0; k < link_.size(); ++k)
        for (std::size_t i = 0; i < link_[k].size(); ++i) sum += length(at(k, i + 1) - at(k, i));
      // The mean is taken anew in each round, because the moves change the total length.
      const double wanted = sum / count();
      for (std::size_t k = 0; k < link_.size(); ++k)
        for (std::size_t i = 0; i < link_[k].size(); ++i) {
          Vector shift;
          for (const Vector neighbour : {at(k, i - 1), at(k, i + 1)}) {
            const Vector way = neighbour - at(k, i);
            const double excess = length(way) - wanted;
            worst = std::max(worst, std::fabs(excess) / wanted);
            // Both ends of a stick correct it, so each takes a little under half. A stick 1 too
            // long draws the bead 0.45 towards that neighbour; one too short has a negative excess
            // and pushes it away.
            shift = shift + 0.45 * excess / length(way) * way;
          }
          // When the full step is blocked, a smaller one with a random nudge may find a way round
          // the strand.
          if (!move(k, i, at(k, i) + shift)) move(k, i, at(k, i) + 0.3 * shift + uniform(0, 0.3) * direction());
        }
      if (worst < 1e-5) return true;
    }
    return false;
  }

  /// Centred, reaching 11 from the origin along its longest axis.
  void fit() {
    Vector low = link_[0][0], high = low;
    for (const Component& c : link_)
      for (const Vector& p : c) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
      }
    const Vector size = high - low;
    // The longest side of the box becomes 22, from -11 to 11. A box of 4 by 2 by 1 is scaled by
    // 5.5 and becomes 22 by 11 by 5.5.
    const double scale = 22 / std::max({size.x, size.y, size.z});
    for (Component& c : link_)
      for (Vector& p : c) p = scale * (p - 0.5 * (low + high));
  }

 private:
  // An absolute distance in the units of the beads, so scaling by `fit` changes how much of the
  // shape it takes up.
  static constexpr double kMargin = 0.35;

  Vector at(std::size_t k, std::size_t i) const {
    const Component& c = link_[k];
    // Adding the size first lets i - 1 work for bead 0: with 5 beads, the wrapped -1 plus 5 gives
    // 4. Index 5 gives 0.
    return c[(i + c.size()) % c.size()];
  }
  double uniform(double low, double high) { return std::uniform_real_distribution<>(low, high)(chance_); }
  Vector direction() {
    const Vector v{uniform(-1, 1), uniform(-1, 1), uniform(-1, 1)};
    // The small summand avoids a division by 0.
    return 1 / (length(v) + 1e-9) * v;
  }

  // Bits that say which neighbours of the bead are corners of the triangle: `kBefore` the previous
  // one, `kBehind` the next one.
  enum Corners { kBefore = 1, kBehind = 2 };
  /// No strand but those at the bead stands in the triangle, whose corners are beads before or behind that one.
  bool free(std::size_t k, std::size_t bead, Vector a, Vector b, Vector c, int corners) const {
    const std::size_t n = link_[k].size();
    for (std::size_t m = 0; m < link_.size(); ++m)
      for (std::size_t j = 0; j < link_[m].size(); ++j) {
        // Counts strands onwards from the bead: 0 leaves it and n - 1 arrives. With 5 beads and
        // bead 1, strand 0 gets 4. Strands of other components get n, which matches none of the
        // special cases.
        const std::size_t way = m == k ? (j + n - bead) % n : n;  // 0 and n - 1 meet the bead
        if (m == k && (way == 0 || way == n - 1)) continue;
        const Vector p = at(m, j), q = at(m, j + 1);
        // Of a strand that begins at a corner only the far part counts.
        const bool begins = m == k && way == 1 && corners & kBehind, ends = m == k && way == n - 2 && corners & kBefore;
        // Both hold only in a component of three beads, where the strand is the triangle's own
        // third side.
        if (begins && ends) continue;
        // A strand that starts at a corner touches the triangle there and would count as a hit
        // each time. So its first 5 per cent are cut off and no margin is asked of it.
        if (hits(begins ? p + 0.05 * (q - p) : p, ends ? q + 0.05 * (p - q) : q, a, b, c, begins || ends ? 0 : kMargin))
          return false;
      }
    return true;
  }
  bool remove(std::size_t k, std::size_t i) {
    if (!free(k, i, at(k, i - 1), at(k, i), at(k, i + 1), kBefore | kBehind)) return false;
    const Vector bead = at(k, i);
    link_[k].erase(link_[k].begin() + std::ptrdiff_t(i));
    // The new stick must also keep away from the strands behind its neighbours.
    const std::size_t n = link_[k].size();
    // With three beads left, all sticks are neighbours and there is nothing to compare.
    for (std::size_t j = 0; n > 3 && j < n; ++j) {
      const std::size_t way = (j + n - i + 1) % n;  // of the new stick: 0
      // Sticks 1 and n - 1 share a bead with the new one, so their distance is 0 and they are
      // passed over. If another one is too near, the bead goes back to its old place.
      if (way < 2 || way == n - 1 || distance(at(k, i - 1), at(k, i), at(k, j), at(k, j + 1)) > kMargin) continue;
      link_[k].insert(link_[k].begin() + std::ptrdiff_t(i), bead);
      return false;
    }
    return true;
  }
  bool move(std::size_t k, std::size_t i, Vector to) {
    // Moving a bead sweeps two triangles, one for each of its sticks. Both must be free before the
    // bead is changed, so a refused move leaves the link as it was.
    if (!free(k, i, at(k, i - 1), at(k, i), to, kBefore) || !free(k, i, at(k, i + 1), at(k, i), to, kBehind))
      return false;
    link_[k][i] = to;
    return true;
  }

  Link link_;
  std::mt19937 chance_;
};

std::uint32_t read_word(const std::string& data, std::size_t at) {
  std::uint32_t word = 0;
  // The highest byte comes first: 0, 0, 1, 2 give 258. The cast keeps bytes above 127 from turning
  // negative, and `at` throws when the file ends too early.
  for (int i = 0; i < 4; ++i) word = word << 8 | std::uint8_t(data.at(at + i));
  return word;
}
float as_float(std::uint32_t word) {
  float value;
  std::memcpy(&value, &word, 4);
  return value;
}
/// A knot file in the short format.
Link read_link(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  const std::string data{std::istreambuf_iterator<char>(file), {}};
  Link link;
  for (std::size_t at = data.find('\f') + 2;;) {
    const std::string tag = data.substr(at, 4);
    at += 4;
    if (tag == "endf") return link;
    // A tag that starts with a small letter stands alone. One with only its first letter large,
    // like `Attr`, is followed by a single word. One with two large letters has a size and that
    // many bytes.
    if (!std::isupper((unsigned char)tag[0])) continue;
    const std::uint32_t size = read_word(data, at);
    at += 4;
    if (!std::isupper((unsigned char)tag[1])) continue;
    if (tag == "LOCS") {
      double head[4];
      for (int i = 0; i < 4; ++i) head[i] = as_float(read_word(data, at + 4 * i));
      link.emplace_back();
      // A bead takes 6 bytes, two for each coordinate: an unsigned step count that is multiplied
      // by head[0] and added to the offset for its axis.
      for (std::size_t p = at + 16; p + 6 <= at + size; p += 6) {
        const auto step = [&](int i) {
          return head[0] * (std::uint8_t(data[p + i]) << 8 | std::uint8_t(data[p + i + 1]));
        };
        link.back().push_back({head[1] + step(0), head[2] + step(2), head[3] + step(4)});
      }
    }
    at += size;
  }
}
void write_link(const fs::path& path, const Link& link) {
  std::string out = "Vortikal 1.0  \f\n";
  const auto word = [&out](std::uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) out += char(value >> shift);
  };
  for (const Component& c : link) {
    out += "compAttr";
    word(1);
    out += "LOCF";
    // Three floats of 4 bytes for each bead, so 6 beads make 72.
    word(std::uint32_t(12 * c.size()));
    for (const Vector& p : c)
      for (const double x : {p.x, p.y, p.z}) {
        const float value = float(x);
        std::uint32_t bits;
        std::memcpy(&bits, &value, 4);
        word(bits);
      }
  }
  std::ofstream(path, std::ios::binary) << out << "endf\n\n\n\n";
}

int main(int argc, char** argv) {
  std::vector<std::string> names(argv + 1, argv + argc);
  if (names.empty())
    for (const auto& entry : fs::directory_iterator(".")) {
      // Without arguments, the files here whose names have just digits and dots, with at least one
      // dot, are taken, such as `3.1`.
      const std::string name = entry.path().filename();
      if (name.find_first_not_of("0123456789.") == name.npos && name.find('.') != name.npos) names.push_back(name);
    }
  fs::create_directory("ms");
  fs::create_directory("mseq");
#pragma omp parallel for schedule(dynamic)
  for (std::size_t n = 0; n < names.size(); ++n) {
    const std::string& name = names[n];
    const Link smooth = read_link(name);
    std::vector<Sticks> tries;
    for (unsigned seed = 1; seed <= 16; ++seed) {
      tries.emplace_back(smooth, seed);
      tries.back().shorten(3000);
      tries.back().fit();
    }
    // Sorted before the longer shapes are added, so the one with fewest sticks is written and
    // stays at the front.
    std::sort(tries.begin(), tries.end(), [](const Sticks& a, const Sticks& b) { return a.count() < b.count(); });
    write_link("ms/" + name, tries[0].link());
    // More sticks than needed leave more room.
    for (unsigned seed = 1; seed <= 20; ++seed) {
      tries.emplace_back(smooth, seed);
      tries.back().shorten(100);
      tries.back().fit();
    }
    // Takes the first shape that can be made equal, starting with the fewest sticks. Scaling it
    // again afterwards keeps the sticks equal.
    for (Sticks& sticks : tries)
      if (sticks.equalise()) {
        sticks.fit();
        write_link("mseq/" + name, sticks.link());
        break;
      }
    const std::string alias = [&] {
      std::string text = name;
      std::replace(text.begin(), text.end(), '.', '_');
      return text;
    }();
    // The link's target is the bare name, as it is looked up from the folder the link lies in:
    // `ms/3_1` leads to `ms/3.1`. Links from an earlier run are kept, since making one twice
    // throws.
    for (const char* folder : {"ms/", "mseq/"})
      if (!fs::is_symlink(folder + alias)) fs::create_symlink(name, folder + alias);
#pragma omp critical
    std::cout << name << " " << tries[0].count() << " " << (fs::exists("mseq/" + name) ? "" : "no equal sticks")
              << std::endl;
  }
}
