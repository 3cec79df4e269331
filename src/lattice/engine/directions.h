#pragma once

#include <array>
#include <string_view>

#include "core/vector.h"

namespace vortikal {

/// The six ways from a site of the cubic lattice to its neighbours.
enum Direction : signed char { kNorth, kEast, kWest, kSouth, kUp, kDown, kNoDirection = -1 };

inline constexpr std::array<IntVector3, 6> kUnit{{{0, 1, 0}, {1, 0, 0}, {-1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}}};
inline constexpr std::string_view kDirectionLetters = "NEWSUD";
inline constexpr std::array<const char*, 6> kDirectionNames{"North", "East", "West", "South", "Up", "Down"};

constexpr Direction opposite(int d) {
  constexpr Direction table[] = {kSouth, kWest, kEast, kNorth, kDown, kUp};
  return table[d];
}
constexpr bool perpendicular(int a, int b) {
  return a != b && a != opposite(b);
}
/// In the order in which moves number them.
inline constexpr std::array<std::array<Direction, 4>, 6> kPerpendicular{{{kWest, kUp, kEast, kDown},
                                                                         {kNorth, kUp, kSouth, kDown},
                                                                         {kNorth, kUp, kSouth, kDown},
                                                                         {kWest, kUp, kEast, kDown},
                                                                         {kNorth, kEast, kWest, kSouth},
                                                                         {kNorth, kEast, kWest, kSouth}}};

/// kNoDirection when the step isn't of length 1.
constexpr Direction direction_of(const IntVector3& step) {
  for (int d = 0; d < 6; ++d)
    if (kUnit[d].x == step.x && kUnit[d].y == step.y && kUnit[d].z == step.z) return Direction(d);
  return kNoDirection;
}
/// a x b of two perpendicular directions.
constexpr Direction cross_direction(int a, int b) {
  const IntVector3 &u = kUnit[a], &v = kUnit[b];
  return direction_of({u.y * v.z - u.z * v.y, u.z * v.x - u.x * v.z, u.x * v.y - u.y * v.x});
}

/// Every lattice point from one to before another: first along x, then y, then z.
template <class Callback>
void embed_it(IntVector3 p, const IntVector3& to, Callback callback) {
  for (int IntVector3::*axis : {&IntVector3::x, &IntVector3::y, &IntVector3::z})
    while (p.*axis != to.*axis) {
      callback(p);
      p.*axis += p.*axis < to.*axis ? 1 : -1;
    }
}

}  // namespace vortikal
