// Surfaces in all formats, read back by readers of their own.

#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <sstream>

#include "core/files.h"
#include "core/link.h"
#include "core/numbers.h"
#include "export/models/stl.h"
#include "export/models/surface_writers.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"
#include "support/session.h"
#include "support/solid.h"

namespace vortikal {

namespace {

// Looks for the word `vertex` alone, so normals and the words around a facet are passed over;
// every third corner completes a face.
Solid read_text_stl(const std::string& text) {
  Solid solid;
  std::istringstream words(text);
  std::vector<Vector3> corners;
  for (std::string word; words >> word;) {
    if (word != "vertex") continue;
    Vector3& p = corners.emplace_back();
    words >> p.x >> p.y >> p.z;
    if (corners.size() == 3) solid.add_face(corners), corners.clear();
  }
  return solid;
}

// Reads `size` bytes with the lowest first, starting at the highest: 34 12 in hexadecimal gives
// 0x12 and then 0x1234. `at` throws if the text is too short.
std::uint32_t little(const std::string& bytes, std::size_t at, int size = 4) {
  std::uint32_t value = 0;
  // Without the cast, a byte from 0x80 on could be negative as a `char` and would set all higher
  // bits.
  for (int i = size - 1; i >= 0; --i) value = value << 8 | std::uint8_t(bytes.at(at + i));
  return value;
}
// The count stands after a header of 80 bytes, and each triangle takes 50 bytes: 12 for a normal,
// 36 for the corners and 2 more. Twelve triangles thus need 84 + 600 = 684 bytes.
Solid read_binary_stl(const std::string& bytes) {
  Solid solid;
  const std::uint32_t count = little(bytes, 80);
  EXPECT_EQ(bytes.size(), 84 + 50 * std::size_t(count));
  const auto real = [&](std::size_t at) { return std::bit_cast<float>(little(bytes, at)); };
  // The bound goes by the real size and not by the count, so a wrong count fails the check above
  // without a read past the end.
  for (std::size_t at = 84; at + 50 <= bytes.size(); at += 50) {
    std::vector<Vector3> corners;
    for (std::size_t v = at + 12; v < at + 48; v += 12) corners.push_back({real(v), real(v + 4), real(v + 8)});
    solid.add_face(corners);
  }
  return solid;
}

/// The first geometry of the file.
Solid read_jvx(const std::string& text) {
  Solid solid;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line) && !line.starts_with("    </geometry>");) {
    // Skips the tag of three characters. `substr` throws if it starts beyond the end, hence the
    // minimum for short lines.
    std::istringstream words(line.substr(std::min(line.size(), std::size_t(3))));
    if (line.starts_with("<p>")) {
      Vector3& p = solid.points.emplace_back();
      words >> p.x >> p.y >> p.z;
    } else if (line.starts_with("<f>")) {
      std::vector<int>& face = solid.faces.emplace_back();
      // Ends at the closing tag, which is not a number.
      for (int i; words >> i;) face.push_back(i);
    }
  }
  return solid;
}

