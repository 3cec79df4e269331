#pragma once

namespace vortikal {

/// Zooms out when the link reaches farther from the origin than is seen at zoom 1. Nobody has chosen that zoom, and so
/// the old one comes back with the next link.
void zoom_out_to_link(double seen);
/// `vscale`, or what it was before somebody zoomed out to the present link.
double zoom_without_link();
void register_link_zoom();

}  // namespace vortikal
