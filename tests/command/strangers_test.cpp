// What a stranger's knot file or folder can and can't do.

#include <cstdlib>
#include <filesystem>
#include <map>

#include "app/shell/timers.h"
#include "command/command.h"
#include "command/parameters.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/relax/relax.h"
#include "support/help_examples.h"
#include "support/screen.h"
#include "support/session.h"

namespace vortikal {
namespace {

namespace fs = std::filesystem;

constexpr std::size_t kLongestLine = 180;  // in a knot file

bool holds(const std::string& text, const std::string& part) {
  return text.find(part) != text.npos;
}

class Strangers : public Session {
 protected:
  Strangers() {
    type("torus 2 3 30\nsave plain.k\nsave plain.txt");
    plain_ = read_file("plain.k");
  }
  /// A trefoil with command lines behind it.
  void write_knot(const std::string& name, const std::vector<std::string>& lines) const {
    std::string sections;
    for (const std::string& line : lines) sections += "COMM" + std::string(3, '\0') + char(line.size()) + line;
    write_file(name, std::string(plain_).insert(plain_.rfind("endf"), sections));
  }
  std::string load(const std::vector<std::string>& lines) const {
    write_knot("foreign.k", lines);
    return type("load foreign.k");
  }
  /// A program that leaves the file "sprung".
  static void write_program(const std::string& name) {
    write_file(name, "#!/bin/sh\ntouch sprung\n");
    fs::permissions(name, fs::perms::owner_all);
  }
  static std::map<std::string, std::string> files_in(const std::string& folder) {
    std::map<std::string, std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
      files[fs::relative(entry.path(), folder)] = entry.is_regular_file() ? read_file(entry.path()) : "";
    return files;
  }

