/*
 * Runs scripts through `read`, both from files whose parameters are replaced by values and from
 * internal files kept in memory under a name.
 */
#include "command/trust.h"
#include "knotio/objects/internal_files.h"
#include "support/session.h"

namespace vortikal {
namespace {

using Scripts = Session;

TEST_F(Scripts, ParameterFilesGetTheirValues) {
  write_file("p.vxc", "% PARAM NN RR\necho NN RR NNN\n\necho RR\nexit\necho never\n");
  // Parameters are replaced inside longer words too, so NNN becomes 5N. Nothing after `exit` runs.
  EXPECT_EQ(type("read p 5 0.4"), "5 0.4 5N\n0.4\n");
  EXPECT_EQ(type("read p.vxc 5 0.4 surplus"), "5 0.4 5N\n0.4\n");
  EXPECT_EQ(type("read p NNN x"), "NNN x NNNN\nx\n");  // a value is not searched again
  // Values are put in before the line is split at semicolons, so a value can bring a further
  // command with it.
  EXPECT_EQ(type("read p \"x; echo y\" 0"), "x\ny 0 x\nyN\n0\n");
  EXPECT_EQ(type("read missing 1 2"), "*** can't open file `missing'\n");
  write_file("deep.vxc", "read deep.vxc 1 2\n");
  EXPECT_NE(type("read deep 1 2").find("too deep"), std::string::npos);
}

TEST_F(Scripts, InternalFilesRun) {
  const int old = open_internal_file("a");
  // Opening a name again makes a new file with its own number, and reading by name finds the newer
  // one.
  const int id = open_internal_file("a");
  EXPECT_NE(id, old);
  internal_file_append(old, "echo old");
  internal_file_append(id, "echo one");
  internal_file_close(id);
  EXPECT_EQ(type("read :a"), "one\n");
  EXPECT_EQ(type("<:b"), "*** can't find internal file `b'\n");
  {
    const SecureScope scope(2);
    internal_file_append(open_internal_file("s"), "echo x > y");
  }
  // The scope has ended by now, yet the redirection is refused: the restriction in force at
  // writing stays with the file.
  EXPECT_NE(type("read :s").find("not allowed"), std::string::npos);
  type("undo init");
  EXPECT_EQ(type("read :a"), "*** can't find internal file `a'\n");
  // Numbers aren't used again, even after `undo init` has removed the files.
  EXPECT_GT(open_internal_file("a"), id);
}

}  // namespace
}  // namespace vortikal
