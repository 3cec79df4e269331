/*
 * Fixes the command language by typing lines and comparing the answers. Pairs of lines and
 * complete answers cover splitting, repetition, assignments and aliases; the later tests cover
 * what needs files, registered conditions or secure levels. An error message is part of the
 * answer, and in many cases a line after the error shows that the program carries on.
 */
#include <cmath>

#include "command/command.h"
#include "command/conditions.h"
#include "command/trust.h"
#include "support/session.h"

namespace vortikal {

struct Typed {
  const char* lines;
  const char* answer;
};
// Makes a failed case print its lines; the test library would otherwise show the bytes of the two
// pointers.
std::ostream& operator<<(std::ostream& out, const Typed& typed) {
  return out << typed.lines;
}

class Language : public Session, public ::testing::WithParamInterface<Typed> {};
TEST_P(Language, Answers) {
  // The whole answer is compared, so additional output fails as well as missing output.
  EXPECT_EQ(type(GetParam().lines), GetParam().answer);
}

// A semicolon splits commands except inside quotes, and it also ends a comment, which is why
// `this' is still run after `% not'. An open quote reaches to the end of the line. A percent sign
// begins a comment only at the start of a word, so `5%' and `f%04d' stay. Repeat counts of 0 or
// less run nothing.
INSTANTIATE_TEST_SUITE_P(
    Lines, Language,
    ::testing::Values(Typed{"echo a; echo \"b;  c\" % not; this", "a\nb;  c\n*** unknown command: `this'\n"},
                      Typed{"#2 echo -n x; echo y", "xy\nxy\n"}, Typed{"#-3 echo x", ""}, Typed{"#0 echo x", ""},
                      Typed{"#1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 #1 "
                            "#1 #1 #1 #1 #1 #1 "
                            "#1 #1 #1 #1 #1 echo x",
                            "*** too deep: more than 40 lines and scripts run each other\n"},
                      Typed{"echo \"never closed; % at all", "never closed; % at all\n"},
                      Typed{"echo a\r\n   \n\t", "a\n"}, Typed{"echo f%04d 5% % a comment", "f%04d 5%\n"},
                      Typed{"% \xc3\xa4\necho a", "a\n"}, Typed{"echo \xc3\xa4", "\xc3\xa4\n"},
                      Typed{"nop;<\xc3\xa4", "*** can't open file `\xc3\xa4'\n"},
                      Typed{"  \xc3\xa4 a", "*** a command has only plain ASCII characters\n"},
                      Typed{"foo bar", "*** unknown command: `foo'\n"},
                      Typed{"hooke 3", "*** unknown command: `hooke', set the parameter with `hooke = 3'\n"},
                      Typed{"=", "*** unknown command: `='\n"}, Typed{"echo -n; echo -f", "\t"}));

// From its start value 1, hooke goes to 3, 4 and then 2. Names may be shortened, and `cyl-rad'
// sets two radii at once. A refused value leaves the old one. What `param' writes to a file is
// itself a script of assignments, so `<p' brings the values back after a reset, 1/3 with all of
// its 16 digits.
INSTANTIATE_TEST_SUITE_P(
    Assignments, Language,
    ::testing::Values(
        Typed{"hooke=2\nparam hooke", "hooke = 2.000000\n"},
        Typed{"hooke *= 3\nhooke += 1\nhooke/=2\nparam hooke", "hooke = 2.000000\n"},
        Typed{"Draw=f\nparam Drawing", "Drawing = 0\n"}, Typed{"vscale = 0.7\nparam scale", "scale = 0.700000\n"},
        Typed{"cyl-rad=.3\nparam cradius\nparam sradius", "cradius = 0.300000\nsradius = 0.300000\n"},
        Typed{"test twist = 2/5\nparam test", "test twist = 0.400000\n"},
        Typed{"param test twist 3\nparam test twist", "test twist = 3.000000\n"},
        Typed{"new = off; param new", "new = false\n"},
        Typed{"background = 0x102030\nparam backg", "background = 0x102030\n"},
        Typed{"nope = 3", "*** unknown parameter: `nope'\n"},
        Typed{"hooke = soft\nparam hooke", "*** bad value `soft' for parameter `hooke'\nhooke = 1.000000\n"},
        Typed{"hooke /= 0\nparam hooke", "*** absurd value of `inf' for `hooke' ignored\nhooke = 1.000000\n"},
        Typed{"nbeads = 1e12\nparam nbeads", "*** absurd value of `1e+12' for `nbeads' ignored\nnbeads = 0\n"},
        Typed{"cradius = 1/3\nhooke = 1e-9\nparam > p.vxc\nreset > said\n<p\nparam cradius\nparam hooke",
              "cradius = 0.3333333333333333\nhooke = 1.00000e-09\n"},
        Typed{"param tr", "trx = 0.000000\ntry = 0.000000\ntrz = 0.000000\n"},
        Typed{"param hooke 3\nreset > said\nparam hooke", "hooke = 1.000000\n"},
        Typed{"param nope", "*** unknown parameter: `nope'\n"}));

// Words after an alias are appended to its line. An alias isn't expanded again within itself:
// `echo x' becomes `echo twice x' and then runs the real command, and ping and pong end as an
// unknown command instead of a loop. An alias without a line is removed.
INSTANTIATE_TEST_SUITE_P(
    Aliases, Language,
    ::testing::Values(Typed{"alias hi \"echo hello\"\nhi \"you;  there\"", "hello you;  there\n"},
                      Typed{"alias hi echo \"a;  b\" c\nhi", "a;  b c\n"},
                      Typed{"alias echo \"echo twice\"\necho x\nalias echo\necho x", "twice x\nx\n"},
                      Typed{"alias ping pong\nalias pong ping\nping", "*** unknown command: `ping'\n"}));

class Commands : public Session {};

TEST_F(Commands, ValuesOfEveryForm) {
  struct Case {
    const char* word;
    int integer;
    double real;
    int kind;
  };
  // The integer is the real value cut towards zero and held within the range of an int, so
  // 99999999999 gives 2147483647. `o' could be on or off and stays a word, while `of' is clear. A
  // random number from 4 to 4 has just one outcome, which makes it testable.
  for (const Case& c : {Case{"12", 12, 12, kInteger},
                        {"-5", -5, -5, kInteger},
                        {".047", 0, 0.047, kReal},
                        {"1e-5", 0, 1e-5, kReal},
                        {"2.9", 2, 2.9, kReal},
                        {"on", 1, 1, kInteger},
                        {"t", 1, 1, kInteger},
                        {"of", 0, 0, kInteger},
                        {"o", 0, 0, kWord},
                        {"F", 0, 0, kWord},
                        {"3/4", 0, 0.75, kReal},
                        {"1/0", 0, 0, kWord},
                        {"pi", 3, 3.14159265358979, kReal},
                        {"\\ri[4/4]", 4, 4, kInteger},
                        {"\\ri[3", 0, 0, kBadRandom},
                        {"inf", 0, 0, kWord},
                        {"3.k", 0, 0, kWord},
                        {"-", 0, 0, kWord},
                        {"99999999999", 2147483647, 99999999999., kReal}}) {
    const Value value = parse_value(c.word);
    EXPECT_EQ(value.integer, c.integer) << c.word;
    EXPECT_NEAR(value.real, c.real, 1e-13) << c.word;
    EXPECT_EQ(value.kind, c.kind) << c.word;
  }
}

TEST_F(Commands, TooLongLinesAreRefusedAndTheNextOneWorks) {
  std::string words = "echo";
  // With `echo' these are 55 words, one more than a line can hold.
  for (int i = 0; i < 54; ++i) words += " a";
  EXPECT_EQ(type(words + "\necho b"), "*** too many words, a line can hold 54\nb\n");
  EXPECT_EQ(type("echo " + std::string(1000000, 'x') + "\necho b"),
            "*** too long a word of 1000000 characters, at most 258 are possible\nb\n");
}

TEST_F(Commands, OutputGoesToFiles) {
  EXPECT_EQ(type("echo one > a.txt\necho two >> a.txt\necho three >b.txt"), "");
  EXPECT_EQ(read_file("a.txt"), "one\ntwo\n");
  EXPECT_EQ(read_file("b.txt"), "three\n");
  // A quoted name may contain a blank, but a quoted `>' is an ordinary word and is echoed.
  EXPECT_EQ(type("echo four >\"c d.txt\"\necho a \">b\""), "a >b\n");
  EXPECT_EQ(read_file("c d.txt"), "four\n");
  EXPECT_EQ(type("echo x > nowhere/a.txt\necho next"),
            "*** can't open file `nowhere/a.txt': No such file or directory\nnext\n");
  write_file("s.vxc", "echo said");
  // The redirection covers everything that the script prints.
  EXPECT_EQ(type("<s > s.txt"), "");
  EXPECT_EQ(read_file("s.txt"), "said\n");
  // Complaints go to the user, not into the file.
  EXPECT_EQ(type("load nothing > b.txt"), "*** can't open file `nothing'\n");
  // `silent' hides what would be shown, yet the file still gets its text.
  EXPECT_EQ(type("silent = 1\necho asked for > b.txt\nsilent = 0"), "");
  EXPECT_EQ(read_file("b.txt"), "asked for\n");
  const std::string refused = "*** file `a.txt' already exists, ignoring save...\n";
  // The file is there from the lines above, so both attempts are refused and the old text
  // survives.
  EXPECT_EQ(type("noclobber = on\necho four > a.txt\necho four > a.txt"), refused + refused);
  EXPECT_EQ(read_file("a.txt"), "one\ntwo\n");
}

TEST_F(Commands, ScriptsRunEachOtherUpToALimit) {
  // Calls itself in two ways, by `<' and by `read', and both have to count towards the same limit
  // for this to end.
  write_file("again.vxc", "echo -n x\n<again\nread again\n");
  write_file("good one.vxc",
             "\xef\xbb\xbf"
             "echo good\nexit_is_no_command\n");
  // A failed `require' ends only the script: `never' isn't printed, but the rest of the typed line
  // is run.
  write_file("stops.vxc", "echo a\nrequire cPanelTabLayout 9\necho never\n");
  // The length is given because the text would otherwise end at its zero byte, the very thing that
  // marks the file as binary.
  write_file("binary.vxc", std::string("ab\0cd", 5));
  const std::string answer = type("<again\necho next");
  EXPECT_EQ(answer.substr(0, 3), "xxx");
  EXPECT_NE(answer.find("too deep"), answer.npos);
  EXPECT_TRUE(answer.ends_with("next\n"));
  EXPECT_EQ(type("<\"good one\""), "good\n*** unknown command: `exit_is_no_command'\n");
  // `silent' hides the output of the script but not its errors.
  EXPECT_EQ(type("read \"good one\" silent; echo x"), "*** unknown command: `exit_is_no_command'\nx\n");
  EXPECT_EQ(type("<stops; echo b"), "a\n*** this script requires `cPanelTabLayout 9', which is not to be had\nb\n");
  EXPECT_EQ(type("<binary\n<missing\necho next"),
            "*** `binary.vxc' is not a command file\n*** can't open file `missing'\nnext\n");
}

TEST_F(Commands, ConditionsAndStoredLines) {
  static int steps;
  // The counter is static and so outlives the test, hence the reset. Each question adds 1, and the
  // numbers expected below depend on how many were asked before.
  steps = 0;
  register_condition("testcount", [] { return double(++steps); });
  // `until' asks before it runs its line: 1, 2 and 3 let it run, 4 ends it. The `if' then gets
  // exactly 5.
  EXPECT_EQ(type("until testcount > 3 \"echo -n x\"\nif testcount = 5 \"echo ; echo five\""), "xxx\nfive\n");
  // `>5' is read as a comparison without its blank, but `<on' is taken for a script to run.
  EXPECT_EQ(type("if testcount >5 \"echo joined\"\nif testcount <on"), "joined\n*** can't open file `on'\n");
  EXPECT_TRUE(type("if testcount >= 5 \"echo x\"").starts_with("*** usage: "));
  EXPECT_EQ(type("if nothing \"echo x\""), "*** unknown condition: `nothing'\n");
  EXPECT_EQ(type("if testcount < 0 \"echo yes\" \"echo no\"\nif testcount > 0 \"echo\" \"nop\""), "no\n\n");
  // What can't be measured ends; a line that fails may be waiting for something.
  register_condition("testfails", [] { return std::nan(""); });
  // A comparison with NaN has no answer, so `if' runs neither of its lines. `until' runs its line
  // once and then stops, as nothing has changed.
  EXPECT_EQ(type("until testfails \"echo x\"\nif testfails \"echo x\" \"echo y\""),
            "x\n*** `until' ends, since its line leaves the link as it is\n");
  // Here the failing line is repeated until the count passes 2000.
  EXPECT_TRUE(type("until testcount > 2000 nosuch").ends_with("unknown command: `nosuch'\n"));
  EXPECT_EQ(type("func 3 \"echo -n a; echo b\"\nfunc exec 3\nfunc exec 4"),
            "function 3 is `echo -n a; echo b'\nab\n*** no function with number 4\n");
}

TEST_F(Commands, StoredLinesKeepTheirLimits) {
  {
    // The alias remembers the level at which it was made. The scope is over when `evil' runs, and
    // still the line may not write.
    const SecureScope scope(2);
    type("alias evil \"echo x > a.txt\"");
  }
  EXPECT_EQ(type("evil"), "*** not allowed: this line may not write files\n");
  EXPECT_EQ(read_file("a.txt"), "");
  // Running the stored line at its own level must not leave that level behind.
  EXPECT_EQ(secure_level(), 0);
}

}  // namespace vortikal
