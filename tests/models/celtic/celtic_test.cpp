/*
 * Builds Celtic designs by typed commands, traces their strands and checks the links that come
 * out. `celtic_grid` holds the cells and breaklines, `celtic_trace()` the paths drawn from them,
 * and `link` receives the knot only with `celt copy`, so a test has to copy before it looks at
 * beads or determinants. The main check computes a determinant in two independent ways, from the
 * copied link and from the cells alone. Later tests cover messages, boxes, patterns, clicks, and
 * how designs go through files and undo. Grid, settings and link are shared by the whole program,
 * so tests begin by typing the grid they need.
 */
#include <algorithm>
#include <cmath>
#include <numeric>
#include <string>
#include <utility>
#include <vector>

#include "core/link.h"
#include "core/numbers.h"
#include "core/parameters.h"
#include "models/celtic/celtic_grid.h"
#include "models/celtic/celtic_settings.h"
#include "models/celtic/celtic_trace.h"
#include "support/invariants.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Celtic : public Session {
 protected:
  // Quiet settings keep reports out of the answers, since some tests compare the answer to `celt
  // copy` with an empty string. A test of the reports turns `verbose` on itself.
  Celtic() {
    celtic_settings = {};
    type("verbose = 0\ncelt actions 0");
  }

  /// The determinant of an alternating link is the number of spanning trees of its checkerboard graph. Here cells are
  /// its vertices and shared sides its edges; a primary breakline takes an edge away, a secondary one contracts it. 0
  /// for split links.
  static int spanning_trees() {
    // `merged` gives each cell the cell that stands for its group. At first each stands for
    // itself; contracting a side joins two groups.
    const std::vector<CelticCell>& cells = celtic_grid.cells;
    std::vector<int> merged(cells.size());
    std::iota(merged.begin(), merged.end(), 0);
    struct Edge {
      int a, b;
    };
    std::vector<Edge> edges;
    for (int i = 0; i < int(cells.size()); ++i)
      for (int k = 0; k < 4; ++k) {
        const CelticNeighbour n = cells[i].across[k];
        // A shared side is seen from both cells, and `n.cell < i` drops the second view. It also
        // drops sides without a neighbour, whose cell is -1.
        if (n.cell < i || !cells[i].in_use || !cells[n.cell].in_use || cells[i].primary[k]) continue;
        if (!cells[i].secondary[k]) {
          edges.push_back({i, n.cell});
          continue;
        }
        // Both labels are copied first because the loop overwrites `merged[i]` on its way. If the
        // cells are in one group already, the contracted sides close a ring that parts the link,
        // hence 0.
        const int from = merged[i], to = merged[n.cell];
        if (from == to) return 0;
        for (int& m : merged)
          if (m == from) m = to;
      }
    std::vector<int> vertices;
    for (int i = 0; i < int(cells.size()); ++i)
      if (cells[i].in_use && merged[i] == i) vertices.push_back(i);
    // Turns a cell into the row of its group, so edges collected before a later contraction still
    // end at the right vertex.
    const auto index = [&](int cell) {
      return std::find(vertices.begin(), vertices.end(), merged[cell]) - vertices.begin();
    };
    const int n = int(vertices.size());
    std::vector<std::vector<double>> m(n, std::vector<double>(n));
    for (const Edge& edge : edges) {
      const long a = index(edge.a), b = index(edge.b);
      // An edge within one group has become a loop, and no spanning tree contains a loop.
      if (a == b) continue;
      // Builds the Laplacian: degrees on the diagonal, minus the number of joining edges
      // elsewhere. By Kirchhoff's theorem, its determinant without one row and column is the
      // number of spanning trees.
      m[a][a] += 1, m[b][b] += 1, m[a][b] -= 1, m[b][a] -= 1;
    }
    double determinant = 1;  // without the last row and column; the matrix is positive definite for a connected graph
    // For `grid 2`, four cells in a ring, the pivots are 2, 3/2 and 4/3, whose product is 4. A
    // single vertex leaves no row at all and gives 1, as for the unknot.
    for (int k = 0; k < n - 1; ++k) {
      // A vanishing pivot means that the graph falls apart, and then it has no spanning tree.
      if (m[k][k] < 1e-9) return 0;
      determinant *= m[k][k];
      // j runs downwards so that `m[i][k]`, which every step of the row needs, is changed last.
      for (int i = k + 1; i < n - 1; ++i)
        for (int j = n - 2; j >= k; --j) m[i][j] -= m[i][k] / m[k][k] * m[k][j];
    }
    // Elimination works with fractions, so the whole number has to be rounded back.
    return int(std::lround(determinant));
  }

  // Follows each path and expects the sign to change from one crossing to the next, and the two
  // strands at a crossing to have opposite signs.
  static void expect_alternating() {
    for (const CelticPath& path : celtic_trace().paths) {
      int last = 0;
      // Goes round twice, so that the last crossing of the closed path is also compared with the
      // first. The 0 in `last` lets the very first one pass.
      for (std::size_t i = 0; i < 2 * path.points.size(); ++i) {
        const CelticPathPoint& point = path.points[i % path.points.size()];
        if (!point.crosses()) continue;
        EXPECT_EQ(celtic_trace().paths[point.partner_path].points[point.partner_point].sign, -point.sign);
        EXPECT_NE(point.sign, last);
        last = point.sign;
      }
    }
  }
};

