/*
 * Checks scenery objects on two levels. The SceneryObjects tests call the loading functions
 * directly and look at the global scenery options, scenery_objects and point_in_obstacle. The
 * Screen test sends commands to a program with a window and judges the result by counting pixels,
 * mostly against an earlier picture with less in it. Options such as scale or group apply to
 * objects loaded after them, so they are set first. The long screen test is one session, in which
 * later steps rely on the link, colours and switches left by earlier ones.
 */
#include "scenery/objects/scenery.h"

#include <algorithm>
#include <fstream>

#include "construct/shaping/transform.h"
#include "core/link.h"
#include "dynamics/relax/integrators.h"
#include "scenery/objects/loading.h"
#include "support/screen.h"
#include "support/session.h"

namespace vortikal {
namespace {

// Objects and the obstacle function are global, so they are reset on both sides of a test: nothing
// is inherited from an earlier one and nothing is left to a later one.
class SceneryObjects : public Session {
 protected:
  SceneryObjects() { scenery_reset(); }
  ~SceneryObjects() override { scenery_reset(); }
};

TEST_F(SceneryObjects, FollowTheLink) {
  type("delete all; unknot 10");
  // On 10 equal edges 0.55 of the length is 5.5 edges, which is bead 5 and half of the edge after
  // it.
  EXPECT_TRUE(scenery_load_object({"scenery", "object", "eobj/rsphere", "arclength", "0.55"}));
  EXPECT_EQ(scenery_objects[0].point.bead(), 5);
  EXPECT_NEAR(scenery_objects[0].point.fraction(), 0.5, 1e-9);
  // Bead 5 - 6 = -1 wraps around the closed component of 10 beads to bead 9.
  scenery_shift_beads(-6);
  EXPECT_EQ(scenery_objects[0].point.bead(), 9);
  scenery.avoidance = true;
  // Both places are refused because the first object already sits on bead 9: arclength 0.9 is 9.0
  // edges, the same bead.
  EXPECT_FALSE(scenery_load_object({"scenery", "object", "eobj/rsphere", "bead", "9"}));
  EXPECT_FALSE(scenery_load_object({"scenery", "object", "eobj/rsphere", "arclength", "0.9"}));

  scenery.avoidance = false;
  EXPECT_TRUE(scenery_load_object({"scenery", "object", "eobj/rsphere", "arclength", "1"}));
  EXPECT_EQ(scenery_objects[1].point.bead(), 0);  // the length of a closed component ends where it begins
  // Makes room so that the next object gets index 1.
  scenery_objects.pop_back();

  scenery.movable = true;
  EXPECT_TRUE(scenery_load_object({"scenery", "object", "eobj/rsphere", "3", "0", "1"}));
  EXPECT_EQ(scenery_objects[0].eobj, scenery_objects[1].eobj);  // the file is read once
  translate_link({1, 0, 0});
  centre_link();
  // The two calls together take 1 from x, so 3 becomes 2. The first object is tied to a point of
  // the link, and its own location stays at the origin.
  EXPECT_LT(vec_dist(scenery_objects[1].location, {2, 0, 1}), 1e-6);
  EXPECT_LT(vec_dist(scenery_objects[0].location, kOrigin), 1e-9);

  scenery.group = 2;
  EXPECT_TRUE(scenery_load_object({"scenery", "object", "eobj/gsphere"}));
  // Only the green sphere was loaded with group 2, so the two red ones remain.
  scenery_delete_group(2);
  EXPECT_EQ(scenery_objects.size(), 2u);
  // Two objects share this model, yet one call removes just one of them.
  scenery_delete_by_name("red sphere");
  EXPECT_EQ(scenery_objects.size(), 1u);
}

TEST_F(SceneryObjects, DriftInTheForceOfTheBeads) {
  type("delete all; unknot 10; par0 = 0.1; par1 = 0");
  scenery.dynamic = true;
  EXPECT_TRUE(scenery_load_object_at("eobj/rsphere", {1, 0, 0}));
  type("go 1");
  EXPECT_LT(scenery_objects[0].location.x, 1 - 1e-6);  // away from the nearest beads
  // The push stays within the plane z = 0, where the object was placed.
  EXPECT_NEAR(scenery_objects[0].location.z, 0, 1e-6);
  // Parameters are global as well, so the force must not reach later tests.
  type("par0 = 0");
}

TEST_F(SceneryObjects, AreInTheWayWhereTheyWereRead) {
  // The function is empty as long as no obstacle is loaded, so callers have to test it before they
  // call it.
  EXPECT_FALSE(point_in_obstacle);
  scenery.eobj_flags = kEobjObstacle;
  EXPECT_TRUE(scenery_load_object_at("eobj/rsphere", {5, 5, 5}));
  // An assertion, because calling the empty function below would end the test badly.
  ASSERT_TRUE(point_in_obstacle);
  // Obstacles are tested in the model's own coordinates: a point near the origin is inside,
  // although the object was placed at 5 5 5, and that place itself is free.
  EXPECT_TRUE(point_in_obstacle({0.3, 0, 0}));
  EXPECT_FALSE(point_in_obstacle({5, 5, 5}));
  scenery_reset();
  EXPECT_FALSE(point_in_obstacle);
}

TEST(Scenery, ShowsModelsPicturesAndGroups) {
  Screen screen({"-nopanels"});
  screen.type("verbose = 0; unknot 12; scale = 0.2; scenery init; scenery on");
  const Picture empty = screen.picture();
  // The scale changes between the commands: the first sphere keeps the old one, while the two
  // after it get 3, as the list shows for the green one.
  EXPECT_EQ(screen.type("scenery object eobj/rsphere 0 0 0; scenery scale 3; scenery object eobj/rsphere bead 3;"
                        "scenery object eobj/gsphere 5 0 0"),
            "");
  const std::string list = screen.type("scenery");
  EXPECT_TRUE(list.starts_with("#")) << list;
  EXPECT_NE(list.find("object: green sphere  loc 5.000000 0.000000 0.000000  scale 3.0"), std::string::npos) << list;
  EXPECT_NE(list.find("3 scenery objects\n"), std::string::npos);
  const Picture models = screen.picture();
  EXPECT_GT(different_pixels(empty, models), 1000);
  // The limits ask for one strong channel and two weak ones, so shaded parts of a sphere still
  // count while the background and mixed colours don't.
  int red = 0, green = 0;
  for (const auto& [r, g, b] : models.pixels) {
    red += r > 100 && g < 60 && b < 60;
    green += g > 100 && r < 60 && b < 100;
  }
  EXPECT_GT(red, 100);
  EXPECT_GT(green, 100);
  screen.type("scenery off");
  EXPECT_EQ(different_pixels(empty, screen.picture()), 0);

  // Saved as one model that reads back.
  screen.type("scenery save all; scenery init; scenery on; scenery file all.eobj");
  // Three objects were saved, but they come back as a single one.
  EXPECT_NE(screen.type("scenery").find("1 scenery object\n"), std::string::npos);
  std::ifstream file(screen.folder() + "/all.eobj");
  std::string title, count;
  std::getline(file, title), std::getline(file, count);
  // getline drops the line ends, so the first line is the title and the second is 486.
  EXPECT_EQ(title + count, "# all.eobj486");

  screen.type("scenery init; delete all; torus 2 3; translate 20 0 0");
  const std::string place = screen.type("cofm");
  // The scale of 0.3 holds only between parsave and parrestore; afterwards the 0.2 from the
  // beginning must be back.
  screen.type("parsave; scale = 0.3; sbuffer; scenery snapshot; dbuffer; parrestore");
  EXPECT_EQ(screen.type("cofm"), place);  // it was scaled and moved for the picture only
  screen.type("translate -20 0 0");
  EXPECT_NE(screen.type("lua . print(paramVX('vscale'))").find("0.2"),
            std::string::npos);  // a snapshot leaves alone what the user keeps
  screen.type("scenery on; hide 0");
  // Component 0 is hidden, so what differs has to come from the snapshot.
  EXPECT_GT(different_pixels(empty, screen.picture()), 500);

  // A snapshot shows the farthest strands and black ones too.
  screen.type(
      "scenery init; delete all; line from 0 0 5 to 0 5 5; new = 0; line from 3 0 -5 to 3 5 -5; new = 1; scenery on");
  screen.type("colour 0 black; colour 1 blue; scenery scale 4; scenery snapshot cmcomp 0; hide all");
  const Picture snapshot = screen.picture();
  // The first count finds the blue strand at z = -5, the second the black one at z = 5.
  EXPECT_GT(std::ranges::count_if(snapshot.pixels, [](const auto& p) { return p[2] > 100 && p[0] < 60; }), 50);
  EXPECT_GT(std::ranges::count_if(snapshot.pixels, [](const auto& p) { return p[0] + p[1] + p[2] < 20; }), 50);

  // It has the user's colours behind the glasses of an anaglyph too, and stays whole while surfaces are nets.
  screen.type("scenery init; torus 2 3; colour 0 red; anaglyph on; cmask 0 255 255; fog on; scenery scale 4");
  // Anaglyph, mask and fog are on while the snapshot is taken and off when it is looked at, so any
  // trace of them would have been stored in it. The polygon mode is set afterwards and must not
  // turn the stored surfaces into lines.
  screen.type("scenery snapshot cmcomp 0; hide all; anaglyph off; cmask; fog off; glop polygonmode line; scenery on");
  const auto is_red = [](const auto& p) { return p[0] > 150 && p[1] < 60 && p[2] < 60; };
  EXPECT_GT(std::ranges::count_if(screen.picture().pixels, is_red), 300);
  screen.type("glop reset; anaglyph on");
  // The same snapshot seen through the anaglyph has no pure red left, so the glasses apply when it
  // is shown.
  EXPECT_EQ(std::ranges::count_if(screen.picture().pixels, is_red), 0);
  screen.type("anaglyph off");

  // A flat face that looks at the viewer keeps its colour.
  screen.type("scenery init; unknot 12; colour 0 red; scenery object .comp; hide 0; scenery on");
  const Picture face = screen.picture();
  const auto& [r, g, b] = face.at(face.width / 2, face.height / 2);
  EXPECT_TRUE(r > 150 && g < 60 && b < 60) << int(r) << " " << int(g) << " " << int(b);

  // The programs of `glsl' paint models as well.
  screen.type("scenery init; scenery scale 9; scenery object eobj/rsphere; scenery on; glsl shader Toon; glsl use all");
  const Picture toon = screen.picture();
  // The model is red by itself; strong blue a little left of the centre shows that the shader has
  // painted it.
  EXPECT_GT(toon.at(toon.width / 2 - 5, toon.height / 2)[2], 200);
  screen.type("glsl use knots; glsl off");

  // On a strand that runs upwards nothing is squashed by being upright.
  screen.type("scenery init; hide 0; scenery on");
  const Picture bare = screen.picture();
  screen.type(
      "line from 0 0 0 to 0 5 0 beads 3; hide 0; scenery rotate yorientation; scenery object eobj/rsphere bead 0");
  EXPECT_GT(different_pixels(bare, screen.picture()), 50);

  // A model at a text stands where the text is seen.
  screen.type(
      "scenery init; unknot 12; txt bead 3 here; scenery object eobj/rsphere txt 1; scenery object eobj/gsphere bead "
      "3");
  const std::string both = screen.type("scenery");
  const std::string at = both.substr(both.find("loc"), both.find("scale") - both.find("loc"));
  // The variable at holds the location of the first object. When the second has the same one, the
  // text occurs twice and the first and last finds differ.
  EXPECT_NE(both.find(at), both.rfind(at)) << both;

  screen.type("txt init; scenery init; delete all; new = 0; unknot 20; unknot 20; group add g 2; new = 1; scenery on");
  // The group has taken both components out of the link, so this picture is bare, and later
  // differences come from the group or the sphere alone.
  const Picture nothing = screen.picture();
  screen.type("scenery knot g; scenery translate 1 0 0");
  EXPECT_GT(different_pixels(nothing, screen.picture()), 50);
  screen.type("group g transform 0 0");
  EXPECT_NE(screen.type("group g info").find("in state 1.0"), std::string::npos);
  screen.type("group g state 0");  // a change that is over doesn't come back
  EXPECT_NE(screen.type("group g info").find("in state 0.0"), std::string::npos);
  screen.type(
      "scenery init; unknot 12; hide 0; scenery on; scenery acn level 2; scenery acn minxing -3; scenery acn on");
  EXPECT_GT(different_pixels(nothing, screen.picture()), 5000);

  screen.type("scenery init; unknot 12");
  // Every case before the last must leave no object behind, or scenery save would find something
  // to save. The one that succeeds therefore comes last.
  const std::pair<const char*, const char*> cases[] = {
      {"scenery group 3 4", "*** scenery: unknown option `group'\n"},
      {"scenery set axis 0 0 0", "*** can't have the zero vector as a rotation axis\n"},
      {"scenery object .link", "*** no entities created!\nSomething terrible happened, can't do it!\n"},
      {"scenery object |0 1 2 3", "*** no resident EOBJ loaded\n"},
      {"scenery object eobj/rsphere bead -1", "*** absurd value of -1 for bead number\n"},
      {"scenery save x", "*** nothing to save\n"},
      {"scenery file none.eobj", "*** can't open file none.eobj\n"},
      {"scenery snsize 3", "*** absurd value of 3 for snapshot viewport size\n"},
      {"scenery object .tube", "Current link installed as scenery object\n"},
  };
  for (const auto& [line, answer] : cases) EXPECT_EQ(screen.type(line), answer) << line;

  screen.type("scenery init; verbose = 1; scenery on; scenery acn on; scenery acn time 0; scenery acn degree; disp t");
  EXPECT_NE(screen.type("scenery acn time 99; disp t").find("Done!"), std::string::npos) << "with enough time";
  // The answer is compared as a whole: a refused level is reported and starts no new computation,
  // whose Done! would show up here.
  EXPECT_EQ(screen.type("scenery acn level 99; disp t"), "*** level must be from 0 to 10\n");

  // A run in which the beads have momentum doesn't notice the picture.
  const auto length_after_run = [&](const std::string& meanwhile) {
    screen.type("delete all; torus 2 3; force 1; integrator 2; ago 40; " + meanwhile + "; ago 40");
    return screen.type("length");
  };
  EXPECT_EQ(length_after_run("scenery snapshot"), length_after_run("disp"));

  // A sphere that would take an hour can be stopped.
  screen.type("scenery init; verbose = 1; torus 2 3 2000; scenery acn time 9999; scenery acn level 10; scenery on");
  screen.move("Vortikal", 100, 100);
  // type() returns only with the output, so the key has to be down before the long computation
  // begins. It ends with Done! even when it is cut short.
  screen.hold_key("Escape", true);
  EXPECT_NE(screen.type("scenery acn on; disp t").find("Done!"), std::string::npos);
  screen.hold_key("Escape", false);
}

}  // namespace
}  // namespace vortikal
