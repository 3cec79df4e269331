/*
 * Checks in a real view window that Lua functions get its mouse, key, resize and draw events, and
 * that what they return decides whether the view gets them too. A first script defines functions
 * that note events in a table, and events() reads that table after each action. The last checks
 * compare pictures, to see that a draw hook that runs commands doesn't spoil them.
 */
#include <gtest/gtest.h>

#include "support/screen.h"

namespace vortikal {

TEST(LuaWindow, FunctionsAnswerTheViewWindow) {
  Screen screen;
  screen.type(
      "lua begin\n"
      "events = {} function note(...) events[#events + 1] = table.concat({...}, ' ') end\n"
      "function __mouseFunc(x, y, button, up) note(up and 'up' or 'down', button, x, y) return button == 0 end\n"
      "function __mouseMotionFunc(x, y) note('motion') end\n"
      "function __keyboardFunc(x, y, key, what) note(key, tostring(what)) return true end\n"
      "function resized(width, height) size = width .. ' ' .. height end\n"
      "function drawn(pass, component) if component == 0 then draws = (draws or 0) + 1 end end\n"
      "mouseVX('mouse') mouseVX('motion') keyboardVX('keyboard')\n"
      "lua end\n"
      "torus 2 3 30\n"
      "lua resize resized\nlua draw drawn");
  // Reading also empties the table, so each check sees only what came since the last one.
  const auto events = [&] { return screen.type("lua . print(table.concat(events, ',')) events = {}"); };
  screen.click("Vortikal", 30, 40);
  const std::string click = events();
  EXPECT_TRUE(click.starts_with("down 0.0 30.0 ") && click.find(",up 0.0 30.0 ") != click.npos) << click;
  // The mouse function returns true for button 0, so this drag must leave the view as it was.
  const std::string view = screen.type("rotate euler");
  screen.drag("Vortikal", 30, 40, 200, 90);
  EXPECT_NE(events().find("motion"), std::string::npos);
  EXPECT_EQ(screen.type("rotate euler"), view) << "the view doesn't get what Lua has used";
  screen.press("Vortikal", {"a", "F1"});
  // The letter reports its press and its release, F1 only its press.
  EXPECT_EQ(events(), "a true,a false,F1 0\n");
  screen.type("resize 400 300");
  EXPECT_EQ(screen.type("lua . print(size)"), "400 300\n");
  EXPECT_NE(screen.type("lua . print(draws)"), "nil\n");
  EXPECT_EQ(screen.type("lua . print('one', 2)"), "one\t2\n");
  // The hook runs a command in the middle of drawing. Two pictures are made with it and one
  // without, and all three must agree.
  screen.type("lua . function drawn() executeVX('nap 0') end\nimgout a.ppm; vscale = vscale; imgout b.ppm");
  screen.type("lua draw none; imgout c.ppm\nlua . function read(name) return io.open(name, 'rb'):read('a') end");
  EXPECT_EQ(screen.type("lua . print(read('a.ppm') == read('c.ppm'), read('b.ppm') == read('c.ppm'))"), "true\ttrue\n")
      << "no frame comes into a picture";
  screen.type("lua . function drawn() executeVX('imgout d.ppm') end\nlua draw drawn; disp t; lua draw none");
  EXPECT_EQ(screen.type("lua . print(read('d.ppm') == read('c.ppm'))"), "true\n") << "a frame takes its own picture";
  // Three million letters and the line end.
  EXPECT_EQ(screen.type("lua . print(('z'):rep(3000000))").size(), 3000001u) << "one word, which the window must break";
}

}  // namespace vortikal
