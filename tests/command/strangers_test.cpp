// What a stranger's knot file or folder can and can't do.

#include <cstdlib>
#include <filesystem>
#include <map>

#include "command/command.h"
#include "command/trust.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "dynamics/relax/integrators.h"
#include "render/appearance/component_colours.h"
#include "render/specials/axes_and_grid.h"
#include "support/help_examples.h"
#include "support/screen.h"
#include "support/session.h"
#include "tangle/ravelix/ravelix.h"

namespace vortikal {
namespace {

namespace fs = std::filesystem;

constexpr std::size_t kLongestLine = 180;  // in a knot file

bool holds(const std::string& text, const std::string& part) {
  return text.find(part) != text.npos;
}

// The constructor saves a trefoil of the user's own. Tests load plain.k to leave a stranger's link
// again, and foreign files are made from its bytes.
class Strangers : public Session {
 protected:
  Strangers() {
    type("torus 2 3 30\nsave plain.k\nsave plain.txt");
    plain_ = read_file("plain.k");
  }
  /// A trefoil with command lines behind it.
  void write_knot(const std::string& name, const std::vector<std::string>& lines) const {
    std::string sections;
    // A section is its tag, a length of four bytes and the line. Only the last byte of the length
    // is filled, so `hooke = 5` gets 0, 0, 0, 9, and a line must stay below 256 characters.
    for (const std::string& line : lines) sections += "COMM" + std::string(3, '\0') + char(line.size()) + line;
    // The sections go before the last "endf", searched from the back because the same letters
    // could turn up earlier among the binary data. The insertion works on a copy, so plain_ stays
    // usable for the next file.
    write_file(name, std::string(plain_).insert(plain_.rfind("endf"), sections));
  }
  // Overwrites the same foreign.k each time, so a later step that reads this file gets the lines
  // of the latest call.
  std::string load(const std::vector<std::string>& lines) const {
    write_knot("foreign.k", lines);
    return type("load foreign.k");
  }
  /// A program that leaves the file "sprung".
  static void write_program(const std::string& name) {
    write_file(name, "#!/bin/sh\ntouch sprung\n");
    fs::permissions(name, fs::perms::owner_all);
  }
  // Folders are listed with an empty text, so that a new folder shows up in a comparison as well
  // as a new or changed file.
  static std::map<std::string, std::string> files_in(const std::string& folder) {
    std::map<std::string, std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
      files[fs::relative(entry.path(), folder)] = entry.is_regular_file() ? read_file(entry.path()) : "";
    return files;
  }

