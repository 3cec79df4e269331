/*
 * Checks which typed lines make a step for `undo`, what a step brings back and how named copies in
 * memory behave. Each call of `type` may hold several lines, and a step covers one line as a
 * whole. The cases build squares of different sizes in the shared `link`, run commands and then
 * count components or read their fields. The steps and the named copies live in one store, where
 * `redo` is a name like others and `undo init` clears everything.
 */
#include "core/link.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/snapshots.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Undo : public Session {
 protected:
  /// A square of its own size for each component.
  static void build(int components) {
    // Square k has side k, so after deletions the x coordinate of its second bead tells which
    // square is left.
    for (int k = 1; k <= components; ++k)
      append_component({{0, 0, 0}, {double(k), 0, 0}, {double(k), double(k), 0}, {0, double(k), 0}}, true);
  }
  static std::string configuration() { return knot_from_scene().describeFilaments(); }
};

TEST_F(Undo, TakesBackOneTypedLineAsAWhole) {
  build(4);
  type("delete 0;delete 0;delete 0");
  EXPECT_EQ(link.component_count, 1);
  type("undo");
  EXPECT_EQ(link.component_count, 4);
  EXPECT_EQ(parameter("nbeads"), 16);
  snapshot_restore("redo");
  EXPECT_EQ(link.component_count, 1);
  // Three deletions at the front leave only the fourth square, of side 4.
  EXPECT_EQ(link.position[1].x, 4);
  type("undo init;delete 0\nundo");  // only what was before this line is forgotten
  EXPECT_EQ(link.component_count, 1);
  build(4);
  type("#3 delete 0;undo");  // each round begins with the same link
  EXPECT_EQ(link.component_count, 5);
}

TEST_F(Undo, GoesBackBeyondLinesThatOnlyMeasure) {
  for (const char* line : {"align ncaxes ratio", "align save", "length", "acn", "abn 3", "stats"}) {
    type("delete all");
    build(3);
    // This is the step that `undo` has to reach. Had the measuring line made one of its own, only
    // two components would be found.
    type("delete 0");
    type(line);
    type("undo");
    EXPECT_EQ(link.component_count, 3) << line;
  }
}

TEST_F(Undo, GoesBackBeyondLinesThatChangeNothing) {
  build(3);
  type("delete 0\nshift\nreflect q\nproject triad 0.5\nundo");
  EXPECT_EQ(link.component_count, 3);
}

TEST_F(Undo, BringsBackWhatWasLostWithTheLinkThatItsLikeReplaced) {
  // The second load gives the same shape, so comparing coordinates alone would miss that the name
  // and the mass were lost.
  type("load 3.1\nname 0 ring\nrmass 3 0\nload 3.1\nundo");
  EXPECT_EQ(link.component[0].name, "ring");
  EXPECT_EQ(link.rmass[3], 0);
}

TEST_F(Undo, NeverShowsAPartOfAConstruction) {
  for (const char* line : {"conway 3,21,2", "braid -closed aBaB", "diagram 4 6 2"}) {
    // Clears older steps, so that `undo` could only find a half-built stage of the construction,
    // if one had been stored.
    type("delete all\nundo init");
    type(line);
    const std::string whole = configuration();
    type("undo");
    EXPECT_EQ(configuration(), whole) << line;
  }
}

TEST_F(Undo, QuickRepeatsGoFurtherBackUntilTheNextEdit) {
  build(4);
  // The link goes from 4 to 3 to 2 components, and two undos lead back to 4. A third finds nothing
  // older.
  type("delete 0\ndelete 0\nundo\nundo");
  EXPECT_EQ(link.component_count, 4);
  type("undo");
  EXPECT_EQ(link.component_count, 4);
  // New edits end the run of undos, so a single one goes back just one step, from 2 to 3.
  type("delete 0\ndelete 0\nundo");
  EXPECT_EQ(link.component_count, 3);
}

