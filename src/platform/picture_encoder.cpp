/*
 * Turns a picture in memory into the bytes of a file in the wanted format. encode_picture is the
 * way in: it turns empty pictures away, hands PNG and TIFF the samples as they are, and drops a
 * fourth channel for the other formats, so that their encoders can count on three samples a pixel.
 * Simple formats are put together by hand, the rest by libraries that write to a buffer or through
 * callbacks. An encoder that fails returns an empty string.
 */
#include "platform/picture_encoder.h"

#include <algorithm>
#include <array>
#include <csetjmp>
#include <cstdlib>
#include <cstring>
#include <memory>

#include <gif_lib.h>
#include <jpeglib.h>
#include <openjpeg.h>
#include <png.h>
#include <tiffio.h>

#include "core/bytes.h"
#include "platform/palette.h"

namespace vortikal {

namespace {

Image without_alpha(const Image& picture) {
  Image rgb(picture.width, picture.height, 3);
  // Pixel 2 moves from samples 8 to 10 to samples 6 to 8. The count is worked out in size_t, as
  // width times height may not fit an int.
  for (std::size_t i = 0, n = std::size_t(picture.width) * picture.height; i < n; ++i)
    std::copy_n(&picture.samples[4 * i], 3, &rgb.samples[3 * i]);
  return rgb;
}

std::string raw_bytes(const Image& rgb) {
  return {rgb.samples.begin(), rgb.samples.end()};
}

std::string encode_ppm(const Image& rgb) {
  return "P6\n" + std::to_string(rgb.width) + " " + std::to_string(rgb.height) + "\n255\n" + raw_bytes(rgb);
}

std::string encode_pgm(const Image& rgb) {
  std::string out = "P5\n" + std::to_string(rgb.width) + " " + std::to_string(rgb.height) + "\n255\n";
  // Grey is the plain mean of the three samples, rounded down: pure red 255, 0, 0 becomes 85.
  for (std::size_t i = 0; i < rgb.samples.size(); i += 3)
    out += char((rgb.samples[i] + rgb.samples[i + 1] + rgb.samples[i + 2]) / 3);
  return out;
}

std::string encode_bmp(const Image& rgb) {
  constexpr std::uint32_t kHeaders = 54;
  // BMP rows are padded to a multiple of four bytes: 5 pixels need 15 bytes and get a row of 16.
  // The sizes in the header and the padding loop both depend on this value.
  const std::uint32_t row = (std::uint32_t(rgb.width) * 3 + 3) / 4 * 4, size = row * std::uint32_t(rgb.height);
  ByteWriter out;
  auto write_short_le = [&](unsigned v) { out.write_byte(std::uint8_t(v)), out.write_byte(std::uint8_t(v >> 8)); };
  out.text("BM");
  // In order: file size, a reserved field, where the pixels start, the length of the second
  // header, width and height. A positive height means rows from the bottom up, hence the loop that
  // starts at the last row.
  for (std::uint32_t v : {kHeaders + size, 0u, kHeaders, 40u, std::uint32_t(rgb.width), std::uint32_t(rgb.height)})
    out.write_int_le(v);
  write_short_le(1), write_short_le(24);                                         // planes, bits a pixel
  for (std::uint32_t v : {0u, size, 2835u, 2835u, 0u, 0u}) out.write_int_le(v);  // 72 dots an inch
  for (int y = rgb.height - 1; y >= 0; --y) {
    for (int x = 0; x < rgb.width; ++x)
      for (int channel : {2, 1, 0}) out.write_byte(rgb.pixel(x, y)[channel]);
    for (std::uint32_t pad = std::uint32_t(rgb.width) * 3; pad < row; ++pad) out.write_byte(0);
  }
  return out.bytes();
}

std::string encode_png(const Image& picture) {
  png_image png{};
  png.version = PNG_IMAGE_VERSION;
  png.width = png_uint_32(picture.width), png.height = png_uint_32(picture.height);
  png.format = picture.channels == 4 ? PNG_FORMAT_RGBA : PNG_FORMAT_RGB;
  // An upper bound; the write call then puts the true length into `size`, and the string is cut to
  // it.
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(png);
  std::string out(size, '\0');
  if (!png_image_write_to_memory(&png, out.data(), &size, 0, picture.samples.data(), 0, nullptr)) return {};
  out.resize(size);
  return out;
}

struct JpegErrors {
  jpeg_error_mgr base;  // first: the library knows only this part
  std::jmp_buf failed;
};
/// The part that the library may leave by a jump: nothing here has a destructor.
bool compress_jpeg(const Image& rgb, int quality, unsigned char** bytes, unsigned long* size) {
  jpeg_compress_struct jpeg;
  JpegErrors errors;
  jpeg.err = jpeg_std_error(&errors.base);
  // The library's own handler would end the whole process. This one jumps back to the setjmp in
  // compress_jpeg; the cast holds because `base` is the first member.
  errors.base.error_exit = [](j_common_ptr info) { std::longjmp(reinterpret_cast<JpegErrors*>(info->err)->failed, 1); };
  errors.base.output_message = [](j_common_ptr) {};
  jpeg_create_compress(&jpeg);
  if (setjmp(errors.failed)) {
    jpeg_destroy_compress(&jpeg);
    return false;
  }
  // The library allocates the buffer with malloc and passes it back through these pointers, so the
  // caller has to free it, also after a failure.
  jpeg_mem_dest(&jpeg, bytes, size);
  jpeg.image_width = JDIMENSION(rgb.width), jpeg.image_height = JDIMENSION(rgb.height);
  jpeg.input_components = 3;
  jpeg.in_color_space = JCS_RGB;
  // The defaults depend on the colour space set above and include a quality, so this call must
  // stand between the two.
  jpeg_set_defaults(&jpeg);
  jpeg_set_quality(&jpeg, quality, TRUE);
  jpeg_start_compress(&jpeg, TRUE);
  while (jpeg.next_scanline < jpeg.image_height) {
    JSAMPROW row = const_cast<JSAMPROW>(rgb.pixel(0, int(jpeg.next_scanline)));
    jpeg_write_scanlines(&jpeg, &row, 1);
  }
  jpeg_finish_compress(&jpeg);
  jpeg_destroy_compress(&jpeg);
  return true;
}
std::string encode_jpeg(const Image& rgb, double quality) {
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
  // Turns 0 to 1 into the library's scale up to 100: 0.75 gives 75.5, cut to 75.
  const bool good = compress_jpeg(rgb, int(quality * 100 + 0.5), &bytes, &size);
  const std::string out(good ? reinterpret_cast<char*>(bytes) : "", good ? size : 0);
  std::free(bytes);
  return out;
}

/// A file in memory for libraries that go back and change what they have written.
struct MemoryFile {
  std::string bytes;
  std::size_t at = 0;

