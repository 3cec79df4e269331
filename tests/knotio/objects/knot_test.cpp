/*
 * Exercises filaments and knots twice over: directly, as objects built from points, and through
 * typed commands that change the shared `link`. For the second kind `knot_from_scene` turns the
 * link into a knot, whose short description gives the number of edges of each filament and `c` or
 * `o` for closed or open. Coordinates are chosen so that expected counts, lengths and vertex
 * numbers can be worked out by hand.
 */
#include "knotio/objects/knot.h"

#include <cmath>

#include "core/numbers.h"
#include "core/output.h"
#include "dynamics/measures/crossings.h"
#include "knotio/objects/scene.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Knots : public Session {
 protected:
  static Filament chain(int n, bool closed = false) {
    Filament filament;
    // The x coordinate is the vertex's own number, which lets `order` show a sequence as digits.
    // It reads clearly only for values below 10.
    for (int i = 0; i < n; ++i) filament.addPoint({double(i), double(i % 2), 0});
    if (closed) filament.close();
    return filament;
  }
  static std::string order(const Filament& filament) {
    std::string text;
    for (const Vector3& p : filament.points) text += std::to_string(int(p.x));
    return text;
  }
  static std::string configuration() { return knot_from_scene().describeFilaments(); }
};

TEST_F(Knots, ChainsAreEditedAtTheirEnds) {
  Filament f = chain(4);
  EXPECT_EQ(f.numEdges(), 3);
  EXPECT_TRUE(f.close());
  EXPECT_EQ(f.numEdges(), 4);
  EXPECT_FALSE(f.addPoint({9, 0, 0}));
  // A positive count moves vertices from the end to the front. On four vertices -6 amounts to two
  // steps the other way, which turns 3012 into 1230.
  f.rotateEdges(1);
  EXPECT_EQ(order(f), "3012");
  f.rotateEdges(-6);
  EXPECT_EQ(order(f), "1230");
  f.reverse();
  EXPECT_TRUE(f.open());
  EXPECT_TRUE(f.addPoint({7, 0, 0}, false));
  EXPECT_EQ(order(f), "70321");
  EXPECT_TRUE(f.removeEndEdge(false));
  EXPECT_TRUE(f.removeEndEdge(true));
  EXPECT_EQ(order(f), "032");
  EXPECT_TRUE(f.removeEndEdge(true));
  EXPECT_EQ(order(f), "03");
  // Two vertices can't form a closed filament. Removing the last edge takes both of them, so no
  // single vertex remains.
  EXPECT_FALSE(f.close());
  EXPECT_TRUE(f.removeEndEdge(true));
  EXPECT_EQ(f.numVertices(), 0);

  f = chain(5);
  // Edge 1 goes together with its first vertex, leaving 0234. Edge 2 is then the last one and
  // loses its far vertex, leaving 023 with edges 0 and 1 only, so the third call fails.
  EXPECT_TRUE(f.removeEdge(1));
  EXPECT_TRUE(f.removeEdge(2));
  EXPECT_FALSE(f.removeEdge(2));
  EXPECT_EQ(order(f), "023");
  EXPECT_TRUE(f.toggleClosed() && f.closed);
  EXPECT_TRUE(f.toggleClosed() && !f.closed);

  Filament loop = chain(3);
  // The fourth point almost coincides with the first. Closing merges the two, which gives 3 edges
  // and not 4 with a tiny one among them.
  loop.addPoint({1e-6, 0, 0});
  EXPECT_TRUE(loop.closeCoincidentEnds());
  EXPECT_TRUE(loop.closed);
  EXPECT_EQ(loop.numEdges(), 3);
}

