#include "platform/palette.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace vortikal {

namespace {

constexpr std::size_t kMostColours = 256;

using Rgb = std::array<std::uint8_t, 3>;
struct Shade {
  Rgb rgb;
  double pixels;
};

std::uint32_t key_of(const std::uint8_t* rgb) {
  return rgb[0] | rgb[1] << 8 | rgb[2] << 16;
}

/// Shades that share one colour of the palette.
struct Group {
  std::span<Shade> shades;
  std::array<double, 3> mean{};
  int widest = 0;    ///< the channel in which they differ most
  double error = 0;  ///< in that channel

  explicit Group(std::span<Shade> members) : shades(members) {
    double pixels = 0;
    for (const Shade& shade : shades) pixels += shade.pixels;
    for (int c = 0; c < 3; ++c) {
      for (const Shade& shade : shades) mean[c] += shade.pixels * shade.rgb[c];
      mean[c] /= pixels;
      // By the root, so that small highlights aren't lost beside large areas.
      double sum = 0;
      for (const Shade& shade : shades) sum += std::sqrt(shade.pixels) * std::pow(shade.rgb[c] - mean[c], 2);
      if (sum > error) error = sum, widest = c;
    }
  }
};

/// Cuts the worst group in two at its mean, again and again.
std::vector<Group> make_groups(std::vector<Shade>& shades) {
  std::vector<Group> groups{Group(shades)};
  while (groups.size() < kMostColours) {
    Group& worst = *std::ranges::max_element(groups, {}, &Group::error);
    if (worst.error == 0) break;
    const std::span<Shade> all = worst.shades;
    const auto below = [&](const Shade& shade) { return shade.rgb[worst.widest] < worst.mean[worst.widest]; };
    const auto cut = std::partition(all.begin(), all.end(), below);
    worst = Group({all.begin(), cut});
    groups.push_back(Group({cut, all.end()}));
  }
  return groups;
}

}  // namespace

IndexedPicture choose_palette(std::span<const std::uint8_t> rgb) {
  std::vector<Shade> shades;
  std::unordered_map<std::uint32_t, std::size_t> place;  // among the shades, later in the palette
  for (std::size_t i = 0; i + 2 < rgb.size(); i += 3) {
    const auto [entry, added] = place.try_emplace(key_of(&rgb[i]), shades.size());
    if (added) shades.push_back({{rgb[i], rgb[i + 1], rgb[i + 2]}, 0});
    ++shades[entry->second].pixels;
  }
  IndexedPicture picture;
  if (shades.empty()) return picture;
  for (const Group& group : make_groups(shades)) {
    for (const Shade& shade : group.shades) place[key_of(shade.rgb.data())] = picture.colours.size();
    Rgb& colour = picture.colours.emplace_back();
    for (int c = 0; c < 3; ++c) colour[c] = std::uint8_t(std::lround(group.mean[c]));
  }
  for (std::size_t i = 0; i + 2 < rgb.size(); i += 3) picture.indices.push_back(std::uint8_t(place[key_of(&rgb[i])]));
  return picture;
}

}  // namespace vortikal
