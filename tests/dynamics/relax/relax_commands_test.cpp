/*
 * Types command lines into a session and checks what the relaxation does, either by the text it
 * answers or by the global state the commands leave in `link`, `par` and `anchor_positions`. Most
 * tests build a torus knot, set parameters, run some steps with `ago` or `go` and then look at
 * bead positions, forces or masses. As that state is global and settings last from line to line,
 * tests with a table clear the link and reset the parameters before each row. The later tests read
 * back the trace, map and field line files that commands write.
 */
#include <algorithm>
#include <cmath>
#include <sstream>

#include "core/link.h"
#include "core/numbers.h"
#include "dynamics/relax/collision.h"
#include "dynamics/relax/forces.h"
#include "dynamics/relax/relax.h"
#include "dynamics/watch/field_lines.h"
#include "support/invariants.h"
#include "support/session.h"

namespace vortikal {

class RelaxCommands : public Session {};

TEST_F(RelaxCommands, AnswerAsTyped) {
  // The answer is all the text that the lines of a row print together, so a silent command adds
  // nothing. In the third row the counter starts at 95 with a target of 100, so `ago 50` takes
  // only 5 steps. A range past the end is cut to the link: `rmass 0 100000 0.5` reports beads #0
  // to #39.
  const std::pair<const char*, const char*> cases[] = {
      {"ago 7\nparam iteration", "iteration = 7\n"},
      {"go\nparam iteration", "iteration = 1\n"},
      {"iteration = 95\nittarget = 100\nago 50\nparam iteration", "iteration = 100\n"},
      {"go until 5 60\nparam iteration",
       "Relaxing for 5 iterations or 60.0 seconds, whichever is less\niteration = 5\n"},
      {"go setlimit 30\ngo 10 limit 0\nparam iteration", "iteration = 0\n"},
      {"go 10 limit 30\nparam iteration", "iteration = 10\n"},
      {"HVA = 1\nago 2\nHVA = 0", "not implemented yet\n"},
      {"verbose = 2\ngo beadlimit 5000", "relaxation bead limit set to 5000\n"},
      {"rmsgo 1", "*** no places to start from, use `rmsgo init' first\n"},
      {"delete all\nrmsgo init", "*** too few beads!\n"},
      {"collision a", "Collision constraint set to: allow collisions.\n"},
      {"collision x", "*** Unknown collision constraint.\nCollision constraint set to: fast no collisions.\n"},
      {"selfavoid 0 2\nselfavoid 1 2 3 4 5 6 7\nselfavoid", "0 2 1 1 1 1\n0 2 1 1 1 1\n"},
      {"force 3", "Force type is 3.\n"},
      {"rocket centre 1 2 3",
       "Pinwheel Rockets: strength 1.02           orientation (1.00, 0.00, 0.00),  centre (1.00, 2.00, 3.00)\n"},
      {"velocity 1 0 0 comp 1", "*** Component numbers 1 to 1 out of range\n"},
      {"velocity 1 0 0 bead", "Missing a parameter\n"},
      {"velocity 1 0 0 bead 40", "*** Bead numbers 40 to 40 out of range\n"},
      {"velocity 1 0 0 foo", "*** Unknown option `foo'\n"},
      {"rmass", "bead r-masses disbled\n"},
      {"rmass 0 100000 0.5", "setting rmasses of beads #0 to #39 to 0.500000\nr-masses count after `rmass on'\n"},
      {"rmass 40 1", "*** no bead `40'\n"},
      {"rmass LIST", "*** unknown option `LIST'\n"},
      {"rmass on\nrmass 3 2\nrmass listset", "enabling bead r-masses enabled\nrmass 3 2.000000\n"},
      {"rmass on\nrmass ends all 0\nrmass listset",
       "enabling bead r-masses enabled\nsetting rmasses of end beads in components #0 to #0 to value 0.000000.\n"},
      {"open 0\nverbose = 0\nrmass open\nrmass listset", "rmass 0 0.000000\nrmass 39 0.000000\n"},
      {"verbose = 0\nrmass insphere 0.5", "bead rmasses inside utility sphere set to 0.500000\n"},
      {"safe", "Current position is safe.\n"},
      {"close = 50\nsafe -s", "false\n"},
      {"close = 0\nclose = -1", "*** strands can pass through each other while `close' isn't above 0\n"},
      {"if unsafe \"echo no\"\nif safe \"echo yes\"\nif compsep \"echo apart\"", "yes\napart\n"},
      {"delete minaccel 2", "*** `delete minaccel' is not possible\n"},
      {"bswap l l", "*** Unknown or bad arguments.\n"},
      {"mechforce = 0\nelecforce = 0\nfmax", "Maximum force of 0.000000 on bead 0.\n"},
      {"delete all\nfmax set\nparam fmax", "Maximum force of -1.000000 on bead -102 (`fmax' set).\nfmax = -1.000000\n"},
      {"unknot 5\npairs list", "0 (0)  2 (0)\n0 (0)  3 (0)\n1 (0)  3 (0)\n1 (0)  4 (0)\n2 (0)  4 (0)\n"},
      {"pairs dhist 3 0", "*** Bad value of 0.000000 for bin size.\n"},
  };
  for (const auto& [lines, answer] : cases) {
    // The answer to these lines isn't compared, so the text about the new torus stays out of the
    // row's answer. Settings such as `close = 50` would otherwise reach the next row.
    type("delete all\nreset\ntorus 2 3 40");
    EXPECT_EQ(type(lines), answer) << lines;
  }
  // The loop clears only before a row, so what the last row leaves has to go here.
  type("delete all\nreset");
}

TEST_F(RelaxCommands, RmsgoStopsAtTheDistance) {
  type("torus 2 3 100\nrmsgo timeout 1000\nrmsgo init");
  const std::vector<Vector3> start(link.position.begin(), link.position.begin() + 100);
  // The run can stop only after a whole step, so the distance ends somewhat above 1.5. The upper
  // limit of 2.5 catches a run that goes on too long.
  type("rmsgo 1.5");
  EXPECT_GE(rms_displacement(), 1.5);
  EXPECT_LT(rms_displacement(), 2.5);
}

TEST_F(RelaxCommands, MassesFreezeAndSmooth) {
  type("torus 2 3 40\nrmass 5 0\nrmass on");
  const Vector3 frozen = link.position[5];
  type("ago 20");
  // Compared exactly: a bead of mass 0 must not move by even a rounding error in 20 steps.
  EXPECT_EQ(link.position[5], frozen);
  EXPECT_NE(link.position[6], frozen);
  // Even beads get 0 and odd ones 3. With 40 beads the pattern also fits where bead 39 meets bead
  // 0.
  for (int i = 0; i < 40; ++i) link.rmass.change()[i] = i % 2 * 3;
  type("rmass average");
  // Each mass becomes the mean of itself and its two neighbours: (0 + 3 + 0) / 3 = 1 for odd beads
  // and (3 + 0 + 3) / 3 = 2 for even ones. The old values have to be used throughout; overwriting
  // them on the way would give bead 1 (2 + 3 + 0) / 3 instead.
  for (int i = 0; i < 40; ++i) EXPECT_EQ(link.rmass[i], i % 2 ? 1 : 2);
  type("reset");
  EXPECT_EQ(link.rmass[0], 1);
}

TEST_F(RelaxCommands, FrozenBeadsStayFrozenThroughEdits) {
  // These edits scale, remove, add or renumber beads, or split cylinders during a run, so the
  // masses have to move along with their beads.
  for (const char* edit : {"scale 2\nundo", "delete bead 20", "delete downto 38", "split cyl 20", "fitto natsize",
                           "dup 0", "stusplit = 1\nhooke = 300\nelecforce = 0\nago 300"}) {
    type("delete all\nreset\ntorus 2 3 40\nrmass 3 8 0\nrmass on");
    type(edit);
    // A lower limit is enough, since an edit may remove some of the frozen beads or add others
    // between them.
    EXPECT_GE(std::ranges::count(link.rmass, 0.0), 4) << edit;
    // Bead 20 lies far from the frozen range, also after the few beads that are removed, so a 0
    // here would mean that masses have spread or slipped.
    EXPECT_EQ(link.rmass[20], 1) << edit;
  }
  // No reset comes first: a newly built link must not take over the zeros of the one before it.
  type("torus 2 3 40");
  EXPECT_EQ(std::ranges::count(link.rmass, 0.0), 0);
}

TEST_F(RelaxCommands, ForceTypesMoveAsTheyShould) {
  type("torus 2 3 40\nhooke = 30\nforce 64");
  std::vector<Vector3> before = link.position;
  type("ago 1");
  for (int i = 0; i < 40; ++i) {
    // Forces of type 64 leave x alone to the last bit, which the trace test further down builds
    // on.
    EXPECT_EQ(link.position[i].x, before[i].x);
    EXPECT_LT(std::fabs(link.position[i].z - before[i].z), par.max_dr);  // the cap holds for the full step
  }
  // Without forces a bead goes on with its velocity; the wall throws it back.
  type(
      "delete all\nreset\ntorus 2 3 40\nmechforce = 0\nelecforce = 0\nmax-dr = 1\nclose = 0.1\nforce 1\nvelocity 0 -1 "
      "0");
  before = link.position;
  type("ago 1");
  // With no force the velocity of -1 is kept, and one step carries the bead 0.75 down. `max-dr =
  // 1` leaves room for that, so the cap doesn't shorten it.
  EXPECT_NEAR(link.position[7].y, before[7].y - 0.75, 1e-12);
  type("wall = 1\nwalvalue = -3");
  // The bead starts at -2.75, so its step of -0.75 would end at -3.5, half a unit behind the wall
  // at -3. Mirrored at the wall that is -2.5, and the velocity turns from -1 to 1.
  link.position[7].y = -3.5 + 0.75;
  type("ago 1");
  EXPECT_NEAR(link.position[7].y, -2.5, 1e-12);
  EXPECT_EQ(link.velocity[7].y, 1);
}

TEST_F(RelaxCommands, FmaxMeasuresTheLinkAsItLies) {
  // Scaling after the run leaves the forces of the larger link behind, so `fmax set` has to work
  // them out afresh.
  type("torus 2 3 40\nago 3\nscale 0.3\nfmax set");
  const double measured = par.fmax;
  type("ago 1");  // acts on the same places
  double largest = 0;
  for (int i = 0; i < 40; ++i) largest = std::max(largest, vec_length(link.force[i]));
  // The step computes its forces before it moves the beads, so `link.force` still belongs to the
  // places that were measured. Both values come from the same positions and have to agree exactly.
  EXPECT_EQ(largest, measured);
}

TEST_F(RelaxCommands, AnchorsStayWithTheirLink) {
  type("torus 2 3 40\nanchor = 1\nmechforce = 0\nelecforce = 0\nancauto = 0\nanchor beads 5 6");
  const Vector3 place = link.position[5];
  // Runs the lines, notes where the bead is after them, and tells whether three steps bring it
  // nearer to the anchored place. With the other two forces at 0, the pull of the anchor is what
  // is left to do so.
  const auto pulls = [&](const char* lines, int bead) {
    type(lines);
    const Vector3 before = link.position[bead];
    type("go 3");
    return vec_dist(link.position[bead], place) < vec_dist(before, place);
  };
  // The link moves away by 3 while the anchor stays where it was set, so the bead is drawn back.
  EXPECT_TRUE(pulls("translate 3 0 0", 5));
  // Two beads below it are gone, so the anchored bead 5 is now bead 3.
  EXPECT_TRUE(pulls("delete bead 2\ndelete bead 1", 3)) << "the bead has another number now";
  // A new link has no part in the anchors of the one before, so its bead 3 isn't drawn there.
  EXPECT_FALSE(pulls("torus 2 5 40", 3));
  // The undos bring back the earlier link, and its anchor has to come back with it.
  EXPECT_TRUE(pulls("undo\nundo", 3));
}

TEST_F(RelaxCommands, AnchorsHoldTheirBeadsAndNoOthers) {
  type("torus 2 3 40\nanchor = 1\nmechforce = 0\nelecforce = 0\nanchor beads 0 10 2");
  // An anchored bead that lies at its anchor feels no force, so the beads are lifted by 1 to make
  // the anchors show.
  for (int i = 0; i < 40; ++i) link.position[i] += {0, 0, 1};
  type("ago 1");
  // The end of the range doesn't count: `0 10 2` holds beads 0, 2, 4, 6 and 8, but not 10.
  for (int i = 0; i < 40; ++i) EXPECT_EQ(link.force[i] != kOrigin, i < 10 && i % 2 == 0) << i;
}

TEST_F(RelaxCommands, StuckCylindersAreSplitAndTheRunGoesOn) {
  // Strong springs without repulsion pull the knot tight until cylinders get stuck.
  type("torus 2 3 30\nelecforce = 0\nhooke = 300\nstusplit = 10\nago 300");
  EXPECT_GT(link.bead_count, 30);
  // Splitting must neither end the run early nor cost it iterations.
  EXPECT_EQ(par.iteration, 300);
  EXPECT_EQ(link_determinant(), 3);
  // A few anchors hold only their own beads, whose numbers are others now.
  type("delete all\nreset\ntorus 2 3 30\nelecforce = 0\nhooke = 300\nstusplit = 10\nanchor = 1\nanchor beads 29 30");
  const Vector3 place = link.position[29];
  // The first run splits cylinders. The springs and the splitting are then turned off, so that in
  // the last step only the anchor can give a force.
  type("ago 300\nmechforce = 0\nstusplit = 0\nago 1");
  EXPECT_GT(link.bead_count, 30);
  // Only the first `bead_count` entries belong to the link, so the count stops there.
  EXPECT_EQ(std::ranges::count_if(link.force.begin(), link.force.begin() + link.bead_count,
                                  [](const Vector3& force) { return force != kOrigin; }),
            1);
  // Bead 29 was the last one and still is, under a higher number, as the new beads come before it.
  // Its anchor has to be found under that number, at the old place.
  EXPECT_EQ(anchor_positions[link.bead_count - 1], place);
}

TEST_F(RelaxCommands, DeletingBeadsKeepsTheKnot) {
  const struct {
    const char* lines;
    int determinant, fewest, most;  // beads that such a knot or link needs, and what is good enough
  } cases[] = {{"torus 2 3 200", 3, 6, 9},
               {"torus 2 5 300", 5, 8, 12},
               {"torus 3 4 300", 3, 8, 12},
               {"torus 2 2 200", 2, 10, 12}};
  for (const auto& c : cases) {
    type("delete all\nreset");
    type(c.lines);
    link.rmass.change()[0] = 0.5;
    type("delete downto 100");
    EXPECT_EQ(link.bead_count, 100) << c.lines;
    // No knot can do with 0 beads, so deletion has to stop by itself where one bead less would
    // change the knot. For the trefoil, 6 straight edges are the least possible, and up to 9 will
    // do.
    type("delete downto 0");
    EXPECT_GE(link.bead_count, c.fewest) << c.lines;
    EXPECT_LE(link.bead_count, c.most) << c.lines;
    EXPECT_EQ(link_determinant(), c.determinant) << c.lines;
    EXPECT_TRUE(is_safe()) << c.lines;
    EXPECT_EQ(par.nbeads, link.bead_count);
  }
  // One bead at a time: a component keeps `dbmin` of them, and later components move down.
  type("delete all\nreset\nunknot 6\nnew = 0\nunknot 20\ntranslate 30 0 0 1");
  type("delete bead 1");
  // The first ring falls from 6 beads to 5, so the second one begins at 5 and no longer at 6. With
  // 5 beads left the next deletion is refused.
  EXPECT_EQ(link.component[1].first, 5);
  EXPECT_EQ(type("delete bead 1"), "bead 1 can't be deleted\n");
}

TEST_F(RelaxCommands, TraceShowsTheRun) {
  type("torus 2 3 40\nforce 64");
  link.position[3].x = 12;
  link.position[4].x = -12;
  // Ten rows of five iterations each, which gives the 50 iterations checked at the end.
  type("close = 0\nsnaff trace 10 5");
  const std::string image = read_file("trace.ppm"), header = "P6\n40 10\n255\n";
  ASSERT_EQ(image.size(), header.size() + 3 * 40 * 10);
  EXPECT_EQ(image.substr(0, header.size()), header);
  for (int row = 0; row < 10; ++row) {
    // A row has 40 pixels of three bytes, one pixel for each bead. Force type 64 keeps x, so beads
    // 3 and 4, placed at 12 and -12, show the same two extremes in each row. The cast is needed
    // because a signed char would turn 254 into -2.
    EXPECT_EQ((unsigned char)image[header.size() + 3 * (40 * row + 3)], 254);
    EXPECT_EQ((unsigned char)image[header.size() + 3 * (40 * row + 4)], 0);
  }
  EXPECT_EQ(par.iteration, 50);
}

TEST_F(RelaxCommands, MapIsWrittenWithoutWindows) {
  type("delete all");
  EXPECT_EQ(type("map csvout"), "*** nothing to output!\n");
  type("torus 2 3 50\nmap mode beads");
  EXPECT_EQ(type("map csvout"), "bead proximity map written to file `proxmap.csv'\n");
  const std::string table = read_file("proxmap.csv");
  EXPECT_EQ(std::count(table.begin(), table.end(), '\n'), 50);
  // The second number of the first row is the distance between beads 0 and 1.
  EXPECT_NEAR(std::stod(table.substr(table.find(' '))), vec_dist(link.position[0], link.position[1]), 1e-6);
  EXPECT_EQ(type("map heatmap 1\nmap imgout m"),
            "current heatmap is 1\nProximity map image of size 50 by 50 written to file `m.ppm'\n");
  const std::string image = read_file("m.ppm");
  // Cell (0, 0) is the first pixel of the last row; the distance 0 is white.
  EXPECT_EQ((unsigned char)image[image.size() - 3 * 50], 255);
  // Bad values are refused and the old ones stay: the distance is still 20 and the mode still
  // `beads'.
  EXPECT_EQ(type("map heatmap 5\nmap cldist 0\nmap mode foo"),
            "*** shocking value of 5 for heatmap\n"
            "*** unfortunate value of 0.000000 for clamping distance, ignoring...\nclipping distance is 20.00\n"
            "*** unknown option foo, use one of: edges/cylinders beads/vertices lattice\nmap mode is `beads'\n");
  // Both attempts fail for the 60 beads, but the advice about the limit comes only with the first.
  EXPECT_EQ(type("map nbeads 10\nnew = 1\ntorus 2 3 60\nmap csvout\nmap csvout"),
            "Bead limit set to 10\nConstructing torus knot (2, 3)\n*** map: too many beads!\n"
            "only allowing 10 but you have 60, use `map nbeads NEWMAX' to increase limit\n"
            "*** nothing to output!\n*** nothing to output!\n");
  type("map nbeads 1500\nmap mode edges\nmap heatmap 0");
  // An open strand isn't closed by the map either: its last bead is as far from the first edge as it looks.
  type("delete all\nline number 6\nline\nmap csvout");
  const std::string open = read_file("proxmap.csv");
  // The search starts before the last line break, so it finds the one that ends the row before.
  const std::size_t last_row = open.rfind('\n', open.size() - 2) + 1;
  // On a straight line bead 1 is the end of the first edge that lies nearer to bead 5. A closing
  // edge from bead 5 to bead 0 would touch the first edge and give 0.
  EXPECT_NEAR(std::stod(open.substr(last_row)), vec_dist(link.position[5], link.position[1]), 1e-6);
}

TEST_F(RelaxCommands, FieldLinesFollowTheLawOfBiotAndSavart) {
  // On the axis of a ring of radius 1 the field is 2 pi / (1 + z^2)^(3/2) along the axis.
  std::vector<Vector3> ring;
  for (int i = 0; i < 2000; ++i) ring.push_back(vec_from_cylindrical(1, 2 * kPi * i / 2000, 0));
  // This single bead serves as a start for field lines: `install` takes it over as the custom
  // tracer, after which it is deleted and the ring takes its place as the wire.
  append_component({{0, 0, 0.5}}, false);
  type("field type magnetic tracer custom install step 0.001 npoints 1\ndelete all");
  append_component(ring, true);
  // With this value the drawing writes its points to the file `f` and then sets `Debug` back to 0,
  // so it has to be set again before each dump.
  par.Debug = 8888;
  field_draw_lines();
  EXPECT_EQ(par.Debug, 0);
  double x, y, z0, z1;
  const std::string dump = read_file("f");
  ASSERT_EQ(std::sscanf(dump.c_str(), "%lf %lf %lf %lf %lf %lf", &x, &y, &z0, &x, &y, &z1), 6);
  // At z = 0.5 the law gives 2 pi / 1.25^1.5, about 4.50. The rise in z divided by the step of
  // 0.001 has to come near it.
  EXPECT_NEAR((z1 - z0) / 0.001, 2 * kPi / std::pow(1.25, 1.5), 0.02);
  EXPECT_EQ(std::count(dump.begin(), dump.end(), '\n'), 6);  // two halves of two points and an empty line
  EXPECT_EQ(type("field"),
            "Current field type is `magnetic', traced using the `custom' method.\n2 points drawn in 1 field lines\n");
  // Those that start at a bead go round the wire.
  type("delete all\nfield tracer beads step 0.02 npoints 200");
  std::vector<Vector3> wide;
  for (int i = 0; i < 100; ++i) wide.push_back(vec_from_cylindrical(20, 2 * kPi * i / 100, 0));
  append_component(wide, true);
  par.Debug = 8888;
  field_draw_lines();
  std::istringstream lines(read_file("f"));
  // The expression is the distance of a point from the circle of radius 20. A line that starts 1
  // away from the wire should keep that distance all the way round. Reading numbers skips the
  // empty lines between the halves.
  for (double z; lines >> x >> y >> z;) ASSERT_NEAR(std::hypot(std::hypot(x, y) - 20, z), 1, 0.2);

  // Short names are completed, as `s` to `standardmap`. After the refused `npoints 0` the rest of
  // that line is dropped, so no answer about `lorenz` follows.
  EXPECT_EQ(type("reset > said\nfield type s\nfield type 3\nfield s 0.05\nfield npoints 0 type lorenz\nfield k 1"),
            "field type set to `standardmap'\nfield type set to `3dstandardmap'\nstep set to 0.050000\n"
            "*** absurd value of 0 for npoints (should be positive)\n"
            "*** unknown option `k', choose from: type tracer npoints ncells step gsize start install\n");
}

}  // namespace vortikal
