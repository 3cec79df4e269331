/*
 * Checks the Gauss and Dowker-Thistlethwaite codes of known knots against an independent program.
 * A knot is built by commands or from a grid diagram, its Gauss code is turned into the input of
 * libhomfly, and the polynomial that comes back must be the published one. The Dowker code is then
 * compared with the Gauss code passage by passage. Further tests do the same through the
 * projections of a screen, where some views must be refused, and follow the codes into their
 * files.
 */
#include <algorithm>
#include <cstring>
#include <fstream>
#include <iterator>
#include <set>
#include <sstream>

#include <dlfcn.h>

#include "core/link.h"
#include "support/screen.h"
#include "support/session.h"

namespace vortikal {

/// The HOMFLY-PT polynomial of a link, which Debian's libhomfly computes from the text of our command `gauss`.
std::string polynomial_of(const std::string& gauss_code) {
  // The library is looked up once, at run time, so building the tests does not need it. If it is
  // missing, the text returned below equals no polynomial and the comparisons fail with a readable
  // reason.
  static auto* const homfly_str =
      reinterpret_cast<char* (*)(char*)>(::dlsym(::dlopen("libhomfly.so.0", RTLD_NOW), "homfly_str"));
  if (!homfly_str) return "libhomfly0 is not installed";
  std::istringstream components(gauss_code);
  std::string passages, hands, text;
  int strings = 0;
  // Turns each component into its number of passages, followed by a crossing and 1 or -1 for each
  // passage. Crossings count from 1 in our code and from 0 there. The loop `a1+b1+` gives " 2 0 1
  // 0 -1", and with one string and the hand " 0 1" the whole text is "1 2 0 1 0 -1 0 1".
  for (std::string component; std::getline(components, component, '|'); ++strings) {
    std::istringstream items(component);
    int count = 0;
    std::string list;
    char strand, sign;
    for (int id; items >> strand >> id >> sign; ++count) {
      list += " " + std::to_string(id - 1) + (strand == 'a' ? " 1" : " -1");
      // Each crossing is passed twice but has one sign, so it is noted on the `a` passage alone.
      if (strand == 'a') hands += " " + std::to_string(id - 1) + (sign == '+' ? " 1" : " -1");
    }
    passages += " " + std::to_string(count) + list;
  }
  text = std::to_string(strings) + passages + hands;
  const std::string answer = homfly_str(text.data());
  return answer.substr(answer.find_first_not_of(' '));
}

struct KnotCase {
  const char* name;
  const char* lines;              ///< commands that build it, or
  // Column i runs from row starts[i] to row ends[i]. Both lists hold each row once, and no column
  // starts and ends in the same row. An empty `starts` means that `lines` builds the knot.
  std::vector<int> starts, ends;  ///< the vertical strands of a grid diagram
  const char* polynomial;         ///< as published, in the variables L and M
};
// GoogleTest prints a parameter with this operator when a test fails.
std::ostream& operator<<(std::ostream& out, const KnotCase& c) {
  return out << c.name;
}

class KnotCodes : public Session, public ::testing::WithParamInterface<KnotCase> {
 protected:
  /// Whole-number beads: vertical strands lie over horizontal ones, and meet them at beads.
  static void build_grid(const std::vector<int>& starts, const std::vector<int>& ends) {
    // Follows the knot from column 0 until it comes back there, so the grid must describe one
    // closed strand. For starts {3, 2, 1, 0, 4} and ends {0, 4, 3, 2, 1} the columns are taken in
    // the order 0, 3, 1, 4, 2.
    const int n = int(starts.size());
    std::vector<Vector3> points;
    int column = 0;
    do {
      const int from = starts[column], to = ends[column];
      for (int row = from; row != to; row += to > from ? 1 : -1) points.push_back({double(column), double(row), 1});
      // The corner gets two beads, this one at height 1 and the next at height 0, so the strand
      // goes down before it turns sideways.
      points.push_back({double(column), double(to), 1});
      // Finds the column that starts in the row just reached. It must exist, because `next` is
      // used as an index afterwards.
      int next = 0;
      while (next < n && starts[next] != to) ++next;
      for (int i = column; i != next; i += next > column ? 1 : -1) points.push_back({double(i), double(to), 0});
      points.push_back({double(next), double(to), 0});
      column = next;
    } while (column != 0);
    ASSERT_TRUE(append_component(points, true));
  }
};

TEST_P(KnotCodes, AreReadBackByAnotherProgram) {
  const KnotCase& knot = GetParam();
  if (knot.starts.empty())
    type(knot.lines);
  else
    build_grid(knot.starts, knot.ends);
  const std::string code = type("gauss");
  EXPECT_EQ(polynomial_of(code), knot.polynomial) << code;
  // Another direction changes the diagram and its code, but not the knot, so the polynomial must
  // stay.
  type("project 3 5 7");
  EXPECT_EQ(polynomial_of(type("gauss")), knot.polynomial);

  // The DT code tells for every odd passage which even one meets it, and whether that one lies below.
  std::vector<std::string> passages;
  std::string dt_code = type("dowker");
  // The bars between components would stop the reading of numbers.
  std::ranges::replace(dt_code, '|', ' ');
  std::istringstream gauss(type("gauss")), dowker(dt_code);
  // For a link only the even numbers are checked: each from 2 to twice the number of crossings
  // must occur once, and nothing else. Erasing them one by one finds gaps, and what remains at the
  // end is foreign.
  if (link.component_count > 1) {
    std::set<int> partners;
    for (int partner; dowker >> partner;) partners.insert(std::abs(partner));
    for (int even = 2; even <= 2 * std::stoi(type("xing")); even += 2) EXPECT_TRUE(partners.erase(even)) << dt_code;
    EXPECT_TRUE(partners.empty()) << dt_code;
    return;
  }
  char strand, sign;
  for (int id; gauss >> strand >> id >> sign;) passages.push_back(strand + std::to_string(id));
  std::size_t odd = 0;
  // The numbers belong to passages 1, 3, 5 and so on, which have the indices 0, 2, 4. In the code
  // 4 6 2, passage 1 meets 4, 3 meets 6 and 5 meets 2. Both passages must name the same crossing,
  // and a negative number means that the odd one is an `a` passage.
  for (int partner; dowker >> partner; odd += 2) {
    const std::string &here = passages.at(odd), &there = passages.at(std::abs(partner) - 1);
    EXPECT_EQ(here.substr(1), there.substr(1));
    EXPECT_EQ(here[0], partner < 0 ? 'a' : 'b');
  }
  // Each number accounts for two passages, so a code that is too short fails here.
  EXPECT_EQ(odd, passages.size());
}

// The trefoil occurs in both hands: the torus knot has positive powers of L and the grid the same
// ones negated. A code that loses the hand cannot satisfy both.
INSTANTIATE_TEST_SUITE_P(
    Published, KnotCodes,
    ::testing::Values(
        KnotCase{"torus knot 2 3", "torus 2 3", {}, {}, "- 2L^2 - L^4 + M^2L^2"},
        KnotCase{"torus knot 3 4",
                 "torus 3 4 200",
                 {},
                 {},
                 "- 5L^6 - 5L^8 - L^10 + 10M^2L^6 + 5M^2L^8 - 6M^4L^6 - M^4L^8 + M^6L^6"},
        KnotCase{"strands over each other but for rounding",
                 "torus 2 3 50\nwall = on\nwalvalue = 0\nago 1",
                 {},
                 {},
                 "- 2L^2 - L^4 + M^2L^2"},
        KnotCase{"Hopf link", "torus 2 2", {}, {}, "M^-1L + M^-1L^3 - ML"},
        KnotCase{"3_1 on a grid", "", {3, 2, 1, 0, 4}, {0, 4, 3, 2, 1}, "- L^-4 - 2L^-2 + M^2L^-2"},
        KnotCase{"4_1 on a grid", "", {5, 2, 1, 3, 4, 0}, {1, 0, 4, 5, 2, 3}, "- L^-2 - 1 - L^2 + M^2"},
        KnotCase{"5_1 on a grid",
                 "",
                 {5, 3, 4, 6, 0, 1, 2},
                 {0, 1, 2, 3, 4, 5, 6},
                 "3L^4 + 2L^6 - 4M^2L^4 - M^2L^6 + M^4L^4"},
        KnotCase{
            "5_2 on a grid", "", {4, 2, 3, 5, 6, 0, 1}, {0, 6, 1, 2, 4, 3, 5}, "- L^2 + L^4 + L^6 + M^2L^2 - M^2L^4"}));

// A projection that mixed up left and right would turn L^2 into L^-2, which the trefoil shows
// because it differs from its mirror image.
TEST(KnotCodesOnScreen, DontMirrorTheKnotInAnyProjection) {
  Screen screen;
  screen.type("torus 2 3\nrotate x 30\nrotate y 50");
  for (const char* projection : {"x", "y", "z", "view", "test"}) {
    EXPECT_EQ(screen.type(std::string("dowker -projection ") + projection),
              std::string("current xing projection is: ") + projection + "\n");
    EXPECT_EQ(polynomial_of(screen.type("gauss")), "- 2L^2 - L^4 + M^2L^2") << projection;
    if (projection != std::string("view")) continue;
    std::istringstream crossings(screen.type("crossing"));
    std::string line;
    std::getline(crossings, line);  // the numbers of beads and components
    double number[7];
    for (double& n : number) crossings >> n;
    EXPECT_GT(number[6], 50) << "in pixels";
  }
}

// All views are set on one screen in turn, so each line starts from what the ones before it left.
// An empty `refused` means that the view must still give the trefoil. Stretching by -1 along one
// axis mirrors the link, along two axes it only turns it.
TEST(KnotCodesOnScreen, AreRefusedWhereTheViewShowsAnotherLink) {
  Screen screen;
  screen.type("torus 2 3\ndowker proj view");
  const struct {
    const char *lines, *refused;
  } views[] = {{"perspective 30 1e-16 100", ""},
               {"nonprop 1 1 0", "the view shows the link too flat or too small"},
               {"nonprop 1 1 1e-14\nrotate x 40", "the view shows the link too flat or too small"},
               {"nonprop 1 -1 1", "the view shows the mirror image of the link"},
               {"nonprop -1 -1 1", ""},
               {"vscale = 1.2", "part of the link lies behind the eye"}};
  for (const auto& [lines, refused] : views) {
    screen.type(lines);
    const std::string code = screen.type("gauss");
    if (*refused)
      EXPECT_EQ(code.substr(0, 4 + std::strlen(refused)), "*** " + std::string(refused)) << lines;
    else
      EXPECT_EQ(polynomial_of(code), "- 2L^2 - L^4 + M^2L^2") << lines;
  }
}

// The text on the screen asks for the Dowker code whenever a picture is drawn. Only the code of
// the typed `dowker` may reach the open file, hence one line after five pictures.
TEST(KnotCodesOnScreen, OfAFrameGoIntoNoFile) {
  Screen screen;
  screen.type("torus 2 3\ntxt on\ntxt 20 20 x\ntxt set dowker\ndowker open f");
  for (const char* line : {"vscale = 0.2", "scale 2", "dowker", "vscale = 0.3", "dowker close"}) {
    screen.type(line);
    screen.picture();
  }
  std::ifstream codes(screen.folder() + "/dowker_f.txt");
  EXPECT_EQ(std::count(std::istreambuf_iterator<char>(codes), {}, '\n'), 1);
}

class CodeFiles : public Session {};

// The first `dowker` comes before the file is opened and is not counted. Of the three after it,
// the last has 4 crossings with 2 allowed and is refused, so 2 of 3 are written, or 66.7%. The
// convention `-` turns the usual -4 -6 -2 of the trefoil into 4 6 2.
TEST_F(CodeFiles, GetOneLineForEachCode) {
  type("torus 2 3\ndowker\ndowker -open t\ndowker -convention -\ndowker\ndowker -convention +\ntorus 2 4\ndowker");
  type("dowker -maxxings 2");
  EXPECT_EQ(type("dowker"), "*** number of crossings (4) exceeds maximum allowed (2)\n");
  EXPECT_EQ(type("dowker -close"),
            "wrote dowker / length / orientation to files `dowker_t.txt' / `crossings_t.txt' / `orient_t.txt'\n"
            "DTC/ECG number of xings limit was 2, wrote 2 of 3 codes calculated (66.7%)\n");
  // With the limit still at 2, the trefoils below would be refused.
  type("dowker -maxxings 1555111987");
  EXPECT_EQ(read_file("dowker_t.txt"), "4 6 2 \n-8 -6 |-2 -4 \n");
  EXPECT_EQ(read_file("crossings_t.txt"), "3 4 \n");
  EXPECT_EQ(read_file("orient_t.txt"), "-1 -1 -1 \n-1 -1 -1 -1 \n");
  // A plain ring has no crossings and hence no code. With `noblank` on, the file gets a single
  // loop, `a1+b1+`, instead.
  type("unknot 10\ngauss -noblank 1\ngauss -open u\ngauss\ngauss -close\ngauss -noblank 0");
  EXPECT_EQ(read_file("u.egc"), "a1+b1+\n");
  type("torus 2 3\ngauss -noblank x");
  EXPECT_EQ(type("dowker"), "-4 -6 -2 \n");
  // The letters stand for half of each number without its sign: 4, 6, 2 become B, C, A.
  type("torus 2 3\ndowker -alpha 1\ndowker code.txt\ndowker -alpha 0");
  EXPECT_EQ(read_file("code.txt"), "80 1\nfound 3 crossings using `z' projection\nBCA\n");
}

}  // namespace vortikal
