#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vortikal {

/// Splits at any character of the set; an empty set gives no pieces.
std::vector<std::string> string_split(std::string_view text, std::string_view delimiters, bool drop_empty = true);
std::string string_replace_all(std::string_view text, std::string_view from, std::string_view to);
std::string string_to_lower(std::string_view text);
std::string string_capitalize(std::string_view text);
std::string string_trim(std::string_view text, std::string_view set = " \t\r\n");
std::string string_add_suffix(std::string_view text, std::string_view suffix);  ///< unless it is there
/// A newline becomes a blank, a last one the end of the text.
std::string newlines_to_blanks(std::string_view text);
/// "3 beads", "1 bead"; knows irregular plurals.
std::string count_noun(long n, std::string_view noun);
std::string format_duration(double seconds);   ///< "0.1 seconds" to years
std::string format_size(double count);         ///< with k, M or G
std::string format_memory_size(double bytes);  ///< "%.0f kilobytes", or megabytes

/// The word is a non-empty beginning of the keyword.
bool match_abbrev(std::string_view word, std::string_view keyword);
bool match_abbrev_nocase(std::string_view word, std::string_view keyword);
/// The text is a beginning of the word of at least this many letters, case ignored.
bool match_abbrev_min(std::string_view text, std::string_view word, int minimum);

/// A printf format that came from outside, made safe: it is taken only when it holds exactly one conversion, whose
/// letter is in `letters` ("dixX", "efgEFG"), with flags, width and precision but no '*'. "%%" is text.
bool format_has_one_conversion(std::string_view format, std::string_view letters);

unsigned hash_string(std::string_view text);  ///< Jenkins lookup2
unsigned hash_djb2(std::string_view text);
unsigned hash_65599(std::string_view text);
std::string md5_hex_string(std::string_view text);

}  // namespace vortikal
