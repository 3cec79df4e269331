/*
 * Drives the program through typed commands and judges the result by counting pixels that differ
 * between captured pictures. Where an effect can be undone, a reference picture is taken first,
 * the effect must change thousands of pixels, and switching it off must bring the difference back
 * to exactly 0. Each test runs in one Screen whose state carries over from command to command, so
 * the order of the steps matters and an added command can upset a later comparison.
 */
#include <algorithm>
#include <set>

#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {
namespace {

TEST(EffectWindow, EveryShaderTextureAndStereoChangesThePicture) {
  Screen screen({"-nopanels"}, 800, 600);
  // The newline put in front of the answer lets one search find an error mark at the start of any
  // line, the first included, while asterisks inside a line don't count.
  const auto seen = [&](const std::string& lines) {
    const std::string answer = screen.type(lines);
    EXPECT_EQ(("\n" + answer).find("\n***"), std::string::npos) << answer;
    EXPECT_EQ(answer.find("no such uniform"), std::string::npos) << answer;
    return screen.picture();
  };
  const Picture plain = seen("torus 2 4 40");
  std::vector<Picture> all{plain};
  for (const char* name : {"Gooch", "Orb", "Fire", "Inferno", "Polkadot", "Eroded-orig", "Eroded", "Cloud1", "Brick",
                           "Wood1", "Wood2", "Toon", "Lattice"}) {
    all.push_back(seen(std::string("glsl shader ") + name));
    // Each new picture is held against all earlier ones, the plain one at index 0 included, so a
    // shader that silently falls back to another look is caught.
    for (std::size_t i = 0; i + 1 < all.size(); ++i)
      EXPECT_GT(different_pixels(all[i], all.back()), 5000) << name << " is like number " << i;
  }
  EXPECT_EQ(screen.type("glsl shader Gooch red"), "*** `glsl': `red' is not a number\n");
  // A refused colour must leave the running shader, here Lattice as the last of the list, exactly
  // as it was.
  EXPECT_EQ(different_pixels(all.back(), screen.picture()), 0);
  EXPECT_EQ(different_pixels(plain, seen("glsl off")), 0);
  // The first 50 characters are the whole first message with its newline (43) and the start of the
  // second, so the rest of the second message is left open. The name typed in small letters comes
  // back with a capital.
  EXPECT_EQ(screen.type("glsl shader nothing\nglsl use fog").substr(0, 50),
            "*** can't open file `shaders/Nothing.vert'\n*** can");

  EXPECT_GT(different_pixels(plain, seen("texture checker 32\ntexture on")), 5000);
  EXPECT_EQ(different_pixels(plain, seen("texture off")), 0);

  // Through the filters each eye sees its own picture, in one colour.
  const Picture glasses = seen("background = black\nanaglyph on");
  // Against the black background a channel above 60 counts as lit.
  const auto lit = [](const Picture& p, int channel) {
    return std::count_if(p.pixels.begin(), p.pixels.end(), [&](const auto& pixel) { return pixel[channel] > 60; });
  };
  EXPECT_EQ(lit(glasses, 1), lit(glasses, 2));
  // Pixels lit in red or in green but not in both belong to one eye. With 10000 lit in each and
  // 6000 in both, 8000 remain, which is below the red count: the two views must overlap a good
  // deal.
  const auto one_eye = std::count_if(glasses.pixels.begin(), glasses.pixels.end(),
                                     [](const auto& pixel) { return (pixel[0] > 60) != (pixel[1] > 60); });
  EXPECT_GT(one_eye, 1000);
  EXPECT_LT(one_eye, lit(glasses, 0));
  // Each entry first undoes the one before it where needed: `glsl off' ends Toon, `sphere off'
  // ends the sphere.
  for (const char* coloured : {"glsl shader Toon", "glsl off\nsphere luxo\nsphere on", "sphere off\ndraw rnormal",
                               "draw dnormal", "draw normal\nsurf radfunc cyl\nsurf colour 0 red"}) {
    const Picture grey = seen(coloured);
    EXPECT_EQ(lit(grey, 1), lit(grey, 2)) << coloured;
    // The eyes see slightly different outlines, so the red count may differ from the green one by
    // up to 2000 pixels.
    EXPECT_NEAR(double(lit(grey, 0)), double(lit(grey, 1)), 2000) << coloured;
  }
  // Takes back the surface settings of the last entry; with them, or with the black background,
  // the final comparison with the plain picture would fail.
  screen.type("surf init");
  EXPECT_EQ(different_pixels(plain, seen("anaglyph off\nbackground = 0x444444")), 0);
}

TEST(EffectWindow, ShadedBeadsHaveTheColourOfTheirComponent) {
  Screen screen({"-nopanels"}, 800, 600);
  screen.type("load 2.2.1; bradius = 1; mode b; glsl shader Eroded; colour 0 red; colour 1 blue; scmode = 4");
  const Picture beads = screen.picture();
  // 2 - channel is the opposite channel, blue for red and red for blue. Red 200 beside blue 60
  // counts, as 200 > 180; grey and white never do.
  for (int channel : {0, 2})
    EXPECT_GT(std::count_if(beads.pixels.begin(), beads.pixels.end(),
                            [&](const auto& pixel) { return pixel[channel] > 2 * pixel[2 - channel] + 60; }),
              1000);
}

TEST(EffectWindow, TexturesLieOnSurfacesAndFollowTheLink) {
  Screen screen({"-nopanels"}, 800, 600);
  const auto seen = [&](const std::string& lines) {
    screen.type(lines);
    return screen.picture();
  };
  seen("torus 2 4 40; texture checker 32; 3dop point size 9; field type magnetic; field tracer grid; field npoints 50");
  for (const char* way : {"mode l", "mode p", "mode F", "texture mode normal; mode b", "mode s; draw spectrum"}) {
    // The texture is still on from the turn before, so it has to go off before the bare picture is
    // taken.
    const Picture bare = seen(std::string("texture off; ") + way);
    EXPECT_EQ(different_pixels(bare, seen("texture on")), 0) << way;
  }
  // The link changes while the shader runs. Setting the shader afresh must then change nothing,
  // which shows that what it draws with was renewed for the new link.
  seen("texture off; draw normal; glsl shader Lattice; torus 2 3");
  const Picture next = screen.picture();
  EXPECT_EQ(different_pixels(next, seen("glsl shader Lattice")), 0);
}

TEST(EffectWindow, BothHalvesOfTheWindowHaveTheTexts) {
  Screen screen({"-nopanels", "-sstereo"});
  screen.type("txt on; txt -100 50 press \"echo pressed\"; txt 0 0 0 origin; nstring cm -40 title 0 \"echo chosen\"");
  screen.type("show energy");
  const Picture halves = screen.picture();
  const int half = halves.width / 2;
  int letters = 0, different = 0;
  for (int y = 0; y < halves.height; ++y) {
    for (int x = 0; x < half; ++x) {
      // The corner pixel stands for the background. Without this count two empty halves would pass
      // as equal.
      letters += halves.at(x, y) != halves.at(0, 0);
      different += halves.at(x, y) != halves.at(x + half, y);
    }
  }
  EXPECT_GT(letters, 1000);
  EXPECT_LT(different, 100);  // the origin lies at another place for each eye
  // Positions are relative to one half, so -100 lies 100 from its right edge and the click at half
  // - 95 lands 5 pixels into the word. Both halves must answer the same click.
  for (const int left : {0, half}) {
    screen.click("Vortikal", left + half - 95, halves.height - 54);
    EXPECT_EQ(screen.answer(), "pressed\n");
    screen.click("Vortikal", left + half / 2, 36);
    EXPECT_EQ(screen.answer(), "chosen\n");
  }
}

TEST(EffectWindow, FramesLeaveTraces) {
  Screen screen({"-nopanels"}, 800, 600);
  screen.type("torus 2 3 40; mode l; background = black; vscale = 0.2");
  const int once = screen.picture().drawn();
  EXPECT_EQ(screen.type("accb"),
            "using software accumulation buffer\naccbuff decay 1.000000\naccbuff accum 1.000000\n"
            "accbuff return 1.000000\n");
  screen.type("accb on; disp");
  screen.type("rotate z 60; disp");
  // The first frame stays visible beside the turned one. The factor is 1.5 and not 2 because the
  // two may overlap.
  EXPECT_GT(screen.picture().drawn(), 3 * once / 2);
  screen.type("accb clear; disp");
  EXPECT_NEAR(screen.picture().drawn(), once, once / 4);
  screen.type("accb off; disp");
  EXPECT_NEAR(screen.picture().drawn(), once, once / 4);
  const Picture plain = screen.picture();
  // The two factors add up to 1, so a still link settles at its own brightness while the old
  // traces shrink with each frame. The loop below has no other end than an exact match.
  screen.type("accb on; accb decay 0.5; accb accum 0.5");
  // Traces fade while nothing moves, and the link stays as bright as it is.
  while (different_pixels(plain, screen.picture())) screen.type("");
  screen.type("accb off");

  screen.type("orbit set 0.7 0.6 1 1; orbit scale 5 10; orbit update; torus 2 3 40");
  EXPECT_EQ(screen.type("orbit update"), "*** use `orbit set' and `orbit scale' first\n");  // that was another link
}

TEST(EffectWindow, PortalsFlightsAndDrawingsInFrontOfTheView) {
  Screen screen({}, 1280, 1000);
  screen.type("torus 2 3 40");
  const Picture plain = screen.picture(), panel = screen.picture("Control Panel");
  screen.type("portal add xz");
  // Adding a portal shows nothing yet; it appears with `portal test'.
  EXPECT_EQ(different_pixels(panel, screen.picture("Control Panel")), 0);
  screen.type("portal test");
  const Picture portal = screen.picture("Control Panel");
  EXPECT_GT(different_pixels(panel, portal), 1000);
  screen.type("translate 3 0 0");  // it is alive
  EXPECT_GT(different_pixels(portal, screen.picture("Control Panel")), 300);
  // The link has to move back first, or the panel could not match its first picture.
  screen.type("translate -3 0 0\nportal init");
  EXPECT_EQ(different_pixels(panel, screen.picture("Control Panel")), 0);

  screen.type("portal draw");  // without light the tube has one colour
  const auto colours = [](const Picture& picture) {
    // The set drops duplicates, so its size is the number of different colours. Shading spreads
    // the tube over many.
    return std::set(picture.pixels.begin(), picture.pixels.end()).size();
  };
  EXPECT_LT(colours(screen.picture()), colours(plain) / 4);
  // Restores the state in which the plain picture was taken, as the flights below are compared
  // with it.
  screen.type("reset all\ntorus 2 3 40");

  EXPECT_EQ(screen.type("fly"), "*** Nothing installed as warping link.\n");
  // This link has the single component 0, so 7 falls back to it; -1 ends the flight.
  EXPECT_EQ(screen.type("fly follow 7"), "Flying following component #0\n");
  EXPECT_GT(different_pixels(plain, screen.picture()), 5000);
  screen.type("fly follow -1");
  EXPECT_EQ(different_pixels(plain, screen.picture()), 0);

  // A line along the lower edge, 10 pixels above it.
  screen.type("vpshow draw\nvpshow colour 1 0 0\nvpshow width 3\nvpshow moveto p0 \"<10\"\nvpshow lineto p100 \"<10\"");
  const Picture line = screen.picture();
  EXPECT_GT(line.at(line.width / 3, line.height - 11)[0], 200);
  // Between 2 and 6 full rows of pixels may change: the width of 3 with some room for smoothed
  // edges.
  EXPECT_NEAR(different_pixels(plain, line), 4 * line.width, 2 * line.width);
}

}  // namespace
}  // namespace vortikal
