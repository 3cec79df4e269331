/*
 * Checks the arrays behind `link` and some geometry, number and string helpers. The link tests
 * build components with `make`, change them by typed commands or direct calls, and then read the
 * global arrays, in which the beads of successive components follow one another. Since y is the
 * component's number at creation, a bead's position still tells where it came from after others
 * were deleted. The geometry, number and string tests use no session.
 */
#include "core/link.h"

#include "core/geometry.h"
#include "core/numbers.h"
#include "core/strings.h"
#include "support/session.h"

namespace vortikal {

class Link : public Session {
 protected:
  /// A row of beads at (x, number, 0) for each component.
  void make(std::initializer_list<int> sizes, bool closed = true) {
    for (int n : sizes) {
      std::vector<Vector3> points;
      for (int i = 0; i < n; ++i) points.push_back({double(i), double(link.component_count), 0});
      ASSERT_TRUE(append_component(points, closed));
    }
  }
  static std::string sizes() {
    std::string text;
    for (int k = 0; k < link.component_count; ++k) text += std::to_string(link.component[k].beads()) + " ";
    return text;
  }
};

TEST_F(Link, GrowthKeepsTheLink) {
  make({5});
  link.component[0].name = "first";
  ASSERT_TRUE(make_room_for_construction(50000, 3000, false));
  EXPECT_GE(link.bead_capacity, 50005);
  EXPECT_EQ(link.position[4], (Vector3{4, 0, 0}));
  EXPECT_EQ(link.component[0].name, "first");
  EXPECT_EQ(link.rmass[49999], 1);
  // 20,000,000,000 does not fit in 32 bits; the request is refused and the five beads stay.
  EXPECT_FALSE(make_room_for_construction(20'000'000'000, 1, false));
  EXPECT_EQ(link.bead_count, 5);
}

TEST_F(Link, DeletingMovesWhatBelongsToAComponent) {
  make({3, 4, 5});
  type("hide 2");
  link.component[2].name = "c";
  link.component[0].red = 0.5;
  type("delete 0");
  EXPECT_EQ(sizes(), "4 5 ");
  EXPECT_EQ(link.component[1].name, "c");
  EXPECT_TRUE(link.component[1].hidden());
  EXPECT_EQ(link.component[0].red, 0.5);  // colours stay with the place
  // The 4 beads of the second component now fill 0 to 3, so bead 4 begins the old third one, made
  // at y = 2; its last bead, 8, closes back to 4.
  EXPECT_EQ(link.position[4], (Vector3{0, 2, 0}));
  EXPECT_EQ(link.next[8], 4);
  EXPECT_EQ(parameter("nbeads"), 9);
  type("keep c");
  EXPECT_EQ(sizes(), "5 ");
  EXPECT_EQ(type("keep 9"), "*** invalid parameter `9'\n");
  EXPECT_EQ(type("delete 7\ndelete 0.5\ndelete nobody"),
            "*** no component with index 7\n*** no component with index 0.5\n*** no component with name `nobody'\n");
  type("delete all");
  EXPECT_EQ(link.bead_count, 0);
  make({3, 6, 4, 5});
  // The 6 goes as the largest, then 3 and 4 go as the ones opened, so being open has to move with
  // the component.
  type("open 0;open 2;delete largest");
  EXPECT_EQ(sizes(), "3 4 5 ");
  type("delete open");
  EXPECT_EQ(sizes(), "5 ");
  type("delete all");
  make({3, 6, 4, 5, 7});
  type("keep 4 0 2");
  EXPECT_EQ(sizes(), "3 4 7 ");
  // Both indices mean the numbering before the command: 3 and 4 go. Renumbering after the first
  // deletion would take 3 and 7 and leave 4.
  type("delete 0 1");
  EXPECT_EQ(sizes(), "7 ");
}

TEST_F(Link, ANewComponentHasNothingFromAnOldOne) {
  make({3, 3}, false);
  link.component[1].twist = 5;
  type("hide 1;glue f0 f1;delete last");
  make({3});
  EXPECT_FALSE(link.component[1].hidden());
  EXPECT_EQ(link.component[1].twist, 0);
  // Bead 3 was the glued first bead of the deleted component.
  EXPECT_EQ(link.cluster[3], 0);
}

TEST_F(Link, SplittingPutsBeadsOnTheStrand) {
  make({3}, false);
  type("split cyl 1 3");
  EXPECT_EQ(link.bead_count, 6);
  // Three new beads cut the piece from x = 1 to 2 into quarters, the first of them at 1.25.
  EXPECT_EQ(link.position[2], (Vector3{1.25, 0, 0}));
  type("split 0.5");
  EXPECT_EQ(link.bead_count, 7);
  EXPECT_EQ(type("split cyl 6"), "split cyl <<cylinder number>> [<<number new beads>>]\n");
  // The closing piece from x = 2 to 0 has length 2 and needs three new beads: 7 + 3 = 10.
  type("close 0\nsplit 0.5");
  EXPECT_EQ(link.bead_count, 10);
}

TEST_F(Link, GluedEndsShareAPoint) {
  make({4, 4, 4}, false);
  // Beads run 0-3, 4-7 and 8-11, so f0, l1 and f2 are 0, 7 and 8; the second glue joins the
  // existing cluster.
  type("glue f0 l1\nglue f2 l1");
  EXPECT_EQ(link.cluster_count, 1);
  EXPECT_EQ(link.position[0], link.position[7]);
  EXPECT_EQ(link.position[0], link.position[8]);
  EXPECT_EQ(link.cluster[8], 1);
  EXPECT_EQ(link.cluster[9], -1);
  EXPECT_EQ(type("glue f9 l1"), "*** bad value (9) for component number\n");
}

TEST_F(Link, PairsOfCylindersLeaveOutNeighbours) {
  make({5, 4});
  link.component[1].closed = false;
  int all = 0, between = 0;
  for_each_cylinder_pair([&](int, int, int, int) { ++all; });
  for_each_intercomponent_pair([&](int, int, int, int) { ++between; });
  EXPECT_EQ(all, 5 + 1 + 15);  // a pentagon has 5 diagonals, three pieces in a row one pair
  EXPECT_EQ(between, 15);
}

TEST_F(Link, ManyComponentsRefreshOnce) {
  // Static, because the hook is not taken back here and may be called after the test returns.
  static int refreshes;
  refreshes = 0;
  knot_changed_hooks.add(KnotChangedStep::Rows, [] { ++refreshes; });
  {
    // The refresh waits for the end of this scope, hence the braces.
    const ManyChanges together;
    for (int i = 0; i < 2000; ++i) make({3});
  }
  EXPECT_EQ(refreshes, 1);
  EXPECT_EQ(parameter("ncomps"), 2000);
}

TEST_F(Link, HoldsAMillionBeads) {
  ASSERT_TRUE(append_component(std::vector<Vector3>(1'000'000), true));
  knot_changed();
  EXPECT_EQ(parameter("nbeads"), 1e6);
}

TEST(Geometry, NearestPointsOfSegments) {
  const Vector3 o{}, x = kAxisX, y = kAxisY;
  EXPECT_DOUBLE_EQ(segment_distance(-x, x, Vector3{0, -1, 2}, Vector3{0, 1, 2}), 2);
  EXPECT_DOUBLE_EQ(segment_distance(o, x, 3 * x, 4 * x), 2);  // on one line
  EXPECT_DOUBLE_EQ(segment_distance(o, x, y, x + y), 1);      // parallel
  EXPECT_DOUBLE_EQ(segment_distance(o, o, y, 3 * y), 1);      // a point
  Vector3 near_a, near_b;
  segment_distance(o, 10 * x, Vector3{3, 1, 0}, Vector3{3, 5, 0}, &near_a, &near_b);
  EXPECT_EQ(near_a, 3 * x);
  EXPECT_EQ(near_b, (Vector3{3, 1, 0}));
}

TEST(Geometry, SphereThroughFourPoints) {
  const Vector3 centre{1, 2, 3};
  Vector3 found;
  double radius;
  ASSERT_TRUE(sphere_through_points(
      found, radius, {centre + 5 * kAxisX, centre - 5 * kAxisX, centre + 5 * kAxisY, centre + 5 * kAxisZ}));
  EXPECT_NEAR(vec_dist(found, centre), 0, 1e-12);
  EXPECT_NEAR(radius, 5, 1e-12);
  // The corners of a square lie in one plane and on one circle, so they determine no single
  // sphere.
  EXPECT_FALSE(sphere_through_points(found, radius, {kOrigin, kAxisX, kAxisY, kAxisX + kAxisY}));
}

TEST(Numbers, TheGeneratorHasMoreThan31Bits) {
  // With so many steps to its round, each number would be a whole one here.
  const double steps = 2147483647 * random_uniform();
  EXPECT_GT(std::fabs(steps - std::round(steps)), 1e-6);
}

TEST(Strings, HashesAgreeWithPublishedValues) {
  EXPECT_EQ(md5_hex_string(""), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(md5_hex_string("12345678901234567890123456789012345678901234567890123456789012345678901234567890"),
            "57edf4a22be3c955ac49da2e2107b67a");
  // The seed 5381 times 33 plus 97, the code of `a`, is 177670.
  EXPECT_EQ(hash_djb2("a"), 177670u);
}

TEST(Strings, FormatsFromOutsideHoldOneConversion) {
  for (const char* good : {"%d", "a%03d.k", "100%% %-5.2d"}) EXPECT_TRUE(format_has_one_conversion(good, "di")) << good;
  // Among these, `%*d` would take a second argument, `%ld` one of another type, and `%n` would
  // write to memory.
  for (const char* bad : {"", "a", "%s", "%d%d", "%*d", "%n", "%", "%ld", "%99999d"})
    EXPECT_FALSE(format_has_one_conversion(bad, "di")) << bad;
}

}  // namespace vortikal
