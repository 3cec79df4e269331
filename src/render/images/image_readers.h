#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "platform/picture_encoder.h"

namespace vortikal {

// Pictures from files, for textures and the like. Nothing after a message when a file can't be read. GL counts the rows
// of a texture from the bottom, and most readers give them in this order.

/// Pixels of this colour become transparent.
using KeyColour = std::optional<std::array<std::uint8_t, 3>>;

/// PGM or PPM as RGB. Only the rows of a PPM are turned round.
std::optional<Image> read_raw_pnm(const std::string& name);
/// PPM as RGBA, from the bottom up.
std::optional<Image> pnm_load_rgba(const std::string& name, const KeyColour& key = {});
/// PAM as RGBA, from the bottom up. Grey pictures are a mask: their colour and alpha are the darkness, or with
/// grey_alpha only the alpha.
std::optional<Image> load_pam(const std::string& name, bool grey_alpha = false, double alpha_scale = 1);
/// PAM pictures keep their colours in anaglyph mode.
extern bool anaglyph_textures;
/// PIX or MATTE as RGB, from the top down.
std::optional<Image> pix_read_rgb(const std::string& name);
/// The same as RGBA, from the bottom up.
std::optional<Image> pix_load_rgba(const std::string& name, const KeyColour& key = {});

/// The last row becomes the first.
void turn_rows(Image& image);
/// Gives the picture to the texture that is bound, with smaller copies for the distance. Its edges don't repeat.
void make_texture(const Image& picture);

/// Registers `showpnm`, which shows a picture in the view window until the next frame.
void register_image_readers();

}  // namespace vortikal
