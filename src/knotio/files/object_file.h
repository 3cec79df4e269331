#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/bytes.h"
#include "core/hooks.h"
#include "knotio/files/point_sections.h"
#include "knotio/objects/knot.h"

namespace vortikal {

// Knots as files that don't touch the link: names, META data, colours and points. Several of them in a row are a movie.

/// Reads the next knot into a fresh one and stops right behind it. On false the knot keeps what was good.
bool knot_read_binary(ByteReader& in, Knot& knot);
std::string knot_write_binary(const Knot& knot, PointFormat points = PointFormat::Floats);

/// The first knot of a file; nothing after a message when it can't be opened, or when it holds none.
std::optional<Knot> read_knot_object(const std::string& path);

/// Gets what the reader has to say, without a newline; silent while it is empty.
extern Slot<void(std::string_view)> chunk_message_hook;

}  // namespace vortikal