using Group = std::pair<int, std::string>;
// A DXF file is a sequence of two lines, a code and its value. `stoi` skips the blanks before a
// code and throws if there is no number.
std::vector<Group> dxf_groups(const std::string& text) {
  std::vector<Group> groups;
  std::istringstream lines(text);
  for (std::string code, value; std::getline(lines, code) && std::getline(lines, value);)
    groups.push_back({std::stoi(code), value});
  return groups;
}
/// 3DFACEs, polylines of five vertices, or the control points of a mesh that is closed both ways.
Solid read_dxf(const std::string& text) {
  Solid solid;
  std::vector<Vector3> corners;
  // Both stay 0 unless a polyline gives the size of a mesh. They are not set back, nor are the
  // corners of a mesh cleared, so a file for this reader holds one mesh at most and no loose
  // polylines after it.
  int rings = 0, around = 0;
  std::string entity;
  // Called when the next entity begins, with `entity` still naming the one that ends. The corners
  // of a polyline are collected over its vertices and used at its SEQEND.
  const auto end_entity = [&] {
    if (entity == "3DFACE") solid.add_face(corners), corners.clear();
    if (entity != "SEQEND") return;
    if (rings == 0) {
      // Outlines repeat their first vertex at the end; the copy is dropped to leave a quad.
      EXPECT_EQ(corners.size(), 5u);
      EXPECT_EQ(corners.front(), corners.back());
      corners.pop_back();
      solid.add_face(corners);
      corners.clear();
      return;
    }
    ASSERT_EQ(int(corners.size()), rings * around);
    // Both indices wrap, which closes the mesh. With 3 rings of 4 points, at(2, 4) is corner 8,
    // the start of the last ring, and at(3, 4) is corner 0.
    const auto at = [&](int r, int k) { return corners[r % rings * around + k % around]; };
    for (int r = 0; r < rings; ++r)
      for (int k = 0; k < around; ++k) solid.add_face({at(r, k), at(r, k + 1), at(r + 1, k + 1), at(r + 1, k)});
  };
  for (const auto& [code, value] : dxf_groups(text)) {
    if (code == 0) {
      // Has to come before the assignment, since it needs the former name.
      end_entity();
      entity = value;
    }
    if (entity == "POLYLINE" && code == 71) rings = std::stoi(value);
    if (entity == "POLYLINE" && code == 72) around = std::stoi(value);
    // A polyline has coordinates in its own header, too, which are no corners.
    if (entity != "VERTEX" && entity != "3DFACE") continue;
    // The tens digit tells the axis and the last digit the corner: 10, 20, 30 are the first corner
    // of a 3DFACE and 11, 21, 31 the second. An x opens a new corner, so it must come before its y
    // and z.
    if (code / 10 == 1) corners.push_back({std::stod(value), 0, 0});
    if (code / 10 == 2) corners.back().y = std::stod(value);
    if (code / 10 == 3) corners.back().z = std::stod(value);
  }
  // The last entity is never passed to `end_entity`, so it has to be the end mark; a file that was
  // cut off fails here.
  EXPECT_EQ(entity, "EOF");
  return solid;
}

// Length of the polygon times the area of a regular n-gon, n/2 sin(2 pi/n) r^2. For n = 12 that is
// 3 r^2, or 1.47 for a radius of 0.7. Each bead needs a next one, so the link has to be closed.
// The tubes are rounded at their corners, which is why comparisons leave some tolerance.
double tube_volume() {
  double length = 0;
  for (int i = 0; i < link.bead_count; ++i) length += vec_dist(link.position[i], link.position[link.next[i]]);
  const int n = par.nsegments;
  return length * n / 2 * std::sin(2 * kPi / n) * par.sradius * par.sradius;
}

// `from` must occur in the text, as a miss isn't noticed here. If `to` doesn't follow, the result
// is the rest of the text.
std::string between(const std::string& text, const std::string& from, const std::string& to) {
  const std::size_t start = text.find(from) + from.size();
  return text.substr(start, text.find(to, start) - start);
}

}  // namespace

class SurfaceFormats : public Session {
 protected:
  // These numbers determine the counts in the cases: 60 beads with 3 steps each and 12 segments
  // around make 2160 quads.
  SurfaceFormats() { type("unknot 60 10\nncurve=3\nnsegments=12\ncyl-rad=0.7"); }
  ~SurfaceFormats() override { type("reset all"); }
};

// Pairs each command with the reader of its format and asks the same of all solids. The volume has
// a sign, so a surface that is closed but faces inwards fails as well.
TEST_F(SurfaceFormats, AreClosedFaceOutwardsAndHaveTheVolumeOfTheTube) {
  const struct {
    const char *lines, *file;
    Solid (*read)(const std::string&);
  } cases[] = {
      {"stlout flavour ascii\nstlout k", "k.stl", read_text_stl},
      {"stlout flavour binary\nstlout k", "k.stl", read_binary_stl},
      {"stlout flavour colour\nstlout k", "k.stl", read_binary_stl},
      {"objout k", "k.obj", read_obj},
      {"objout normals n", "n.obj", read_obj},
      {"jvxout k", "k.jvx", read_jvx},
      {"pfdxf k", "k.dxf", read_dxf},
      {"pgdxf p", "p.dxf", read_dxf},
      {"dxf m", "m.dxf", read_dxf},
  };
  for (const char* shape : {"unknot 60 10", "torus 2 3 60"})
    for (const auto& c : cases) {
      type(shape);
      const std::string answer = type(c.lines);
      const Solid solid = c.read(read_file(c.file));
      SCOPED_TRACE(std::string(shape) + "\n" + c.lines + "\n" + answer);
      // Quads give 2160 faces and triangles 4320. An empty solid would pass here but not the check
      // of its volume.
      ASSERT_EQ(solid.faces.size() % 2160, 0u);
      EXPECT_TRUE(solid.closed());
      EXPECT_NEAR(solid.volume() / tube_volume(), 1, 0.02);
    }
}

