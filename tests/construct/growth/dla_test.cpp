/*
 * Types the dla commands and reads the growing aggregate back through the numbers that dla info
 * prints. The aggregate is kept by the program, not by the test, so seeds and points are given
 * before walkers are sent. The first test ends with a reset that empties it.
 */
#include <cstdio>

#include "core/link.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Aggregation : public Session {
 protected:
  struct Counts {
    // Stays at -1 when the answer doesn't fit the pattern, so a failed read can't pass for an
    // empty aggregate.
    int segments = -1, points = -1;
    double radius = -1;
  };
  static Counts counts() {
    Counts c;
    std::sscanf(type("dla info").c_str(), "%d segment, %d point, %lf radius", &c.segments, &c.points, &c.radius);
    return c;
  }
};

TEST_F(Aggregation, WalkersStickAndTheAggregateGrows) {
  EXPECT_EQ(type("delete all\ndla points knot"), "*** nothing to use for points\n");
  type("unknot 200 0.3\ndla seed 0 0 0\ndla points knot");
  EXPECT_EQ(link.bead_count, 0);
  const Counts before = counts();
  EXPECT_TRUE(before.segments == 1 && before.points == 200 && before.radius == 0);
  type("dla 0");
  EXPECT_EQ(counts().segments, 1);
  type("dla 3000");
  const Counts after = counts();
  EXPECT_GT(after.segments, 100);
  EXPECT_GT(after.radius, 0.1);
  EXPECT_LT(after.radius, 0.1 * after.segments);
  EXPECT_EQ(after.points, 200);
  type("reset");
  EXPECT_EQ(counts().segments, 0);
}

TEST_F(Aggregation, SeedsComeFromTheLinkAndFromNumbers) {
  type("unknot 40 3\ndla seed knot\ndla seed 0 0 8 0 0 12");
  const Counts c = counts();
  // 40 segments from the ring and one from the pair of points, whose middle (0, 0, 10) gives the
  // radius.
  EXPECT_EQ(c.segments, 41);
  EXPECT_EQ(c.radius, 10);
  EXPECT_EQ(type("dla threshold\ndla t 0.2\ndla 2d 1\ndla stepsize\ndla seed 1 2\ndla what"),
            "DLA threshold is 0.100000\nDLA threshold is 0.200000\n2d mode is on\nDLA stepsize is 0.050000\n"
            "*** invalid usage of command\n*** unknown option `what'\n");
  type("dla init");
}

}  // namespace
}  // namespace vortikal
