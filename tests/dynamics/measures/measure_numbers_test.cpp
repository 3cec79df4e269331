/*
 * Checks measures of length, shape, entanglement and energy against values that follow from
 * geometry, and against each other. Most tests put a polygon or a torus knot into the one shared
 * link, then call a measure directly or type its command and compare the text. Others apply
 * changes that must not matter, such as turning or repeating beads, and run every listed command
 * on empty, tiny, degenerate and huge links. The last one follows measures into the rows of a data
 * file.
 */
#include <cmath>

#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "dynamics/measures/crossing_measures.h"
#include "dynamics/measures/energy.h"
#include "dynamics/measures/principal_axes.h"
#include "dynamics/measures/shape_measures.h"
#include "knotio/objects/scene.h"
#include "support/session.h"

namespace vortikal {

class Measures : public Session {
 protected:
  // The tests below change these settings. Putting them back here keeps one test from deciding the
  // answers of the next, even if it fails halfway.
  ~Measures() override { type("energy model MD\nenergy format \"E = %f\"\nlnknum method old\ndata average 0"); }

  // Adds a closed ring of n beads, counterclockwise in a plane of constant z. The edges have
  // length 2 * radius * sin(pi / n), on which the expected values below rest.
  static void add_polygon(int n, double radius = 1, Vector3 centre = {}) {
    std::vector<Vector3> points;
    for (int i = 0; i < n; ++i)
      points.push_back(centre + radius * Vector3{std::cos(2 * kPi * i / n), std::sin(2 * kPi * i / n), 0});
    ASSERT_TRUE(append_component(points, true));
  }
  static void add(const std::vector<Vector3>& points, bool closed) { ASSERT_TRUE(append_component(points, closed)); }
};

TEST_F(Measures, RegularPolygons) {
  for (int n : {5, 6, 12, 18, 40, 300}) {
    // Components are appended, so without this the second polygon would join the first.
    clear_link();
    add_polygon(n);
    // For n = 6 the perimeter is 12 * sin(30 degrees) = 6 and each inner angle is 180 - 60 = 120
    // degrees. All beads lie at distance 1 from the centre, so the radius of gyration is 1 for
    // every n.
    EXPECT_NEAR(knot_total_length(), 2 * n * std::sin(kPi / n), 1e-9);
    EXPECT_NEAR(bead_angle(1), 180 - 360.0 / n, 1e-9);
    EXPECT_NEAR(component_rog(0), 1, 1e-9);
    EXPECT_NEAR(component_edge_stats(0).ratio, 1, 1e-9);
    EXPECT_NEAR(closest_cylinder_pair().distance, 2 * std::sin(kPi / n), 1e-9);  // two edges with one between them
    EXPECT_NEAR(acn_exact(), 0, 1e-9);  // a plane curve crosses itself from no direction
    type("energy model MDnorm");
    // The normalized energy of a regular polygon is nearly zero. The tolerance is wider for 300
    // beads.
    EXPECT_NEAR(link_energy(), 0, n > 200 ? 0.5 : 0.05) << n;
  }
}

TEST_F(Measures, EntanglementAgreesInAllWays) {
  type("torus 2 5");
  // `last_space_writhe` hands out what the measure just before it found, so the order of these two
  // must stay. The same holds after `acn_sgauss` below.
  const double acn = acn_exact(), writhe = last_space_writhe();
  EXPECT_NEAR(acn_sgauss(8), acn, 0.001 * acn);
  EXPECT_NEAR(last_space_writhe(), writhe, 0.01);
  EXPECT_NEAR(acn_brute_force(4000), acn, 0.1);
  // A mirror image has the opposite writhe. The average crossing number ignores signs and does not
  // depend on size, so it survives both the reflection and the scaling.
  type("reflect z");
  EXPECT_NEAR(space_writhe_exact(), -writhe, 1e-9);
  type("scale 3");
  EXPECT_NEAR(acn_exact(), acn, 1e-9);
  EXPECT_EQ(max_plane_intersections(kAxisZ), 10);  // five waves
  EXPECT_GE(average_bridge_number(300), 2);        // a knot has two bridges from everywhere
  const double one = acn_sgauss(7);
  type("duplicate 0");  // at the same place, where each copy sees the other as itself
  EXPECT_GT(acn_sgauss_intercomponent(7), one);
  EXPECT_EQ(std::ranges::count(type("acn isgauss 2\nacn check"), '\n'), 2);
}

TEST_F(Measures, EntanglementIsThatOfThePolygonHoweverItIsGiven) {
  // A fixed seed makes the random polygon the same in each run.
  seed_random(3);
  for (const char* polygon : {"torus 2 3 12", "load mscl/8.19", "load mscl/6.3.2", "random uniform 40 5", "hedgehog 60",
                              "line from 1 2 3 to 7.1 -3.3 9.7 beads 30"}) {
    type(polygon);
    // The wanted values are taken once for each polygon, and the changes below pile up on it. Each
    // leaves the curve the same up to place, turn and size, so neither number may move.
    const Entanglement wanted = acn_writhe_exact();
    for (const char* change :
         {"about x 33", "split 0.7", "repeat", "translate 30 -70 11", "about y 71", "scale 1e-4"}) {
      if (change == std::string("repeat")) {
        Knot knot = knot_from_scene();
        std::vector<Vector3>& points = knot.filaments[0].points;
        // Doubles a bead, which gives an edge of length zero. The explicit copy is made before the
        // insertion moves the elements. In a closed strand the first bead is also repeated at the
        // end, as files often give it.
        points.insert(points.begin() + 3, Vector3(points[3]));
        if (knot.filaments[0].closed) points.push_back(points[0]);
        knot_to_scene(knot);
      } else {
        type(change);
      }
      EXPECT_NEAR(acn_exact(), wanted.acn, 1e-9) << polygon << ", " << change;
      EXPECT_NEAR(last_space_writhe(), wanted.space_writhe, 1e-9) << polygon << ", " << change;
    }
  }
  // Scaling changes every distance but must not change even the printed digits.
  EXPECT_EQ(type("torus 2 3\nenergy"), type("torus 2 3\nscale 0.0001\nenergy")) << "it has no unit";
}

// The two strands of torus 2 6 cross six times with sign -1, and half of that sum is -3. Motion,
// turning and the other method must all give it, and a reflection turns it into 3.
TEST_F(Measures, LinkingNumbersAreInvariants) {
  type("torus 2 6");
  const std::string linking = "linking number of #0 with #1 is -3\n";
  for (const char* change : {"", "go 50", "rotate x 77", "rotate y 31", "lnknum method new"}) {
    type(change);
    EXPECT_EQ(type("lnknum 0 1").substr(0, linking.size()), linking) << change;
  }
  // The loop above ends with the new method, so the old one is chosen again for this answer.
  type("lnknum method old\nreflect z");
  EXPECT_EQ(type("lnknum ?").substr(0, 15), "0, 1: 3.000000\n");
}

struct LineCase {
  const char* lines;
  const char* answer;
};
std::ostream& operator<<(std::ostream& out, const LineCase& c) {
  return out << c.lines;
}
class MeasureLines : public Measures, public ::testing::WithParamInterface<LineCase> {};

// On a square with corners (0, 0, 0), (2, 0, 0), (2, 2, 0), (0, 2, 0) and beads in the middle of its sides, and an open
// strand from (5, 0, 0) to (5, 0, 3).
TEST_P(MeasureLines, Answer) {
  // The order of the two calls sets the numbers in the expected text: the square has beads 0 to 7
  // and the strand beads 8 to 10.
  add({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {2, 2, 0}, {1, 2, 0}, {0, 2, 0}, {0, 1, 0}}, true);
  add({{5, 0, 0}, {5, 0, 1}, {5, 0, 3}}, false);
  const std::string answer = type(GetParam().lines);
  EXPECT_EQ(answer, GetParam().answer);
}
// Most answers can be worked out by hand. The square has four angles of 90 and four of 180
// degrees, mean 135. Its squared distances from the centre are 2 at corners and 1 between them,
// and the root of the mean 1.5 is 1.224745. The centre of all 11 beads has x = (8 + 15) / 11 =
// 2.090909 and z = 4 / 11 = 0.363636. The strand has edges of 1 and 2, mean 1.5.
INSTANTIATE_TEST_SUITE_P(
    All, MeasureLines,
    ::testing::Values(
        LineCase{"angle 0",
                 "#0: min 90.000000 (7<--0-->1) max 180.000000 (0<--1-->2)  max/min 2.000000  aver 135.000000\n"},
        LineCase{"angle short\nangle 1\nangle turning short\nangle turning",
                 "using short form\n1 180.000000 9 180.000000 9 1.000000 180.000000\n"
                 "computing turning angle\nusing long form\ncomputing internal angle\n"},
        LineCase{
            "length 1",
            "Length in short direction = 5.654867\n"
            "#1: Nb 3 tot 3.000000 aspect 0.53 min 1.000000 (8) max 2.000000 (9) max/min 2.000000 aver 1.500000\n"},
        LineCase{"thickness", "thickness = 1.000000 (from 2 to 0)\n"},
        LineCase{"thickness alt", "alt thickness = 3.000000 (from 8 to 1)\n"},
        LineCase{"distance", "minimum distance is 1.000000 between cylinder 0 and cylinder 2\n"},
        LineCase{"dist all", "minimum distance is 3.000000 between cylinder 1 and cylinder 8 (different components)\n"},
        LineCase{"othickness", "*** Only implemented for one component knots.\n"},
        LineCase{"rog", "1.224745 1.247219 \n"}, LineCase{"cofm cx", "2.090909 0.727273 0.363636 \n"},
        LineCase{"xing\nwrithe", "0\nwrithe is 0\n"},
        LineCase{"info -full ibfloLRe", "0 8 0 7 c 8.000000 4 2 2 0 0 \n1 3 8 10 o 3.000000 0 1022 0 0 0 \n"},
        LineCase{"info -full i 1\ninfo -full ix", "1 \n*** unknown option `x' (3)\n"},
        LineCase{"info s", "2 11 12 33 396 0 5 0 2 0 3 2.091 0.7273 0.3636 3.993 30\n"},
        LineCase{"cominf -bends 1 9",
                 "8 5.000000 0.000000 0.000000 0.000000 0.000000 -1.000000\n"
                 "10 5.000000 0.000000 3.000000 0.000000 0.000000 1.000000\n"},
        LineCase{"stats pierce 1.5", "knot pierces a sphere of radius 1.500000 2 times\n"},
        LineCase{"name 1 12\nname 1 all\nname -5 a\nname 1 Loop\nname auto \"x%s\"\nname auto \"ring%02d\"",
                 "*** name `12' is not alphabetic, please choose another name\n"
                 "*** name `all' is reserved, please choose another name\n"
                 "*** bad value (-5) for component number\ncomponent #1 named `Loop'\n"
                 "*** bad format `x%s' for names, it takes one integer\n"
                 "component #0 named `ring00'\ncomponent #1 named `ring01'\n"},
        LineCase{"energy format \"%s\"\nenergy model size\nenergy format \"E=%.3f\"\nenergy\nenergy -TeX",
                 "energy format string set to >%s<\nE = 6.164414\n"
                 "energy format string set to >E=%.3f<\nE=6.164\nE_{MD} = 6.2\n"}));

TEST_F(Measures, EnergyModels) {
  add({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {2, 2, 0}, {1, 2, 0}, {0, 2, 0}, {0, 1, 0}}, true);
  add({{5, 0, 0}, {5, 0, 1}, {5, 0, 3}}, false);
  const std::pair<const char*, double> cases[] = {{"nb", 11},
                                                  {"ncomps", 2},
                                                  {"s", 12},
                                                  {"m", std::sqrt(26)},
                                                  {"cubic", 0},
                                                  {"turn", 4},  // no bend at an open end
                                                  {"length", 8 * 0.4 + 0.4 + 0.6 + 1.6},
                                                  {"athick", 1},
                                                  {"thickness", 11}};
  // The model chosen by `energy model` stays in force until the next one, and `link_energy`
  // computes by it. The link itself is the same for all cases: `turn` finds its four square
  // corners, while the straight strand adds nothing.
  for (const auto& [model, energy] : cases) {
    type(std::string("energy model ") + model);
    EXPECT_NEAR(link_energy(), energy, 1e-9) << model;
  }
  type("energy model turn\nreset all\ntorus 2 3 8");
  EXPECT_EQ(link_energy(), 8);
  // The cut would change the number of beads. An estimate that came out slightly too high would
  // take it, so the condition needs an accurate value.
  type("if acn > 4.53 \"cut x 0\"");  // it has 4.5297
  EXPECT_EQ(link.bead_count, 8);
  type("energy model nbeads\nenergy model angMD 0 0 x 1");
  EXPECT_EQ(link_energy(), 8) << "a refused model leaves the one before";
  // Three values are one too few, and the complaint must be the first thing printed.
  EXPECT_EQ(type("energy model angMD 0 0 1\nenergy model nothing").substr(0, 22), "*** needs four values\n");
}

// Most of this test compares nothing. It passes if every command and energy model comes to an end
// on links that have no beads, no extent or coordinates near the limit of a double.
TEST_F(Measures, SmallAndLargeLinksAreSafe) {
  const char* const lines =
      "acn\nacn bf 3\nacn check\nabn 3\nxing\ncrossing list\nwrithe\nlnknum\nlnknum 0 1\ndowker\ngauss\nangle\nlength\n"
      "thickness\nthickness alt\nthickness full\nted\ndistance\ndist all\nothickness\neqmeasure\nrog\nrog 1\ncofm "
      "cuvw\n"
      "info\ninfo short\ninfo -full ibmsvchrfloLRe\ninfo -span\ncoords\ncominf bends\nstats pierce\nstats octant\n"
      "if xings \"info\"\nsunny";
  const char* const models[] = {"MD",    "MDnorm", "MDold",  "MDhu",      "shortest",   "size", "symm",      "maxmin",
                                "angle", "turn",   "length", "thickness", "ithickness", "eek",  "avxingnum", "cubic"};
  auto run_all = [&] {
    type(lines);
    for (const char* model : models) type(std::string("energy model ") + model);
  };
  // The link is still empty here.
  run_all();
  for (int beads : {1, 2, 3}) {
    for (bool closed : {false, true}) {
      clear_link();
      // All beads share one point, so every edge has length zero and directions and angles are
      // undefined. A closed component of one or two beads is tried as well.
      add(std::vector<Vector3>(beads, {1, 2, 3}), closed);
      run_all();
      // Now the beads lie apart on a parabola, at (0, 0), (1, 1) and (2, 4), so the same few beads
      // are tried with real edges.
      for (int i = 0; i < beads; ++i) link.position[i] = {double(i), double(i * i), 1};
      run_all();
    }
  }
  clear_link();
  // The triangles have radius 1 and stand 3 apart, so none overlaps its neighbour. Hence linking
  // numbers and writhe are 0, however many components there are.
  for (int i = 0; i < 300; ++i) add_polygon(3, 1, {3.0 * i, 0, 0.1 * i});
  type(lines);
  EXPECT_EQ(type("lnknum"), "total linking numbers are 0 (signed) and 0 (unsigned)\nwrithe is 0\n");
  // The square of such a coordinate exceeds the range of a double, so lengths and products may
  // become infinite or nan. The commands must cope with that.
  type("torus 2 3 20\nscale 1e308");
  type(lines);
}

TEST_F(Measures, PrincipalAxesOfASquare) {
  add({{1, 1, 0}, {-1, 1, 0}, {-1, -1, 0}, {1, -1, 0}}, true);
  // For four beads at (+-1, +-1, 0) the moments of inertia are 4 about x, 4 about y and 8 about z.
  // The largest axis is thus z with a ratio of 8 / 4 = 2, and the tie between x and y goes to x.
  const PrincipalAxes axes = align_knot_principal_axes();
  EXPECT_EQ(axes.largest, kAxisZ);
  EXPECT_EQ(axes.middle, kAxisX);
  EXPECT_EQ(axes.ratio, 2);
  // The upper block has the eigenvalues 1 and 3 and the last one is 7. Their product 21 is the
  // determinant and does not depend on the order in which they are returned.
  const Eigensystem system = jacobi_eigen({{2, 1, 0}, {1, 2, 0}, {0, 0, 7}});
  EXPECT_TRUE(system.converged);
  EXPECT_NEAR(system.values[0] * system.values[1] * system.values[2], 21, 1e-12);
}

TEST_F(Measures, PiercingsAreLocated) {
  // The strand leaves the unit sphere at x = 1 and comes back through the same point on its second
  // edge. The point is therefore listed twice, and the count is 3.
  add({{-2, 0, 0}, {2, 0, 0}, {0.5, 0, 0}}, false);
  EXPECT_EQ(type("stats pierce 1 out.txt"),
            "knot pierces a sphere of radius 1.000000 3 times\nintersection locations written to `out.txt'\n");
  EXPECT_EQ(read_file("out.txt"),
            "-1.000000 0.000000 0.000000\n1.000000 0.000000 0.000000\n1.000000 0.000000 0.000000\n");
  EXPECT_EQ(type("stats octant 100"), "no points outside radius 100.000000\n");
}

TEST_F(Measures, DataRowsGetWhatMeasuresFind) {
  type("torus 2 4\nwrithe");
  // An unknown field refuses the whole format.
  EXPECT_EQ(type("data format /#\\t/w\\t/F\\t/d/Z"), "*** unknown data field `Z'\n");
  EXPECT_EQ(type("data open t.txt\ndata format /#\\t/w\\t/F\\t/d"),
            "data will be written to file `t.txt'\ncurrent data format is `/#\\t/w\\t/F\\t/d'\n");
  // Two full rows are written, the second under trial number 10, before averaging begins with a
  // new format.
  type("data header\nwrithe\nlnknum\ndowker\ndata\ndata trial 10\ndata -n\ndata average 1\ndata format /a");
  type("acn\ndata +\nacn\ndata +\ndata");
  EXPECT_EQ(type("data close"), "3 data records written to file `t.txt' (averages)\n");
  // Two rows and the one average make the three records reported; the header is not counted. The
  // four crossings of torus 2 4 give writhe -4 and linking number -2. The link does not change
  // between the two `acn`, so their mean equals a single exact value.
  EXPECT_EQ(read_file("t.txt"),
            "Trial\tWrithe\tLinking Numbers\tDT code\n"
            "1\t-4\t 0  -2  0\t-8 -6 |-2 -4 \n10\t-4\t 0  -2  0\t-8 -6 |-2 -4 " +
                text_printf("%f\n", acn_exact()));
}

}  // namespace vortikal
