/*
 * Converts numbers and points to and from binary data in either byte order. Every read goes
 * through `take`, which notes a read beyond the end for good, so a caller can read a whole record
 * and ask `ok()` afterwards. Single values are written byte by byte, runs of points through a
 * block of swapped words.
 */
#include "core/bytes.h"

#include <algorithm>
#include <array>
#include <bit>
#include <limits>

namespace vortikal {

std::string_view ByteReader::take(std::size_t n) {
  // Compared with what is left, because `at_ + n` could overflow for a huge n. A failed read moves
  // to the end, so that later ones do not pick up bytes from the middle.
  if (n > left()) {
    ok_ = false;
    at_ = bytes_.size();
    return {};
  }
  at_ += n;
  return bytes_.substr(at_ - n, n);
}

namespace {

// The machine's order is least significant byte first; what the compiler makes of these is one load and one swap.
template <class Unsigned>
Unsigned read_big(std::string_view bytes) {
  Unsigned v = 0;
  // The bytes must be unsigned here, or those above 127 would spread their sign over the rest.
  // 0x12, 0x34 gives 0x1234, and an empty view gives 0.
  for (unsigned char c : bytes) v = Unsigned(v << 8 | c);
  return v;
}
template <class Unsigned>
Unsigned read_little(std::string_view bytes) {
  Unsigned v = 0;
  for (std::size_t i = bytes.size(); i-- > 0;) v = Unsigned(v << 8 | (unsigned char)(bytes[i]));
  return v;
}
template <class Unsigned>
void write(std::string& out, Unsigned v, bool big) {
  char bytes[sizeof v];
  // For two bytes, the big order shifts by 8 and then 0, the little one by 0 and then 8.
  for (std::size_t i = 0; i < sizeof v; ++i) bytes[i] = char(v >> 8 * (big ? sizeof v - 1 - i : i));
  out.append(bytes, sizeof v);
}

std::uint32_t float_bits(float v) {
  constexpr float kMost = std::numeric_limits<float>::max();  // a double that was larger has become infinite
  return std::bit_cast<std::uint32_t>(std::clamp(v, -kMost, kMost));
}
/// Links are long, so many points are appended at once.
template <class Word, class Convert>
void append_coordinates(std::string& out, std::span<const Vector3> points, Convert convert) {
  // Room for 256 points of three words, reused for each block.
  std::array<Word, 3 * 256> words;
  while (!points.empty()) {
    const auto some = points.first(std::min(points.size(), words.size() / 3));
    std::size_t n = 0;
    for (const Vector3& p : some)
      for (const double x : {p.x, p.y, p.z}) words[n++] = convert(x);
    // The words go out as they lie in memory, so `convert` must have swapped them already.
    out.append(reinterpret_cast<const char*>(words.data()), n * sizeof(Word));
    points = points.subspan(some.size());
  }
}

}  // namespace

std::uint8_t ByteReader::read_byte() {
  return read_big<std::uint8_t>(take(1));
}
std::uint16_t ByteReader::read_short_be() {
  return read_big<std::uint16_t>(take(2));
}
std::uint32_t ByteReader::read_unsigned_be() {
  return read_big<std::uint32_t>(take(4));
}
float ByteReader::read_float_be() {
  return std::bit_cast<float>(read_unsigned_be());
}
double ByteReader::read_double_be() {
  return std::bit_cast<double>(read_big<std::uint64_t>(take(8)));
}
std::uint32_t ByteReader::read_int_le() {
  return read_little<std::uint32_t>(take(4));
}
double ByteReader::read_double_le() {
  return std::bit_cast<double>(read_little<std::uint64_t>(take(8)));
}

void ByteWriter::write_short_be(std::uint16_t v) {
  write(bytes_, v, true);
}
void ByteWriter::write_unsigned_be(std::uint32_t v) {
  write(bytes_, v, true);
}
void ByteWriter::write_float_be(float v) {
  write(bytes_, float_bits(v), true);
}
void ByteWriter::write_double_be(double v) {
  write(bytes_, std::bit_cast<std::uint64_t>(v), true);
}
void ByteWriter::write_floats_be(std::span<const Vector3> points) {
  append_coordinates<std::uint32_t>(bytes_, points, [](double x) { return __builtin_bswap32(float_bits(float(x))); });
}
void ByteWriter::write_doubles_be(std::span<const Vector3> points) {
  append_coordinates<std::uint64_t>(bytes_, points,
                                    [](double x) { return __builtin_bswap64(std::bit_cast<std::uint64_t>(x)); });
}
void ByteWriter::write_int_le(std::uint32_t v) {
  write(bytes_, v, false);
}
void ByteWriter::write_double_le(double v) {
  write(bytes_, std::bit_cast<std::uint64_t>(v), false);
}

}  // namespace vortikal
