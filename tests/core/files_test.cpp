/*
 * Checks on real files that output replaces the old content when it is committed and not before.
 * An OutputFile destroyed without a commit, or whose commit fails, must leave the old content and
 * no stray file. The tests look at both the content and the directory listing, so they need a
 * working directory that holds nothing else.
 */
#include "core/files.h"

#include <chrono>
#include <csignal>
#include <filesystem>
#include <thread>

#include <sys/resource.h>
#include <sys/stat.h>

#include "core/parameters.h"
#include "support/session.h"

namespace vortikal {
namespace {

namespace fs = std::filesystem;

class Files : public Session {
 protected:
  // The iterator promises no order, so a comparison with a list is reliable for a single name.
  static std::vector<std::string> names() {
    std::vector<std::string> all;
    for (const auto& entry : fs::directory_iterator(".")) all.push_back(entry.path().filename());
    return all;
  }
};

TEST_F(Files, WhatIsGivenUpLeavesNoTrace) {
  write_file("old", "good");
  for (bool append : {false, true})
    for (const char* name : {"old", "new"}) {
      OutputFile file(name, append);
      file.write("bad");
    }
  EXPECT_EQ(read_file("old"), "good");
  EXPECT_EQ(names(), std::vector<std::string>{"old"});
}

TEST_F(Files, PipesAreReadToTheirEndAndDevicesNeverFillTheMemory) {
  ASSERT_EQ(::mkfifo("pipe", 0600), 0);
  // 300,000 bytes are more than a Linux pipe holds by default, so one read cannot fetch them all.
  std::thread writer([] {
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    write_file("pipe", std::string(300'000, 'x'));
  });
  EXPECT_EQ(read_whole_file("pipe"), std::string(300'000, 'x'));
  writer.join();
  EXPECT_EQ(type("load /dev/zero"), "*** file `/dev/zero' is too large\n");
}

TEST_F(Files, AFailedWriteKeepsTheOldFileAndSaysSo) {
  write_file("old", "good");
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  // Lowering just the soft limit lets the process raise it again afterwards.
  const rlimit small{100'000, before.rlim_max};
  // At its default, SIGXFSZ would end the process at the limit; ignored, it lets the write fail
  // with an error that commit() can report.
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  for (bool append : {false, true}) {
    OutputFile file("old", append);
    file.write(std::string(200'000, 'x'));
    EXPECT_FALSE(file.commit());
  }
  setrlimit(RLIMIT_FSIZE, &before);
  std::signal(SIGXFSZ, handler);
  EXPECT_EQ(read_file("old"), "good");
  EXPECT_EQ(names(), std::vector<std::string>{"old"});
  EXPECT_FALSE(write_whole_file("/dev/full", "x"));
}

TEST_F(Files, ReplacingKeepsModeAndLinks) {
  write_file("old", "1");
  fs::permissions("old", fs::perms(0600));
  fs::create_symlink("old", "link");
  // Replacing goes through the link: its target gets the text and the link stays a link.
  EXPECT_TRUE(write_whole_file("link", "22"));
  EXPECT_TRUE(fs::is_symlink("link"));
  EXPECT_EQ(read_file("old"), "22");
  EXPECT_EQ(fs::status("old").permissions(), fs::perms(0600));
  {
    OutputFile file("old", true);
    file.write("3");
    EXPECT_TRUE(file.commit());
  }
  EXPECT_EQ(read_file("old"), "223");
  par.noclobber = 1;
  EXPECT_FALSE(write_whole_file("old", "4"));
  EXPECT_EQ(read_file("old"), "223");
}

}  // namespace
}  // namespace vortikal
