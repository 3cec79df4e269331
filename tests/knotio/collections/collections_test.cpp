/*
 * Types program commands into a test session and compares the replies, the files written and the
 * link they leave behind. Most checks go through a short description of the link, so a case needs
 * only edge counts and not coordinates. Commands act on state shared by the whole program (link,
 * zoos, catalogue, open sequence, history), so within a test the order of lines matters, and a
 * test that changes a lasting setting puts it back. Input files are written by the tests
 * themselves, then read back by the commands.
 */
#include "core/files.h"
#include "knotio/collections/catalogue.h"
#include "knotio/collections/history.h"
#include "knotio/objects/scene.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Collections : public Session {
 protected:
  // Zoos outlive a test, and ZoosHoldKnots expects the reply `no zoos' at its start, so they are
  // emptied here.
  ~Collections() override { type("zoo init\nload internal 1"); }
  // Gives the edge count of each component with c for closed or o for open, joined by colons: a
  // closed triangle and an open two-point line give "3c:1o". A link without components gives an
  // empty string.
  static std::string configuration() { return knot_from_scene().describeFilaments(); }
};

// The link grows between the two adds, so the second cell holds the triangle and the line, 3 + 1 =
// 4 edges. The cell made by `zoo create' has a command but no geometry, hence its empty name and 0
// edges.
TEST_F(Collections, ZoosHoldKnots) {
  EXPECT_EQ(type("zoo list x\nzoo add\nzoo load 0"), "no zoos\n*** nothing to add\n*** no current zoo\n");
  EXPECT_EQ(type("zoo new pets\nzoo load 0"), "created zoo `pets'\n*** current zoo has no cells\n");
  append_component({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}}, true);
  type("zoo add triangle");
  append_component({{0, 0, 1}, {4, 0, 1}}, false);
  type("zoo add\nzoo create torus");
  EXPECT_EQ(type("zoo list pets\nzoo list\nzoo list dogs"),
            "Zoo pets\ntriangle: 3 edges, 1 filament\ncell: 4 edges, 2 filaments\n: 0 edges, 0 filaments\n"
            "pets: 3 cells\n*** no zoo with name `dogs'\n");
  type("delete all\nzoo load triangle");
  EXPECT_EQ(configuration(), "3c");
  type("zoo load 1");
  EXPECT_EQ(configuration(), "3c:1o");
  type("undo");
  EXPECT_EQ(configuration(), "3c");
  // Cells count from 0, so 3 is the first index out of range for three cells. Loading cell 2 only
  // reports its command and doesn't run it.
  EXPECT_EQ(type("zoo load 3\nzoo load -2\nzoo load cat\nzoo load 2"),
            "*** invalid index 3, zoo has only 3 cells\n*** invalid index -2\n"
            "*** zoo `pets' has no cell with name `cat'\n"
            "would use command `torus' to create the cell's knot\n");

  EXPECT_EQ(type("zoo movie film"), "exported movie to file `film'\n");
  type("delete all\nzoo f film");
  EXPECT_EQ(configuration(), "3c");
  write_file("folder.txt", "no knot");
  EXPECT_NE(type("zoo dir .").find("ignoring `./folder.txt'\n"), std::string::npos);
  EXPECT_EQ(type("zoo list"), ".: 1 cell\npets: 3 cells\n");
}

// Indices count from 1, and the cases sit at the ends of the blocks: 250 is the last knot, 251
// starts the links of two components, and 384 is the last entry of all.
TEST_F(Collections, TableNamesFollowTheTables) {
  const struct {
    int index;
    const char* name;
  } cases[] = {{1, "0.1"},      {2, "3.1"},      {250, "10.165"}, {251, "0.2.1"}, {252, "2.2.1"},
               {342, "9.2.61"}, {378, "9.3.21"}, {383, "9.4.1"},  {384, "0.5.1"}};
  for (const auto& [index, name] : cases) EXPECT_EQ(knot_table_name(index)->name, name);
  // The catalogue also decides the spelling: entry 252 changes from 2.2.1 to 2_2_1. The next
  // command has to switch back to Vortikal, or later lookups would use the other names.
  type("knot catalog writhe");
  EXPECT_EQ(knot_table_name(252)->name, "2_2_1");
  EXPECT_EQ(type("knot catalog VX\nknot number 385\nknot cd 9 c"),
            "knot catalog is currently Vortikal\nindex must be in the range from 1 to 384\n"
            "*** Bad catalogue number (9).\n");
}

