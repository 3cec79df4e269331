#pragma once

#include <string>

namespace vortikal {

// Small live views of the link on pages of the control panel.

/// On the pages of this mask; the area in panel units. It shows the link at the zoom of the view.
void add_arena_portal(const std::string& name, int tag, unsigned panels, double x, double y, double width,
                      double height);
/// From now on the portal shows the link at this zoom, which may change.
void set_portal_vscale(const std::string& name, const double* vscale);

void register_portals();

}  // namespace vortikal