// Goes from the settings to the colour bits and the placement, then to refusals, each of which has
// to leave the last good file alone.
TEST_F(SurfaceFormats, StlIsPositiveAndKeepsItsSettings) {
  EXPECT_EQ(type("stlout ordering c"), "Vertex ordering set to CW as seen from outside.\n");
  // Beginnings of words and both spellings of flavour are taken, and a bad value is refused
  // without an end to the lines after it.
  EXPECT_EQ(type("stlout flavor colo\nstlout ordering ccw\nstlout ordering x\nstlout flavour x"),
            "StL flavour set to colour.\nVertex ordering set to CCW as seen from outside.\n"
            "*** Unknown option, choose from CW or CCW.\n"
            "*** unknown option, choose from ascii, binary, or colour\n");
  link.component[0].red = 1, link.component[0].green = 0.5, link.component[0].blue = 0;
  type("scmode=4\nsradius=1.5\nstlout k 10 1");
  const std::string bytes = read_file("k.stl");
  // The first triangle ends at 84 + 50 = 134, so the reads below stay inside the file.
  ASSERT_GT(bytes.size(), 134u);
  EXPECT_EQ(bytes[79], '\f');
  // The last two bytes of the first triangle hold five bits per colour below a top bit that is
  // set: 1 becomes 31, 0.5 becomes 16 and 0 stays 0, together 0xFE00.
  EXPECT_EQ(little(bytes, 132, 2), 0x8000u | 31 << 10 | 16 << 5);
  // Starts above every coordinate to be expected, so that the first point replaces it.
  Vector3 low{1e9, 1e9, 1e9};
  for (const Vector3& p : read_binary_stl(bytes).points) low = vec_min(low, p);
  EXPECT_NEAR(low.x, 10, 0.2);  // the margin of 1, ten times as large

  type("stlout ordering cw\nstlout flavour ascii");
  type("stlout k 1 0");
  // Clockwise corners turn the faces inwards, which makes the volume negative.
  EXPECT_LT(read_text_stl(read_file("k.stl")).volume(), 0);

  // A refusal leaves the file as it was.
  const std::string before = read_file("k.stl");
  EXPECT_EQ(type("stlout k 0"), "*** Scale must be positive.\n");
  // Sets the value without the command, so its check of the argument can't catch this; the scale
  // has to be tested again when the file is written.
  stl_choices.StL_scale = -5;  // typed into the slider
  EXPECT_EQ(type("stlout k"), "*** Scale must be positive.\n");
  stl_choices.StL_scale = 1;
  link.component[0].flags |= kHiddenFlag;
  EXPECT_NE(type("stlout k").find("*** nothing to output"), std::string::npos);
  link.component[0].flags = 0;
  EXPECT_EQ(type("mode cb\nstlout k"), "*** only works for smooth tubes drawing mode\n");
  EXPECT_EQ(read_file("k.stl"), before);
}

// Five beads with 2 steps give 10 rings of 8 points. Face 8 r + k joins points k and k + 1 of ring
// r with the same two of the next ring. Face 71 is the last of ring 8, where k + 1 wraps to point
// 64, and face 79 also wraps from ring 9 to ring 0.
TEST_F(SurfaceFormats, ObjoutNumbersItsFacesRingByRing) {
  type("unknot 5 10\nncurve=2\nnsegments=8\nmatch=1\nobjout k");
  const Solid solid = read_obj(read_file("k.obj"));
  ASSERT_EQ(solid.points.size(), 80u);
  ASSERT_EQ(solid.faces.size(), 80u);
  EXPECT_EQ(solid.faces[0], (std::vector{0, 1, 9, 8}));
  EXPECT_EQ(solid.faces[71], (std::vector{71, 64, 72, 79}));
  EXPECT_EQ(solid.faces[79], (std::vector{79, 72, 0, 7}));
  EXPECT_TRUE(type("objout x k").ends_with("*** unknown option: `x'\n"));

  type("torus 2 4 40");
  EXPECT_NE(type("objout").find("separate files:  `knot00.obj' `knot01.obj'.\n"), std::string::npos);
  EXPECT_TRUE(read_obj(read_file("knot01.obj")).closed());
  EXPECT_EQ(link.component_count, 2);
  EXPECT_EQ(type("objout maxcomps 1\nobjout z"),
            "Maximum number of components allowed set to 1.\n"
            "Too many components!  To increase the number use the command:\n    objout maxcomps N\n"
            "where `N' is an integer.\n");
  // The limit of 1 would make `objout` refuse any link of two components from here on.
  type("objout maxcomps 100");
}