TEST_F(Collections, EveryEntryIsInstalled) {
  for (const char* spelling : {"knot catalog writhe", "knot catalog Vortikal"}) {
    type(spelling);
    for (const int kind : {1, 2, 4}) {
      catalogue_kind = kind;
      // An empty path means that the file wasn't found. The index is printed on failure, and the
      // loop goes on, so one run names all the missing entries.
      for (int i = 1; i <= kTableEntries; ++i) EXPECT_NE(find_file_path(knot_table_name(i)->name), "") << i;
    }
  }
  // The loop leaves this global at 4, which the loads below and later tests would inherit.
  catalogue_kind = 1;
  // Published determinants.
  const struct {
    const char* name;
    int determinant;
  } cases[] = {{"7.4", 15},   {"8.18", 45},    {"9.35", 27},     {"10.123", 121},
               {"10.124", 1}, {"ms/9.40", 75}, {"mseq/9.49", 25}};
  for (const auto& [name, determinant] : cases) {
    type(std::string("load ") + name);
    EXPECT_EQ(type("det"), std::to_string(determinant) + "\n") << name;
  }
}

// The two files have different numbers of points, so their descriptions differ. With two entries,
// a ban on repeats forces strict alternation; independent picks would pass all six rounds only
// once in 64 runs.
TEST_F(Collections, SpecialKnotsDontComeTwiceInARow) {
  write_file("SpecialCollection.txt", "one.txt\ntwo.txt\n");
  write_file("one.txt", "0 0 0\n1 0 0\n");
  write_file("two.txt", "0 0 0\n1 0 0\n2 0 0\n");
  type("knot special");
  std::string last = configuration();
  for (int i = 0; i < 6; ++i) {
    type("knot special");
    const std::string now = configuration();
    EXPECT_NE(now, last);
    last = now;
  }
}

TEST_F(Collections, SequencesAreReadInEveryFormat) {
  // The length is given because the literal contains zero bytes; without it the string would end
  // after "CUBE".
  const std::string cube("CUBE\0\0\0\x12\0\0\0\4\0\0\0\0\0\0\0\0\0\0\0\0\xc8\xf4", 26);
  append_component({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}}, true);
  // The second save appends, so `native' becomes a sequence of two equal knots.
  type("save native\nsave -a native");
  const struct {
    std::string content, format, first, second;
  } cases[] = {
      {cube + cube, "binary cubic lattice sequence", "4c", "4c"},
      {read_file("native"), "Vortikal native file sequence", "3c", "3c"},
      {"3\n0.5 0 0 1 0 0 0 1 0\n4 0 0 0 1 0 0 1 1 0 0 1 0", "3D sequence", "3c", "4c"},
      {"0 0 0 1 0 0\n0 0 0 0 1 0\n", "text cubic lattice sequence", "2c", "2c"},
      {"Wexa 1.0 header\n0 0 0 1 3 2 4 -111\n0 0 0 1 1 3 2 2 4 -111 -999\n", "Wexa", "4c", "6c"},
      {"NN:E:S:WW\nU:U:D:D\n", "short path sequence", "3o:3o", "2o:2o"},
      {"0 0 0 1 0 0 1 1 0 0 1 0\n\n4 0 0 0 1 0 0 1 1 0 0 1 0\n", "text cubic lattice sequence", "4c", "4c"},
  };
  for (const auto& [content, format, first, second] : cases) {
    write_file("many", content);
    EXPECT_NE(type("sequence open many").find("Sequence `many' opened as " + format + "\n"), std::string::npos);
    EXPECT_EQ(configuration(), first) << format;
    // A short path sequence loads its next entry without this message, and at the end it keeps the
    // last path where the other formats leave an empty link.
    EXPECT_EQ(type("sequence +").starts_with("Knot #2 loaded"), !format.starts_with("short")) << format;
    EXPECT_EQ(configuration(), second) << format;
    type("sequence +");  // the end: nothing is left to be measured, save a path
    EXPECT_EQ(configuration(), format.starts_with("short") ? second : "") << format;
    EXPECT_EQ(type("sequence +"), "") << format;
    if (first != "3o:3o") {
      type("sequence 2SAP many");
      EXPECT_EQ(configuration(), second + ":" + first) << format;
      type("load |Wexa");
      EXPECT_EQ(configuration(), first) << format;
    }
    EXPECT_EQ(type("sequence close\nzoo sequence many"),
              "closing sequence `many'\n" +
                  std::string(format.starts_with("short") ? "" : "end of sequence reached\n") +
                  "Loaded `many' into zoo `many'\n");
  }
  // Edge counts say nothing about coordinates. Both squares of the last case have (0, 1, 0) as
  // their fourth vertex, so this holds whichever of them is in the link.
  EXPECT_EQ(link.position[3], (Vector3{0, 1, 0}));
}

