/*
 * Draws links into a list of quads instead of onto a screen and checks that list as a solid: its
 * size, its volume, whether its edges close and whether its normals look outwards. A test sets up
 * the link and the parameters, partly by typed commands, and then calls emitted(), which swaps the
 * global table pfun for the length of one draw_knot(). The geometry helpers work on the returned
 * list alone. The link, par and the drawing mode are global, so within a test a typed line builds
 * on those before it.
 */
#include <map>

#include "core/geometry.h"
#include "core/link.h"
#include "core/numbers.h"
#include "render/appearance/component_colours.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"
#include "render/draw/radius_functions.h"
#include "render/draw/swept_tube.h"
#include "render/draw/tube_geometry.h"
#include "support/session.h"

namespace vortikal {

namespace {

using Quads = std::vector<TubeQuad>;

/// What the drawing sends to an exporter.
int last_quad_number = 0;
// The list is static so that a hook without captures can reach it. It is emptied at the start and
// returned as a copy, so an earlier result stays valid after the next call.
Quads emitted() {
  static Quads quads;
  quads.clear();
  const PrimitiveTable hooks = pfun;
  // The number is noted together with the quad, so after the drawing last_quad_number belongs to
  // the last one sent. Numbers count from 0: a tube of 48 quads leaves 47.
  pfun = quad_hooks([] { quads.push_back(tube_quad), last_quad_number = par.par_Npoly; });
  draw_knot();
  // Without this, later drawings would still go into the list instead of to the hooks that were
  // set before.
  pfun = hooks;
  return quads;
}

// Cuts each quad into the triangles 0-1-2 and 0-2-3 and adds the signed volumes of the tetrahedra
// they form with the origin. The sum is independent of the origin only for a closed surface, and
// positive if the corners run anticlockwise as seen from outside.
double volume(const Quads& quads) {
  double sum = 0;
  for (const TubeQuad& q : quads)
    for (int i : {1, 2}) sum += vec_dot(q.vertex[0], vec_cross(q.vertex[i], q.vertex[i + 1])) / 6;
  return sum;
}

/// Edges that are not run through once in each direction.
int loose_edges(const Quads& quads) {
  // Corners are compared as exact doubles, so neighbouring quads must send the very same numbers
  // for a shared corner; a difference in the last bit makes the edge loose.
  const auto key = [](const Vector3& v) { return std::array{v.x, v.y, v.z}; };
  std::map<std::pair<std::array<double, 3>, std::array<double, 3>>, int> runs;
  for (const TubeQuad& q : quads)
    for (int i = 0; i < 4; ++i) ++runs[{key(q.vertex[i]), key(q.vertex[(i + 1) % 4])}];
  int loose = 0;
  // An edge passes if it runs once from a to b and another runs from b to a. Two runs in the same
  // direction or a missing neighbour make it loose.
  for (const auto& [edge, count] : runs) loose += count != 1 || !runs.count({edge.second, edge.first});
  return loose;
}

/// The quads whose surface looks another way than their normals.
int inner_quads(const Quads& quads) {
  int count = 0;
  for (const TubeQuad& q : quads) {
    // The cross product of the diagonals points to the side from which the corners run
    // anticlockwise: (0,0), (1,0), (1,1), (0,1) give (0, 0, 2). A quad without area gives 0 and is
    // counted too.
    const Vector3 across = vec_cross(q.vertex[2] - q.vertex[0], q.vertex[3] - q.vertex[1]);
    count += vec_dot(across, q.normal[0] + q.normal[1] + q.normal[2] + q.normal[3]) <= 0;
  }
  return count;
}

std::vector<Vector3> trefoil(int beads) {
  std::vector<Vector3> points;
  for (int i = 0; i < beads; ++i) {
    // i stops before beads, because t = 2 pi would repeat the first point.
    const double t = 2 * kPi * i / beads;
    points.push_back(3.0 *
                     Vector3{std::sin(t) + 2 * std::sin(2 * t), std::cos(t) - 2 * std::cos(2 * t), -std::sin(3 * t)});
  }
  return points;
}

/// A rectangle of unit steps that begins in a corner; most of its beads lie in a line.
std::vector<Vector3> lattice_loop(int width, int height) {
  std::vector<Vector3> points;
  Vector3 at;
  // A bead is stored before its step is taken, so the last step returns to the corner without
  // storing it twice. A loop of 6 by 4 has 20 beads, one of 1 by 1 just its four corners.
  for (const auto& [step, count] : {std::pair{kAxisX, width}, {kAxisZ, height}, {-kAxisX, width}, {-kAxisZ, height}})
    for (int i = 0; i < count; ++i) points.push_back(at), at += step;
  return points;
}

}  // namespace

class DrawnTubes : public Session {};

struct ClosedTube {
  const char* name;
  std::vector<Vector3> beads;
  const char* settings;
};
// GoogleTest finds this by argument lookup and prints the name of a failed case instead of its
// bytes.
void PrintTo(const ClosedTube& tube, std::ostream* out) {
  *out << tube.name;
}

class ClosedTubes : public Session, public ::testing::WithParamInterface<ClosedTube> {};

TEST_P(ClosedTubes, AreSolidsWithoutASeam) {
  ASSERT_TRUE(append_component(GetParam().beads, true));
  type(GetParam().settings);
  const Quads quads = emitted();
  // There are ncurve rings of nsegments quads for a bead. The coarse bend has 8 beads, which makes
  // 1 * 5 * 8 = 40 quads.
  EXPECT_EQ(quads.size(), std::size_t(par.ncurve * par.nsegments * link.bead_count));
  EXPECT_EQ(last_quad_number + 1, int(quads.size()));
  EXPECT_EQ(par.npoly, int(quads.size()));
  EXPECT_GT(volume(quads), 0);
  EXPECT_EQ(loose_edges(quads), 0);
  EXPECT_EQ(inner_quads(quads), 0);
}

// The lattice loops start in a corner, so the place where the tube closes on itself falls on a
// bend.
INSTANTIATE_TEST_SUITE_P(
    Draw, ClosedTubes,
    ::testing::Values(ClosedTube{"smooth", trefoil(80), "sradius = 0.5"},
                      ClosedTube{"bend at the first bead", lattice_loop(6, 4), "sradius = 0.2"},
                      ClosedTube{"coarse bend", lattice_loop(2, 2), "sradius = 0.2; ncurve = 1; nsegments = 5"},
                      ClosedTube{"square", lattice_loop(1, 1), "sradius = 0.1; ncurve = 1"},
                      ClosedTube{"twisted", trefoil(80), "sradius = 0.3; twist = 20"},
                      ClosedTube{"waves", trefoil(80), "sradius = 0.3; vcn = 7; vcA = 0.3"},
                      ClosedTube{"rings by curvature", trefoil(80), "mode 512; sradius = 0.3"},
                      ClosedTube{"growing radius", trefoil(80), "surface radf arc 20 div 0.2 add"}));

TEST_F(DrawnTubes, HoldTheVolumeOfPappus) {
  std::vector<Vector3> circle;
  for (int i = 0; i < 200; ++i) circle.push_back(vec_from_cylindrical(5, 2 * kPi * i / 200, 0));
  append_component(circle, true);
  type("sradius = 1; cradius = 1; nsegments = 40");
  // Area of the cross section times the path of its centre. The section is a 40-gon of radius 1
  // with the area 20 * sin(2 pi / 40) = 3.129, the path is 2 pi * 5, and the volume is about 98.3.
  const double expected = 2 * kPi * 5 * 20 * std::sin(2 * kPi / 40);
  for (const char* mode : {"mode s", "mode V"}) {
    type(mode);
    EXPECT_NEAR(volume(emitted()), expected, 0.002 * expected) << mode;
  }
}

TEST_F(DrawnTubes, MeasuredTwistsCloseTheTube) {
  append_component(trefoil(90), true);
  type("twfix");
  EXPECT_NE(par.twist, 0);
  const double twist = par.twist;
  emitted();
  EXPECT_NEAR(missing_twist, 0, 0.02 * std::fabs(twist));
  // The twist is measured again while the component is hidden, and must come out nearly the same.
  type("hide 0; twfix 0");
  EXPECT_NEAR(par.twist, twist, 0.02 * std::fabs(twist));
}

TEST_F(DrawnTubes, WhatOneComponentGetsChangesNoOther) {
  // Gives the corners of component 0 in several modes while the commands in own go to component 1.
  // The reset at the start keeps one call from leaking into the next.
  const auto first_component = [](const std::string& own) {
    type("reset all; torus 2 2 24; " + own + "; sradius = 0.3; cradius = 0.2; nsegments = 9; ncurve = 4");
    std::vector<std::array<double, 3>> corners;
    for (const char* mode : {"mode sc", "mode x"}) {
      type(mode);
      for (const TubeQuad& quad : emitted())
        if (quad.component == 0)
          for (const Vector3& v : quad.vertex) corners.push_back({v.x, v.y, v.z});
    }
    return corners;
  };
  const auto alone = first_component("");
  // The comparison is exact, so even a different rounding in component 0 is noticed.
  for (const char* own : {"mcyl 1 0.5", "nseg 1 5", "ncur 1 2"}) EXPECT_EQ(first_component(own), alone) << own;
}

TEST_F(DrawnTubes, SegmentsMeetAtTheirJoints) {
  append_component(lattice_loop(5, 3), true);
  append_component(trefoil(30), true);
  type("mode V; cradius = 0.3");
  const Quads quads = emitted();
  EXPECT_EQ(quads.size(), std::size_t(par.nsegments * link.bead_count));
  EXPECT_EQ(loose_edges(quads), 0);
  EXPECT_EQ(inner_quads(quads), 0);
  for (const TubeQuad& q : quads)
    for (int i = 0; i < 4; ++i) {
      // Corners 0 and 1 lie at the joint with the next bead, corners 2 and 3 at the quad's own
      // bead.
      const Vector3& joint = link.position[i < 2 ? link.next[q.bead] : q.bead];
      // Only the part along the normal has to equal cradius. At a bend a corner may lie farther
      // from the joint, since the cut through the tube is slanted there.
      EXPECT_NEAR(vec_dot(q.vertex[i] - joint, q.normal[i]), 0.3, 1e-12);
    }
}

TEST_F(DrawnTubes, OpenChainsEndAtTheirBeads) {
  append_component({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}}, false);
  for (const char* mode : {"mode s", "mode V", "mode c"}) {
    type(mode);
    // The limits start outside the chain and the wrong way round, so a mode that sends no quads
    // fails both checks.
    double low = 100, high = -100;
    for (const TubeQuad& q : emitted())
      for (const Vector3& v : q.vertex) low = std::min(low, v.x), high = std::max(high, v.x);
    EXPECT_NEAR(low, 0, 1e-12) << mode;
    EXPECT_NEAR(high, 3, 1e-12) << mode;
  }
}

