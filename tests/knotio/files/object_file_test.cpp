/*
 * Reads and writes Knot objects in the binary format straight from memory, without the load
 * command. Chunks are assembled with ByteWriter, framed by header and endf, and passed to
 * knot_read_binary. What the reader has to say arrives through a global hook and is gathered in
 * one string, which the tests compare with the expected messages.
 */
#include "knotio/files/object_file.h"

#include "core/output.h"
#include "support/session.h"

namespace vortikal {
namespace {

std::string said;

class ObjectFiles : public Session {
 protected:
  ObjectFiles() {
    said.clear();
    // The hook is global and the lambda captures nothing, which is why the text goes to a variable
    // outside the class. The destructor takes the hook away again, so that later tests do not
    // write here.
    chunk_message_hook = [](std::string_view text) { said += std::string(text) + "\n"; };
  }
  ~ObjectFiles() override { chunk_message_hook = nullptr; }

  static std::string file(const std::string& chunks) { return "Vortikal 1.0  \f\n" + chunks + "endf\n\n\n\n"; }
  static bool read(const std::string& content, Knot& knot) {
    ByteReader in(content);
    return knot_read_binary(in, knot);
  }
  /// The points that one chunk brings, or what the reader said.
  static std::string points(const std::string& tag, const ByteWriter& payload) {
    // Builds a file of one component with one chunk, whose length is taken from the payload. If
    // reading fails, the collected messages are returned instead, so a failed comparison shows the
    // reason.
    ByteWriter chunk;
    chunk.text("comp" + tag);
    chunk.write_unsigned_be(std::uint32_t(payload.bytes().size()));
    chunk.text(payload.bytes());
    Knot knot;
    if (!read(file(chunk.bytes()), knot)) return said;
    std::string text;
    for (const Vector3& p : knot.filaments[0].points) text += text_printf("(%g %g %g)", p.x, p.y, p.z);
    return text;
  }
};

TEST_F(ObjectFiles, KnotsComeBackOneAfterTheOther) {
  Knot knot;
  knot.name = "pair";
  knot.meta = {{"zeta", "2"}, {"alpha", "1"}};
  knot.filaments.emplace_back(std::vector<Vector3>{{0, 0, 0}, {1, 0, 0.1}, {0, 1, 0}}, true);
  knot.filaments.emplace_back(std::vector<Vector3>{{0, 0, 3}, {1, 0, 3}});
  knot.filaments[1].green = 0.5;
  // Two knots in a row behind four bytes of junk: the reader has to find the first header by
  // itself and stop after each endf, so that the next call gets the next knot. The third call
  // finds no header and fails.
  const std::string movie = "junk" + knot_write_binary(knot, PointFormat::Doubles) + knot_write_binary(Knot());

  ByteReader in(movie);
  Knot first, second, third;
  ASSERT_TRUE(knot_read_binary(in, first));
  EXPECT_EQ(first.name, "pair");
  // The entries were given with zeta first and come back ordered by name.
  EXPECT_EQ(first.meta, (MetaList{{"alpha", "1"}, {"zeta", "2"}}));
  EXPECT_EQ(first.describeFilaments(), "3c:1o");
  EXPECT_EQ(first.filaments[0].points, knot.filaments[0].points);
  EXPECT_EQ(first.filaments[1].green, 0.5);
  EXPECT_TRUE(knot_read_binary(in, second));
  EXPECT_EQ(second.numFilaments(), 0);
  EXPECT_FALSE(knot_read_binary(in, third));
  EXPECT_EQ(said, "not a Vortikal 1.0 file\n");
}

TEST_F(ObjectFiles, EveryCoordinateFormatIsRead) {
  ByteWriter whole, shorts, steps;
  for (int x : {-1, 2, 3}) whole.write_int_be(x);
  // LOCS holds a scale and an origin before its short integers: 2 * 0.5 + 1 = 2, 4 * 0.5 + 2 = 4
  // and 6 * 0.5 + 3 = 6.
  for (float x : {0.5f, 1.f, 2.f, 3.f}) shorts.write_float_be(x);
  for (int x : {2, 4, 6}) shorts.write_short_be(std::uint16_t(x));
  for (float x : {1.f, 0.5f, 0.25f, 7.f, 8.f, 9.f}) steps.write_float_be(x);
  EXPECT_EQ(points("LOCI", whole), "(-1 2 3)");
  EXPECT_EQ(points("LOCS", shorts), "(2 4 6)");
  EXPECT_EQ(points("LOCC", steps), "(7 8 9)");
  // LOCC holds a scale for each axis and the first point, then signed bytes as steps. From (7, 8,
  // 9), the bytes -1, 2, 4 lead to (7 - 1, 8 + 2 * 0.5, 9 + 4 * 0.25) = (6, 9, 10).
  for (int x : {-1, 2, 4}) steps.write_byte(std::uint8_t(x));
  EXPECT_EQ(points("LOCC", steps), "(7 8 9)(6 9 10)");
}

TEST_F(ObjectFiles, DamagedFilesAreRefused) {
  const auto sized = [](std::string_view tag, std::uint32_t size) {
    ByteWriter out;
    out.text(tag);
    out.write_unsigned_be(size);
    return out.release();
  };
  const struct {
    std::string content, message;
  } cases[] = {
      {std::string(20, 'x') + file(""), "not a Vortikal 1.0 file\n"},
      {"Vortikal 1.0  \f\n", "end of data before end of file\n"},
      {file("c-mp"), "found non-alphanumeric character in section name!\n"},
      {file("comp" + sized("COLR", 8)), "COLR section wrong size\n"},
      {file("comp" + sized("LOCF", 1 << 30)), "end of data before end of file\n"},
      {file(sized("LOCF", 12) + std::string(12, 0)), "found a part of a component before its beginning\n"},
      {file(sized("META", 3) + "abcdefgh"), ""},
      {file(sized("ABCD", 5'000'000)), "skipping ABCD section\n"},
  };
  for (const auto& [content, message] : cases) {
    said.clear();
    Knot knot;
    EXPECT_FALSE(read(content, knot));
    EXPECT_EQ(said, message);
  }
  Knot knot;
  // ABCD has a length, abcd stands alone and Abcd is followed by one word, so the 9 must not be
  // taken for a length. A component without beads still counts as a filament here.
  EXPECT_TRUE(read(file(sized("ABCD", 0) + "abcd" + sized("Abcd", 9) + "comp"), knot));
  EXPECT_EQ(knot.numFilaments(), 1);
  // The length of this section leaves 12 of its bytes out.
  EXPECT_TRUE(read(file(sized("WORM", 4) + std::string(16, '-') + "comp"), knot));
}

}  // namespace
}  // namespace vortikal
