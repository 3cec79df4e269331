#pragma once

#include <string>

#include "command/command.h"

namespace vortikal {

struct psoutFragment;

// The small images with which shaded and textured quads are filled, as hexadecimal text. Their size is `psM` by `psN`.

int patch_image_columns();
int patch_image_rows();
/// The shades run from corner a to b along the columns and to c along the rows.
void ps_interpolate_patch(std::string& out, const psoutFragment& fragment, double a, double b, double c);

/// Reads the texture of psmode 30, a raw PGM file; false after a message.
bool open_ps_file_texture();
/// The block of the texture that belongs to a quad by its number on the tube.
void add_texture_image(std::string& out, int npoly);

/// `pspattern`: the pattern that psmode 5 lays over every patch.
void pspattern_command(const CommandWords& line);

}  // namespace vortikal
