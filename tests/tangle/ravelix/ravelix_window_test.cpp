/*
 * Drives the program through typed commands, clicks and drags on a `Screen`, and judges it by the
 * text it answers and the pixels of its pictures. A common pattern is to note a picture or a
 * parameter, let the solver or a graph take over the view, go back and compare. Each test makes a
 * screen of its own, but within a test state builds up: a command relies on the page, link and
 * history that the lines before it left.
 */
#include <algorithm>
#include <string>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

// `tsolver 1 1 5 2` asks for the way from N(1/1), the unknot, to N(5/2), the figure eight knot.
// Its determinant is 5, which is what `det` must give once the solution has been taken over.
TEST(RavelixWindow, SolvesFromThePanelAndShowsTheSolutionInQuarters) {
  Screen screen;
  screen.type("tsolver 1 1 5 2\npanel set RAVELIX 3");  // its own page keeps the solution
  const std::string view = "Vortikal Ravelix-X";
  const Picture solution = screen.picture(view);
  EXPECT_GT(solution.drawn(), 10000);
  screen.type("panel set EXPORT");
  EXPECT_EQ(different_pixels(solution, screen.picture("Vortikal Arena")), 0) << "where its picture can be taken";
  screen.type("panel set RAVELIX 3\npanel click up");
  EXPECT_GT(different_pixels(solution, screen.picture(view)), 1000) << "the next solution";

  // Taken anew, since the click on `up` has replaced the solution. Against the first picture the
  // check would pass even if the drag did nothing.
  const Picture next = screen.picture(view);
  screen.drag(view, 300, 200, 340, 200, 2);
  EXPECT_GT(different_pixels(next, screen.picture(view)), 1000) << "the mouse shifts the pictures";

  // "Get" in the lower right quarter takes the figure eight knot.
  screen.click(view, solution.width - 40, solution.height - 25);
  EXPECT_EQ(screen.type("det"), "5\n");
  EXPECT_EQ(screen.type("par trx"), "trx = 0.000000\n") << "and not the link";

  screen.type("panel set RAVELIX 3\nravelix rpath 7 1");
  EXPECT_GT(screen.picture(view).drawn(), 5000) << "the tree of ways to the unknot";
  // Only the height shrinks here. The old size is put back afterwards, before the click at the
  // fixed position (80, 70).
  screen.type("resize " + std::to_string(solution.width) + " " + std::to_string(solution.height / 3));
  EXPECT_GT(screen.picture(view).drawn(), 5000) << "its root stays in the middle";
  screen.type("resize " + std::to_string(solution.width) + " " + std::to_string(solution.height));

  // The upper left cell of the neighbours of the trefoil is one of them, and the click solves.
  std::string said = screen.type("tsolver legacy 0\ntsolver 3 1 1 1\npanel click \"Find Now\"");
  // The search need not be done when the command returns, so empty commands give it further turns
  // while their output is gathered. After 300 of them the loop gives up, and the check below fails
  // and prints all that was said.
  for (int tries = 0; tries < 300 && said.find("Click on a knot") == said.npos; ++tries) said += screen.type("");
  EXPECT_NE(said.find("Click on a knot to set Z and V values.\n"), said.npos) << said;
  screen.click(view, 80, 70);
  EXPECT_GT(screen.picture(view).drawn(), 10000);
  EXPECT_NE(screen.type("ravelix last").find("A = 3, B = 1"), std::string::npos) << screen.answer();

  screen.type("ravelix 3drpath shortest 1 1 7 1");
  EXPECT_GT(screen.picture("Vortikal Ravelix").drawn(), 10000) << "the chains of crossing changes";
  screen.type("panel set RAVELIX 3");
  // The button's label is the pair 1 1 7 1 of the `3drpath` command above, so the click can work
  // only if the page took that pair over.
  EXPECT_NE(screen.type("panel click \"1/1 <> 7/1\"").find("Finding paths between 1/1"), std::string::npos)
      << "the pair is remembered";
}

