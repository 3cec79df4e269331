#pragma once

#include <optional>
#include <span>
#include <vector>

#include "core/bytes.h"
#include "core/vector.h"

namespace vortikal {

// Closed polygons on the cubic lattice in three bits a step: the section CUBE of knot files, and records that stand one
// behind the other in sequences.

/// The whole record with its tag. False after a message, and then nothing is written, when a step isn't of length 1 or
/// the start is no place for whole numbers. An open arc has no closing step, and its last point isn't among those that
/// are read back.
bool cube_write(ByteWriter& out, std::span<const Vector3> polygon, bool open = false);
/// What follows the length has so many bytes. The number of steps tells, since the length itself may be wrong.
std::size_t cube_size(ByteReader in);
/// Reads what follows the length; nothing after a message when it is damaged.
std::optional<std::vector<Vector3>> cube_read(ByteReader& in);

}  // namespace vortikal
