/*
 * Turns the words of a command line into values and hands them to the commands. CommandWords
 * parses each word when it is made and keeps words and values under the same index, so a random
 * word is drawn once and later reads agree. The functions after it build on this: numbers_follow
 * checks the arguments of an option, and set_switch reads and reports an on/off state.
 */
#include <algorithm>
#include <charconv>
#include <climits>
#include <cmath>
#include <stdexcept>

#include "command/command.h"
#include "command/options.h"
#include "core/numbers.h"
#include "core/output.h"
#include "core/strings.h"

namespace vortikal {

namespace {

// Takes the whole word or fails; number may have been changed even then.
bool parse_number(std::string_view word, double& number) {
  // std::from_chars accepts a minus but no plus.
  if (word.starts_with('+')) word.remove_prefix(1);
  const std::size_t digits = word.starts_with('-') ? 1 : 0;
  // Asks for a digit or a point, because std::from_chars would also read words such as `inf` and
  // `nan`.
  if (word.size() <= digits || !(std::isdigit((unsigned char)word[digits]) || word[digits] == '.')) return false;
  // Hexadecimal must fit 32 bits and has no minus: `-0x10` goes on to the decimal reading, which
  // stops at the x and fails.
  if (word.starts_with("0x") || word.starts_with("0X")) {
    std::uint32_t bits = 0;
    const auto [end, error] = std::from_chars(word.data() + 2, word.data() + word.size(), bits, 16);
    number = bits;
    return error == std::errc() && end == word.data() + word.size();
  }
  const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
  return error == std::errc() && end == word.data() + word.size();
}

// Clamps first, since converting a double outside the range of int is undefined.
int truncated(double x) {
  return x >= INT_MAX ? INT_MAX : x <= INT_MIN ? INT_MIN : int(x);
}

/// \ri[a/b] draws from a to b, \riN from 0 to N, all included.
Value random_int_spec(std::string_view word) {
  const Value bad{0, 0, kBadRandom};
  if (!word.starts_with("\\ri")) return bad;
  word.remove_prefix(3);
  double low = 0, high = 0;
  if (word.starts_with('[')) {
    // In `[1/6]` the slash is at 2 and the size is 5, so the parts are one character from 1 and 5
    // - 2 - 2 = 1 character from 3.
    const std::size_t slash = word.find('/');
    if (!word.ends_with(']') || slash == word.npos || !parse_number(word.substr(1, slash - 1), low) ||
        !parse_number(word.substr(slash + 1, word.size() - slash - 2), high))
      return bad;
  } else if (!parse_number(word, high)) {
    return bad;
  }
  // INT_MAX itself is refused because of the + 1 below, which takes in the upper end. With low at
  // 0, a negative N in \riN is refused too.
  if (high < low || low < INT_MIN || high >= INT_MAX) return bad;
  const int drawn = random_int_range(truncated(low), truncated(high) + 1);
  return {drawn, double(drawn), kInteger};
}

}  // namespace

Value parse_value(std::string_view word) {
  if (word.empty()) return {0, 0, kWord};
  double number;
  if (parse_number(word, number)) {
    // `1e3` is real, but the e in `0x1e` is a digit, hence the separate test for hexadecimal.
    const bool whole = word.find_first_of(".eE") == word.npos || word.starts_with("0x") || word.starts_with("0X");
    // 3000000000 is whole but too big, so it counts as real, with INT_MAX as its integer.
    const bool fits = std::fabs(number) <= INT_MAX;
    return {truncated(number), number, whole && fits ? kInteger : kReal};
  }
  if (word.starts_with("\\r")) return random_int_spec(word);
  if (word == "pi") return {3, kPi, kReal};
  // A fraction is real even if it comes out whole: `6/2` gives 3 as kReal. With 0 below the line
  // it is no number.
  if (const std::size_t slash = word.find('/'); slash != word.npos) {
    double above, below;
    if (parse_number(word.substr(0, slash), above) && parse_number(word.substr(slash + 1), below) && below != 0)
      return {truncated(above / below), above / below, kReal};
  }
  // Abbreviations count, but `o` begins both on and off and so remains a word.
  for (std::string_view yes : {"on", "true", "yes"})
    if (match_abbrev(word, yes) && word != "o") return {1, 1, kInteger};
  for (std::string_view no : {"off", "false", "no"})
    if (match_abbrev(word, no) && word != "o") return {0, 0, kInteger};
  return {0, 0, kWord};
}

CommandWords::CommandWords(std::initializer_list<std::string> words) : CommandWords(std::vector<std::string>(words)) {}
CommandWords::CommandWords(std::vector<std::string> words, std::uint64_t quoted)
    : words_(std::move(words)), quoted_(quoted) {
  for (const std::string& word : words_) {
    values_.push_back(parse_value(word));
    // `on` keeps its value 1 but is marked as a word; number() parses such a word again to tell it
    // from one without a value.
    if (!word.empty() && std::isalpha((unsigned char)word[0]) && word != "pi") values_.back().kind = kWord;
  }
}
const std::string& CommandWords::word(int n) const {
  static const std::string none;
  return n >= 0 && n < int(words_.size()) ? words_[n] : none;
}
const Value& CommandWords::value(int n) const {
  static const Value none;
  // Index 0, the command's own name, has no value either.
  return n > 0 && n < int(values_.size()) ? values_[n] : none;
}
const Value& CommandWords::number(int n) const {
  const Value& found = value(n);
  if (found.kind == kBadRandom || (found.kind == kWord && parse_value(word(n)).kind == kWord))
    throw std::invalid_argument("`" + word(n) + "' is not a number");
  return found;
}
bool CommandWords::numeric(int first, int last) const {
  for (int n = first; n <= last; ++n)
    if (!numeric(n)) return false;
  return true;
}
CommandWords CommandWords::behind(int n) const {
  CommandWords rest;
  if (n < int(words_.size())) {
    // Word n becomes word 0. Values are copied, not parsed again, so a random word keeps the
    // number it drew.
    rest.words_.assign(words_.begin() + n, words_.end());
    rest.values_.assign(values_.begin() + n, values_.end());
    rest.quoted_ = quoted_ >> n;
  }
  return rest;
}
std::string CommandWords::text_from(int n) const {
  std::string text;
  for (; n <= count(); ++n) text += (text.empty() ? "" : " ") + word(n);
  return text;
}
std::string CommandWords::line_from(int n) const {
  if (n >= count()) return word(n);
  std::string line = word(n);
  while (++n <= count()) {
    // Without quotes an empty word would vanish and one with a blank would become two. Word n
    // itself is put in as it is.
    const bool quoted = word(n).empty() || word(n).find_first_of(" \t;") != std::string::npos ||
                        word(n).starts_with('%') || word(n).starts_with('>');
    line += quoted ? " \"" + word(n) + '"' : ' ' + word(n);
  }
  return line;
}

bool numbers_follow(const CommandWords& line, std::string_view option, std::string_view numbers) {
  // `WIDTH HEIGHT` has one blank, so 2 numbers are wanted, as arguments 2 and 3. With none wanted
  // the range 2 to 1 is empty and passes.
  const int wanted = numbers.empty() ? 0 : 1 + int(std::ranges::count(numbers, ' '));
  if (line.numeric(2, 1 + wanted)) return true;
  report_messagef("!usage: %s %s %s", line.word(0).c_str(), std::string(option).c_str(), std::string(numbers).c_str());
  return false;
}

namespace {

/// The answer to "NAME on" and the like; false for a word that is no state.
template <class Flag>
bool set_switch(Flag& flag, const CommandWords& line, int argument, std::string_view name) {
  const std::string& word = line.word(argument);
  // Without the argument the state is only reported. An unknown word that begins with a letter
  // returns false, with nothing changed or printed.
  if (line.count() >= argument) {
    if (word == "toggle")
      flag = !flag;
    else if (word == "enabled" || word == "on")
      flag = 1;
    else if (word == "disabled" || word == "off")
      flag = 0;
    else if (std::isalpha((unsigned char)word[0]))
      return false;
    else
      flag = line.integer(argument) != 0;
  }
  output_textf("%s is %s\n", std::string(name).c_str(), flag ? "on" : "off");
  return true;
}

}  // namespace

bool set_bool_switch(bool& flag, const CommandWords& line, int argument, std::string_view name) {
  return set_switch(flag, line, argument, name);
}
bool set_int_switch(int& flag, const CommandWords& line, int argument, std::string_view name) {
  return set_switch(flag, line, argument, name);
}

}  // namespace vortikal
