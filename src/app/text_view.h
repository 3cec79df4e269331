#pragma once

#include <deque>
#include <string>
#include <string_view>

namespace vortikal {

enum class TextStyle { Plain, Typed, Error, Heading };

/// A scrolling text in a font of fixed width, with a scroll bar at the right, drawn in the current window.
class TextView {
 public:
  /// Adds text behind what is there. A line has the style of its beginning.
  void append(std::string_view text, TextStyle style = TextStyle::Plain);
  /// Adds whole lines; an unfinished line before them is ended.
  void append_line(std::string_view text, TextStyle style);
  void clear();

  /// Fills the window above `bottom`, in pixels.
  void draw(int width, int height, int bottom);
  void scroll(int rows);  ///< above 0: towards older text
  void scroll_page(int pages) { scroll(pages * (visible_ - 1)); }
  void scroll_to_start();
  /// Wheel and scroll bar; true when the event was meant for them. y counts from the top.
  bool mouse(int button, int state, int x, int y);
  bool motion(int x, int y);

 private:
  struct Line {
    std::string text;  // in Latin-1, as the fonts are
    TextStyle style = TextStyle::Plain;
    int rows = 0;  // at `columns_`; 0: not known yet
  };
  int rows_of(Line& line) const;
  int measure();

  std::deque<Line> lines_;
  bool open_line_ = false;  // the last line isn't ended yet
  int back_ = 0;            // rows between the end of the text and the lower edge
  int columns_ = 80, visible_ = 1, total_ = 0;
  int width_ = 0, height_ = 0, bottom_ = 0;
  bool dragging_ = false;
};

// What both text windows share.

struct TextFont {
  int number, width, height;
};
/// The font of the Command Window and the help window.
TextFont& window_font();
/// Draws one row of Latin-1 text with its lower left corner here, in pixels of the current window.
void draw_row(std::string_view text, int x, int y);
void set_text_colour(TextStyle style);
/// Pixels from the lower left corner as coordinates, everything else off.
void begin_flat_drawing(int width, int height);
void fill_rectangle(int x, int y, int width, int height);

}  // namespace vortikal
