/*
 * Draws base pairs and DNA loops on a screen and judges the pictures by counting pixels: many must
 * differ where a command changes the look, and none where it mustn't. A single session runs
 * through the whole test, so each block starts with the modes and the link that the one before it
 * left, and the reference pictures hold only in this order.
 */
#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

TEST(DnaWindow, BasePairsAndLoopsAreShown) {
  Screen screen;
  screen.type("torus 2 3 60\ndna sequence ATGC\ndna twist 36\nmode T");
  const Picture slabs = screen.picture();
  EXPECT_GT(slabs.drawn(), 3000);
  screen.type("<dna-bases.vxc");
  const Picture atoms = screen.picture();
  EXPECT_GT(different_pixels(slabs, atoms), 3000);
  screen.type("dna txt");
  EXPECT_GT(different_pixels(atoms, screen.picture()), 500);

  screen.type("dna txt\ndna atom 1\ndna atom 0 0 0 1 0\ndna base 1\ndna base 0 -");  // invisible atoms for A
  const Picture beside_green = screen.picture();
  EXPECT_GT(beside_green.drawn(), 1000);
  // Atom 0 has radius 0, so turning it from green to red can't change the picture unless its
  // colour leaks into the slabs.
  screen.type("dna atom 0 0 1 0 0");
  EXPECT_EQ(different_pixels(beside_green, screen.picture()), 0) << "the slabs of the others keep their colour";

  screen.type("mode s\nunknot 20");
  const Picture unknot = screen.picture();
  screen.type("dna sequence ATGC\ndna txt\nunknot 20");
  EXPECT_EQ(different_pixels(unknot, screen.picture()), 0) << "the letters have gone with their link";
  screen.type("dna sequence ATGC\ndna txt\ntxt delete all\ndna sequence A\ndna txt\ntxt off\ndna sequence C");
  EXPECT_EQ(different_pixels(unknot, screen.picture()), 0) << "letters that were put away stay away";

  // Takes 8 characters of the list, the prefix "0: " and five letters, which is why the unknot
  // below has 5 beads. Empty if no such text is listed.
  const auto letters = [&](const char* line) {
    const std::string list = screen.type(line + std::string("\ntxt list"));
    const std::size_t at = list.find("0: ");
    return at == list.npos ? "" : list.substr(at, 8);
  };
  screen.type("unknot 5\ndna sequence ATTGC\ndna txt");
  // The letters are reversed, not complemented: ATTGC becomes CGTTA.
  EXPECT_EQ(letters("revbeads 0"), "0: CGTTA");
  EXPECT_EQ(letters("undo"), "0: ATTGC");
  EXPECT_EQ(letters("unknot 6"), "");
  EXPECT_EQ(letters("undo"), "0: ATTGC");

  screen.type("txt init\nunknot 12\ndna standard\ndna draw plain\ndna scale 1\nmode T\northo\nbackground = white");
  EXPECT_GT(screen.picture("Vortikal").drawn(), 8000) << "slabs that face the eye aren't white";

  screen.type("reset all\npanel set CONS 1\nldna 20000\nldna draw 1");
  const Picture loops = screen.picture();
  screen.type("ldna close 40\nldna draw 319\npanel set CONS 2");
  const Picture explained = screen.picture();
  EXPECT_GT(different_pixels(loops, explained), 3000);
  screen.type("panel set main");
  EXPECT_EQ(different_pixels(explained, screen.picture()), 0) << "the loops keep their look on other pages";

  const double zoomed_out = screen.parameter("vscale");
  screen.type("translate 3 0 0\nldna write pair");
  EXPECT_EQ(screen.parameter("vscale"), zoomed_out) << "the loops stay in view";

  screen.type("vscale = 1\nldna post\nldna pre\nldna remake");
  EXPECT_EQ(screen.parameter("vscale"), 1) << "who looks closely at the protein sees its other figures as closely";

  screen.type("ldna write pair\nldna draw 256\nload pairI.k");  // only the title
  const Picture inverse = screen.picture();
  screen.type("load pairD.k");
  EXPECT_GT(different_pixels(inverse, screen.picture()), 20) << "the title tells the type of these loops";
  // With relaxation running, two measurements in a row would differ if the loops were moved.
  screen.type("go\nldna read pair");
  const std::string found = screen.type("length");
  EXPECT_EQ(screen.type("length"), found) << "no relaxation changes the loops of a solution";

  screen.type("ldna draw 1\nshow rog");
  const Picture read_out = screen.picture();
  // 257 = 256 + 1 adds the title to the loops. Drawing it mustn't change the font of the read-out
  // once it is gone.
  screen.type("ldna draw 257\nldna draw 1");
  EXPECT_EQ(different_pixels(read_out, screen.picture()), 0) << "in its own font again";
}

}  // namespace
}  // namespace vortikal
