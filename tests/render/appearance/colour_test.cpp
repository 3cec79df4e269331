/*
 * Checks colours from their written form to their use on a link. Specifications are read with
 * `colour -RGB`, conversions between hue and RGB are called directly, and the command tests give
 * components colours, radii and drawing layers. These commands change global state such as the
 * table of names, program.home and the drawing mode, so later lines of a test rely on earlier ones
 * and the test with its own files restores the table at the end.
 */
#include "render/appearance/colour.h"

#include <cmath>
#include <utility>

#include "core/program.h"
#include "render/appearance/component_colours.h"
#include "render/appearance/gl_options.h"
#include "support/session.h"

namespace vortikal {
namespace {

struct Line {
  std::string typed, answer;
};

class Colours : public Session, public ::testing::WithParamInterface<Line> {};
TEST_P(Colours, AreReadAsWritten) {
  EXPECT_EQ(type("colour -RGB " + GetParam().typed), GetParam().answer);
}
// The prefix decides the order of bytes: after `#` the last byte is blue, but in a plain or `x`
// number the lowest byte is red, so 16711680, which is 0xff0000, is blue. With eight digits the
// first two are alpha in both forms. Parts of `rgb:` are not cut off at 1, hence 510, and 127.5 is
// rounded to 128.
INSTANTIATE_TEST_SUITE_P(
    Forms, Colours,
    ::testing::Values(
        Line{"#fff", "255 255 255\n"}, Line{"#0000ff", "0 0 255\n"}, Line{"x0000ff", "255 0 0\n"},
        Line{"0x0000ff", "255 0 0\n"}, Line{"#ff000080", "0 0 128\n"}, Line{"0xff000000", "0 0 0\n"},
        Line{"16711680", "0 0 255\n"}, Line{"rgb:2/0/0", "510 0 0\n"}, Line{"rgba:1/0/0/0.5", "255 0 0\n"},
        Line{"rgbi:255/127.5/0", "255 128 0\n"}, Line{"hsv:60/1/1", "255 255 0\n"}, Line{"hsv:360/1/1", "255 0 0\n"},
        Line{"hsv:1e300/1/0", "0 0 0\n"}, Line{"darkorange", "255 140 0\n"}, Line{"\"Dark Orange\"", "255 140 0\n"},
        Line{"#ff00f", "*** invalid colour specification\n"}, Line{"rgb:1/0", "*** colour `rgb:1/0' not found\n"},
        Line{"rgb:1/0.00", "*** invalid triplet colour specification!\n"},
        Line{"rgba:1/0/0", "*** invalid quad colour specification!\n"},
        Line{"cmyk:1/0/0/0", "*** invalid colour spec `cmyk:1/0/0/0', use one of: rgb:  hsv:  rgbi:  rgba:\n"}));

TEST(HueConversion, KeepsItsBytesForStoredPictures) {
  // The packed value has alpha on top and red at the bottom, so green is 0xfe here and not 0xff.
  // Half grey gives 0x7f, as 127.5 is cut off. A tidier rounding would change these bytes.
  EXPECT_EQ(pack_colour(hsv_to_rgb(60, 1, 1)), 0xff00feffu);
  EXPECT_EQ(pack_colour(hsv_to_rgb(123, 0, 0.5)), 0xff7f7f7fu);
  // Hues outside the circle, and even one that is not a number, must give parts between 0 and 1; a
  // NaN part would fail the comparisons.
  for (double hue : {-60.0, -1e9, 1e300, std::nan("")}) {
    const Colour c = hsv_to_rgb(hue, 1, 1);
    EXPECT_TRUE(c.red >= 0 && c.red <= 1 && c.green >= 0 && c.green <= 1 && c.blue >= 0 && c.blue <= 1) << hue;
  }
}

TEST(HueConversion, ComesBack) {
  // The steps 5, 40, 75 up to 355 reach all six sectors of 60 degrees in which the conversion
  // differs. Saturation stays above 0, since a grey has no hue to get back.
  for (double hue = 5; hue < 360; hue += 35) {
    const Colour c = hsv_to_rgb(hue, 0.6, 0.8);
    const Hsv back = rgb_to_hsv(c.red, c.green, c.blue);
    EXPECT_NEAR(back.hue, hue, 1e-3);
    EXPECT_NEAR(back.saturation, 0.6, 1e-9);
    EXPECT_NEAR(back.value, 0.8, 1e-9);
  }
}

using ColourCommands = Session;

TEST_F(ColourCommands, ColourComponents) {
  // With `new = off` an unknot is added to the link and does not replace it, which gives
  // components 0, 1 and 2.
  type("unknot 10\nnew = off\nunknot 10\nunknot 10\nnew = on");
  const std::string red = "rgb:1.000000/0.000000/0.000000\n", green = "rgb:0.000000/1.000000/0.000000\n",
                    blue = "rgb:0.000000/0.000000/1.000000\n";
  type("colour all red");
  EXPECT_EQ(type("colour"), "colour 0 " + red + "colour 1 " + red + "colour 2 " + red);
  EXPECT_EQ(parameter("scmode"), 4);
  // Five numbers are two ends of a range and three bytes, so components 1 down to 0 become green;
  // the ends may come in either order.
  type("colour last blue\ncolour 1 0 0 255 0");
  EXPECT_EQ(type("colour"), "colour 0 " + green + "colour 1 " + green + "colour 2 " + blue);
  type("colour 1 120.0 1 1");  // hue, saturation, value
  EXPECT_EQ(type("colour 1").substr(0, 23), "colour 1 rgb:0.000001/1");
  // An unknown name is refused without touching the colours.
  type("colour 0 nosuchcolour\ncolour nosuchname red");
  EXPECT_EQ(type("colour 0"), "colour 0 " + green);
  EXPECT_EQ(type("colour match"), "colour 0 green\ncolour 1 green\ncolour 2 blue\n");
  EXPECT_EQ(type("colour 1 2 3 4 5 6"), "*** bad parameters\n");
}

TEST_F(ColourCommands, KeepWhatIsSeen) {
  type("unknot 10\nnew = off\nunknot 10\nnew = on\nhstart = 200");
  const std::string hues = type("colour");
  // Switching to chosen colours starts from those on display, so nothing changes to the eye.
  type("colour on");
  EXPECT_EQ(type("colour"), hues);
  // Component 0 keeps its red through off and on, while component 1 was never chosen and takes the
  // hue that now follows from hstart.
  type("colour 0 red\ncolour off\nhstart = 100\ncolour on");  // a chosen colour comes back
  EXPECT_EQ(type("colour match").substr(0, 13), "colour 0 red\n");
  EXPECT_NE(type("colour 1"), hues.substr(hues.find("colour 1")));
}

TEST_F(ColourCommands, GiveComponentsTheirRadii) {
  type("unknot 10\nnew = off\nunknot 10\nnew = on");
  EXPECT_EQ(type("mcyl 1 0.4"), "Setting radius of components #1 to #1 to 0.400000.\n");
  EXPECT_TRUE(component_radii);
  // Component 5 does not exist and is refused when named alone. As the end of a range it is cut to
  // the last component, so 5 to 1 becomes 1 to 1. A radius of 0 is refused too.
  EXPECT_EQ(type("mcyl 5 1"), "*** bad value for parameter\n");
  EXPECT_EQ(type("mcyl 1 0"), "*** bad value for parameter\n");
  EXPECT_EQ(type("mcyl 5 1 0.3"), "Setting radius of components #1 to #1 to 0.300000.\n");
  type("mcyl o");
  EXPECT_FALSE(component_radii);
}

TEST_F(ColourCommands, TakeNamesFromFiles) {
  EXPECT_EQ(type("colour -RGB red"), "255 0 0\n");
  // Colour files are looked up in program.home, so it points to the test's folder until the old
  // value is put back. The checks in between are EXPECT, which do not leave the function on
  // failure.
  const std::string home = std::exchange(program.home, ".");
  write_file("bad.txt", "% comment\n255 0 0 red\n\n254 0 0 Re d\n");
  write_file("worse.txt", "0 0 255 blue\n1 2\n");
  write_file("good.txt", "#ff8000 dark orange\n255 128 0 Amber\n0 0 255 sea\n");
  EXPECT_EQ(type("colour set bad"), "colour `Red' already seen (line 4)\n");
  EXPECT_EQ(type("colour set worse"), "*** line 2 of `./worse.txt' is no colour\n");
  EXPECT_EQ(type("colour set nosuchfile"), "couldn't open file `./nosuchfile.txt'\n");
  // A file with a mistake in it must not replace the table in part.
  EXPECT_EQ(type("colour -RGB red"), "255 0 0\n");  // the old names are still there

  type("colour set good");
  // Dark orange and Amber are the same bytes, as #ff8000 is 255 128 0. The list shows the first
  // name, but both can be looked up.
  EXPECT_EQ(type("colour list"), "255 128 0 darkorange\n0 0 255 sea\n");  // one name for each colour
  EXPECT_EQ(type("colour -RGB AMBER"), "255 128 0\n");
  EXPECT_EQ(type("colour match 0 0 0.9"), "sea\n");
  program.home = home;
  type("colour set colours");
  EXPECT_EQ(type("background = red"), "");
  EXPECT_EQ(parameter("background"), double(0xff0000ffu));
}

/// Each line follows on the one before.
TEST_F(ColourCommands, ChooseLayersByLetters) {
  // A leading + adds to the present layers and ~ flips them, so `~bb` flips twice and changes
  // nothing. Order counts: `h` drops the letters before it, so `sh` loses the 1 that `hs` keeps. A
  // minus before a letter takes nothing away, and 2.5 is rounded to 3.
  const std::pair<const char*, DrawLayers> lines[] = {
      {"sb", 0x11}, {"+c", 0x13}, {"~b", 0x03}, {"~bb", 0x03}, {"sh", 0x800},      {"hs", 0x801},
      {"3", 3},     {"2.5", 3},   {"-b", 0x10}, {"s-b", 0x11}, {"-1", 0xffffffff}, {"sxT", 0xc00001}};
  for (const auto& [word, layers] : lines) {
    type(std::string("mode ") + word);
    EXPECT_EQ(knot_drawing_mode, layers) << word;
  }
  EXPECT_EQ(type("mode ?"), "mode s\n");
  EXPECT_EQ(type("mode s9"), "*** unrecognized option `9'\n");
  EXPECT_EQ(type("mode s 0 5"), "*** Improper component numbers!\n");
}

}  // namespace
}  // namespace vortikal
