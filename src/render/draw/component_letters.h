#pragma once

namespace vortikal {

/// The scene of `dfunc new`: every component is drawn by its own letters, which `mode LETTERS COMPONENT`
/// gives it. s smooth tube, c cylinders, B beads, b beads of the radius `bradius`, x trough. A component without
/// letters is drawn by the layers of `mode`.
void draw_scene_by_letters();

}  // namespace vortikal