  void write(const void* data, std::size_t n) {
    // Writing in the middle replaces bytes and keeps the length: 8 bytes at position 4 of 100
    // leave 100. Writing beyond the end grows the string, and a gap left by a seek is filled with
    // zeros.
    if (at + n > bytes.size()) bytes.resize(at + n);
    std::memcpy(bytes.data() + at, data, n);
    at += n;
  }
  std::size_t read(void* data, std::size_t n) {
    // Past the end there is nothing to read; without this test the unsigned difference would wrap
    // round to a huge count.
    n = at < bytes.size() ? std::min(n, bytes.size() - at) : 0;
    std::memcpy(data, bytes.data() + at, n);
    at += n;
    return n;
  }
};

std::string encode_tiff(const Image& picture) {
  MemoryFile file;
  TIFF* tiff = TIFFClientOpen(
      "picture", "w", &file,
      [](thandle_t h, void* data, tmsize_t n) {
        return tmsize_t(static_cast<MemoryFile*>(h)->read(data, std::size_t(n)));
      },
      [](thandle_t h, void* data, tmsize_t n) { return static_cast<MemoryFile*>(h)->write(data, std::size_t(n)), n; },
      [](thandle_t h, toff_t to, int whence) {
        MemoryFile& f = *static_cast<MemoryFile*>(h);
        return toff_t(f.at = std::size_t(to) + (whence == SEEK_SET ? 0 : whence == SEEK_CUR ? f.at : f.bytes.size()));
      },
      [](thandle_t) { return 0; }, [](thandle_t h) { return toff_t(static_cast<MemoryFile*>(h)->bytes.size()); },
      nullptr, nullptr);
  if (!tiff) return {};
  TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, std::uint32_t(picture.width));
  TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, std::uint32_t(picture.height));
  TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, picture.channels);
  TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
  TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
  TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
  TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_LZW);
  // Worked out from the fields set so far, so width, samples, bits and compression have to come
  // first.
  TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tiff, 0));
  if (picture.channels == 4) {
    // RGB accounts for three samples; the fourth must be declared, here as alpha that isn't
    // multiplied into the colours.
    const std::uint16_t alpha = EXTRASAMPLE_UNASSALPHA;
    TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &alpha);
  }
  bool good = true;
  for (int y = 0; y < picture.height && good; ++y)
    good = TIFFWriteScanline(tiff, const_cast<std::uint8_t*>(picture.pixel(0, y)), std::uint32_t(y)) == 1;
  // TIFFClose returns nothing, so a failure to write what is still buffered has to be noticed
  // here.
  good = good && TIFFFlush(tiff);
  TIFFClose(tiff);
  return good ? std::move(file.bytes) : std::string();
}

constexpr int kGifColours = 256;

