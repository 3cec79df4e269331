#pragma once

namespace vortikal {

/// `colour show`: replaces the scene by all named colours, as blocks in a cube of red, green and blue. A click on one
/// runs the user's alias `~clickOnColour` with its channels and name.
void register_colour_palette();

}  // namespace vortikal