// Here 20 beads, 3 steps and 12 segments make 720 quads, each with four corners of its own, where
// a connected tube would share them.
TEST_F(SurfaceFormats, BrokenSurfacesComeInPieces) {
  type("unknot 20 10\nncurve=3\nnsegments=12\npfdxf a.DXF broken");
  const Solid pieces = read_dxf(read_file("a.DXF"));
  EXPECT_EQ(pieces.faces.size(), 720u);
  EXPECT_EQ(pieces.points.size(), 4 * 720u);

  type("open 0\nbreakup f 2\npar0 = 1\npfdxf plane.dxf broken");
  const Solid plane = read_dxf(read_file("plane.dxf"));
  // With no points the loop below would pass without having checked anything.
  EXPECT_FALSE(plane.points.empty());
  for (const Vector3& p : plane.points) ASSERT_EQ(p.z, 0) << "an end was left behind";
  type("breakup f 1\npar0 = 0");
}

TEST_F(SurfaceFormats, JvxHoldsWhatTheViewShows) {
  type("unknot 10 10\nmode b\nbradius=2\njvxout \"a<b\"");
  std::string file = read_file("a<b.jvx");
  EXPECT_NE(file.find("<title>a&lt;b.jvx</title>"), std::string::npos);
  const Solid bead = read_jvx(file);
  EXPECT_TRUE(bead.closed());
  // Volumes grow with the cube of the radius, hence the 8 for a radius of 2.
  EXPECT_NEAR(bead.volume(), 8 * 2.5361507, 1e-3);  // of an icosahedron in a sphere of radius 1

  const double volume = 3 * par.cradius * par.cradius * vec_dist(link.position[0], link.position[1]);  // of a cylinder
  for (const char* mode : {"mode c", "mode V"}) {
    type(mode);
    type("jvxout k\npfdxf k");
    const Solid first = read_jvx(read_file("k.jvx")), all = read_dxf(read_file("k.dxf"));
    EXPECT_TRUE(first.closed() && all.closed()) << mode;
    // The reader of JVX stops after the first geometry, so it sees one cylinder, while the DXF
    // file holds all ten.
    EXPECT_NEAR(first.volume() / volume, 1, 0.01) << mode;
    EXPECT_NEAR(all.volume() / volume, 10, 0.1) << mode;
  }

  // Only `mode x' shows cross-sections. That of twelve corners has the area 3 r^2, a square 2 r^2.
  type("unknot 4 10; xsect install square; unknot 60 10; xsect use square 0");
  // `tube_volume` reckons with twelve corners, so a square gives 2 r^2 / 3 r^2 = 2/3 of it.
  for (const auto& [mode, share] : {std::pair("mode s", 1.0), std::pair("mode x", 2.0 / 3)}) {
    type(mode);
    type("jvxout k\nobjout k");
    const Solid jvx = read_jvx(read_file("k.jvx")), obj = read_obj(read_file("k.obj"));
    EXPECT_NEAR(jvx.volume() / tube_volume(), share, 0.02) << mode;
    EXPECT_NEAR(obj.volume() / jvx.volume(), 1, 0.001) << mode;
  }
  type("xsect init");
}

// The rod has 21 beads at steps of 0.5 and thus the length 10. Without caps at both ends it would
// have open borders and `closed` would fail.
TEST_F(SurfaceFormats, OpenTubesAreClosedByTheirEnds) {
  type("delete all\nlua . p={} for i=0,20 do p[i+1]={x=0,y=0,z=i/2} end addComponentVX(p,false)");
  type("objout k\njvxout k\npfdxf k\npgdxf p");
  for (const Solid& rod : {read_obj(read_file("k.obj")), read_jvx(read_file("k.jvx")), read_dxf(read_file("k.dxf")),
                           read_dxf(read_file("p.dxf"))}) {
    EXPECT_TRUE(rod.closed());
    EXPECT_NEAR(rod.volume() / (3 * 0.49 * 10), 1, 0.01);  // the area of a dodecagon is 3 r^2
  }
}