// `one' is the reference and `two' holds the same knot twice. Opening the sequence tests the first
// copy, `sequence next' the second.
TEST_F(Collections, AKnotOfASequenceBringsAllThatItsFileHolds) {
  type("unknot 6\nname 0 ring\nitsave=on;iteration=7;itw=on;scmode=4\nglue 0 3\nrmass save on");
  link.rmass.change()[2] = 0.5, link.component[0].twist = 2, link.component[0].green = 0.25;
  type("save one\nsave -a two\nsave -a two");
  for (const char* line : {"sequence open two", "sequence next"}) {
    // The torus replaces the link and itw is switched off, so a save equal to `one' can only come
    // from what the sequence brought back.
    type(std::string("torus 2 3\nitw=off\n") + line + "\nsave again");
    EXPECT_EQ(read_file("again"), read_file("one")) << line;
  }
  // The destructor of the fixture doesn't reset this switch.
  type("rmass save off");
}

// The cases build on each other: `combine' appends to what the line before left, and a plain load
// replaces it all.
TEST_F(Collections, LoadHandsForeignFilesToTheirReaders) {
  write_file("walk", "ENWS");
  write_file("many", "Wexa header\n0 0 0 1 1 3 2 2 4 -111 -999\n");
  for (const auto& [line, result] : {std::pair{"load many", "6c"},
                                     {"load combine walk", "6c:4c"},
                                     {"load combine many", "6c:4c:6c"},
                                     {"load walk", "4c"}}) {
    type(line);
    EXPECT_EQ(configuration(), result) << line;
  }
}

TEST_F(Collections, DamagedSequencesLeaveTheLink) {
  append_component({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}}, true);
  const struct {
    const char *content, *message;
  } cases[] = {
      {"5 0 0 0 1 0 0 1 1 0 0 1 0\n", "unexpected number (4) of vertices!"},
      {"0 0 0 1 0 0 1 1 0 0 1 0 1 1\n", "ridiculous number (14) of values on input line!"},
      {"0 0 0 1 0 0 x 1 0 0 1 0\n", "bad input seen!"},
      {"2000000000 0.5 0 0\n", "Unacceptable value of 2000000000 for number of vertices"},
      {"Vortikal 1.0  \f\ncompLOC", "some bad data seen!"},
      {"NN:E:S:WQ\n", "impossible direction `81' found"},
      {"Wexa header\n0 0 0 1 9 -111\n", "absurd value of 9 found for increment"},
  };
  for (const auto& [content, message] : cases) {
    write_file("bad", content);
    EXPECT_NE(type("sequence open bad").find(std::string("*** ") + message + "\n"), std::string::npos) << message;
    EXPECT_EQ(configuration(), "3c");
  }
  // The failed open still left `bad' as the current sequence, so the first close succeeds and only
  // the second complains.
  EXPECT_EQ(type("sequence close\nsequence close\nsequence numv 100\nsequence"),
            "closing sequence `bad'\n*** no sequence opened\nmaximum number of vertices is about 107\n"
            "*** unknown option `'\n");
}

