/*
 * Keeps a text as a list of lines and breaks them into rows only for counting and drawing. The
 * scroll position `back_` counts rows from the end of the text, so 0 follows new text by itself.
 * Row counts are cached per line and hold for one `columns_`; whatever changes a line's text,
 * indent or the width must set them to 0. `draw` measures the window, and scrolling and the mouse
 * work with the sizes it left behind.
 */
#include "app/shell/text_view.h"

#include <algorithm>

#include <GL/freeglut.h>

#include "app/shell/windows.h"

namespace vortikal {

namespace {

constexpr std::size_t kMostLines = 20'000, kTabWidth = 8;
constexpr int kMargin = 8, kBarWidth = 10;

/// Where the row that begins at `start` ends: at the last blank that fits, else in the middle of a word.
std::size_t row_end(std::string_view text, std::size_t start, std::size_t columns) {
  if (text.size() - start <= columns) return text.size();
  // Looks at one letter more than fits, so a blank just behind the last column counts too. With 5
  // columns "hello world" breaks after 6 letters, the blank staying at the end of the upper row.
  const std::size_t blank = text.substr(start, columns + 1).rfind(' ');
  return blank != text.npos && blank > 0 ? start + blank + 1 : start + columns;
}

}  // namespace

void TextView::append(std::string_view text, Ink ink) {
  while (!text.empty()) {
    const std::size_t end = std::min(text.find('\n'), text.size());
    if (!open_line_) lines_.push_back({{}, ink, 0});
    Line& line = lines_.back();
    // A tab fills up to the next multiple of 8: after 3 letters it adds 5 blanks.
    for (const char letter : latin1_text(text.substr(0, end)))
      line.text.append(letter == '\t' ? kTabWidth - line.text.size() % kTabWidth : 1, letter == '\t' ? ' ' : letter);
    const int rows_before = line.rows;
    line.rows = 0;
    // `back_` counts from the end, so it must grow by the rows that are added below.
    if (back_ > 0) {  // what the user looks at stays where it is
      const int added = rows_of(line) - rows_before;
      back_ += added, total_ += added;
    }
    // Without a newline at the end the next `append` goes on in this line, and keeps its ink.
    open_line_ = end == text.size();
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  while (lines_.size() > kMostLines) lines_.pop_front();
}
void TextView::append_line(std::string_view text, Ink ink, int indent) {
  open_line_ = false;
  append(std::string(text) + "\n", ink);
  lines_.back().indent = indent;
  // The indent changes where the line breaks, so the count made without it is void.
  lines_.back().rows = 0;
}
void TextView::clear() {
  *this = {};
}

int TextView::indent_of(const Line& line, std::size_t start) const {
  // At most half the columns, so even a very narrow window leaves at least one letter per row.
  return start == 0 ? 0 : std::min(line.indent, columns_ / 2);
}
int TextView::rows_of(Line& line) const {
  if (line.rows) return line.rows;
  // An empty line still counts as one row. The step of at least one letter ends the loop for it.
  for (std::size_t start = 0; start < line.text.size() || line.rows == 0; ++line.rows)
    start = std::max(row_end(line.text, start, std::size_t(columns_ - indent_of(line, start))), start + 1);
  return line.rows;
}
int TextView::measure() {
  int total = 0;
  for (Line& line : lines_) total += rows_of(line);
  return total;
}

void TextView::draw(int width, int height, int bottom) {
  const TextFont font = window_font();
  const int columns = std::max(1, (width - 2 * kMargin - kBarWidth) / font.width);
  // Must be found out before `visible_` and `total_` get their new values.
  const bool at_start = back_ > 0 && back_ >= total_ - visible_;  // it stays there when the window changes its size
  if (columns != columns_)
    for (Line& line : lines_) line.rows = 0;
  columns_ = columns;
  width_ = width, height_ = height, bottom_ = bottom;
  visible_ = std::max(1, (height - bottom - kMargin) / font.height);
  total_ = measure();
  back_ = std::clamp(at_start ? total_ : back_, 0, std::max(0, total_ - visible_));

  // From the lowest row upwards; a text that doesn't fill the window begins at its top.
  int row = -back_ + std::max(0, visible_ - total_);
  // `row` is the height just above the present line, in rows from the lower edge. With 4 rows in a
  // window of 10 it starts at 6, so the first line ends up at the top.
  for (auto line = lines_.rbegin(); line != lines_.rend() && row < visible_; ++line) {
    row += rows_of(*line);
    // The whole line lies below the lower edge.
    if (row <= 0) continue;
    set_ink(line->ink);
    int place = row;
    for (std::size_t start = 0; start < line->text.size() && place > 0;) {
      const int indent = indent_of(*line, start);
      const std::size_t end = row_end(line->text, start, std::size_t(columns_ - indent));
      // The first row of a line is its highest, so places count down. A line of 3 rows with `row`
      // at 2 draws its first two at 1 and 0; rows above the window are passed over.
      if (--place < visible_)
        draw_row(std::string_view(line->text).substr(start, end - start), kMargin + indent * font.width,
                 bottom + place * font.height);
      start = end;
    }
  }

  if (total_ <= visible_) return;
  const int track = height - bottom;
  const int length = std::max(16, track * visible_ / total_);
  // The handle is at the bottom for `back_` 0. With a track of 400, 20 of 100 rows visible and
  // `back_` 40, it is 80 long and starts at 160.
  const int start = int(double(track - length) * back_ / (total_ - visible_));
  set_ink(Ink::Raised);
  fill_rectangle(width - kBarWidth, bottom, kBarWidth, track);
  set_ink(Ink::Bar);
  fill_rectangle(width - kBarWidth + 2, bottom + start, kBarWidth - 4, length);
}

void TextView::scroll(int rows) {
  back_ = std::clamp(back_ + rows, 0, std::max(0, total_ - visible_));
}
void TextView::scroll_to_start() {
  total_ = measure();
  // More than the greatest valid value on purpose: `draw` takes it for the start and clamps it.
  back_ = total_;
}

bool TextView::mouse(int button, int state, int x, int y) {
  if (button == 3 || button == 4) {
    // Only the press scrolls, but the release is taken too, so nobody else gets half an event.
    if (state == GLUT_DOWN) scroll(button == 3 ? 3 : -3);
    return true;
  }
  // Any other press or release ends the dragging. A press on the bar scrolls there at once.
  dragging_ = button == GLUT_LEFT_BUTTON && state == GLUT_DOWN && x >= width_ - kBarWidth;
  return dragging_ && motion(x, y);
}
bool TextView::motion(int, int y) {
  if (!dragging_) return false;
  const double up = double(height_ - y - bottom_) / std::max(1, height_ - bottom_);
  // Puts the middle of the window at the pointer: half way up, with 100 rows and 20 visible, gives
  // 40.
  back_ = std::clamp(int(up * total_) - visible_ / 2, 0, std::max(0, total_ - visible_));
  return true;
}

}  // namespace vortikal
