/*
 * Types the lines of a table one after another into a single session and compares each answer as a
 * whole, so a row can depend on the rows before it: the scale set to 2.5 stands until the row with
 * "reset all" brings back 1.
 */
#include "support/session.h"

namespace vortikal {
namespace {

class EditCommands : public Session {};

TEST_F(EditCommands, Answer) {
  type("unknot 10 3");
  const std::pair<const char*, const char*> lines[] = {
      {"edit", ""},
      {"edit PRO 0 j 1", ""},
      {"edit prohibit 1 wrong 2", "*** unknown option `wrong'\n"},
      {"mouse", ""},
      {"mouse bead", "-1\n"},
      {"select", "*** unknown option `'\n"},
      {"select sc", "*** unknown option `sc'\n"},
      {"select scale", "select scale is 1.000000\n"},
      {"select scale 2.5\nselect scale", "select scale is 2.500000\n"},
      {"reset all > said\nselect scale", "select scale is 1.000000\n"},
      {"select action -1 a b", "*** Bad value for component number\n"},
      {"select action 1000000000 a b", "*** Bad value for component number\n"},
      {"select action 0 a b", ""},
      {"select on\nselect o\nselect bfacf\nselect init", ""},
      {"guipref edit 5\nguipref", "guipref edit 5\n"},
      {"guipref edit 15\nguipref", ""}};
  // The typed line goes into the failure message, because a failure in this loop would otherwise
  // not tell which row it came from.
  for (const auto& [typed, answer] : lines) EXPECT_EQ(type(typed), answer) << typed;
}

}  // namespace
}  // namespace vortikal
