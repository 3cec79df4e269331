#include "knotio/news_command.h"

#include "core/link.h"
#include "support/session.h"

namespace vortikal {
namespace {

using News = Session;

TEST_F(News, TheCanonicalTextDoesntDependOnTheWayAKnotLies) {
  EXPECT_EQ(type("getnews"), "nothing loaded\n");
  // A bent hexagon on the cube, from another bead, backwards, and turned about two axes.
  const std::string canonical = smallest_news("NEUSWD", true);
  for (const char* same : {"EUSWDN", "UENDWS", "EUNWDS"}) EXPECT_EQ(smallest_news(same, true), canonical) << same;
  EXPECT_NE(smallest_news("NESWNE", true), canonical);
  // A strand that winds like a screw is not its mirror image.
  EXPECT_NE(smallest_news("NEU", false), smallest_news("NED", false));
  EXPECT_EQ(smallest_news("NEU", false), smallest_news("EUN", false));
  append_component({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}, {0, 1, 0}}, true);
  EXPECT_EQ(type("getnews"), "EENWWS\n");
  EXPECT_EQ(type("getnews canon"), smallest_news("EENWWS", true) + "\n");
}

}  // namespace
}  // namespace vortikal
