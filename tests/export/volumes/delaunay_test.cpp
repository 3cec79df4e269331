/*
 * Tests triangulations of points in the plane by properties that hold for any correct answer, and
 * then the command built on them. The first case takes random, regular and circular sets of points
 * and checks orientation, empty circles and the number of triangles. The others type commands,
 * whose counts follow from the same formula. Line widths and modes outlast a command, so the
 * fixture puts them back.
 */
#include "export/volumes/delaunay.h"

#include <cmath>
#include <map>

#include "core/link.h"
#include "core/numbers.h"
#include "support/session.h"

namespace vortikal {

namespace {

// The sign tells the sense of rotation: (0,0), (1,0), (0,1) give 1, and with two of them swapped
// -1. The z coordinate has no influence.
double twice_area(const Vector3& a, const Vector3& b, const Vector3& c) {
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

}  // namespace

TEST(Delaunay, NoCircleHoldsAPointAndTheHullIsFilled) {
  const auto random = [](int) { return Vector3{random_uniform(), random_uniform(), random_uniform()}; };
  const auto lattice = [](int i) { return Vector3{double(i % 15), double(i / 15), 0}; };
  const auto circle = [](int i) { return Vector3{std::cos(i), std::sin(i), 0}; };
  // The lattice has many sets of four points on one circle, and in the last set all points share
  // one, so several triangulations are right and ties must not upset the result.
  for (const std::function<Vector3(int)>& place : {std::function<Vector3(int)>(random), {lattice}, {circle}}) {
    std::vector<Vector3> points;
    for (int i = 0; i < 225; ++i) points.push_back(place(i));
    // The copy must not add triangles, so the count below still uses 225 points.
    points.push_back(points[7]);  // two at one place
    const std::vector<Triangle> triangles = delaunay_triangles(points);
    std::map<std::pair<int, int>, int> sides;
    double worst = 0;
    for (const Triangle& t : triangles) {
      const Vector3 &a = points[t[0]], &b = points[t[1]], &c = points[t[2]];
      ASSERT_GT(twice_area(a, b, c), 0);
      // The smaller index comes first, so the two triangles beside an edge count the same key; a
      // side of the hull is counted once.
      for (int i = 0; i < 3; ++i) ++sides[std::minmax(t[i], t[(i + 1) % 3])];
      for (const Vector3& p : points) {
        // The determinant that is positive inside the circle.
        const auto lift = [&](const Vector3& q) {
          const double x = q.x - p.x, y = q.y - p.y;
          return Vector3{x, y, x * x + y * y};
        };
        // Corners of the triangle itself give about 0, and so do other points on its circle, which
        // the tolerance lets pass.
        worst = std::max(worst, vec_dot(lift(a), vec_cross(lift(b), lift(c))));
      }
    }
    EXPECT_LT(worst, 1e-6);
    // Euler: with h sides on the hull, n points have 2 n - h - 2 triangles.
    const auto hull = std::count_if(sides.begin(), sides.end(), [](const auto& side) { return side.second == 1; });
    // The lattice has 56 sides on its hull, so 450 - 56 - 2 = 392 triangles, two for each of its
    // 14 * 14 squares.
    EXPECT_EQ(triangles.size(), std::size_t(2 * 225 - hull - 2));
  }
  EXPECT_TRUE(delaunay_triangles({{0, 0, 0}, {1, 0, 0}}).empty());
  // These lie on a line as seen from above; their different heights don't help.
  EXPECT_TRUE(delaunay_triangles({{0, 0, 0}, {1, 1, 5}, {2, 2, 0}, {3, 3, 1}}).empty());
  EXPECT_EQ(delaunay_to_voronoi({{0, 0, 0}, {1e-6, 0, 0}, {0, 1e-6, 0}}, {{0, 1, 2}}).edges.size(), 3u) << "tiny";
}

class DelaunayCommand : public Session {
 protected:
  ~DelaunayCommand() override { type("delaunay mode d\ndelaunay lw 1\ndelaunay vedge 0 5\nreset all"); }
};

TEST_F(DelaunayCommand, TrianglesAreExportedAndSettingsKept) {
  type("unknot 12 10");
  EXPECT_EQ(type("delaunay objout"), "mult is 1.000000\nnumber of triangles is 10\nexported to `del.obj'\n");
  const std::string file = read_file("del.obj");
  // One line for each of the 12 points and the 10 triangles.
  EXPECT_EQ(std::count(file.begin(), file.end(), '\n'), 22);
  // There are 100 points, all on the border of a pentagon: 200 - 100 - 2 = 98.
  EXPECT_NE(type("unknot 5; refine 20; delaunay objout").find("is 98\n"), std::string::npos)
      << "none of points in line";
  EXPECT_NE(type("line 0.1 0.2 0.3 1.7 3.3 0; delaunay objout").find("operation failed"), std::string::npos);
  EXPECT_EQ(
      type("delaunay mode vd\ndelaunay mode 0\ndelaunay mode x\ndelaunay vedge 7\ndelaunay lw 2 v\ndelaunay lw -3"),
      "delaunay / voronoi mode set to `dv'\n*** bad value `0'\n*** unrecognized option `x'\n"
      "0.000000 < voronoi edge length < 7.000000\ndelaunay lw = 1.0, voronoi lw = 2.0\n"
      "*** line width must be positive, not something like -3.000000\n");
  // The three centres, two edges between them and five to the hull.
  const std::string example = type("delaunay voronoi");
  EXPECT_TRUE(example.starts_with("Voronoi vertices (3):\n  (0.5, 0.24375)\n")) << example;
  EXPECT_NE(example.find("Voronoi edges (7):\n"), std::string::npos);
  type("delete all");
  EXPECT_EQ(type("delaunay objout no"), "*** operation failed for reasons unknown (but time will tell)\n");
}

}  // namespace vortikal
