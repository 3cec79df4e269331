/*
 * Exports grids of voxels and compares them byte by byte with what a single stick must give. The
 * fixture sets up two beads at x = -5 and 5, so that the marked voxels can be worked out by hand.
 * `voxel` and `ovoxel` write a file named by its number for each slice, while `mrcout` puts all
 * voxels into one file behind a header. Its settings outlast the command and are put back by the
 * destructor.
 */
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>

#include "core/link.h"
#include "core/output.h"
#include "export/volumes/mrc.h"
#include "support/session.h"

namespace vortikal {

class Volumes : public Session {
 protected:
  Volumes() { type("delete all\nlua . addComponentVX({{x=-5,y=0,z=0},{x=5,y=0,z=0}},false)"); }
  ~Volumes() override { type("reset all\nmrcout -size 200\nmrcout -max 126\nmrcout -smult 10"); }
};

TEST_F(Volumes, VoxelsMarkTheEdges) {
  type("voxel 30 100 1");
  EXPECT_EQ(read_file("mydim"), "30 30 30\n");
  EXPECT_EQ(read_file("31"), "");
  // The stick lies in the middle, along x from -5 to 5 times 2; its end belongs to the next edge.
  for (int z = 1; z <= 30; ++z) {
    const std::string slice = read_file(std::to_string(z));
    ASSERT_EQ(slice.size(), 900u);
    for (int y = 0; y < 30; ++y)
      for (int x = 0; x < 30; ++x) {
        // The ends are at 15 - 10 = 5 and 15 + 10 = 25, and one voxel more on each side gives 4 to
        // 26. Slices are numbered from 1, so their centre is 16 where that of y is 15.
        const bool inside = std::abs(z - 16) <= 1 && std::abs(y - 15) <= 1 && x >= 4 && x <= 26;
        ASSERT_EQ(std::uint8_t(slice[30 * y + x]), inside ? 255 : 0) << x << " " << y << " " << z;
      }
  }
  // A reach as large as an int can hold has to fill the whole slice instead of overflowing.
  type("voxel 20 2000000000 2147483647");
  EXPECT_EQ(read_file("7"), std::string(400, '\xff'));
  EXPECT_EQ(type("voxel 0"), "*** the size of the grid must be positive\n");
}

TEST_F(Volumes, PotentialsFillTheirScale) {
  EXPECT_NE(type("ovoxel 12 1 check").find("Use scale of "), std::string::npos);
  // `check` reports a scale and leaves no slices behind.
  EXPECT_EQ(read_file("1"), "");
  type("ovoxel 12 1 scale");
  int brightest = 0;
  for (int z = 1; z <= 12; ++z)
    for (char c : read_file(std::to_string(z))) brightest = std::max<int>(brightest, std::uint8_t(c));
  EXPECT_GE(brightest, 254);

  type("torus 2 2 12");
  const std::string both = type("ovoxel 12 1 check");
  type("hide 1");
  EXPECT_EQ(type("ovoxel 12 1 check"), both) << "what is hidden has a potential, too";
}

TEST_F(Volumes, LongEdgesHaveNoGaps) {
  type("mrcout -max 128\nmrcout -size 110\nmrcout k");  // 128 as a signed byte is the empty space
  const std::string bytes = read_file("k.mrc");
  ASSERT_EQ(bytes.size(), 1024u + 110 * 110 * 110);
  // Skips the header, 55 sections and 55 rows, then 5 voxels; the edge must fill the next 100
  // without a break.
  EXPECT_EQ(bytes.substr(1024 + 110 * (110 * 55 + 55) + 5, 100), std::string(100, 126));
}

TEST_F(Volumes, MrcFilesAreReadBack) {
  type("scale 0.1");
  EXPECT_EQ(type("mrcout -size 24\nmrcout k"),
            "current size set to 24x24x24 voxels\nMRC data of size 24x24x24 written to file `k.mrc'\n");
  const std::string bytes = read_file("k.mrc");
  EXPECT_EQ(bytes.size(), 1024u + 24 * 24 * 24);
  EXPECT_EQ(bytes.substr(208, 6), "MAP DD");
  const auto number = [&](std::size_t at) {
    // Copies the bytes, as a float can't be read through a pointer to characters of a string.
    float value;
    std::memcpy(&value, &bytes[at], sizeof value);
    return value;
  };
  const double voxels = 24 * 24 * 24, marked = double(std::count(bytes.begin() + 1024, bytes.end(), 126)) / voxels;
  EXPECT_EQ(number(76), -128);
  EXPECT_EQ(number(80), 126);
  // Just two values occur, so with the share m of marked voxels the mean is -128 (1 - m) + 126 m =
  // -128 + 254 m, and the deviation is 254 sqrt(m (1 - m)).
  EXPECT_NEAR(number(84), -128 + 254 * marked, 1e-3);
  EXPECT_NEAR(number(216), 254 * std::sqrt(marked * (1 - marked)), 1e-3);
  EXPECT_EQ(bytes[220], 3) << "labels";
  int nx = 0, ny = 0, nz = 0;
  const OutputCapture answers;
  EXPECT_TRUE(mrc_read("k.mrc", nx, ny, nz));
  EXPECT_NE(answers.text().find("min = -128.000000, max = 126.000000"), std::string::npos);
  EXPECT_EQ(nx * 10000 + ny * 100 + nz, 242424);
  std::string section = bytes.substr(1024 + 12 * 24 * 24, 24 * 24);
  for (char& value : section) value = char(value + 128);  // -128 is black
  EXPECT_EQ(read_file("section.pgm"), "P5\n24 24\n255\n" + section);

  // A header that claims more than the file holds.
  std::string cut = bytes;
  // The three sizes become 0x7f7f7f7f each, whose product is far beyond 32 bits.
  for (int i = 0; i < 12; ++i) cut[i] = '\x7f';
  write_file("cut.mrc", cut);
  EXPECT_FALSE(mrc_read("cut.mrc", nx, ny, nz));

  type("mrcout k.pgm");
  const std::string image = read_file("k.pgm");
  // The header "P5", "24 24" and "255" takes 3 + 6 + 4 = 13 bytes with its line ends.
  ASSERT_EQ(image.size(), 13u + 24 * 24);
  EXPECT_EQ(image[13], 0);
  EXPECT_EQ(std::uint8_t(image[13 + 24 * 12 + 12]), 255) << "three of 24 voxels, ten times as bright";
}

}  // namespace vortikal
