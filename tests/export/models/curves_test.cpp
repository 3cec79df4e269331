// Smooth patches and lines along the tube.

#include <cmath>
#include <sstream>

#include "core/link.h"
#include "core/numbers.h"
#include "support/session.h"
#include "support/solid.h"

namespace vortikal {

namespace {

/// The 16 points of each patch of a scene.
std::vector<std::vector<Vector3>> read_patches(const std::string& scene) {
  // Each "#declare knot" line starts a patch, and each later line with a '<' adds one point to it,
  // taken from the first vector on that line. Lines before the first patch and transforms are
  // skipped.
  std::vector<std::vector<Vector3>> patches;
  std::istringstream lines(scene);
  for (std::string line; std::getline(lines, line);) {
    if (line.starts_with("#declare knot")) patches.emplace_back();
    const std::size_t open = line.find('<');
    if (open == std::string::npos || patches.empty() || line.find("transform") != std::string::npos) continue;
    char comma;
    std::istringstream words(line.substr(open + 1));
    Vector3& p = patches.back().emplace_back();
    words >> p.x >> comma >> p.y >> comma >> p.z;
  }
  return patches;
}

std::vector<Vector3> read_points(const std::string& text) {
  std::vector<Vector3> points;
  std::istringstream words(text);
  // Stops at the first thing that isn't a number. An incomplete triple at the end is dropped.
  for (Vector3 p; words >> p.x >> p.y >> p.z;) points.push_back(p);
  return points;
}

}  // namespace

class CurveExport : public Session {
 protected:
  CurveExport() { type("unknot 20 10\nncurve=3\nnsegments=12\ncyl-rad=0.7"); }
  ~CurveExport() override { type("reset all"); }
};

TEST_F(CurveExport, PatchesMeetSmoothly) {
  for (const char* plane : {"bezplane=0", "bezplane=1"}) {
    type(plane);
    type("povray a");
    const auto patches = read_patches(read_file("a.pov"));
    // 20 beads with 3 steps each make 60 patches along the tube, times 12 segments around it.
    ASSERT_EQ(patches.size(), 720u);
    Solid corners;
    for (int i = 0; i < 720; ++i) {
      // Patches are stored in rows of 60 along the tube, and both directions wrap. For i = 119 the
      // next one along is 60, and for i = 700 the next one around is 40.
      const auto &here = patches[i], &along = patches[i / 60 * 60 + (i + 1) % 60], &around = patches[(i + 60) % 720];
      ASSERT_EQ(here.size(), 16u);
      corners.add_face({here[0], here[3], here[15], here[12]});
      for (int k = 0; k < 4; ++k) {
        // The 16 points are a grid of four rows. The last row must be the first row of the next
        // patch along, and the last column the first column of the next patch around, exactly and
        // not just nearly.
        EXPECT_EQ(here[12 + k], along[k]);
        EXPECT_EQ(here[4 * k + 3], around[4 * k]);
        // Over the border the handles go straight on.
        const Vector3 in = here[12 + k] - here[8 + k], out = along[4 + k] - along[k];
        // Only the handles at the corners are compared. The cross product of unit vectors is the
        // sine of the angle between them, so it vanishes when they are parallel.
        if (k % 3 == 0) {
          EXPECT_LT(vec_length(vec_cross(vec_unit(in), vec_unit(out))), 1e-3);
        }
      }
    }
    EXPECT_TRUE(corners.closed());
    // The flat faces between the corners form a tube with twelve sides. A regular polygon of
    // twelve sides and radius r has the area 3 r², hence 3 * 0.49 instead of pi * 0.49.
    EXPECT_NEAR(corners.volume() / (3 * 0.49 * 2 * kPi * 10), 1, 0.03);
  }
  EXPECT_EQ(type("povray skip 2 3 4 5"), "Bezier patch hsize = 2, vsize = 3, hskip = 4, vskip = 5.\n");
  type("torus 2 4 40");
  EXPECT_EQ(type("povray b"), "*** this commands only works for one component knots\n");
  EXPECT_EQ(read_file("b.pov"), "");
}

TEST_F(CurveExport, PathsFollowOnePlaceOfTheRings) {
  type("kpath p 3 ncur\npdxf q 0 2");
  const std::vector<Vector3> points = read_points(read_file("p"));
  ASSERT_EQ(points.size(), 20u);
  for (const Vector3& p : points) {
    // Distance from the circle of radius 10 in the xy plane: a point at (10.7, 0, 0) gives 0.7,
    // the radius of the tube.
    const double from_axis = std::hypot(std::hypot(p.x, p.y) - 10, p.z);
    EXPECT_NEAR(from_axis, 0.7, 0.15);
  }
  const std::string dxf = read_file("q.dxf");
  std::size_t vertices = 0;
  // Stepping on by one after each match keeps find from returning the same place forever.
  for (std::size_t at = 0; (at = dxf.find("VERTEX\n", at)) != std::string::npos; ++at) ++vertices;
  // Every second one of the 20 * 3 = 60 rings.
  EXPECT_EQ(vertices, 30u);
  EXPECT_TRUE(dxf.ends_with("SEQEND\n  8\n0\n  0\nENDSEC\n  0\nEOF\n"));
  EXPECT_EQ(type("pdxf q 0 0"), "*** Skip value must be positive.\n");
  // The refused command must leave the earlier file as it was.
  EXPECT_EQ(read_file("q.dxf"), dxf);
  for (const char* line : {"load ms/4.1; kpath p 0 ncur", "sradius=1.5; load 9.15; kpath p"})
    EXPECT_NE(type(line).find("this may be another knot"), std::string::npos) << line;
}

TEST_F(CurveExport, OpenTubesHaveTheirEnds) {
  type("delete all\nlua . p={} for i=0,19 do p[i+1]={x=0,y=0,z=i} end addComponentVX(p,false)\nkpath p\npovray a");
  const std::vector<Vector3> points = read_points(read_file("p"));
  ASSERT_FALSE(points.empty());
  EXPECT_EQ(points.front().z, 0);
  EXPECT_EQ(points.back().z, 19);
  double low = 1e9, high = -1e9;
  for (const auto& patch : read_patches(read_file("a.pov")))
    for (const Vector3& p : patch) {
      low = std::min(low, p.z), high = std::max(high, p.z);
      EXPECT_NEAR(std::hypot(p.x, p.y), 0.7, 0.1);
    }
  // Exact, so the tube neither sticks out beyond its first and last bead nor stops short of them.
  EXPECT_EQ(low, 0);
  EXPECT_EQ(high, 19);
}

}  // namespace vortikal