TEST_F(DrawnTubes, LayersFollowTheirRules) {
  append_component(trefoil(30), true);
  append_component(trefoil(20), true);
  const auto count = [](const char* lines) {
    type(lines);
    return int(emitted().size());
  };
  const int tubes = 50 * 36, cylinders = 50 * 12;
  EXPECT_EQ(count("mode s"), tubes);
  EXPECT_EQ(count("mode sc"), tubes + cylinders);
  // Both letters together still give one set of cylinders, 12 quads for a bead.
  EXPECT_EQ(count("mode cV"), cylinders);
  EXPECT_EQ(count("mode blp"), 0);
  EXPECT_EQ(count("mode 512"), tubes);
  EXPECT_GT(count("mode -1"), tubes);  // every layer at once
  EXPECT_EQ(count("mode sc; hide 1"), 30 * 48);
  EXPECT_EQ(count("mode 512"), 30 * 36);
  EXPECT_EQ(count("hide 1 0; mode s; nseg 0 5; ncur 0 1"), 30 * 5 + 20 * 36);
  draw_component_range = {1, 1};
  // The range holds back the tube of component 0 but none of the cylinders, which also keep 12
  // sides although component 0 has 5 of its own: 720 + 600 quads.
  EXPECT_EQ(count("mode sc"), 20 * 36 + 50 * 12);
  draw_component_range = {};
  EXPECT_EQ(par.dirty, 0);
  type("delete all");
  emitted();
  EXPECT_EQ(par.dirty, 1);  // an empty link draws nothing and is still to be drawn
}

