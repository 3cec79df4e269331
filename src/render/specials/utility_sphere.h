#pragma once

namespace vortikal {

// How the utility sphere looks, which is the container of `wall` and a tool of many commands. The special item `sphere`
// shows it.

/// The lines of a unit sphere: circles of latitude and lines of longitude, with the first one and the steps in degrees.
void draw_lat_long_sphere(int parallels, int meridians, double colatitude, double colatitude_step, double longitude,
                          double longitude_step);
/// The same with the numbers that `sphere cheapo` chose.
void draw_sphere_latlong();

/// Puts the objects that control the sphere on a page of the control panel.
void build_utility_sphere_panel(unsigned panels, unsigned subpanels, double x, double y, double width = 70,
                                double height = 10);

void register_utility_sphere();

}  // namespace vortikal