// Without breaklines each shared side carries one crossing. A 4 x 3 grid has 3 * 3 + 4 * 2 = 17 of
// them, and a ring of five cells has 5. The determinant has to agree with the table both ways.
TEST_F(Celtic, GridsWithoutBreaklinesAreKnownLinks) {
  struct Case {
    const char* line;
    int components, crossings, determinant;
  };
  // Rectangles: as many strands as the greatest common divisor of the sides. 3 x 2 is the knot 7_4, 2 x 2 Solomon's.
  for (const Case& c :
       {Case{"grid 2 1", 1, 1, 1}, Case{"grid 2", 2, 4, 4}, Case{"grid 3 2", 1, 7, 15}, Case{"grid 4 2", 2, 10, 56},
        Case{"grid 3", 3, 12, 192}, Case{"grid 4 3", 1, 17, 2415}, Case{"cgrid 3 1", 1, 3, 3},
        Case{"cgrid 5 1", 1, 5, 5}, Case{"cgrid 5 1 0", 1, 5, 5}, Case{"c 4 2 3 1.5", 4, 12, 384}}) {
    type(std::string("celt ") + c.line + "\ncelt copy");
    EXPECT_EQ(link.component_count, c.components) << c.line;
    EXPECT_EQ(celtic_trace().crossings, c.crossings) << c.line;
    EXPECT_EQ(link_determinant(), c.determinant) << c.line;
    EXPECT_EQ(spanning_trees(), c.determinant) << c.line;
    expect_alternating();
  }
  type("celt grid 2\ncelt copy");
  EXPECT_EQ(std::abs(linking_number(0, 1)), 2);
}

// Draws random designs and compares both determinants. The random choices depend on the seed,
// which is given with a failure so that the design can be made again.
TEST_F(Celtic, BreaklinesResolveCrossings) {
  int compared = 0;
  for (int seed = 1; seed <= 40; ++seed) {
    seed_random(seed);
    type("celt auto 0\ncelt grid 5 4\ncelt random active .9\ncelt random secondary .15");
    for (int i = 0; i < 3; ++i) {  // without undoing the others
      const int cell = random_int_range(0, 20), side = random_int_range(0, 4);
      // A side with a secondary breakline is passed over, since a primary one would replace it.
      if (!celtic_grid.cells[cell].secondary[side]) celtic_set_primary(cell, side, true);
    }
    const int trees = spanning_trees();
    EXPECT_EQ(type("celt copy"), "") << seed;
    expect_alternating();
    // Split links are still copied and checked for alternation, but not compared by determinant.
    if (trees == 0) continue;
    EXPECT_EQ(link_determinant(), trees) << seed;
    ++compared;
  }
  // Makes sure that enough designs were connected; otherwise the comparison could pass without
  // having been made.
  EXPECT_GT(compared, 10);
}

