/*
 * Checks that the program opens its view window and answers lines typed to it.
 */
#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

TEST(ViewWindow, OpensAndAnswers) {
  Screen screen;
  EXPECT_TRUE(screen.window_open("Vortikal"));
  EXPECT_EQ(screen.type("hooke = 2\nparam hooke"), "hooke = 2.000000\n");
}

}  // namespace
}  // namespace vortikal
