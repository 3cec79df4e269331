#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "core/bytes.h"
#include "core/vector.h"

namespace vortikal {

// The sections of a knot file that hold the points of a component.

enum class PointFormat {
  Floats,        ///< LOCF
  Doubles,       ///< LOCD
  WholeNumbers,  ///< LOCI
  Shorts,        ///< LOCS: 16 bits for each coordinate, from the corner of a box that holds all points
  Steps,         ///< LOCC: 8 bits for each coordinate, from point to point
};
std::optional<PointFormat> point_format(std::string_view tag);

/// The whole section with its tag. Where the format would lose the shape, the points are written as doubles.
void write_points(ByteWriter& out, PointFormat format, std::span<const Vector3> points, bool closed);
/// How many points a payload of this size holds.
std::size_t count_points(PointFormat format, std::size_t size);
/// Reads so many from the payload.
void read_points(ByteReader& payload, PointFormat format, std::span<Vector3> points);

}  // namespace vortikal
