/*
 * Checks that pages, zoos, solvers, movies and examples which change the look, the camera or the
 * knot for their own use give them back afterwards. A test sets up a known state, lets a borrower
 * work, leaves it by some route, and compares the program's answers or whole pictures with those
 * from before. The routes matter, since a borrower may be ended by another page, another link, a
 * reset or an undo. The largest test pairs each way of borrowing with the pages of the same table.
 */
#include <string>
#include <utility>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

constexpr char kView[] = "Vortikal", kArena[] = "Vortikal Arena";  // its title after a page that had its own

class Borrowing : public ::testing::Test {
 protected:
  static bool has(const std::string& text, const std::string& part) { return text.find(part) != std::string::npos; }
  /// The user's own look, in the style that the page Edit would choose.
  void set_up_look() {
    screen.type("load 5.2\npanel click \"beads & cyls\"\nvscale = .2\ncradius = .15\nsradius = .5");
  }
  /// What a borrower may have taken: look, forces, texts and the knot.
  std::string state() {
    std::string lines = "mode\nforce\ncollision\ntxt list\nalex -1\nlength\n";
    for (const char* name : {"vscale", "cradius", "sradius", "bradius", "new", "verbose", "velforce", "fixcofm",
                             "dstep", "charge", "hooke"})
      lines += std::string("param ") + name + "\n";
    return screen.type(lines);
  }

  Screen screen;
};

struct Page {
  // The name becomes part of the test's name, so it has to be unique and made of letters and
  // digits. Several rows share a page and differ in their work.
  const char *name, *page;
  const char* work = "";  ///< is left running or on show
  // False where the work changes or replaces the knot. The test then loads another link on the way
  // out and afterwards loads the user's own again, since the knot cannot be expected back by
  // itself.
  bool keeps_link = true;
};
const Page kPages[] = {
    {"Zoo", "MAIN", "panel click A"},
    {"Dyna", "DYNA", "go", false},
    {"Sketch", "SKETCH", "addbead newcomp\naddbead 9 0 0\naddbead 9 2 0\naddbead 12 1 0", false},
    {"Cons", "CONS"},
    {"Export", "EXPORT"},
    {"TCalc", "TC 0", "panel click 1"},
    {"DemoA", "DEMOA"},
    {"Edit", "EDIT", "mbead 0 1 0 0", false},
    {"Surf", "SURF"},
    {"Celtic", "CELTIC", "celt grid 30 30"},
    {"Cat", "CAT"},
    {"Lattice", "CLK", "clk load 3.1\nclk run 100", false},
    {"RavelixDyna", "RAVELIX 1", "panel click \"stop relaxing\"", false},
    {"RavelixZoo", "RAVELIX 3", "panel click \"Load Zoo\""},
    {"Solution", "RAVELIX 3", "tsolver 3 1 1 1", false},
    {"Fetched", "RAVELIX 3", "tsolver 3 1 1 1\ntsolver get ul", false},
    {"Paths", "RAVELIX 3", "tsolver 3drpath shortest 3 1 3 2", false},
    {"Example", "RAVELIX 4", "panel click 011", false},
    {"Movie", "DEMOB", "movie new\nmovie add\nunknot\nmovie add\nmovie time m0 1000\nmovie play m0", false},
};