// Goes through the formats that hold no plain closed surface, mostly by counts that follow from 10
// beads, 3 steps and 12 segments.
TEST_F(SurfaceFormats, PatchesAndLinesAreWritten) {
  type("unknot 10 10\nncurve=3\nnsegments=12\nsdl k My Shade");
  const std::string sdl = read_file("k.sdl");
  EXPECT_TRUE(sdl.starts_with("patch My (\n"));
  // Three rows are repeated each way so that the patch closes: 12 + 3 = 15 and 10 * 3 + 3 = 33
  // control points. The last knots are one higher, 16 and 34.
  EXPECT_TRUE(between(sdl, "uknots = (", " )").ends_with(" 16.0"));
  EXPECT_TRUE(between(sdl, "vknots = (", " )").ends_with(" 34.0"));
  std::size_t points = 0;
  // The step by one keeps `find` from returning the same place again.
  for (std::size_t at = 0; (at = sdl.find("cv((", at)) != std::string::npos; ++at) ++points;
  EXPECT_EQ(points, 15u * 33);

  EXPECT_NE(type("sdxf w 1 1").find("ufudge = 1, vfudge = 1."), std::string::npos);
  // The mesh repeats one row each way: 30 + 1 and 12 + 1.
  EXPECT_NE(read_file("w.dxf").find(" 71\n31\n 72\n13\n"), std::string::npos);

  EXPECT_NE(type("vertex k").find("360 of 360 vertices output (100.00%)."), std::string::npos);
  // The seed makes the random choice repeatable. Half of 360 is 180, and the tolerance covers the
  // scatter.
  type("seed 7\nvertex half 0.5");
  const std::string half = read_file("half.vert");
  EXPECT_NEAR(std::count(half.begin(), half.end(), '\n'), 180, 60);

  type("unknot 3 10\nlobjout tri");
  // Vertices are numbered from 1, and the last line leads back to the first.
  EXPECT_NE(read_file("tri.obj").find("l 1 2\nl 2 3\nl 3 1\n"), std::string::npos);

  type("psdl k");
  EXPECT_EQ(read_file("kD.sdl"), "");
  type("Debug=1\npsdl k\nDebug=0");
  // Three beads with 3 steps and 12 segments make 108 faces, numbered from 0 to 107.
  EXPECT_NE(read_file("kD.sdl").find("face KnotFace107 "), std::string::npos);
  EXPECT_TRUE(read_file("kM.sdl").ends_with("   instance KnotFace107();\n"));

  type("unknot 10 10\nopen 0\ndxf open\nsdxf still-open 0 1");
  // Two missing files would be equal, too, so one is first shown to have content.
  EXPECT_NE(read_file("open.dxf"), "");
  EXPECT_EQ(read_file("still-open.dxf"), read_file("open.dxf"));

  type("torus 2 4 40");
  for (const char* line : {"dxf no", "sdxf no", "sdl no"})
    EXPECT_NE(type(line).find("This commands only works for one component knots."), std::string::npos);
  EXPECT_EQ(read_file("no.dxf") + read_file("no.sdl"), "");
}

// Drawing is turned into writing: `draw_knot` calls the function that is set, which sends its
// output to `fp_output`. Both are global, so the function is saved before and put back after, and
// the pointer is cleared before the local files go away.
TEST_F(SurfaceFormats, DrawingFunctionsWriteQuadsWhileTheirFileIsOpen) {
  OutputFile raw("raw"), optik("optik");
  save_restore_draw_function(0);
  fp_output = &raw;
  set_draw_function("raw");
  draw_knot();
  fp_output = &optik;
  set_draw_function("optik");
  draw_knot();
  save_restore_draw_function(1);
  fp_output = nullptr;
  ASSERT_TRUE(raw.commit() && optik.commit());
  const std::string bytes = read_file("raw");
  // A quad takes 192 bytes: four corners, each a position and a normal of three doubles, 4 * 6 *
  // 8. The assertion also guards the copies below.
  ASSERT_EQ(bytes.size(), 2160u * 192);
  Vector3 corner, normal;
  std::memcpy(&corner, bytes.data(), sizeof corner);
  std::memcpy(&normal, bytes.data() + sizeof corner, sizeof normal);
  EXPECT_NEAR(vec_length(normal), 1, 1e-9);
  // The distance from the circle of radius 10 through the beads, first within the plane and then
  // with the height.
  EXPECT_NEAR(std::hypot(std::hypot(corner.x, corner.y) - 10, corner.z), 0.7, 0.05);
  // Each quad becomes two patches, 4320 in all, with numbers from 0.
  EXPECT_NE(read_file("optik").find("\nsurface patch04319 ksurf\n"), std::string::npos);
}

}  // namespace vortikal
