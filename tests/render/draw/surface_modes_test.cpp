
/*
 * Sends a hand-made square through break_up_stuff() and emit_tube_quad(), which change the global
 * tube_quad in place, and looks at the corners or normals that come out. The number of the quad is
 * read from par.par_Npoly, so a test sets both before the call. The remaining tests compare the
 * answers of the commands that steer these looks.
 */
#include "core/link.h"
#include "render/draw/breakup.h"
#include "render/draw/tube_geometry.h"
#include "support/session.h"

namespace vortikal {

namespace {

/// A square in the plane z = 1, which looks upwards.
TubeQuad square() {
  TubeQuad quad;
  quad.vertex = {{{0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}}};
  quad.normal.fill(kAxisZ);
  return quad;
}

class SurfaceModes : public Session {
 protected:
  SurfaceModes() { tube_quad = square(); }
  // These parameters decide how quads are moved and skipped, and the tests here set them, so they
  // go back to 0 for the next one.
  ~SurfaceModes() override { type("reset all\npar0 = 0\ni = 0\nj = 0\nk = 0"); }
};

TEST_F(SurfaceModes, BreakingUpMovesEachQuad) {
  const struct {
    const char* lines;
    int npoly;
    std::array<Vector3, 4> corners;
  } kCases[] = {{"breakup f 1\nbroff = 0", 0, square().vertex},
                {"broff = 0.5", 0, {{{0, 0, 3}, {1, 0, 3}, {1, 1, 3}, {0, 1, 3}}}},
                {"broff = 0\nbreakup f 2\nbreakup o 0 0 0\nbreakup x 2 0 0\nbreakup y 0 3 0\npar0 = 1\nnsegments = 4",
                 6,
                 {{{4, 3, 0}, {6, 3, 0}, {6, 6, 0}, {4, 6, 0}}}},
                {"par0 = 0", 6, square().vertex},
                {"breakup t 0 0 2", 0, {{{0, 0, 3}, {1, 0, 3}, {1, 1, 3}, {0, 1, 3}}}},
                {"breakup t 0 0 0\nbreakup r 0 0 90", 0, {{{0, 0, 1}, {0, 1, 1}, {-1, 1, 1}, {-1, 0, 1}}}},
                {"breakup f 4\nv-dist = 2", 0, {{{0, 0, 1}, {2, 0, 1}, {2, 2, 1}, {0, 2, 1}}}}};
  // Settings stay from case to case: the second needs breakup f 1 from the first. The third lays
  // the quads out in rows of nsegments = 4 tiles, so quad 6 is in column 2 of row 1 and its first
  // corner goes to 2 * (2, 0, 0) + 1 * (0, 3, 0) = (4, 3, 0). With par0 = 0 it stays where it was.
  for (const auto& c : kCases) {
    type(c.lines);
    tube_quad = square();
    par.par_Npoly = c.npoly;
    break_up_stuff();
    for (int i = 0; i < 4; ++i) EXPECT_LT(vec_dist(tube_quad.vertex[i], c.corners[i]), 1e-9) << c.lines << i;
  }
}

TEST_F(SurfaceModes, QuadsAreSkippedAndFlattened) {
  type("torus 2 3 20\ndraw skipping\ni = 1\nj = 2\nk = 3");
  std::string seen;
  for (int n = 0; n < 8; ++n) {
    tube_quad = square();
    par.par_Npoly = n;
    emit_tube_quad();
    // A skipped quad is still sent, but shrunk to a point. With i, j, k = 1, 2, 3 the pattern
    // repeats after six: one skipped, three drawn, two skipped.
    seen += tube_quad.vertex[2] == tube_quad.vertex[0] ? '.' : '#';
  }
  EXPECT_EQ(seen, ".###...#");

  type("draw flat");
  tube_quad = square();
  tube_quad.normal = {kAxisX, kAxisY, kAxisX, kAxisY};
  emit_tube_quad();
  // All four normals give way to that of the face, which here looks along z.
  EXPECT_EQ(tube_quad.normal[3], kAxisZ);
  tube_quad.normal.fill(-1 * kAxisZ);  // folded over, as at the inside of a sharp bend
  emit_tube_quad();
  // The flat normal stays on the side of the normals that were given.
  EXPECT_EQ(tube_quad.normal[3], -1 * kAxisZ);
  tube_quad.normal = {kAxisX, kAxisX, kAxisY, kAxisY};
  type("draw hflat");
  emit_tube_quad();
  // Unlike flat, hflat lets the two ends of the quad keep different normals.
  EXPECT_EQ(tube_quad.normal[1], kAxisX);
  EXPECT_EQ(tube_quad.normal[2], kAxisY);
}

TEST_F(SurfaceModes, ForcesGlowThoughTheyCameLater) {
  type("fmax = 0\ntorus 2 3 20\ndraw forces");
  // The force is written after the look was chosen, so the maximum, its length 2, has to be found
  // when the quad is sent.
  link.force[3] = 2 * kAxisZ;
  par.par_Npoly = 0;
  emit_tube_quad();
  EXPECT_EQ(parameter("fmax"), 2);
  type("fmax = 0");
}

TEST_F(SurfaceModes, TheCommandsAnswer) {
  for (const char* line : {"breakup r", "breakup s 0.5"})
    EXPECT_EQ(type(line), "*** Command needs some parameters.\n") << line;
  // The answer to breakup x tells all three vectors, so the other two are set first.
  type("breakup o 0 0 0\nbreakup y 0 3 0");
  EXPECT_EQ(type("breakup x 1 2 3"),
            "xHat = (1.000, 2.000, 3.000)\nyHat = (0.000, 3.000, 0.000)\norigin = (0.000, 0.000, 0.000)\n");
  EXPECT_EQ(type("draw SE 0.5"),
            "Rendering parameters set to:\nlinear = 0.500000, quadratic = 1.000000, ambient = 0.000000,\n"
            "clamp = 0, maxdist = 1000.00 (not used)\n");
  EXPECT_EQ(type("draw skipping"), "*** i + j + k must be greater than zero.\n");
  // i, j and k were all 0, and k is raised so that the sum is positive again.
  EXPECT_EQ(parameter("k"), 102);
}

TEST_F(SurfaceModes, TheTroughTakesItsProfileFromTheLink) {
  // Two beads do not enclose an area and are refused as a profile.
  EXPECT_EQ(type("line numb 2\nline\ntrough xsect"), "*** bad value of `2' for number of beads\n");
  write_file("square.txt", "10 10 0\n-10 10 0\n-10 -10 0\n10 -10 0\n");
  type("load square.txt");
  // The corners at 10 and -10 come out as 1 and -1.
  EXPECT_EQ(type("trough xsect\ntrough print"),
            "current knot with 4 beads installed as trough cross section\n"
            "0: 1.000000 1.000000\n1: -1.000000 1.000000\n2: -1.000000 -1.000000\n3: 1.000000 -1.000000\n");
}

}  // namespace

}  // namespace vortikal