std::string encode_gif(const Image& rgb) {
  if (rgb.width > 65535 || rgb.height > 65535) return {};
  auto [palette, indices] = choose_palette(rgb.samples);
  // Has 256 entries to agree with the 8 bits declared below. A shorter palette leaves the rest
  // black, and no index points there.
  std::array<GifColorType, kGifColours> colours{};
  for (std::size_t i = 0; i < palette.size(); ++i) colours[i] = {palette[i][0], palette[i][1], palette[i][2]};
  std::string out;
  GifFileType* gif = EGifOpen(
      &out,
      [](GifFileType* file, const GifByteType* data, int n) {
        static_cast<std::string*>(file->UserData)->append(reinterpret_cast<const char*>(data), std::size_t(n));
        return n;
      },
      nullptr);
  if (!gif) return {};
  ColorMapObject map{kGifColours, 8, false, colours.data()};
  bool good = EGifPutScreenDesc(gif, rgb.width, rgb.height, 8, 0, &map) == GIF_OK &&
              EGifPutImageDesc(gif, 0, 0, rgb.width, rgb.height, false, nullptr) == GIF_OK;
  for (int y = 0; y < rgb.height && good; ++y)
    good = EGifPutLine(gif, &indices[std::size_t(y) * rgb.width], rgb.width) == GIF_OK;
  // Closing comes first in the condition because it writes the end of the file and frees `gif`,
  // which must happen also when a row has failed.
  return EGifCloseFile(gif, nullptr) == GIF_OK && good ? out : std::string();
}

/// Without loss.
std::string encode_jpeg2000(const Image& rgb) {
  opj_cparameters_t settings;
  opj_set_default_encoder_parameters(&settings);
  settings.tcp_numlayers = 1;
  settings.cp_disto_alloc = 1;
  settings.tcp_mct = 1;
  // Each further resolution halves the picture, which must keep a pixel.
  while (settings.numresolution > 1 && std::min(rgb.width, rgb.height) >> (settings.numresolution - 1) == 0)
    --settings.numresolution;

  opj_image_cmptparm_t channels[3]{};
  for (auto& channel : channels) {
    channel.dx = channel.dy = 1;
    channel.w = OPJ_UINT32(rgb.width), channel.h = OPJ_UINT32(rgb.height);
    channel.prec = 8;
  }
  const std::unique_ptr<opj_image_t, decltype(&opj_image_destroy)> image(opj_image_create(3, channels, OPJ_CLRSPC_SRGB),
                                                                         opj_image_destroy);
  if (!image) return {};
  image->x1 = OPJ_UINT32(rgb.width), image->y1 = OPJ_UINT32(rgb.height);
  // Image keeps the samples of a pixel together, the library wants a plane for each channel:
  // sample 3 * i + c becomes entry i of plane c.
  for (int c = 0; c < 3; ++c)
    for (std::size_t i = 0, n = std::size_t(rgb.width) * rgb.height; i < n; ++i)
      image->comps[c].data[i] = rgb.samples[3 * i + c];

  // Declared before the stream, and so destroyed after it, because the stream's callbacks use its
  // address.
  MemoryFile file;
  const std::unique_ptr<opj_stream_t, decltype(&opj_stream_destroy)> stream(opj_stream_default_create(OPJ_FALSE),
                                                                            opj_stream_destroy);
  opj_stream_set_user_data(stream.get(), &file, nullptr);
  opj_stream_set_write_function(stream.get(), [](void* data, OPJ_SIZE_T n, void* user) {
    return static_cast<MemoryFile*>(user)->write(data, n), n;
  });
  opj_stream_set_skip_function(
      stream.get(), [](OPJ_OFF_T n, void* user) { return static_cast<MemoryFile*>(user)->at += std::size_t(n), n; });
  opj_stream_set_seek_function(stream.get(), [](OPJ_OFF_T to, void* user) {
    return static_cast<MemoryFile*>(user)->at = std::size_t(to), OPJ_BOOL(OPJ_TRUE);
  });
  const std::unique_ptr<opj_codec_t, decltype(&opj_destroy_codec)> codec(opj_create_compress(OPJ_CODEC_JP2),
                                                                         opj_destroy_codec);
  // The steps have to run in this order, and the first failure skips the rest. The bytes are taken
  // only after opj_end_compress, which completes the file.
  const bool good = opj_setup_encoder(codec.get(), &settings, image.get()) &&
                    opj_start_compress(codec.get(), image.get(), stream.get()) &&
                    opj_encode(codec.get(), stream.get()) && opj_end_compress(codec.get(), stream.get());
  return good ? std::move(file.bytes) : std::string();
}

}  // namespace

std::string encode_picture(const Image& picture, ImageFormat format, double quality) {
  if (picture.width < 1 || picture.height < 1) return {};
  if (format == ImageFormat::Png) return encode_png(picture);
  if (format == ImageFormat::Tiff) return encode_tiff(picture);
  // Goes round once at most, since the copy has three channels.
  if (picture.channels == 4) return encode_picture(without_alpha(picture), format, quality);
  switch (format) {
    case ImageFormat::Ppm:
      return encode_ppm(picture);
    case ImageFormat::Pgm:
      return encode_pgm(picture);
    case ImageFormat::Raw:
      return raw_bytes(picture);
    case ImageFormat::Bmp:
      return encode_bmp(picture);
    case ImageFormat::Jpeg:
      return encode_jpeg(picture, quality);
    case ImageFormat::Gif:
      return encode_gif(picture);
    default:
      return encode_jpeg2000(picture);
  }
}

}  // namespace vortikal
