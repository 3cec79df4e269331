/*
 * Checks an LZW coder in three layers: the plain encoder and decoder, a wrapper that compares the
 * decoded size with an expected one, and files holding compressed content. An encoded stream is a
 * pair of bytes and a bit count, and decoding needs both along with the largest size allowed for
 * the result. Bad input must give an empty result or false.
 */
#include "knotio/objects/lzw.h"

#include "core/numbers.h"
#include "core/output.h"
#include "support/session.h"

namespace vortikal {
namespace {

class Lzw : public Session {
 protected:
  // Takes ints, since values above 127 may not fit a char in braces, and keeps zero bytes, at
  // which a string literal would be cut short.
  static std::string bytes(std::initializer_list<int> values) {
    std::string text;
    for (int value : values) text.push_back(char(value));
    return text;
  }
};

TEST_F(Lzw, CodesAreAsPublished) {
  const struct {
    std::string text, code;
    std::size_t bits;
  } cases[] = {{"abc", bytes({0x61, 0xc4, 0x8c, 0x01}), 27},
               {"aaaa", bytes({0x61, 0x00, 0x86, 0x01}), 27},
               {"z", bytes({'z', 0}), 9}};
  for (const auto& [text, code, bits] : cases) {
    const auto stream = lzw::easyEncode(text);
    ASSERT_TRUE(stream);
    EXPECT_EQ(stream->bytes, code);
    EXPECT_EQ(stream->bits, bits);
    EXPECT_EQ(lzw::easyDecode(code, bits, text.size()), text);
  }
}

TEST_F(Lzw, LongDataSurviveFullDictionaries) {
  std::string noise, waves;
  // Random bytes hardly compress, the second text repeats itself with few different values, and
  // the third is a single run.
  for (int i = 0; i < 40000; ++i) noise.push_back(char(random_int_range(0, 256)));
  for (int i = 0; i < 40000; ++i) waves.push_back(char(i / 7 % 5 * (i % 11)));
  for (const std::string& text : {noise, waves, std::string(40000, 'x')}) {
    const auto stream = lzw::easyEncode(text);
    ASSERT_TRUE(stream);
    EXPECT_TRUE(lzw::easyDecode(stream->bytes, stream->bits, text.size()) == text);
    EXPECT_FALSE(lzw::easyDecode(stream->bytes, stream->bits, text.size() - 1));  // too little room
    EXPECT_FALSE(lzw::easyDecode(stream->bytes, stream->bits - 1, text.size()));  // ends inside a code
  }
  EXPECT_FALSE(lzw::easyEncode(""));
  EXPECT_FALSE(lzw::easyDecode(bytes({0, 1}), 9, 10));  // a first code that stands for nothing yet
  // Two bytes can't hold the 900 bits claimed.
  EXPECT_FALSE(lzw::easyDecode("ab", 900, 10));
}

TEST_F(Lzw, TellsWhetherTheSizeIsAsExpected) {
  const auto stream = lzw::easyEncode("aaaa");
  const OutputCapture told;
  std::string data;
  EXPECT_TRUE(lzw_decode_and_compare(data, 4, stream->bytes, stream->bits));
  EXPECT_EQ(data, "aaaa");
  EXPECT_FALSE(lzw_decode_and_compare(data, 5, stream->bytes, stream->bits));
  EXPECT_FALSE(lzw_decode_and_compare(data, 3, stream->bytes, stream->bits));  // too little room is an error
  // The decoded size comes first and the expected one second. The third call fails in the decoder,
  // before any sizes are compared, and so adds no line.
  EXPECT_EQ(told.text(), "sizes match!\nsize mismatch 4 != 5\n");
}

TEST_F(Lzw, FilesAreCheckedBeforeTheyAreRead) {
  write_file("good", lzwe_content("to be or not to be").value());
  EXPECT_EQ(lzwe_read("good", false), "to be or not to be");
  std::string larger = lzwe_content("abc").value();
  // Changes the byte right after the four-letter mark, so that it no longer agrees with the three
  // bytes of content.
  larger[4] = 4;
  write_file("larger", larger);
  write_file("strange", "LZW?and so on");
  write_file("short", "LZWE");
  for (const char* name : {"larger", "strange", "short", "missing"}) EXPECT_FALSE(lzwe_read(name, false)) << name;
}

}  // namespace
}  // namespace vortikal