TEST_F(Celtic, ReportsAndRefusals) {
  type("verbose = 1");
  // Each cell gives four path segments and each segment two beads: 4 * 2 cells make 32 and 64.
  EXPECT_EQ(type("celt grid 4 2\ncelt copy"),
            "32 knot path segments in 2 components, 10 crossings, 0 nugatory crossings, smallest component 16 points\n"
            "Celtic knot copied to Vortikal arena, 64 beads, 2 components, 10 crossings.\n");
  EXPECT_EQ(type("celt grid 1\ncelt copy"),
            "4 knot path segments in 1 component, 0 crossings, 0 nugatory crossings, smallest component 4 points\n"
            "Celtic knot copied to Vortikal arena, 8 beads, 1 component, 0 crossings.\n");
  type("verbose = 0\ncelt nonugatories on\ncelt grid 2 1\ncelt copy");
  // The 8 beads are those of the copy before, so a refused copy leaves the link as it was.
  EXPECT_EQ(link.bead_count, 8) << "its only crossing is nugatory";
  // The 3 x 3 grid has 36 points in three components of 12. A minimum of 13 refuses it, while 12
  // lets it through with 72 beads.
  type("celt smallest 13\ncelt grid 3\ncelt copy");
  EXPECT_EQ(link.bead_count, 8);
  type("celt smallest 12\ncelt copy");
  EXPECT_EQ(link.bead_count, 72);
  // `pk` sets 33 = 32 + 1, one bit for each letter. In `px` the second letter is unknown, and the
  // whole word is dropped, so 33 stays.
  EXPECT_EQ(type("celt show pk\ncelt show px"), "unknown value `x'\n");
  EXPECT_EQ(celtic_settings.show, 33);
  for (const auto& [word, layers] : {std::pair{"off", 0}, {"t", 4}, {"n", 64}, {"43", 43}}) {
    type(std::string("celt show ") + word);
    EXPECT_EQ(celtic_settings.show, layers) << word;
  }
  // Every refused line has to answer with `***` and leave both the grid and the 72 beads
  // untouched.
  const int generation = celtic_grid.generation;
  for (const char* line :
       {"celt", "celt grid 0", "celt grid 1000 1000", "celt cgrid 2", "celt box 0 1 1", "celt active x.x",
        "celt pinside 0 0 0 0 on", "celt scale 0", "celt cgrid 5 1 -1", "celt sproject"})
    EXPECT_NE(type(line).find("***"), std::string::npos) << line;
  EXPECT_EQ(celtic_grid.generation, generation);
  EXPECT_EQ(link.bead_count, 72);
}

// A cube has 6 faces and 12 edges, so 6 cells and 12 crossings. Its faces, joined across edges,
// form the octahedron graph with 384 spanning trees.
TEST_F(Celtic, ABoxIsCoveredAllAround) {
  EXPECT_TRUE(type("celt box 1 1 1").starts_with("using new method\nnumber of cells is 6\nusing new method\n"));
  EXPECT_EQ(link.component_count, 4);
  EXPECT_EQ(celtic_trace().crossings, 12);
  EXPECT_EQ(link_determinant(), 384);  // of the octahedron
  // A positive product of normal and centre means that the cell faces outwards.
  for (const CelticCell& cell : celtic_grid.cells) EXPECT_GT(vec_dot(cell.normal, cell.centre), 0.99);
  type("celt scale .1\ncelt copy");
  EXPECT_EQ(link_determinant(), 384) << "strands don't reach the far side of a small box";
  type("celt box 2 1 1 48\ncelt scale 1 1 .1\ncelt copy");
  EXPECT_EQ(linking_number(0, 1), 0) << "nor do those of its top and bottom alone";
  type("celt box 3 2 1 16");
  EXPECT_EQ(link_determinant(), 15);
  type("celt box 2 3 4");
  // 2 * (2 * 3 + 2 * 4 + 3 * 4) = 52 cells.
  EXPECT_EQ(celtic_grid.cells.size(), 52u);
  expect_alternating();
  type("celt sproject 40\ncelt copy");
  EXPECT_LT(par.vscale * 40, par.v_dist) << "the eye is outside the ball";
  type("save ball\nunknot 5\nload ball");
  EXPECT_LT(par.vscale * 40, par.v_dist) << "also when it comes from a file";
  type("reset all");
  EXPECT_LT(par.vscale * 40, par.v_dist) << "and stays there";
  EXPECT_TRUE(type("celt box 1 1 1\ncelt translate 5 0\ncelt sproject 5").ends_with("fits on a sphere\n"));
}

TEST_F(Celtic, PatternsChooseCells) {
  // One character for each cell, row by row from the top left, so `xx..` is a 2 x 2 grid with only
  // its upper row in use.
  const auto used = [] {
    std::string row;
    for (const CelticCell& cell : celtic_grid.cells) row += cell.in_use ? 'x' : '.';
    return row;
  };
  struct Case {
    const char *lines, *used;
  };
  // Cells lie two units apart. In a 3 x 3 grid their distances from the middle are 0, 2 and 2.83,
  // so `inside 0 2.5 off` takes the four at distance 2; the middle one stays because the bound 0
  // itself is left out. In the last case the third row of the picture falls outside a grid of two
  // rows and changes nothing.
  for (const Case& c :
       {Case{"celt grid 2\ncelt pinside 0 0 90 off", "xx.."}, Case{"celt grid 2\ncelt pins 0 0 1 0 off", ".x.x"},
        Case{"celt grid 2\ncelt poutside 0 0 1 0 off", "x.x."}, Case{"celt grid 3\ncelt inside 0 2.5 off", "x.x.x.x.x"},
        Case{"celt grid 3\ncelt outside -1 1 off\ncelt clear active\ncelt outside -1 1 -2 2 off", "x........"},
        Case{"celt border 4 3 1", "xxxxx..xxxxx"}, Case{"celt border 3 2 -2147483648", "......"},
        Case{"celt active new 3 2\ncelt active x.x\ncelt active .x.\ncelt active xxx", "x.x.x."}}) {
    type(c.lines);
    EXPECT_EQ(used(), c.used) << c.lines;
  }
  type("celt active new 2 1\ncelt active x.");
  EXPECT_EQ(celtic_trace().paths.size(), 0u) << "a picture is traced when it is complete";
  type("celt active draw");
  EXPECT_EQ(celtic_trace().paths.size(), 1u);
  type("celt border");
  EXPECT_EQ(used().size() - std::size_t(std::count_if(celtic_grid.cells.begin(), celtic_grid.cells.end(),
                                                      [](const CelticCell& c) { return c.in_use; })),
            64u);
}

