#pragma once

#include <string>

namespace vortikal {

/// Heights of a surface, measured with an atomic force microscope: 256 rows of 256 whole numbers.
/// The link becomes their points. False after a message, and the link is as it was.
bool afm_read(const std::string& path);
/// Of the next link, points would show next to nothing: they end with this one, and come back with it.
void show_measured_points();
/// Whether the link is such points.
bool link_is_measured();
void register_measured_points();

}  // namespace vortikal
