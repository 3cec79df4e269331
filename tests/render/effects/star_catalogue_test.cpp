/*
 * Builds star catalogues byte by byte to test the binary reader with good and damaged input, then
 * checks through typed commands how stars are listed and edges measured.
 */
#include "render/effects/star_catalogue.h"

#include <bit>

#include "core/bytes.h"
#include "support/session.h"

namespace vortikal {
namespace {

// The header is 7 integers, 28 bytes, and an entry 4 + 8 + 8 + 2 + 2 + 4 + 4 = 32 bytes. The count
// in the header is separate from the entries really written, so that the two can disagree.
std::string catalogue_file(int count, int entries, int entry_size = 32) {
  ByteWriter out;
  for (int field : {0, 1, count, 1, 1, 1, entry_size}) out.write_int_le(std::uint32_t(field));
  for (int i = 0; i < entries; ++i) {
    out.write_int_le(std::bit_cast<std::uint32_t>(7.6f + i));
    out.write_double_le(1.5), out.write_double_le(-0.5);
    out.text("K2");
    // Little-endian 0xFF6A, hundredths of a magnitude: -1.5.
    out.write_byte(0x6A), out.write_byte(0xFF);  // -150
    for (float motion : {1e-6f, -2e-6f}) out.write_int_le(std::bit_cast<std::uint32_t>(motion));
  }
  return out.release();
}

using Stars = Session;

TEST_F(Stars, AreReadFromTheBinaryCatalogue) {
  StarCatalogue catalogue;
  // A negative count marks J2000 positions and its size gives the number of stars; bytes after the
  // last entry are ignored.
  ASSERT_TRUE(star_catalogue_read(catalogue_file(-3, 3) + "more", catalogue));
  EXPECT_TRUE(catalogue.j2000);
  ASSERT_EQ(catalogue.stars.size(), 3u);
  const Star& star = catalogue.stars[1];
  // Stored as 7.6 + 1 = 8.6, so the number is rounded and not cut to 8.
  EXPECT_EQ(star.number, 9);
  EXPECT_EQ(star.type, "K2");
  EXPECT_EQ(star.magnitude, -1.5);
  EXPECT_EQ(star.motion_dec, -2e-6f);
  ASSERT_TRUE(star_catalogue_read(catalogue_file(1, 1), catalogue));
  EXPECT_FALSE(catalogue.j2000);

  const std::string short_by_one = catalogue_file(2, 2).substr(0, 28 + 2 * 32 - 1);
  // In turn: a header one byte short, a wrong entry size, no stars, too many stars, and a last
  // entry lacking one byte. Each failure must also leave the catalogue empty.
  for (const std::string& bad : {std::string(27, '\0'), catalogue_file(1, 1, 28), catalogue_file(0, 0),
                                 catalogue_file(100001, 1), short_by_one}) {
    EXPECT_FALSE(star_catalogue_read(bad, catalogue));
    EXPECT_TRUE(catalogue.stars.empty());
  }
}

TEST_F(Stars, AreListedByMagnitude) {
  EXPECT_NE(type("star").find("Brightest: HR 2491  V=-1.46\nusage:\n"), std::string::npos);  // Sirius
  // Sirius, Canopus, Arcturus and Rigil Kentaurus are the stars below magnitude 0.
  const std::string bright = type("star 0");
  for (const char* name : {"2326 ", "2491 ", "5340 ", "5459 "}) EXPECT_NE(bright.find(name), std::string::npos);
  EXPECT_EQ(std::count(bright.begin(), bright.end(), '\n'), 4);
}

TEST_F(Stars, EdgesAreMeasuredForScripts) {
  write_file("triangle.txt", "0 0 0\n3 0 0\n3 4 0\n");
  type("load triangle.txt");
  // The sides are 3, 4 and 5, and bead 0 lies between the closing side 5 and the side 3. There is
  // no bead 3, so that line prints nothing; the last edge is given by its two ends.
  EXPECT_EQ(type("edge incident 0\nedge incident 3\nedge last"),
            "5.000000 3.000000\n3.000000 4.000000 0.000000 0.000000 0.000000 0.000000\n");
  EXPECT_EQ(type("torus 2 2\nedge last").find("edge"), std::string::npos);
}

}  // namespace
}  // namespace vortikal
