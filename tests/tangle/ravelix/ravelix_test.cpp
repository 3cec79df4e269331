/*
 * Puts questions to the tangle solver and checks its solutions, its reaction trees and path
 * graphs, and the lists of fractions and knots that give them names. Answers are read from the
 * printed text, from the global solver and link, and from files under .Vortikal. Several questions
 * go along both routes that `tsolver legacy` chooses, and the results have to agree. Much of the
 * rest is about what a display borrows: radii, zoom, extra items in the scene and function keys
 * must be the user's again when another link comes.
 */
#include "tangle/ravelix/ravelix.h"

#include <algorithm>
#include <filesystem>
#include <set>
#include <string>

#include "app/shell/modes.h"
#include "command/command.h"
#include "command/trust.h"
#include "core/borrowing.h"
#include "core/link.h"
#include "core/output.h"
#include "core/parameters.h"
#include "core/program.h"
#include "dynamics/measures/shape_measures.h"
#include "dynamics/relax/integrators.h"
#include "knotio/objects/lzw.h"
#include "panel/text/txt_objects.h"
#include "render/specials/special_items.h"
#include "support/invariants.h"
#include "support/session.h"
#include "tangle/holders/template_list.h"
#include "tangle/ravelix/fraction_lists.h"
#include "tangle/solver/knot_list.h"
#include "tangle/solver/tangle_zoo.h"

