/*
 * Types `dna` commands into a session and compares their answers, or the bytes of the files they
 * save, with what is expected for letters, frames and atom shapes. Letters and frames belong to
 * the beads of the link, so the tests that need them first empty it and append straight chains
 * with known coordinates. Within a test the commands build on what earlier ones left behind, so
 * their order matters.
 */
#include <string>

#include "core/link.h"
#include "support/session.h"

namespace vortikal {
namespace {

class BasePairs : public Session {
 protected:
  ~BasePairs() override { type("delete all\nreset all"); }
  /// An open chain of beads along x.
  static void chain(int beads) {
    std::vector<Vector3> points;
    for (int i = 0; i < beads; ++i) points.push_back({double(i), 0, 0});
    append_component(points, false);
  }
};

TEST_F(BasePairs, AWordRunsOnAcrossComponents) {
  type("delete all");
  chain(3), chain(3), chain(200);
  // Letters are dealt out over the whole link: beads 0 to 2 get A, T, A, and bead 3, the first of
  // the second chain, goes on with T. The chain of 200 beads doesn't appear in the answer.
  EXPECT_EQ(type("dna sequence at"), "#0: ATA\n#1: TAT\n");
  EXPECT_EQ(type("dna sequence"), "*** specify a word\n");
  EXPECT_EQ(type("dna sequence ax").substr(0, 3), "***");
  EXPECT_NE(type("bptriad randomize").find("#1: "), std::string::npos);
}

TEST_F(BasePairs, FramesFollowTheChain) {
  type("delete all");
  chain(4);
  EXPECT_EQ(type("dna world 0 0 2\ndna set 3").substr(0, 3), "u =");
  type("dna standard");
  const std::string first = type("dna set 0");
  EXPECT_NE(first.find("w = (1.00000, 0.00000, 0.00000)"), std::string::npos) << first;
  EXPECT_EQ(type("dna set 3"), first);
  // The twist adds up along the chain: bead 0 keeps its frame, bead 3 is turned by 3 * 30 = 90
  // degrees.
  type("dna twist 30");
  EXPECT_EQ(type("dna set 0"), first);
  const std::string turned = type("dna set 3");  // by a right angle: u is where v was
  EXPECT_EQ(turned.substr(turned.find("u = ") + 4, 20).substr(0, 8), first.substr(first.find("v = ") + 4, 8));
  EXPECT_EQ(type("dna set 0 1 0 0 2 0 0"), "*** vectors are either (anti-)parallel or one is null!\n");
  EXPECT_EQ(type("dna set 0"), first);
  // The given vectors needn't be orthonormal: (2, 0, 0) is scaled to u = (1, 0, 0), (1, 5, 0)
  // loses its part along u and becomes v = (0, 1, 0), and w is their cross product.
  EXPECT_EQ(type("dna set 0 2 0 0 1 5 0\ndna set 0"),
            "u = (1.00000, 0.00000, 0.00000), v = (0.00000, 1.00000, 0.00000), w = (0.00000, 0.00000, 1.00000)\n");
  EXPECT_EQ(type("dna set 4"), "*** absurd value of 4 for index\n");
  type("dna standard\nabout z 90");  // the chain runs along y now
  EXPECT_NE(type("dna set 2").find("w = (0.00000, 1.00000, "), std::string::npos);
}

TEST_F(BasePairs, AreSavedWithTheirComponents) {
  type("delete all");
  chain(3), chain(5);
  type("dna sequence gattaca\ndna twist 10");
  const std::string frame = type("dna set 6");
  type("save pairs.k");
  const std::string file = read_file("pairs.k");
  // The lengths are passed because the strings contain zero bytes. Seven letters on 3 + 5 beads
  // give GAT and TACAG; the byte before TACAG is the number of letters.
  const std::string tag("TRIA\0\0\0\x48", 8), letters("ATGC\0\0\0\5TACAG", 13);
  EXPECT_NE(file.find(tag), std::string::npos);
  EXPECT_NE(file.find(letters), std::string::npos);
  type("dna world\nload pairs.k");
  EXPECT_EQ(type("dna set 6"), frame);
  type("save again.k");
  EXPECT_EQ(read_file("again.k"), file);
  type("dna randomize");
  type("undo\nsave undone.k");  // the letters, not the load before them
  EXPECT_EQ(read_file("undone.k"), file);
  std::string damaged = file;
  // Offset 8 is the first letter, so this spoils the second one.
  damaged[file.find(letters) + 9] = '"';
  write_file("damaged.k", damaged);
  EXPECT_EQ(type("load damaged.k").substr(0, 3), "***");
  // With the original deleted, the letters in the file can come from nowhere but the copy.
  type("load pairs.k\nduplicate 1\ndelete 1\nsave copy.k");
  EXPECT_NE(read_file("copy.k").find(letters), std::string::npos) << "the copy of a component has its letters, too";
  type("load pairs.k\nrefine 2\nsave refined.k\nload refined.k\nsave refined.k");
  // Refining by 2 puts a bead into each of the 4 edges: 5 + 4 = 9 letters, with N for the new
  // beads.
  EXPECT_NE(read_file("refined.k").find(std::string("ATGC\0\0\0\x9TNANCNANG", 17)), std::string::npos);
}

TEST_F(BasePairs, ShapesAreMadeOfAtoms) {
  // The rows run in order and share their state: `dna base 0 shape.txt` is refused until `dna atom
  // 2` has made atoms, and then labels 0 and 1 exist but not 2.
  const struct {
    const char *line, *answer;
  } cases[] = {{"dna atom 109", "*** absurd number (109) of atoms requested\n"},
               {"dna atom 0", "*** absurd number (0) of atoms requested\n"},
               {"dna base 0", "*** detestable number (0) of bases requested\n"},
               {"dna base 4", ""},
               {"dna base 0 shape.txt", "*** must have some atoms first!\n"},
               {"dna atom 2", ""},
               {"dna atom 2 0.5 1 0 0", "*** foolishly specified value (2) for label\n"},
               {"dna atom 1 0.5 1 0 0", ""},
               {"dna base 0 shape.txt", "*** unrecognized command `x'\n*** unrecognized command `y'\n"},
               {"dna base 4 shape.txt", "*** foolishly specified value (4) for label\n"},
               {"dna atom shape 2.6", "using shape 3\n"},
               {"dna atom 1 2 3", "ridiculous usage of this command\n"},
               {"<dna-bases.vxc", "using shape 0\n"},
               {"dna scale", "scale is 0.294118\n"},
               {"dna voice 9", "voice set to Bells\n"},
               {"dna x", "*** unknown option `x'\n"}};
  write_file("shape.txt", "% a shape\np\nP\na 1 0 0 1\nx 1\np\ny\na 77 0 0 0\n");
  for (const auto& [line, answer] : cases) EXPECT_EQ(type(line), answer) << line;
}

}  // namespace
}  // namespace vortikal
