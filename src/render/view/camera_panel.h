#pragma once

namespace vortikal {

/// Registers the camera settings at the bottom of the surface page: field of view and distance, which can be coupled so
/// that the picture keeps its size, and the projection.
void register_camera_panel();

}  // namespace vortikal
