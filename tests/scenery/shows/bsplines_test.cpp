/*
 * Tests B-splines from their definition to the link. Curves enter the global list splines through
 * bspline_create or an obj file, and spline eval or eqeval turns them into a component. A clamped
 * cubic, whose values follow from the Bezier formula, is the reference for the evaluation, the
 * loaded file and the beads. Refused curves and files must leave the list empty.
 */
#include "scenery/shows/bsplines.h"

#include "core/link.h"
#include "support/session.h"

namespace vortikal {
namespace {

// The list and the link are global, and one test turns centring off, so the destructor turns it on
// again.
class Splines : public Session {
 protected:
  Splines() { type("spline init; delete all"); }
  ~Splines() override { type("spline init; spline centre on; delete all"); }
};

// A cubic with four control points and clamped knots is a Bezier curve.
const BSpline kBezier{"arc", 3,    {{0, 0, 0}, {0, 3, 0}, {3, 3, 0}, {3, 0, 0}}, {0, 0, 0, 0, 1, 1, 1, 1}, 0, 1,
                      {},    false};
// Both curv and parm run on over a line ending in a backslash, so the reader has to join lines.
// The first two numbers of curv are the range, and the rest are vertex indices counted from 1.
const char* const kCurve =
    "v 0 0 0\nv 0 3 0\nv 3 3 0\nv 3 0 0\ncstype bspline\ndeg 3\n"
    "curv 0 1 1 2 \\\n3 4\nparm u 0 0 0 0 \\\n 1 1 1 1\nend\n";

TEST_F(Splines, FollowTheBezierFormula) {
  for (const double t : {0.0, 0.25, 0.5, 0.9}) {
    const double s = 1 - t;
    // Bernstein weights times the control points; for t = 0.5 this gives (1.5, 2.25, 0).
    const Vector3 expected{9 * s * t * t + 3 * t * t * t, 9 * s * s * t + 9 * s * t * t, 0};
    EXPECT_LT(vec_dist(bspline_eval(kBezier, t), expected), 1e-12) << t;
  }
}

TEST_F(Splines, BecomeComponents) {
  bspline_create(kBezier);
  EXPECT_TRUE(type("spline list").starts_with("arc: deg 3, tMin 0.000000, tMax 1.000000, #cps 4, #knots 8, open\n"));
  // Centring would move the beads away from the curve's own coordinates, which are compared below.
  type("spline centre off; spline eval 4");
  // Four values of t, 0, 1/3, 2/3 and 1, make three beads, since an open component leaves out the
  // last one. With three values only two beads would remain, which is refused and keeps the old
  // link.
  ASSERT_EQ(link.bead_count, 3);
  EXPECT_FALSE(link.component[0].closed);
  EXPECT_LT(vec_dist(link.position[1], bspline_eval(kBezier, 1 / 3.0)), 1e-12);
  EXPECT_EQ(type("spline eval 3"), "*** too few beads\n");
  EXPECT_EQ(link.bead_count, 3);

  type("spline eqeval 50");
  // 50 points are 49 equal steps along the curve; chords are a little shorter than arcs, hence the
  // tolerance.
  const double step = spline_length(kBezier) / 49;
  for (int i = 1; i < link.bead_count; ++i)
    EXPECT_NEAR(vec_dist(link.position[i - 1], link.position[i]), step, 0.01 * step);
  EXPECT_NEAR(link.bead_count, 49, 1);

  type("spline init");
  BSpline round = kBezier;
  round.knots = {0, 1, 2, 3, 4, 5, 6, 7};
  // With degree 3 and four control points, evenly spaced knots define the curve only from knot 3
  // to knot 4. It comes out closed here, so all four points become beads.
  round.t_min = 3, round.t_max = 4;
  bspline_create(round);
  type("spline eval 4");
  EXPECT_EQ(link.bead_count, 4);
  EXPECT_TRUE(link.component[0].closed);
}

// Each copy breaks one rule: the range must end within the knots, knots must not descend, and
// there must be points + degree + 1 knots, here 4 + 3 + 1 = 8.
TEST_F(Splines, MustBeSound) {
  BSpline bad = kBezier;
  bad.t_max = 1.5;
  EXPECT_FALSE(bspline_create(bad));
  bad = kBezier;
  bad.knots[4] = -1;
  EXPECT_FALSE(bspline_create(bad));
  bad = kBezier;
  bad.points.pop_back();
  EXPECT_FALSE(bspline_create(bad));
  EXPECT_TRUE(splines.empty());
}

TEST_F(Splines, ComeFromObjFiles) {
  write_file("one.obj", kCurve);
  write_file("twin.obj", std::string(kCurve) + kCurve);
  EXPECT_EQ(type("spline load one"),
            "open degree 3 bspline `one' with 4 control points added\n"
            "bspline read from `one.obj' (n = 3, K = 3, q = 7)\n");
  EXPECT_LT(vec_dist(bspline_eval(splines[0], 0.5), bspline_eval(kBezier, 0.5)), 1e-12);
  EXPECT_TRUE(type("spline -c").starts_with("curv [0] = 1\n"));
  type("spline load twin");
  ASSERT_EQ(splines.size(), 3u);
  // Several curves in one file get the file's name with a number, while a single one gets the
  // plain name.
  EXPECT_EQ(splines[1].name + splines[2].name, "twin-1twin-2");
  EXPECT_EQ(type("spline delete twin-1; spline delete twin-1"),
            "spline `twin-1' deleted\n*** no spline with name `twin-1' found\n");
}

TEST_F(Splines, TellWhatIsWrongWithAFile) {
  // The degree is left out on purpose, so that the first case lacks nothing else.
  const std::string vertices = "v 0 0 0\nv 0 3 0\nv 3 3 0\nv 3 0 0\ncstype bspline\n";
  const std::pair<std::string, const char*> cases[] = {
      {vertices + "curv 0 1 1 2 3 4\nparm u 0 0 0 0 1 1 1 1\nend\n", "something missing from file `bad.obj'\n"},
      {vertices + "deg 6\n", "can't handle degree 6 curves\n"},
      {vertices + "deg 3\ncurv 0 1 1 2 3 5\nparm u 0 0 0 0 1 1 1 1\nend\n", "vertex index (5) out of range\n"},
      {vertices + "deg 3\ncurv 0 1\nparm u 0 0 0 0\nend\n", "*** too few control points (0)\n"},
      {vertices, "something missing from file `bad.obj'\n"},
      {"cstype bezier\n", "unknown curve type, must be bspline\n"},
      {"v 1 2\n", "bad vertex data on line 1\n"},
  };
  for (const auto& [content, answer] : cases) {
    write_file("bad.obj", content);
    EXPECT_EQ(type("spline load bad"), answer);
  }
  EXPECT_EQ(type("spline maxsize 9"), "*** absurd value of 9 for maximum size\n");
  EXPECT_TRUE(splines.empty());
}

}  // namespace
}  // namespace vortikal