class EveryPage : public Borrowing, public testing::WithParamInterface<Page> {};
TEST_P(EveryPage, GivesBackBeforeEveryOther) {
  const Page& from = GetParam();
  set_up_look();
  // Taken once for the whole loop, so whatever one round fails to give back also shows in the
  // rounds after it.
  const std::string before = state();
  std::string last_page;
  for (const Page& to : kPages) {
    // Skips a row whose page is that of the row before, which turns the 19 rows into 16 pages to
    // leave by. It compares neighbours, so rows with the same page must stand together in the
    // table.
    if (std::exchange(last_page, to.page) == to.page) continue;
    screen.type(std::string("panel set ") + from.page + "\n" + from.work);
    // The next page is opened straight from the borrower, without a stop at MAIN, so that one
    // borrower may have to hand over to another.
    screen.type(std::string("panel set ") + to.page + (from.keeps_link ? "" : "\ntorus 2 3") + "\npanel set MAIN");
    // A running relaxation is stopped before the knot is loaded again; otherwise it would go on
    // changing the fresh knot, and its length would not match.
    if (!from.keeps_link) screen.type(from.work == std::string("go") ? "go 0\nload 5.2" : "load 5.2");
    // The lattice, a zoo of the solver and the page Edit choose their style for good.
    screen.type("mode cb");
    ASSERT_EQ(state(), before) << "by way of " << to.page;
  }
}
INSTANTIATE_TEST_SUITE_P(Panel, EveryPage, testing::ValuesIn(kPages),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(Borrowing, AZooGridNeverTakesTheLink) {
  screen.type("unknot 12 8");
  screen.type_until("Click on a knot", "panel click Rand");
  // Leaves the grid by way of another page that works on the link. If the grid were still in force
  // on MAIN, the click into its corner would load a knot from it and the ring's 12 beads would be
  // gone.
  screen.type("panel set EDIT\nscale 2\npanel set MAIN");
  screen.click(kArena, 30, 30);
  EXPECT_EQ(screen.parameter("nbeads"), 12);
  EXPECT_GT(screen.picture(kArena).drawn(), 100);

  screen.type("torus 2 7 99");
  // Taken before the second grid; the same torus drawn after it must match to the pixel, so
  // nothing of the grid's look may remain.
  const Picture knot = screen.picture(kArena);
  screen.type_until("Click on a knot", "unknot\npanel click Rand");
  screen.type("torus 2 7 99");
  EXPECT_EQ(different_pixels(screen.picture(kArena), knot), 0);
}

TEST_F(Borrowing, ResetEndsThemAllAndGivesThePictureBack) {
  const std::string scene = "load 6.3.2\nshow faxes\nshow +grid\nsphere on";
  // The scene is typed after each reset because the reset clears it as well. The pictures can
  // therefore differ only by what the work left behind.
  screen.type("reset all\n" + scene);
  const Picture plain = screen.picture(kView);
  for (const char* work :
       {"clk load 3.1\nclk run 100", "panel click A", "tsolver 3 1 1 1", "tsolver 3drpath shortest 3 1 3 2", "<tsinit",
        "fly follow 0", "anaglyph on", "zfunc greater", "light model local", "cmask 255 0 0", "sphere colour red",
        "special grz 2", "pixaspect 1 1.2", "matrgb arrow 0 1 0\nalpha s .3"}) {
    screen.type(work);
    screen.type("reset all\n" + scene);
    EXPECT_EQ(different_pixels(screen.picture(kView), plain), 0) << work;
  }
}

TEST_F(Borrowing, TheSolversAnswerStaysUntilItIsLeft) {
  // Both settings of the solver have to pass the same steps.
  for (const char* way : {"tsolver legacy 0", "tsolver legacy 1"}) {
    screen.type(std::string(way) + "\npanel set RAVELIX 3\ntsolver 5 1 1 1");
    EXPECT_TRUE(has(screen.type("txt list"), "find path between")) << way;
    screen.type("tsolver 3 1 1 1");
    EXPECT_EQ(screen.parameter("sradius"), 1.7) << way;
    // Another page and an empty link end the answer; an empty picture then shows that none of its
    // tubes or texts are still drawn.
    screen.type("panel set RAVELIX 2\ndelete all");
    EXPECT_EQ(screen.picture("Vortikal Ravelix").drawn(), 0) << way;
  }
}

TEST_F(Borrowing, AnotherLookEndsTheSpinningMovie) {
  screen.type(
      "panel set 4D\npanel click tsinit\npanel click \"Stop movie\"\npanel set MAIN\npanel click \"smooth tubes\"");
  screen.picture("");
  EXPECT_EQ(screen.type("mode"), "mode s\n");
}

TEST_F(Borrowing, NothingOfAnExampleStaysOnTheNextLink) {
  const std::string next = "torus 2 7 99\nvscale = .3";
  screen.type(next);
  const Picture plain = screen.picture(kView);
  for (const char* example : {"load rpath011.k", "<tsinit"}) {
    // The brackets make the first sum a std::string; without them two plain character pointers
    // would be added, which does not compile.
    screen.type(example + ("\n" + next));
    EXPECT_EQ(different_pixels(screen.picture(kView), plain), 0) << example;
  }
}

TEST_F(Borrowing, TheCameraComesBack) {
  screen.type("load 3.1\nlookat 3 4 9 0 0 0 0 1 0\northo 6\nrotate x 30\ntrx = 1");
  // Where one fixed point lands in the window depends on the viewpoint, the projection, the turn
  // and the shift together, so one answer stands for the whole camera.
  const std::string place = screen.type("vpproject 5 0 0");
  for (const char* work : {"fly follow 0\nago 1\nfly follow -1", "anaglyph on\ndisp t\nanaglyph off",
                           "anaglyph on\ndisp t\ntsolver 3drpath shortest 3 1 3 2\nanaglyph off\nload 3.1",
                           "panel set CELTIC\npanel set MAIN"}) {
    screen.type(work);
    EXPECT_EQ(screen.type("vpproject 5 0 0"), place) << work;
  }
}

TEST_F(Borrowing, UndoGoesBackToBeforeARunOrAnExample) {
  screen.type("torus 2 3 40\nfixcofm = 1");
  const std::string length = screen.type("length");
  screen.type("go");
  while (screen.parameter("iteration") < 5) screen.type("");
  // By now the run has made at least 5 iterations, yet a single undo must go back to before its
  // start and not just by one step.
  screen.type("go 0\nundo");
  EXPECT_EQ(screen.type("length"), length);
  for (const char* example : {"<tsinit", "tsolver 3drpath shortest 3 1 3 2"}) {
    screen.type(std::string(example) + "\nundo");
    EXPECT_EQ(screen.type("length"), length) << example;
  }

  screen.type("clk load 3.1");
  // The ends are compared along with the length, because a link can move without becoming longer
  // or shorter.
  const std::string places = screen.type("length\ncominf ends");
  screen.type("clk run");
  while (screen.type("length\ncominf ends") == places) continue;
  // The loop above ends once the lattice run has changed something; before that, undo would have
  // nothing to prove.
  screen.type("clk stop\nundo");
  EXPECT_EQ(screen.type("length\ncominf ends"), places);
  screen.type("panel set SKETCH\npanel click \"x 90\"\npanel set MAIN\nundo");
  EXPECT_EQ(screen.type("length\ncominf ends"), places);
}

TEST_F(Borrowing, ALookAtABenchmarkTakesNothingAway) {
  screen.type("torus 2 3\nmovie new mine\nzoo new pets\nnoclobber = 1\npanel set BENCH\npanel set MAIN");
  // The benchmark works with its own things and settings, and the user's movie, zoo and noclobber
  // must be there again after a mere visit.
  EXPECT_EQ(screen.type("movie clist\nzoo list\nparam noclobber"), "mine\npets: 0 cells\nnoclobber = 1\n");
  screen.type("mode cb\nhead 5\nclipplane on\npanel set BENCH\npanel set MAIN\ntorus 2 3");
  // The look was changed before the visit, so a match with the picture after a full reset shows
  // that the visit ended those changes.
  const Picture knot = screen.picture(kView);
  screen.type("reset all\ntorus 2 3");
  EXPECT_EQ(different_pixels(screen.picture(kView), knot), 0) << "times are those of the usual look";

  screen.type("panel set BENCH");
  // The benchmark's picture with nothing of the user's present. After a block, texts and drawn
  // lines are added, the second visit must give this same picture, and leaving must bring the
  // things back.
  const Picture plain = screen.picture(kView);
  screen.type(
      "panel set MAIN\nblock create mine\nnstring 60 60 mine 3\ntxt on\ntxt 99 99 mine\n"
      "vpshow draw\nvpshow moveto 0 0\nvpshow lineto 99 99");
  const Picture with_things = screen.picture(kView);
  screen.type("panel set BENCH");
  EXPECT_EQ(different_pixels(screen.picture(kView), plain), 0) << "of the user's things nothing is drawn";
  screen.type("panel set MAIN");
  EXPECT_EQ(different_pixels(screen.picture(kView), with_things), 0);
  screen.type("panel set BENCH\ntsolver 1 1 5 2");
  // Read while the solution is on show. Going on to the solver's page must keep it, unlike the
  // visits above, which end at MAIN.
  const double tubes = screen.parameter("cyl-rad");
  screen.type("panel set RAVELIX");
  EXPECT_EQ(screen.parameter("cyl-rad"), tubes) << "a solution stays as it is";
  screen.type("panel set MAIN");
  // The stereo view is switched on before the visit and off after it, so two borrowers overlap;
  // the user's value of 0 must survive both.
  screen.type("scmode = 0\nanaglyph on\npanel set BENCH\npanel set MAIN\nanaglyph off");
  EXPECT_EQ(screen.parameter("scmode"), 0);
}

}  // namespace
}  // namespace vortikal
