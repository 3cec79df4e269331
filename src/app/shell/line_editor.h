#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vortikal {

/// The line that is being typed, and the ones typed before.
class LineEditor {
 public:
  const std::string& text() const { return text_; }
  int cursor() const { return int(cursor_); }

  void insert(std::string_view letters);
  void move(int letters);
  void move_word(int direction);
  void to_start() { cursor_ = 0; }
  void to_end() { cursor_ = text_.size(); }
  void erase_back();
  void erase_here();
  void erase_word_back();
  void erase_to_start();
  void erase_to_end() { text_.erase(cursor_); }
  void clear();

  /// Shows an older line of the history, or below 0 a newer one; the line that was being typed is the newest.
  void recall(int steps);
  /// Ends the line, keeps it in the history and gives it.
  std::string take();
  /// Completes the word at the cursor as far as these possible words agree; gives them when there are several.
  std::vector<std::string> complete(const std::vector<std::string>& words);
  /// The beginning of the word at the cursor.
  std::string word_before_cursor() const;
  bool in_first_word() const;

 private:
  bool in_quotes() const;
  std::string text_, unfinished_;
  std::size_t cursor_ = 0;
  std::vector<std::string> history_;
  std::size_t shown_ = 0;  // how far back in the history
};

}  // namespace vortikal
