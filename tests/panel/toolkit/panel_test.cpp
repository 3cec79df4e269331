/*
 * Tests the parts of the panel that need no window: how sliders convert values, how page names are
 * looked up, which drawing styles exclude each other, and what an alert prints.
 */
#include <cmath>

#include "panel/pages/main_panel.h"
#include "panel/pages/panel_pages.h"
#include "panel/toolkit/panel_objects.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Panel : public Session {};

TEST_F(Panel, SlidersMapValuesToPlaces) {
  struct Case {
    int flags;
    double min, max, value, fraction;
  };
  // A linear slider has 90 at 90 / 360 = 0.25. The exponential one has 1 in the middle because 1 /
  // 0.2 equals 5 / 1, and the power one because 4 * 0.5 * 0.5 = 1.
  for (const Case& c : {Case{kLinear, 0, 360, 90, 0.25}, {kExponential, 0.2, 5, 1, 0.5}, {kPower, 0, 4, 1, 0.5}}) {
    double value = c.value;
    PanelSlider& slider =
        *new_slider(c.flags | kHorizontal, &value, nullptr, " x", nullptr, 0, 4, 0, 10, 152, c.min, c.max)->slider();
    EXPECT_NEAR(slider.fraction, c.fraction, 1e-12);
    EXPECT_NEAR(slider.value_at(c.fraction), c.value, 1e-12);
    // Below all three ranges, where a logarithm or square root would give no finite number.
    value = -1;
    slider.slider_sync_from_value();
    EXPECT_TRUE(std::isfinite(slider.fraction));
    slider.value = &slider.own_value;  // the test's double ends here
  }
  int whole = 7;
  PanelSlider& slider = *new_slider(kLinear, nullptr, &whole, " n", nullptr, 0, 4, 0, 10, 152, 1, 30)->slider();
  // 1 + 0.52 * 29 is 16.08, stored as 16.
  slider.store(slider.value_at(0.52));
  EXPECT_EQ(whole, 16);
  // The slider outlives this function's `whole`, so the pointer has to go.
  slider.int_value = nullptr;
}

TEST_F(Panel, PagesHaveNamesAndAbbreviations) {
  for (const auto& [name, number] :
       {std::pair{"m", 0}, {"MA", 0}, {"map", 20}, {"T", 14}, {"TS", 9}, {"D", 4}, {"COM", 22}, {"12", 12}})
    EXPECT_EQ(panel_number_from_name(name), number) << name;
  // Unknown names, numbers past the last page and numbers too big for an int give no page.
  for (const char* name : {"", "x", "32", "99999999999"}) EXPECT_FALSE(panel_number_from_name(name)) << name;
}

TEST_F(Panel, StylesThatHideEachOtherExclude) {
  auto click = [](int layers, int layer) {
    // Flips one bit as a click on its box does; drawing_mode_changed() then clears what the new
    // style excludes: 1 ^ 8 is 9, and 8 remains.
    int mask = layers ^ layer;
    drawing_mode_changed(layers, &mask);
    return mask;
  };
  EXPECT_EQ(click(1, 8), 8);             // lines in place of smooth tubes
  EXPECT_EQ(click(2 | 32, 16), 2 | 16);  // beads in place of points
  EXPECT_EQ(click(1, 64), 1 | 64);       // forces beside all
}

TEST_F(Panel, AlertsWithNothingToChooseArePlain) {
  EXPECT_EQ(type("alert hello OK Cancel\nalert bye"), "hello\n*** ALERT: bye\n");
}

}  // namespace
}  // namespace vortikal
