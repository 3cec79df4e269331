/*
 * Switches the extra items of the main window on and off by command and checks in captured
 * pictures that each is visible and leaves nothing behind.
 */
#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

TEST(SpecialWindow, EveryItemIsSeenAndGoesAgain) {
  Screen screen({"-nopanels"});
  const auto after = [&](const std::string& lines) {
    screen.type(lines);
    return screen.picture();
  };
  const Picture plain = after("unknot 60; cradius = 0.2; mode c; rotate x 20");
  for (const char* item : {"labels", "axes", "grid", "orientation", "energy", "euler", "acn", "rog", "sphere",
                           "backdrop", "attitude", "faxes", "lenrat", "fps", "ips"}) {
    EXPECT_GT(different_pixels(plain, after(std::string("show ") + item)), 100) << item;
    // `special' without a word clears the items, so each one starts again from the plain picture.
    EXPECT_EQ(different_pixels(plain, after("special")), 0) << item;
  }
  screen.type("show labels");
  for (const char* mode : {"1", "3", "4", "5"}) {
    // Every mode is compared with the look just before it, not with a fixed picture, so the order
    // of the list matters.
    const Picture before = screen.picture();
    EXPECT_GT(different_pixels(before, after(std::string("label-mode = ") + mode + "; disp")), 50) << mode;
  }
  screen.type("show sphere");
  for (const char* look : {"icos", "luxo 4", "cheapo 5 6", "3", "2 4 0 0", "colour red"}) {
    const Picture before = screen.picture();
    EXPECT_GT(different_pixels(before, after(std::string("sphere ") + look)), 100) << look;
  }
  // A change of the link or of the model shows in the energy.
  const Picture energy = after("show energy");
  const Picture model = after("energy model size");
  EXPECT_GT(different_pixels(energy, model), 10);
  // The reset must take back the labels, the sphere and the energy model; the link and its view
  // are then built again.
  EXPECT_EQ(different_pixels(plain, after("reset all; unknot 60; cradius = 0.2; mode c; rotate x 20")), 0);
}

}  // namespace
}  // namespace vortikal
