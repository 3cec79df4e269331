/*
 * Parses exported map files back into brushes, each a list of half-spaces, and checks that chosen
 * points of the link lie inside or outside them. `Map` reads the text line by line, and
 * `depth_inside` turns a brush and a point into a signed distance. The cases type commands into a
 * session, compare the answers literally, read the file and scale bead positions by the factor of
 * the export before they measure. Settings of `qmop` outlast a command, so the fixture resets them
 * when a case ends.
 */
#include <sstream>

#include "core/link.h"
#include "support/session.h"

namespace vortikal {

namespace {

struct Plane {
  Vector3 on, normal;  ///< outwards
  std::string texture;
};
using Brush = std::vector<Plane>;

// A parser for the layout of the exporter alone: it goes by how a line begins, so the indentation
// counts.
struct Map {
  std::vector<Brush> brushes;
  int entities = 0;
  bool nested = false;  ///< an entity in another one

  explicit Map(const std::string& text) {
    int depth = 0;
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
      // `depth` goes up for each opening line, but just the step from 0 to 1 starts an entity; a
      // brush opens at depth 2.
      if (line.starts_with("{") && ++depth == 1) ++entities;
      if (line.starts_with("{ // Brush")) brushes.emplace_back();
      if (line.find("classname") != std::string::npos) nested |= depth != 1;
      if (line.starts_with("}")) --depth;
      if (!line.starts_with("  (")) continue;
      std::istringstream words(line);
      std::string bracket;
      Vector3 p[3];
      // The two reads into `bracket` swallow "(" and ")", which therefore have to be separated
      // from the numbers by blanks.
      for (Vector3& at : p) words >> bracket >> at.x >> at.y >> at.z >> bracket;
      // A plane belongs to the brush opened last, so a plane line must not come before the first
      // brush.
      Plane& plane = brushes.back().emplace_back();
      plane.on = p[0];
      // The order of the three points decides the side: (1,0,0), (0,0,0), (0,1,0) give the normal
      // (0,0,1).
      plane.normal = vec_unit(vec_cross(p[0] - p[1], p[2] - p[1]));
      words >> plane.texture;
    }
    EXPECT_EQ(depth, 0);
  }
};

/// How deep a point lies inside.
double depth_inside(const Brush& brush, const Vector3& p) {
  double depth = 1e9;
  // Positive if the point is behind the plane. The smallest value is the distance to the nearest
  // face, and one negative value puts the point outside of the convex brush.
  for (const Plane& plane : brush) depth = std::min(depth, vec_dot(plane.on - p, plane.normal));
  return depth;
}

}  // namespace

class QmapExport : public Session {
 protected:
  ~QmapExport() override { type("reset all"); }
};

// The first case shows textures by direction, which a map of beads and sticks ends.
TEST_F(QmapExport, BrushesAreSolidAroundTheLink) {
  type("unknot 10 10\nnsegments=8\ncyl-rad=1\nbradius=1.5\nqmop scale 100");
  EXPECT_EQ(type("qmap slabs s"), "QMAP output (10 brushes, 3 entities) written to file `s.map'.\n");
  const Map slabs(read_file("s.map"));
  ASSERT_EQ(slabs.brushes.size(), 10u);
  EXPECT_EQ(slabs.brushes[0][2].texture, "CRETE4_FLR01");
  EXPECT_EQ(slabs.brushes[0][3].texture, "CRETE2_FLR01");
  EXPECT_EQ(slabs.brushes[0][4].texture, "CRETE3_WALL01");

  EXPECT_EQ(type("mode cb\nqmap bns"), "QMAP output (20 brushes, 3 entities) written to file `knot.map'.\n");
  const Map map(read_file("knot.map"));
  ASSERT_EQ(map.brushes.size(), 20u);
  EXPECT_EQ(map.entities, 13);
  EXPECT_FALSE(map.nested);
  for (int i = 0; i < 10; ++i) {
    const Vector3 at = link.position[i], middle = vec_midpoint(at, link.position[link.next[i]]);
    // Eight sides for `nsegments=8` and two ends make 10 planes. With the scale of 100, the radii
    // 1 and 1.5 become the depths 100 and 150 below.
    EXPECT_EQ(map.brushes[i].size(), 10u);
    EXPECT_NEAR(depth_inside(map.brushes[i], 100 * middle), 100, 3);
    EXPECT_EQ(map.brushes[10 + i].size(), 12u);
    EXPECT_NEAR(depth_inside(map.brushes[10 + i], 100 * at), 150, 3);
    EXPECT_GT(depth_inside(slabs.brushes[i], 100 * middle), 10);
  }
  EXPECT_NE(type("qmop scale 1\nqmap slabs s").find("the thinnest brush measures 0.25 units"), std::string::npos);
  EXPECT_EQ(type("qmop scale 1e9\nqmap slabs large"),
            "*** the link is too large for a map; a smaller `qmop scale' helps\n");
}

