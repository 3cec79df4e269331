/*
 * Tests the `copy' and `cat fix' commands. `copy f' takes the link into a working copy, further
 * letters change that copy, and `copy t' puts it back; the copy persists between calls, so a later
 * line may go on from an earlier result.
 */
#include <cstdlib>
#include <tuple>

#include "knotio/objects/scene.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Workbench : public Session {
 protected:
  static std::string after(const std::string& lines) {
    // The commands must run before the link is described; in a single expression the order of the
    // two calls would be unspecified.
    const std::string said = type(lines);
    return said + knot_from_scene().describeFilaments();
  }
};

TEST_F(Workbench, CurvesBecomeTheirMiddleLines) {
  type("delete all");
  append_component({{0, 0, 0}, {6, 0, 0}, {6, 2, 0}, {0, 2, 0}}, true);
  // Shifts only the first rectangle, as the second isn't there yet. Its long sides move to y = 10
  // and 12, hence the middle 11.
  type("translate 0 10 0");
  append_component({{0, 0, 0}, {2, 0, 0}, {2, 5, 0}, {0, 5, 0}}, true);
  type("copy f\ncopy A\ncopy t");
  ASSERT_EQ(link.component_count, 2);
  // Much of the line runs halfway between the long sides, the first one's at y = 11.
  for (const auto& [component, axis, middle] : {std::tuple{0, 1, 11.}, {1, 0, 1.}}) {
    const ComponentRecord& c = link.component[component];
    EXPECT_FALSE(c.closed);
    int near = 0;
    for (int b = c.first; b <= c.last; ++b) near += std::abs(link.position[b][axis] - middle) < 0.15;
    EXPECT_GE(near, 8);
    EXPECT_EQ(link.position[c.first].z, -0.5);
  }
}

TEST_F(Workbench, TheAxisOfAnEllipseRunsOnceAlongIt) {
  // With radius 6 the half axes become 9 and 3. The ends have curvature radius 9 / 9 = 1, so their
  // centres lie at x = -8 and 8. A line running there and back would be about twice as long.
  type("unknot 40 6\nscale 1.5 0.5 1\ncopy f\ncopy X\ncopy C\ncopy T");
  const Filament axis = knot_from_scene().filaments.at(0);
  for (const Vector3& p : axis.points) EXPECT_LT(std::abs(p.y), 0.25);
  EXPECT_NEAR(axis.length(), 16.5, 1);  // the centres of curvature of its ends are 16 apart
}

TEST_F(Workbench, ComponentsAreSortedAndChanged) {
  type("delete all");
  for (const int n : {7, 5, 6}) {
    std::vector<Vector3> points;
    for (int i = 0; i < n; ++i) points.push_back({double(i), double(i % 2), double(n)});
    append_component(points, true);
  }
  EXPECT_EQ(after("copy f\ncopy S\ncopy t"), "5c:6c:7c");
  // Reversed, the rings have 7, 6 and 5 points; the last is dropped, and opening the others costs
  // one edge each.
  EXPECT_EQ(after("copy R\ncopy d\ncopy o\ncopy t"), "6o:5o");
  EXPECT_EQ(after("copy +\ncopy t"), "6o:5o:6o:5o");
  EXPECT_EQ(after("undo"), "6o:5o");
  EXPECT_EQ(type("copy y"), "unknown option `y'\n");
  append_component({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, true);
  type("keep 2");
  EXPECT_EQ(type("copy f\ncopy n"), "edges 0 and 2\nedges 1 and 3\nkount is 2\n");
}

TEST_F(Workbench, CatalogueEntriesAreRepairedByTrying) {
  EXPECT_EQ(type("cat fix x"), "operations = 1\nnothing to do\n");
  EXPECT_NE(type("cat fix n 57\ncat fix x\ncat fix 0").find("knot number 57;refl x;revbeads 0;fitto 11\n"),
            std::string::npos);
  EXPECT_NE(type("cat fix w").find("op/057.txt"), std::string::npos);  // there is no such folder
  EXPECT_EQ(type("cat fix X\ncat n"), "*** unknown option `X'\n*** unknown option `n'\n");
  EXPECT_EQ(type("cat fix n 1000"), "index must be in the range from 1 to 384\n") << "no operation on another link";
  // The chosen number outlasts a call, and the first check above needs none chosen.
  type("cat fix n 0");
}

}  // namespace
}  // namespace vortikal
