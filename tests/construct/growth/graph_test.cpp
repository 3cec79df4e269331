/*
 * Builds graphs by typed commands and checks their beads, edges, exported models and saved files.
 * A graph is held in the same link as a knot, and HVA decides that it is treated as one, so the
 * fixture switches it on before a test and off afterwards. The edges are asked for afresh from
 * graph_edges() each time, since they depend on settings as well as on the beads.
 */
#include "construct/growth/graph.h"

#include <algorithm>

#include "core/link.h"
#include "render/draw/draw_knot.h"
#include "support/session.h"
#include "support/solid.h"

namespace vortikal {
namespace {

class Graphs : public Session {
 protected:
  Graphs() { type("HVA = 1\ngraph matrix"); }
  ~Graphs() override { type("HVA = 0\nreset"); }

  static int edges() { return int(graph_edges().size()); }
  static bool joined(int i, int j) {
    const auto all = graph_edges();
    return std::find(all.begin(), all.end(), std::pair(i, j)) != all.end();
  }
};

TEST_F(Graphs, RingsOfPentagons) {
  EXPECT_EQ(type("penta 1"), "Number of beads is 5.\n");
  EXPECT_EQ(edges(), 5);
  type("penta 2");
  // Rings of 5 and 10 edges and 5 spokes between them; inner bead i meets every second bead of the
  // outer ring, which holds beads 5 to 14.
  EXPECT_EQ(edges(), 20);
  for (int i = 0; i < 5; ++i) EXPECT_TRUE(joined(i, 6 + 2 * i));
  const std::string answer = type("graph list\npenta 3 join");
  EXPECT_EQ(std::count(answer.begin(), answer.end(), '\n'), 12);
  // 35 edges within the rings of 5, 10 and 20, then 5 and 10 spokes.
  EXPECT_EQ(edges(), 35 + 5 + 10);
  type("drwksp = 1");
  EXPECT_EQ(edges(), 60);
  EXPECT_EQ(type("penta 30"), "*** more than 4096 beads\n");
  EXPECT_EQ(link.bead_count, 35);
}

TEST_F(Graphs, ModelsHoldTheEdges) {
  type("penta 2\nhide 0\nnseg 0 5");  // settings of components, which a graph doesn't follow
  type("lobjout lines\nanout a\nbssdl sticks\njvxout j\nexport k\nobjout o\ndraw broken\nobjout b\ndraw normal");
  const auto count = [](const std::string& file, const std::string& word) {
    const std::string text = read_file(file);
    int found = 0;
    for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) ++found;
    return found;
  };
  // The leading line break makes the search find l only where it starts a line.
  EXPECT_EQ(count("lines.obj", "\nl "), 20);
  EXPECT_EQ(count("sticks-s.sdl", "VXstick"), 20);
  EXPECT_EQ(count("a.anim", "\nstick "), 20);
  EXPECT_EQ(count("j.jvx", "\"Cylinder"), 20);
  for (const char* file : {"k.obj", "o.obj", "b.obj"}) {
    const Solid solid = read_obj(read_file(file));
    // Enough for a closed prism on each edge: nsegments sides and two ends.
    EXPECT_EQ(std::ssize(solid.faces), 20 * (par.nsegments + 2));
    EXPECT_TRUE(solid.closed());
    EXPECT_GT(solid.volume(), 0);
  }
}

TEST_F(Graphs, TreesHaveOneEdgeLessThanBeads) {
  type("tree 0.5 0.3");
  EXPECT_EQ(link.bead_count, 1);
  type("tree 0 1 1 50");
  EXPECT_EQ(link.bead_count, 49);
  EXPECT_EQ(edges(), 48);
  EXPECT_EQ(type("graph list\ntree 0 1 1\nHVA = 0\ntree 0 1 1"),
            "Graph representation is ADJACENCY_LIST.\nThis command only works for MATRIX repr.\n"
            "*** Must be in graph mode.\n");
}

TEST_F(Graphs, FilesAndForces) {
  for (const char* kind : {"matrix", "list"}) {
    type(std::string("graph ") + kind + "\npenta 3\nsave graph");
    const Vector3 place = link.position[20];
    type("penta 1\nload graph");
    EXPECT_EQ(link.bead_count, 35) << kind;
    EXPECT_EQ(edges(), 60 - 10) << kind;
    EXPECT_LT(vec_dist(link.position[20], place), 20) << kind;
    // Beads 5 and 14 are the first and last of the second ring, so their edge closes it.
    EXPECT_EQ(joined(5, 6) && joined(5, 14) && !joined(5, 7), true) << kind;
    const std::string content = read_file("graph");
    // Half a file must be refused as a whole, leaving the 35 beads.
    write_file("cut", content.substr(0, content.size() / 2));
    type("load cut");
    EXPECT_EQ(link.bead_count, 35) << kind;
    const std::string other = kind == std::string("list") ? "graph matrix\n" : "graph list\n";
    EXPECT_NE(type(other + "load graph").find("chooses the other kind"), std::string::npos) << kind;
    EXPECT_EQ(link.position[20], place) << kind;
  }
  type("penta 1 constrain");
  const double before = vec_dist(link.position[0], link.position[1]);
  graph_forces_step(500);
  EXPECT_LT(vec_dist(link.position[0], link.position[1]), before);
}

}  // namespace
}  // namespace vortikal