TEST_F(QmapExport, WallsStandBetweenComponents) {
  // Two octagons of radius 10, one 8 above the other, with equal numbering, so that edge i of the
  // first faces edge i of the second.
  type(
      "delete all\nlua . for c=0,1 do p={} for i=0,7 do p[i+1]={x=10*math.cos(i*math.pi/4),y=10*math.sin(i*math.pi/4),"
      "z=8*c} end addComponentVX(p,true) end");
  EXPECT_EQ(type("qmap span w"), "QMAP output (8 brushes, 3 entities) written to file `w.map'.\n");
  // The loop binds to a member of the temporary `Map`, which keeps the whole object alive until
  // the loop ends.
  for (int i = 0; const Brush& brush : Map(read_file("w.map")).brushes) {
    EXPECT_EQ(brush.size(), 6u);
    // Half of the height of 8 is added to the middle of the lower edge, which gives the centre of
    // the wall.
    const Vector3 middle = vec_midpoint(link.position[i], link.position[link.next[i]]) + 4 * kAxisZ;
    EXPECT_NEAR(depth_inside(brush, 10 * middle), 10, 2);
    ++i;
  }
  EXPECT_EQ(type("qmap 414 t"), "QMAP output (16 brushes, 0 entities) written to file `t.map'.\n");
  EXPECT_TRUE(read_file("t.map").starts_with("texture comp0\nwall 10.000000 0.000000  7.071068 7.071068\n"));
  type("unknot 8 10");
  EXPECT_EQ(type("qmap span no\nqmap what no"),
            "*** Must have even number (>=2) of components.\n"
            "Unknown output option, choose from: (bns slabs span).\n");
  EXPECT_EQ(read_file("no.map"), "");
  type("HVA = 1; graph matrix; penta 3");
  EXPECT_EQ(type("qmap 414 t"), "QMAP output (50 brushes, 0 entities) written to file `t.map'.\n");  // its edges
}

/// The middle of these two goes up and down the z axis, to 2.75.
TEST_F(QmapExport, WallsEndWhereTheyTurnBack) {
  type("torus 2 2\nqmap span w");
  const Map map(read_file("w.map"));
  ASSERT_EQ(map.brushes.size(), 40u);
  // The height of 2.75 is 27.5 in the map at ten units each, so 40 is well beyond the walls.
  for (const Brush& brush : map.brushes)
    for (const double z : {-40, 40}) EXPECT_LT(depth_inside(brush, {0, 0, z}), -5);
}

/// These rings lie side by side, so that the line between their beads moves along itself at the top and at the bottom.
TEST_F(QmapExport, WallsThatMoveAslantEndAtTheirBeads) {
  type("load 0.2.1\nqmap span w");  // its beads reach from -51 to 51
  const Map map(read_file("w.map"));
  ASSERT_EQ(map.brushes.size(), 24u);
  for (const Brush& brush : map.brushes)
    for (int x = -100; x <= 100; x += 10)
      for (const double y : {-60, 60}) EXPECT_LT(depth_inside(brush, {double(x), y, 0}), 0);
  // Two squares, one shifted by 20 along x. Their horizontal edges move along themselves and sweep
  // no area; the two upright ones give the 2 brushes.
  type(
      "delete all\nlua . for c=0,1 do x=20*c addComponentVX({{x=x,y=0,z=0},{x=x+7,y=0,z=0},{x=x+7,y=7,z=0},"
      "{x=x,y=7,z=0}},true) end");
  EXPECT_EQ(type("qmap span w"), "QMAP output (2 brushes, 3 entities) written to file `w.map'.\n");
}

// The direction comes back with length 1, and a texture name may have 30 characters but not 31.
TEST_F(QmapExport, OptionsAreKept) {
  EXPECT_EQ(type("qmop up 0 0 2\nqmop wall 123456789012345678901234567890\nqmop wall"),
            "0.000000 0.000000 1.000000\nwall 123456789012345678901234567890\n");
  EXPECT_EQ(type("qmop wall 1234567890123456789012345678901"), "Texture name too long.\n");
  EXPECT_EQ(type("qmop reset\nqmop wall\nqmop nonsense"), "wall CRETE3_WALL01\n*** unknown option `nonsense'\n");
}

}  // namespace vortikal
