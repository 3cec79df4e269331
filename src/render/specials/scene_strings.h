#pragma once

#include <string_view>

namespace vortikal {

/// Draws the texts that `string` (group 0) or `nstring` (group 1) has put into the view. For displays of their own; the
/// view draws both.
void draw_scene_strings(int group);

/// Where along a side of the window, in pixels, a word like "100", "-20" (from the far end), "m" or "m-30" (from the
/// middle) lies. The letters l, c and r tell which part of the text stands there.
struct StringPosition {
  int at = 0;
  char anchor = 'l';
};
StringPosition parse_string_position(std::string_view word, int size);

void register_scene_strings();

}  // namespace vortikal
