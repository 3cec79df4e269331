#pragma once

#include <string>

namespace vortikal {

/// Writes the page that the panel shows as Encapsulated PostScript; only the objects whose lower edge lies between
/// these heights, in panel units.
void panel_eps_write(const std::string& name, double low, double high);

}  // namespace vortikal
