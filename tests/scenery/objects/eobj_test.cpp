/*
 * Checks the reader and writer of objects made of vertices and entities, and their use as copies
 * of the link, as lattice fillings and as obstacles. Most tests give a text to eobj_read and look
 * into the object it returns, or expect none and compare the printed complaint. The text begins
 * with an optional name and the number of vertices, then come the vertices, then entities mixed
 * with lines of style that hold for what follows.
 */
#include "scenery/objects/eobj.h"

#include "core/output.h"
#include "lattice/engine/engine.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Eobj : public Session {
 protected:
  // Catches what is printed while the reading fails. An object returned in spite of bad text is
  // itself reported as an error.
  static std::string complaint(const std::string& text) {
    const OutputCapture capture;
    EXPECT_FALSE(eobj_read(text, 0, 1)) << text;
    return capture.text();
  }
};

const std::string kSquare = "# my square\n4\n0 0 0\n1 0 0\n1 1 0\n0 1 0\n";

// Seen from outside, the faces turn to the left.
const std::string kCube =
    "# a cube\n8\n-1 -1 -1\n1 -1 -1\n1 1 -1\n-1 1 -1\n-1 -1 1\n1 -1 1\n1 1 1\n-1 1 1\n"
    "f 3 2 1 0\nf 4 5 6 7\nf 0 1 5 4\nf 2 3 7 6\nf 1 2 6 5\nf 3 0 4 7\n";

TEST_F(Eobj, ReadsEntitiesWithTheirStyle) {
  // Style lines act on later entities: the point size 3 belongs to the point after it, the alpha
  // 0.5 to the faces. Comments, an empty line and a carriage return at the end must do no harm.
  const EobjPointer object =
      eobj_read(kSquare + "# a comment\nb 0\nc 1 0 0\nl 0 1 2 3\nP 3\np 2\n\na 0.5\nf 0 1 2\nF 0 1 1 1 2 1\r\n", 0, 1);
  ASSERT_TRUE(object);
  EXPECT_EQ(object->name, "my square");
  EXPECT_EQ(object->flags, unsigned(kEobjSorted | kEobjCulled));
  ASSERT_EQ(object->entities.size(), 4u);
  const EobjEntity &loop = object->entities[0], &point = object->entities[1], &face = object->entities[2];
  EXPECT_EQ(loop.kind, EobjEntity::LineLoop);
  EXPECT_EQ(loop.flags, 0u);
  EXPECT_EQ(loop.colour.green, 0);
  EXPECT_EQ(loop.vertices, (std::vector<int>{0, 1, 2, 3}));
  EXPECT_EQ(point.point_size, 3);
  EXPECT_EQ(face.face_normal, kAxisZ);
  EXPECT_EQ(face.colour.alpha, 0.5);
  // The numbers after F go in pairs of vertex and normal: 0 1 1 1 2 1 gives the vertices 0, 1, 2,
  // each with normal 1.
  EXPECT_EQ(object->entities[3].vertices, (std::vector<int>{0, 1, 2}));
  EXPECT_EQ(object->entities[3].normals, (std::vector<int>{1, 1, 1}));

  eobj_set_alpha(*object, 0.2);  // the file's own alpha stays
  EXPECT_EQ(object->entities[0].colour.alpha, 0.2);
  EXPECT_EQ(object->entities[2].colour.alpha, 0.5);
  eobj_set_colour_in_range(*object, {0, 0, 1}, 3, 3);
  EXPECT_EQ(object->entities[0].colour.red, 1);
  EXPECT_EQ(object->entities[2].colour.blue, 1);
}

TEST_F(Eobj, FindsTheSidesOfFaces) {
  // The first three corners of one lie in line, the other one is folded.
  const EobjPointer object = eobj_read("5\n0 0 0\n1 0 0\n2 0 0\n0 2 0\n1 1 3\nf 0 1 2 3\nf 0 2 3 4\n", 0, 1);
  ASSERT_TRUE(object);
  // The first three corners give no direction, so the normal has to come from the others as well.
  EXPECT_EQ(object->entities[0].face_normal, kAxisZ);
  EXPECT_FALSE(object->entities[0].bent);
  EXPECT_TRUE(object->entities[1].bent);
}

TEST_F(Eobj, MovesTurnsAndScales) {
  // The `o` line makes (1, 1, 0) the origin, which turns (1, 3, 0) into (0, 2, 0). If the turns
  // ran in the order of the file, the end would be (0, 0, 4).
  const EobjPointer object = eobj_read("2\n1 1 0\n1 3 0\nl 0 1\no 1 1 0\nS 2\nr 90 0 0\nr 0 0 90\n", 0, 1);
  ASSERT_TRUE(object);
  // (0, 2, 0) becomes (0, 4, 0), (-4, 0, 0) by the last line, and the first leaves the x axis alone.
  EXPECT_LT(vec_dist(object->vertices[1], {-4, 0, 0}), 1e-9);
  // The box has to be measured after the moves, or its minimum would not follow the vertex to -4.
  EXPECT_EQ(object->box_minimum.x, object->vertices[1].x);
}

