/*
 * Prints lattice knots as letters for their unit steps and checks that the canonical form ignores
 * rotation but not reflection.
 */
#include "core/link.h"
#include "support/session.h"

namespace vortikal {
namespace {

using News = Session;

TEST_F(News, LatticeKnotsAreToldByTheirSteps) {
  EXPECT_EQ(type("getnews"), "nothing loaded\n");
  append_component({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}, {0, 1, 0}}, true);
  // The canonical form is the same path turned: E becomes D, N becomes E, W becomes U and S
  // becomes W.
  EXPECT_EQ(type("getnews\ngetnews canon"), "EENWWS\nDDEUUW\n");
  const auto canonical = [](const std::vector<Vector3>& strand) {
    clear_link();
    append_component(strand, false);
    return type("getnews canon");
  };
  // A strand that winds like a screw is not its mirror image.
  const std::string screw = canonical({{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 1, 1}});
  EXPECT_EQ(canonical({{0, 0, 0}, {1, 0, 0}, {1, 0, 1}, {1, 1, 1}}), screw);
  EXPECT_NE(canonical({{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 1, -1}}), screw);
}

}  // namespace
}  // namespace vortikal