TEST_F(Collections, ADamagedKnotIsNotTheEndOfASequence) {
  const std::string cube("CUBE\0\0\0\x12\0\0\0\4\0\0\0\0\0\0\0\0\0\0\0\0\xc8\xf4", 26);
  append_component({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}}, true);
  type("save native");
  // A good first knot is followed by a damaged one. The replaced tags have the same length as the
  // real ones, so nothing else in the file shifts.
  const std::pair<std::string, const char*> cases[] = {
      {cube + "CUBX" + cube.substr(4), "*** bad tag >CUBX<\n"},
      {read_file("native") + "Vortikbl" + read_file("native").substr(8), "*** some bad data seen!\n"},
      {"Wexa header\n0 0 0 1 3 2 4 -111\n0 0 x 1 3 2 4 -111 -999", "*** bad input seen!\n"}};
  for (const auto& [content, answer] : cases) {
    write_file("many", content);
    type("sequence open many");
    EXPECT_EQ(type("sequence next"), answer);
  }
}

TEST_F(Collections, LatticePolygonsTakeThreeBitsAStep) {
  append_component({{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}}, true);
  type("save square cube");
  EXPECT_NE(read_file("square").find(std::string("CUBE\0\0\0\x12\0\0\0\4", 12)), std::string::npos);
  for (const char length : {'\x12', '\x02', '\x7f'}) {  // only the number of steps counts
    std::string file = read_file("square");
    // Overwrites the last of the four bytes between the tag and the number of steps; the polygon
    // must load the same whatever it holds.
    file[file.find("CUBE") + 7] = length;
    write_file("square", file);
    type("delete all\nload square");
    EXPECT_EQ(configuration(), "4c");
    EXPECT_EQ(link.position[2], (Vector3{1, 1, 0}));
  }
  type("delete all\nzoo f square");
  EXPECT_EQ(configuration(), "4c");
  // Vertex 1 is at (0, 1, 0), so moving vertex 2 to x = 3 makes the step (3 0 0), which is no unit
  // step. The shift by 0.25 leaves the steps alone, but would show if the failed save had altered
  // the link.
  link.position[2].x = 3;
  type("translate .25 0 0");
  EXPECT_EQ(type("save square cube"),
            "*** bad increment (3 0 0)\n"
            "*** bad increment seen!  this file format is for cubic lattice knots only\n");
  EXPECT_EQ(link.position[0], (Vector3{0.25, 0, 0})) << "nothing was written";
}

TEST_F(Collections, TheHistoryGoesBackAndForward) {
  append_component({{0, 0, 0}, {4, 0, 0}, {4, 2, 0}}, true);
  // Saving the same command twice in a row adds one object, so there are three: the triangle,
  // `echo one' and `echo two'. Two steps back from the newest reach the triangle.
  type("history save\ndelete all\nhistory save \"echo one\"\nhistory save \"echo two\"\nhistory save \"echo two\"");
  EXPECT_NE(type("history").find("Number of history objects is 3\n"), std::string::npos);
  EXPECT_FALSE(history_has_newer());
  history_back();
  history_back();
  EXPECT_EQ(configuration(), "3c");
  EXPECT_FALSE(history_has_older());
  history_forward();
  EXPECT_TRUE(history_has_newer());
  type("history save \"echo three\"");  // what was ahead is gone
  EXPECT_FALSE(history_has_newer());
  // The fourth object is itself a save; running it from the history is refused. Deleting it leaves
  // three, which the three deletes below use up, so that the next one finds nothing.
  EXPECT_EQ(type("history save \"history save\" > said\nhistory get 4\nhistory delete last"),
            "*** \n*** Attempt to save to history whilst retrieving history!\n");
  EXPECT_EQ(type("history off\nhistory save"), "History not enabled.\n");
  type("history on\nhistory delete last\nhistory delete last\nhistory delete last");
  EXPECT_EQ(type("history delete last\nhistory"), "*** null history pointer!\nNumber of history objects is 0\n");
}

// A stick is placed relative to the group around it. The groups stay open until the last stick is
// written, which is why the ends come together at the close of the text.
TEST_F(Collections, SticksAreNestedGroups) {
  append_component({{0, 0, 0}, {0, 0, 2}, {0, 3, 2}}, true);
  EXPECT_EQ(type("anout tri"), "Data written to file `tri.anim'.\n");
  const std::string text = read_file("tri.anim");
  EXPECT_TRUE(text.starts_with("1\nbegin\nstick "));
  EXPECT_NE(text.find("0.000000 0.000000 2.000000\n"),
            std::string::npos);  // the second group begins at the end of the first
  EXPECT_TRUE(text.ends_with("1 1 1\nend\nend\nend\n"));
}

}  // namespace
}  // namespace vortikal
