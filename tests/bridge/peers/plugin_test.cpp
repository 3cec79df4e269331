/*
 * Drives the `plugin' command with typed lines and checks both the answers and the link that the
 * plugins leave behind. Drawing plugins build or replace the link, while the `t' options and
 * `extforce' let a library move its beads during a relaxation. Within a test the lines build on
 * each other, since a plugin stays loaded until it is closed.
 */
#include <algorithm>

#include "command/trust.h"
#include "core/link.h"
#include "dynamics/measures/crossings.h"
#include "support/session.h"

namespace vortikal {

class Plugins : public Session {
 protected:
  // Runs after a failed test too, so that a loaded plugin or a set `extforce' doesn't reach the
  // next one. The answers are dropped, because `star' may be closed already.
  ~Plugins() override { type("plugin unload star\nplugin tclose\nextforce = 0"); }
};

TEST_F(Plugins, AddFunctionsOfTheirOwn) {
  type("plugin alloc 10");
  const std::string said = type("plugin load star");
  EXPECT_TRUE(said.starts_with("looking for `libstar.dylib'\nloaded plugin from `/")) << said;
  EXPECT_TRUE(said.ends_with("libstar.dylib'\nplugin callback is `draw_star'\n")) << said;
  EXPECT_EQ(type("plugin ca star 7"), "");
  EXPECT_EQ(link.component_count, 1);
  EXPECT_EQ(link.bead_count, 7 * 16);
  EXPECT_EQ(count_crossings(kAxisZ), 7);
  EXPECT_EQ(type("plugin cl star"), "closing old `star' plugin\n");
  // The first two rows rely on the closing above: `star' can then be neither called nor unloaded.
  const struct {
    const char *line, *message;
  } cases[] = {{"plugin call star 7", "no plugin with name `star'"},
               {"plugin unload star", "no `star' plugin opened"},
               {"plugin load nix", "can't open file `libnix.dylib'"},
               {"plugin call nix x", "no plugin with name `nix'"},
               {"plugin load ../star", "can't open file"},
               {"plugin load update", "can't find init() function!"},
               {"plugin alloc 109", "absurd value of `109'"},
               {"plugin tpaste", "no plugin defined!"},
               {"plugin frob", "unknown option `frob'"}};
  for (const auto& [line, message] : cases) EXPECT_NE(type(line).find(message), std::string::npos) << line;
  // The secure level holds to the end of the test, and the load has to stop before it looks for a
  // library.
  const SecureScope scope(1);
  EXPECT_EQ(type("plugin load star").find("looking"), std::string::npos);
}

TEST_F(Plugins, MoveTheBeadsOfARelaxation) {
  type("torus 2 3 30");
  const auto height = [] {
    return std::max_element(link.position.begin(), link.position.begin() + link.bead_count,
                            [](auto& a, auto& b) { return a.z < b.z; })
        ->z;
  };
  const double before = height();
  type("plugin tinit\nplugin tpaste\nplugin tupdate");
  EXPECT_DOUBLE_EQ(height(), 0.999 * before);
  type("plugin tcopy");
  EXPECT_DOUBLE_EQ(height(), before);
  // The copy brings its own number of beads: the 50 of the new torus give way to the 30 kept from
  // before.
  type("torus 2 5 50\nplugin tcopy");
  EXPECT_EQ(link.bead_count, 30);
  EXPECT_EQ(count_crossings(kAxisZ), 3);
  // Closing first makes the next `go' open the library itself; the second `go' must find it open.
  type("plugin tclose\nextforce = 1");
  EXPECT_NE(type("go 1").find("Opened library `libupdate.dylib'"), std::string::npos);
  EXPECT_EQ(type("go 1").find("Opened"), std::string::npos);
}

TEST_F(Plugins, MakeRandomClosedPolygons) {
  EXPECT_NE(type("plugin genHH load").find("loaded plugin from"), std::string::npos);
  for (int n : {3, 8, 101}) {
    EXPECT_NE(type("plugin genHH " + std::to_string(n))
                  .find("generalized hedgehog knot created with " + std::to_string(n) + " edges\n"),
              std::string::npos);
    ASSERT_EQ(link.bead_count, n);
    // Going by `next' includes the edge that closes the polygon, from the last bead to the first.
    for (int i = 0; i < n; ++i) EXPECT_NEAR(vec_dist(link.position[i], link.position[link.next[i]]), 3, 1e-9);
  }
  EXPECT_NE(type("plugin genHH 2").find("bad value"), std::string::npos);
  EXPECT_EQ(link.bead_count, 101);
}

}  // namespace vortikal