TEST_F(Knots, EdgesAreDroppedMergedAndSplit) {
  // Three of the seven vertices lie on straight stretches, so merging leaves the four corners of a
  // square of side 3.
  append_component({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {3, 3, 0}, {2, 3, 0}, {0, 3, 0}}, true);
  type("refine merge 1");
  EXPECT_EQ(configuration(), "4c");
  EXPECT_EQ(type("refine merge 1\nrefine corners"),
            "merging edges with angle less than 1.000000\nnothing merged\n");  // opposite sides of a square don't meet
  EXPECT_EQ(configuration(), "4c");
  // Halving gives edges of length 1.5, just above the limit of 1.4, so none is dropped.
  type("refine 2\nrefine drop 1.4");
  EXPECT_EQ(configuration(), "8c");
  EXPECT_EQ(type("refine drop 9\nrefine merge 170\nrefine length 1e-99"),
            "*** too few edges!\nmerging edges with angle less than 170.000000\n*** too much merging went on!\n"
            "*** too many edges!\n");

  // Prolonging the sides of a pentagon until they meet adds five star points between its five
  // corners.
  type("unknot 5 1\nrefine corners");
  EXPECT_EQ(configuration(), "10c");
  // The points of a pentagram lie at the square of the golden ratio.
  EXPECT_NEAR(vec_length(link.position[1]), 2.618, 1e-3);
  type("delete all");
  // Only the edge of length 0.05 is below the limit. Once it is gone, the straight part merges
  // into one edge, and the end points of the open filament must survive both steps.
  append_component({{0, 0, 0}, {1, 0, 0}, {1.05, 0, 0}, {2, 0, 0}, {2, 1, 0}}, false);
  type("refine drop 0.1");
  EXPECT_EQ(configuration(), "3o");
  type("refine merge 1");
  EXPECT_EQ(configuration(), "2o");
  EXPECT_EQ(link.position[2], (Vector3{2, 1, 0}));
}

TEST_F(Knots, DescriptionsTellTheConfiguration) {
  Knot knot;
  knot.name = "K";
  EXPECT_EQ(knot_describe(knot), "K: number of filaments is 0\n");
  knot.filaments = {chain(60, true), chain(2)};
  knot.filaments[1].name = "rod";
  // Vertices are numbered through the whole knot, so the rod begins at 60, after the 60 vertices
  // of the closed filament.
  EXPECT_EQ(knot.describeFilaments(), "60c:1o");
  EXPECT_EQ(knot_describe(knot), "K: number of filaments is 2\n" + knot.filaments[0].label() +
                                     "(0): 60 edges, closed, vertices from 0 to 59\n"
                                     "rod(1): 1 edge, open, vertices from 60 to 61\n");
  for (int i = 0; i < 7; ++i) knot.filaments.push_back(chain(8, true));
  EXPECT_EQ(knot.describeFilaments(), "60c:1o:8c:8c:8c:8c:8c:8c:8c...");
}

TEST_F(Knots, AreMeasuredAndCompared) {
  Knot knot;
  knot.filaments = {Filament({{0, 0, 0}, {3, 0, 0}, {3, 4, 0}}, true), Filament({{0, 0, 0}, {0, 0, 1}, {0, 0, 7}})};
  // The closed triangle counts its closing edge of length 5 as well.
  EXPECT_EQ(knot.edgeLengths(), (std::vector<double>{3, 4, 5, 1, 6}));
  // The centroid is the plain mean of the edge midpoints, not weighted by length: (0.5 + 4) / 2 =
  // 2.25.
  EXPECT_EQ(knot.filaments[1].centroid(), (Vector3{0, 0, 2.25}));
  Knot moved = knot;
  for (Vector3& p : moved.filaments[0].points) p.z += 2;
  moved.filaments[1].points[2] = {3, 4, 7};
  // Each filament gives the root of its summed squares, and these roots are added: three points
  // moved by 2 give the root of 12, one point moved by (3, 4) gives 5.
  EXPECT_DOUBLE_EQ(knot.distanceTo(moved), std::sqrt(12.) + 5);
  EXPECT_EQ(knot.filaments[0].distanceTo(chain(4)), 0);
  moved.filaments[0].open();
  const OutputCapture told;
  // Knots that can't be compared give 0 too, so 0 alone doesn't mean that they are equal.
  EXPECT_EQ(knot.distanceTo(moved), 0);
  EXPECT_EQ(told.text(), "*** other knot must have the same filament configuration\n");
}