 private:
  std::string plain_;
};

/// Each chooses something for the user's later lines, takes something of his, or leaves something running.
const std::vector<std::string> kRefused = string_split(
    "pdfout -path ./evil|psop extension x|lximgout -path ./evil|alex maple ./evil|alex scratch a|homfly legacy|"
    "homfly executable ./evil|construct -basename a|eqclass l .|save *f a%d|save /.a|save -c x|load internal 0|"
    "savlow = 1000000|sformat += 4|HVA = 1|noclob = 1|param Debug 8888|extforce = 1|4dsm = 102|duc = 1|sview = 3|"
    "lua . commandVX('param','savhigh','0')|alias save nop|alias mine nop|shm ppppopen|lua begin|"
    "data format FORGED|data|data close|dowker close|guipref edit 0|ldna dr 0|panel set DemoB|panel click exit|"
    "notify listen on|test diag diagram-cases.txt|sphere eobj|tex w|pot copy|braid -luxo -T a b ab|rmass w|"
    "clk recombo st close|tsolver legacy 0|tsolver opt rat|lsys old|layout save|exit force|"
    "if nxings \"exit force\"|afflag = 1|afcentre = 1|zoo init|movie init|new = 0|tgzlow = 0.37|ittarget = 1|"
    "bindkey m nop|energy model length|torus function 2|angle degrees|reset keepview|lua . x = 1|lua draw f|"
    "tfunc 0 nop|idle nop|blink nop nop|anim command nop|exhibit restart nop|go|zoo new pets|movie new|copy f|"
    "clk init|history delete last|parsave|func 1 nop|undo init|3dop maxncur 1|collision off|abn nviews 1|"
    "ago beadlimit 3",
    "|");

TEST_F(Strangers, ARefusalIsOneMessageAndTheFileLoads) {
  // Some of the refused lines redefine `mine` or the key m, so both must exist for there to be
  // something to take.
  type("alias mine \"save mine.k\"\nbindkey m mine");
  for (const std::string& line : kRefused) {
    const std::string answer = load({line});
    EXPECT_TRUE(answer.starts_with("*** not allowed")) << line << ": " << answer;
    // What follows the first newline must be the success message, which rules out a second
    // refusal. An answer without a newline fails too: npos + 1 is 0, so the whole text is
    // compared, and that starts with asterisks.
    EXPECT_TRUE(answer.substr(answer.find('\n') + 1).starts_with("knot loaded")) << line << ": " << answer;
  }
  type("alias mine\nbindkey m");
}

TEST_F(Strangers, ANewCommandIsRefusedUntilItIsMarked) {
  constexpr CommandHandler kHandler = [](const CommandWords&) { par.par0 = 1; };
  // Registered without the third argument, the command counts as not allowed in a file, so its
  // handler isn't reached and par0 stays 0. Registering the same name again below replaces this
  // entry.
  register_command("nop", kHandler);
  load({"nop"});
  EXPECT_EQ(par.par0, 0);
  register_command("nop", kHandler, kHarmless);
  load({"nop"});
  EXPECT_EQ(par.par0, 1);
  // Leaves a handler without effect under the name, so that a later `nop` in this process can't
  // set par0.
  register_command(
      "nop", [](const CommandWords&) {}, kHarmless);
}

TEST_F(Strangers, WhatAFileSetsEndsWithItsLink) {
  type("noclobber = 1\nhooke = 2\nmode cb\ntxt font 2\ntxt 1 1 \"the user's\"");
  // Assigning panic first keeps its value from making the two lists differ. `before` may use
  // `questions` because declarators in one statement are initialised from left to right.
  const std::string questions = "panic = 0\nparam\nmode\ntxt list", before = type(questions);
  const std::vector<std::string> lines = {"luxo; silent = 1; verbose = 0; hooke = 5; charge = 1; cyl-rad = 2; mode s",
                                          "echo unheard; txt init; txt 1 1 theirs; alias theirs echo theirs"};
  EXPECT_TRUE(load(lines).starts_with("knot loaded"));
  // The user changes hooke himself while the file's 5 is in force. This 3 is his own and has to
  // outlast the link, unlike the file's charge and alias.
  EXPECT_EQ(type("param charge\nhooke = 3\ntheirs"), "charge = 1.000000\ntheirs\n");
  type("scale 2\nundo");
  EXPECT_EQ(type("theirs"), "theirs\n") << "an edit is taken back";
  type("torus 2 3 30");
  // The torus replaces the foreign link: the alias is gone, and hooke is neither the file's 5 nor
  // the earlier 2 but the 3 that the user typed meanwhile.
  EXPECT_EQ(type("param hooke\ntheirs"), "hooke = 3.000000\n*** unknown command: `theirs'\n");
  type("hooke = 2");
  EXPECT_EQ(type(questions), before);
  // The name of the file isn't given back with its settings: even after the torus, the answer to
  // `save *` mentions foreign.k.
  EXPECT_TRUE(holds(type("save *"), "`foreign.k'"));
  EXPECT_TRUE(holds(load({"</dev/null"}), "can't open file"));
  load({"psmode = 45"});
  type("mode h; psout figure; load plain.k");
  EXPECT_EQ(type("param psmode"), "psmode = 40\n") << "also after a figure that can't be drawn so";
  // The solver's line stands between settings on purpose: hooke and charge, set before it, must
  // still hold after the load, and all of them must end with plain.k, where close is 0.12 again.
  load({"hooke = 5", "charge = 3", "tsolver 1 1 8 1", "close = 0.1"});
  EXPECT_EQ(type("param hooke; param charge"), "hooke = 5.000000\ncharge = 3.000000\n") << "before it asks the solver";
  type("load plain.k");
  EXPECT_EQ(type("param hooke; param close"), "hooke = 2.000000\nclose = 0.120000\n");
}

TEST_F(Strangers, NorDoesACopyOfTheirLinkOrADamagedFileSetAnythingForGood) {
  load({"hooke = 5"});
  type("noclobber = 1; save |copy; load plain.k");
  // The copy in memory carries the file's hooke = 5 and brings it back when loaded, while
  // noclobber, which the user set, stays his.
  EXPECT_EQ(type("load |copy; param hooke; param noclobber"), "hooke = 5.000000\nnoclobber = 1\n");
  type("load plain.k; hooke = 2");
  // foreign.k still holds `hooke = 5` from the start of the test. Without its last eight bytes it
  // must leave the user's 2 in place.
  write_file("damaged.k", read_file("foreign.k").substr(0, read_file("foreign.k").size() - 8));
  EXPECT_TRUE(holds(type("load damaged.k; param hooke"), "hooke = 2.000000"));
}

/// What harmless commands set beside the link and the parameters.
TEST_F(Strangers, NorDoOptionsStay) {
  const auto options = [] {
    // Whether the next bead opens a component is found by adding one: the comma operator types the
    // lines first and then reads the count, which exceeds 1 if an `addbead newcomp` has left its
    // mark.
    const bool next_bead_is_new = (type("line number 2; addbead 1 1 1"), link.component_count > 1);
    return std::tuple(component_resolution, component_radii, grid_raise, utility_sphere, tangle_solver.A, par.hooke,
                      next_bead_is_new);
  };
  type("tsolver 1 1 3 1");
  const auto before = options();
  for (const char* line : {"nseg 0 5", "ncur 0 3", "mcyl 0 1", "special grz 3", "bend", "tsolver 2 1 3 1",
                           "addbead newcomp", "tsolver 1 1 8 1; hooke = 5"}) {
    load({line});
    // The new torus ends the file's link, and only then are the options compared. Asked earlier,
    // they would still show what the file chose.
    type("torus 2 3");
    EXPECT_EQ(options(), before) << line;
  }
}

TEST_F(Strangers, SettingsOfAFileThatJoinsTheLinkStay) {
  load({"hooke = 5"});
  write_knot("joining.k", {"hooke = 7"});
  type("load combine joining.k");
  // A file that joins doesn't replace the link, so its 7 becomes part of the present state. One
  // undo takes back both, which leaves the 5 of the first file.
  EXPECT_EQ(type("param hooke\nundo\nparam hooke"), "hooke = 7.000000\nhooke = 5.000000\n");
}

TEST_F(Strangers, TheyReachOnlyTheirOwnTangles) {
  type("tangle 5,");
  // The file's first line asks for a tangle and finds none, although the user has one waiting. Its
  // 2 and 1 then give 3.1, and his 5 is still there afterwards to close into 5.1.
  const std::string answer = load({"tangle ~", "tangle 2,", "tangle 1#"});
  EXPECT_TRUE(answer.starts_with("*** wrong number of tangles (0)")) << answer;
  EXPECT_EQ(type("id"), "3.1\n");
  EXPECT_EQ(type("tangle N\nid"), "5.1\n");
}

/// The current folder's start-up file, another program and the keys that they bind.
TEST_F(Strangers, OtherLinesLendNothing) {
  type("mode cb; vscale = 0.5; noclobber = 1");
  {
    // With `false`, what is set inside the scope is not lent: hooke = 5 outlasts it, and the
    // user's later lines override the rest for good. The scope ends at the closing brace.
    const SecureScope strangers(2, false);
    type("hooke = 5; noclobber = 0");
  }
  type("mode s; vscale = 0.35; noclobber = 0; torus 2 3");
  EXPECT_EQ(type("mode; param vscale; param noclobber; param hooke"),
            "mode s\nvscale = 0.350000\nnoclobber = 0\nhooke = 5.000000\n");
}

TEST_F(Strangers, NothingOfTheirsRunsByItself) {
  load({"alias ~seen par0 = 7"});
  // The hook is called as the program would call it, but the alias came from a file, so par0 must
  // stay 0.
  run_hook_alias("~seen", "");
  StoredLine line;
  {
    const SecureScope strangers(2);
    // A stored line keeps the limits under which it was made, even when it is run outside the
    // scope: `run` does nothing, `run_at_click` sets par0. Once plain.k is loaded, a click does
    // nothing either.
    line = StoredLine("par0 = 7");
  }
  line.run();
  EXPECT_EQ(par.par0, 0);
  line.run_at_click();
  EXPECT_EQ(par.par0, 7);
  type("load plain.k");
  EXPECT_EQ(par.par0, 0);
  line.run_at_click();
  EXPECT_EQ(par.par0, 0);
}

TEST_F(Strangers, EveryKnotFileOfTheInstallationLoads) {
  // Knot files are told by their contents, since those with commands hold both COMM and endf.
  // Scripts in Python are left out because they may mention the two words.
  for (const auto& entry : fs::recursive_directory_iterator(program.home))
    if (entry.path().extension() != ".py" && entry.is_regular_file() && holds(read_file(entry.path()), "COMM") &&
        holds(read_file(entry.path()), "endf")) {
      EXPECT_FALSE(holds(type("load \"" + entry.path().string() + "\""), "***")) << entry.path();
    }
}

TEST_F(Strangers, TheyReadNoFileOfTheUser) {
  // A sibling of the current folder, so /tmp/t gives /tmp/t-outside.vxc. It lies beyond the test's
  // own folder and therefore has to be removed by hand below.
  const std::string outside = fs::current_path().string() + "-outside.vxc";
  fs::create_directory(".Vortikal");
  for (const std::string& file : {outside, std::string(".Vortikal/own.vxc"), std::string(".hidden.vxc"),
                                  std::string("notes.txt"), std::string("script.vxc")})
    write_file(file, "secret " + file);
  // Both links have an acceptable name inside the folder but lead to a file that may not be read,
  // one by its place and one by its extension.
  fs::create_symlink(outside, "link.vxc");
  fs::create_symlink("notes.txt", "notes.vxc");
  const std::string up = "../" + fs::path(outside).filename().string();
  for (const std::string& line :
       {"read " + outside, "read " + up, "read .Vortikal/../" + up, std::string("<link"), std::string("read &own.vxc"),
        std::string("<&../notes.txt"), std::string("<own"), std::string("<.hidden"), std::string("<notes.txt"),
        std::string("<notes"), std::string("news notes.txt"), std::string("dna base 0 notes.txt")})
    EXPECT_FALSE(holds(load({"dna atom 1; dna base 1", line}), "secret")) << line;
  fs::remove(outside);
  // The counterpart to the refusals: a plain script beside the knot file is read, and its first
  // word comes back as an unknown command. This also shows that a file that was read would have
  // betrayed itself by that word.
  EXPECT_TRUE(holds(load({"<script"}), "`secret'"));
}

TEST_F(Strangers, ANameStaysOneLineOfAnObjFile) {
  // Unchanged, the newline would start a second line in the obj file, and `mtllib evil` would name
  // a material library. It has to become a space.
  link.name = "a\nmtllib evil";
  type("export b\nlobjout a");
  for (const char* file : {"a.obj", "b.obj"}) EXPECT_TRUE(holds(read_file(file), "a mtllib evil\n")) << file;
}

/// Each of these runs takes a part of the lines.
constexpr std::size_t kRuns = 6;
class StrangersExamples : public Strangers, public ::testing::WithParamInterface<std::size_t> {};

// Runs the same user session twice, first without foreign files and then after loading one for
// each line, and demands equal results. A line may therefore do whatever it likes to its own link
// as long as the user's answers, files and preferences come out the same.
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
  // Neighbouring runs share their bound, so no line is lost or done twice: of 100 lines, run 0
  // takes 0 to 15 and run 1 takes 16 to 32. The new vector is built before the old one is
  // replaced, so the iterators stay valid.
  lines = {lines.begin() + lines.size() * GetParam() / kRuns, lines.begin() + lines.size() * (GetParam() + 1) / kRuns};
  for (std::size_t i = 0; i < lines.size(); ++i) write_knot(std::to_string(i) + ".k", {lines[i]});
  // Taken after the knot files are written, so that these count as known.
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
    // The exit comes from a timer, so that `type` can return before the program ends. A status
    // other than 0 would mean that it didn't end in the ordinary way.
    screen.type("tfunc 0.5 \"exit force\"");
    EXPECT_EQ(screen.wait_for_end(), 0);

