#pragma once

#include <deque>
#include <string>
#include <string_view>

#include "app/shell/flat_drawing.h"

namespace vortikal {

/// A scrolling text in a font of fixed width, with a scroll bar at the right, drawn in the current window.
class TextView {
 public:
  /// Adds text behind what is there. A line has the colour of its beginning.
  void append(std::string_view text, Ink ink = Ink::Text);
  /// Adds whole lines; an unfinished line before them is ended.
  /// Where the line must be broken, its further rows are indented by so many letters.
  void append_line(std::string_view text, Ink ink, int indent = 0);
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
    Ink ink = Ink::Text;
    int rows = 0;  // at `columns_`; 0: not known yet
    int indent = 0;
  };
  int indent_of(const Line& line, std::size_t start) const;
  int rows_of(Line& line) const;
  int measure();

  std::deque<Line> lines_;
  bool open_line_ = false;  // the last line isn't ended yet
  int back_ = 0;            // rows between the end of the text and the lower edge
  int columns_ = 80, visible_ = 1, total_ = 0;
  int width_ = 0, height_ = 0, bottom_ = 0;
  bool dragging_ = false;
};

}  // namespace vortikal
