/*
 * Checks that strands built from flat drawings cross over and under as they were drawn. Points are
 * fed to a strand with a flag for above or below, the strand is closed, and its beads are appended
 * to the link. The outcome is then compared with crossings worked out separately from the plain
 * path, or with the linking number to an older ring.
 */
#include <algorithm>
#include <cmath>

#include "core/link.h"
#include "core/numbers.h"
#include "dynamics/measures/crossings.h"
#include "panel/editing/sketch_strand.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Sketch : public Session {
 protected:
  struct Seen {
    double x;
    int sign;
  };
  /// What the user means: where two edges of the drawing cross, the later one is above or below.
  static std::vector<Seen> meant(const std::vector<Vector3>& path, const std::vector<bool>& above) {
    std::vector<Seen> crossings;
    const std::size_t n = path.size();
    for (std::size_t j = 0; j < n; ++j)
      for (std::size_t i = 0; i < j; ++i) {
        const Vector3 p = path[i], r = path[i + 1] - p, q = path[j], s = path[(j + 1) % n] - q;
        // Neighbouring edges share an end point, and so do the first and the closing edge; that is
        // no crossing.
        if (j == i + 1 || (i == 0 && j + 1 == n)) continue;
        const double d = r.x * s.y - r.y * s.x;
        // t is the place on the earlier edge and u on the later one, both from 0 up to but not
        // including 1, so that an end shared by two edges counts once.
        const double t = ((q.x - p.x) * s.y - (q.y - p.y) * s.x) / d, u = ((q.x - p.x) * r.y - (q.y - p.y) * r.x) / d;
        if (t < 0 || t >= 1 || u < 0 || u >= 1) continue;
        // A flag belongs to the edge that arrives at its point, so edge j takes that of point j +
        // 1, and the closing edge that of point 0.
        const bool later_above = above[(j + 1) % n];
        // An earlier edge to the right and a later one upwards give d = 1; with the later one
        // above, the sign is -1.
        crossings.push_back({p.x + t * r.x, (d > 0) == later_above ? -1 : 1});
      }
    return crossings;
  }
  static void sort(std::vector<Seen>& list) {
    std::sort(list.begin(), list.end(), [](const Seen& a, const Seen& b) { return a.x < b.x; });
  }
};

TEST_F(Sketch, EveryCrossingIsAsItWasDrawn) {
  for (int seed = 1; seed <= 30; ++seed) {
    type("delete all");
    seed_random(seed);
    // A wild walk, mostly with several crossings on one edge.
    std::vector<Vector3> path;
    std::vector<bool> above;
    for (int i = 0; i < 14; ++i) {
      path.push_back({random_real_range(-8, 8), random_real_range(-6, 6), 0});
      above.push_back(random_uniform() < 0.5);
    }
    SketchStrand strand;
    for (std::size_t i = 0; i < path.size(); ++i) strand.run_to(path[i], above[i], 2, 0);
    strand.close(above[0], 2, 0);
    ASSERT_TRUE(append_component(strand.beads, true));

    std::vector<Seen> wanted = meant(path, above), found;
    const XingList list = xing_compute();
    for (const XingRecord& xing : list.xings) found.push_back({xing.x, xing.sign});
    // The two lists come in different orders, so both are sorted by x before they are compared
    // pair by pair.
    sort(wanted), sort(found);
    ASSERT_EQ(found.size(), wanted.size()) << "seed " << seed;
    for (std::size_t i = 0; i < found.size(); ++i) {
      EXPECT_NEAR(found[i].x, wanted[i].x, 1e-6);
      EXPECT_EQ(found[i].sign, wanted[i].sign) << "seed " << seed << ", crossing " << i;
    }
  }
}

TEST_F(Sketch, StrandsLinkWithOlderComponents) {
  type("unknot 12 4");
  // The circle of radius 4 about x = 4 crosses the older ring twice, at x = 2. Points 0 to 7 form
  // the upper half and lie above. If the lower half passes below, the rings are linked; if it lies
  // above too, they come apart.
  const auto ring = [](bool second_half_above) {
    SketchStrand strand;
    for (int i = 0; i < 16; ++i) {
      const double angle = 2 * kPi * (i + 0.1) / 16;
      strand.run_to({4 + 4 * std::cos(angle), 4 * std::sin(angle), 0}, i < 8 || second_half_above, 2, 1);
    }
    strand.close(second_half_above, 2, 1);
    return strand.beads;
  };
  ASSERT_TRUE(append_component(ring(false), true));
  EXPECT_NE(type("lnknum 0 1").find("#0 with #1 is -1\n"), std::string::npos);
  type("delete last");
  ASSERT_TRUE(append_component(ring(true), true));
  EXPECT_NE(type("lnknum 0 1").find("#0 with #1 is 0\n"), std::string::npos);
}

}  // namespace
}  // namespace vortikal
