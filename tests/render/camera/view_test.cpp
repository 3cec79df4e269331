/*
 * Tests the camera by what it does to points, matrices and pictures. Most checks send commands to
 * a program with a window and read numbers from the answers: `vpproject` tells where a point
 * falls, `viewmatrix` how the view is turned, and `param` what a drag has changed. The settings
 * last from one line to the next, so expected values follow from the commands typed before them.
 * One test calls the matrix code directly, and the last one covers materials and lights.
 */
#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include <gtest/gtest.h>

#include "core/vector.h"
#include "render/camera/rotate.h"
#include "support/screen.h"
#include "support/session.h"

namespace vortikal {
namespace {

/// The first three numbers of an answer.
Vector3 numbers(const std::string& text) {
  Vector3 v;
  // An EXPECT, because GoogleTest allows ASSERT only in functions that return void. The test goes
  // on after a failure, with the unread parts as Vector3 set them up.
  EXPECT_EQ(std::sscanf(text.c_str(), "%lf %lf %lf", &v.x, &v.y, &v.z), 3) << text;
  return v;
}

void expect_near(const Vector3& a, const Vector3& b, double tolerance) {
  EXPECT_LT(vec_dist(a, b), tolerance) << a.x << ' ' << a.y << ' ' << a.z << " and " << b.x << ' ' << b.y << ' ' << b.z;
}

TEST(Camera, MapsPointsToTheWindowAndBack) {
  Screen screen;
  const Vector3 middle = numbers(screen.type("vpproject 0 0 0"));
  // Taking the middle back to space has to give the point it came from; the first eight characters
  // are its x.
  EXPECT_EQ(screen
                .type("vpunproject " + std::to_string(middle.x) + " " + std::to_string(middle.y) + " " +
                      std::to_string(middle.z))
                .substr(0, 8),
            "0.000000");

  // In a perspective of 90 degrees the eye, 8 away, sees 8 to each side; the view shrinks the link by `vscale`.
  const Vector3 right = numbers(screen.type("perspective 90\nvscale = 0.5\nvpproject 8 0 0"));
  // The point at 8 is shrunk to 4, half of the 8 in sight, and middle.y stands for half the
  // window's height, hence middle.y / 2. Under `ortho 16`, 16 units are in sight to each side, so
  // 4 is a quarter. `trx = 4` is not shrunk and adds another quarter.
  EXPECT_NEAR(right.x - middle.x, middle.y / 2, 1e-3);
  // The same without perspective.
  EXPECT_NEAR(numbers(screen.type("ortho 16\nvpproject 8 0 0")).x - middle.x, middle.y / 4, 1e-3);
  // Assignments and views count at once.
  EXPECT_NEAR(numbers(screen.type("trx = 4\nvpproject 8 0 0")).x - middle.x, middle.y / 2, 1e-3);
  // The offset goes with 1 / tan(half the angle). From 30 to 60 degrees it falls to tan 15 / tan
  // 30, about 0.46, so it must be below half.
  const double narrow = numbers(screen.type("untran\npersp 30\nvpproject 8 0 0")).x - middle.x;
  EXPECT_LT(numbers(screen.type("fov = 60\nvpproject 8 0 0")).x - middle.x, 0.5 * narrow);
  screen.type("reset");
  expect_near(numbers(screen.type("vpproject 0 0 0")), middle, 1e-3);

  // Seen from above, what is above lies in the middle.
  screen.type("eye from 0 1 0 distance 10 up Z");
  // A point on the line of sight falls in the middle whatever its distance, so x and y are
  // compared but not the depth.
  const Vector3 above = numbers(screen.type("vpproject 0 2 0"));
  EXPECT_NEAR(above.x, middle.x, 1e-3);
  EXPECT_NEAR(above.y, middle.y, 1e-3);
  EXPECT_EQ(screen.type("eye up y from 0 1 0"), "*** up vector can't be parallel to viewing direction\n");
  EXPECT_EQ(screen.type("eye at 1 2"), "*** too few arguments\n");
  EXPECT_EQ(screen.type("persp 60 5 2"), "*** the nearest distance must be above 0 and below the farthest\n");
}

TEST(Camera, ShowsTheLinkFromEveryPlace) {
  Screen screen;
  screen.type("load 4.1");
  // The lines build on each other, so changes of projection are tried with the eye and distance
  // left by the ones before.
  for (const char* line : {"eye from 1 0 0 distance 40", "ortho", "v-dist = 60", "persp", "ortho on", "persp on"}) {
    screen.type(line);
    EXPECT_GT(screen.picture().drawn(), 500) << line;
  }
  // Labels and the mouse know where the eye is.
  const Vector3 before = numbers(screen.type("eye from 1 0 0 distance 10\nvpproject 0 0 0"));
  const Picture bare = screen.picture();
  screen.type("label-mode = 4\nshow labels");
  EXPECT_GT(different_pixels(bare, screen.picture()), 1000);
  // The eye looks along the x axis here. A drag with button 2 has to move the link across the
  // window and leave its depth alone, so it must follow the view and not the axes of space.
  screen.drag("Vortikal", 300, 300, 350, 300, 2);
  const Vector3 after = numbers(screen.type("vpproject 0 0 0"));
  EXPECT_GT(after.x, before.x + 10);
  EXPECT_NEAR(after.z, before.z, 1e-6);
}

TEST(Camera, TurnsByCommands) {
  Screen screen;
  // The letter after some directions names a further axis for the view; without it the command has
  // to manage with the direction alone.
  for (const char* direction : {"1 1 1", "0 1 0", "-1 .7 1.4 x", "2 -1 .5 z", "0 0 -3 z", "0 0 1"}) {
    const std::string answer = screen.type(std::string("verbose = 0\nrotate dir ") + direction + "\nviewmatrix");
    // The rows of the matrix follow `% `. The search starts past the first mark, finds the second
    // and goes on to the third. That row is the direction towards the viewer, so it must be the
    // requested one at length 1.
    const std::size_t third_row = answer.find("% ", answer.find("% ", 2) + 1);
    expect_near(numbers(answer.substr(third_row + 2)), vec_unit(numbers(direction)), 1e-5);
    // The answer is a script that brings the view back.
    const std::string line = answer.substr(answer.find("viewmatrix"));
    // Turns the view away first, then types the whole answer back. The `viewmatrix` line printed
    // afterwards must be the same to the last digit.
    EXPECT_TRUE(screen.type("rotate r 50\n" + answer + "viewmatrix").ends_with(line)) << direction;
  }
  EXPECT_EQ(screen.type("rotate 10 20 30\nrotate euler"), "10.000000 20.000000 30.000000\n");
  // A quarter turn is 90 degrees, so the two turns cancel. The sign of the middle zero is part of
  // the expected text.
  EXPECT_EQ(screen.type("rotate norotate\nrotate x 1/4\nrotate i -90\nrotate euler"), "0.000000 -0.000000 0.000000\n");
  EXPECT_EQ(screen.type("rotate 1/4 0 0\nrotate euler"), "90.000000 0.000000 0.000000\n");
  EXPECT_EQ(screen.type("rotate x 1/0"), "*** denominator of 0 in `1/0'\n");
  EXPECT_EQ(screen.type("rotate xX"), "*** axes must be perpendicular (x and X are parallel)\n");
  // With a whole turn as the unit, 0.25 is 90 degrees. The x read below is the first of the three
  // angles, which is the one about z.
  screen.type("rotate inunits 1t\nrotate home\nrotate z 0.25");
  EXPECT_EQ(numbers(screen.type("rotate euler")).x, 90);
}

TEST(Camera, StaysARotationForHours) {
  Matrix4 m;
  // The axis changes from step to step, so rounding errors do not just repeat. Over a million
  // turns they would add up beyond the tolerance unless turn_on_screen() corrects the matrix
  // itself.
  for (int i = 0; i < 1'000'000; ++i) turn_on_screen(m, vec_unit({1, 0.1 * (i % 7), 2}), 1.234);
  // For a rotation the product with its transpose is the identity, which is also what a new
  // Matrix4 holds.
  const Matrix4 product = m * mat4_transpose(m);
  for (int i = 0; i < 16; ++i) EXPECT_NEAR(product[i], Matrix4()[i], 1e-14);
}

TEST(Mouse, TurnsZoomsAndShiftsTheView) {
  Screen screen;
  auto value = [&](const std::string& name) {
    const std::string answer = screen.type("param " + name);
    return std::stod(answer.substr(answer.find('=') + 1));
  };
  screen.type("torus 2 3\ntrx = 0.1\nvscale = 0.3");
  const Picture before = screen.picture();

  screen.drag("Vortikal", 200, 300, 500, 300, 3);  // 300 pixels to the right double the zoom
  EXPECT_NEAR(value("vscale"), 0.6, 1e-6);
  // The shift grows with the zoom, so the link keeps its place relative to the middle of the
  // window.
  EXPECT_NEAR(value("trx"), 0.2, 1e-6);
  // 300 pixels to the left halve the zoom again; the 50 pixels downwards do not count. This also
  // brings trx back to 0.1 for the next drag.
  screen.drag("Vortikal", 500, 300, 200, 350, 3);
  EXPECT_NEAR(value("vscale"), 0.3, 1e-6);

  screen.drag("Vortikal", 200, 300, 250, 200, 2);
  // A pixel is worth 0.01: 50 to the right take trx from 0.1 to 0.6, and 100 upwards, where the
  // window's y falls, take `try` to 1.
  EXPECT_NEAR(value("trx"), 0.6, 1e-6);
  EXPECT_NEAR(value("try"), 1, 1e-6);
  EXPECT_GT(different_pixels(before, screen.picture()), 1000);

  // A drag to the right turns what is in front to the right, about the upright axis.
  screen.type("untran");
  screen.drag("Vortikal", 400, 340, 450, 340, 1);
  // The first row, without its `% `, is the direction that points right on the screen. A turn
  // about the upright axis leaves its y at 0 and its length at 1, and the sign of z tells which
  // way the view turned.
  const Vector3 right = numbers(screen.type("viewmatrix").substr(2));
  EXPECT_NEAR(right.y, 0, 0.01);
  EXPECT_GT(right.z, 0.1);
  EXPECT_NEAR(vec_length(right), 1, 1e-6);

  screen.type("trackmouse off");
  screen.drag("Vortikal", 200, 300, 500, 300, 3);
  // The same drag doubled the zoom before; with the mouse switched off it must leave it at 0.3.
  EXPECT_NEAR(value("vscale"), 0.3, 1e-6);
  screen.type("trackmouse reset");
  screen.press("Vortikal", {"Home"});
  EXPECT_EQ(screen.type("rotate euler"), "0.000000 -0.000000 0.000000\n");
}

/// What commands print on a screen, or do to what another prints.
TEST(Appearance, MaterialsAndLightsTakeTheirSettings) {
  Screen screen;
  // The rows run in order in one program and lean on each other: the second still expects the
  // diffuse colour of the first, and a later row loads the file `seen` that another saved. Values
  // are cut to between 0 and 1, so 2 and -1 become 1 and 0. `brighten .5` turns .8 .2 .5 into 1 .7
  // 1 in the same way.
  const std::pair<const char*, const char*> lines[] = {
      {"matrgb b 2 -1 0.5\nsmat b", "DIFFUSE   1.00 0.00 0.50\nAMBIENT   0.20 0.00 0.10"},
      {"matrgb b 1 0 0 s\nsmat b", "SPECULAR  1.00 0.00 0.00\nDIFFUSE   1.00 0.00 0.50"},
      {"mathsv b 0\nsmat b", "DIFFUSE   1.00 0.00 0.00\nAMBIENT   0.20 0.00 0.00"},
      {"material b lime d\nsmat b", "*** colour `lime' not found"},
      {"material c green\nsmat knot", "DIFFUSE   0.00 1.00 0.00"},
      {"torus 2 3\nmaterial s blue\ndisp t\nanaglyph on\nanaglyph off\nsmat", "DIFFUSE   0.00 0.00 1.00"},
      {"load 6.3.2\ncolour 0 red\nmode b\nanaglyph on\nanaglyph off\ncolour 1", "0.000000/1.000000/0.549999"},
      {"mode s\nload 6.3.2\ncolour 0 red\nanaglyph on\nsave seen\nanaglyph off\nload 4.1\ncolour auto\n"
       "anaglyph on\nload seen\nanaglyph off\ncolour 0",
       "1.000000/0.000000/0.000000"},
      {"anaglyph on\nload seen\nanaglyph off\nload 4.1\npar scmode", "scmode = 2"},
      {"anaglyph on\nparsave\nanaglyph off\nparrestore\nparam saturation", "saturation = 1.0"},
      {"matrgb b 1 1 1 x", "unknown material component `x'"},
      {"matrgb z 1 1 1", "unknown material `z'"},
      {"alpha b 1.5", "*** bad value (1.500000) for alpha"},
      {"blend sc one", "*** illegal blending function"},
      {"blend sa", "*** needs two parameters"},
      {"zfunction xy", "unknown option `xy'"},
      {"light position 1 2 3\nlight", "light position 1.00 2.00 3.00 1.00"},
      {"light d .8 .2 .5 1\nlight brighten .5\nlight", "light colour 1.00 0.70 1.00 1.00"},
      {"light d 1 0 0 1\nlight colour", "light colour 1.00 0.00 0.00 1.00"},
      {"light model twosided\nlight info", "light on 0\nlight model twosided\n"},
      {"light define 8", "*** Out of range error for parameter."},
      {"light on 99", "*** Odious value of 99 for parameter (should be from 0 to 7)"},
      {"reset\nlight info",
       "light off all\nlight define 0 % currently on\nlight ambient 0.00 0.00 0.00 1.00  % R G B A\n"
       "light colour 1.00 1.00 1.00 1.00"},
      {"glop nonsense", "*** Unknown option, choose from: polygonmode"}};
  // The expected text may stand anywhere in the answer. On failure the message types the line
  // again, so it shows the answer of a second run.
  for (const auto& [typed, answer] : lines)
    EXPECT_NE(screen.type(typed).find(answer), std::string::npos) << typed << ": " << screen.type(typed);

  // A light that is off leaves the link dark; the outline is drawn without light.
  screen.type("torus 2 3\nbackground = white\nglop silhouette 0");
  const Picture lit = screen.picture();
  screen.type("light off all");
  const Picture dark = screen.picture();
  // More than half of the link's pixels have to change, so a slight shift of shade is not enough.
  EXPECT_GT(different_pixels(lit, dark), lit.drawn() / 2);
  screen.type("glop silhouette 1; draw spectrum");
  const Picture outlined = screen.picture();
  EXPECT_GT(outlined.drawn(), dark.drawn() + 1000);
  // Adds up the differences between neighbouring channels: a grey gives 0, and up to 60 is let
  // through for blended edges.
  const auto colourful = [](const auto& p) { return std::abs(p[0] - p[1]) + std::abs(p[1] - p[2]) > 60; };
  EXPECT_EQ(std::ranges::count_if(outlined.pixels, colourful), 0);  // it is black, whatever the surface is
}

}  // namespace
}  // namespace vortikal