TEST_F(Eobj, TellsWhatIsWrongWhere) {
  const std::pair<std::string, const char*> cases[] = {
      {"", "Absurd value of 0 for number of vertices! (line #0)\n"},
      {"2000000000\n0 0 0\n", "Absurd value of 2000000000 for number of vertices! (line #0)\n"},
      {"10000000\n0 0 0\n", "*** error on input line, expecting three numbers (line #2)\n"},
      {kSquare + "5 1\n", "*** inappropriate character `53' seen (line #5)\n"},
      {kSquare + "c 1 2\n", "*** distressing number of data elements (expected 3, found 2) (line #5)\n"},
      {kSquare + "c 1 1 1\nf 0 1\n",
       "*** bad polygon found with too few (2) vertices!\n*** bad entity found (line #6)\n"},
      {kSquare + "F 0 0 1 1 2\n",
       "*** bad fancy polygon found with too few or odd number (5) vertices!\n*** bad entity found (line #5)\n"},
      {kSquare + "l 0 -1\n", "*** bad character `-' found\n*** bad entity found (line #5)\n"},
      {kSquare + "l 0 4\n", "*** alarming value of 4 found for vertex index\n*** bad entity found (line #5)\n"},
      {kSquare + "x 0 1\n", "*** unknown entity `x' found!\n*** bad entity found (line #5)\n"},
      {kSquare + "p\n", "*** bad entity found (line #5)\n"},
  };
  for (const auto& [text, message] : cases) EXPECT_EQ(complaint(text), message);
}

TEST_F(Eobj, CopiesTheLink) {
  // With `new` at 0 each unknot is added to the others instead of replacing them. It is set back
  // to 1 for the commands below.
  type("new = 0; delete all; unknot 5; unknot 5; unknot 7; new = 1");
  const EobjPointer bands = eobj_from_components(EobjCopy::Bands, 0);
  ASSERT_TRUE(bands);
  ASSERT_EQ(bands->entities.size(), 5u);
  // The last band closes the ring: beads 4 and 0 of the first link are joined to 5 and 9, which
  // are beads 0 and 4 of the second, whose numbers begin at 5.
  EXPECT_EQ(bands->entities[4].vertices, (std::vector<int>{4, 0, 5, 9}));
  EXPECT_EQ(eobj_from_components(EobjCopy::Filaments, 0)->entities[2].vertices.size(), 7u);
  type("delete all");
  // Without a link there is nothing to copy, and the pointer is empty.
  EXPECT_FALSE(eobj_from_components(EobjCopy::Surfaces, 0));
  type("unknot 4; refine 4");  // the first beads lie in line
  EXPECT_LT(vec_dist(eobj_from_components(EobjCopy::Surfaces, 0)->entities[0].face_normal, kAxisZ), 1e-9);
}

TEST_F(Eobj, IsSavedSoThatItReadsBack) {
  const EobjPointer cube = eobj_read(kCube, 0, 1);
  std::string text = "# saved\n8\n";
  // The name and the number of vertices are written by the caller. The vertices must come next and
  // the entities after them, since the reader expects this order.
  eobj_save_part(text, *cube, false, 0);
  eobj_save_part(text, *cube, true, 0);
  const EobjPointer again = eobj_read(text, 0, 1);
  ASSERT_TRUE(again);
  EXPECT_EQ(again->vertices, cube->vertices);
  ASSERT_EQ(again->entities.size(), 6u);
  EXPECT_EQ(again->entities[5].vertices, cube->entities[5].vertices);
}

TEST_F(Eobj, FillsTheLatticeAndBlocksBeads) {
  const EobjPointer cube = eobj_read(kCube, 0, 1);
  CubicLatticeKnot engine;
  engine.size = {32, 32, 32};
  engine.occupancy.assign(engine.size.sites(), 0);
  engine.offset = {10, 10, 10};
  EXPECT_TRUE(eobj_rasterize_into_lattice(*cube, 1, engine));
  int filled = 0;
  for (std::uint8_t site : engine.occupancy) filled += site;
  // The cube reaches from -1 to 1, which makes 3 * 3 * 3 = 27 sites. A hollow one would fill 26.
  EXPECT_EQ(filled, 27);
  // Site (9, 11, 10) is the offset of 10 plus the point (-1, 1, 0).
  EXPECT_EQ(engine.at({9, 11, 10}), 1);
  // With an offset of 1 the cube would reach down to site 0 at the border of the lattice, and this
  // is refused.
  engine.offset = {1, 1, 1};
  EXPECT_FALSE(eobj_rasterize_into_lattice(*cube, 1, engine));

  // The object blocks no point until it is marked as an obstacle. From then on its border belongs
  // to it, so 1 is inside and 1.000001 is not.
  EXPECT_FALSE(eobj_point_in_box(*cube, kOrigin));
  cube->flags |= kEobjObstacle;
  EXPECT_TRUE(eobj_point_in_box(*cube, {1, 1, 1}));
  EXPECT_FALSE(eobj_point_in_box(*cube, {1, 1, 1.000001}));
}

}  // namespace
}  // namespace vortikal
