#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "core/vector.h"

namespace vortikal {

// "be": the most significant byte comes first, "le": the least significant one.

/// Reads binary data without ever leaving it: a read beyond the end gives zeros and makes ok() false.
class ByteReader {
 public:
  explicit ByteReader(std::string_view bytes) : bytes_(bytes) {}
  std::size_t left() const { return bytes_.size() - at_; }
  std::size_t position() const { return at_; }
  bool ok() const { return ok_; }
  void fail() { ok_ = false; }
  std::string_view take(std::size_t n);
  std::uint8_t read_byte();
  std::uint16_t read_short_be();
  std::uint32_t read_unsigned_be();
  std::int32_t read_int_be() { return std::int32_t(read_unsigned_be()); }
  float read_float_be();
  double read_double_be();
  std::uint32_t read_int_le();
  double read_double_le();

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
  void write_byte(std::uint8_t v) { bytes_.push_back(char(v)); }
  void write_short_be(std::uint16_t v);
  void write_unsigned_be(std::uint32_t v);
  void write_int_be(std::int32_t v) { write_unsigned_be(std::uint32_t(v)); }
  void write_float_be(float v);
  void write_double_be(double v);
  void write_floats_be(std::span<const Vector3> points);
  void write_doubles_be(std::span<const Vector3> points);
  void write_int_le(std::uint32_t v);
  void write_double_le(double v);

 private:
  std::string bytes_;
};

}  // namespace vortikal
