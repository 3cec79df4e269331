#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// The projection of all crossing computations. `Test` is the same as `Z`.
enum class XingProjection { X, Y, Z, View, Test };
XingProjection xing_projection();
void set_xing_projection(XingProjection projection);
/// "x", "y", "z", "view" or "test".
std::string_view xing_projection_name();
/// What the word `-projection` of several commands does: chooses the named projection, if there is a name, and tells
/// the present one. It can only be changed with graphics.
void xing_projection_option(std::string_view name);

/// One crossing of the projected link. A cylinder is named by its start bead, which it owns, unlike its end bead.
struct XingRecord {
  int id = 0;                     ///< in order of discovery, from 0
  int dt_under = 0, dt_over = 0;  ///< labels of the two passages, the lower one negative; 0 until `label_passages`
  int visit = 0;                  ///< order in which a walk along the link first meets the crossings, from 1
  int under_cyl = 0, over_cyl = 0;
  double t_under = 0, t_over = 0;  ///< position along the projected cylinder, 0 to 1
  double x = 0, y = 0;             ///< projected position
  double z = 0;                    ///< mean height of the start beads in space
  int sign = 0;                    ///< +1 when the lower strand passes from right to left under the upper one
  double angle = 0;                ///< of the upper strand in the projection plus 45 degrees, in radians
};

/// The crossings of one projection.
struct XingList {
  std::vector<XingRecord> xings;  ///< in order of discovery
  int writhe = 0;                 ///< sum of the signs
  bool strands_meet = false;      ///< in space, so that nothing tells which one is above

  int count() const { return int(xings.size()); }
  /// The crossings along a cylinder in their order, as indices into `xings`.
  std::span<const int> along(int cylinder) const;

  std::vector<int> passages, first_passage;  ///< those of cylinder i stand at first_passage[i] to first_passage[i + 1]
};

/// From this many crossings along z on, no crossing computation starts.
inline constexpr int kTooManyCrossings = 334;
void tell_crossing_limit();
/// Whether the link is fit for crossing computations; false after a message. To be asked first. It looks along z,
/// whatever the projection is, and refuses too many crossings.
bool xing_check_link(bool require_closed = true);
/// The crossings in the present projection; with `between_components` only those of two components.
XingList xing_compute(bool between_components = false);
/// The same as the diagram of a link, which its codes, numbers and polynomials are taken from; nothing after a message
/// when strands lie on each other or the view shows another link.
std::optional<XingList> link_diagram(bool between_components = false);
/// Only their number.
int xing_count();
/// Prints the crossings along each cylinder on standard output.
void xing_print_cylinders(const XingList& list);
/// The number of crossings seen along a direction of any length.
int count_crossings(const Vector3& direction);
/// The places of the beads as they are seen along it; there must be room for them.
void project_along(const Vector3& direction, std::vector<Vector3>& points);

/// The crossings of the projection along z; nothing after a message of the fitness check.
std::optional<std::vector<XingRecord>> xing_list_z_projection();
/// Projected position of a crossing of the present projection; nothing after a message.
std::optional<Vector3> find_xing_position(int id);

void register_crossing_commands();

}  // namespace vortikal
