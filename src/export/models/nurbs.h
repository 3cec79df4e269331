#pragma once

#include <string>
#include <vector>

#include "core/vector.h"

namespace vortikal {

class OutputFile;

/// The control points of a smooth surface: rings of `nu` points, `nv` of them.
struct ControlNet {
  int nu = 0, nv = 0;
  bool u_closed = true, v_closed = true;  ///< around a ring; from the last ring to the first
  std::vector<Vector3> points;            ///< ring by ring
  std::vector<Vector3> normals;           ///< at the points; only tubes have them

  /// Indices go round.
  int index(int u, int v) const { return (u % nu + nu) % nu + nu * ((v % nv + nv) % nv); }
  const Vector3& at(int u, int v) const { return points[index(u, v)]; }
};
/// The net of a component's tube.
ControlNet init_NURBS_Bezier(int component);

/// From the value of group 71 of a polygon mesh to the end of the file. The first extra points of each ring and the
/// first extra rings come once more at the ends.
void nurbs_write_dxf_mesh(OutputFile& file, const ControlNet& net, int extra_points = 0, int extra_rings = 0);
/// A bicubic patch in the SDL scene language.
void sdl_write_patch(OutputFile& file, const ControlNet& net, const std::string& patch, const std::string& shader);

/// The commands `dxf`, `sdxf` and `sdl`.
void register_nurbs_commands();

}  // namespace vortikal