TEST_F(DrawnTubes, RadiusPrograms) {
  struct Case {
    const char* program;
    double radius;
    const char* answer;
  };
  append_component(trefoil(30), true);
  type("sradius = 0.5");
  // An empty answer means that the program was accepted. Dividing by 0 and taking the root of -4
  // leave the first operand as it was, and a rejected program falls back to sradius, not to the
  // radius of the program before it.
  for (const Case& c : std::initializer_list<Case>{
           {"cyl", 0.5, ""},
           {"cyl 3 mul", 1.5, ""},
           {"2 0 div", 2, ""},
           {"4 sqrt dup mul 1 exch sub 4 max", 4, ""},
           {"-4 sqrt", -4, ""},
           {"1 init cyl 2 mul", 1, ""},
           {"0.25 7", 0.25, ""},  // the first value counts
           {"-x 1 add", 1, ""},
           {"1 add", 0.5, "*** stack underflow for `add' command\n"},
           {"x", 0.5, "*** parameter `x' is not a number\n"},
           {"1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1", 0.5, "*** Stack overflow.\n"},
       }) {
    EXPECT_EQ(type(std::string("surface radf ") + c.program), c.answer);
    const TubeQuad quad = emitted().at(100);
    // Corners 0 and 1 are neighbours on a ring of 12, so their distance is the chord 2 r sin(pi /
    // 12). A negative radius such as -4 gives the same chord as 4.
    EXPECT_NEAR(vec_dist(quad.vertex[0], quad.vertex[1]), 2 * std::fabs(c.radius) * std::sin(kPi / 12), 1e-9)
        << c.program;
  }
  EXPECT_EQ(type("surface what"), "*** unknown option `what', choose one of: init radfunc colour\n");

  // Colours stay at their beads, and other links get them, too.
  type("unknot 20; surface colour 5 red; delete us-bead 2");
  // Bead 5 has become bead 4 because bead 2 was deleted in front of it.
  EXPECT_TRUE(surface_colour(4) && !surface_colour(3));
  type("revbeads 0; surface colour 0 blue 3 red");
  // The blue part tells the colours apart: 1 is blue, 0 is red, and 2 stands for a bead without a
  // colour. The last four of the 19 beads have none.
  for (int b = 0; b < 19; ++b) EXPECT_EQ(surface_colour(b) ? surface_colour(b)->z : 2, b < 3 ? 1 : b < 15 ? 0 : 2) << b;
  type("unknot 20");
  for (int b = 0; b < 20; ++b) EXPECT_TRUE(surface_colour(b) && surface_colour(b)->z == (b < 3)) << b;
  // Those of the ends, too.
  type("open 0; ncurve = 8");
  EXPECT_EQ(emitted().front().bead, 0);
  EXPECT_EQ(emitted().back().bead, link.bead_count - 1);
  type("reset all");
  EXPECT_FALSE(surface_colour(0));
}

