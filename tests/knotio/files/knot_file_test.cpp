/*
 * Exercises the binary knot format through the program's own commands. A link is built in the
 * global scene, saved, wiped and loaded again, or sections are put together by hand as strings and
 * given to the loader. Link, parameters, view and switches are globals, so what one load leaves is
 * there for the next command. Results are read from those globals, from the saved bytes or from
 * the text a command prints. The later tests feed broken files and files that carry commands, and
 * ask what remains of the link that was there.
 */
#include <cmath>
#include <cstring>

#include "command/command.h"
#include "command/meta.h"
#include "core/bytes.h"
#include "core/link.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/program.h"
#include "dynamics/relax/masses.h"
#include "knotio/files/read_knot.h"
#include "knotio/objects/scene.h"
#include "knotio/objects/sections.h"
#include "knotio/objects/snapshots.h"
#include "render/appearance/component_colours.h"
#include "render/camera/camera.h"
#include "scenery/objects/blocks.h"
#include "support/session.h"

namespace vortikal {
namespace {

const std::string kHeader = "Vortikal 1.0  \f\n";

// Four bytes, highest first: word(9) gives 0 0 0 9. Lengths, flags and counts in a file all have
// this form.
std::string word(std::uint32_t value) {
  ByteWriter out;
  out.write_unsigned_be(value);
  return out.release();
}
// The length counts the payload alone, neither the tag nor itself. Nine floats under LOCF make 36
// bytes of payload and 44 in all.
std::string section(const std::string& tag, const std::string& payload) {
  return tag + word(std::uint32_t(payload.size())) + payload;
}
std::string floats(std::initializer_list<float> values) {
  ByteWriter out;
  for (float x : values) out.write_float_be(x);
  return out.release();
}
// It has no endf, so that tests can put further sections behind it; loaded by itself it counts as
// cut off. Without an Attr word the component is closed, hence "3c".
const std::string kTriangle = "comp" + section("LOCF", floats({0, 0, 0, 1, 0, 0, 0, 1, 0}));

class KnotFile : public Session {
 protected:
  // The view is global, and tests here write to its matrix directly or load a VIEW section.
  // Clearing it keeps a rotation from reaching the next test.
  ~KnotFile() override { view.rotation_matrix = {}; }
  // One entry for each component, joined by colons. The number counts edges, not beads: three
  // beads give "3c" when closed but "2o" when open.
  static std::string configuration() { return knot_from_scene().describeFilaments(); }
  /// What the loading of a file with these sections prints.
  std::string load(const std::string& sections, const std::string& option = "") {
    // The header goes in front here, so callers pass only what follows it. The file x.k stays on
    // disk, and one test makes its own command line load it again.
    write_file("x.k", kHeader + sections);
    return type("load " + option + " x.k");
  }
  /// Whether the link is one that every module can work on.
  static void expect_sound_link() {
    // An ASSERT leaves only this function, not the test that called it. A caller that loops has to
    // ask HasFatalFailure itself.
    int next = 0;
    for (int k = 0; k < link.component_count; ++k) {
      const ComponentRecord& c = link.component[k];
      // Components must fill the bead arrays without gap or overlap: each starts right after the
      // last bead of the one before, and none is empty.
      ASSERT_EQ(c.first, next);
      ASSERT_GE(c.last, c.first);
      next = c.last + 1;
      for (int b = c.first; b <= c.last; ++b) {
        // The neighbours form a ring even in an open component, so the last bead points back to
        // the first. For beads 3 to 5 the successors are 4, 5 and 3.
        ASSERT_EQ(link.next[b], b == c.last ? c.first : b + 1);
        ASSERT_EQ(link.prev[link.next[b]], b);
        // One NaN or infinite coordinate makes the length not finite, so a single check covers all
        // three.
        ASSERT_TRUE(std::isfinite(vec_length(link.position[b])));
      }
    }
    // The counts are held twice, in the link and in the parameters, and both must agree with what
    // the components add up to.
    ASSERT_EQ(next, link.bead_count);
    ASSERT_EQ(par.nbeads, link.bead_count);
    ASSERT_EQ(par.ncomps, link.component_count);
  }
};

TEST_F(KnotFile, BringsBackEverythingToTheLastBit) {
  // Five closed beads and seven open ones, twelve in all. Random coordinates use the whole
  // mantissa, so any loss of precision on the way would show.
  for (int n : {5, 7}) {
    std::vector<Vector3> points;
    for (int i = 0; i < n; ++i) points.push_back({random_gaussian(), random_gaussian(), random_gaussian()});
    append_component(points, n == 5);
  }
  type("sview=3;scmode=4;itw=on;itsave=on;svdate=on;scale=2.5;try=-0.75;open 0;glue f0 l1;iteration=77");
  // Radii and masses are written only while these switches are on; the second save below shows the
  // messages that come when they are off.
  component_radii = mass_switches.save = true;
  link.name = "a pair\nof two";
  meta_set("CreationDate", "today");
  meta_set("empty", "");
  link.component[1].name = "seven";
  link.component[1].radius = 0.25;
  link.component[1].twist = -1.5;
  link.component[1].green = 0.125;
  link.rmass.change()[3] = 0;
  link.numerator = 40000, link.denominator = 7;
  view.rotation_matrix[4] = 0.3;
  // Copies are needed because the link and the meta data are wiped before the load, and the
  // comparison would otherwise have nothing to hold against.
  const LinkModel old = link;
  const MetaList meta = scene_meta;

  // The locd format stores doubles, which is why the positions can be compared for equality
  // further down.
  EXPECT_EQ(type("save a.k locd"), "link saved to `a.k'\n");
  // With the switches off again, the load must still bring in radii and masses and say how to use
  // them, and the next save must say that it left them out.
  component_radii = mass_switches.save = false;
  type("delete all;reset;meta -init");
  view.rotation_matrix = {};
  EXPECT_EQ(type("load a.k"),
            "link loaded from `a.k'\na pair\nof two\nRational knot with fraction 40000/7.\n"
            "The components have radii of their own: `mcyl on' shows them and keeps them for `save'.\n"
            "The beads have masses: `rmass on' uses them, `rmass save 1' keeps them for `save'.\n");
  EXPECT_EQ(type("save b.k"),
            "link saved to `b.k'\nThe radii of the components were not saved: that needs `mcyl on'.\n"
            "The masses of the beads were not saved: that needs `rmass save 1'.\n");

  ASSERT_EQ(link.bead_count, 12);
  for (int b = 0; b < 12; ++b) {
    EXPECT_EQ(link.position[b], old.position[b]);
    EXPECT_EQ(link.rmass[b], old.rmass[b]);
    EXPECT_EQ(link.cluster[b], old.cluster[b]);
  }
  for (int k = 0; k < 2; ++k) {
    EXPECT_EQ(link.component[k].closed, old.component[k].closed);
    EXPECT_EQ(link.component[k].name, old.component[k].name);
    // Radius and colour are compared only to the precision of a float, unlike twist and positions.
    EXPECT_FLOAT_EQ(link.component[k].radius, old.component[k].radius);
    EXPECT_EQ(link.component[k].twist, old.component[k].twist);
    EXPECT_FLOAT_EQ(link.component[k].green, old.component[k].green);
  }
  EXPECT_EQ(link.cluster_count, 1);
  EXPECT_EQ(link.denominator, 7);
  EXPECT_EQ(scene_meta, meta);
  EXPECT_EQ(view.rotation_matrix[4], 0.3);
  EXPECT_EQ(par.vscale, 2.5);
  EXPECT_EQ(par.try_, -0.75);
  EXPECT_EQ(par.iteration, 77);
  EXPECT_EQ(par.itw, 1);
}

// Compares the file byte for byte, so a section written without need fails here. The open
// component carries an Attr word of 0, which is a value and not a length, and the file ends in
// endf with four line breaks.
TEST_F(KnotFile, HoldsJustTheSectionsThatAreNeeded) {
  append_component({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, false);
  link.name.clear();
  type("meta -init;save a.k");
  const std::string points = floats({0, 0, 0, 1, 0, 0, 0, 1, 0});
  EXPECT_EQ(read_file("a.k"), kHeader + "compAttr" + word(0) + section("LOCF", points) + "endf\n\n\n\n");
}

TEST_F(KnotFile, SectionsStandInTheirOrder) {
  block_add({"wall", kOrigin, {1, 1, 1}, {}});
  type("celt box 1 1 1\nitsave=on;svdate=on;sview=1;rmass save on\nsave a.k\nrmass save off\nload 3.1");
  const std::string file = read_file("a.k");
  std::size_t at = 0;
  // Every search starts where the previous tag was found. A tag that stands too early is therefore
  // not found again, and the test fails with its name.
  for (const char* tag : {"VIEW", "Iter", "Date", "BLOK", "comp", "CELT", "MASS", "endf"})
    ASSERT_NE(at = file.find(tag, at), file.npos) << tag;
}

TEST_F(KnotFile, FittingAtTheLoadIsThatOfFitto) {
  type("afflag=1;afsize=4");
  load(kTriangle + "endf");
  // The triangle spans 0 to 1 in x and y. Centred on 0.5 and stretched from -4 to 4, bead 1 at (1,
  // 0) goes to (0.5 * 8, -0.5 * 8) = (4, -4).
  EXPECT_EQ(link.position[1], (Vector3{4, -4, 0}));
}

TEST_F(KnotFile, CoordinateFormatsAreAsExactAsTheyPromise) {
  std::vector<Vector3> points;
  for (int i = 0; i < 1000; ++i) {
    // x runs from -17 to 23, which gives the size of 40 used for locs. The largest step along one
    // axis is in y, about 24 * 2 pi / 1000 = 0.151, just under the 0.16 used for locc.
    const double t = 2 * kPi * i / 1000;
    points.push_back({std::cos(t) * 20 + 3, std::sin(3 * t) * 8, std::cos(2 * t)});
  }
  append_component(points, true);
  // The largest error: half of what a float, a 64000th of the size or a 125th of the longest step can tell apart.
  const std::pair<const char*, double> formats[] = {
      {"locd", 0}, {"locf", 1e-6}, {"locs", 40.0 / 64000 / 2}, {"locc", 0.16 / 125}};
  for (const auto& [format, most] : formats) {
    type(std::string("save a.k ") + format + "\nload a.k");
    ASSERT_EQ(link.bead_count, 1000);
    double worst = 0;
    for (int b = 0; b < 1000; ++b) {
      const Vector3 d = vec_abs(link.position[b] - points[b]);
      worst = std::max({worst, d.x, d.y, d.z});
    }
    // The factor leaves room for rounding in the arithmetic, but for locd the bound stays 0, so
    // doubles must come back exactly.
    EXPECT_LE(worst, most * 1.001) << format;
    // The load has left rounded points in the link. Without the exact ones back in place, the next
    // format would be charged with the errors of this one.
    std::copy(points.begin(), points.end(), link.position.begin());
  }
  type("save a.k loci\nload a.k");
  // The first point, at t = 0, is whole already, so whole-number coordinates must leave it as it
  // is.
  EXPECT_EQ(link.position[0], (Vector3{23, 0, 1}));

  // Each change defeats plain floats: near 1e9 they lie 64 apart, so steps of 1 and 2 would
  // vanish, 1e45 is above their range and 1e-80 below it.
  for (const std::string change : {"translate 1e9 0 0", "scale 1e45", "scale 1e-80"})
    for (const std::string format : {"locf", "locs", "locc"}) {
      clear_link();
      append_component({{1, 2, 3}, {2, 2, 3}, {2, 4, 3}}, false);
      type(change);
      // The edges are 1 and 2 long, so the ratio is 0.5. It does not depend on place or size,
      // which lets the file hold the link moved or scaled as long as the shape survives.
      const auto aspect = [] {
        return vec_dist(link.position[0], link.position[1]) / vec_dist(link.position[1], link.position[2]);
      };
      const double before = aspect();
      type("save a.k " + format + ";load a.k");
      EXPECT_NEAR(aspect(), before, 0.01) << change << " " << format;
    }
  // A mass beyond the range of a float must not spoil the value of its neighbour. The switch is
  // turned off at the end because it is global.
  type("rmass save 1;rmass 0 1e50;rmass 1 -2;save a.k;load a.k;rmass save 0");
  EXPECT_EQ(link.rmass[1], -2);
}

TEST_F(KnotFile, ColoursComeBackWhateverIsShown) {
  type("load 6.3.2;colour 0 red;colour 2 red;save a.k;save a.vect");
  for (const std::string mode : {"s", "c", "x", "V", "b", "l", "p", "f"})
    for (const std::string name : {"a.k", "a.vect"}) {
      // The mode is set before the load, and the second save must equal the first file byte for
      // byte, whichever mode was showing.
      type("reset;mode " + mode + ";load " + name + ";save again" + name);
      EXPECT_EQ(read_file("again" + name), read_file(name)) << mode;
    }
}

TEST_F(KnotFile, ColoursEndWithTheLinkOfTheirFile) {
  type("load 4.1;colour 0 red;save red.k;save red.vect;reset");
  type("load 6.3.2");
  // What the colour command prints for this link before any coloured file came in; the same text
  // is expected after the red link has been replaced.
  const std::string own = type("colour");
  for (const std::string name : {"red.k", "red.vect"}) {
    type("load " + name + "\nload 6.3.2");
    EXPECT_EQ(type("colour"), own) << name;
    // Undoing the load of 6.3.2 returns to the link from the file, and its red has to return with
    // it.
    EXPECT_EQ(type("undo\ncolour"), "colour 0 rgb:1.000000/0.000000/0.000000\n") << name;
    type("scale 2\nscmode = 2\nundo");  // which takes back the edit
    EXPECT_EQ(par.scmode, kHueRamp) << name;
    // A colour given by hand, unlike one from a file, belongs to the place and stays for the next
    // link.
    type("colour 0 blue;load 3.1");
    EXPECT_EQ(type("colour"), "colour 0 rgb:0.000000/0.000000/1.000000\n") << name;
    type("reset");
  }
}

/// A long section of a part that this program hasn't got; nothing once it has them all.
std::string section_of_others() {
  // The first tag on the list that the program has no handler for is used. With none left the
  // result is empty, which repeats the plain case.
  for (const char* tag : {"ATGC", "BLOK", "CBC1", "CELT", "DNAL", "THOL", "TRIA", "WORM"})
    if (!find_knot_section(tag)) return section(tag, std::string(1'100'000, 'x'));
  return "";
}

TEST_F(KnotFile, SkipsWhatItDoesNotKnowByTheLettersOfTheTag) {
  // The case of the first two letters tells how much to skip. With a small first letter the tag
  // stands alone, with a small second letter one word follows, and otherwise a length and that
  // many bytes. The 99 after Xy12 is thus no length; read as one, it would swallow the triangle.
  const std::string known[] = {
      "", "xY12", "Xy12" + word(99), section("XY12", "anything"), section("XY12", ""), section_of_others()};
  for (const std::string& unknown : known) {
    EXPECT_EQ(load(unknown + kTriangle + unknown + "endf"), "knot loaded from `x.k'\n") << unknown.substr(0, 4);
    EXPECT_EQ(configuration(), "3c");
  }
  // A file without components is accepted and leaves an empty link. The message starts with a
  // blank, since there is neither a knot nor a link to name.
  EXPECT_EQ(load("endf"), " loaded from `x.k'\n");
  EXPECT_EQ(link.component_count, 0);
}

// The name becomes part of the test's name, so it has to be unique and made of letters, digits or
// underscores. The message needs to be only a part of the answer.
struct BadFile {
  const char* name;
  std::string sections, message;
};
const std::string kShort = "end of data before end of file";
// CutInASection keeps 14 of 20 bytes, so 6 of the 12 payload bytes are there. In ClusterOutside
// the payload names bead 3, while the triangle that follows has beads 0 to 2. String literals with
// a leading zero byte need their length given, or they would end at once.
const BadFile kBadFiles[] = {
    {"NoEnd", kTriangle, kShort},
    {"CutInATag", kTriangle + "LO", kShort},
    {"CutInASection", "comp" + section("LOCF", floats({1, 2, 3})).substr(0, 14), kShort},
    {"SizeBeyondTheFile", "compLOCD" + word(0xfffffff0) + floats({1, 2, 3}) + "endf", kShort},
    {"LongUnknown", "XY12" + word(2'000'000), "Unknown section has anomolous length of 2000000 bytes."},
    {"OddTag", "X-12", "found non-alphanumeric character in section name!"},
    {"NoBeads", "compAttr" + word(1) + "endf", "null component found (no beads)"},
    {"NoComponent", section("LOCF", floats({1, 2, 3})) + "endf", "found a part of a component before its beginning"},
    {"TwistTooEarly", "Twst" + word(0), "bad value for number of components in  handle_Twst_section ()"},
    {"NotANumber", "comp" + section("LOCF", floats({1, NAN, 3})) + "endf",
     "the file holds coordinates that are no numbers"},
    {"ColourSize", kTriangle + section("COLR", floats({1, 1})), "COLR section wrong size"},
    {"FractionSize", section("FRAC", "123456"), "unknown size of 6 for FRAC chunk"},
    {"MassCount", kTriangle + section("MASS", floats({1, 1})), "invalid data in MASS section"},
    {"ClusterOutside", section("IDEN", word(1) + std::string("\0\3\1", 3)) + kTriangle + "endf",
     "offset (3) greater than maximum allowed (2)"},
    {"View", section("VIEW", "short"), "Read error."},
    {"MetaName", section("META", word(50) + "name"), "bad length in META section"},
    {"LongCommand", section("COMM", std::string(181, ' ')), "Command line too long in COMM section."},
};

class BadKnotFile : public KnotFile, public testing::WithParamInterface<BadFile> {};
TEST_P(BadKnotFile, IsRefusedAndTheOldLinkComesBack) {
  append_component({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, true);
  link.name = "old";
  link.velocity[2].x = 5;
  block_add({"wall", kOrigin, {1, 1, 1}, {}});
  type("iteration=9");
  // This load would replace the link, so the old one, with its four edges and its name, has to be
  // brought back after the refusal.
  const std::string answer = load(GetParam().sections);
  EXPECT_NE(answer.find(GetParam().message), std::string::npos) << answer;
  EXPECT_TRUE(answer.ends_with("*** aborting load\n")) << answer;
  EXPECT_EQ(configuration(), "4c");
  EXPECT_EQ(link.name, "old");

  // Only the refused addition is checked for leaving the iteration alone, so the value is set
  // afresh before it.
  type("iteration=9");
  load(GetParam().sections, "combine");
  EXPECT_EQ(configuration(), "4c");
  EXPECT_EQ(link.name, "old");
  EXPECT_EQ(par.iteration, 9);
  expect_sound_link();
  // The saved file is searched for the block's name, which shows that the scenery outlived both
  // refusals.
  type("save y.k");
  EXPECT_NE(read_file("y.k").find("wall"), std::string::npos);
}
INSTANTIATE_TEST_SUITE_P(Load, BadKnotFile, testing::ValuesIn(kBadFiles),
                         [](auto& info) { return std::string(info.param.name); });

TEST_F(KnotFile, AnAdditionKeepsWhatWasThere) {
  append_component({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, false);
  append_component({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, false);
  type("glue f0 f1");
  link.rmass.change()[1] = 0.5;
  // Bead numbers in a file count from its own first bead. Six beads are there already, so offset 2
  // becomes bead 8 and the first mass goes to bead 6. Cluster 1 of the file becomes 2, because the
  // link has a cluster 1 of its own.
  load(section("IDEN", word(1) + std::string("\0\2\1", 3)) + kTriangle + section("MASS", floats({0, 1, 1})) + "endf",
       "combine");
  EXPECT_EQ(configuration(), "2o:2o:3c");
  EXPECT_EQ(link.rmass[1], 0.5);
  EXPECT_EQ(link.rmass[6], 0);
  EXPECT_EQ(link.cluster[0], 1);
  EXPECT_EQ(link.cluster[8], 2);
}

TEST_F(KnotFile, ACommandLineOfAFileIsAStrangersLine) {
  const auto line = [](const std::string& text) { return section("COMM", text); };
  // The text is 13 characters and the padding 167, which makes 180, the longest line taken; the
  // table above has 181 refused.
  EXPECT_EQ(load(kTriangle + line("cyl-rad = 0.5" + std::string(167, ' ')) + "endf"), "knot loaded from `x.k'\n");
  EXPECT_EQ(par.cyl_rad, 0.5);
  // Three ways of writing from within a file are tried at once: a knot file, a redirected echo and
  // a snapshot. The checks below look for a trace of each.
  EXPECT_NE(load(kTriangle + line("save y.k;echo a > z;save .x") + "endf").find("not allowed"), std::string::npos);
  EXPECT_EQ(read_file("y.k") + read_file("z"), "");
  EXPECT_NE(load(kTriangle + line("exit force") + "endf").find("not allowed"), std::string::npos);
  EXPECT_TRUE(program.running);
  EXPECT_FALSE(snapshot_exists("x"));
  // Between a component's beginning and its beads the line finds a link in order.
  const std::string beads = section("LOCF", floats({1, 2, 3, 4, 5, 6}));
  load(kTriangle + "comp" + line("hooke = 5") + line("tsolver 1 1 8 1") + beads + "endf");
  EXPECT_EQ(par.hooke, 5) << "and the solver takes none of its settings";
  // The command runs when only the triangle is complete, so its 3 edges become 6, while the
  // component whose beads come later keeps its 2.
  load(kTriangle + "comp" + line("refine 2") + beads + "endf");
  EXPECT_EQ(configuration(), "6c:2c");
  expect_sound_link();
  EXPECT_NE(load(kTriangle + line("load x.k") + "endf").find("a file is being read already"), std::string::npos);
  EXPECT_EQ(configuration(), "3c");
  EXPECT_NE(load(kTriangle + line("undo init;reset;delete all") + "endf").find("deleted"), std::string::npos);
  EXPECT_EQ(configuration(), "3c");
  // The history outlives the undo init in the file: one step back still reaches the link of the
  // refine test.
  type("undo");
  EXPECT_EQ(configuration(), "6c:2c");
}

/// A file with every section, each cut and with each byte changed.
TEST_F(KnotFile, DamagedFilesNeverDoHarm) {
  append_component({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, false);
  append_component({{0, 0, 2}, {1, 0, 0}, {1, 1, 0}}, true);
  component_radii = mass_switches.save = true;
  link.name = "name";
  link.component[0].name = "c";
  link.denominator = 3;
  meta_set("a", "b");
  type("sview=3;itw=on;scmode=4;itsave=on;svdate=on;glue f0 l0");
  std::vector<std::string> files;
  for (const char* format : {"locf", "locd", "locs", "locc", "loci"}) {
    type(std::string("save k ") + format);
    // The five coordinate formats have different layouts, so each gives its own bytes to damage.
    // The size check makes sure the optional sections really are in the file.
    files.push_back(read_file("k"));
    EXPECT_GT(files.back().size(), 300u);
  }
  component_radii = mass_switches.save = false;
  const SilentScope silence;
  for (const std::string& good : files)
    for (std::size_t at = 0; at < good.size(); ++at) {
      // Every proper beginning of the file is tried, from the empty one up to all but the last
      // byte.
      load_knot_text(std::string_view(good).substr(0, at));
      std::string changed = good;
      // The last value flips the bit that separates capitals from small letters, which turns a tag
      // into one that is skipped in another way.
      for (int value : {0, 1, 127, 255, good[at] ^ 32}) {
        changed[at] = char(value);
        // Even positions add to the link and odd ones replace it, so both paths meet damage all
        // along the file.
        load_knot_text(changed, at % 2 ? "" : "combine");
        expect_sound_link();
        if (HasFatalFailure()) FAIL() << "at " << at << " value " << value;
      }
      // Additions pile up over the values of one position; clearing the link and its history keeps
      // the next position from starting with them.
      type("delete all;undo init");
    }
}

}  // namespace
}  // namespace vortikal