// Graphs are drawn with settings of their own, and leaving one has to restore the user's to the
// last pixel. Each step therefore notes a picture, draws a graph, goes back and allows no
// differing pixel.
TEST(RavelixWindow, TheLookOfTheViewComesBackAfterAGraph) {
  Screen screen({"-nopanels"});
  const std::string looks[] = {
      "fog on\nlight colour 1 0 0 1\northo\nsphere 5 0 0 3\nsphere on\nshow +grid\n3dop colg blue",
      "clipplane normal 1 0 0\nclipplane on\nsurface radfunc 0.2\nglop shademodel flat\nalpha s 0.4",
      "draw spectrum\ndfunc symmetry 5",
      "mode sE\ntess colour red\nglsl shader Toon\nshow +energy\nfont 2\neye from 1 1 1 distance 30",
      "cbc on\nglop polygonmode line\nscenery on\nscenery object eobj/rsphere 4 0 0"};
  for (const std::string& look : looks) {
    // `reset all` keeps one look from leaking into the next, so a failure belongs to the look that
    // is printed with it.
    screen.type("reset all\nload 4.1\n" + look);
    const Picture before = screen.picture("Vortikal");
    screen.type("ravelix 3drpath shortest 1 1 5 2\nundo");
    EXPECT_EQ(different_pixels(before, screen.picture("Vortikal")), 0) << look;
  }

  screen.type("reset all\nload 4.1\ncolour 0 red");
  const Picture red = screen.picture("Vortikal");
  screen.type("fly follow 0\nravelix 3drpath shortest 1 1 5 2\nundo");
  EXPECT_EQ(different_pixels(red, screen.picture("Vortikal")), 0) << "a flight has ended";
  // Two ways out of a graph whose images are loaded: straight to a link, or over `undo` first.
  // Neither colours the knot again, yet the picture must be the red one.
  for (const std::string way_back : {"load 4.1", "undo\nload 4.1"}) {
    screen.type("ravelix 3drpath shortest 1 1 5 2");
    screen.click("Vortikal", 40, red.height - 25);  // "load images"
    // If the images didn't load, this pass would test no more than the earlier ones, so the test
    // stops here.
    ASSERT_NE(screen.answer().find("__3drpTemp"), std::string::npos) << screen.answer();
    screen.type(way_back);
    EXPECT_EQ(different_pixels(red, screen.picture("Vortikal")), 0) << way_back;
  }

  screen.type("anaglyph on\nravelix 3drpath shortest 1 1 5 2\nload 3.1\nanaglyph off\nload 4.1\ncolour 0 red");
  EXPECT_EQ(different_pixels(red, screen.picture("Vortikal")), 0) << "and without the glasses";

  // `undo` drops the graph to 5/3 and returns to the one to 3/1. The images must then name 3.1,
  // the trefoil, and not the figure eight knot.
  screen.type("ravelix 3drpath shortest 1 1 3 1\nravelix 3drpath shortest 1 1 5 3\nundo");
  screen.click("Vortikal", 40, red.height - 25);
  EXPECT_NE(screen.answer().find("`3.1'"), std::string::npos) << "the images of another graph: " << screen.answer();
  screen.type("ravelix 3drpath shortest 3 1 9 2\ndelete 0");
  screen.click("Vortikal", 40, red.height - 25);
  EXPECT_NE(screen.answer().find("were deleted"), std::string::npos)
      << "images at the wrong knots: " << screen.answer();

  screen.type("load 4.1\ntsolver 1 1 5 2");
  const Picture solution = screen.picture("Vortikal");
  screen.type("load 4.1\ntemplate auto\ntsolver 1 1 5 2");
  EXPECT_EQ(different_pixels(solution, screen.picture("Vortikal")), 0) << "the holders are those of the user's link";
}

TEST(RavelixWindow, EdgesAnswerClicksAgainAfterAnotherLinkCameOnThePageEdit) {
  Screen screen;
  // The torus knot and its `undo` take the graph away and bring it back while another page is
  // shown. What its edges need to answer a click has to come back with it.
  screen.type("ravelix 3drpath shortest 1 1 3 1\npanel set EDIT\ntorus 2 3\nundo\npanel set MAIN");
  const Picture graph = screen.picture("Vortikal Arena");
  screen.click("Vortikal Arena", graph.width / 2, graph.height / 2);  // on its only edge
  EXPECT_NE(screen.answer().find("construct Ravelix"), std::string::npos) << screen.answer();
}

