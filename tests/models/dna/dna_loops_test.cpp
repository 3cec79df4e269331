/*
 * Runs the random search for DNA loops with `ldna` and checks the loops, the figures made from
 * them and the files that keep them. A search that succeeds leaves an inverse and a direct pair in
 * the global `dna`, with the exit points t, u, v and w; fetching a pair copies loops into the
 * global `link`, and `ldna pre` or `ldna post` joins them to circles. The tests therefore search
 * first, fetch a pair, change the link or `dna`, and then join. They share these globals and the
 * utility sphere, which the fixture resets around each test.
 */
#include "models/dna/dna_loops.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>

#include "core/borrowing.h"
#include "core/link.h"
#include "core/numbers.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/integrators.h"
#include "models/dna/dna_figures.h"
#include "models/dna/dna_search.h"
#include "render/appearance/component_colours.h"
#include "support/session.h"

namespace vortikal {
namespace {

class DnaLoops : public Session {
 protected:
  // The fixed seed makes the searches of a test run through the same random numbers on each run,
  // so thresholds on their results are repeatable. `verbose` is 0 here; a test that compares the
  // answers to options has to turn it on.
  DnaLoops() {
    type("reset all\nverbose = 0");
    dna = {};
    dna_search = {};
    seed_random(5);
  }
  ~DnaLoops() override {
    type("tfunc reset\ndelete all\nreset all");
    dna = {};
    dna_search = {};
  }
  // Stops at `component_count`, since records behind it aren't part of the link.
  static int closed_components() {
    return int(std::count_if(link.component.begin(), link.component.begin() + link.component_count,
                             [](const ComponentRecord& c) { return c.closed; }));
  }
};

TEST_F(DnaLoops, ASearchFindsLoopsOfBothTypes) {
  type("ldna 20000");
  ASSERT_TRUE(dna.solution);
  const double r = utility_sphere.radius;
  for (const char* name : {"inv", "dir"}) {
    type(std::string("load |") + name);
    ASSERT_EQ(link.component_count, 2) << name;
    // Strand 0 has 10 edges and a length of 7.2 radii, strand 1 has 20 edges and 14.4 radii. The
    // strands are open, so they have one bead more than edges.
    for (int k = 0; k < 2; ++k) {
      const ComponentRecord& c = link.component[k];
      EXPECT_FALSE(c.closed);
      EXPECT_EQ(c.beads(), k ? 21 : 11);
      EXPECT_NEAR(component_edge_stats(k).total / r, k ? 14.4 : 7.2, 0.004 * 14.4);
      for (int b = c.first; b <= c.last; ++b) {
        const double height = vec_length(link.position[b]);
        // The strands run outside the sphere and touch it with their two end beads alone; heights
        // are measured from the origin, where the sphere is centred here.
        EXPECT_GE(height, r * (1 - 1e-9));
        if (b == c.first || b == c.last) {
          EXPECT_NEAR(height, r, 1e-9);
        }
      }
    }
  }
  EXPECT_LE(dna.inverse.chosen.acn, 0.1);
  EXPECT_GE(dna.direct.chosen.acn, 0.6);
  EXPECT_NEAR(vec_dot(dna.t.at, dna.u.at), 0, 1e-9);
  EXPECT_NEAR(vec_dot(dna.v.at, dna.w.at), 0, 1e-9);
}

/// Few samples would miss strands that pass near each other: two rings have a whole linking number.
TEST_F(DnaLoops, ResultsAreExact) {
  // The random numbers go on from search to search, so the ten rounds test different solutions.
  for (int i = 0; i < 10; ++i) {
    type("ldna 20000");
    ASSERT_TRUE(dna.solution);
    // The linking number enters the writhe twice, so the value has to be an even whole number.
    // `std::remainder` takes the nearest multiple: 1.9999999 gives -0.0000001, where `fmod` would
    // give nearly 2.
    EXPECT_NEAR(std::remainder(dna.direct.post.space_writhe, 2), 0, 1e-6);
    EXPECT_LE(dna.direct.chosen.acn, dna.direct.total.acn);
  }
}

TEST_F(DnaLoops, ASearchThatGoesOnLeavesOtherLinksAlone) {
  type("torus 2 3 30\nldna try 1 again");
  EXPECT_EQ(link.bead_count, 30);
  // ACN is a sum of absolute values and can't be negative, so no candidate falls into this range.
  dna.inverse_acn = {-2, -1};  // nothing can be found
  type("ldna 3\nreset all");
  EXPECT_EQ(link.bead_count, 30);
}

/// Between direct sites recombination cuts a circle in two, between inverse ones it turns a part around.
TEST_F(DnaLoops, TheirTypeGoesWithTheLink) {
  type("ldna 20000\nldna post");
  // The type is a set of bits: which pair it is, and which figure was made of it. Without a fetch,
  // the figure after a search is made from the direct pair.
  const int post = kDirectLoops | kPostRecombination;
  EXPECT_EQ(dna.type, post);
  type("load 3.1");
  EXPECT_EQ(dna.type, 0) << "the title and saved files would call the trefoil a loop pair";
  type("undo");
  EXPECT_EQ(dna.type, post);
  type("load 3.1\nldna post");
  EXPECT_EQ(dna.type, post) << "the loops that were there last are fetched";
  type("vscale = 1\nload combine 3.1");
  EXPECT_EQ(parameter("vscale"), 1) << "who adds a knot sees the loops as before";
}

TEST_F(DnaLoops, CopiesOfBothPairsAreSeenWhole) {
  type("ldna 20000\nload \\inv");
  EXPECT_LT(parameter("vscale"), 0.3);
  type("load 3.1\nload \\dir");
  EXPECT_LT(parameter("vscale"), 0.3);
}

TEST_F(DnaLoops, UndoBringsTheSolutionOfTheLoopsBack) {
  // Copies the positions, because the link is overwritten by the next command; the comparisons
  // below are exact.
  const auto beads = [] { return std::vector<Vector3>(&link.position[0], &link.position[link.bead_count]); };
  type("ldna 20000");
  type("ldna post");
  const std::vector<Vector3> post = beads();
  // The first undo takes back the joining, the second the new search. The last joining must then
  // use the exit points of the first solution, so undo has to bring back `dna` together with the
  // beads.
  for (const char* line : {"undo", "ldna 20000", "undo", "ldna post"}) type(line);
  EXPECT_TRUE(beads() == post) << "joined at the points of the other solution";
  type("load 3.1\nldna post");
  EXPECT_TRUE(beads() == post) << "fetched from the other solution";
  // No pair has an ACN from 90 to 91, so this single try has to fail.
  type("ldna acnI 90 91\nldna 1");
  EXPECT_TRUE(dna.solution) << "a search that fails keeps the loops and their solution";
}

TEST_F(DnaLoops, RecombinationOfDirectSitesMakesTwoCircles) {
  EXPECT_EQ(type("ldna pre"), "*** dna_make_pre_post(): No solution found.\n");
  type("ldna 20000");
  ASSERT_TRUE(dna.solution);
  for (const char* join : {"line", "bezier"}) {
    type(std::string("ldna join ") + join);
    const struct {
      DnaAction fetch;
      const char* figure;
      // Both pairs are one circle before recombination. Afterwards the direct pair has become two
      // circles, while the inverse one is still a single circle.
      int circles;
    } cases[] = {
        {kFetchDirect, "pre", 1}, {kFetchDirect, "post", 2}, {kFetchInverse, "pre", 1}, {kFetchInverse, "post", 1}};
    for (const auto& [fetch, figure, circles] : cases) {
      dna_panel_action(fetch);
      type(std::string("ldna ") + figure);
      EXPECT_EQ(link.component_count, circles) << join << fetch << figure;
      EXPECT_EQ(closed_components(), circles) << join << fetch << figure;
      // Asking again starts from a link that is joined already, so the command has to go back to
      // the loops first.
      type(std::string("ldna ") + figure);
      EXPECT_EQ(link.component_count, circles) << "from the joined figure";
    }
  }
  type("load |dir\nname 1 long\nmcyl 1 0.3\nldna post");
  EXPECT_EQ(link.component[1].name, "long") << "each circle goes on as its loop";
  EXPECT_EQ(link.component[1].radius, 0.3);
  // The pair loaded last counts: the inverse one gives one circle, where the direct one would give
  // two.
  type("load |dir\nload |inv\nldna post");
  EXPECT_EQ(link.component_count, 1) << "whoever has brought the loops back";
  // These are settings of the user. A junction changes the look for its own display, and fetching
  // the loops must bring back the values that were set before.
  type("sradius = 0.2\ncolour on\nmcyl on");
  const double radius = parameter("cyl-rad");
  dna_panel_action(kMakeJunction);
  // The two loops come first, and four more components follow them.
  EXPECT_EQ(link.component_count, 6);
  EXPECT_NE(component_colour(0), component_colour(1)) << "the loops";
  dna_panel_action(kFetchDirect);
  EXPECT_EQ(link.component_count, 2);
  EXPECT_EQ(parameter("cyl-rad"), radius);
  EXPECT_EQ(parameter("sradius"), 0.2);
  EXPECT_EQ(parameter("scmode"), 4) << "colours and radii of components stay on";
  EXPECT_TRUE(component_radii);
  dna_panel_action(kMakeJunction);
  // The user sets a new radius while no junction is shown; the value remembered from before the
  // junction mustn't overwrite it.
  type("load 4.1\ncyl-rad = 0.7");
  dna_panel_action(kShowAcn);
  EXPECT_EQ(parameter("cyl-rad"), 0.7) << "the look of a junction ends with it";
  type("colour off\nmcyl off");
  dna_panel_action(kMakeJunction);
  undo_pending = true;  // as by the press of a button
  dna_panel_action(kFetchDirect);
  type("undo");
  settle_scene();
  EXPECT_EQ(component_colour(2).red, 1) << "a junction looks as before";
  EXPECT_EQ(component_colour(2).green, 0);
  EXPECT_TRUE(component_radii);
  // Component 2 is a bridge in the junction and has a colour of its own there. The link 6.3.2 has
  // three components, so the user's blue for number 2 can be seen again.
  type("load 4.1\nauto-colour = 0\ncolour 2 blue");
  dna_panel_action(kMakeJunction);
  type("load 6.3.2");
  EXPECT_EQ(link.component[2].blue, 1) << "the colours of the bridges end with them";
  EXPECT_NE(parameter("hincr"), 0) << "all components would have one colour";
}

TEST_F(DnaLoops, EndsAreJoinedRightHoweverNearOthersLie) {
  type("ldna 20000");
  ASSERT_TRUE(dna.solution);
  // Puts v almost on t. Joining each end to the nearest other one would now pair the wrong
  // strands, so the joins must go by which end is which.
  dna.v.at = dna.t.at + Vector3{0.01, 0, 0};
  dna_remake_loops();
  for (const auto& [figure, circles] : {std::pair("ldna pre", 1), {"ldna post", 2}}) {
    dna_panel_action(kFetchDirect);
    type(figure);
    EXPECT_EQ(link.component_count, circles) << figure;
    EXPECT_EQ(closed_components(), circles) << figure;
  }
}

TEST_F(DnaLoops, FiguresMeetTheLoopsWhereTheyAre) {
  type("ldna 20000\nldna pre");
  const double length = component_edge_stats(0).total;
  for (const char* change : {"translate 3 0 0", "about y 77", "reflect x", "revbeads 0", "swap 0 1", "project x",
                             "project triad 2", "trform icosahedron 3"}) {
    // Each change starts from freshly fetched loops. Making the sphere larger just before the
    // joining shows that the figure is placed by the loops and not by the current sphere; `sphere
    // 6` restores it for the next round.
    dna_panel_action(kFetchDirect);
    type(std::string(change) + "\nsphere 9\nldna pre\nsphere 6");
    EXPECT_NEAR(component_edge_stats(0).total, length, 1e-9 * length) << change;

    const auto& [centre, radius] = dna_protein();  // where the exit points are drawn
    EXPECT_TRUE(dna_protein_holds()) << change;
    EXPECT_TRUE(std::any_of(&link.position[0], &link.position[link.bead_count], [&](const Vector3& p) {
      // The exit points are stored relative to the protein, in units of its radius; this maps t
      // back to the link, where some bead must lie on it.
      return vec_dist(p, centre + radius * dna.t.at) < 1e-4;
    })) << change;
  }
  dna_panel_action(kFetchDirect);
  type("delete bead l0\nldna pre");
  const double shortened = component_edge_stats(0).total;
  // The undo takes back the joining but not the deleted bead, so the loops are still short when
  // they are turned and joined again.
  type("undo\nabout x 90\nldna pre");
  EXPECT_NEAR(component_edge_stats(0).total, shortened, 1e-9 * length) << "joined where the old end would be";
  dna_panel_action(kFetchDirect);
  // The loops have 11 + 21 = 32 beads. Two are deleted, which leaves 30, and the joining adds 4.
  type("delete bead 0\ndelete bead 9\nldna post");
  EXPECT_EQ(link.bead_count, 30 + 4) << "the loops as the user has shortened them";
}

TEST_F(DnaLoops, RelaxedLoopsRecombineWhereverTheyAre) {
  type("ldna 20000");
  for (const auto& [fetch, circles] : {std::pair(kFetchInverse, 1), {kFetchDirect, 2}}) {
    double length = 0;
    for (const char* move :
         {"about y 0", "about y 90", "about y 180", "translate 30 0 0", "sphere 2", "reflect x", "revbeads 0",
          "reflect y; save moved.k; load moved.k", "revbeads 0; swap 0 1; save turned.k; load turned.k; swap 0 1",
          "revbeads 1; save |moved; load |moved"}) {
      dna_panel_action(fetch);
      // Moves the end 20 % further from the centre of the sphere, so it no longer lies on an exit
      // point. The loops must still be recognised, and the answer must tell how to hold the ends.
      link.position[0] *= 1.2;  // an end that has drifted
      EXPECT_NE(type(std::string(move) + "\nldna post").find("`ldna mass' holds them"), std::string::npos);
      EXPECT_EQ(link.component_count, circles) << move;
      const double now = component_edge_stats(0).total;
      // The first move is a turn by 0 degrees, and its length is the measure for the moves after
      // it.
      if (length == 0) length = now;
      EXPECT_NEAR(now, length, 1e-6 * length) << move;
    }
  }
}

TEST_F(DnaLoops, PlainKnotFilesMakeASolution) {
  type("ldna 20000\nldna write sol\nldna post");
  const double length = component_edge_stats(0).total;
  dna = {};
  type("load solI.k\nsave plainA.k\nload solD.k\nsave plainB.k");
  // Cleared again, since loading the files may have set it: the exit points have to be found from
  // the plain loops. A stands for the inverse pair and B for the direct one, which gives the two
  // circles below.
  dna = {};
  type("ldna read plain\nldna post");
  EXPECT_EQ(link.component_count, 2);
  EXPECT_NEAR(component_edge_stats(0).total, length, 0.01 * length) << "joined where the loops end";
}

TEST_F(DnaLoops, SolutionsAreSavedAndLoaded) {
  EXPECT_EQ(type("ldna write x"), "*** No DNA loop solution found\n");
  type("ldna fopen table 7\nldna 20000\nldna svlevel 1");
  ASSERT_TRUE(dna.solution);
  // Read before `ldna fclose`, so the row must already be on disk. The two line ends belong to the
  // header and to record 7.
  const std::string table = read_file("table.csv");  // which a night's search fills bit by bit
  EXPECT_NE(type("ldna fclose").find("(records #7 to #7) to file `table.csv', (1 records total)"), std::string::npos);
  EXPECT_EQ(std::count(table.begin(), table.end(), '\n'), 2);
  const std::string header = table.substr(0, table.find('\n')), row = table.substr(header.size());
  EXPECT_EQ(std::count(header.begin(), header.end(), ','), std::count(row.begin(), row.end(), ','));

  EXPECT_NE(type("ldna write sol").find("Data written to files `sol.txt', `solI.k', and `solD.k'."), std::string::npos);
  EXPECT_NE(read_file("solI.k").find(std::string("DNAL\0\0\0\x80", 8)), std::string::npos);
  EXPECT_NE(read_file("sol.txt").find("\nD knot (direct) solD.k\nACN = "), std::string::npos);
  const DnaLoopState before = dna;
  type("reset all");
  // Emptied by hand, so that what is compared with `before` can come from nowhere but the files.
  dna = {};
  type("ldna read sol");
  EXPECT_TRUE(dna.solution);
  EXPECT_EQ(dna.type, kDirectLoops);
  EXPECT_LT(vec_dist(dna.w.at, before.w.at), 1e-6);
  EXPECT_LT(vec_dist(dna.u.direction, before.u.direction), 1e-6);
  EXPECT_NEAR(dna.inverse.chosen.acn, before.inverse.chosen.acn, 1e-6);
  EXPECT_EQ(link.bead_count, 32);
  EXPECT_NE(type("ldna remake").find("Remaking"), std::string::npos);
  EXPECT_EQ(type("ldna read none"), "*** Can't load either `noneI.k' or 'noneA.k'.\n");
  EXPECT_TRUE(dna.solution) << "as before";
  // The loops in the link now belong to the solution `other`, while `sol` was read before. Figures
  // must use the points that fit the loops, and fetching the inverse pair must return to those of
  // `sol`.
  type("ldna 20000\nldna write other\nldna read sol\nload otherD.k\nldna post");  // another solution's points
  EXPECT_NE(type("ldna pre").find("not those of the file"), std::string::npos);
  dna_panel_action(kFetchInverse);
  EXPECT_LT(vec_dist(dna.w.at, before.w.at), 1e-6);

  type("load solD.k\nabout y 90");
  EXPECT_NE(type("ldna write found").find("hold the loops as they were found"), std::string::npos);

  type("load 3.1\nsave 3.1.k\nldna read other\nload 3.1.k\nldna remake");
  EXPECT_GT(vec_dist(dna.w.at, before.w.at), 1e-6) << "made from the points that the trefoil's file has kept";

  // The file has to carry the sphere: it is written with radius 3 around (5, 0, 0), and reading it
  // must undo the change to radius 2 around the origin.
  type("sphere 3 5 0 0\nldna 20000\nldna write aside\nsphere 2 0 0 0\nldna read aside");
  EXPECT_NEAR(utility_sphere.radius, 3, 1e-4);
  EXPECT_NEAR(utility_sphere.centre.x, 5, 1e-4);
  std::remove("asideD.k");
  type("sphere 2 0 0 0\nldna read aside");
  EXPECT_NEAR(utility_sphere.radius, 3, 1e-4) << "one pair tells it, too";
  EXPECT_NE(type("ldna read sol\nundo\nldna write whole").find("hold the loops as they were found"), std::string::npos)
      << "a pair that came alone makes no solution with one of another";
  type("sphere 6 0 0 0\nldna read sol\nldna write again");
  const std::string first = read_file("sol.txt"), again = read_file("again.txt");
  for (const std::string number : {"Number of edges = ", "Cone angle at v0 = ", "Fan angle at u0 = "}) {
    // Finds a label in the report and converts what follows it; `std::stod` stops at the first
    // character that isn't part of the number.
    const auto value = [&number](const std::string& report) {
      return std::stod(report.substr(report.find(number) + number.size()));
    };
    EXPECT_NEAR(value(again), value(first), 1e-3) << number;
  }
  type("ldna svlevel 0\nldna write bare\nsphere 3\nldna read bare");
  EXPECT_NEAR(dna.direct.chosen.acn, before.direct.chosen.acn, 1e-4) << "measured when the file doesn't tell it";
  EXPECT_NEAR(dna.direct.length[0], 7.2, 0.02);
}

TEST_F(DnaLoops, ArcsHaveTheLengthThatIsWanted) {
  // The points (1, 0, 0) and (0, 0, 1) are sqrt(2) = 1.4142 apart. An arc of 1.5 is thus just
  // possible, and one of 1.4 has to come back empty. Sixteen edges need 17 points.
  const ExitPoint a{kAxisX, kAxisX}, b{kAxisZ, kAxisZ};
  for (const double length : {1.5, 3.0, 7.2, 40.0}) {
    const std::vector<Vector3> arc = dna_bezier_arc(a, b, 16, length);
    ASSERT_EQ(arc.size(), 17u) << length;
    double sum = 0;
    for (std::size_t i = 1; i < arc.size(); ++i) sum += vec_dist(arc[i - 1], arc[i]);
    EXPECT_NEAR(sum, length, 0.002 * length);
  }
  EXPECT_TRUE(dna_bezier_arc(a, b, 16, 1.4).empty()) << "shorter than the way";
}

TEST_F(DnaLoops, OptionsSetTheSearch) {
  type("verbose = 1");
  // One length sets the second strand to twice the first, 8 and 16, while two are taken as they
  // are. The limits of `intangle` are put in order, but the two angles of `arc` keep theirs.
  const struct {
    const char *line, *answer;
  } cases[] = {{"len 8", "Length of arcs 8.000000 / 16.000000 sphere radii.\n"},
               {"len 8 10", "Length of arcs 8.000000 / 10.000000 sphere radii.\n"},
               {"acnI 0.2", "Requiring 0.000000 < acnI < 0.200000\n"},
               {"intangle 120 30", "Requiring I to have interior angle from 30.00 to 120.00 degrees\n"},
               {"arc 100 80", "Arc length between t0 and u0 (v0 and w0) set from 100.00 to 80.00 degrees.\n"},
               {"c 50", "Cone angle at t0 and v0 set to 50.00 degrees.\n"},
               {"draw", "Draw mode set to 1.\n"},
               {"method plan", "Method set to `planar'.\n"},
               {"try", "*** Unrecognized option.\n"},
               {"five", "*** Unrecognized option.\n"}};
  for (const auto& [words, answer] : cases) EXPECT_EQ(type(std::string("ldna ") + words), answer) << words;
  type("verbose = 0\nldna Nedges 0");
  // The exact comparison shows that the search ends with one message and doesn't repeat it for its
  // 100 tries.
  EXPECT_EQ(type("ldna 100"), "*** loops need at least 1 edge and lengths above 0\n") << "once";
  type("line 10");
  type("ldna figure 4 3");
  EXPECT_EQ(link.component_count, 7);
  EXPECT_NEAR(vec_length(link.position[13]), utility_sphere.radius, 1e-9) << "fans run inwards, as cones do";
  // Reciprocal masses of 0 hold the first and last bead of the component in place, and 1 leaves an
  // inner bead free to move.
  type("torus 2 3 10\nldna mass");
  EXPECT_EQ((std::array{link.rmass[0], link.rmass[1], link.rmass[9]}), (std::array{0., 1., 0.}));
  type("rmass off");
}

}  // namespace
}  // namespace vortikal
