/*
 * Exports tubes as OBJ models, reads the files back as solids and compares them with what geometry
 * predicts: closed surfaces, volumes, point counts and the place of single points. Most tests type
 * commands to set up a link and then call write, which exports it and parses the result.
 * Parameters and export options stay in force from one command to the next, so later steps often
 * rely on earlier ones, and tests put back what they changed.
 */
#include "export/models/obj.h"

#include <algorithm>
#include <cmath>

#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/vector.h"
#include "support/session.h"
#include "support/solid.h"

namespace vortikal {

class ObjExport : public Session {
 protected:
  // Size, axis and material options outlast the export that set them, so they are put back for the
  // next test.
  ~ObjExport() override { type("export -size none -zup -nomat"); }
  // Always writes to k.obj, so each call replaces the model of the one before. Tests that need the
  // raw text read the file afterwards.
  static Solid write(const std::string& options = "") {
    type("export " + options + " k");
    return read_obj(read_file("k.obj"));
  }
};

TEST_F(ObjExport, SurfacesAreClosedFaceOutwardsAndHaveTheVolumeOfTheTube) {
  // A polygon of 40 sides has 99.6% of the area of its circle, which fits the tolerance of 1%
  // below. With 12 sides it would be only 95.5%.
  type("nsegments=40\nncurve=6");
  // Pappus: the volume of a ring is its section times the length of the circle.
  type("unknot 200 10\nsradius=2");
  Solid ring = write();
  ASSERT_FALSE(ring.points.empty());
  double length = 0;
  for (int i = 0; i < link.bead_count; ++i) length += vec_dist(link.position[i], link.position[link.next[i]]);
  EXPECT_TRUE(ring.closed());
  EXPECT_NEAR(ring.volume() / (kPi * 4 * length), 1, 0.01);

  type("surface radfunc cyl 0.5 mul");
  ring = write();
  EXPECT_TRUE(ring.closed());
  // The radius is halved from 2 to 1, so the section is pi instead of 4 pi.
  EXPECT_NEAR(ring.volume() / (kPi * length), 1, 0.01);
  EXPECT_NE(type("surface colour 3 red; export k").find("can't follow the colours"), std::string::npos);
  EXPECT_NE(type("psmode = 44; psout k").find("can't follow the colours"), std::string::npos);
  type("surface init");

  type("torus 2 3 100\nsradius=.5");
  EXPECT_TRUE(write().closed());
  // The sign of the volume depends on the way the faces turn, so a positive one means that they
  // face outwards.
  EXPECT_GT(write().volume(), 0);

  type("delete all\nlua . p={} for i=0,20 do p[i+1]={x=0,y=0,z=i/2} end addComponentVX(p,false)");
  const Solid rod = write();
  EXPECT_TRUE(rod.closed());
  // The 21 beads are half a unit apart and make a rod of length 10. Its radius is still the 0.5
  // set for the torus.
  EXPECT_NEAR(rod.volume() / (kPi * 0.25 * 10), 1, 0.01);
}

TEST_F(ObjExport, BeadsHaveAnEvenNumberOfRingsAndRibbonsNoCaps) {
  type("unknot 20 5; nsegments = 12; ncurve = 3; xsect install round; xsect use round all");
  // The 3 steps asked for become 4 rings for each bead, so 20 * 4 * 12 = 960 points.
  EXPECT_EQ(write().points.size(), 20u * 4 * 12);
  type("open 0; ncurve = 1");  // 18 corners, two steps at each end, and the last ring
  // With ncurve = 1 each corner still gets 2 rings: 36 + 4 + 1 = 41 rings of 12 points, 492 in
  // all.
  EXPECT_EQ(write().points.size(), (18u * 2 + 2 * 2 + 1) * 12);
  type("nsegments = 2; export k");
  const std::string ribbon = read_file("k.obj");
  // The text is cut at the first face so that an 'f' in the lines before it isn't counted. 40
  // steps with two faces each make 80, and caps would add to that.
  EXPECT_EQ(std::ranges::count(ribbon.substr(ribbon.find("\nf ")), 'f'), (18 * 2 + 2 * 2) * 2);
  type("xsect init");
}

TEST_F(ObjExport, TubesHaveTheCrossSectionThatTheirComponentUses) {
  // A star with ten corners, at the distances 10 and 4 by turns; its corners run with the clock.
  std::string star;
  double area = 0;
  for (int i = 0; i < 10; ++i) {
    const double angle = -kPi / 5 * i, r = i % 2 ? 4 : 10;
    star += text_printf("%f %f 0\n", r * std::cos(angle), r * std::sin(angle));
    // Adds the triangle between the centre and two neighbouring corners, 36 degrees apart.
    // Dividing by 100 scales the star to an outer radius of 1, which gives about 1.176 in total.
    area += 0.5 * 10 * 4 * std::sin(kPi / 5) / 100;
  }
  write_file("star.txt", star);
  EXPECT_EQ(type("load star.txt\nxsect install star\nxsect install ab 0 1 2 10"),
            "knot loaded from `star.txt'\nxsection `star' installed with 10 points\n"
            "*** number of indices must be a multiple of three\n");
  // The list shows only the star, so the rejected `ab' wasn't installed.
  EXPECT_EQ(type("xsect list\nxsect use star 7"), "star: 10 points\n*** bad value of 7 for component number\n");

  // Neither a closed tube, whose path turns about itself, nor the ends of an open one may have a hole.
  type("ncurve=6\nsradius=0.5");
  type("torus 2 3 200\nxsect use star 0");
  Solid knot = write();
  EXPECT_TRUE(knot.closed());
  double length = 0;
  for (int i = 0; i < link.bead_count; ++i) length += vec_dist(link.position[i], link.position[link.next[i]]);
  // The section grows with the square of sradius, 0.5 * 0.5 = 0.25.
  EXPECT_NEAR(knot.volume() / (0.25 * area * length), 1, 0.01);

  type("delete all\nlua . p={} for i=0,20 do p[i+1]={x=0,y=0,z=i/2} end addComponentVX(p,false)\nxsect use star 0");
  const Solid rod = write();
  EXPECT_TRUE(rod.closed());
  EXPECT_NEAR(rod.volume() / (0.25 * area * 10), 1, 0.001);
  type("xsect init\nncurve=3");
}

TEST_F(ObjExport, ComponentsAreGroupsWithMaterials) {
  type("torus 2 4 40\nname 1 \"b c\"");
  EXPECT_TRUE(write("-mat").closed());
  const std::string model = read_file("k.obj"), materials = read_file("k.mtl");
  // The space in the name becomes an underscore, since a space in a group line would separate two
  // names.
  for (const char* line : {"mtllib k.mtl\n", "\ng VXcomp0\nusemtl mat0\n", "\ng b_c\nusemtl mat1\n"})
    EXPECT_NE(model.find(line), std::string::npos) << line;
  EXPECT_NE(materials.find("newmtl mat1\nKd "), std::string::npos);
  // No -mat is needed here because the option still holds from the export above.
  type("scmode = 1; export \"c d\"; scmode = 2");
  EXPECT_NE(read_file("c d.obj").find("mtllib c_d.mtl\n"), std::string::npos);
  EXPECT_TRUE(read_file("c_d.mtl").starts_with("newmtl mat0\nKd 0.200000 0.500000 1.000000\n"));
  EXPECT_TRUE(write("-nomat").closed());
}

TEST_F(ObjExport, TubesTurnAsTheViewShowsThem) {
  type("torus 2 3 40; nsegments = 4; twist = 50; objout o");
  EXPECT_LT(vec_dist(write().points[50], read_obj(read_file("o.obj")).points[50]), 1e-5);
  type("twist = 0; nsegments = 12");
}

TEST_F(ObjExport, SizesAndAxes) {
  type("torus 2 3 40");
  const Solid plain = write();
  const Vector3 p = plain.points[5];
  // The axes are exchanged in a cycle, so (1, 2, 3) becomes (2, 3, 1) and z points along y. A
  // cycle keeps the handedness, which is why the volume below stays positive.
  EXPECT_LT(vec_dist(write("-yup").points[5], {p.y, p.z, p.x}), 1e-5);
  EXPECT_LT(vec_dist(write("-xup").points[5], {p.z, p.x, p.y}), 1e-5);
  EXPECT_GT(write("-yup").volume(), 0);
  EXPECT_EQ(type("export -zup -size 10cm k").find("exporting at size 10.000000 cm (2)\n"), 0u);
  const Solid sized = read_obj(read_file("k.obj"));
  // Comparing distances from the origin works only if the scaling leaves the origin in place.
  EXPECT_NEAR(vec_length(sized.points[5]) / vec_length(p), 10 / 22.0, 0.01);
  EXPECT_EQ(type("export -size 10"),
            "*** need to specify length unit: m cm mm ft in\nUsage: export [options] FILENAME\n");
  EXPECT_EQ(type("export -size 10furlong"),
            "*** invalid unit `furlong', use one of: m cm mm ft in\nUsage: export [options] FILENAME\n");
  EXPECT_EQ(type("export -size cm"), "*** `cm' is no size, write it like 10cm\nUsage: export [options] FILENAME\n");
  EXPECT_EQ(type("export -size"), "*** expecting a size value\n");
  std::string text;
  ASSERT_TRUE(exportOBJ(text, true));
  EXPECT_EQ(text.find("\nv "), std::string::npos);
}

}  // namespace vortikal
