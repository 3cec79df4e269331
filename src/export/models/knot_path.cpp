#include "export/models/knot_path.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>
#include <vector>

#include "command/command.h"
#include "construct/shaping/strands.h"
#include "core/files.h"
#include "core/link.h"
#include "core/output.h"
#include "core/program.h"
#include "core/strings.h"
#include "export/models/dxf.h"
#include "export/models/surface.h"
#include "render/appearance/gl_options.h"
#include "render/draw/draw_function.h"
#include "render/draw/draw_knot.h"
#include "render/draw/tube_geometry.h"

namespace vortikal {

namespace {

/// Whether the middle of a tube can move to a line along it without strands passing through each other.
bool keeps_knot(const std::vector<Vector3>& middle, const std::vector<Vector3>& line, bool closed) {
  double length = 0, way = 0;
  for (std::size_t i = 0; i < line.size(); ++i) {
    if (i) length += vec_dist(middle[i - 1], middle[i]);
    way = std::max(way, vec_dist(middle[i], line[i]));
  }
  const OutputCapture silence;  // of doubts about links that are too large
  Strands strands({Filament(middle, closed)});
  // In steps no longer than the edges, so that neighbours stay side by side.
  const int steps = int(std::fmin(std::fmax(1, std::ceil(way * double(line.size()) / length)), 20));
  for (int k = 1; k <= steps; ++k) {
    std::vector<Vector3> places;
    for (std::size_t i = 0; i < line.size(); ++i) places.push_back(vec_lerp(middle[i], line[i], double(k) / steps));
    if (!strands.move_all(places).empty()) return false;
  }
  return true;
}

/// Every `step`-th point, and the end of an open line.
std::vector<Vector3> every(const std::vector<Vector3>& points, std::size_t step, bool closed) {
  std::vector<Vector3> some;
  for (std::size_t i = 0; i < points.size(); i += step) some.push_back(points[i]);
  if (!closed && (points.size() - 1) % step) some.push_back(points.back());
  return some;
}
/// All points, moved to the straight lines between those.
std::vector<Vector3> straightened(const std::vector<Vector3>& points, std::size_t step, bool closed) {
  std::vector<Vector3> straight;
  const std::size_t n = points.size(), end = closed ? n : n - 1;
  for (std::size_t i = 0; i < n; ++i) {
    const std::size_t from = i / step * step, to = std::max(std::min(from + step, end), from + 1);
    straight.push_back(vec_lerp(points[from], points[to % n], double(i - from) / double(to - from)));
  }
  return straight;
}

/// A line on a thick tube, or with few points, may be another knot.
void tell_other_knot(const std::vector<Vector3>& centres, const std::vector<Vector3>& points, int skip) {
  const bool closed = link.component[0].closed;
  const std::size_t rings = closed ? centres.size() : std::min(centres.size(), (points.size() - 1) * skip + 1);
  double length = 0;
  for (std::size_t i = 1; i < rings; ++i) length += vec_dist(centres[i - 1], centres[i]);
  if (length == 0) return;
  std::vector<Vector3> line;  // the written one, with a point for each ring
  for (std::size_t i = 0; i < rings; ++i) {
    const std::size_t from = i / skip, to = from + 1 < points.size() ? from + 1 : closed ? 0 : from;
    const std::size_t behind = from * skip, ahead = std::min(behind + skip, centres.size());
    line.push_back(vec_lerp(points[from], points[to], double(i - behind) / double(ahead - behind)));
  }
  const std::vector<Vector3> middle(centres.begin(), centres.begin() + std::ptrdiff_t(rings));
  // One ring in some radii is enough; denser ones get in each other's way where the tube bends.
  for (const int radii : {1, 2, 3}) {
    const double dense = radii * par.sradius * double(rings) / length;
    const std::size_t most = std::size_t(std::clamp(dense, 1.0, std::max(double(rings) / 20, 1.0)));
    const std::size_t fine = std::max<std::size_t>(most / 4, 1), parts = most / fine, step = fine * parts;
    // What is left out may have held the knot.
    const auto keeps_shape = [&](const std::vector<Vector3>& all) {
      const std::vector<Vector3> more = every(all, fine, closed);
      return parts == 1 || keeps_knot(more, straightened(more, parts, closed), closed);
    };
    if (keeps_knot(every(middle, step, closed), every(line, step, closed), closed) && keeps_shape(middle) &&
        keeps_shape(line))
      return;
  }
  report_passed_strands();
}

/// The points at one place of every skip-th ring; nothing after a message.
std::optional<std::vector<Vector3>> path_points(const CommandWords& line) {
  const bool frame = line.count() == 2 && match_abbrev(line.word(2), "frame");
  const int start = frame ? 0 : line.integer(2);
  const bool by_beads = match_abbrev(line.word(3), "ncur");
  if (line.count() >= 3 && !by_beads && line.integer(3) < 1) {
    report_message("!Skip value must be positive.");
    return std::nullopt;
  }
  if (link.component_count != 1) {
    report_message("!This commands only works for one component knots.");
    return std::nullopt;
  }
  if (nothing_to_export()) return std::nullopt;
  tell_rounded_corners();
  const SmartTwists twists(true);
  const ComponentSettings settings(link.component[0]);
  const int skip = line.count() < 3 ? 1 : by_beads ? par.ncurve : line.integer(3);
  const int around = par.nsegments, place = (start % around + around) % around;
  if (place) output_textf("Starting at vertex %d.\n", place);

  std::vector<Vector3> points, centres;
  int quads = 0;
  Vector3 end;
  const QuadUse collect = [&](const TubeQuad& quad) {
    const int number = quads++;
    if (number % around == 0) centres.emplace_back();
    centres.back() += quad.vertex[0] / around;
    if (number % around != place) return;
    if (number / around % skip == 0) points.push_back(quad.vertex[0]);
    end = quad.vertex[3];
  };
  knot_drawing_mode == kPathTubeLayer ? for_each_quad(draw_knot, collect) : for_each_tube_quad(0, collect);
  // The last ring of an open tube has no quads of its own.
  if (!link.component[0].closed && quads > 0 && quads / around % skip == 0) points.push_back(end);
  if (nothing_to_write(points.size())) return {};
  tell_other_knot(centres, points, skip);
  return points;
}

void kpath(const CommandWords& line) {
  const auto points = path_points(line);
  if (!points) return;
  const std::string name = line.count() ? line.word(1) : "knot-path";
  OutputFile file(name);
  for (const Vector3& p : *points) file.printf("%f %f %f\n", p.x, p.y, p.z);
  if (file.commit()) output_textf("Data written to file `%s'.\n", name.c_str());
}

void pdxf(const CommandWords& line) {
  const auto points = path_points(line);
  if (!points) return;
  const std::string name = (line.word(1).empty() ? "knot-path" : line.word(1)) + ".dxf";
  std::optional<std::string> head = read_whole_file(program.home + "/Bspline-curve-header.dxf");
  if (!head) return;
  // The flags of the polyline: closed 1, smooth 4, in space 8.
  if (!link.component[0].closed) *head = string_replace_all(*head, " 70\n13\n", " 70\n12\n");
  OutputFile file(name);
  file.write(*head);
  for (const Vector3& p : *points) write_dxf_vertex(file, p, 48);
  file.write("SEQEND\n  8\n0\n  0\nENDSEC\n  0\nEOF\n");
  if (file.commit()) output_textf("Data written to file `%s'.\n", name.c_str());
}

}  // namespace

void register_knot_path_export() {
  register_command("pdxf", pdxf);
  register_command("kpath", kpath);
}

}  // namespace vortikal
