/*
 * Feeds tiny handmade files to the readers for raw PNM, PAM and run-length coded pictures and
 * compares the samples they return. Most expectations show the rows turned over, the last row of
 * the file first, but pix_read_rgb keeps the order of the file. Broken files must yield no image.
 */
#include "render/images/image_readers.h"

#include <gtest/gtest.h>

#include "support/session.h"

namespace vortikal {
namespace {

using Bytes = std::vector<std::uint8_t>;

class ImageReaders : public Session {
 protected:
  // A failed read becomes an empty list, which matches none of the expected samples.
  static Bytes samples(const std::optional<Image>& image) { return image ? image->samples : Bytes{}; }
};

TEST_F(ImageReaders, RawPnm) {
  type("silent = 1");
  write_file("a.ppm", "P6\n# a comment\n1\t2\n255\nABCDEF");
  write_file("a.pgm", "P5\n1\n2\n255\nAB");
  EXPECT_EQ(samples(read_raw_pnm("a.ppm")), (Bytes{'D', 'E', 'F', 'A', 'B', 'C'}));
  EXPECT_EQ(samples(read_raw_pnm("a.pgm")), (Bytes{'A', 'A', 'A', 'B', 'B', 'B'}));
  // Pixels of the listed colour get alpha 0, all others 255.
  EXPECT_EQ(samples(pnm_load_rgba("a.ppm", {{'A', 'B', 'C'}})), (Bytes{'D', 'E', 'F', 255, 'A', 'B', 'C', 0}));
}

TEST_F(ImageReaders, Pam) {
  type("silent = 1");
  const std::string start = "P7\nWIDTH 1\nHEIGHT 2\nDEPTH 1\nMAXVAL 255\n";
  write_file("grey.pam", start + "TUPLTYPE GRAYSCALE\nENDHDR\n\x01\x02");
  // The later TUPLTYPE wins over the unknown one. The literal is split because D, E and F would
  // otherwise be read as further digits of \xc8.
  write_file("rgba.pam", start +
                             "TUPLTYPE NOSUCH\nTUPLTYPE RGB_ALPHA\nENDHDR\nABC\xc8"
                             "DEF\x01");
  // Without the flag the inverted grey, 255 - 2 = 253, fills all four channels; with it the colour
  // stays and only alpha is inverted.
  EXPECT_EQ(samples(load_pam("grey.pam")), (Bytes{253, 253, 253, 253, 254, 254, 254, 254}));
  EXPECT_EQ(samples(load_pam("grey.pam", true)), (Bytes{2, 2, 2, 253, 1, 1, 1, 254}));
  // The factor 2 applies to alpha alone and wraps at 256: 200 * 2 = 400 gives 144.
  EXPECT_EQ(samples(load_pam("rgba.pam", false, 2)), (Bytes{'D', 'E', 'F', 2, 'A', 'B', 'C', 144}));
}

TEST_F(ImageReaders, Runs) {
  type("silent = 1");
  // Width 3 and height 2, high byte first; the length is given because the text holds zero bytes.
  // The byte for the bits per pixel follows in each file.
  const std::string header("\0\x03\0\x02\0\0\0\0\0", 9);
  // Pixels are stored blue first. The run of length 0 adds nothing, and the run of 9 is cut to the
  // 3 pixels still missing.
  write_file("a.pix", header +
                          "\x18\x02"
                          "bgr" +
                          std::string("\0xyz", 4) +
                          "\x01"
                          "BGR"
                          "\x09"
                          "123");
  write_file("a.mat", header + "\x08\x03g\x03h");
  EXPECT_EQ(samples(pix_read_rgb("a.pix")), (Bytes{'r', 'g', 'b', 'r', 'g', 'b', 'R', 'G', 'B',  //
                                                   '3', '2', '1', '3', '2', '1', '3', '2', '1'}));
  EXPECT_EQ(samples(pix_load_rgba("a.mat", {{'g', 'g', 'g'}})),
            (Bytes{'h', 'h', 'h', 255, 'h', 'h', 'h', 255, 'h', 'h', 'h', 255,
                   'g', 'g', 'g', 0,   'g', 'g', 'g', 0,   'g', 'g', 'g', 0}));
}

TEST_F(ImageReaders, BrokenFilesGiveNothing) {
  type("silent = 1");
  const std::string pam = "P7\nWIDTH 1\nHEIGHT 1\nDEPTH 1\n";
  // All three readers get each file, so a content meant for one format must be refused by the
  // others too. Among the cases are short data, zero and negative sizes, 16-bit samples, a missing
  // MAXVAL and an unknown header word.
  for (const std::string& content :
       {std::string(), std::string("P6"), std::string("P3\n1 1\n255\nABC"), std::string("P6\n1 1\n65535\nABCDEF"),
        std::string("P6\n2 1\n255\nABCDE"), std::string("P6\n0 1\n255\nABC"), std::string("P6\n9000 1\n255\nABC"),
        std::string("P6\n-1 -1\n255\nABC"), std::string("P6\nx\n255\nABC"), std::string("P4\n1 1\nA"),
        pam + "TUPLTYPE RGB\nENDHDR\nABC", pam + "MAXVAL 255\nTUPLTYPE RGB\nENDHDR\nAB",
        pam + "MAXVAL 255\nNOSUCH\nENDHDR\nABC", std::string("\0\x03\0\x02\0\0\0\0\0\x18\x02", 11),
        std::string("\0\x03\0\x02\0\0\0\0\0\x10\x02", 11)}) {
    write_file("x", content);
    EXPECT_FALSE(read_raw_pnm("x") || load_pam("x") || pix_read_rgb("x")) << content;
  }
}

}  // namespace
}  // namespace vortikal
