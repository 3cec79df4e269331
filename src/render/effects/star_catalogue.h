#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vortikal {

struct Star {
  int number = 0;          ///< in the catalogue
  double ra = 0, dec = 0;  ///< radians
  std::string type;        ///< spectral: two letters, or empty
  double magnitude = 0;
  float motion_ra = 0, motion_dec = 0;  ///< radians per year
};
struct StarCatalogue {
  bool j2000 = true;  ///< else B1950
  std::vector<Star> stars;
};
/// Reads the binary form of the Bright Star Catalogue. False after a message; the catalogue is then empty.
bool star_catalogue_read(std::string_view bytes, StarCatalogue& catalogue);

/// Registers `star` and `seren`.
void register_star_catalogue();

}  // namespace vortikal