    auto files = files_in(".");
    EXPECT_TRUE(files["mine.pdf"].starts_with("%PDF"));
    EXPECT_TRUE(holds(files["mine.k"], "LOCF") && !holds(files["mine.k"], "VIEW"));
    files["mine.pdf"] = files["mine.k"] = "";  // they show the link in the colours that it has got
    // Drops what is as it was before the sessions, which leaves the files that were made or
    // changed, including a `sprung` left by one of the planted programs.
    std::erase_if(
        files, [&](const auto& file) { return before.contains(file.first) && before.at(file.first) == file.second; });
    files.merge(files_in(screen.folder() + "/.Vortikal"));
    files["answers"] = answers;
    return files;
  };
  // The undisturbed session must go first: whatever the foreign files leave behind would otherwise
  // be there for it too and go unnoticed.
  const auto undisturbed = session(0);
  EXPECT_EQ(session(lines.size()), undisturbed);
}
INSTANTIATE_TEST_SUITE_P(Help, StrangersExamples, ::testing::Range<std::size_t>(0, kRuns));

TEST_F(Strangers, TheUsersTextsAreThereOnceBesideTheirs) {
  write_knot("foreign.k", {"txt init; txt font 2; txt on; txt 1 1 theirs"});
  Screen screen({"-folder", fs::current_path()});
  const auto texts = [&](const std::string& line) {
    std::string names;
    for (const std::string& text : string_split(screen.type(line + "\ntxt list"), "\n"))
      if (holds(text, ">")) names += text.substr(text.find('>') + 1, text.find('<') - text.find('>') - 1) + " ";
    return names;
  };
  // The file's `txt init` puts the user's `old` aside, and `new`, added meanwhile, is his. So
  // plain.k brings `old new`, and undo shows `theirs` again beside `new`. A deletion by the user
  // holds after the change of link as well.
  EXPECT_EQ(texts("txt 1 9 old\nload foreign.k\ntxt off\ntxt 1 19 new"), "theirs new ");
  EXPECT_EQ(texts("load plain.k"), "old new ");
  EXPECT_EQ(texts("undo"), "new theirs ");
  EXPECT_EQ(texts("txt delete new\nload plain.k"), "old ");

  write_knot("button.k", {"txt replace old old \"echo theirs\""});
  // Recolouring the button while the file's command is on it must not make that command the
  // user's: plain.k gives `echo mine` back.
  screen.type("txt init\ntxt on\ntxt 1 9 old \"echo mine\"\nload button.k\ntxt recolour red\nload plain.k");
  EXPECT_EQ(screen.type("txt buttons"), "old|echo mine\n");
  screen.type("undo");
  EXPECT_EQ(screen.type("txt buttons"), "old|echo theirs\n");
}

