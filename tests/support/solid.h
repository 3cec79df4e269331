#pragma once

#include <algorithm>
#include <array>
#include <map>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "core/vector.h"

namespace vortikal {

/// A surface that a test has read back from a file.
struct Solid {
  std::vector<Vector3> points;
  std::vector<std::vector<int>> faces;

  /// For formats whose faces don't share their corners.
  void add_face(const std::vector<Vector3>& corners) {
    std::vector<int>& face = faces.emplace_back();
    for (const Vector3& p : corners) {
      const auto [place, fresh] = known_.try_emplace({p.x, p.y, p.z}, int(points.size()));
      if (fresh) points.push_back(p);
      face.push_back(place->second);
    }
  }

  /// Every edge belongs to two faces, which run along it in opposite directions.
  bool closed() const {
    std::map<std::pair<int, int>, int> edges;
    for (const std::vector<int>& face : faces)
      for (std::size_t i = 0; i < face.size(); ++i) {
        const int a = face[i], b = face[(i + 1) % face.size()];
        if (++edges[{a, b}] > 1) return false;
      }
    return std::all_of(edges.begin(), edges.end(), [&](const auto& edge) {
      return edges.contains({edge.first.second, edge.first.first});
    });
  }
  /// Positive when the faces look outwards.
  double volume() const {
    double six_times = 0;
    for (const std::vector<int>& face : faces)
      for (std::size_t i = 2; i < face.size(); ++i)
        six_times += vec_dot(points[face[0]], vec_cross(points[face[i - 1]], points[face[i]]));
    return six_times / 6;
  }

 private:
  std::map<std::array<double, 3>, int> known_;
};

/// A Wavefront OBJ file.
inline Solid read_obj(const std::string& text) {
  Solid solid;
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) {
    std::istringstream words(line);
    std::string kind, corner;
    words >> kind;
    if (kind == "v") {
      Vector3& p = solid.points.emplace_back();
      words >> p.x >> p.y >> p.z;
    } else if (kind == "f") {
      std::vector<int>& face = solid.faces.emplace_back();
      while (words >> corner) face.push_back(std::stoi(corner) - 1);
    }
  }
  return solid;
}

}  // namespace vortikal
