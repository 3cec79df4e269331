#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace vortikal {

/// A diagram whose crossings are replaced by tangles.
struct BasicPolyhedron {
  char letter;  ///< by which the tangle calculator knows it
  int vertices, stars;
  std::string name() const;  ///< "6**"
};
std::span<const BasicPolyhedron> basic_polyhedra();
/// The number of vertices, 0 for an unknown letter.
int lookup_basic_polyhedron(char letter, std::string* name = nullptr);

/// The program of the tangle calculator for a knot or link in Conway's notation: "3,2,2" gives "3r2r#2r#N". Nothing
/// after a message.
std::optional<std::string> conway_to_tcalc(std::string_view symbol);

}  // namespace vortikal
