#pragma once

namespace vortikal {

struct ComponentRecord;

/// The scene of `dfunc new`: every component is drawn by its own letters, which `mode LETTERS COMPONENT`
/// gives it. s smooth tube, c cylinders, B beads, b beads of the radius `bradius`, x trough. A component without
/// letters is drawn by the layers of `mode`.
void draw_scene_by_letters();

/// The radius of the tube that the view shows along a component, or without tubes of its cylinders, at this bead. What
/// lies on a strand asks here.
double drawn_radius(const ComponentRecord& component, int bead);

}  // namespace vortikal
