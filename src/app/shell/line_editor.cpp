/*
 * Edits one line of text at a byte cursor that stays between 0 and the length of the text. Editing
 * changes text_ in place, recall swaps it for a line of history_, and take hands it out and starts
 * an empty one. Completion looks at the word and the quotes before the cursor.
 */
#include "app/shell/line_editor.h"

#include <algorithm>

#include "command/secrets.h"

namespace vortikal {

namespace {
constexpr std::string_view kWordEnds = " ;\"<>";
}

void LineEditor::insert(std::string_view letters) {
  text_.insert(cursor_, letters);
  cursor_ += letters.size();
}
void LineEditor::move(int letters) {
  cursor_ = std::size_t(std::clamp<long>(long(cursor_) + letters, 0, long(text_.size())));
}
void LineEditor::move_word(int direction) {
  if (direction < 0) {
    while (cursor_ > 0 && text_[cursor_ - 1] == ' ') --cursor_;
    while (cursor_ > 0 && text_[cursor_ - 1] != ' ') --cursor_;
  } else {
    while (cursor_ < text_.size() && text_[cursor_] == ' ') ++cursor_;
    while (cursor_ < text_.size() && text_[cursor_] != ' ') ++cursor_;
  }
}
void LineEditor::erase_back() {
  if (cursor_ > 0) text_.erase(--cursor_, 1);
}
void LineEditor::erase_here() {
  if (cursor_ < text_.size()) text_.erase(cursor_, 1);
}
void LineEditor::erase_word_back() {
  const std::size_t end = cursor_;
  move_word(-1);
  text_.erase(cursor_, end - cursor_);
}
void LineEditor::erase_to_start() {
  text_.erase(0, cursor_);
  cursor_ = 0;
}
void LineEditor::clear() {
  text_.clear();
  cursor_ = shown_ = 0;
}

// shown_ counts back from the newest line, and 0 is the line being typed: with three lines kept, 1
// shows history_[2]. unfinished_ is saved only on leaving 0, so changes to a recalled line are
// lost with the next step.
void LineEditor::recall(int steps) {
  const std::size_t wanted = std::size_t(std::clamp<long>(long(shown_) + steps, 0, long(history_.size())));
  if (wanted == shown_) return;
  if (shown_ == 0) unfinished_ = text_;
  shown_ = wanted;
  text_ = shown_ == 0 ? unfinished_ : history_[history_.size() - shown_];
  to_end();
}
std::string LineEditor::take() {
  // The history gets what without_secrets leaves, while the caller gets the line as typed.
  const std::string line = text_, kept = without_secrets(line);
  if (!line.empty() && (history_.empty() || history_.back() != kept)) history_.push_back(kept);
  clear();
  return line;
}

bool LineEditor::in_quotes() const {
  return std::count(text_.begin(), text_.begin() + long(cursor_), '"') % 2;
}
std::string LineEditor::word_before_cursor() const {
  const std::string_view ends = in_quotes() ? "\"" : kWordEnds;
  // At cursor 0 the subtraction would wrap round and the whole text would be searched.
  const std::size_t before = cursor_ == 0 ? text_.npos : text_.find_last_of(ends, cursor_ - 1);
  const std::size_t start = before == text_.npos ? 0 : before + 1;
  return text_.substr(start, cursor_ - start);
}
bool LineEditor::in_first_word() const {
  const std::string_view before = std::string_view(text_).substr(0, cursor_ - word_before_cursor().size());
  const std::size_t last = before.find_last_not_of(' ');
  // A command may follow another: in `a; b` the last letter before `b` that is no blank is the
  // semicolon, so `b` counts as a first word.
  return last == before.npos || before[last] == ';';
}
std::vector<std::string> LineEditor::complete(const std::vector<std::string>& words) {
  const std::string start = word_before_cursor();
  std::vector<std::string> fitting;
  for (const std::string& word : words)
    if (word.starts_with(start)) fitting.push_back(word);
  if (fitting.empty()) return {};
  // The first and the last in order agree as far as all do.
  const auto [first, last] = std::ranges::minmax(fitting);
  const std::string_view known(first.begin(), std::ranges::mismatch(first, last).in1);
  // With `load my` and `my file` as the only fitting word, the line becomes `load "my`, then gets
  // ` file` and, since a quote is open now, the closing quote and a blank.
  if (known.find(' ') != known.npos && !in_quotes() && !in_first_word()) {
    text_.insert(cursor_ - start.size(), "\"");
    ++cursor_;
  }
  insert(known.substr(start.size()));
  if (fitting.size() > 1) return fitting;
  if (!known.ends_with('/')) insert(in_quotes() ? "\" " : " ");  // a path goes on
  return {};
}

}  // namespace vortikal
