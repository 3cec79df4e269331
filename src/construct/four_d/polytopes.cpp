/*
 * Reads a regular polytope from a text file and draws it as tubes with beads at the corners. One
 * polytope is kept in memory, and the file is read again only when another index is asked for. The
 * edges go back to draw_4d_edge in four_d_drawing, which projects them.
 */
#include "construct/four_d/polytopes.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "construct/four_d/four_d_drawing.h"
#include "core/files.h"
#include "core/output.h"
#include "core/parameters.h"
#include "render/draw/beads.h"

namespace vortikal {

namespace {

// The number is also the start of the file's name: index 4 reads "120cell.ascii".
constexpr int kCells[] = {5, 8, 16, 24, 120, 600, 108, 109};

struct {
  int index = -1;
  std::vector<Vector4> vertices;
  std::vector<std::pair<int, int>> edges;
} polytope;

/// An index that doesn't exist becomes 0.
int checked_vertex(int index, char which) {
  if (index >= 0 && index < std::ssize(polytope.vertices)) return index;
  report_messagef("!bad value of %d found for %c!", index, which);
  return 0;
}

// The content is a count and that many corners, w first, then a count and that many pairs of
// corner numbers from 0. Reading stops quietly at the first thing that isn't a number.
void read_polytope(const std::string& content) {
  std::istringstream in(content);
  int count = 0;
  in >> count;
  for (Vector4 p; count > 0 && in >> p.w >> p.x >> p.y >> p.z; --count) polytope.vertices.push_back(p);
  in >> count;
  // Without corners no edge is taken, since even the substitute 0 would point at nothing.
  for (int a, b; count > 0 && !polytope.vertices.empty() && in >> a >> b; --count) {
    a = checked_vertex(a, 'a');
    polytope.edges.emplace_back(a, checked_vertex(b, 'b'));
  }
}

void print_centre_of_mass() {
  Vector4 sum;
  for (const Vector4& p : polytope.vertices) sum = {sum.x + p.x, sum.y + p.y, sum.z + p.z, sum.w + p.w};
  const double n = double(std::max<std::size_t>(polytope.vertices.size(), 1));
  std::printf("loaded %d-cell, centre of mass is (%f, %f, %f, %f)\n", kCells[polytope.index], sum.x / n, sum.y / n,
              sum.z / n, sum.w / n);
}

}  // namespace

void load_4d_polytope(int index) {
  if (index < 0 || index >= std::ssize(kCells)) return;
  if (index != polytope.index) {
    // The index is stored before the file is sought, so a missing file is complained about once
    // and not at every redraw.
    polytope = {index, {}, {}};
    const std::string path = find_file_or_complain(std::to_string(kCells[index]) + "cell.ascii");
    if (const auto content = path.empty() ? std::nullopt : read_whole_file(path)) {
      read_polytope(*content);
      if (par.Debug) print_centre_of_mass();
    }
  }
  for (const auto& [a, b] : polytope.edges) draw_4d_edge(polytope.vertices[a], polytope.vertices[b]);
  for (const Vector4& p : polytope.vertices) draw_bead(project_4d_point(p), par.cyl_rad);  // closes the edges' ends
}

}  // namespace vortikal