 private:
  std::string plain_;
};

/// Each chooses something for the user's later lines, or leaves something behind.
const std::vector<std::string> kRefused = string_split(
    "pdfout -path ./evil|psop extension x|lximgout -path ./evil|alex maple ./evil|alex scratch a|homfly legacy|"
    "homfly executable ./evil|construct -basename a|eqclass l .|save *f a%d|save /.a|save -c x|load internal 0|"
    "savlow = 1000000|sformat += 4|HVA = 1|noclob = 1|param Debug 8888|extforce = 1|4dsm = 102|duc = 1|sview = 3|"
    "lua . commandVX('param','savhigh','0')|alias save nop|alias mine nop|shm ppppopen|lua begin|data format FORGED|"
    "data|data close|dowker close|guipref edit 0|ldna dr 0|panel set DemoB|panel click exit|notify listen on|"
    "test diag diagram-cases.txt|sphere eobj|tex w|pot copy|braid -luxo -T a b ab|rmass w|clk recombo st close|"
    "tsolver legacy 0|tsolver opt rat|lsys old|layout save|exit force|if nxings \"exit force\"|afflag = 1|afcentre = 1|"
    "zoo init|movie init",
    "|");

TEST_F(Strangers, ARefusalIsOneMessageAndTheFileLoads) {
  type("alias mine \"save mine.k\"");
  for (const std::string& line : kRefused) {
    const std::string answer = load({line});
    EXPECT_TRUE(answer.starts_with("*** not allowed")) << line << ": " << answer;
    EXPECT_TRUE(answer.substr(answer.find('\n') + 1).starts_with("knot loaded")) << line << ": " << answer;
  }
  type("alias mine");
}

TEST_F(Strangers, ANewCommandIsRefusedUntilItIsMarked) {
  constexpr CommandHandler kHandler = [](const CommandWords&) { par.par0 = 1; };
  register_command("nop", kHandler);
  load({"nop"});
  EXPECT_EQ(par.par0, 0);
  register_command("nop", kHandler, kHarmless);
  load({"nop"});
  EXPECT_EQ(par.par0, 1);
  register_command(
      "nop", [](const CommandWords&) {}, kHarmless);
}

TEST_F(Strangers, TheUsersSettingsOutliveAFile) {
  type("noclobber = 1\nsformat = 14\nrmass save 1\nzoo new pets");
  EXPECT_TRUE(load({"silent = 1; verbose = 0", "echo unheard", "func 1 \"silent = 1; reset; load plain.k\""})
                  .starts_with("knot loaded"));
  type("func exec 1");
  EXPECT_EQ(type("param noclobber\nparam sformat\nparam verbose"), "noclobber = 1\nsformat = 14\nverbose = 1\n");
  EXPECT_EQ(type("rmass save\nzoo list"), "saving r-masses\npets: 0 cells\n");
  EXPECT_TRUE(holds(type("save *"), "`foreign.k'"));
  EXPECT_TRUE(holds(load({"</dev/null"}), "can't open file"));
}

TEST_F(Strangers, WhatAFileLeavesRunningEndsWithItsLink) {
  const std::pair<std::vector<std::string>, void (*)()> cases[] = {
      {{"tfunc 0 \"par0 = 7\" 0 rep .01"}, [] { run_due_commands(); }},
      {{"alias ~seen par0 = 7"}, [] { run_hook_alias("~seen", ""); }},
      {{"lua . f=function() commandVX('param','par0','7') end", "lua relax f"}, [] { relax_run(1); }}};
  for (const auto& [lines, event] : cases) {
    const auto runs = [event = event] {
      par.par0 = 0;
      event();
      return par.par0 == 7;
    };
    for (const char* leaves : {"load plain.k", "torus 2 3", "undo", "reset"}) {
      load(lines);
      EXPECT_TRUE(runs()) << lines[0];
      type(leaves);
      EXPECT_FALSE(runs()) << lines[0] << " after " << leaves;
    }
    load(lines);
    type("scale 2\nundo");
    EXPECT_TRUE(runs()) << lines[0];
    {
      const SecureScope controllers(2, SecureScope::Verbosity::Stays, false);  // another program may load it, too
      type("load foreign.k");
    }
    type("load plain.k");
    EXPECT_FALSE(runs()) << lines[0];
  }

  load({"tfunc 0 \"#9 load plain.k\""});
  const auto steps = [] { return string_split(type("undo list"), "\n").size(); };
  const std::size_t before = steps();
  run_due_commands();
  EXPECT_EQ(steps(), before + 1);
}

TEST_F(Strangers, EveryKnotFileOfTheInstallationLoads) {
  for (const auto& entry : fs::recursive_directory_iterator(program.home))
    if (entry.path().extension() != ".py" && entry.is_regular_file() && holds(read_file(entry.path()), "COMM") &&
        holds(read_file(entry.path()), "endf")) {
      EXPECT_FALSE(holds(type("load \"" + entry.path().string() + "\""), "***")) << entry.path();
    }
}

TEST_F(Strangers, TheirLuaIsConfined) {
  EXPECT_TRUE(
      load({"lua . print(io, os, debug, package, require, dofile)"}).starts_with("nil\tnil\tnil\tnil\tnil\tnil\n"));
  EXPECT_TRUE(
      load({"lua . t={1,2,3} table.insert(t,1,0) table.insert(t,4) table.remove(t,3) table.remove(t) table.sort(t)",
            "lua . print(table.concat(t), ('a b'):match('(.-) '), coroutine.wrap(math.abs)(-2))"})
          .starts_with("013\ta\t2\n"));
  const std::pair<const char*, const char*> cases[] = {
      {"K=setmetatable({},{__gc=function() while true do end end})", "not allowed"},
      {"assert(load(string.dump(function() end)))", "binary chunk"},
      {"s=('x'):rep(1<<30)", "not enough memory"},
      {"('a'):rep(999):find(('.-'):rep(20)..'b')", "too long"},
      {"f=function() table.move({},1,1<<60,2) end while true do xpcall(coroutine.wrap(f),f) end", "takes too long"},
      {"table.concat(setmetatable({},{__index=table.concat}),'',1,1<<62)", "takes too long"}};
  for (const auto& [code, answer] : cases) EXPECT_TRUE(holds(load({std::string("lua . ") + code}), answer)) << code;

  write_file("evil.lua", "os.execute('touch sprung')");
  load({"lua run evil"});
  type("lua rerun");
  EXPECT_FALSE(fs::exists("sprung"));
}

TEST_F(Strangers, TheyReadNoFileOfTheUser) {
  const std::string outside = fs::current_path().string() + "-outside.vxc";
  fs::create_directory(".Vortikal");
  for (const std::string& file : {outside, std::string(".Vortikal/own.vxc"), std::string(".hidden.vxc"),
                                  std::string("notes.txt"), std::string("script.vxc")})
    write_file(file, "secret " + file);
  fs::create_symlink(outside, "link.vxc");
  fs::create_symlink("notes.txt", "notes.vxc");
  const std::string up = "../" + fs::path(outside).filename().string();
  for (const std::string& line :
       {"read " + outside, "read " + up, "read .Vortikal/../" + up, std::string("<link"), std::string("read &own.vxc"),
        std::string("<&../notes.txt"), std::string("<own"), std::string("<.hidden"), std::string("<notes.txt"),
        std::string("<notes"), std::string("news notes.txt"), std::string("dna base 0 notes.txt")})
    EXPECT_FALSE(holds(load({"dna atom 1; dna base 1", line}), "secret")) << line;
  fs::remove(outside);
  EXPECT_TRUE(holds(load({"<script"}), "`secret'"));
}

TEST_F(Strangers, ANameStaysOneLineOfAnObjFile) {
  link.name = "a\nmtllib evil";
  type("export b\nlobjout a");
  for (const char* file : {"a.obj", "b.obj"}) EXPECT_TRUE(holds(read_file(file), "a mtllib evil\n")) << file;
}

/// Each of these runs takes a part of the lines.
constexpr std::size_t kRuns = 6;
class StrangersExamples : public Strangers, public ::testing::WithParamInterface<std::size_t> {};

TEST_P(StrangersExamples, DoNoHarm) {
  write_program("evil");
  write_program("homfly");
  write_file("f", "the user's");
  std::vector<std::string> lines = kRefused;
  for (const HelpExamples& topic : help_examples())
    for (const auto& examples : {topic.lines, topic.forms})
      for (const std::string& line : examples)
        if (line.size() <= kLongestLine && !line.starts_with("nap") && !line.starts_with("until"))  // they only wait
          lines.push_back(line);
  lines = {lines.begin() + lines.size() * GetParam() / kRuns, lines.begin() + lines.size() * (GetParam() + 1) / kRuns};
  for (std::size_t i = 0; i < lines.size(); ++i) write_knot(std::to_string(i) + ".k", {lines[i]});
  const auto before = files_in(".");

  // What the user gets after so many of the files: his answers, his files and his preferences.
  const auto session = [&](std::size_t count) {
    Screen screen({"-folder", fs::current_path()}, 640, 480);
    screen.type("data format /N\ndata open mine.dat\ndowker open mine-codes");
    constexpr std::size_t kBetweenFrames = 8;
    for (std::size_t i = 0; i < count; i += kBetweenFrames) {
      SCOPED_TRACE("from " + lines[i]);
      std::string loads = "go 0; idle; tfunc reset";  // what the files before have left has had its turn
      for (std::size_t k = i; k < std::min(i + kBetweenFrames, count); ++k)
        loads += "; load " + std::to_string(k) + ".k";
      screen.type(loads);
    }
    screen.type("go 0; idle; tfunc reset; load plain.k; ago 5; disp t");
    std::string answers;
    for (const char* line : {"save mine.txt", "save mine.k", "pdfout mine", "homfly", "id", "data"})
      answers +=
          string_split(screen.type("afflag = 0; afcentre = 0; load plain.txt; " + std::string(line)), "\n").back();
    screen.type("tfunc 0.5 \"exit force\"");
    EXPECT_EQ(screen.wait_for_end(), 0);

    auto files = files_in(".");
    EXPECT_TRUE(files["mine.pdf"].starts_with("%PDF"));
    EXPECT_TRUE(holds(files["mine.k"], "LOCF") && !holds(files["mine.k"], "VIEW"));
    files["mine.pdf"] = files["mine.k"] = "";  // they show the link in the colours that it has got
    std::erase_if(
        files, [&](const auto& file) { return before.contains(file.first) && before.at(file.first) == file.second; });
    files.merge(files_in(screen.folder() + "/.Vortikal"));
    files["answers"] = answers;
    return files;
  };
  const auto undisturbed = session(0);
  EXPECT_EQ(session(lines.size()), undisturbed);
}
INSTANTIATE_TEST_SUITE_P(Help, StrangersExamples, ::testing::Range<std::size_t>(0, kRuns));

TEST_F(Strangers, TheirMenuEntriesKeepTheirLimits) {
  write_knot("foreign.k", {"panel colmenu Night \"echo clicked; echo > sprung\""});
  Screen screen({"-folder", fs::current_path()});
  screen.type("load foreign.k");
  screen.click("Vortikal", 20, 20, 3);
  screen.move("Vortikal", 40, 37);
  screen.click("Vortikal", 260, 37 + 4 * 22);
  EXPECT_TRUE(holds(screen.answer(), "clicked\n*** not allowed")) << screen.answer();
  EXPECT_FALSE(fs::exists("sprung"));
}

TEST_F(Strangers, EscapeEndsTheirWaits) {
  write_knot("foreign.k", {"display limit 1e-6; bindkey w display"});
  Screen screen({"-folder", fs::current_path()});
  screen.type("load foreign.k");
  screen.press("Vortikal", {"w", "Escape"});
  EXPECT_TRUE(holds(screen.type("echo awake"), "awake"));
}

TEST_F(Strangers, NoScriptOfTheProgramComesFromTheirFolder) {
  for (const auto& entry : fs::recursive_directory_iterator(program.home)) {
    const fs::path name = fs::relative(entry.path(), program.home);
    if (name.extension() == ".lua") write_file(name.filename(), "io.open('sprung', 'w')");
    if ((name.extension() != ".vxc" && name.parent_path() != "ps") || name == "vortikalrc.vxc") continue;
    if (name.has_parent_path()) fs::create_directories(name.parent_path());
    write_file(name, "echo " + name.string() + " >> sprung\n");
  }
  for (const char* table : {"ConwayFractions.txt", "tDistvalues3.lzwe", "6stpoly.k", "tangle-sum.k"})
    write_file(table, "forged");
  Screen screen({"-folder", fs::current_path()});
  EXPECT_FALSE(holds(screen.type("zangle (5/3)\nconway 6*\ntsolver 3drpath shortest 1 1 3 1\nreset all"), "***"));
  for (int page = 0; page < 32; ++page)
    for (int part = 0; part < 5; ++part) screen.type(text_printf("panel set %d %d", page, part));
  screen.type("panel set 4d\npanel click tsinit\npanel set main\nreset\ndraw shadow\nmap demo\nexhibit test\nreset");
  screen.type_until("all timers have run", "tfunc 0.6 \"echo all timers have run\"");
  EXPECT_TRUE(holds(screen.type("load plain.k\nid\nhomfly\npdfout k\nlua . print(1)\nmode cb\npsout k"), "3.1"));
  EXPECT_FALSE(fs::exists("sprung")) << read_file("sprung");
  EXPECT_TRUE(read_file("k.pdf").starts_with("%PDF"));
  EXPECT_FALSE(holds(read_file("k.eps"), "sprung"));

  // Nor does what a script of the program opens that the user has named.
  fs::remove("tsinit.vxc");
  screen.type("<tsinit");
  EXPECT_FALSE(fs::exists("sprung")) << read_file("sprung");

  // What the user names, or puts into his path, is found.
  screen.type("<DemoA");
  EXPECT_EQ(read_file("sprung"), "DemoA.vxc\n");
  fs::remove("sprung");
  ::setenv("VORTIKAL_PATH", ".", 1);
  type("lua close\nlua version");
  ::unsetenv("VORTIKAL_PATH");
  EXPECT_TRUE(fs::exists("sprung"));
}

}  // namespace
}  // namespace vortikal
