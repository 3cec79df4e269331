#pragma once

namespace vortikal {

/// Zooms out when the link reaches farther from the origin than is seen at zoom 1. Nobody has chosen that zoom, and so
/// the old one comes back with the next link.
void zoom_out_to_link(double seen);
void zoom_out_to_link();  ///< until it is in view from every side
/// `vscale`, or what it was before somebody zoomed out to the present link.
double zoom_without_link();
/// For a page that shows something else and needs `vscale` for that: the link's zoom lies here until null is given.
void keep_links_zoom_in(double* place);
void register_link_zoom();

}  // namespace vortikal
