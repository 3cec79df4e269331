/*
 * Runs the commands that command_names() lists with odd, huge or missing arguments, and the
 * examples of the help with spoiled ones. After a line the link has to be whole, and depending on
 * the test also undoable, marked for redrawing or unchanged. Commands come from the program's own
 * table and examples from its help, so new ones are tested without a change here. Lines are typed
 * on a link made afresh or left by earlier examples of the same topic.
 */
#include <set>

#include "command/command.h"
#include "command/trust.h"
#include "construct/shaping/bead_map.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/measures/shape_measures.h"
#include "support/help_examples.h"
#include "support/session.h"

namespace vortikal {
namespace {

/// They end the program, wait, or do as much as they are told, however long it takes.
const std::set<std::string> kLeftOut = {
    "exit", "quit", "nap", "go", "ago", "until", "snaff", "mangle", "mang", "refine", "split",
};

/// These never change what is on show, whatever their arguments.
const std::set<std::string> kOnlyAnswer = {"echo",  "param", "help",    "date",   "nop",    "if",
                                           "until", "disp",  "display", "imgout", "showpnm"};

// The components have to cover the beads in order, without gap or overlap: with 0 to 9 and 10 to
// 29 the count must be 30. An empty link passes, with no component and no bead.
bool link_is_whole() {
  int beads = 0;
  for (int k = 0; k < link.component_count; ++k) {
    if (link.component[k].first != beads) return false;
    beads = link.component[k].last + 1;
  }
  return beads == link.bead_count;
}

using EveryCommand = Session;

TEST_F(EveryCommand, AnswersOddArguments) {
  // Holds for the whole test, since command names are run blindly here.
  const SecureScope nothing_is_started(1);
  // A link of a single bead, which has no edge of any length.
  write_file("one.txt", "0.0 0.0 0.0\n");
  for (const std::string& name : command_names()) {
    if (kLeftOut.contains(name)) continue;
    type("reset");
    for (const char* link : {"delete all", "load one.txt", "torus 3 3 30"})
      for (const char* arguments : {"", "foo", "2 -3", "1e30 1e30 1e30"}) {
        const std::string line = name + " " + arguments;
        SCOPED_TRACE(std::string(link) + "\n" + line);
        // The link is made again for each of the arguments, so one command meets 3 * 4 = 12 fresh
        // situations and a failure can be repeated from the two traced lines.
        type(link);
        const auto before = bead_places();
        // Cleared only after the link is made, so that a mark found below comes from the tested
        // line.
        par.dirty = 0;
        type(line);
        ASSERT_TRUE(link_is_whole());
        // While undo_pending is still set, the beads must lie where they were; a command that
        // moves them has to clear it.
        EXPECT_TRUE(!undo_pending || bead_places() == before) << "`undo' doesn't take this back";
        // A line without arguments may just answer a question, so it needs no redraw.
        EXPECT_TRUE(par.dirty || !*arguments || kOnlyAnswer.contains(name)) << "the view doesn't show this";
      }
  }
  // A last check that none of the commands has left the output silent or redirected.
  ASSERT_EQ(type("echo on"), "on\n");
}

/// However much they are told to do. Only the link's own counts bound the work that is done between two questions.
TEST_F(EveryCommand, EndsSoonWhenTheUserAsksForIt) {
  const SecureScope nothing_is_started(1);
  for (const std::string& name : command_names()) {
    // Unlike in the test above, the loops and the slow commands take part, as the interrupt has to
    // end them.
    if (name == "exit" || name == "quit") continue;
    type("reset\ntorus 2 3 8000");
    for (const char* arguments : {"", "k", "1000000000", "1 1000000000", "minemd 1000000000"}) {
      SCOPED_TRACE(name + " " + arguments);
      // Asked for before the command starts, so its first question about an interrupt is answered
      // with yes. What it does until then grows with the 8000 beads, not with the huge arguments.
      request_user_interrupt();
      {
        const OutputCapture unheard;
        execute_command(name + " " + arguments);
      }
      // Taken back before the next lines are typed, which would otherwise be interrupted as well.
      clear_user_interrupt();
      ASSERT_TRUE(link_is_whole());
    }
  }
}

/// Each of these would crash or never end, were a count or a coordinate taken as it comes.
TEST_F(EveryCommand, EndsWithFarFetchedValues) {
  // 3e9 doesn't fit into a 32-bit int, and the depth 65536 of the other file is just beyond 16
  // bits.
  write_file("far.txt", "0 0 0\n4 0 0\n4 3e9 1\n0 4 0\n");
  write_file("deep.txt", "0 0 0\n1 0 0\n1 1 0\n0 1 65536\n");
  // An empty answer is found in any text, so those rows only check that the lines end and leave
  // the link whole.
  const std::pair<const char*, const char*> kCases[] = {
      {"alias ~moveWallAnnounce \"clk init\"\nclk news NESW\nclk wall\nalias ~moveWallAnnounce", ""},
      {"torus 2 3 30\nstusplit = 1\nelecforce = 0\nhooke = 5\nrmsgo init\nrmsgo 1000", "number of beads has changed"},
      {"#20 random euniform 50 0 0 2 0 4 2; diagram .", ""},
      {"torus 2 4 20\nwarp sannulus 1e308\nwarp install\nwarp along", "out of all bounds"},
      {"torus 2 3 30\ndelete downto -2147483648", ""},
      {"torus 2 3 30\niteration = 2147483647\nago 2\nparam iteration", "2147483647"},
      {"torus 2 3 30\nopen 0\nrefine nbeads -1e308", "too few edges"},
      {"torus 2 3 30\nscale 1e200\ndelete downto 2\nwall = 1\nago 1", ""},
      {"spool 300\nfitto 1e154\nago 2", ""},
      {"close = 1e308\nunknot 40\nago 2\nunknot 60\nago 2", ""},
      {"torus 2 3 20\nscale 1e200\npsout a", ""},
      {"torus 2 3\ncompanion 1e154", ""},
      {"torus 2 3 30\nwall = 1\nwalvalue = 1e9\nago 1", ""},
      {"load far.txt\nmode cb\njvxout a", ""},
      {"load deep.txt\nrefine nbeads 30\nmode cb\npsout a", "PostScript written"},
      {"sphere cheapo 100000 100000", "must be from 1 to 1000"},
      {"ldna cone 60 1 2000000000 2000000000", "must be from 1 to 500"},
      {"diagram refine 1000000", "must be from 2 to 1000"},
      {"sequence open typo.txt\nuntil endseq \"sequence next\"\ndelete all\nuntil xings \"sequence next\"", ""},
      {"delete all\nuntil xings > 2 \"torus 2 3\"\nparam ncomps", "ncomps = 1"},
  };
  for (const auto& [lines, answer] : kCases) {
    SCOPED_TRACE(lines);
    type("reset");
    const std::string said = type(lines);
    EXPECT_NE(said.find(answer), said.npos) << said;
    EXPECT_TRUE(link_is_whole());
  }
}

/// Each example of the help, with an odd word in the place of one of its numbers.
TEST_F(EveryCommand, ReadsItsNumbersBeforeItChangesAnything) {
  const auto state = [] {
    // Set to the same value before each look, so that a difference in the text can't come from
    // these marks.
    par.panic = par.dirty = par.locdirty = 1;  // an error and a redraw set them
    std::string text = type("param");
    for (int b = 0; b < link.bead_count; ++b) {
      const Vector3& p = link.position[b];
      // %a writes the exact bits of a coordinate, so even the smallest move shows up.
      text += text_printf("%a %a %a %g\n", p.x, p.y, p.z, link.rmass[b]);
    }
    return text;
  };
  int refusals = 0;
  for (const HelpExamples& topic : help_examples()) {
    type("reset\ndelete all\ntorus 2 3");
    for (const std::string& line : topic.lines) {
      if (line.find(';') != line.npos || kLeftOut.contains(line.substr(0, line.find(' ')))) continue;
      // Takes the words after the command in turn: `torus 2 3 30' is tried as `torus x 3 30',
      // `torus 2 x 30' and `torus 2 3 x'. Words that aren't numbers are passed over.
      for (std::size_t at = line.find(' '); at < line.size(); at = line.find(' ', at + 1)) {
        const std::size_t end = std::min(line.find(' ', at + 1), line.size());
        if (!(parse_value(line.substr(at + 1, end - at - 1)).kind & kNumeric)) continue;
        const std::string odd = line.substr(0, at + 1) + "x" + line.substr(end), before = state();
        if (type(odd).find("is not a number") == std::string::npos) continue;  // it may be a name there
        ++refusals;
        // The refused line must not have done a part of its work with the numbers before the odd
        // one.
        EXPECT_EQ(state(), before) << "after `" << odd << "'";
      }
      // The proper line runs as well, since later examples of a topic may need what earlier ones
      // made.
      type(line);
    }
  }
  // Without this the test would pass if no line were refused at all.
  EXPECT_GT(refusals, 300);
}

TEST_F(EveryCommand, LeavesALinkWithoutItsNumbers) {
  for (const HelpExamples& topic : help_examples())
    for (const std::string& line : topic.lines) {
      std::size_t end = line.find(' ');
      // Moves on to the blank before the first number, so that `torus 2 3 30' is cut to `torus'.
      // Without any number `end' becomes npos and the line is skipped.
      while (end < line.size() &&
             !(parse_value(line.substr(end + 1, line.find(' ', end + 1) - end - 1)).kind & kNumeric))
        end = line.find(' ', end + 1);
      if (end >= line.size() || line.find(';') != line.npos || kLeftOut.contains(line.substr(0, line.find(' '))))
        continue;
      // Each cut line gets a new knot, so a loss can only come from that line.
      type("reset\ndelete all\ntorus 2 3");
      type(line.substr(0, end));
      EXPECT_TRUE(link.bead_count > 0 && knot_total_length() > 0) << "after `" << line.substr(0, end) << "'";
    }
}

}  // namespace
}  // namespace vortikal
