#pragma once

#include <vector>

#include "core/vector.h"
#include "dynamics/measures/cylinder_pairs.h"

namespace vortikal {

/// The Gauss integral of pairs of cylinders: its size, and with the signs of their crossings.
struct PairIntegral {
  double size = 0, with_sign = 0;
  PairIntegral& operator+=(const PairIntegral& p) {
    size += p.size;
    with_sign += p.with_sign;
    return *this;
  }
};

/// The sums over all pairs that take long. The places of the cylinders lie side by side, so that the inner loops become
/// vector code.
class PairSums {
 public:
  PairSums();  ///< of the present link

  PairIntegral gauss_integral(PairSet set) const;
  PairIntegral gauss_integral(int component, int later_component) const;
  /// The sum of length times length by the square of the distance.
  double md_energy(PairSet set) const;

 private:
  Vector3 point(int i) const { return {x_[i], y_[i], z_[i]}; }
  PairIntegral gauss_row(int i, int from, int to) const;
  template <class Sum, class Row>
  Sum add_rows(PairSet set, Row row) const;

  std::vector<double> x_, y_, z_;  ///< cylinder i runs from point i to point i + 1
  std::vector<double> length_;     ///< -1 for the gap behind a component
  std::vector<int> first_;         ///< cylinder of each component, and the number of all
};

}  // namespace vortikal