TEST_F(Undo, ComponentsKeepWhatBelongsToThem) {
  build(3);
  link.component[1].name = "middle";
  link.component[1].twist = 7;
  link.component[1].radius = 0.25;
  type("delete 0\nundo");
  EXPECT_EQ(link.component[1].name, "middle");
  EXPECT_EQ(link.component[1].twist, 7);
  EXPECT_EQ(link.component[1].radius, 0.25);
  EXPECT_EQ(link.component[0].name, "");
}

TEST_F(Undo, AnotherViewOfTheLinkIsNoEdit) {
  type("load 4.1\nload 3.1\nspin\ntranslate 0 0 0\nmode t\nundo");
  EXPECT_EQ(link.bead_count, 56) << "the figure eight knot";
}

TEST_F(Undo, TubesCloseAsBeforeAnotherLinkWasLoaded) {
  type("load 4.1\ntwfix");
  const double twist = par.twist;
  EXPECT_NE(twist, 0);
  // The second `twfix` changes the shared tube values. Undoing its load must restore the twist and
  // the `itw` that belonged to the first link.
  type("load 6.3.2\ntwfix\nundo");
  EXPECT_EQ(par.twist, twist);
  EXPECT_EQ(par.itw, 0);
  // The copy has to be saved before `redo` replaces the link, since the last check reads the old
  // twist from it.
  type("save |a\nload -redo");
  EXPECT_NE(par.twist, twist);
  EXPECT_EQ(par.itw, 1);
  type("load |a");
  EXPECT_EQ(par.twist, twist);
}

TEST_F(Undo, AnUnnamedLinkComesBackUnnamed) {
  build(1);
  type("torus 2 3\nmeta author me\nundo");
  // `meta` adds nothing to the output, so the note is gone together with the torus.
  EXPECT_EQ(type("name\nmeta"), "knot is not named\n");
}

TEST_F(Undo, GluedEndsStayGlued) {
  build(3);
  // Each opened square has four beads, so the glued first beads are 0 and 4.
  type("open all\nglue f0 f1\ndelete 2\nundo");
  EXPECT_EQ(link.cluster_count, 1);
  EXPECT_EQ(link.cluster[0], 1);
  EXPECT_EQ(link.cluster[4], 1);
}

TEST_F(Undo, ListsCopiesInTheOrderOfTheirNames) {
  build(2);
  for (const char* name : {"b", "a2", "a10"}) snapshot_store(name);
  const std::string list = type("undo list");
  // Names are ordered as text, character by character, which puts a10 before a2.
  EXPECT_EQ(list.find("a10: 4c:4c "), 0u) << list;
  EXPECT_LT(list.find("\na2: "), list.find("\nb: ")) << list;
  type("undo init");
  EXPECT_EQ(type("undo list"), "");
}

TEST_F(Undo, AnEmptyLinkRemovesTheCopy) {
  build(1);
  snapshot_store("x");
  type("delete all");
  // Storing while the link is empty deletes the copy of that name, so a later restore fails
  // instead of giving an old link.
  snapshot_store("x");
  EXPECT_FALSE(snapshot_exists("x"));
  EXPECT_FALSE(snapshot_restore("x"));
  EXPECT_EQ(type("undo"), "");
  EXPECT_EQ(link.component_count, 1);
}

TEST_F(Undo, MergedCopiesAreNamedSo) {
  build(3);
  link.component[0].name = "ring";
  link.component[1].name = "a-name-of-20-letters";
  snapshot_store("x");
  type("delete last");
  EXPECT_TRUE(snapshot_restore("x", true));
  EXPECT_EQ(configuration(), "4c:4c:4c:4c:4c");
  EXPECT_EQ(link.component[2].name, "ring (copy)");
  // The name had 20 characters. It is cut to 13 to make room for the 7 of the ending, which keeps
  // the total at 20.
  EXPECT_EQ(link.component[3].name, "a-name-of-20- (copy)");
  // A component without a name doesn't get the ending either.
  EXPECT_EQ(link.component[4].name, "");
  EXPECT_EQ(link.component[0].name, "ring");
}

}  // namespace
}  // namespace vortikal
