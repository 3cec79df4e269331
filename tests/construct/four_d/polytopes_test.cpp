/*
 * Counts the pieces drawn for four-dimensional polytopes by swapping the table of drawing
 * primitives for one that counts finished quads, then checks that the number grows with the number
 * of edges.
 */
#include "construct/four_d/polytopes.h"

#include "render/draw/primitives.h"
#include "support/session.h"

namespace vortikal {
namespace {

using Polytopes = Session;

int pieces = 0;

TEST_F(Polytopes, HaveTheirEdges) {
  const PrimitiveTable kept = pfun;
  pfun = no_primitives();
  pfun.end_quad = [] { ++pieces; };
  type("nsegments = 4");
  const auto count = [](int index) {
    pieces = 0;
    load_4d_polytope(index);
    return pieces;
  };
  const int one = count(0) / 10;  // the 5-cell
  EXPECT_GT(one, 0);
  constexpr int kEdges[] = {10, 32, 24, 96, 1200, 720};
  for (int i = 0; i < 6; ++i) EXPECT_EQ(count(i), one * kEdges[i]) << i;
  EXPECT_EQ(count(8), 0);
  // The only edge names point 99 of two, and one edge's pieces are still expected.
  write_file("108cell.ascii", "2\n0 0 0 0\n1 1 1 1\n1\n1 99\n");
  EXPECT_EQ(count(6), one);
  pfun = kept;
  type("reset");
}

}  // namespace
}  // namespace vortikal
