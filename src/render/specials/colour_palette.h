#pragma once

namespace vortikal {

/// Shows every named colour as a block in a cube of red, green and blue. A click on one runs the user's alias
/// `~clickOnColour` with its channels and name.
void colour_palette_scene();

}  // namespace vortikal