TEST_F(Strangers, WhatDrawingCorrectsInTheirSettingsIsNoChangeOfTheUsers) {
  Screen screen({"-folder", fs::current_path()});
  const std::string questions = "param ncurve\nparam nsegments\nparam fov\nparam Drawing";
  const std::string before = screen.type(questions);
  // Each pair is a setting that can't be drawn as it stands and a part of the message that drawing
  // then prints. The message proves that the correction took place, without which the comparison
  // below would show nothing.
  for (const auto& [line, correction] :
       {std::pair("ncurve = 100000; nsegments = 100000", "setting ncur"), std::pair("fov = 300", "dividing angle"),
        std::pair("addbead newcomp; addbead 9 0 0; #5 addbead 9 9 0; PanicAllow = 1; ncurve = 1", "PANIC")}) {
    write_knot("foreign.k", {line});
    EXPECT_TRUE(holds(screen.type("load foreign.k\ndisplay"), correction)) << screen.answer();
    screen.type("load plain.k");
    EXPECT_EQ(screen.type(questions), before) << line;
  }
}

TEST_F(Strangers, TheirClicksAndKeysKeepTheirLimits) {
  write_knot("foreign.k",
             {"txt on; txt 20 -20 press \"echo clicked; echo > sprung\"", "bindkey w \"until safe = 7 nop\""});
  Screen screen({"-folder", fs::current_path()});
  screen.type("load foreign.k");
  screen.click("Vortikal", 30, 17);
  // The click runs the harmless first half and refuses the half that would write a file, although
  // it was the user who clicked.
  EXPECT_TRUE(holds(screen.answer(), "clicked\n*** not allowed")) << screen.answer();
  EXPECT_FALSE(fs::exists("sprung"));
  // The key starts a loop that waits for safe to become 7. Escape has to break it, or the next
  // line would get no answer.
  screen.press("Vortikal", {"w", "Escape"});
  EXPECT_TRUE(holds(screen.type("echo awake"), "awake"));
}

