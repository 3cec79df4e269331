/*
 * Checks animations: views that move between key frames, and parameters that run through a range.
 * A fixed `tincr` takes the place of the clock, so that the number of frames is known, and `anim
 * command` prints something at each frame that can be compared.
 */
#include "support/screen.h"
#include "support/session.h"

namespace vortikal {

class Animation : public Session {
 protected:
  // Key frames and the animation command outlast a test, so they are cleared here, while the
  // session is still there to take the line.
  ~Animation() override { type("reset all"); }
};

TEST_F(Animation, ViewsMoveBetweenKeyFrames) {
  EXPECT_EQ(type("anim tween 0 1 1"), "*** no key frames set\n");
  type("anim keyframe 0");
  EXPECT_EQ(type("anim keyframe 108\nanim tween 0 107 1"),
            "*** value outside permitted range\n*** key frame #107 not set\n");
  type("scale=0.7\ntrx=4\nanim keyframe 107");
  EXPECT_EQ(type("anim tincr 0/25\nanim tincr 0"), "*** bad value for tincr\n*** bad value for tincr\n");
  // Five frames of a quarter, whatever the clock says.
  type("anim tincr 1/4\nanim command \"echo frame\"");
  // Steps of 1/4 over a time of 1 give frames at 0, 0.25, 0.5, 0.75 and 1.
  EXPECT_EQ(type("anim tween 0 107 1"), "frame\nframe\nframe\nframe\nframe\n");
  EXPECT_EQ(parameter("trx"), 4);
  EXPECT_EQ(parameter("scale"), 0.7);
}

TEST_F(Animation, TurnsAtAnEvenPace) {
  for (const double angle : {170.0, 180.0}) {
    const auto turn = [](double degrees) { return "rotate i " + std::to_string(degrees) + ";"; };
    const std::string start = "rotate identity; rotate x 20; rotate y 50;", tell = "vpproject 1 2 3";
    type(start + "anim keyframe 0;" + turn(angle) + "anim keyframe 1; anim tincr 1/4; anim command \"" + tell + '"');
    const std::string tween = type("anim tween 0 1 1");
    std::string forwards, backwards;  // half a turn may go either way
    for (int i = 0; i <= 4; ++i) {
      // Each frame is compared with the view turned directly by i quarters of the angle, which
      // only an even pace can match.
      forwards += type(start + turn(angle * i / 4) + tell);
      backwards += type(start + turn(-angle * i / 4) + tell);
    }
    EXPECT_TRUE(tween == forwards || (angle == 180 && tween == backwards)) << tween << forwards;
    // Makes sure that the printed views can tell one direction from the other.
    EXPECT_NE(forwards, backwards);
  }
}

TEST(AnimationWindow, ParametersRunThroughTheirValues) {
  Screen screen;
  // Four values from 1 to 1000 on a logarithmic scale are 1, 10, 100 and 1000, so the third, at
  // time 2/3, is 100.
  EXPECT_NE(screen.type("verbose=3\nanim par0 1 1000 4 log\nverbose=1").find("Step #3 (0.67):  par0 = 100.0"),
            std::string::npos);
  EXPECT_NE(screen.type("param par0").find("1000"), std::string::npos);
  EXPECT_NE(screen.type("anim par0 -1 100 3 log").find("same sign"), std::string::npos);
  EXPECT_NE(screen.type("anim par0 0 1 1").find("greater than 1"), std::string::npos);
  EXPECT_NE(screen.type("anim par0 0 1 61.0").find("Maximum time"), std::string::npos);
}

}  // namespace vortikal
