/*
 * Starts the real program without windows as a child process and checks its exit status, its
 * output and the files it leaves; the LineEditor test at the end works in memory alone. The
 * program is looked up beside the test binary through /proc/self/exe, so both must lie in one
 * folder. The Shell tests use relative paths that the child shares, so a test can lay out settings
 * before a run and read what it left. Where a test needs redirections, pipes or signals, bash
 * starts the program.
 */
#include <filesystem>

#include "app/options.h"
#include "app/shell/line_editor.h"
#include "platform/process.h"
#include "support/session.h"

namespace vortikal {
namespace {

using Shell = Session;

/// The program itself, without windows. The output is what follows its version line.
ProcessResult run_vortikal_with(std::vector<std::string> options, const std::string& input = "") {
  // run_program takes the program as the first entry of its list, so the path goes in front of the
  // options.
  options.insert(options.begin(),
                 (std::filesystem::read_symlink("/proc/self/exe").parent_path() / "vortikal").string());
  ProcessResult result = run_program(options, input);
  const std::string version = version_text() + "\n";
  // The version line and status 0 must go together: a run that fails may not begin with it.
  EXPECT_EQ(result.output.starts_with(version), result.status == 0) << result.output;
  // The cut goes by length, not by content, and erase stops at the end of a shorter text.
  result.output.erase(0, version.size());
  return result;
}

// The input ends without a newline and its last line must still be answered. An unknown command
// prints a message but neither stops the run nor changes its status.
TEST_F(Shell, AnswersStandardInputUntilItEnds) {
  const ProcessResult result =
      run_vortikal_with({"-nographics"}, "param hooke\nhooke = 2\nparam hooke\nfoo\necho last");
  EXPECT_EQ(result.status, 0);
  EXPECT_EQ(result.output, "hooke = 1.000000\nhooke = 2.000000\n*** unknown command: `foo'\nlast\n");
  EXPECT_EQ(read_file(".Vortikal/vortikalrc.vxc").substr(0, 1), "%");
}

TEST_F(Shell, PreferencesHoldWithoutWindows) {
  run_vortikal_with({"-nographics"});
  // A fresh run in the test above answers 1 for hooke, so the 7 can only come from this file.
  write_file(".Vortikal/pref.vxc", "hooke = 7\n");
  write_file(".Vortikal/guipref.vxc", "guipref zoo 3\n");
  const std::string output = run_vortikal_with({"-nographics"}, "param hooke\nguipref").output;
  EXPECT_TRUE(output.starts_with("hooke = 7.000000\n")) << output;
  EXPECT_NE(output.find("guipref zoo 3\n"), output.npos);
}

TEST_F(Shell, TakesOptions) {
  // The start file is run from the current folder. With -folder .Vortikal it isn't found, so those
  // cases lack its first line of output.
  write_file("vortikalrc.vxc", "echo started here; www http://example.org");
  const struct {
    std::vector<std::string> options;
    int status;
    std::string output;
  } cases[] = {
      {{"-bad"}, 2, ""},
      {{"-par", "hooke"}, 2, ""},
      {{"-font", "7"}, 2, ""},
      {{"-nographics", "-folder", "nosuch"}, 2, ""},
      {{"-nographics", "-par", "hooke", "7", "-command", "param hooke"},
       0,
       "started here\n*** not allowed: this line may not use `www'\nhooke = 7.000000\n"},
      {{"-nog", "-folder", ".Vortikal", "-comm", "echo a; exit; echo b"}, 0, "a\n"},
      {{"-nog", "-folder", ".Vortikal", "-secure", "-comm", "www http://example.org"},
       0,
       "*** not allowed: this line may not start programs\n"},
  };
  for (const auto& [options, status, output] : cases) {
    const ProcessResult result = run_vortikal_with(options);
    EXPECT_EQ(result.status, status) << options[0];
    EXPECT_EQ(result.output, output) << options.back();
  }
}

TEST_F(Shell, TellsByItsStatusThatABatchWasCutShort) {
  const std::string program = (std::filesystem::read_symlink("/proc/self/exe").parent_path() / "vortikal").string();
  // Goes before the lines of each case. It opens the files s and d before the run is cut short, so
  // the checks below can tell whether both were finished.
  const std::string start = "clk news NNEESSWW;sequence write s;clk write;data open d;data format /#;data\n";
  // Nothing in the loop changes safe, so only a signal or a closed pipe ends it.
  const std::string endless = "until safe = 7 \"echo more\"\n";
  // $PPID is the process that started the shell, here the program that calls runVX.
  write_file("signal.sh", "kill -$1 $PPID\n");
  const auto signal = [](const std::string& name) { return "lua . runVX ('sh', 'signal.sh', '" + name + "')\n"; };
  // Reads up to the line with the process number, then kills the program but keeps the pipe open
  // without reading it. The program is thus hit while it may be stuck writing to a full pipe; tail
  // waits until it is gone.
  const std::string stops_reading =
      "| (while read -r word pid && [ \"$word\" != pid ]; do :; done; kill $pid; tail --pid=$pid -f /dev/null)";
  // A failed write gives 1. A death by signal is reported by the shell as 128 plus its number: 129
  // for HUP, 130 for INT, 141 for PIPE, 143 for TERM.
  const struct {
    std::string rest, lines;
    int status;
  } cases[] = {{">&-", "", 0},
               {"> /dev/full", "", 1},
               {"-log /dev/full", "", 1},
               {"", "save /dev/full\n", 1},
               {"| head -1", endless, 141},
               {stops_reading, "lua . print ('pid ' .. captureVX ('VXpid'))\ntorus 2 3 20000\ncoords\n", 143},
               {"> /dev/null", signal("TERM") + endless, 143},
               {"> /dev/null", signal("HUP") + endless, 129},
               {"> /dev/null", signal("INT") + endless, 130}};
  for (const auto& [rest, lines, status] : cases) {
    std::filesystem::create_directory("scratch");
    // The file s of the case before would otherwise pass the check below.
    std::filesystem::remove("s");
    // Without pipefail the status would be that of the last command in the pipe, and the 141 and
    // 143 would be lost. The path given after the script arrives as $0.
    const std::string script = "set -o pipefail; TMPDIR=scratch \"$0\" -nographics " + rest;
    EXPECT_EQ(run_program({"bash", "-c", script, program}, start + lines).status, status) << rest << lines;
    // It has ended in order all the same.
    EXPECT_EQ(read_file("d"), "1\n") << rest;
    EXPECT_NE(read_file("s"), "") << rest;
    EXPECT_TRUE(std::filesystem::is_empty("scratch")) << rest;
  }
}

TEST_F(Shell, FoldersMayHaveOddNames) {
  const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "vortikal";
  // A semicolon parts commands, and spaces and quotes bound words, so a path put into a command
  // line unquoted would fall apart.
  for (const char* name : {"a;b 100%", "a \"x\""}) {
    std::filesystem::create_directory(name);
    const std::string folder = std::filesystem::absolute(name);
    // env sets both folders for the child only.
    const std::string answer = run_program({"env", "HOME=" + folder, "TMPDIR=" + folder, program, "-nographics"},
                                           "tsolver 3drpath shortest 1 1 7 1\nlsys old;lsys axiom F+F;lsys 1\n"
                                           "history get 0\nparam ncomps\n")
                                   .output;
    EXPECT_EQ(answer.find("***"), answer.npos) << answer;
    EXPECT_TRUE(answer.ends_with("ncomps = 78\n")) << answer;
  }
}

TEST_F(Shell, RunsTimedCommands) {
  // The timer of 0 is due before the next line is read, so its answer comes first. The timer of
  // 1000 is still waiting when the input ends, and the run doesn't wait for it.
  EXPECT_EQ(run_vortikal_with({"-nographics"},
                              "tfunc 0 \"echo later\"\necho first\nnap .01\necho last\ntfunc 1000 \"echo never\"\n")
                .output,
            "later\nfirst\nlast\n");
}

TEST_F(Shell, WhatTimersSayIsHeardBeforeTheNextLine) {
  const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "vortikal";
  // The coprocess keeps the input open, so no further line and no end of input can push the answer
  // out. The first read takes the version line, the second what the timer said.
  const std::string script =
      "coproc V { \"$0\" -nographics; }; echo 'tfunc .01 \"echo later\"' >&${V[1]}; for i in 1 2; do read -t 60 "
      "-u ${V[0]} said; done; echo $said";
  EXPECT_EQ(run_program({"bash", "-c", script, program}).output, "later\n");
}

TEST(LineEditor, EditsAndRemembers) {
  LineEditor line;
  line.insert("torus 2 3");
  // The cursor goes before the 3, so the insertion gives "torus 2 5 3"; then the first letter is
  // replaced.
  line.move_word(-1);
  line.insert("5 ");
  line.to_start();
  line.erase_here();
  line.insert("T");
  EXPECT_EQ(line.take(), "Torus 2 5 3");
  line.insert("unfinished");
  line.recall(1);
  EXPECT_EQ(line.text(), "Torus 2 5 3");
  // There is only one older line, so 5 steps must stop at it; otherwise one step forward would not
  // reach the unfinished text again.
  line.recall(5);
  line.erase_word_back();
  line.recall(-1);
  EXPECT_EQ(line.text(), "unfinished");

  line.clear();
  line.insert("echo; hel");
  EXPECT_TRUE(line.in_first_word());
  // Three words begin with "hel", so they are returned as choices. One more "l" leaves only
  // "hello", which is filled in with a space, and the list is empty.
  EXPECT_EQ(line.complete({"help", "helix", "hello", "go"}).size(), 3u);
  line.insert("l");
  EXPECT_TRUE(line.complete({"help", "helix", "hello", "go"}).empty());
  EXPECT_EQ(line.text(), "echo; hello ");
  EXPECT_FALSE(line.in_first_word());

  const std::vector<std::string> files{"my folder/", "my knot.k", "other"};
  line.insert("my");
  // The shared beginning "my " must have been filled in, space included: the "k" typed next then
  // makes "my k", which fits only one file. The finished name gets quotes because of its space.
  EXPECT_EQ(line.complete(files).size(), 2u);
  line.insert("k");
  EXPECT_TRUE(line.complete(files).empty());
  EXPECT_EQ(line.text(), "echo; hello \"my knot.k\" ");
}

}  // namespace
}  // namespace vortikal