TEST_F(Knots, TheEndsOfATangleRunRoundItsSite) {
  Knot knot;
  knot.filaments = {chain(3, true), Filament({{-9, -9, 0}, {-1, -1, 0}}), Filament({{1, 1, 0}, {9, 9, 0}}),
                    Filament({{1, -1, 0}, {0, 8, 0}, {-1, 1, 0}})};
  // Vertices are numbered through the knot and closed filaments have no ends. The four ends run
  // counterclockwise from the upper left: (-1, 1), (-1, -1), (1, -1), (1, 1). Turning the site by
  // a quarter moves the start on by one end.
  EXPECT_EQ(knot.nearestOpenEnds({kOrigin, 0}), (std::vector<int>{9, 4, 7, 5}));
  EXPECT_EQ(knot.nearestOpenEnds({kOrigin, kPi / 2}), (std::vector<int>{4, 7, 5, 9}));
  EXPECT_EQ(knot.findTangleEnds({{kOrigin, 0}, {{9, 9, 0}, 0}}).size(), 2u);
  knot.filaments.pop_back();
  knot.filaments.pop_back();
  EXPECT_EQ(knot.nearestOpenEnds({{-5, -5, 0}, 0}), (std::vector<int>{3, 4}));
  // Only two open ends are left, too few for the four of a tangle.
  EXPECT_TRUE(knot.findTangleEnds({{kOrigin, 0}}).empty());
}

TEST_F(Knots, RefineKeepsTheCurve) {
  append_component({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}}, true);
  append_component({{0, 0, 5}, {3, 0, 5}}, false);
  type("refine 3");
  EXPECT_EQ(configuration(), "12c:3o");
  // Each edge became three, so bead 3 is the corner (4, 0, 0) and bead 4 lies a third of the way
  // up the side of length 2.
  EXPECT_NEAR(link.position[4].x, 4, 1e-12);
  EXPECT_NEAR(link.position[4].y, 2. / 3, 1e-12);

  // An open filament has one bead more than edges. The 75 edges of length 0.2 are shared out as 60
  // and 15, which takes 60 + 16 = 76 beads.
  type("refine nbeads 76");  // 75 edges for a length of 12 + 3
  EXPECT_EQ(configuration(), "60c:15o");
  for_each_cylinder(
      [](int b, int) { EXPECT_NEAR(vec_dist(link.position[b], link.position[link.next[b]]), 0.2, 1e-9); });
  EXPECT_EQ(link.position[75], (Vector3{3, 0, 5}));

  type("refine length 1");
  EXPECT_EQ(configuration(), "12c:3o");
  type("split cyl 0 5;refine equilateral");
  EXPECT_EQ(configuration(), "16c:4o");
  EXPECT_EQ(type("refine nbeads 3"), "*** too few edges!\n");
  EXPECT_EQ(configuration(), "16c:4o");
  EXPECT_NE(type("refine 2000000000").find("too many beads"), std::string::npos);
  // The refused refinements left no step of their own, so this takes back the whole line with
  // `split` and `equilateral`.
  type("undo");
  EXPECT_EQ(configuration(), "12c:3o");
}

TEST_F(Knots, DuplicatesTakeEverythingWithThem) {
  EXPECT_EQ(type("dup"), "*** duplicate: nothing to duplicate\n");
  append_component({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, true);
  append_component({{0, 0, 0}, {1, 0, 0}}, false);
  link.component[1].name = "rod";
  link.component[1].radius = 0.5;
  // The rod has beads 3 and 4 and its copy 5 and 6. The mass of bead 4 must reappear at 6, whose x
  // is 1 + 10.
  type("dofx=10;rmass 4 0;duplicate last");
  EXPECT_EQ(configuration(), "3c:1o:1o");
  EXPECT_EQ(link.rmass[6], 0);
  EXPECT_EQ(link.component[2].name, "rod");
  EXPECT_EQ(link.component[2].radius, 0.5);
  EXPECT_EQ(link.position[6].x, 11);
  // After copying the three components, the repeated command adds two more triangles. One `undo`
  // takes back the whole line.
  type("dup all;#2 dupl");
  EXPECT_EQ(configuration(), "3c:1o:1o:3c:1o:1o:3c:3c");
  type("undo");
  EXPECT_EQ(configuration(), "3c:1o:1o");
}

TEST_F(Knots, TheSumOfTwoKnotsIsOneKnot) {
  for (const char* turn : {"", "rotate z 50;", "reflect y;"}) {
    type("torus 2 3 60;save a.k;" + std::string(turn) + "load osum a.k");
    EXPECT_EQ(configuration(), "120c");
    // A trefoil has 3 crossings, so 6 means that joining the two added none, however the first was
    // turned.
    EXPECT_EQ(xing_count(), 6) << turn;
  }
}

}  // namespace
}  // namespace vortikal
