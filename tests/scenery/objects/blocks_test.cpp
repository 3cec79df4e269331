/*
 * Creates, changes, saves and deletes coloured blocks by command and compares both the picture and
 * the list that `block` prints. The list has one line for each block and serves as the exact
 * record, while pixel counts show that blocks and their labels are really drawn. Most steps of the
 * first test build on the blocks a and box made at its start.
 */
#include <algorithm>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

TEST(Blocks, AreMovedSavedAndLoaded) {
  Screen screen({"-nopanels"});
  const Picture empty = screen.picture();
  // The link is hidden so that just the blocks are drawn. A colour without a name holds for blocks
  // made later: box turns red while a keeps its green.
  screen.type("unknot 5; hide 0; block create a; block colour red; block create box at 4 2 0 size 2 3 1");
  screen.type("block move a by 0 -2 0; block size a by 2");
  const char* list =
      "a at (0.00, -2.00, 0.00) size 2.00 x 2.00 x 2.00 colour (0.00, 1.00, 0.00)\n"
      "box at (4.00, 2.00, 0.00) size 2.00 x 3.00 x 1.00 colour (1.00, 0.00, 0.00)\n";
  EXPECT_EQ(screen.type("block"), list);
  const Picture shown = screen.picture();
  EXPECT_GT(different_pixels(empty, shown), 2000);
  screen.type("show labels; label-mode = 5");
  EXPECT_GT(different_pixels(shown, screen.picture()), 50);
  screen.type("special; save x.k; block off");
  EXPECT_LT(different_pixels(empty, screen.picture()), 50);
  EXPECT_TRUE(screen.type("block colour nosuch").ends_with("*** unknown colour `nosuch'\n"));
  screen.type("block init; load x.k");
  // Loading in combination must leave the blocks alone. The first 23 characters are what the
  // loading itself says, so they are cut off before comparing.
  EXPECT_EQ(screen.type("load combine 3.1; block").substr(23), list);
  // Two coordinates are too few, so block b is not made and the usage is shown instead.
  EXPECT_EQ(screen.type("block delete a; block move a to 0 0 0; block create b at 1 2; block"),
            "block `a' deleted\n*** can't find block with name `a'\n"
            "Usage:\nblock create NAME\nblock create NAME at X Y Z\nblock create NAME at X Y Z size XS YS ZS\n"
            "box at (4.00, 2.00, 0.00) size 2.00 x 3.00 x 1.00 colour (1.00, 0.00, 0.00)\n");
}

TEST(Blocks, ShowAllNamedColours) {
  Screen screen({"-nopanels"});
  screen.type("colour show");
  EXPECT_GT(screen.picture().drawn(), 5000);
  const std::string blocks = screen.type("block");
  EXPECT_NE(blocks.find("red at (10.00, -10.00, -10.00) size 0.40 x 0.40 x 0.40 colour (1.00, 0.00, 0.00)\n"),
            std::string::npos);
  // Each line of the list is one block, so the newlines counted must equal the components that
  // `info` reports.
  const auto count = std::to_string(std::count(blocks.begin(), blocks.end(), '\n'));
  EXPECT_NE(screen.type("info").find(count + " components"), std::string::npos) << count;
}

}  // namespace
}  // namespace vortikal
