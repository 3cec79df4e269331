#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace vortikal {

/// A picture as one byte a pixel and the colours that these stand for.
struct IndexedPicture {
  std::vector<std::array<std::uint8_t, 3>> colours;
  std::vector<std::uint8_t> indices;
};
/// From red, green and blue of each pixel. Exact while there are at most 256 colours.
IndexedPicture choose_palette(std::span<const std::uint8_t> rgb);

}  // namespace vortikal
