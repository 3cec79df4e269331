/*
 * Encodes pictures in every supported format and reads them back, mostly with the library of the
 * format, to compare them sample by sample. The read functions share one signature and return
 * three samples per pixel with the top row first, so a table can run them all against one measure
 * of difference. The later tests go through the imgout command instead and compare its files with
 * what is captured from the screen, for the main window, for other windows and for depths.
 */
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include <gif_lib.h>
#include <jpeglib.h>
#include <openjpeg.h>
#include <png.h>
#include <tiffio.h>

#include "core/bytes.h"
#include "core/files.h"
#include "platform/picture_encoder.h"
#include "support/screen.h"
#include "support/session.h"

namespace vortikal {
namespace {

// Every format is read back by the readers of its library.

Image read_ppm(const std::string& path) {
  const std::string bytes = *read_whole_file(path);
  int width = 0, height = 0, header = 0;
  // %n stores the number of characters read so far and isn't counted as a conversion, hence the 2.
  // One whitespace byte follows the header: for a 1 by 1 picture 10 + 1 + 3 = 14 bytes.
  EXPECT_EQ(std::sscanf(bytes.c_str(), "P6 %d %d 255%n", &width, &height, &header), 2);
  Image image(width, height, 3);
  EXPECT_EQ(bytes.size(), header + 1 + image.samples.size());
  image.samples.assign(bytes.begin() + header + 1, bytes.end());
  return image;
}
Image read_bmp(const std::string& path) {
  const std::string bytes = *read_whole_file(path);
  ByteReader in(bytes);
  // The offset of the pixels stands at byte 10; the 4 bytes after it, the size of the second
  // header, are passed over to reach the width.
  in.take(10);
  const std::size_t pixels = in.read_int_le();
  in.take(4);
  const int width = int(in.read_int_le()), height = int(in.read_int_le());
  Image image(width, height, 3);
  // Rows are padded to a multiple of 4 bytes: 17 pixels take 51 bytes, rounded up to 52.
  const std::size_t row = std::size_t(width * 3 + 3) / 4 * 4;
  EXPECT_EQ(bytes.size(), pixels + row * height);
  // The file holds the bottom row first and blue before red, so both the row and the channel are
  // counted backwards.
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      for (int c = 0; c < 3; ++c)
        image.pixel(x, y)[c] = std::uint8_t(bytes[pixels + row * (height - 1 - y) + 3 * x + 2 - c]);
  return image;
}
Image read_png(const std::string& path) {
  png_image png{};
  // The simplified libpng interface needs a zeroed structure with its version set before the first
  // call. The format set after that makes the library convert to RGB while it reads.
  png.version = PNG_IMAGE_VERSION;
  EXPECT_TRUE(png_image_begin_read_from_file(&png, path.c_str()));
  png.format = PNG_FORMAT_RGB;
  Image image(int(png.width), int(png.height), 3);
  EXPECT_TRUE(png_image_finish_read(&png, nullptr, image.samples.data(), 0, nullptr));
  return image;
}
Image read_jpeg(const std::string& path) {
  jpeg_decompress_struct jpeg;
  jpeg_error_mgr errors;
  // The error handler must be in place before the decompressor is created, since creating it can
  // already report errors.
  jpeg.err = jpeg_std_error(&errors);
  jpeg_create_decompress(&jpeg);
  const File file(std::fopen(path.c_str(), "rb"));
  jpeg_stdio_src(&jpeg, file.get());
  jpeg_read_header(&jpeg, TRUE);
  jpeg_start_decompress(&jpeg);
  Image image(int(jpeg.output_width), int(jpeg.output_height), 3);
  // The library advances output_scanline itself, so the row pointer is worked out anew each time
  // and the samples land directly in the image. This relies on three components per pixel.
  while (jpeg.output_scanline < jpeg.output_height) {
    JSAMPROW row = image.pixel(0, int(jpeg.output_scanline));
    jpeg_read_scanlines(&jpeg, &row, 1);
  }
  jpeg_destroy_decompress(&jpeg);
  return image;
}
Image read_tiff(const std::string& path) {
  TIFF* tiff = TIFFOpen(path.c_str(), "r");
  std::uint32_t width = 0, height = 0;
  TIFFGetField(tiff, TIFFTAG_IMAGEWIDTH, &width);
  TIFFGetField(tiff, TIFFTAG_IMAGELENGTH, &height);
  std::vector<std::uint32_t> pixels(std::size_t(width) * height);
  // The top left is asked for explicitly because libtiff would otherwise put the bottom row first.
  EXPECT_TRUE(TIFFReadRGBAImageOriented(tiff, width, height, pixels.data(), ORIENTATION_TOPLEFT, 1));
  TIFFClose(tiff);
  Image image(int(width), int(height), 3);
  // Red sits in the lowest byte of each packed pixel, so shifts by 0, 8 and 16 give red, green and
  // blue; alpha is dropped.
  for (std::size_t i = 0; i < pixels.size(); ++i)
    for (int c = 0; c < 3; ++c) image.samples[3 * i + c] = std::uint8_t(pixels[i] >> 8 * c);
  return image;
}
Image read_gif(const std::string& path) {
  GifFileType* gif = DGifOpenFileName(path.c_str(), nullptr);
  EXPECT_EQ(DGifSlurp(gif), GIF_OK);
  Image image(gif->SWidth, gif->SHeight, 3);
  // The raster holds indices into the colour table of the whole file; only the first image is
  // looked at.
  for (std::size_t i = 0; i < image.samples.size() / 3; ++i) {
    const GifColorType& colour = gif->SColorMap->Colors[gif->SavedImages[0].RasterBits[i]];
    image.samples[3 * i] = colour.Red, image.samples[3 * i + 1] = colour.Green, image.samples[3 * i + 2] = colour.Blue;
  }
  DGifCloseFile(gif, nullptr);
  return image;
}
Image read_jpeg2000(const std::string& path) {
  opj_stream_t* stream = opj_stream_create_default_file_stream(path.c_str(), OPJ_TRUE);
  opj_codec_t* codec = opj_create_decompress(OPJ_CODEC_JP2);
  opj_dparameters_t settings;
  opj_set_default_decoder_parameters(&settings);
  opj_image_t* picture = nullptr;
  // The order counts: reading the header creates the picture that decoding then fills, and &&
  // stops at the first failure.
  EXPECT_TRUE(opj_setup_decoder(codec, &settings) && opj_read_header(stream, codec, &picture) &&
              opj_decode(codec, stream, picture));
  Image image(int(picture->x1), int(picture->y1), 3);
  // Each component is a plane of its own. Sample 7, for example, is component 1, green, of pixel
  // 2.
  for (std::size_t i = 0; i < image.samples.size(); ++i)
    image.samples[i] = std::uint8_t(picture->comps[i % 3].data[i / 3]);
  opj_image_destroy(picture);
  opj_destroy_codec(codec);
  opj_stream_destroy(stream);
  return image;
}

struct FormatCase {
  const char* extension;
  ImageFormat format;
  Image (*read)(const std::string& path);
  double error;  ///< allowed mean difference of a sample
};
// Formats without loss must match exactly. GIF has to make do with 256 colours and JPEG loses
// detail, so they get a small allowance.
const FormatCase kFormats[] = {
    {"ppm", ImageFormat::Ppm, read_ppm, 0},   {"bmp", ImageFormat::Bmp, read_bmp, 0},
    {"png", ImageFormat::Png, read_png, 0},   {"tif", ImageFormat::Tiff, read_tiff, 0},
    {"gif", ImageFormat::Gif, read_gif, 4.5}, {"jp2", ImageFormat::Jpeg2000, read_jpeg2000, 0},
    {"jpg", ImageFormat::Jpeg, read_jpeg, 4}};

double difference(const Image& a, const Image& b) {
  // 255 is the largest mean difference possible, so pictures of unlike size fail whatever the
  // allowance.
  if (a.width != b.width || a.height != b.height) return 255;
  double sum = 0;
  for (std::size_t i = 0; i < a.samples.size(); ++i) sum += std::abs(a.samples[i] - b.samples[i]);
  return sum / double(a.samples.size());
}

using PictureFiles = Session;

TEST_F(PictureFiles, AgreeInEveryFormat) {
  // A single pixel, a width whose rows need padding in BMP, and a picture with more colours than a
  // GIF palette holds.
  for (const auto& [width, height] : {std::pair(1, 1), {17, 5}, {200, 130}}) {
    Image image(width, height, 3);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {
        std::uint8_t* p = image.pixel(x, y);
        // Twice y reaches 258 in the tallest picture and wraps to 2, which puts a hard edge into
        // the smooth gradients.
        p[0] = std::uint8_t(x), p[1] = std::uint8_t(2 * y), p[2] = std::uint8_t(100 + 50 * std::sin(0.05 * (x + y)));
      }
    for (const FormatCase& format : kFormats) {
      write_file("picture", encode_picture(image, format.format, 0.95));
      EXPECT_LE(difference(format.read("picture"), image), format.error) << format.extension << ' ' << width;
    }
  }
  // The sizes in both formats are 16-bit fields, at most 65535. A refused picture comes back as an
  // empty string.
  EXPECT_EQ(encode_picture(Image(1, 70000, 3), ImageFormat::Jpeg), "");  // beyond what the format can hold
  EXPECT_EQ(encode_picture(Image(70000, 1, 3), ImageFormat::Gif), "");
}

TEST(Pictures, ShowWhatTheWindowShows) {
  Screen screen;
  screen.type("torus 2 3\nrotate dir 1 2 3");
  // Captured before imgout runs, so the file is compared with a picture that writing it can't have
  // influenced.
  const Picture seen = screen.picture();
  EXPECT_NE(screen.type("imgout a.png").find("image written to file `a.png'"), std::string::npos);
  const Image written = read_png(screen.folder() + "/a.png");
  ASSERT_EQ(written.width, seen.width);
  ASSERT_EQ(written.height, seen.height);
  int different = 0;
  for (int y = 0; y < seen.height; ++y)
    for (int x = 0; x < seen.width; ++x)
      for (int c = 0; c < 3; ++c) different += seen.at(x, y)[c] != written.pixel(x, y)[c];
  EXPECT_EQ(different, 0);

  // A command sees the changes before it, whether they were shown or not.
  screen.type("imgout squish 3\ndelete all; imgout b.PPM");
  // The extension is recognised in capitals too, and squish 3 divides both sides by 3, rounding
  // down.
  const Image empty = read_ppm(screen.folder() + "/b.PPM");
  EXPECT_EQ(empty.width, seen.width / 3);
  EXPECT_EQ(empty.height, seen.height / 3);
  // With the link deleted only the background is left, so the expected picture is a copy with 0x44
  // in every sample.
  EXPECT_EQ(difference(empty,
                       [&] {
                         Image grey = empty;
                         for (auto& s : grey.samples) s = 0x44;
                         return grey;
                       }()),
            0);

  // A surplus parameter and a missing folder must both keep the success message away; the folder
  // must give an error as well.
  EXPECT_EQ(screen.type("imgout a.png 100").find("image written"), std::string::npos);
  EXPECT_EQ(screen.type("imgout nosuchfolder/a.png").find("image written"), std::string::npos);
  EXPECT_NE(screen.type("imgout nosuchfolder/a.png").find("***"), std::string::npos);
}

TEST(Pictures, ShowOtherWindowsToo) {
  Screen screen;
  screen.type("imgout window command\nimgout a.ppm");
  const Image commands = read_ppm(screen.folder() + "/a.ppm");
  const Picture seen = screen.picture("Vortikal Commands");
  ASSERT_EQ(commands.width, seen.width);
  int different = 0;
  for (int y = 0; y < seen.height; ++y)
    for (int x = 0; x < seen.width; ++x) different += seen.at(x, y)[0] != commands.pixel(x, y)[0];
  // The window has said more since then; its ground and frame are the same.
  EXPECT_LT(different, seen.width * seen.height / 20);
  EXPECT_GT(seen.drawn(), 100);

  Screen without_panel({"-subpanel"});  // its window is hidden
  without_panel.type("imgout window cpanel\nimgout a.ppm");
  // A hidden window still has to be drawn for the file; a sample above 200 shows that it isn't
  // just blank and dark.
  EXPECT_GT(std::ranges::max(read_ppm(without_panel.folder() + "/a.ppm").samples), 200);
}

TEST(Pictures, HoldDepths) {
  Screen screen;
  // A square plate across the line of sight through the origin: its front lies at the depth of its beads and radius.
  // What is written over the scene doesn't count.
  screen.type("txt on\ntxt 10 10 Hello\nshow fps");
  screen.type("unknot 4\nmode c\ncradius = 1\nvscale = 1\nimgout depth 1 -1\nimgout depth d.fdm");
  const std::string bytes = *read_whole_file(screen.folder() + "/d.fdm");
  ByteReader in(bytes);
  // After the mark come the size, the two limits as they were typed and 8 bytes not checked here;
  // then one big-endian float for each pixel up to the end of the file.
  EXPECT_EQ(in.take(4), "VXDM");
  const std::size_t width = in.read_unsigned_be(), height = in.read_unsigned_be();
  EXPECT_EQ(in.read_float_be(), 1);
  EXPECT_EQ(in.read_float_be(), -1);
  in.take(8);
  EXPECT_EQ(in.left(), 4 * width * height);
  // Larger depths are nearer to the eye. The search starts below anything expected in the scene.
  float nearest = -1000;
  while (in.left() >= 4) nearest = std::max(nearest, in.read_float_be());
  EXPECT_NEAR(nearest, 1, 0.05);

  // A limit behind the eye doesn't turn the picture round.
  screen.type("imgout depth 1000 -5\nimgout depth d.pgm");
  const std::string grey = *read_whole_file(screen.folder() + "/d.pgm");
  // Taking the last width * height bytes avoids parsing the header. The size comes from the first
  // depth file, as the window hasn't changed.
  const std::vector<std::uint8_t> levels(grey.end() - long(width * height), grey.end());
  // The last byte is the lower right corner, where only background lies. Nearer points are
  // brighter, so something must exceed it; with the depths reversed the background would be the
  // brightest.
  EXPECT_GT(std::ranges::max(levels), levels.back());
}

}  // namespace
}  // namespace vortikal