TEST_F(Strangers, NoScriptOfTheProgramComesFromTheirFolder) {
  for (const auto& entry : fs::recursive_directory_iterator(program.home)) {
    const fs::path name = fs::relative(entry.path(), program.home);
    if (name.extension() == ".lua") write_file(name.filename(), "io.open('sprung', 'w')");
    // Beside the Lua files, only .vxc scripts and whatever lies directly in ps are forged, under
    // the same relative path as in the installation. Each copy appends its own name to `sprung`,
    // so a failure tells which one was run.
    if ((name.extension() != ".vxc" && name.parent_path() != "ps") || name == "vortikalrc.vxc") continue;
    if (name.has_parent_path()) fs::create_directories(name.parent_path());
    write_file(name, "echo " + name.string() + " >> sprung\n");
  }
  // Forged tables can't leave a trace of their own. They would show as an error in the answers to
  // the commands that need them.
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
  // A forged prologue from the ps folder wouldn't be run here but copied into the figure, so the
  // figure itself is searched.
  EXPECT_FALSE(holds(read_file("k.eps"), "sprung"));

  // Nor does what a script of the program opens that the user has named.
  fs::remove("tsinit.vxc");
  screen.type("<tsinit");
  EXPECT_FALSE(fs::exists("sprung")) << read_file("sprung");

  // What the user names, or puts into his path, is found.
  screen.type("<DemoA");
  // Exactly one line: the script that the user named was run, and no other.
  EXPECT_EQ(read_file("sprung"), "DemoA.vxc\n");
  fs::remove("sprung");
  ::setenv("VORTIKAL_PATH", ".", 1);
  // Typed in this process, since setenv changes only the environment of its caller.
  type("lua close\nlua version");
  ::unsetenv("VORTIKAL_PATH");
  EXPECT_TRUE(fs::exists("sprung"));
}

}  // namespace
}  // namespace vortikal
