/*
 * Beads become picture points with x and y in the plane and z towards the viewer, and find_diagram
 * makes the list of crossings from these. The commands and conditions reach it through
 * projection_is_true, which refuses a view that would show another link. The chosen projection is
 * shared state that lasts until it is changed or reset. Counting along a free direction takes its
 * own path through project_along and count_in_plane and leaves that state alone. A caller asks
 * xing_check_link first, since xing_compute itself refuses nothing.
 */
#include "dynamics/measures/crossings.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "command/command.h"
#include "command/conditions.h"
#include "command/harmless.h"
#include "command/reset.h"
#include "core/files.h"
#include "core/kept.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/time.h"
#include "dynamics/measures/crossing_search.h"
#include "dynamics/measures/diagram.h"
#include "render/camera/camera.h"

namespace vortikal {

namespace {

// The order is that of XingProjection, because names and values are turned into each other by
// index: "view" stands at 3, which is View.
constexpr std::string_view kNames[] = {"x", "y", "z", "view", "test"};

XingProjection projection = XingProjection::Z;

/// Grows towards the eye. Unlike the depth in the window it doesn't depend on how near the clip planes are, and
/// straight strands stay straight with it; below 0 behind the eye of a perspective view.
double seen_nearness(const Vector3& p) {
  // The eye looks along negative z, so in front of it -1 / z is positive and grows as a bead comes
  // closer: z = -10 gives 0.1 and z = -2 gives 0.5. Entry 11 of the projection matrix is 0 for a
  // parallel view, where z itself will do.
  const double z = mat4_transform_point(view.cached_modelview, p).z;
  return view.cached_projection[11] == 0 ? z : -1 / z;
}

/// Two axes in the picture and one to the viewer.
Vector3 project(const Vector3& p) {
  // X and Y are rotations, not mere swaps of axes: the minus signs keep right, up and towards the
  // viewer a right-handed set. Without them the picture would be a mirror image and all crossing
  // signs would flip.
  switch (projection) {
    case XingProjection::X:
      return {p.z, p.y, -p.x};
    case XingProjection::Y:
      return {p.x, -p.z, p.y};
    case XingProjection::View: {
      const Vector3 seen = view_project(p);
      return {seen.x, seen.y, seen_nearness(p)};
    }
    // Z and Test take the points as they are.
    default:
      return p;
  }
}

std::vector<Vector3> projected_link() {
  // seen_nearness reads the cached matrices, so they must be up to date before the first bead is
  // projected.
  if (projection == XingProjection::View) refresh_view_matrices();
  std::vector<Vector3> points(link.bead_count);
  std::transform(link.position.begin(), link.position.begin() + link.bead_count, points.begin(), project);
  return points;
}

/// Whether the present projection shows the link as it is; false after a message. Only a view may not.
bool projection_is_true(bool between_components = false) {
  // The fixed axes only rotate the link, so they can neither mirror nor flatten it.
  if (projection != XingProjection::View || link.bead_count == 0) return true;
  if (!check_strands(between_components)) return false;
  const std::vector<Vector3> points = projected_link();
  const auto refuse = [](const char* why) {
    return report_failure(text_printf("!%s; `dowker proj z' looks along the z axis instead", why));
  };
  const Matrix4 &m = view.cached_modelview, &p = view.cached_projection;
  const bool perspective = p[11] != 0;
  // A bead behind the eye has a nearness below 0, and one in the plane of the eye an infinite one;
  // both are refused.
  if (perspective && !std::ranges::all_of(points, [](const Vector3& at) { return at.z > 0 && std::isfinite(at.z); }))
    return refuse("part of the link lies behind the eye");
  // The triple product of the columns is the determinant: negative for a mirroring view, near 0
  // for a flattening one. Dividing out the cube of the longest column makes the test independent
  // of zoom. Columns at right angles with lengths 1, 1 and 1e-8 give 1e-8, which is below 1e-7 and
  // refused. Written as a negated comparison, the test refuses NaN too.
  const Vector3 x{m[0], m[1], m[2]}, y{m[4], m[5], m[6]}, z{m[8], m[9], m[10]};
  const double longest = std::max({vec_length(x), vec_length(y), vec_length(z)});
  const double volume = vec_dot(vec_cross(x, y), z) * (p[0] * p[5] - p[1] * p[4] < 0 ? -1 : 1);
  // In a picture that is much flatter, strands cross at angles which are nothing but rounding.
  if (!(std::abs(volume) > 1e-7 * longest * longest * longest) ||
      !picture_tells_strands_apart(points, between_components))
    return refuse("the view shows the link too flat or too small");
  return volume > 0 || refuse("the view shows the mirror image of the link");
}

// The number of pairs is the answer as long as no bead lies exactly on another strand. One tilted
// pair is enough to have the whole picture counted by find_diagram instead. The search is kept for
// each thread, and its result is used before the next search overwrites it.
int count_in_plane(const std::vector<Vector3>& points) {
  thread_local CrossingSearch search;
  const std::vector<CrossingPair>& pairs = search.find(points);
  if (std::none_of(pairs.begin(), pairs.end(), [](const CrossingPair& p) { return p.tilted; }))
    return int(pairs.size());
  return find_diagram(points).count();
}

void print_finds(const XingList& list) {
  std::printf("\n");
  for (const XingRecord& x : list.xings) {
    // The cylinder with the lower number comes first, and its position too: 7 over 3 is printed as
    // "cyl 3 under 7" with t_under before t_over.
    const bool over_first = x.over_cyl < x.under_cyl;
    std::printf("xing %d: cyl %d %s %d   %f %f  %d\n", x.id, std::min(x.over_cyl, x.under_cyl),
                over_first ? "over" : "under", std::max(x.over_cyl, x.under_cyl), over_first ? x.t_over : x.t_under,
                over_first ? x.t_under : x.t_over, x.sign);
  }
}

// Of the ten columns the second is a constant 0; cylinders and positions both name the lower
// strand first.
std::string info_line(const XingRecord& x) {
  return text_printf("%d %d %d %d %f %f %f %f %f %d\n", x.id, 0, x.under_cyl, x.over_cyl, x.t_under, x.t_over, x.x, x.y,
                     x.angle, x.sign);
}

/// `crossing [FILE]`: one line for each crossing, behind a line with the numbers of beads and components. Without a
/// file they go to the console and to standard output, the first line only there.
void crossing_command(const CommandWords& line) {
  if (!xing_check_link()) return;
  const std::optional<XingList> list = link_diagram();
  if (!list) return;
  std::string header = text_printf("%d %d\n", link.bead_count, link.component_count), text;
  for (const XingRecord& xing : list->xings) text += info_line(xing);
  if (line.count() < 1) {
    // Without a console window only the header is printed here, and the crossings go through
    // output_text alone.
    std::fputs((header + (console_window ? text : "")).c_str(), stdout);
    return output_text(text);
  }
  const std::string name = add_extension(".txt", line.word(1));
  if (write_whole_file(name, header + text)) output_textf("crossing info written to file `%s'\n", name.c_str());
}

}  // namespace

XingProjection xing_projection() {
  return projection;
}
void set_xing_projection(XingProjection wanted) {
  projection = wanted;
}
std::string_view xing_projection_name() {
  return kNames[int(projection)];
}

void xing_projection_option(std::string_view name) {
  const auto found = std::find(std::begin(kNames), std::end(kNames), name);
  // A refused name leaves the projection unchanged, and the last line still reports it.
  if (!name.empty() && !program.graphics)
    report_message("only settable in graphics mode");
  else if (!name.empty() && found == std::end(kNames))
    report_message("!unknown option, choose from:  x  y  z  view ");
  else if (!name.empty())
    projection = XingProjection(found - std::begin(kNames));
  output_textf("current xing projection is: %s\n", kNames[int(projection)].data());
}

bool xing_check_link(bool require_closed) {
  if (link.component_count == 0) return report_failure("!nothing loaded");
  if (link.bead_count > par.mxbx)
    return report_failure(text_printf(
        "!number of beads (%d) exceeds maximum number allowed (%d) for this operation, try setting mxbx = %d\n",
        link.bead_count, par.mxbx, link.bead_count));
  for (int k = 0; k < link.component_count; ++k) {
    if (require_closed && !link.component[k].closed)
      return report_failure(text_printf("!component #%d is not closed", k));
    if (link.component[k].beads() < 3) return report_failure(text_printf("!component #%d has too few vertices", k));
  }
  // This comes last because it is the costly test. 333 crossings pass and 334 are refused.
  const int count = count_crossings(kAxisZ);
  if (count < kTooManyCrossings) return true;
  report_messagef("!too many crossings (%d)", count);
  tell_crossing_limit();
  return false;
}

void tell_crossing_limit() {
  output_textf("no more than %d crossings can be handled; `help crossing limit' tells how to get fewer\n",
               kTooManyCrossings - 1);
}

XingList xing_compute(bool between_components) {
  const double start = elapsed_seconds();
  XingList list = find_diagram(projected_link(), between_components);
  if (par.Debug >= 3) print_finds(list);
  // At level 3 this time includes the printing of the finds.
  if (par.Debug) std::printf("%f s\n", elapsed_seconds() - start);
  if (par.Debug >= 3) xing_print_cylinders(list);
  return list;
}
// One check comes before the computation and looks at the projection, the other comes after it and
// looks at the finished list.
std::optional<XingList> link_diagram(bool between_components) {
  if (!projection_is_true(between_components)) return {};
  XingList list = xing_compute(between_components);
  if (!check_diagram(list, between_components)) return {};
  return list;
}
void xing_print_cylinders(const XingList& list) {
  std::printf("\n\n");
  for (int i = 0; i < link.bead_count; ++i) {
    if (list.along(i).empty()) continue;
    std::printf("\ncyl %d: ", i);
    for (int id : list.along(i)) {
      const XingRecord& xing = list.xings[id];
      // The number in brackets is the position on the other cylinder, not on cylinder i.
      if (i == xing.under_cyl)
        std::printf("under %d (%f) ", xing.over_cyl, xing.t_over);
      else
        std::printf("over %d (%f) ", xing.under_cyl, xing.t_under);
    }
    const XingRecord& last = list.xings[list.along(i).back()];
    std::printf("x %f  y %f\n", last.x, last.y);
  }
  std::fflush(stdout);
}
int xing_count() {
  return xing_compute().count();
}

int count_crossings(const Vector3& direction) {
  thread_local std::vector<Vector3> points;
  points.resize(link.bead_count);
  project_along(direction, points);
  return count_in_plane(points);
}
void project_along(const Vector3& direction, std::vector<Vector3>& points) {
  // Right, up and direction form a right-handed set, so nothing is mirrored. A direction of length
  // 2 stretches the picture sideways and in depth, which changes no crossing.
  const Vector3 up = vec_unit(vec_perp(direction)), right = vec_cross(up, direction);
  for (int i = 0; i < link.bead_count; ++i) {
    const Vector3& p = link.position[i];
    points[i] = {vec_dot(right, p), vec_dot(up, p), vec_dot(direction, p)};
  }
  snap_to_grid(points);
}

std::optional<std::vector<XingRecord>> xing_list_z_projection() {
  if (!xing_check_link()) return {};
  // xing_compute reads the shared projection, so it is Z for this call. The check before it looked
  // along z as well, so its limit holds for this very picture.
  const Kept along_z(projection, XingProjection::Z);
  return xing_compute().xings;
}

std::optional<Vector3> find_xing_position(int id) {
  const std::optional<XingList> list = xing_check_link() ? link_diagram() : std::nullopt;
  if (!list) return {};
  // The z of 0 is a filler, as the place lies in the picture plane.
  if (id >= 0 && id < list->count()) return Vector3{list->xings[id].x, list->xings[id].y, 0};
  if (id >= 0) output_text("no crossing with that ID number\n");
  return {};
}

void register_crossing_commands() {
  register_command("crossing,crossings", crossing_command, only_numbers);
  // NaN stands for a view that doesn't show the link as it is.
  for (const char* word : {"xings", "nxings"})
    register_condition(word, [] { return projection_is_true() ? double(xing_count()) : std::nan(""); });
  add_reset_hook(ResetStep::Crossings, [] { projection = XingProjection::Z; });
}

}  // namespace vortikal
