/*
 * Packs a lattice polygon into a start point and one direction code for each step, and unpacks it
 * again. Writer and reader must agree on the order of bits, the lowest first, and on the filling
 * of the last byte with ones.
 */
#include "knotio/files/cube_record.h"

#include "core/output.h"
#include "lattice/engine/directions.h"

namespace vortikal {

namespace {

constexpr int kBits = 3;

// Rounded up to whole bytes: 5 steps need 15 bits, hence 2 bytes.
std::size_t bytes_of_steps(std::size_t n) {
  return (kBits * n + 7) / 8;
}

}  // namespace

bool cube_write(ByteWriter& out, std::span<const Vector3> polygon, bool open) {
  const std::size_t n = polygon.size() - open;
  std::string steps(bytes_of_steps(n), '\0');
  std::size_t bit = 0;
  const auto put = [&](bool set) {
    steps[bit / 8] |= char(set << bit % 8);
    ++bit;
  };
  for (std::size_t i = 0; i < n; ++i) {
    // The index wraps round, so a closed polygon gets its step from the last point back to the
    // first.
    const IntVector3 step = ivec_from_vec(polygon[(i + 1) % polygon.size()] - polygon[i]);
    const Direction code = direction_of(step);
    if (code == kNoDirection) return report_failure(text_printf("!bad increment (%d %d %d)", step.x, step.y, step.z));
    for (int k = 0; k < kBits; ++k) put(code >> k & 1);
  }
  while (bit % 8) put(true);
  const IntVector3 start = n ? ivec_from_vec(polygon[0]) : IntVector3{};
  // Rounding moves a point by less than this; a larger distance means that the coordinates didn't
  // fit into whole numbers.
  if (n && vec_dist(vec_from_ivec(start), polygon[0]) > 1) return report_failure("!too far away for a lattice polygon");
  out.text("CUBE");
  // Four numbers of 4 bytes come before the steps: 4 steps take 2 bytes, which gives a length of
  // 18.
  out.write_unsigned_be(std::uint32_t(steps.size() + 16));
  out.write_unsigned_be(std::uint32_t(n));
  for (const int x : {start.x, start.y, start.z}) out.write_int_be(x);
  out.text(steps);
  return true;
}

std::size_t cube_size(ByteReader in) {
  return 16 + bytes_of_steps(in.read_unsigned_be());
}

std::optional<std::vector<Vector3>> cube_read(ByteReader& in) {
  const std::size_t n = in.read_unsigned_be();
  IntVector3 place;
  place.x = in.read_int_be(), place.y = in.read_int_be(), place.z = in.read_int_be();
  const std::string_view steps = in.take(bytes_of_steps(n));
  // Checked before `reserve`, so a damaged count can't ask for memory that the data doesn't bear
  // out.
  if (!in.ok()) {
    report_message("!end of data in a lattice polygon");
    return std::nullopt;
  }
  std::size_t bit = 0;
  const auto next = [&] {
    const bool set = (unsigned char)steps[bit / 8] >> bit % 8 & 1;
    ++bit;
    return set;
  };
  std::vector<Vector3> polygon;
  polygon.reserve(n);
  Vector3 p = vec_from_ivec(place);
  for (std::size_t i = 0; i < n; ++i) {
    int code = 0;
    for (int k = 0; k < kBits; ++k) code |= next() << k;
    // Three bits can hold codes up to 7, and one without a direction would index past the table.
    if (code >= std::ssize(kUnit)) {
      report_message("!bad step in a lattice polygon");
      return std::nullopt;
    }
    // The point before each step is stored; the place after the last step isn't, nor is it
    // compared with the start.
    polygon.push_back(p);
    p += vec_from_ivec(kUnit[code]);
  }
  while (bit % 8)
    if (!next()) {
      report_message("!bad bit seen!");
      return std::nullopt;
    }
  return polygon;
}

}  // namespace vortikal
