#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace vortikal {

/// A picture in memory: 8 bits a sample, rows from the top, 3 (RGB) or 4 (RGBA) samples a pixel.
struct Image {
  int width = 0, height = 0, channels = 3;
  std::vector<std::uint8_t> samples;

  Image() = default;
  Image(int w, int h, int c) : width(w), height(h), channels(c), samples(std::size_t(w) * h * c) {}
  std::uint8_t* pixel(int x, int y) { return &samples[(std::size_t(y) * width + x) * channels]; }
  const std::uint8_t* pixel(int x, int y) const { return &samples[(std::size_t(y) * width + x) * channels]; }
};

enum class ImageFormat { Ppm, Pgm, Raw, Bmp, Jpeg, Png, Tiff, Gif, Jpeg2000 };

/// The bytes of a picture file; empty when the picture can't be written in this format. The alpha channel is kept where
/// the format has one. The quality, from 0 to 1, is that of JPEG.
std::string encode_picture(const Image& picture, ImageFormat format, double quality = 0.75);

}  // namespace vortikal
