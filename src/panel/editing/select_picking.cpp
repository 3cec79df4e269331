/*
 * Finds what lies under the mouse by comparing positions projected into the window, in pixels.
 * find_hover_item tries the handles, then the strands, and hover_over stores the result in the
 * shared hover_item, redrawing the view when it has changed. An item holds just a kind and an
 * index, so it can outlive what it names; its conversion to bool tests it against the present link
 * and should come before place().
 */
#include "panel/editing/select_picking.h"

#include <vector>

#include "app/shell/windows.h"
#include "core/geometry.h"
#include "core/link.h"
#include "panel/editing/edit_settings.h"
#include "panel/toolkit/panel_window.h"
#include "render/camera/camera.h"
#include "render/draw/beads.h"
#include "render/specials/clip_plane.h"

namespace vortikal {

HoverItem hover_item;

namespace {

constexpr double pick_tolerance = 12;  // pixels
constexpr double kHandleDistance = 40;

bool beads_pickable = true, cylinders_pickable = true;

/// Points in front of the viewer, without their depth.
struct WindowPoint {
  Vector3 at;
  bool visible;
};
WindowPoint window_point(const Vector3& world) {
  // The depth is set to 0 so that distances between such points are plain pixels. It survives as
  // the flag, which is true strictly between the near and the far plane.
  const Vector3 p = view_project(world);
  return {{p.x, p.y, 0}, p.z > 0 && p.z < 1};
}

HoverItem find_handle(const Vector3& mouse) {
  HoverItem found;
  // Starting at the tolerance makes one variable serve as limit and as best so far: a handle at 12
  // pixels is missed, one at 11.9 is found.
  double best = pick_tolerance;
  for (int k = 0; k < link.component_count; ++k) {
    if (link.component[k].hidden()) continue;
    const double d = vec_dist(component_handle_point(k, 0), mouse);
    if (d < best) best = d, found = {kHandleItem, k};
  }
  return found;
}

/// Whether the clip plane leaves a cylinder where the mouse is.
bool is_seen_at(const Vector3& mouse, int cylinder) {
  // Copies, since leave_shown_part may shorten the segment; the mouse is then tested against what
  // remains.
  Vector3 from = link.position[cylinder], to = link.position[link.next[cylinder]];
  return leave_shown_part(from, to) &&
         in_segment_strip(pick_tolerance, window_point(from).at, window_point(to).at, mouse);
}

HoverItem find_strand(const Vector3& mouse) {
  // Value-initialized, so points that the first loop skips, such as those of hidden components,
  // stay not visible. The second loop relies on that, as it doesn't ask for hidden components
  // itself.
  std::vector<WindowPoint> points(link.bead_count);
  HoverItem bead, cylinder;
  double best = pick_tolerance;
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord c = shown_part(link.component[k]);
    if (c.hidden()) continue;
    for (int b = c.first; b <= c.last; ++b) {
      points[b] = window_point(link.position[b]);
      const double d = vec_dist(points[b].at, mouse);
      // The clip test comes last and so runs just for beads that are nearer than the best one.
      if (points[b].visible && d < best && bead_is_seen(b)) best = d, bead = {kBeadItem, b};
    }
  }
  if (beads_pickable && bead.kind) return bead;
  if (!cylinders_pickable) return {};
  for (int k = 0; k < link.component_count; ++k) {
    const ComponentRecord c = shown_part(link.component[k]);
    for (int b = c.first; b <= last_cylinder(c); ++b) {
      // No distances are compared here: of several cylinders under the mouse the last one wins.
      const WindowPoint &from = points[b], &to = points[link.next[b]];
      if (from.visible && to.visible && in_segment_strip(pick_tolerance, from.at, to.at, mouse) && is_seen_at(mouse, b))
        cylinder = {kCylinderItem, b};
    }
  }
  return cylinder;
}

void hover_over(const HoverItem& item) {
  // Mouse motion over the same item causes no redraw.
  if (item == hover_item) return;
  hover_item = item;
  redisplay_window(kViewWindow);
}

}  // namespace

HoverItem::operator bool() const {
  return kind == kHandleItem ? valid_component(index) : kind != kNoItem && valid_component(component());
}
int HoverItem::component() const {
  return kind == kHandleItem ? index : component_of_bead(index);
}
Vector3 HoverItem::place() const {
  // Not meant for a handle, whose index is a component and not a bead.
  const Vector3& bead = link.position[index];
  return kind == kCylinderItem ? vec_midpoint(bead, link.position[link.next[index]]) : bead;
}

void find_hover_item(int x, int y) {
  // GLUT counts y from the top, the projection from the bottom: in a window 600 high, 10 becomes
  // 590.
  const Vector3 mouse{double(x), double(windows[kViewWindow].height - y), 0};
  HoverItem item;
  if (handles_are_shown()) item = find_handle(mouse);
  hover_over(item.kind ? item : find_strand(mouse));
}
void forget_hover_item() {
  hover_over({});
}

void set_pickable_kinds(std::string_view letters) {
  beads_pickable = letters.find('b') != letters.npos;
  cylinders_pickable = letters.find('c') != letters.npos;
}

bool handles_are_shown() {
  return edit_settings.show & kShowHandles && current_panel() == panel_mask(kEditPanel);
}

bool bead_is_seen(int bead) {
  Vector3 at = link.position[bead];
  // The bead must belong to a component. A segment with both ends at the bead lets the clip test
  // for cylinders serve for a point.
  return bead <= shown_part(link.component[component_of_bead(bead)]).last && leave_shown_part(at, at);
}

Vector3 component_handle_point(int component, double depth) {
  const int first = link.component[component].first, next = link.next[first];
  const Vector3 centre{windows[kViewWindow].width / 2.0, windows[kViewWindow].height / 2.0, 0};
  const Vector3 from = window_point(link.position[first]).at - centre,
                to = window_point(link.position[next]).at - centre,
                middle = window_point(vec_midpoint(link.position[first], link.position[next])).at - centre;
  // At right angles to the cylinder, away from the middle of the window.
  const Vector3 along = vec_unit(to - from);
  // Taking away the part along the cylinder leaves the part across it. For along = (1,0) and a
  // middle in direction (0.6,0.8), (0,0.8) is left, so the handle stands 40 pixels above the
  // cylinder's middle.
  Vector3 outwards = vec_unit(vec_unit(middle) - vec_dot(vec_unit(middle), along) * along);
  // Nothing is left when the cylinder points at the window's centre or has its middle there. A
  // quarter turn of its direction is used then, or straight up when it is seen end-on.
  if (outwards == kOrigin) outwards = along == kOrigin ? kAxisY : vec_cross(kAxisZ, along);
  const Vector3 handle = centre + middle + kHandleDistance * outwards;
  return {handle.x, handle.y, depth};
}

Vector3 direction_to_viewer(int x, int y) {
  const double up = windows[kViewWindow].height - y;
  // From the far plane, depth 1, to the near one, depth 0, so the direction is also right in
  // perspective, where it varies across the window.
  return vec_unit(view_unproject({double(x), up, 0}) - view_unproject({double(x), up, 1}));
}

}  // namespace vortikal