TEST(RavelixWindow, UndoLeadsBackToTheLink) {
  Screen screen({"-nopanels"});
  // Two links are loaded so that a step too many shows: it would end at 3.1 instead of 4.1.
  screen.type("load 3.1\nload 4.1");
  for (const std::string show : {"tsolver 1 1 5 2", "tsolver 1 1 7 1", "ravelix rpath 7 1"}) {
    screen.type(show + "\nundo");
    EXPECT_EQ(screen.type("id"), "4.1\n") << show;
  }
  screen.type("nstring 60 60 Figure 15");
  const Picture figure = screen.picture();
  screen.type("string\ntsolver 1 1 5 2\nnstring 60 60 Figure 15\nundo");
  EXPECT_EQ(different_pixels(figure, screen.picture()), 0) << "with the text that was added, and none of the solver's";
}

TEST(RavelixWindow, ItsButtonsKeepToWhatThePageShows) {
  Screen screen;
  const std::string view = "Vortikal Ravelix-X";
  // Presses a button that brings up a table of knots, waits for its prompt for at most 300 turns,
  // clicks the upper left cell and returns what the program said to that click.
  const auto first_cell = [&](const std::string& button) {
    std::string said = screen.type("panel click \"" + button + "\"");
    for (int tries = 0; tries < 300 && said.find("Click on a knot") == said.npos; ++tries) said += screen.type("");
    screen.click(view, 80, 70);
    return screen.answer();
  };
  screen.type("panel set RAVELIX 3\ntxt 0.5 0.5 here\npanel click \"Load Zoo\"");
  EXPECT_NE(screen.type("txt list").find("here"), std::string::npos) << "a look at the zoo costs no label";

  // Noted before `3drpath` draws its graph, so that the solution from the table can be held
  // against the user's own zoom.
  const double zoom = screen.parameter("vscale");
  screen.type("tsolver 13 8 1 1\nravelix 3drpath shortest 1 1 7 1\npanel set RAVELIX 3");
  const std::string first = first_cell("Find Now");
  // An empty or failed answer here would let the next comparison, which only asks for a
  // difference, pass for nothing.
  ASSERT_NE(first.find("construct Ravelix"), first.npos) << first;
  EXPECT_EQ(screen.parameter("vscale"), zoom) << "and not that of the graph";
  const std::string later = first_cell("zoo down");
  EXPECT_NE(later, first);

  // The rollers go back with the history.
  screen.type("panel click next\npanel click back\npanel click \"Find solutions\"");
  // The output of the clicks before it may stand in front, so only the end is compared.
  EXPECT_TRUE(screen.answer().ends_with(later)) << screen.answer() << later;
  screen.type("panel click \"Path to unknot\"\npanel click back\npanel click forward\npanel click \"Find solutions\"");
  EXPECT_NE(screen.answer().find(" 13 8 1 1 "), std::string::npos) << screen.answer();

  // Another question begins with its first solution.
  screen.type("panel set RAVELIX 2\ntsolver 1 1 5 2\npanel click down\npanel set RAVELIX 3");
  EXPECT_EQ(screen.type("panel click \"Find solutions\"").find("out of range"), std::string::npos) << screen.answer();

  // Each picture is large, and keeps off the edges of its quarter, however the link was looked at.
  screen.type("rotate y 40\neye from 1 1 1\ntsolver 1 1 13 8");
  const Picture picture = screen.picture(view);
  const int width = picture.width / 2, height = picture.height / 2;
  // `quarter % 2` is the column and `quarter / 2` the row: quarter 1 starts at (width, 0), quarter
  // 2 at (0, height) and quarter 3 at (width, height).
  for (int quarter = 0; quarter < 4; ++quarter) {
    // With these starting values a quarter without strands gives bottom - top = -height and fails
    // the first check, though its margin would pass the second.
    int top = height, bottom = 0, margin = width;
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {
        const auto [red, green, blue] = picture.at(quarter % 2 * width + x, quarter / 2 * height + y);
        // Strands are told by their colour: red must exceed blue by at least 100. Red 200 with
        // blue 50 counts, red 200 with blue 150 doesn't.
        if (red < blue + 100) continue;  // no strand
        // Rows come in rising order, so the last one seen is the bottom. The margin is the
        // smallest distance to the four sides, 0 for a strand in an outermost row or column.
        top = std::min(top, y), bottom = y, margin = std::min({margin, x, y, width - 1 - x, height - 1 - y});
      }
    EXPECT_GT(bottom - top, height / 2) << quarter;
    EXPECT_GT(margin, 2) << quarter;
  }

  screen.type("tsolver get ul");
  // For a positive `cyl-rad` this needs a negative `tgzlow` of more than twice its size: with 0.2,
  // a `tgzlow` of -0.5 passes and -0.3 fails.
  EXPECT_LT(2 * screen.parameter("cyl-rad"), -screen.parameter("tgzlow")) << "strands that cross don't touch";
  const double charge = screen.parameter("charge");
  screen.type("panel click \"stop relaxing\"\ngo 0");  // or "relax inside", which has a charge of its own
  EXPECT_EQ(screen.parameter("charge"), charge);
  screen.type("panel click back\npanel click forward");
  EXPECT_LT(2 * screen.parameter("cyl-rad"), -screen.parameter("tgzlow")) << "also when it comes again";
  screen.type("rotate y 9\nundo\npanel set EXPORT");
  EXPECT_LT(2 * screen.parameter("cyl-rad"), -screen.parameter("tgzlow")) << "and where a figure is made of it";
  screen.type("panel set RAVELIX 1\npanel click \"stop relaxing\"\nload 3.1");
  EXPECT_EQ(screen.parameter("wall"), 0) << "the next link isn't held in the tangle's sphere";
  EXPECT_EQ(screen.parameter("walindex"), 1) << "nor by the next wall";
}