namespace vortikal {
namespace {

class RavelixCommand : public Session {
 protected:
  ~RavelixCommand() override {
    type("tangle clear");
    while (type("history delete last").empty()) continue;
    // The solver and the choice of route are global. Without this a test could start with the
    // solution of the one before.
    tangle_solver = {};
    Ravelix_legacy = true;
  }
  static bool has(const std::string& text, const std::string& part) { return text.find(part) != std::string::npos; }
};

TEST_F(RavelixCommand, ShowsASolutionWhoseTanglesCanBeTaken) {
  type("tholder cube; tholder install s");  // an operator of the user's, not the solver's sum
  type("tangle 25,");                       // tangles of the user's, not parts of a solution
  for (const char* route : {"1", "0"}) {
    type(std::string("tsolver legacy ") + route + "\ntsolver 17 13 13 7");
    EXPECT_GE(tangle_solver.num_solutions, 1) << (route[0] == '1' ? "outside program" : "built in");
    // The right quarters hold the two knots, the left ones the sums that make them.
    for (const auto& [quarter, determinant] : {std::pair{"ul", 17}, {"ur", 17}, {"ll", 13}, {"lr", 13}}) {
      // The question is about 17/13 and 13/7, so the upper quarters have determinant 17 and the
      // lower ones 13.
      type(std::string("tsolver get ") + quarter);
      EXPECT_EQ(link_determinant(), determinant) << quarter;
    }
  }
  EXPECT_TRUE(has(type("tsolver last"), "tsolver eqbox"));
  EXPECT_TRUE(has(type("tsolver get x"), "choose from ul ur ll lr"));
  type("tsolver 5 2 7 3");  // has no solution
  EXPECT_EQ(type("tsolver get ll"), "*** Nothing to get.\n");
  type("tsolver 2147483647 2 1 1");
  EXPECT_EQ(type("tsolver get ul"), "*** Nothing to get.\n") << "a tangle of too many beads";
  type("tsolver 3 1 5 1\nreset all");
  EXPECT_EQ(type("tsolver get ul"), "*** Nothing to get.\n") << "the reset has forgotten it";
  // Four numbers make a question. With three, the first is read as the name of an option.
  EXPECT_EQ(type("tsolver 3 1 5"), "*** unknown Ravelix option `3'\n");
  // The fixture doesn't clear the templates, so the operator `s` would stay for later tests.
  tangle_templates.clear();
}

TEST_F(RavelixCommand, QuestionsLeaveTheLinkAlone) {
  // No solution, one, numbers that are refused, and a question that the solver refuses.
  type("tsolver legacy 0\ntorus 2 7");
  // The second question has the solution that is checked after the loop. The three after it are
  // refused and must not wipe it out, while the torus knot with determinant 7 stays the link
  // throughout.
  for (const char* question :
       {"tsolver 1 1 8 1", "tsolver 1 1 3 1", "tsolver 4 2 5 1", "tsolver 1.5 2 3 4", "tsolver 0 1 3 1"}) {
    type(question);
    EXPECT_EQ(link_determinant(), 7) << question;
  }
  EXPECT_EQ(interaction_mode(), kQuadrants) << "the solution before is still there";
  type("export own");
  EXPECT_EQ(par.cyl_rad, ParameterValues().cyl_rad) << "without windows a model shows the user's link with its look";
  // Taking a quarter is what replaces the link, by the knot of 3/1 here, and one undo brings the
  // torus knot back.
  type("tsolver get lr");
  EXPECT_EQ(link_determinant(), 3);
  type("undo");
  EXPECT_EQ(link_determinant(), 7);
}

TEST_F(RavelixCommand, GivesBackWhatIsDrawnBesideTheLink) {
  type("tsolver legacy 0\nsphere 2 3 0 0\nsphere on\nshow +grid");
  // Copies, because a display changes the globals themselves. They are compared after an ordinary
  // link has followed the display.
  const SpecialModes items = special_modes;
  const UtilitySphere sphere = utility_sphere;
  for (const char* lines : {"tsolver 5 2 7 3", "tsolver 1 1 5 2\ntsolver get ll", "tsolver 1 1 5 2\ntsolver get lr"}) {
    type(std::string(lines) + "\ntorus 2 3");
    EXPECT_EQ(special_modes, items) << lines;
    EXPECT_EQ(utility_sphere, sphere) << lines;
  }
}

TEST_F(RavelixCommand, MakesWayForTheNextLink) {
  for (const auto& [display, mode] : {std::pair{"tsolver 1 1 5 2", kQuadrants}, {"tsolver rpath 3 1", kReactionTree}}) {
    type(std::string("tsolver legacy 0\n") + display);
    EXPECT_EQ(interaction_mode(), mode);
    type("torus 2 3");
    EXPECT_EQ(interaction_mode(), kViewing) << display;
    const std::string length = type("length");
    // The undo passes over the display and takes back the scaling, so the length is that of the
    // unscaled torus knot.
    type(std::string("scale 2\n") + display + "\nundo");
    EXPECT_EQ(type("length"), length) << "without a window there is nothing to come back from";
  }
}

TEST_F(RavelixCommand, ATangleThatComesBackKeepsItsTubes) {
  type("tsolver legacy 0\ntsolver 1 1 5 2\ntsolver get ll");
  const double tube = par.cyl_rad;
  for (const char* next : {"torus 2 3", "tsolver 2 1 3 1"}) {  // the second has no solution
    type(next);
    EXPECT_GT(par.cyl_rad, 2 * tube) << next;
    // A borrowed scene is given back directly; otherwise the new link was an ordinary change and
    // is undone. The cast makes both branches void, as the conditional operator needs.
    scene_borrower() ? end_borrowing() : void(type("undo"));
    settle_scene();  // as after every line that a user types
    EXPECT_EQ(par.cyl_rad, tube) << next;
  }
  type("sradius = 0.4\ntorus 2 3");
  // The radius was changed while the tangle was shown. Giving back the old look must not overwrite
  // it, although the tube radius does return.
  EXPECT_EQ(par.sradius, 0.4) << "what the user sets meanwhile is his";
  EXPECT_GT(par.cyl_rad, 2 * tube);
  const double zoom = par.vscale;
  type("tsolver 3drpath shortest 7 1 1 1\ntsolver 1 1 5 2\ntsolver get ul");
  EXPECT_EQ(par.vscale, zoom) << "the graph before was seen from far away";

  type("tsolver 3drpath shortest 1 1 7 1");
  const std::string colours = type("colour");
  type("load 4.1\nundo");
  EXPECT_EQ(type("colour"), colours) << "a graph is as it was, too";
}

TEST_F(RavelixCommand, AFailedTreeIsNeitherShownNorKept) {
  for (const char* route : {"0", "1"}) {
    type(std::string("tsolver legacy ") + route);
    EXPECT_TRUE(has(type("tsolver rpath 7 0"), "not found in database"));
    // Asked twice, since a failed tree that had been kept would be reported as found the second
    // time.
    for (int time = 0; time < 2; ++time) {
      const std::string answer = type("tsolver rpath 4 1");
      EXPECT_TRUE(has(answer, "not found in database")) << answer;
      EXPECT_FALSE(has(answer, "found rpath")) << answer;
      EXPECT_EQ(interaction_mode(), kViewing);
    }
  }
  // The interrupt is pending before the command begins. Once it is cleared, the same question must
  // find its tree, so the broken-off attempt can't have been kept as an answer.
  request_user_interrupt();
  execute_command("tsolver rpath 5 2");
  clear_user_interrupt();
  EXPECT_TRUE(has(type("tsolver rpath 5 2"), "found rpath"));
}

TEST_F(RavelixCommand, BrowsesRound) {
  type("tsolver legacy 0\ntsolver 1 1 5 2");
  const int count = tangle_solver.num_solutions;
  // With a single solution both steps would end at 0 and show nothing.
  ASSERT_GE(count, 2);
  // From solution 0 this steps back round the end to the last one, and the next call steps on from
  // there to 0.
  tsolver_browse(1);
  EXPECT_EQ(tangle_solver.N, count - 1);
  tsolver_browse(0);
  EXPECT_EQ(tangle_solver.N, 0);
  EXPECT_TRUE(has(type("tsolver 2 4 3 1"), "must be relatively prime"));
  EXPECT_FALSE(tangle_solver.solvable);
  EXPECT_FALSE(tangle_solver.can_browse);
  type("Debug = 2\ntsolver 1 1 5 2\nDebug = 0");
  EXPECT_TRUE(has(type("tsolver last"), "flags=111"));
}

TEST_F(RavelixCommand, EnumeratesRationalTangles) {
  using List = std::vector<Fraction>;
  EXPECT_EQ(tzoo_generate(6, 0), (List{{0, 1}, {1, 0}, {1, 1}, {-1, 1}, {2, 1}, {-2, 1}}));
  // The second number says how many tangles to pass over. Eight are the six above and then 1/2 and
  // -1/2, so the list goes on with 3/1.
  EXPECT_EQ(tzoo_generate(4, 8), (List{{3, 1}, {-3, 1}, {1, 3}, {-1, 3}}));
  EXPECT_EQ(tzoo_generate(2, 1'000'000'000).size(), 2u);
  EXPECT_TRUE(tzoo_generate(103, 0).empty());
  // The ways to write 3 as a sum in which order counts, 2 * 2 = 4 of them.
  EXPECT_EQ(get_cross_seqs(3), (std::vector<std::vector<int>>{{3}, {2, 1}, {1, 2}, {1, 1, 1}}));
  for (const bool legacy : {true, false}) {
    Ravelix_legacy = legacy;
    // Set again for each route. Passing over four tangles starts the list at 2/1.
    f1g1Zoo.offset = 4;
    EXPECT_TRUE(tsolver_load_zoo_fg(f1g1Zoo, 4));
    EXPECT_EQ(f1g1Zoo.fractions, (List{{2, 1}, {-2, 1}, {1, 2}, {-1, 2}}));
  }
}

TEST_F(RavelixCommand, NamesFractions) {
  EXPECT_EQ(get_abcr_name(3, 1), "3.1");
  // 2 is -1 modulo 3, which makes 3/2 the mirror image of 3/1. The knot 4.1 equals its mirror
  // image, so it has no star in either sense.
  EXPECT_EQ(get_abcr_name(3, 2), "3.1*");
  EXPECT_EQ(get_abcr_name(5, 3), "4.1");
  EXPECT_EQ(get_abcr_name(-3, 1), "");
  EXPECT_EQ(read_fractions().size(), 181u) << "both hands of the two-bridge knots up to ten crossings";
  type("zangle (5/3)");
  EXPECT_EQ(link_determinant(), 5);

  type("tangle sense bio");
  EXPECT_EQ(get_abcr_name(3, 1), "3.1*");
  EXPECT_EQ(get_abcr_name(5, 3), "4.1");
  EXPECT_EQ(knot_name(3, 2), "3/2  3.1");
  type("tsolver legacy 0\ntsolver 3 1 1 1\ntsolver get ur");
  // The determinant is the same for both hands of the trefoil, but this polynomial differs, so it
  // shows that the solver and the loaded knot mean the same hand.
  const std::string polynomial = type("homfly");
  type(knot_load_command(3, 1, true));
  EXPECT_EQ(type("homfly"), polynomial);
  // The other tests expect this sense, and the setting would outlive the test.
  type("tangle sense math");
  EXPECT_EQ(get_abcr_name(3, 1), "3.1");
}

TEST_F(RavelixCommand, ListsTheKnotsInTheirOrder) {
  const auto& list = RationalKnotList();
  ASSERT_EQ(list.size(), 1504u);
  struct Case {
    std::size_t slot;
    int p, q;
  };
  // Slot 13 is one of the empty ones, which have p = 0. Of 1504 slots 1426 are filled, which
  // leaves 78. A q of -3 stands in slots whose knot is not looked up as a fraction, such as 21,
  // -3.
  for (const Case& c : {Case{0, 1, 1}, Case{2, 3, 2}, Case{3, 5, 3}, Case{7, 7, 4}, Case{11, 11, 7}, Case{13, 0, 0},
                        Case{19, 11, 6}, Case{29, 21, 13}, Case{39, 21, -3}, Case{70, 15, -3}, Case{147, 17, 9},
                        Case{149, 23, 15}, Case{280, 29, 22}, Case{1503, 377, 233}}) {
    EXPECT_EQ(list[c.slot].p, c.p) << c.slot;
    EXPECT_EQ(list[c.slot].q, c.q) << c.slot;
  }
  // How many there are is published: 1 + 1 + 2 + 3 + 7 + 12 + 24 + 45 + 91 + 176 + 352 with both hands, and 18 others.
  EXPECT_EQ(std::ranges::count_if(list, [](const KnotSlot& s) { return s.p != 0; }), 1426);
  // 2 * 3 is 1 modulo 5, so 5/2 is the same knot as the 5/3 in slot 3. In the next line the two
  // minus signs cancel.
  EXPECT_EQ(check_for_rational(5, 2), 3);
  EXPECT_EQ(check_for_rational(-5, -3), 3);
  EXPECT_EQ(check_for_rational(21, -3), -1) << "8.5 has no fraction";
  EXPECT_EQ(knot_name(3, 2), "3/2  3.1*");
  EXPECT_EQ(knot_name(65, 47, true), "65/47 (10.33)");
  // A name is given for the listed fraction itself, so 5/2 gets none although the search above
  // finds its knot.
  EXPECT_EQ(knot_name(5, 2), std::nullopt);
}

TEST_F(RavelixCommand, ListFractionsAndCatalogueAgreeOnNamesAndHands) {
  std::size_t named = 0;
  for (const KnotSlot& slot : RationalKnotList()) {
    if (!slot.valid() || slot.number == 0) continue;
    ++named;
    const std::string name = text_printf("%d.%d%s", slot.crossings, slot.number, slot.mirrored ? "*" : "");
    EXPECT_EQ(get_abcr_name(slot.p, slot.q), name);
    // Names are compared for both hands, the polynomial just for knots without a star. It must be
    // the same for both forms of the load command.
    if (slot.mirrored) continue;
    type(knot_load_command(slot.p, slot.q, true));
    const std::string polynomial = type("homfly");
    type(knot_load_command(slot.p, slot.q, false));
    EXPECT_EQ(type("homfly"), polynomial) << name;
  }
  // With the names equal one by one, equal counts mean that neither list has a fraction the other
  // lacks.
  EXPECT_EQ(named, read_fractions().size());
}

TEST_F(RavelixCommand, RelaxedGraphsSettleWithTheirEndsTogether) {
  std::filesystem::create_directory(".Vortikal");
  // Function 1 is the user's own before the graph lends out the keys, so the end of the test can
  // tell whether it came back.
  type("func 1 \"echo mine\"\ntsolver 3drpath 12\ngo 0\nago 1500");
  const double length = knot_total_length();
  std::set<double> places;
  // The set holds exact numbers, so two ends that meet count once only if their x agrees to the
  // last bit. Ends that had drifted apart would make more than 12 places.
  for (int k = 0; k < link.component_count; ++k)
    places.insert({link.position[link.component[k].first].x, link.position[link.component[k].last].x});
  EXPECT_EQ(places.size(), 12u);
  type("ago 50");
  // Fifty more steps may change the length by one percent at most, which is the measure of having
  // settled.
  EXPECT_NEAR(knot_total_length(), length, 0.01 * length);
  type("tsolver 3drpath 12");
  EXPECT_FALSE(has(type("func exec 1;collision fast;func exec 1"), "***"))
      << "the button `fix positions' saves no knot that could change";
  EXPECT_TRUE(has(type("func 7 nop\ntorus 2 3\nfunc exec 1"), "mine")) << "each function is lent by itself";
  type("reset all");
}

TEST_F(RavelixCommand, BothTablesOfStepsAreTheSame) {
  const std::string table = program.home + "/tDistvalues3";
  // Compared inside EXPECT_TRUE, so a difference is reported as false and the two tables aren't
  // printed.
  EXPECT_TRUE(lzwe_read(table + ".lzwe", false).value() == read_file(table + ".dat"));
}

TEST_F(RavelixCommand, FindsTheShortestPathsBetweenKnots) {
  struct Case {
    const char *knots, *distance;
  };
  // From the unknot these are the published unknotting numbers.
  std::filesystem::create_directory(".Vortikal");
  for (const char* route : {"1", "0"})
    for (const Case& c :
         {Case{"1 1 5 3", "Distance is 1"}, Case{"1 1 7 1", "Distance is 3"}, Case{"1 1 15 4", "Distance is 2"},
          Case{"3 1 3 2", "Distance is 2"}, Case{"7 -3 1 1", "Distance is 1"}}) {
      EXPECT_TRUE(
          has(type(std::string("tsolver legacy ") + route + "\nravelix 3drpath shortest " + c.knots), " % C3\n"));
      EXPECT_TRUE(has(read_file(".Vortikal/__3drpAnnote00.vxc"), c.distance)) << c.knots;
      // `Distance is ` has 12 characters, so index 12 is the digit. A path of that many steps
      // needs at least as many components.
      EXPECT_GE(link.component_count, c.distance[12] - '0');
    }
  type("ravelix 3drpath shortest 7 1 1 1");
  EXPECT_TRUE(has(read_file(".Vortikal/__3drpImages00.vxc"), "scenery sncyl .35\ntangle ("));
  type("torus 2 3");
  txt_objects.emplace_back().text = "here";
  // The radius is set on the line before the graph, so 0.7 is the user's value that the graph
  // covers up. The printed answer is kept because it contains the command for the history.
  const std::string request = type("sradius = 0.7\ntsolver legacy 1\nravelix 3drpath shortest 7 1 1 1");
  type("ravelix 3drpath shortest 1 1 1 1");
  EXPECT_NE(par.sradius, 0.7) << "a refused request leaves the graph as it is";
  // Cuts the command out of the answer, from `construct` up to the ` % C3` mark, and runs it again
  // as a line of the history would be.
  type("torus 2 3\n" + request.substr(request.find("construct"), request.find(" % C3") - request.find("construct")));
  EXPECT_NE(par.sradius, 0.7);
  type("torus 2 3\ntsolver legacy 0");
  EXPECT_EQ(par.sradius, 0.7) << "as the history runs it";
  ASSERT_EQ(txt_objects.size(), 1u);
  EXPECT_EQ(txt_objects.front().text, "here") << "the user's own, not the graph's";
  EXPECT_EQ(par.vscale, ParameterValues().vscale) << "after several graphs in a row";
  type("ravelix 3drpath neighbours 1 10");
  EXPECT_TRUE(has(read_file(".Vortikal/__3drpImages00.vxc"), "\n% neigh001-10\n% 3 1\n"));
  EXPECT_NE(type("ravelix 3drpath shortest 5 2 5 3").find("non rat r found"), std::string::npos);
  EXPECT_TRUE(has(type("ravelix 3drpath shortest 240 0"), "#277 and #0")) << "an empty slot";

  // Stays in force to the end of the test, so the line below is refused before a path is looked
  // for.
  const SecureScope secure(2);
  EXPECT_EQ(type("ravelix 3drpath shortest 1 1 5 3"), "*** not allowed: this line may not use `ravelix 3drpath'\n");
}

}  // namespace
}  // namespace vortikal
