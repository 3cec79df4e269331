#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vortikal {

struct ColourEntry {
  std::string name;  ///< without blanks, in the letter case of the file
  int red = 0, green = 0, blue = 0;
};

// The colour names of "colours.txt", which is read at their first use.

/// Letter case and blanks don't matter; "random" draws a name. Nothing after a message.
std::optional<ColourEntry> colour_name_lookup(std::string_view name);
/// The name whose colour lies nearest; channels from 0 to 1.
std::string nearest_colour_name(double red, double green, double blue);
std::string random_colour_name();
/// One entry for each colour, in the order of the file.
const std::vector<ColourEntry>& colour_list();
/// Takes the names of another file of the installation; after a message the old ones stay.
void load_colour_file(std::string_view name);

}  // namespace vortikal
