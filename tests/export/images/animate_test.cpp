/*
 * Checks view animation from three sides: key frames driven by typed commands, the blending of two
 * frames by direct calls, and parameter sweeps on a screen. In the first test each command builds
 * on the state that the earlier ones left, so their order matters.
 */
#include <cmath>

#include "core/geometry.h"
#include "core/numbers.h"
#include "support/screen.h"
#include "support/session.h"

namespace vortikal {

class Animation : public Session {
 protected:
  ~Animation() override { type("reset all"); }
};

TEST_F(Animation, ViewsMoveBetweenKeyFrames) {
  EXPECT_EQ(type("anim tween 0 1 1"), "*** no key frames set\n");
  type("sradius=0.3\nanim keyframe 0");
  EXPECT_EQ(type("anim keyframe 108\nanim tween 0 107 1"),
            "*** value outside permitted range\n*** key frame #107 not set\n");
  type("scale=0.7\ntrx=4\nanim keyframe 107");
  EXPECT_EQ(type("anim tincr 0/25\nanim tincr 0"), "*** bad value for tincr\n*** bad value for tincr\n");
  // Five frames of a quarter, whatever the clock says.
  type("anim tincr 1/4\nanim command \"echo frame\"");
  // Steps of 1/4 from 0 to 1 include both ends: 0, 0.25, 0.5, 0.75 and 1.
  EXPECT_EQ(type("anim tween 0 107 1"), "frame\nframe\nframe\nframe\nframe\n");
  // What the command moves itself doesn't run it again.
  type("anim command \"echo frame; anim tween 0 107 1\"");
  EXPECT_EQ(type("anim tween 0 107 1"), "frame\nframe\nframe\nframe\nframe\n");
  EXPECT_EQ(parameter("trx"), 4);
  EXPECT_EQ(parameter("scale"), 0.7);
  EXPECT_EQ(parameter("sradius"), 0.3);
}

TEST_F(Animation, TurnsAtAnEvenPace) {
  const Frame first = frame_random();
  for (const double angle : {0.0, 170 * kDegree, kPi}) {
    Frame last = first, between;
    frame_rotate_w(last, angle);
    for (const double t : {0.125, 0.5, 0.75, 1.0}) {
      // The result is the whole angle between the two frames, whatever t is.
      EXPECT_NEAR(frame_blend(between, first, last, t), angle, 1e-6);
      EXPECT_NEAR(vec_dot(between.w, first.w), 1, 1e-6);
      EXPECT_NEAR(vec_dot(between.u, first.u), std::cos(t * angle), 1e-6);
      // Halfway through 170 degrees, u must be 85 degrees from both ends. For a half turn the
      // cosines accept either direction.
      EXPECT_NEAR(vec_dot(between.u, last.u), std::cos((1 - t) * angle), 1e-6);
    }
  }
}

TEST(AnimationWindow, ParametersRunThroughTheirValues) {
  Screen screen;
  // Four logarithmic steps from 1 to 1000 are 1, 10, 100 and 1000, so the third is 100 at time
  // 2/3.
  EXPECT_NE(screen.type("verbose=3\nanim par0 1 1000 4 log\nverbose=1").find("Step #3 (0.67):  par0 = 100.0"),
            std::string::npos);
  EXPECT_NE(screen.type("param par0").find("1000"), std::string::npos);
  EXPECT_NE(screen.type("anim par0 -1 100 3 log").find("same sign"), std::string::npos);
  EXPECT_NE(screen.type("anim par0 0 1 1").find("greater than 1"), std::string::npos);
  EXPECT_NE(screen.type("anim par0 0 1 61.0").find("Maximum time"), std::string::npos);
}

}  // namespace vortikal