TEST_F(Celtic, ClicksSetBreaklinesOnBothSides) {
  type("celt grid 2 1\ncelt click 0 .5");  // the side between the cells
  // Side 1 of the left cell and side 3 of the right one are the same side, so a breakline has to
  // be set in both. With the only crossing cut, the strand falls into two loops.
  EXPECT_TRUE(celtic_grid.cells[0].primary[1] && celtic_grid.cells[1].primary[3]);
  EXPECT_EQ(celtic_trace().paths.size(), 2u);
  type("celt click .5 0");  // would cross it
  EXPECT_FALSE(celtic_grid.cells[0].secondary[1]);
  // A second click on the same breakline removes it, and only then can one be drawn across. That
  // joins the cells in one loop without a crossing.
  type("celt click 0 .5\ncelt click .5 0");
  EXPECT_TRUE(celtic_grid.cells[0].secondary[1] && celtic_grid.cells[1].secondary[3]);
  EXPECT_EQ(celtic_trace().paths.size(), 1u);
  EXPECT_EQ(celtic_trace().crossings, 0);
}

// Renumbering the corners and sides of a cell changes nothing that can be seen. Four quarter turns
// restore the original numbering, and a file keeps a turned one.
TEST_F(Celtic, RenumberedCellsGiveTheSameKnot) {
  type("celt grid 3 2");
  const CelticCell before = celtic_grid.cells[1];
  for (int turn = 1; turn <= 4; ++turn) {
    celtic_rotate_cell(1);
    type("celt copy");
    EXPECT_EQ(link_determinant(), 15);
  }
  EXPECT_EQ(celtic_grid.cells[1].corner, before.corner);
  EXPECT_EQ(celtic_grid.cells[1].across, before.across);
  type("celt click 1 .5");
  celtic_rotate_cell(1);
  const CelticCell turned = celtic_grid.cells[1];
  type("save design\nload design");
  EXPECT_EQ(celtic_grid.cells[1].primary, turned.primary);
  EXPECT_EQ(celtic_grid.cells[1].corner, turned.corner);
}

