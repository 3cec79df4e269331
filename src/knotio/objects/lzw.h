#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vortikal {

// Lempel-Ziv-Welch with codes of 9 to 12 bits, the lowest bit first. A full dictionary starts over; nothing in the
// stream tells where.

namespace lzw {

struct Stream {
  std::string bytes;
  std::size_t bits = 0;
};
/// Nothing after a message for an empty input.
std::optional<Stream> easyEncode(std::string_view input);
/// Nothing after a message when the bytes are damaged or stand for more than `capacity` bytes.
std::optional<std::string> easyDecode(std::string_view bytes, std::size_t bits, std::size_t capacity);

}  // namespace lzw

/// Decodes and tells whether that gives just as many bytes as expected; they are in `data` then.
bool lzw_decode_and_compare(std::string& data, std::size_t expected, std::string_view bytes, std::size_t bits);

/// The data of an LZWE file, by its exact path. Tells what it does; nothing after a message.
std::optional<std::string> lzwe_read(const std::string& path, bool verbose = true);
/// What such a file holds for these data, which can't be empty.
std::optional<std::string> lzwe_content(std::string_view data);

}  // namespace vortikal