TEST_F(DrawnTubes, LimitsOfResolution) {
  append_component(trefoil(10), true);
  type("nsegments = 1000; ncurve = 100");
  // Too large values are reported and cut down when twfix uses them; the second twfix is silent
  // because they are within the limits by then.
  EXPECT_NE(type("twfix").find("Absurdly large value (100) of ncur found"), std::string::npos);
  EXPECT_EQ(par.nsegments, 40);
  EXPECT_EQ(par.ncurve, 60);
  EXPECT_EQ(type("twfix"), "");
  type("3dop maxnseg 70; nseg 0 90");
  EXPECT_EQ(link.component[0].nseg, 70);
  // Puts back the limit of 40 that was met above.
  type("3dop maxnseg 40");
}

TEST_F(DrawnTubes, DrawingFunctions) {
  append_component(trefoil(10), true);
  static int files = 0;
  register_draw_function({.name = "zigzag", .hooks = quad_hooks([] { ++files; }), .writes_file = true, .broken = true});
  // The command does not know the function although it is registered; set_draw_function() below
  // does find it.
  EXPECT_EQ(type("draw zigzag"), "*** Unknown drawing function.\n");
  EXPECT_EQ(type("draw"), "*** needs at least one argument\n");
  type("draw no");
  EXPECT_EQ(last_drawing_function(), "no");
  save_restore_draw_function(0);
  set_draw_function("zigzag");
  type("draw nonsense");
  // The failed command has left zigzag in place.
  EXPECT_TRUE(drawing_function_is_broken());
  draw_knot();
  EXPECT_EQ(files, 10 * 36);
  save_restore_draw_function(1);
  EXPECT_FALSE(drawing_function_is_broken());
  EXPECT_EQ(pfun, default_primitives());
  draw_knot();
  EXPECT_EQ(files, 10 * 36);
  EXPECT_EQ(type("draw ws; background"), "1.000000 1.000000 1.000000\nrgb:1.000/1.000/1.000\nrgbi:255/255/255\n");
  EXPECT_EQ(last_drawing_function(), "no");
}

TEST_F(DrawnTubes, TheLookIsKept) {
  type("cyl-rad = 0.3; mode cb; ccmode = 4; parsave; cyl-rad = 1; mode s; ccmode = 1; parrestore");
  EXPECT_EQ(par.cradius, 0.3);
  EXPECT_EQ(par.cyl_rad, 0.3);
  // 18 is 16 + 2, one bit for each letter of the mode.
  EXPECT_EQ(knot_drawing_mode, 18u);
  EXPECT_EQ(par.ccmode, kMaterialColour);
  // Cleared by hand, so that only the next line can set it again.
  par.dirty = 0;
  type("trz = 1; bradius = 0.5; ncurve = 5");
  EXPECT_EQ(par.dirty, 1);  // beads are on show
}

}  // namespace vortikal
