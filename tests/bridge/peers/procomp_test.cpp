/*
 * Checks how numbered or lettered channels are mapped to parameters, first by the text of the
 * answers and then in a window, where moving the pointer changes a mapped radius.
 */
#include <string>

#include "support/screen.h"
#include "support/session.h"

namespace vortikal {
namespace {

class ChannelMapper : public Session {};

TEST_F(ChannelMapper, MapsChannelsByLetterAndNumber) {
  const std::string state = "ProComp simulator is disabled.  Use command `ProComp disable' to disable.\n";
  // Numbers count from 0, so 3 is channelD. The cylinder radius is stretched over its range from
  // 0.1 to 2.
  EXPECT_EQ(type("PCmap a cyl 2 0.5\nPCmap 3 tw 1 0\nPCmap"),
            "cyl <-- (2.000000 * channelA + (0.500000)) * (2.000000 - 0.100000) + (0.100000)\n"
            "twist <-- 1.000000 * channelD + (0.000000)\n" +
                state);
  EXPECT_EQ(type("PCmap d\nPCmap A\nPCmap"), "ChannelD unmapped.\nChannelA unmapped.\n" + state);
  for (const char* line : {"PCmap 8 cyl 1 1", "PCmap i", "PCmap -1", "PCmap a wrong 1 1", "PCcom channels a b c",
                           "PCcom wrong", "PCcom channels a b c x"})
    EXPECT_NE(type(line).find("*** "), std::string::npos) << line;
  EXPECT_NE(type("PCcom enable").find("enabled"), std::string::npos);
  // A plain `enable' outlasts `reset all', but `enable 1' doesn't.
  type("reset all");
  EXPECT_NE(type("PCcom").find("enabled"), std::string::npos);
  type("PCcom enable 1\nreset all");
  EXPECT_NE(type("PCcom").find("disabled"), std::string::npos);
}

TEST(ChannelMapperWindow, TheTubesFollowTheMouse) {
  Screen screen;
  const auto radius = [&] {
    // A frame is drawn before the question, so that the answer belongs to the present place of the
    // pointer.
    const std::string answer = screen.type("disp\nparam cyl-rad");
    return std::stod(answer.substr(answer.find('=') + 1));
  };
  screen.type("torus 2 3 40\nPCmap c cyl 2 0.5\nPCcom enable");
  // With channel c at 0 this is 0.5 * (2 - 0.1) + 0.1 = 1.05.
  EXPECT_NEAR(radius(), 1.05, 1e-6);
  screen.type("PCmap a cyl 1 0");
  screen.move("Vortikal", 10, 10);
  const double left = radius();
  const Picture thin = screen.picture();
  // Only the horizontal place changes, and channel a has to follow it.
  screen.move("Vortikal", 400, 10);
  EXPECT_GT(radius(), left + 0.3);
  EXPECT_GT(screen.picture().drawn(), thin.drawn());
  EXPECT_NE(screen.type("panel set PCOMP").find("ProComp_README.html"), std::string::npos);
}

}  // namespace
}  // namespace vortikal