TEST_F(Celtic, DesignsAreSavedWithTheLink) {
  // Cuts the design out of a saved file: four letters, a length of four bytes with the highest
  // first, then the contents. Only the two low bytes are read; 422 is 1 * 256 + 166.
  const auto section = [](const std::string& file) {
    const std::string content = read_file(file);
    const std::size_t at = content.find("CELT");
    return at == std::string::npos
               ? ""
               : content.substr(at, 8 + std::uint8_t(content[at + 7]) + 256 * std::uint8_t(content[at + 6]));
  };
  type("unknot 10\ncelt grid 4 2\nsave plain");
  // The length 28 is given because the text contains zero bytes, which would otherwise end it: 8
  // for the head and \x14 = 20 for the rest.
  EXPECT_EQ(section("plain"), std::string("CELT\0\0\0\x14grid\0\0\0\2\0\0\0\4\0\0\0\0\0\0\0\0", 28));
  for (const char* line : {"celt grid 3 2", "celt cgrid 6 2 2.5", "celt cgrid 6 2 2.5 1",
                           "celt grid 3 2\ncelt rotate 30", "celt box 1 2 1"}) {
    type(std::string(line) + "\ncelt random secondary .2\ncelt clear secondary\ncelt random primary .3");
    // Changes the grid directly, so that the file also has to keep a cell that is out of use.
    celtic_grid.cells[0].in_use = false;
    const std::vector<CelticCell> cells = celtic_grid.cells;
    type("unknot 10\nsave design\ncelt grid 2\nload design");
    ASSERT_EQ(celtic_grid.cells.size(), cells.size()) << line;
    for (std::size_t i = 0; i < cells.size(); ++i) {
      EXPECT_EQ(celtic_grid.cells[i].in_use, cells[i].in_use);
      EXPECT_EQ(celtic_grid.cells[i].across, cells[i].across);
      // Breaklines of an unused cell aren't compared. Corners may differ by rounding.
      if (cells[i].in_use) {
        EXPECT_EQ(celtic_grid.cells[i].primary, cells[i].primary) << line;
      }
      for (int k = 0; k < 4; ++k) EXPECT_LT(vec_dist(celtic_grid.cells[i].corner[k], cells[i].corner[k]), 1e-5) << line;
    }
  }
  type("celt grid 2 1\ncelt click .5 0\ncelt pinside 0 0 0 off\nunknot 10\nsave half\nload half");
  EXPECT_TRUE(celtic_grid.cells[0].secondary[1]) << "a breakline beside a cell that is out of use stays whole";
  type("celt grid 3 2\nload combine half");
  EXPECT_EQ(celtic_grid.cells.size(), 6u) << "a link that joins the present one doesn't take its design away";
  // From here on, undo has to treat design and link together. `half` has 2 cells and the grid
  // before it 6, so the count tells which design is present.
  type("load half\nundo");
  EXPECT_EQ(celtic_grid.cells.size(), 6u) << "the design before comes back with its link";
  type("load -redo");
  EXPECT_EQ(celtic_grid.cells.size(), 2u);
  type("celt grid 3 2\nload half\nundo");
  EXPECT_EQ(celtic_grid.cells.size(), 6u) << "also when the file brought the very link that was there";
  type("load half\ncelt click .5 0\nundo");
  EXPECT_EQ(celtic_grid.cells.size(), 2u) << "somebody has drawn on it";
  type("delete all\ncelt grid 3 2\nload half\nundo");
  EXPECT_EQ(celtic_grid.cells.size(), 6u) << "a design needs no link to come back";
  type("save design\nload design\ncelt grid 2 2\nload design\ntorus 2 3\nundo\nundo\nload -redo");
  EXPECT_EQ(link.component_count, 1) << "but the link that went for it does, too";
  type("celt grid 3 2\ncelt translate 1 1\nunknot 10\nsave mesh");
  // A grid that has been moved takes the long form, 422 bytes instead of the 20 of `plain`.
  EXPECT_EQ(section("mesh").size(), 8u + 422);
  // The design stays with its link: `another`, saved with a new unknot, has none, and undo brings
  // both back.
  type("scale 2\ncelt reset\nsave reset\nundo\nsave undone\nunknot 10\nsave another\nundo\nsave back");
  for (const char* file : {"reset", "undone", "back"}) EXPECT_EQ(section(file).size(), 8u + 422) << file;
  EXPECT_EQ(section("another"), "");
  type("celt random primary .5\nsave edited");
  EXPECT_EQ(section("edited").size(), 8u + 422);

  // Damaged designs neither harm the grid nor the rest of the file.
  const std::string good = read_file("mesh"), plain = read_file("plain");
  // Overwrites bytes at an offset from the letters CELT without changing the file's size. The link
  // is deleted before loading, so the 10 beads can only come from the damaged file.
  const auto damaged = [&](const std::string& file, std::size_t offset, const std::string& bytes) {
    std::string copy = file;
    copy.replace(copy.find("CELT") + offset, bytes.size(), bytes);
    write_file("damaged", copy);
    type("delete all");
    const std::string said = type("load damaged");
    EXPECT_EQ(link.bead_count, 10);
    return said;
  };
  damaged(plain, 8, "What");
  // Both sides of the grid become 2^31 - 1, so their product doesn't fit an int.
  damaged(plain, 12, std::string("\x7f\xff\xff\xff\x7f\xff\xff\xff", 8));
  damaged(good, 12, "\x7f");
  EXPECT_EQ(celtic_grid.cells.size(), 6u);
  // With six cells the highest number is 5, so a neighbour 7 doesn't exist; below, side 9 doesn't
  // either, as a cell has sides 0 to 3. The connection is then left open, with cell -1.
  EXPECT_EQ(damaged(good, 16 + 12, std::string("\0\0\0\x07", 4)), "*** bad value p->iden [0] = 7\n") << "no cell";
  EXPECT_EQ(damaged(good, 16 + 64, "\x09\x09\x01"), "*** bad value p->iden [0] = 9\n") << "no sides";
  EXPECT_EQ(celtic_grid.cells[0].across[0].cell, -1);
  type("celt copy");
  expect_alternating();
}

}  // namespace
}  // namespace vortikal