TEST(RavelixWindow, BothHalvesOfSplitStereoShowTheSolution) {
  Screen screen({"-sstereo"}, 1024, 768);
  screen.type("tsolver 1 1 3 1");
  const Picture view = screen.picture();
  const int half = view.width / 2;
  int different = 0, heading = 0;
  for (int y = 0; y < view.height; ++y)
    for (int x = 0; x < half; ++x) {
      // Compares a pixel with its partner `half` columns to the right: in a view 1024 wide, column
      // 10 goes with column 522.
      different += view.at(x, y) != view.at(x + half, y);
      // Two blank halves would be alike too, so bright pixels in the top 25 rows must show that a
      // heading was drawn. The condition adds 0 or 1.
      heading += y < 25 && view.at(x, y)[0] > 200;
    }
  EXPECT_LT(different, 100);
  EXPECT_GT(heading, 200);
  // This position lies in the right half, so the mouse has to work there as well. N(3/1) is the
  // trefoil, with determinant 3.
  screen.click("Vortikal", view.width - 40, view.height - 25);  // "Get"
  EXPECT_EQ(screen.type("det"), "3\n");
}

TEST(RavelixWindow, AnEdgeOfAnExampleIsSolvedThoughItsLineStartsNoProgram) {
  Screen screen;
  screen.type("background = white\npanel set RAVELIX 4\npanel click 1-1_3-1_D2\nbackground = white\nvscale = 0.5");
  const std::string view = "Vortikal Ravelix-X";
  const Picture graph = screen.picture(view);
  screen.click(view, graph.width / 2, graph.height / 2);
  std::string said = screen.answer();
  screen.click(view, graph.width - 40, graph.height - 25);  // "Get" takes the product
  // The answers to both clicks are joined, so that a complaint after either of them is found.
  said += screen.answer();
  EXPECT_EQ(said.find("***"), said.npos) << said;
  EXPECT_EQ(screen.type("det"), "3\n");
  screen.type("undo");
  EXPECT_LT(different_pixels(graph, screen.picture("Vortikal Ravelix")), 100) << "as it was left";
  // A restored picture could still have dead edges, so the same click must bring up a solution
  // once more.
  screen.click("Vortikal Ravelix", graph.width / 2, graph.height / 2);
  EXPECT_GT(different_pixels(graph, screen.picture("Vortikal Ravelix")), 10000) << "also for clicks";
}

}  // namespace
}  // namespace vortikal
