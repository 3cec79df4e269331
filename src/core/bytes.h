#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

namespace vortikal {

/// Reads binary data without ever leaving it: a read beyond the end gives zeros and makes ok() false.
class ByteReader {
 public:
  explicit ByteReader(std::string_view bytes) : bytes_(bytes) {}
  std::size_t left() const { return bytes_.size() - at_; }
  std::size_t position() const { return at_; }
  bool ok() const { return ok_; }
  void fail() { ok_ = false; }
  std::string_view take(std::size_t n);
  std::uint8_t u8();
  std::uint16_t u16();  ///< most significant byte first, as all of these
  std::uint32_t u32();
  std::int32_t i32() { return std::int32_t(u32()); }
  float f32();
  double f64();
  std::uint32_t u32_little();
  double f64_little();

 private:
  std::string_view bytes_;
  std::size_t at_ = 0;
  bool ok_ = true;
};

class ByteWriter {
 public:
  const std::string& bytes() const { return bytes_; }
  std::string release() { return std::move(bytes_); }
  void reserve(std::size_t n) { bytes_.reserve(n); }
  void text(std::string_view t) { bytes_.append(t); }
  void u8(std::uint8_t v) { bytes_.push_back(char(v)); }
  void u16(std::uint16_t v);  ///< most significant byte first, as all of these
  void u32(std::uint32_t v);
  void i32(std::int32_t v) { u32(std::uint32_t(v)); }
  void f32(float v);
  void f64(double v);
  void u32_little(std::uint32_t v);
  void f64_little(double v);

 private:
  std::string bytes_;
};

}  // namespace vortikal
