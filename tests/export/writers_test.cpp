// What every command that writes a file promises: a good file is never replaced by nothing, and "saved" is true.

#include <filesystem>
#include <fstream>
#include <set>

#include "command/command.h"
#include "command/trust.h"
#include "core/files.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "support/screen.h"
#include "support/session.h"

namespace vortikal {
namespace {

namespace fs = std::filesystem;

// Decides how far a writer is tested: files made from the link are also tried with links that are
// empty, hidden or drawn otherwise.
enum Source { kLink, kOther };  ///< of what the file holds
// One row of the table. `line` may hold several commands, and `file` is the name that they end up
// with, including an extension which the command adds. `before` is run once, ahead of all
// attempts.
struct Writer {
  std::string line, file;
  Source source = kLink;
  std::string before = "";  ///< lines that give it something to write
};
// Found by GoogleTest through the type of its argument, so that failures show the command instead
// of raw bytes.
void PrintTo(const Writer& writer, std::ostream* out) {
  *out << writer.line;
}

// Stands before the table, which copies these strings while it is being initialized.
const std::string kLattice = "clk news NNEESSWW", kLsystem = "lsys old;lsys axiom F", kTrefoil = "torus 2 3 30";
// Used by three tests: as parameters of `Writers`, as the list of known commands, and for the
// comparison of views. A command stands here several times if it writes several files or if a
// setting leads it to another kind of output. A new command that writes a file needs a row, or
// `HoldsEveryCommandThatTakesAFileName` fails.
const Writer kWriters[] = {
    // Knot files and texts.
    {"save k", "k"},
    {"save ./k.txt", "k.txt"},
    {"save k html", "k.html"},
    {"save k.vect", "k.vect"},
    {"osave k", "k"},
    {"anout k", "k.anim"},
    {"coords k", "k"},
    {"save \"k%d\"", "k0", kLink, "HVA = 1;graph matrix"},
    {"osave k", "k", kLink, "HVA = 1;graph matrix"},
    {"coords k", "k", kLink, "HVA = 1;graph matrix"},
    {"zoo movie k", "k", kOther, "zoo init;zoo test"},
    {"sequence write k;clk write;sequence close", "k", kOther, kLattice},
    {"cat fix w", "op/003.txt", kOther, "cat fix n 3"},
    {"writhe > k", "k"},
    // Models and figures.
    {"export k", "k.obj"},
    {"export -mat k", "k.mtl"},
    {"objout k", "k.obj"},
    {"lobjout k", "k.obj"},
    {"delaunay objout k", "k.obj"},
    {"stlout k", "k.stl"},
    {"jvxout k", "k.jvx"},
    {"povray k", "k.pov"},
    {"dxf k", "k.dxf"},
    {"sdxf k", "k.dxf"},
    {"pdxf k", "k.dxf"},
    {"pfdxf k", "k.dxf"},
    {"pgdxf k", "k.dxf"},
    {"kpath k", "k"},
    {"vertex k", "k.vert"},
    {"sdl k", "k.sdl"},
    {"psdl k", "kD.sdl", kLink, "Debug = 1"},
    {"psdl k", "kM.sdl", kLink, "Debug = 1"},
    {"bssdl k", "k-b.sdl"},
    {"bssdl k", "k-s.sdl"},
    {"qmap bns k", "k.map"},
    {"qmap slabs k", "k.map"},
    {"mrcout k", "k.mrc", kLink, "mrcout -size 20"},
    {"mrcout k.pgm", "k.pgm", kLink, "mrcout -size 20"},
    {"voxel 12 1 1", "6"},
    {"ovoxel 4", "2"},
    {"psout k", "k.eps"},
    {"psout k", "k.eps", kLink, "psmode = 40"},
    {"psout k", "k.eps", kLink, "psoption frame circle"},
    {"mode cb;psout k", "k.eps", kLink, "psoption frame circle"},
    {"nload new;nload 3 1", "a.eps"},
    {"pdfout k", "k.pdf"},
    {"mf 65 k w", "k.mf"},
    {"ssave k", "k.4ds", kOther, "spin"},
    {"spsdl k", "k.sdl", kOther, "spin"},
    {"spdxf k", "k.dxf", kOther, "spin;Debug = 1"},
    {"spface k", "k.dxf", kOther, "spin;Debug = 1"},
    // Measures and records.
    {"crossing k", "k.txt"},
    {"dowker k", "k"},
    {"gauss k", "k"},
    {"lnknum k", "k"},
    {"homfly k", "k", kLink, "homfly legacy"},
    {"alex id k", "k"},
    {"alex scratch k;det", "k-A.txt"},
    {"stats pierce 6 k", "k"},
    {"snaff k 2 1", "k.ppm"},
    {"rmass write", "brmasses.txt"},
    {"map csvout k", "k.csv"},
    {"map imgout k", "k.ppm"},
    {"sound k 0.1", "k.wav", kLink, "sound format wav"},
    {"data open k;data;data close", "k", kOther, "data format /#"},
    {"dowker open k;dowker;dowker close", "dowker_k.txt", kOther},
    {"clk vxinfo k", "k", kOther, kLattice},
    {"clk recombo stats open k;clk recombo stats close", "k", kOther, kLattice},
    {"ldna write k", "k.txt", kOther, "ldna 20000"},
    {"ldna fopen k;ldna 20000;ldna fclose", "k.csv", kOther},
    // The rest.
    {"braid -tex k m ab", "k.tex", kOther},
    {"lsys save k", "k.vxc", kOther, kLsystem},
    {"lsys rules k", "k.vxc", kOther, kLsystem},
    {"entangling -pinfo k", "k", kOther},
    {"teximage write", "a.ppm", kOther, "teximage new 5 5"},
    {"lua . fprintfVX ('k', 'a text')", "k", kOther},
    {"test cell k 1", "k.eobj"},
    {"test save", "test-knot.dat", kOther},
    {"test icos 1", "vert.tmp", kOther},
    {"test icos 1", "face.tmp", kOther},
    {"eqclass save op", "op/0.news", kOther, kLattice + ";eqclass init;eqclass locexp"},
    {"test lzw", "c-test.dat", kOther},
    {"pot init;line 0 0 0;pot add a b;line 9 0 0;pot add a b;pot copy;pot finish", "_tmp.txt", kOther},
    {"test data k;test data run 1;test data close", "k.csv", kOther},
};

// Short and unlike any output, so that both its content and its length show whether a file was
// replaced.
const std::string kOld = "the work of a week\n";

/// Whether an answer speaks of the file in another way than to refuse it.
bool tells_of_success(const std::string& answer, const std::string& file) {
  // Looks for the name with the closing quote behind it. "written to file `k.map'" counts as
  // success, while a line that begins with "*** " or "can't", or says that the file already
  // exists, doesn't.
  for (const std::string& line : string_split(answer, "\n"))
    if (line.find(file + "'") != line.npos && !line.starts_with("*** ") && !line.starts_with("can't") &&
        line.find("already exists") == line.npos)
      return true;
  return false;
}

// Runs the test below once for each row of the table.
class Writers : public Session, public ::testing::WithParamInterface<Writer> {
 protected:
  /// The file and the answer, after the writer's line in this state.
  static std::pair<std::string, std::string> write_over_old_file(const std::string& state) {
    const Writer& writer = GetParam();
    write_file(writer.file, kOld);
    // Every attempt starts from the same visible trefoil. `state` comes last so that it can
    // override `noclobber` and the link.
    type("noclobber = 0;show all;" + kTrefoil + ";" + state);
    const std::string answer = type(writer.line);
    return {read_file(writer.file), answer};
  }
};

// First gets a good file as a measure, then makes the same command fail in several ways: by
// `noclobber`, by an interrupt, and by a link with nothing to show. After each, the old file must
// be whole or a real new one must be in its place.
TEST_P(Writers, KeepAGoodFile) {
  const Writer& writer = GetParam();
  // Some rows write into this folder.
  fs::create_directory("op");
  type(kTrefoil + "\n" + writer.before);
  const auto [good, said] = write_over_old_file("nop");
  // If the command writes nothing even under good conditions, the checks below would prove
  // nothing.
  ASSERT_NE(good, kOld) << said;

  const auto [kept, refusal] = write_over_old_file("noclobber = 1");
  EXPECT_EQ(kept, kOld);
  EXPECT_NE(refusal.find("already exists"), refusal.npos) << refusal;
  EXPECT_FALSE(tells_of_success(refusal, writer.file)) << refusal;

  if (writer.line.find(';') == std::string::npos) {  // else it opens a record, which grows
    // The attempt before has left `noclobber` at 1, which would refuse the command before the
    // interrupt could matter.
    type("noclobber = 0");
    write_file(writer.file, kOld);
    // Raised in advance, so the command meets it at its first look.
    request_user_interrupt();
    {
      const OutputCapture unheard;
      execute_command(writer.line);
    }
    // Otherwise the request would still be pending for the commands that follow.
    clear_user_interrupt();
    const std::string left = read_file(writer.file);
    // A command that doesn't look for interrupts may finish its file, and that is fine; what must
    // not be left is a fragment. Half the length of the good file is the limit.
    EXPECT_TRUE(left == kOld || left.size() >= good.size() / 2) << "half a file";
  }
  if (writer.source != kLink) return;

  for (const std::string state : {"delete all", "hide 0", "mode l", "mode l;hide 0"}) {
    const auto [content, answer] = write_over_old_file(state);
    // Either the writer declined, and then it has to say something that isn't a claim of success,
    // or it wrote a file of a reasonable length. The latter can't be right for an empty link.
    if (content == kOld) {
      EXPECT_TRUE(!answer.empty() || writer.file == "k.mf") << state;  // `mf` passes over very short knots
      EXPECT_FALSE(tells_of_success(answer, writer.file)) << state << "\n" << answer;
    } else {  // it doesn't depend on what is shown
      EXPECT_NE(state, "delete all") << answer;
      EXPECT_GE(content.size(), good.size() / 2) << state << "\n" << answer;
    }
  }
  // Output that was given up must not leave its temporary file in the folder.
  for (const auto& entry : fs::directory_iterator(".")) EXPECT_FALSE(entry.path().string().starts_with("./.vortikal-"));
}
INSTANTIATE_TEST_SUITE_P(All, Writers, ::testing::ValuesIn(kWriters));

using WriterTable = Session;

// Guards the table against gaps: each command that isn't listed is run with the argument `k` in an
// empty folder, where any file that turns up must come from it.
TEST_F(WriterTable, HoldsEveryCommandThatTakesAFileName) {
  std::set<std::string> listed = {"exit",  "quit",   "nap",  "go", "ago",
                                  "until", "mangle", "mang", "cd"};  // not to be tried
  // The first word is the command. Without a blank, `find` returns the largest position and the
  // whole line is taken.
  for (const Writer& writer : kWriters) listed.insert(writer.line.substr(0, writer.line.find(' ')));
  listed.insert({"dtcode", "crossings", "lnknumber", "lnkn"});  // other names of some
  const SecureScope nothing_is_started(1);
  // The folder starts empty, since a leftover of another command would be blamed on the one being
  // tried.
  fs::create_directory("empty");
  fs::current_path("empty");
  for (const std::string& name : command_names()) {
    if (listed.contains(name)) continue;
    // A command may change anything, so each starts after a reset and with a new trefoil.
    type("reset\n" + kTrefoil + "\n" + name + " k");
    for (const auto& entry : fs::directory_iterator(".")) {
      // Doesn't end the test, so that one run names all commands that are missing from the table.
      ADD_FAILURE() << name << " has written " << entry.path();
      fs::remove_all(entry.path());
    }
  }
}

// Opens and closes records with nothing between, or asks for an output without content. Such a
// file should not even come into being, so the old one has to survive.
TEST_F(WriterTable, RecordsWithoutContentReplaceNothing) {
  const Writer cases[] = {{"ssave k", "k.4ds"},
                          {"Debug = 1;spface k", "k.dxf"},
                          {"sequence write k;sequence close", "k"},
                          {"ldna fopen k;ldna fclose", "k.csv"},
                          {"scenery save k", "k.eobj"},
                          {"vertex k 0", "k.vert"},
                          {"voxel 12 0 1", "6"},
                          {"torus 2 4;alex id k", "k"},
                          {"texture write;texture checker", "texture.ppm"}};
  for (const Writer& writer : cases) {
    write_file(writer.file, kOld);
    // The trefoil is typed first, so a row can replace it, as the one with `torus 2 4` does.
    type(kTrefoil + "\n" + writer.line);
    EXPECT_EQ(read_file(writer.file), kOld) << writer.line;
  }
}

// Compares the number of lines before and after hiding one component and then all; these formats
// have to stay the same.
TEST_F(WriterTable, SomeFilesHoldHiddenComponents) {
  const Writer cases[] = {{"bssdl k", "k-b.sdl"},         {"bssdl k", "k-s.sdl"},    {"lobjout k", "k.obj"},
                          {"delaunay objout k", "k.obj"}, {"qmap slabs k", "k.map"}, {"qmap bns k", "k.map"},
                          {"qmap span k", "k.map"},       {"qmap 414 k", "k.map"}};
  for (const Writer& writer : cases) {
    const auto lines = [&] {
      type(writer.line);
      const std::string text = read_file(writer.file);
      return std::ranges::count(text, '\n');
    };
    type("torus 2 4");
    const auto all = lines();
    // Two short or missing files would agree as well, so the output must first have some length.
    EXPECT_GT(all, 20) << writer.line;
    for (const char* hide : {"hide 1", "hide all"}) {
      type(hide);
      EXPECT_EQ(lines(), all) << hide << ";" << writer.line;
    }
  }
}

/// Pictures show the window, whatever is in it.
TEST(WritersOnScreen, KeepAGoodFile) {
  // These need a window or its contents. `before` is typed just ahead of the refusal and is still
  // in force for the second attempt.
  const Writer cases[] = {{"imgout k.png", "k.png"},
                          {"imgout depth k", "k.pgm"},
                          {"imtile k 1", "k.ppm"},
                          {"lximgout \"k%d\" 1 50", "k%d.png"},
                          {"panel psout k", "k.eps"},
                          {"panel colour k", "k.vxc"},
                          {"movie save k film", "k"},
                          {"scenery save k", "k.eobj"},
                          {"4dsm = 102;disp t", "spun-knot.ps", kOther, "spin"}};
  Screen screen;
  screen.type(kTrefoil + ";movie new film;movie add;scenery object eobj/rsphere");
  for (const Writer& writer : cases) {
    const std::string path = screen.folder() + "/" + writer.file;
    // The stream is a temporary and closes at the end of the statement, so the text is on the disk
    // before the command runs.
    std::ofstream(path) << kOld;
    const std::string refusal = screen.type(writer.before + "\nnoclobber = 1\n" + writer.line);
    EXPECT_EQ(fs::file_size(path), kOld.size()) << writer.line;
    EXPECT_FALSE(tells_of_success(refusal, writer.file)) << refusal;
    const std::string answer = screen.type("noclobber = 0\n" + writer.line);
    // The old text has 19 bytes, so more than 38 can't be the old file, nor one with a little
    // added.
    EXPECT_GT(fs::file_size(path), 2 * kOld.size()) << writer.line << "\n" << answer;
  }
}

/// Models hold whole tubes, and nothing comes in from a redraw.
TEST(WritersOnScreen, WriteTheSameWhateverTheViewDoes) {
  Screen screen;
  screen.type(kTrefoil);
  // Types the writer's line and counts the lines of its file; a missing file counts as 0.
  const auto lines_of = [&](const Writer& writer) {
    screen.type(writer.line);
    const std::string text = read_whole_file(screen.folder() + "/" + writer.file).value_or("");
    return std::count(text.begin(), text.end(), '\n');
  };
  const std::string_view of_tubes[] = {".obj", ".stl", ".jvx"},
                         others[] = {".pov", ".dxf", ".vert", ".sdl", ".map", ".eps"};
  for (const Writer& writer : kWriters) {
    const std::string extension = fs::path(writer.file).extension();
    // The extension occurs once at most in the list, so the count serves as a truth value.
    const bool whole_tubes = std::ranges::count(of_tubes, extension);
    // Leaves out rows that need preparation, which would disturb the rows after them, and formats
    // in neither list.
    if (!writer.before.empty() || !(whole_tubes || std::ranges::count(others, extension))) continue;
    // The measure for this writer, taken before the view is changed.
    const auto alone = lines_of(writer);
    std::vector<std::string> states = {"show ~axes;"};  // a redraw is due
    // These change what part of the tube is drawn, which just the formats of whole tubes have to
    // ignore.
    if (whole_tubes) states.insert(states.end(), {"cbc on;", "cbc off;head 10;"});
    for (const std::string& state : states)
      EXPECT_EQ(lines_of({state + writer.line, writer.file}), alone) << state << writer.line;
    // Undoes `head 10`, so that the next writer starts from the full view.
    screen.type("head off");
  }

  // Surfaces are those of the view, also where a component has a look of its own.
  const Writer surface{"pfdxf k", "k.dxf"};
  const auto tube = lines_of(surface);
  screen.type("mode c 0");
  // Cylinders need fewer faces than the smooth tube, so a smaller file shows that the component's
  // own mode was followed.
  EXPECT_LT(lines_of(surface), tube);
  for (const char* command : {"export k", "objout k", "stlout k", "povray k", "sdl k"})
    EXPECT_NE(screen.type(command).find("doesn't look like in the view"), std::string::npos) << command;
  for (const std::string command : {"export k", "psout k"}) {
    // `dfunc normal` comes first because the round before has ended with the symmetry switched on.
    // The next line likewise takes back the mirroring before it asks for copies.
    EXPECT_NE(screen.type("dfunc normal;nonprop -1 1 1;" + command).find("the mirror image"), std::string::npos);
    EXPECT_NE(screen.type("nonprop 1 1 1;dfunc symmetry 3;" + command).find("shows copies"), std::string::npos);
  }
}

}  // namespace

// Checks the warning both ways: it has to come when rounding the corners changes the knot and must
// stay away when the knot is kept. What counts is the curve that each format uses, so one link can
// be fine for `stlout` and not for `export` or `dxf`.
TEST_F(WriterTable, TellsWhenRoundCornersShowAnotherKnot) {
  for (const char* command : {"psout k", "stlout k", "export k", "mode cb;export k"}) {
    // Loaded anew in each round, as `refine` has changed the link.
    type("load ms/8.9");  // rounded it is 6.2
    EXPECT_NE(type(command).find("shows another knot"), std::string::npos) << command;
    // Shorter edges keep the rounded curve closer to the polygon, so the knot survives and the
    // warning has to go.
    type("refine 2");
    EXPECT_EQ(type(command).find("shows another knot"), std::string::npos) << command;
  }
  type("mode s;load ms/10.165");  // with three steps for a corner it stays, with the four of a mesh it's 7.6
  EXPECT_EQ(type("stlout k").find("shows another knot"), std::string::npos);
  EXPECT_NE(type("export k").find("shows another knot"), std::string::npos);
  type("load ms/5.1");  // the tube keeps it, a spline with its rings as control points is a trefoil
  EXPECT_EQ(type("stlout k").find("shows another knot"), std::string::npos);
  EXPECT_NE(type("dxf k").find("shows another knot"), std::string::npos);
  type("torus 2 3;duplicate");  // copies that lie on each other stay so
  EXPECT_EQ(type("stlout k").find("shows another knot"), std::string::npos);
  type("load ms/8.9;duplicate");
  // Copies on each other must not hide a change that each of them undergoes by itself.
  EXPECT_NE(type("stlout k").find("shows another knot"), std::string::npos);
}

}  // namespace vortikal
