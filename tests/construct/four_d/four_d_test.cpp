/*
 * Checks the surfaces that arise when a knotted arc is spun through the fourth dimension, from the
 * angles and the projection to drawing, saving and the frames of a movie. Most tests type commands
 * and then look into spun_surface, whose segments lie bead by bead with one entry per slice, so
 * that bead b in slice s has the index b * slices + s. Each segment has four corners: 0 and 1
 * follow the arc, 3 and 2 are their partners towards the next slice. The splane line has to come
 * before spin, as it picks the beads between which the arc is cut out. Settings and view are
 * shared by the whole process, which is why the tests put them back at their ends.
 */
#include "construct/four_d/four_d.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>

#include "app/shell/display.h"
#include "construct/four_d/spin_plane.h"
#include "construct/four_d/spun_drawing.h"
#include "construct/four_d/spun_surface.h"
#include "core/link.h"
#include "core/numbers.h"
#include "render/appearance/gl_options.h"
#include "render/draw/primitives.h"
#include "support/invariants.h"
#include "support/session.h"

namespace vortikal {
namespace {

using FourD = Session;

double distance(const Vector4& a, const Vector4& b) {
  return std::hypot(std::hypot(a.x - b.x, a.y - b.y), std::hypot(a.z - b.z, a.w - b.w));
}

TEST_F(FourD, ExamplesSpinAKnottedArcThatStaysAboveItsPlane) {
  for (const auto& [script, determinant] : {std::pair("tsinit", 3), {"tsinit2", 3}, {"tsinit4", 5}}) {
    type(std::string("<") + script + ".vxc");
    // A copy, because the loop below clears and rebuilds the link while it still reads the
    // segments.
    const std::vector<SpinSegment4d> segments = spun_surface.segments;
    const std::size_t slices = spun_surface.slices;
    const bool twisted = par.tsn != 0;
    double sway = 0;
    for (std::size_t slice = 0; slice < slices; ++slice) {
      const double angle = 2 * kPi * double(slice) / double(slices);
      const auto in_half_space = [&](const Vector4& p) {
        // Undoes the spin: z and w of a point at height h are h cos and h sin of the slice's
        // angle, so this sum is h again. At a quarter turn, (x, y, 0, h) gives (x, y, h).
        return Vector3{p.x, p.y, p.z * std::cos(angle) + p.w * std::sin(angle)};
      };
      // Corner 0 of the first segment and then corner 1 of each one along the slice: n segments
      // give n + 1 points.
      std::vector<Vector3> arc{in_half_space(segments[slice].corners[0])};
      for (std::size_t i = slice; i < segments.size(); i += slices) {
        arc.push_back(in_half_space(segments[i].corners[1]));
        ASSERT_GT(arc.back().z, -1e-9) << script;
        // Compares x with the same bead in slice 0, whose index is i - slice. Plain spinning
        // leaves x alone, so only a twisted arc sways.
        sway = std::max(sway, std::abs(arc.back().x - segments[i - slice].corners[1].x));
      }
      clear_link();
      append_component(arc, true);
      // The arc stays above its plane and ends in it, so closing it by a straight line adds no
      // crossing. The determinant then tells the knot: 3 for a trefoil, 5 for a figure-eight.
      ASSERT_EQ(link_determinant(), determinant) << script << " " << slice;
    }
    EXPECT_EQ(sway > 1, twisted) << script;
  }
  type("4dscm = 2\n4dsm = 1\n4dss = 30\nreset all");
}

TEST_F(FourD, PointsAreTurnedAndProjected) {
  struct Case {
    const char* projection;
    std::array<double, 3> degrees;
    Vector4 point;
    Vector3 image;
  };
  // The third case turns w into x and the fourth turns y and z into each other, which fixes the
  // planes and the signs. In the Hopf case the image of (1, 2, 0, 0) has 4 = 2 * 1 * 2 and -3 = 1
  // - 4.
  for (const Case& c : {
           Case{"ortho", {0, 0, 0}, {1, 2, 3, 4}, {1, 2, 3}},
           Case{"persp", {0, 0, 0}, {1, 2, 3, 20}, {2, 4, 6}},
           Case{"ortho", {90, 0, 0}, {0, 0, 0, 5}, {5, 0, 0}},
           Case{"ortho", {0, 90, 0}, {1, 2, 3, 4}, {1, 3, -2}},
           Case{"ortho", {90, 0, 90}, {5, 0, 0, 0}, {0, 0, -5}},
           Case{"hopf", {0, 0, 0}, {1, 2, 0, 0}, {4, 0, -3}},
       }) {
    type(std::string("4dto3d ") + c.projection);
    for (int k = 0; k < 3; ++k) view4d.angles[k] = c.degrees[k] * kDegree;
    // The angles are written straight into the view, so the rotation has to be composed anew
    // before a point is projected.
    compose_4d_rotation();
    EXPECT_LT(vec_dist(project_4d_point(c.point), c.image), 1e-9) << c.projection << ' ' << c.degrees[0];
  }
  view4d.angles = {};
  type("reset");
}

TEST_F(FourD, ASpunKnotClosesUp) {
  type("torus 2 3 60\n4dss = 12\nsplane 0 30\nspin 0 0 0");
  const auto& segments = spun_surface.segments;
  // Beads 0 to 30 leave an arc of 30 segments, each in 12 slices, which makes 360.
  ASSERT_EQ(segments.size(), 30 * 12);
  for (std::size_t i = 0; i < segments.size(); i += 12) {
    // The far side of the last slice has to meet the near side of the first for the same bead, or
    // a seam would stay open.
    EXPECT_LT(distance(segments[i].corners[0], segments[i + 11].corners[3]), 1e-9);
    EXPECT_LT(distance(segments[i].corners[1], segments[i + 11].corners[2]), 1e-9);
    EXPECT_EQ(segments[i].corners[0].w, 0);
  }
  // The ends of the arc lie in the plane, so that the sphere has two poles.
  EXPECT_LT(distance(segments[0].corners[0], segments[0].corners[3]), 1e-9);
  EXPECT_LT(distance(segments.back().corners[1], segments.back().corners[2]), 1e-9);

  const Vector4 corner = segments[100].corners[2];  // of the ninth bead
  const int first = spin_plane().first;
  // Index 100 is 8 * 12 + 4, so the corner belongs to bead first + 8, which lies within the
  // twisted stretch from first + 5 to first + 12 and must therefore move.
  type("tsn = 3\ntsba = " + std::to_string(first + 5) + "\ntsbb = " + std::to_string(first + 12) + "\nspin 10");
  EXPECT_GT(distance(segments[100].corners[2], corner), 1e-3);
  for (std::size_t i = 0; i < segments.size(); i += 12)
    EXPECT_LT(distance(segments[i].corners[0], segments[i + 11].corners[3]), 1e-9);
  EXPECT_EQ(type("tsbb = 1000\nspin"), "*** Bad order for tsba and tsbb.  You'll get ordinary spinning.\n");
  type("reset");
}

TEST_F(FourD, ASurfaceStaysAsLongAsItsLink) {
  write_file("damaged.k", "Vortikal 1.0  \f\ncompLOC");
  type("torus 2 3 60\nsplane 0 30");
  // Spins first, so that each call starts from a surface on show, and then returns the mode that
  // the lines leave.
  const auto mode = [](const std::string& lines) {
    type("spin\n" + lines);
    return knot_drawing_mode;
  };
  // These commands fail or leave the link's place in the drawing, so the surface must stay. A new
  // torus below replaces the link and must end it, also after a suspension or a surface from a
  // file.
  for (const char* line : {"fitto natsize .9 1.1 2", "deform to nosuchfile", "load nosuchfile", "load damaged.k"})
    EXPECT_EQ(mode(line), kFourDLayer) << line;
  EXPECT_NE(mode("torus 2 5"), kFourDLayer);
  EXPECT_NE(mode("suspend\ntorus 2 5"), kFourDLayer);
  EXPECT_NE(mode("ssave\nsload surface.4ds\ntorus 2 3"), kFourDLayer);
  type("spin");
  EXPECT_FALSE(spun_surface.from_file);
  type("reset\nsplane 0 5\nunknot 10");
}

TEST_F(FourD, AnglesAndPlanes) {
  type("torus 2 3 60\nsplane 0 30\nspin 10 20 30\nspin 90 ` 370");
  const auto angles = [] {
    std::array<int, 3> degrees;
    for (int k = 0; k < 3; ++k) degrees[k] = round_to_int(view4d.angles[k] / kDegree);
    return degrees;
  };
  // The backquote keeps the angle of 20, and 370 is brought down to 10. The increments then give
  // 20 - 30 = -10, which is 350, and 10 + 1 = 11.
  EXPECT_EQ(angles(), (std::array{90, 20, 10}));
  type("spin incr 0 -30 1");
  EXPECT_EQ(angles(), (std::array{90, 350, 11}));
  type("spin tincr 1000 1000 1000");  // just starts the clock
  EXPECT_EQ(angles(), (std::array{90, 350, 11}));
  EXPECT_EQ(type("spin r").substr(0, 29), "4d rotation angles: theta0 = ");
  // Bead numbers are put right where possible: two equal beads 5 5 become 5 7, and -1 counts from
  // the end, so it is 59 of 60.
  for (const auto& [line, answer] : {
           std::pair("saxes 0 1 3", "4d rotation planes set to (1, 3), (1, 2), (2, 3).\n"),
           std::pair("4dplane 3 0 1", "Improper values.\n"),
           std::pair("splane 5 5\nsplane", "Current spin plane beads: 5 7   angle: 0.00\n"),
           std::pair("splane -1 3 45\nsplane", "Current spin plane beads: 59 3   angle: 45.00\n"),
           std::pair("4dcurve 0 0 1 2", "*** range must be non-zero.\n"),
           std::pair("4dcurve -10 10 0 240",
                     "-10.000000 maps to hue of 0.000000\n10.000000 maps to hue of 240.000000\n"),
           std::pair("4dcurve", "curve colour mode set to default.\n"),
           std::pair("4dop axes a b c", "Needs four labels.\n"),
           std::pair("4dop display pq 2", "*** Unknown drawing mode `q', choose from (c a s p).\n"),
           std::pair("4dto3d 8", "Current 4D --> 3D projection mode is the test mapping.\n"),
           std::pair("smovie 1 2", ""),
       })
    EXPECT_EQ(type(line), answer) << line;
  type("reset\nunknot 10\nnew = 0\nunknot 10");
  EXPECT_EQ(type("spin"), "*** Spinning only implemented for proper knots.\n");
  type("suspend");
  // Two unknots of 10 beads each give 20 edges. With one component hidden, only the other 10 are
  // suspended.
  EXPECT_EQ(suspension().edges.size(), 20);
  type("hide 1\nsuspend");
  EXPECT_EQ(suspension().edges.size(), 10);
  type("new = 1\nreset");
}

TEST_F(FourD, BandsOfLatitudeAndDepth) {
  type("torus 2 3 60\n4dss = 10\nsplane 0 30\nspin 0 0 0");
  const auto active = [] {
    return std::count_if(spun_surface.segments.begin(), spun_surface.segments.end(), [](auto& s) { return s.active; });
  };
  // Latitude is mapped evenly to the 30 * 10 segments: -90 is 0, 0 is 150 and 90 is 300. A last
  // argument of 0 switches the band off instead.
  EXPECT_EQ(type("spactivate -90 90"), "Activating from 0 to 300 of 300 segments.\n");
  EXPECT_EQ(type("spactivate 0 0"), "Activating from 150 to 150 of 300 segments.\n");
  EXPECT_EQ(type("spactivate 0 90 0"), "Deactivating from 150 to 300 of 300 segments.\n");
  EXPECT_EQ(active(), 150);
  EXPECT_EQ(type("spslice 1 0 1"), "pole = 1, slice = 0, gap = 1\n*** last two parameters must be non-zero.\n");
  type("spslice 1 2 2");
  EXPECT_EQ(active(), 140);
  type("4dscm = 1\n4dvalue = 1\n4dvdepth = 1000\nspin");
  // No segment passes the limit of 1000, so all are off. With 4dvalue at 0 a new spin has all 300
  // again, and a band switched off after that stays off when the angle changes.
  EXPECT_EQ(active(), 0);
  type("4dvalue = 0\nspin");
  EXPECT_EQ(active(), 300);
  type("spactivate 0 90 0\nspin 10");
  EXPECT_EQ(active(), 150);
  type("reset");
}

TEST_F(FourD, LinesAreWrittenAsAFigure) {
  type("torus 2 3 60\n4dss = 10\nsplane 0 30\nspin 20 30 40\n4dsm = 102");
  display_view();
  display_view();
  const std::string figure = read_file("spun-knot.ps");
  EXPECT_EQ(figure.substr(0, 4), "%!PS");
  // At least two for each of the 30 * 10 segments. Afterwards 4dsm is back at 1 by itself, so the
  // figure is not written with every later frame.
  EXPECT_GE(std::count(figure.begin(), figure.end(), 'P'), 600);
  EXPECT_EQ(parameter("4dsm"), 1);
  type("reset");
}

// Lies outside the test so that the lambda put into pfun can count without a capture.
int quads = 0;

TEST_F(FourD, CurvesAreTubesThatMarksInterrupt) {
  const auto curve = [](const std::string& middle) {
    std::string text;
    for (int i = 0; i < 8; ++i) text += (i == 4 ? middle : "") + std::to_string(i) + " 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0\n";
    return text;
  };
  write_file("whole.txt", curve(""));
  // The mark comes before the fifth of eight points and so leaves two curves of four.
  write_file("marked.txt", curve("12345 12345 2 0 0 0 0 0 0 0 0 0 0 0 0 0\n"));
  type("4dscm = 2\n4dsm = 8\nncurve = 3\nnsegments = 4");
  // The table is shared by all drawing, so it is kept here and put back at the end.
  const PrimitiveTable kept = pfun;
  const auto count = [](const std::string& name) {
    type("sload " + name + ".txt\nssave " + name + "\nsload " + name + ".4ds");  // only such files have marks
    pfun = no_primitives();
    pfun.end_quad = [] { ++quads; };
    quads = 0;
    draw_spun_surface();
    return quads;
  };
  // The first point of a tube only tells its direction.
  for (int frame = 0; frame < 2; ++frame) {
    // Of 8 points 7 count, which makes 6 stretches of 3 rings less 2, times 4 sides: 64 quads.
    // Each marked half has 2 stretches, so 4 * 2 * 4 = 32. The second frame shows that drawing
    // leaves the data as they were.
    EXPECT_EQ(count("whole"), 4 * (3 * 6 - 2));
    EXPECT_EQ(count("marked"), 4 * 2 * (3 * 2 - 2));
  }
  pfun = kept;
  type("reset\nsplane 0 5\nunknot 10");
}

TEST_F(FourD, SurfacesAreSavedAndLoaded) {
  type("torus 2 3 60\n4dss = 10\nsplane 0 30\nspin 20 30 40");
  const std::vector<SpinSegment4d> before = spun_surface.segments;
  EXPECT_EQ(type("ssave"), "Data saved to file `surface.4ds'.\n");
  // Eight bytes of header, then four corners of four floats per segment: 300 segments take 19208
  // bytes. Single precision is also why the loaded corners are compared with a tolerance of 1e-5
  // only.
  EXPECT_EQ(read_file("surface.4ds").size(), 8 + 64 * before.size());
  type("torus 2 5 60\nssave other\nundo\nssave same");
  EXPECT_NE(read_file("other.4ds"), read_file("surface.4ds"));
  EXPECT_EQ(read_file("same.4ds"), read_file("surface.4ds"));
  type("spactivate -90 90 0\n4dss = 7\nsload surface.4ds");  // the file's own number of slices holds
  ASSERT_EQ(spun_surface.segments.size(), before.size());
  for (std::size_t i = 0; i < before.size(); ++i)
    EXPECT_LT(distance(spun_surface.segments[i].corners[2], before[i].corners[2]), 1e-5);
  EXPECT_TRUE(spun_surface.segments[0].active);

  write_file("cut.4ds", read_file("surface.4ds").substr(0, 100));
  write_file("curve.txt", "1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16\n");
  write_file("bad.txt", "1 2 3 4 5 6 7 8 9 10 11 12 13 14 15\n");
  write_file("word.txt", "1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 x\n");
  for (const auto& [line, answer] : {std::pair("sload", "*** needs a file name\n"),
                                     std::pair("sload cut.4ds", "*** the file is shorter than it says\n"),
                                     std::pair("sload word.txt", "*** `x' is not a number\n"),
                                     std::pair("sload bad.txt", "*** inappropriate number of coordinates (15)\n")})
    EXPECT_EQ(type(line), answer);
  // A file that is refused must leave the surface in place as it was, not half replaced.
  EXPECT_EQ(spun_surface.segments.size(), before.size());

  type("spsdl a Object Shader\nDebug = 1\nspdxf a\nspface b\nDebug = 0");
  EXPECT_NE(read_file("a.sdl").find("patch Object ("), std::string::npos);
  const std::string patch = read_file("a.sdl"), first_row = patch.substr(0, patch.find(" ),\n\n"));
  EXPECT_NE(patch.find("uknots = ( 2.0, 2.0, 2.0, 3.0"), std::string::npos) << "open from pole to pole";
  EXPECT_EQ(patch.find("uclosed"), std::string::npos);
  // The 10 slices are followed by 3 more control points, so that the patch closes around. Along
  // the arc it stays open, with 31 rows for 30 segments, as the mesh below says too.
  EXPECT_EQ(std::ranges::count(first_row.substr(first_row.find("cv((")), 'v'), 10 + 3);
  const std::string mesh = read_file("a.dxf"), faces = read_file("b.dxf");
  EXPECT_NE(mesh.find(" 71\n31\n 72\n10\n"), std::string::npos);
  EXPECT_TRUE(faces.ends_with("ENDSEC\n0\nEOF\n"));
  type("sload curve.txt");
  EXPECT_EQ(spun_surface.segments[0].corners[3], (Vector4{13, 14, 15, 16}));
  EXPECT_EQ(type("asmovie 0"), "*** Number of frames must be positive.\n");
  EXPECT_EQ(type("asmsetup frame 7"),
            "ALIAS Spun Movie Setup: raytracer  starting at frame 7.000, increment 1.000\n"
            "Shader: SpunKnotShader   Patch: SpunKnot   SDL file: spun\n");
  type("reset\nsplane 0 5\nunknot 10");
}

TEST_F(FourD, AMovieIsRenderedFrameByFrame) {
  // Stands in for the renderer: it notes how many rows of control points the scene in its third
  // argument has, and the frame range it was given.
  write_file("raytracer", "#!/bin/sh\ngrep -c 'cv((' \"$3\" >> frames\necho \"$1 $2\" >> frames\n");
  std::filesystem::permissions("raytracer", std::filesystem::perms::owner_all);
  const std::string path = std::getenv("PATH");
  ::setenv("PATH", (std::filesystem::current_path().string() + ":" + path).c_str(), 1);
  type("torus 2 3 60\n4dss = 10\nsplane 0 30\nspin 0 0 0\nasmsetup frame 3\nasmovie 2 10 0 0");
  // 31 rows of 13 points make 403, each on its own line, since grep counts lines. Two frames from
  // 3 on, in steps of 1, are 3 and 4.
  EXPECT_EQ(read_file("frames"), "403\n-s3.000000 -e3.000000\n403\n-s4.000000 -e4.000000\n");
  ::setenv("PATH", path.c_str(), 1);
  type("reset");
}

}  // namespace
}  // namespace vortikal
