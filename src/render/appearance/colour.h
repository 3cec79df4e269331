#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vortikal {

/// 0xAABBGGRR: red in the low byte, alpha in the high one.
using PackedColour = std::uint32_t;

/// Channels from 0 to 1.
struct Colour {
  double red = 0, green = 0, blue = 0, alpha = 1;
  bool operator==(const Colour&) const = default;
};
struct Hsv {
  double hue = 0, saturation = 0, value = 0;  ///< hue in degrees
};
/// Each channel times 255, cut off.
PackedColour pack_colour(const Colour& colour);
Colour unpack_colour(PackedColour packed);

Colour hsv_to_rgb(double hue, double saturation, double value);
Hsv rgb_to_hsv(double red, double green, double blue);
/// What turns the hues of components, lights and materials into colours: `hsv_to_rgb`, or colour cycling.
extern Colour (*hsv_to_rgb_hook)(double hue, double saturation, double value);
/// Factor of every saturation; below 1 in anaglyph pictures.
extern double hsv_saturation_scale;
/// What has a colour of its own takes a grey in its place, for anaglyph pictures.
extern bool anaglyph_greys;
/// The colour, or then a grey as light, which both eyes see.
Colour colour_for_both_eyes(const Colour& colour);

/// A colour as a user wrote it.
struct ColourSpec {
  Colour colour;                ///< not limited: rgb:2/0/0 gives red 2
  int red, green, blue, alpha;  ///< the same from 0 to 255
  PackedColour packed;
  std::string text;  ///< as written; for "random" the name that was drawn
};
/// Reads a colour name, #rrggbb, rgb:1/0.5/0, rgba:, rgbi:255/128/0, hsv:120/1/1, 0xbbggrr or a packed decimal number.
/// Nothing after a message.
std::optional<ColourSpec> parse_colour_spec(std::string_view text);

void register_colours();

}  // namespace vortikal
