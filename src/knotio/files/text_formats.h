#pragma once

#include <optional>
#include <string>

namespace vortikal {

/// The link as text for other programs, by the number of `sformat`; nothing after a message. One that continues a file
/// is kept apart from the last component there.
std::optional<std::string> write_text_formats(int format, bool continues = false);
bool is_text_format(int format);
/// What is left of a coordinate in such a text. The usual numbers are taken as exact.
double printed_coordinate(int format, double x);
/// Whether the rounded steps of a link lead past its beads. Those of one that only resembles a lattice link may push
/// the components into each other.
bool steps_keep_places();
/// The steps of a lattice knot as the letters N, E, W, S, U, D; nothing after a message. A single bead has none, which
/// is told.
std::optional<std::string> build_newsud_string();
/// Whether `save` tells that it uses the old method. Both write the same letters.
inline bool old_newsud_method = false;

/// Prints a coordinate with this printf conversion from now on; false after a message.
bool set_coordinate_format(const std::string& format);
const std::string& coordinate_format();

}  // namespace vortikal
