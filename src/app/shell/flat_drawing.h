#pragma once

#include <string_view>

namespace vortikal {

/// While it lives, coordinates are the pixels of the current window from its lower left corner, and nothing but plain
/// colours is drawn. Afterwards everything is as it was.
class FlatDrawing {
 public:
  FlatDrawing(int width, int height);
  ~FlatDrawing();
  FlatDrawing(const FlatDrawing&) = delete;
  FlatDrawing& operator=(const FlatDrawing&) = delete;
};

struct TextFont {
  int number, width, height;  ///< as for `font`; pixels of a letter and of a row
};
/// The font of all windows that hold text. Its letters have one width.
TextFont& window_font();
/// A row of Latin-1 text, with the lower left corner of its row here.
void draw_row(std::string_view text, int x, int y);
void fill_rectangle(int x, int y, int width, int height);

/// What the colours of the text windows mean.
enum class Ink { Paper, Raised, Bar, Text, Typed, Error, Heading, Marked };
void set_ink(Ink ink);
void clear_window();

}  // namespace vortikal
