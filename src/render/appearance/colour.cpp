/*
 * Converts colours between fractions, packed bytes, HSV and text. parse_colour_spec is the way in
 * for text: parse_any picks a parser by the first characters, and the result holds the colour as
 * fractions, as integers and packed, with red in the lowest byte. Two globals change colours for
 * stereo pictures: hsv_saturation_scale acts in hsv_to_rgb, anaglyph_greys in
 * colour_for_both_eyes. register_colours has to run before colour parameters can reach the parser
 * through its hook.
 */
#include "render/appearance/colour.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdlib>

#include "command/parameters.h"
#include "core/kept.h"
#include "core/numbers.h"
#include "core/output.h"
#include "render/appearance/colour_names.h"

namespace vortikal {

Colour (*hsv_to_rgb_hook)(double, double, double) = hsv_to_rgb;
double hsv_saturation_scale = 1;
bool anaglyph_greys = false;
Colour colour_for_both_eyes(const Colour& colour) {
  // The grey takes the strongest channel, not a mean: 0.2, 0.8, 0.4 becomes 0.8 in all three.
  const double light = std::max({colour.red, colour.green, colour.blue});
  return anaglyph_greys ? Colour{light, light, light, colour.alpha} : colour;
}

PackedColour pack_colour(const Colour& colour) {
  // Cuts off instead of rounding: 0.5 gives 127. What isn't above 0, NaN included, gives 0, and
  // values over 1 count as 1, so no channel spills into its neighbour.
  auto byte = [](double channel) { return channel > 0 ? PackedColour(std::min(channel, 1.0) * 255) : 0; };
  return byte(colour.red) | byte(colour.green) << 8 | byte(colour.blue) << 16 | byte(colour.alpha) << 24;
}

Colour unpack_colour(PackedColour packed) {
  auto fraction = [packed](int shift) { return (packed >> shift & 255) * (1 / 255.0); };
  return {fraction(0), fraction(8), fraction(16), fraction(24)};
}

Colour hsv_to_rgb(double hue, double saturation, double value) {
  const double s = std::min(saturation * hsv_saturation_scale, 1.0);
  const double v = value > 0 ? std::min(value, 1.0) : 0;
  // The negated test also catches a NaN saturation; such a colour comes out grey, as does one
  // whose hue isn't finite.
  if (!(s > 0) || !std::isfinite(hue)) return {v, v, v};
  // Twenty full turns lift the usual negative hues above 0, so -60 becomes 7140; only those below
  // -7200 need the next line.
  if (hue < 0) hue += 7200;
  if (hue < 0) hue = fmod_floor(hue, 360);
  // A little less than 1/60. Saved pictures and scripts rely on the exact bytes that come of it.
  const double x = hue * 0.01666666;
  const double whole = std::trunc(x), f = x - whole;
  const double p = v * (1 - s), q = v * (1 - s * f), t = v * (1 - s * (1 - f));
  // The sector of the circle, 0 to 5. As the factor is a little small, hue 60 gives x = 0.9999996
  // and stays in sector 0 with t just below v, so full yellow packs with green 254.
  switch (int(std::fmod(whole, 6))) {
    case 0:
      return {v, t, p};
    case 1:
      return {q, v, p};
    case 2:
      return {p, v, t};
    case 3:
      return {p, q, v};
    case 4:
      return {t, p, v};
    default:
      return {v, p, q};
  }
}

Hsv rgb_to_hsv(double red, double green, double blue) {
  const double most = std::max({red, green, blue}), range = most - std::min({red, green, blue});
  double hue = 0;
  // Grey keeps hue 0. The offset of 360 stops the red case from going negative: 1, 0, 1 gives -60
  // + 360 = 300, while 1, 1, 0 gives 420, which the fmod below brings back to 60.
  if (range > 0) {
    if (most == red)
      hue = 60 * (green - blue) / range + 360;
    else if (most == green)
      hue = 60 * (blue - red) / range + 120;
    else
      hue = 60 * (red - green) / range + 240;
  }
  return {std::fmod(hue, 360), most != 0 ? range / most : 0, most};
}

namespace {

/// Any letter counts on from a = 10; r draws a digit.
int hex_digit_value(char digit) {
  if (digit >= '0' && digit <= '9') return digit - '0';
  if (digit == 'r') return random_int_range(0, 16);
  // No letter is refused: g is 16, so the pair gg makes 272, of which parse_colour_spec packs the
  // low byte, 16.
  return (digit >= 'A' && digit <= 'Z' ? digit + 32 : digit) - 87;
}

ColourSpec from_integers(int red, int green, int blue, int alpha = 255) {
  ColourSpec spec;
  spec.red = red, spec.green = green, spec.blue = blue, spec.alpha = alpha;
  spec.colour = {red / 255.0, green / 255.0, blue / 255.0};
  return spec;
}

ColourSpec from_fractions(const Colour& colour) {
  ColourSpec spec;
  spec.colour = colour;
  spec.red = round_to_int(colour.red * 255), spec.green = round_to_int(colour.green * 255);
  spec.blue = round_to_int(colour.blue * 255), spec.alpha = round_to_int(colour.alpha * 255);
  return spec;
}

/// #rgb, #argb, #rrggbb, #aarrggbb; with x in place of # the colours stand in the order blue, green, red.
std::optional<ColourSpec> parse_hexadecimal(std::string_view text) {
  const std::size_t digits = text.size() - 1;
  if (digits != 3 && digits != 4 && digits != 6 && digits != 8) {
    report_message("!invalid colour specification");
    return {};
  }
  const bool pairs = digits > 4, with_alpha = digits == 4 || digits == 8;
  // In the order alpha, red, green, blue; alpha stays 255 unless the text gives it.
  std::array<int, 4> channel{255};
  std::size_t at = 1;
  for (int i = with_alpha ? 0 : 1; i < 4; ++i) {
    const int first = hex_digit_value(text[at++]);
    // A single digit counts as if written twice: 8 is 136, the same as 88, and f is 255.
    channel[i] = pairs ? first * 16 + hex_digit_value(text[at++]) : first * 17;
  }
  if (text[0] == 'x') std::swap(channel[1], channel[3]);
  return from_integers(channel[1], channel[2], channel[3], channel[0]);
}

/// The numbers behind a prefix such as "rgb:", with slashes between them; how many of them there are.
int read_numbers(const std::string& text, std::size_t at, std::array<double, 4>& numbers) {
  const char* next = text.c_str() + at;
  for (int n = 0; n < 4; ++n) {
    char* end;
    numbers[n] = std::strtod(next, &end);
    // Stops at the first part that isn't a number: 1/2/x gives 2.
    if (end == next) return n;
    if (*end != '/') return n + 1;
    next = end + 1;
  }
  return 4;
}

std::optional<ColourSpec> parse_prefixed(const std::string& text, std::size_t prefix_length) {
  std::array<double, 4> n{};
  const int count = read_numbers(text, prefix_length, n);
  // Of the prefixes known below, only "rgba:" has an a in this place.
  const bool four = text[3] == 'a';
  if (count < (four ? 4 : 3)) {
    report_message(four ? "!invalid quad colour specification!" : "!invalid triplet colour specification!");
    return {};
  }
  const std::string prefix = text.substr(0, prefix_length);
  const bool tell = par.verbose >= 2;
  if (prefix == "rgb:") {
    if (tell) output_textf("r = %f, g = %f, b = %f\n", n[0], n[1], n[2]);
    return from_fractions({n[0], n[1], n[2]});
  }
  if (prefix == "rgba:") {
    if (tell) output_textf("r = %f, g = %f, b = %f, a = %f\n", n[0], n[1], n[2], n[3]);
    return from_fractions({n[0], n[1], n[2], n[3]});
  }
  if (prefix == "hsv:") {
    if (tell) output_textf("h = %f, s = %f, v = %f\n", n[0], n[1], n[2]);
    const Kept<double> not_for_stereo(hsv_saturation_scale, 1);  // the colour stays when both eyes see the same again
    return from_fractions(hsv_to_rgb(n[0], n[1], n[2]));
  }
  if (prefix == "rgbi:") {
    const int red = round_to_int(n[0]), green = round_to_int(n[1]), blue = round_to_int(n[2]);
    if (tell) output_textf("R = %d, G = %d, B = %d\n", red, green, blue);
    return from_integers(red, green, blue);
  }
  report_messagef("!invalid colour spec `%s', use one of: rgb:  hsv:  rgbi:  rgba:", text.c_str());
  return {};
}

std::optional<ColourSpec> parse_decimal(std::string_view text) {
  std::uint32_t number = UINT32_MAX;  // stays when there are too many digits
  std::from_chars(text.data(), text.data() + text.size(), number);
  // Red is in the low byte, as in a packed colour: 255 is red and 16711680 is blue.
  return from_integers(number & 255, number >> 8 & 255, number >> 16 & 255);
}

std::optional<ColourSpec> parse_any(std::string text) {
  // Leaves the x in front, so that parse_hexadecimal reads blue, green, red: 0xff0000 is blue,
  // like the same number in decimal. This must precede the test for digits, which the 0 would
  // pass.
  if (text.starts_with("0x")) text.erase(0, 1);
  if (!text.empty() && text[0] >= '0' && text[0] <= '9') return parse_decimal(text);
  if (text.starts_with('#') || text.starts_with('x')) return parse_hexadecimal(text);
  // Names may hold a colon only when they are short.
  if (text.size() >= 9 && text[3] == ':') return parse_prefixed(text, 4);
  if (text.size() >= 9 && text[4] == ':') return parse_prefixed(text, 5);
  const auto entry = colour_name_lookup(text);
  if (!entry) return {};
  ColourSpec spec = from_integers(entry->red, entry->green, entry->blue);
  // Keeps the name of the entry that was found; otherwise parse_colour_spec would fill in the word
  // "random" itself.
  if (text == "random") spec.text = entry->name;
  return spec;
}

bool read_colour_parameter(std::string_view text, std::uint32_t* colour) {
  const auto spec = parse_colour_spec(text);
  // On failure the caller's colour stays as it was.
  if (spec) *colour = spec->packed;
  return spec.has_value();
}

}  // namespace

std::optional<ColourSpec> parse_colour_spec(std::string_view text) {
  auto spec = parse_any(std::string(text));
  if (!spec) return {};
  if (spec->text.empty()) spec->text = text;
  // Takes the low eight bits where pack_colour limits the value: the red of rgbi:256/0/0 packs as
  // 0.
  auto byte = [](int channel) { return PackedColour(channel) & 255; };
  spec->packed = byte(spec->red) | byte(spec->green) << 8 | byte(spec->blue) << 16 | byte(spec->alpha) << 24;
  return spec;
}

void register_colours() {
  parse_colour_hook = read_colour_parameter;
}

}  // namespace vortikal
